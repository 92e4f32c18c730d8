#pragma once

#include "platform/direct3d/Buffer.h"
#include "render/dxshim/Stats.h"

namespace D {

// What vertex and index buffers share: how they are locked. Sizes and positions count their elements.
//
// Geometry that changes all the time goes through lock(n), which appends: write the n elements, unlock, draw
// from the position that lock returned. It never touches what the device may still have to read, so one
// buffer serves many draws of a frame without waiting.
class Buffer {
public:
    enum Flags { Dynamic = 1, PointSprites = 2 };

    Buffer(const Buffer&) = delete;
    Buffer& operator=(const Buffer&) = delete;

    int lock(int count); // throws when the buffer cannot hold as many
    void unlock();
    bool isLocked() const { return m_locked; }
    int getLockedCount() const { return m_lockedCount; }

    int getSize() const { return m_size; }
    int getUsage() const { return m_flags; }

protected:
    // How a kind of buffer is counted and named in errors.
    struct Kind {
        const char* lockFailure;
        Stats::DynamicStat locks;
        Stats::StaticStat count, bytes;
    };

    // Takes over the buffer.
    Buffer(const Kind& kind, direct3d::Buffer* buffer, int size, int elementSize, int flags);
    ~Buffer();

    static DWORD usageOf(int flags);
    static D3DPOOL poolOf(int flags);

    void lockAll();
    char* locked() const { return m_locked; }
    direct3d::Buffer* buffer() const { return m_buffer.get(); }

    int m_lockedCount = 0;

private:
    void map(int first, int count, DWORD flags);

    const Kind& m_kind;
    direct3d::Pointer<direct3d::Buffer> m_buffer;
    int m_size, m_elementSize, m_flags;
    char* m_locked = nullptr;
    int m_next = 0; // where the next lock appends
};

} // namespace D
