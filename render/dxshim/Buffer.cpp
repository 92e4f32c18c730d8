/*
 * Wraps a Direct3D buffer, counts it in Stats for as long as it lives and hands out locks. Both
 * ways of locking go through map(), which sets m_locked until unlock(). lock() walks through the
 * buffer with m_next and starts over when the rest is too small.
 */
#include "render/dxshim/Buffer.h"

#include "render/dxshim/Exception.h"

D::Buffer::Buffer(const Kind& kind, direct3d::Buffer* buffer, int size, int elementSize, int flags)
    : m_kind(kind), m_buffer(direct3d::Pointer<direct3d::Buffer>::adopt(buffer)), m_size(size),
      m_elementSize(elementSize), m_flags(flags) {
    Stats::getInstance()->add(m_kind.count, 1);
    Stats::getInstance()->add(m_kind.bytes, m_size * m_elementSize);
}

D::Buffer::~Buffer() {
    Stats::getInstance()->sub(m_kind.count, 1);
    Stats::getInstance()->sub(m_kind.bytes, m_size * m_elementSize);
    if (m_locked) m_buffer->Unlock();
}

DWORD D::Buffer::usageOf(int flags) {
    return D3DUSAGE_WRITEONLY | (flags & Dynamic ? D3DUSAGE_DYNAMIC : 0) |
           (flags & PointSprites ? D3DUSAGE_POINTS : 0);
}

// Direct3D refuses dynamic buffers in the managed pool.
D3DPOOL D::Buffer::poolOf(int flags) { return flags & Dynamic ? D3DPOOL_DEFAULT : D3DPOOL_MANAGED; }

void D::Buffer::map(int first, int count, DWORD flags) {
    Stats::getInstance()->add(m_kind.locks, 1);
    void* data = nullptr;
    check(m_buffer->Lock(UINT(first * m_elementSize), UINT(count * m_elementSize), &data, flags),
          m_kind.lockFailure);
    m_locked = static_cast<char*>(data);
}

void D::Buffer::lockAll() { map(0, m_size, m_flags & Dynamic ? D3DLOCK_DISCARD : 0); }

int D::Buffer::lock(int count) {
    // The device takes a count of 0 for the whole buffer.
    if (count < 1 || count > m_size) R_throw<Exception_D3DError>(m_kind.lockFailure, D3DERR_INVALIDCALL);
    DWORD flags = D3DLOCK_NOOVERWRITE;
    // With 100 elements, lock(60) returns 0; a second lock(60) finds 40 left, discards the old
    // contents and returns 0 again.
    if (count > m_size - m_next) {
        m_next = 0;
        flags = D3DLOCK_DISCARD;
    }
    map(m_next, count, flags);
    m_lockedCount = count;
    const int first = m_next;
    m_next += count;
    return first;
}

void D::Buffer::unlock() {
    if (!m_locked) return;
    // Cleared before the check can throw, so that the destructor does not unlock a second time.
    m_locked = nullptr;
    m_lockedCount = 0;
    check(m_buffer->Unlock(), "Unlock failed");
}
