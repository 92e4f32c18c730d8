/*
 * Creates, locks, copies and releases Direct3D vertex and index buffers through one template, and
 * keeps the statistics in step with them. Overloads on the two core classes choose the texts,
 * counters and lock flags of each kind. A derived alloc calls create, which asks the device
 * through P_createInDevice and leaves the buffer empty when there is no working device. m_buffer,
 * m_data and m_bytes are shared by all steps: m_data is set only between lock and unlock, and
 * m_bytes is what dealloc and realloc must take off the statistics again.
 */
#include "drivers/dx8drv/DeviceBuffer.h"

#include "drivers/dx8drv/D3D.h"
#include "drivers/dx8drv/Log.h"
#include "outside/enginecore/driver/DriverException.h"
#include "outside/enginecore/driver/Statistics.h"
#include "outside/enginecore/geometry/Primitive.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace {

// How the two kinds are told apart in texts and figures.
struct Kind {
    P_D3DCreationTexts creation;
    const char *lockFailed, *unlockFailed, *copyLockFailed, *copyUnlockFailed, *referencesLeft;
    R_Timer& lockTimer;
    float& lockTime;
    int& databaseCount;
};

// The overload is chosen at compile time by the base class of *this. The record is built at the
// first call and refers to the statistics themselves, so writing through it changes them.
const Kind& getKind(const P_DDVertexBuffer&) {
    static const Kind kind{{"P_D3DVertexBufferManager: CreateVertexBuffer ",
                            "Out of video memory in Vertex Buffer creation",
                            "Out of memory in Vertex Buffer creation"},
                           "P_D3DDDVertexBuffer: VertexBuffer->Lock ",
                           "P_D3DDDVertexBuffer: VertexBuffer->Unlock failed\n",
                           "P_D3DVertexBufferManager: VertexBuffer->Lock ",
                           "P_D3DVertexBufferManager: VertexBuffer->Unlock failed (reallocateVertices)\n",
                           "P_D3DDDVertexBuffer::dealloc - vertex buffer ref count %d\n",
                           P_Statistics::m_vertexBufferLockTimer,
                           P_Statistics::m_vertexBufferLockTime,
                           P_Statistics::m_databaseVertexBufferCount};
    return kind;
}

const Kind& getKind(const P_DDIndexBuffer&) {
    static const Kind kind{{"P_D3DIndexBufferManager: CreateIndexBuffer ",
                            "Out of video memory in Index Buffer creation",
                            "Out of memory in Index Buffer creation"},
                           "P_D3DIndexBufferManager: IndexBuffer->Lock ",
                           "P_D3DIndexBufferManager: IndexBuffer->Unlock failed (internalUnlock)\n",
                           "P_D3DIndexBufferManager: IndexBuffer->Lock ",
                           "P_D3DIndexBufferManager: IndexBuffer->Unlock failed (reallocateIndexs)\n",
                           "P_D3DDDIndexBuffer::dealloc - index buffer ref count %d\n",
                           P_Statistics::m_triangleBufferLockTimer,
                           P_Statistics::m_triangleBufferLockTime,
                           P_Statistics::m_databaseTriangleBufferCount};
    return kind;
}

void countBytes(const P_DDVertexBuffer&, std::int64_t bytes) {
    P_Statistics::m_iTotalVertexBufferBytes += bytes;
}
// Index buffers have no byte total, but the template calls this for both kinds, so an empty
// overload must exist.
void countBytes(const P_DDIndexBuffer&, std::int64_t) {}

// Buffers that are written anew as a whole need not wait until the device has drawn them.
DWORD getLockFlags(const P_DDIndexBuffer& buffer) {
    const P_VertexFormat& format = buffer.getFormat();
    // Discarding hands out memory with undefined contents, so it is used only where the format
    // does not promise that old contents can be read.
    return format.areTrianglesDynamic() && !format.isUsageReadAccess() ? D3DLOCK_DISCARD : 0;
}
DWORD getLockFlags(const P_DDVertexBuffer& buffer) {
    const P_VertexFormat& format = buffer.getFormat();
    if (format.isDynamic() && !format.isUsageReadAccess()) return D3DLOCK_DISCARD;
    P_logAtRuntime(format.isDynamic()
                       ? "P_D3DDVertexBuffer::lock - lock without discardcontents (reason: readaccess vertex "
                         "buffer). VERY SLOW if done constantly at runtime\n"
                       : "P_D3DDVertexBuffer::lock - lock without discardcontents (reason: no VF_DYNAMIC). "
                         "VERY SLOW if done constantly at runtime\n");
    return 0;
}

} // namespace

// Each failure for lack of memory frees one thing and tries again. If two primitives can be freed
// and nothing helps, call runs four times: at first, after each primitive, and after the textures;
// then it throws.
void P_createInDevice(const P_D3DCreationTexts& texts, const std::function<HRESULT()>& call) {
    bool texturesCleared = false;
    for (HRESULT result = call(); FAILED(result); result = call()) {
        // Freeing memory cures only the two memory errors, so other failures are reported at once.
        if (result != D3DERR_OUTOFVIDEOMEMORY && result != E_OUTOFMEMORY) P_D3D::fail(texts.call, result);
        if (P_Primitive::deleteOneDeviceDependent()) {
            P_logAtRuntime("out of video memory, freeing vertex/index buffers\n");
        } else if (!std::exchange(texturesCleared, true)) {
            P_Driver::m_initializedDriver->clearTextureMemory();
            P_logAtRuntime("out of video memory, clearing texture memory\n");
        } else {
            P_logAtRuntime("out of video memory, no resources to free, failing\n");
            // The last result decides which exception is thrown, not the one that started the
            // freeing.
            if (result == E_OUTOFMEMORY) R_throw<P_DriverException_OutOfMemory>(texts.outOfMemory);
            R_throw<P_DriverException_OutOfVideoMemory>(texts.outOfVideoMemory);
        }
    }
}

// Whether it is dynamic comes from the caller, because a format has separate flags for its
// vertices and its triangles.
DWORD P_getDirect3DUsage(const P_VertexFormat& format, bool dynamic) {
    return (dynamic ? D3DUSAGE_DYNAMIC : 0) | (format.isUsageReadAccess() ? 0 : D3DUSAGE_WRITEONLY) |
           (format.isUsageNPatches() ? D3DUSAGE_NPATCHES : 0) |
           (format.isUsageSoftware() ? D3DUSAGE_SOFTWAREPROCESSING : 0);
}

// Expects m_buffer to be null, since the device's answer overwrites it without a release. Without
// a device, elements or element size it returns early, with the buffer empty and nothing counted.
template <class CORE, class DIRECT3D>
void P_D3DDeviceBuffer<CORE, DIRECT3D>::create(unsigned count, unsigned elementSize,
                                               const P_VertexFormat& format, const Create& call) {
    m_elementSize = elementSize;
    m_contentsValid = false;
    IDirect3DDevice8* const device = P_D3D::getRunningDevice();
    if (!device || !count || !elementSize) return;

    const bool indices = format.hasTriangleIndices();
    P_logAtRuntime("new %s buffer size(%d) format(%s)\n", indices ? "index" : "vertex", int(count),
                   P_describeNew(format).c_str());
    // The device refuses what is too large for it, and so what 32 bits do not hold.
    const std::uint64_t bytes = std::uint64_t(count) * elementSize;
    // Limits the size instead of cutting off its upper bits: 100,000,000 elements of 64 bytes are
    // 6,400,000,000 bytes, which would wrap to 2,105,032,704 and could yield a buffer that is far
    // too small.
    const auto asked = unsigned(std::min<std::uint64_t>(bytes, 0xFFFFFFFF));
    bool lost = false;
    P_createInDevice(getKind(*this).creation, [&] {
        const HRESULT result = call(*device, asked, &m_buffer);
        // A lost device is no lack of memory and no reason to throw. Answering D3D_OK ends the
        // retries, and the flag then keeps the missing buffer out of the statistics.
        lost = result == D3DERR_DEVICELOST || result == D3DERR_DEVICENOTRESET;
        return lost ? D3D_OK : result;
    });
    if (lost) return;
    ++(indices ? P_Statistics::m_triangleBufferAllocations : P_Statistics::m_vertexBufferAllocations);
    m_bytes = std::int64_t(bytes);
    countBytes(*this, m_bytes);
}

template <class CORE, class DIRECT3D> void P_D3DDeviceBuffer<CORE, DIRECT3D>::release(DIRECT3D* buffer) {
    if (!buffer) return;
    // Release returns the references that remain, so anything but 0 means that someone else still
    // holds the buffer.
    if (const unsigned references = buffer->Release())
        P_logAtRuntime(getKind(*this).referencesLeft, int(references));
}

template <class CORE, class DIRECT3D> void P_D3DDeviceBuffer<CORE, DIRECT3D>::dealloc() {
    m_data = nullptr;
    m_contentsValid = false;
    // The exchanges leave 0 and null behind, so a second call neither subtracts the bytes again
    // nor releases twice.
    countBytes(*this, -std::exchange(m_bytes, 0));
    release(std::exchange(m_buffer, nullptr));
}

// Elements of another layout are not what they were, and are lost.
template <class CORE, class DIRECT3D>
void P_D3DDeviceBuffer<CORE, DIRECT3D>::realloc(unsigned count, const P_VertexFormat& format, unsigned kept) {
    const bool sameLayout = P_D3DVertexLayout(format) == P_D3DVertexLayout(this->getFormat());
    countBytes(*this, -std::exchange(m_bytes, 0));
    DIRECT3D* const old = std::exchange(m_buffer, nullptr);
    try {
        this->alloc(count, format);
        if (old && m_buffer && sameLayout) copyBytes(*old, kept * m_elementSize);
    } catch (R_Exception*) {
        // At this point old belongs to nobody but this method, so it must be released here;
        // dealloc then clears whatever the new attempt left.
        release(old);
        dealloc();
        throw;
    }
    release(old);
}

template <class CORE, class DIRECT3D>
void P_D3DDeviceBuffer<CORE, DIRECT3D>::copy(const P_Buffer& other, unsigned count) {
    // The cast is unchecked: other must be a device buffer of the same kind. Its layout must match
    // too, as the byte count comes from this buffer's element size.
    const auto& source = static_cast<const P_D3DDeviceBuffer&>(other);
    if (source.m_buffer && m_buffer) copyBytes(*source.m_buffer, count * m_elementSize);
}

template <class CORE, class DIRECT3D>
void P_D3DDeviceBuffer<CORE, DIRECT3D>::copyBytes(DIRECT3D& source, unsigned bytes) {
    if (!bytes) return;
    const Kind& kind = getKind(*this);
    void *from, *to;
    P_D3D::check(kind.copyLockFailed, source.Lock(0, 0, &from, D3DLOCK_READONLY));
    // The result is checked only at the end, because throwing here would leave the source locked.
    const HRESULT result = m_buffer->Lock(0, 0, &to, D3DLOCK_DISCARD);
    if (SUCCEEDED(result)) std::memcpy(to, from, bytes);
    // The single | makes sure that both unlocks are tried even if the first fails, whereas ||
    // would skip the second. The && keeps a target that was never locked from being unlocked.
    if (FAILED(source.Unlock()) | (SUCCEEDED(result) && FAILED(m_buffer->Unlock())))
        P_logAtRuntime(kind.copyUnlockFailed);
    P_D3D::check(kind.copyLockFailed, result);
}

template <class CORE, class DIRECT3D> void P_D3DDeviceBuffer<CORE, DIRECT3D>::internalLock() {
    // Cleared even if there is no buffer or it is locked already, since the caller is about to
    // write.
    m_contentsValid = false;
    if (m_buffer && !m_data) lockWith(getLockFlags(*this));
}

template <class CORE, class DIRECT3D> void P_D3DDeviceBuffer<CORE, DIRECT3D>::lockWith(DWORD flags) {
    if (!m_buffer || m_data) return;
    const Kind& kind = getKind(*this);
    void* data = nullptr;
    // This sample only begins the interval; the next one's result is added before the check, so
    // failed locks count as well.
    kind.lockTimer.sample();
    const HRESULT result = m_buffer->Lock(0, 0, &data, flags);
    kind.lockTime += kind.lockTimer.sample();
    P_D3D::check(kind.lockFailed, result);
    m_data = static_cast<std::uint8_t*>(data);
}

template <class CORE, class DIRECT3D> void P_D3DDeviceBuffer<CORE, DIRECT3D>::internalUnlock() {
    // Clearing m_data first makes an unlock without a lock do nothing.
    if (!std::exchange(m_data, nullptr)) return;
    if (FAILED(m_buffer->Unlock())) P_logAtRuntime(getKind(*this).unlockFailed);
}

template <class CORE, class DIRECT3D>
bool P_D3DDeviceBuffer<CORE, DIRECT3D>::provide(unsigned count, const P_VertexFormat& format) {
    // The count must match exactly: a buffer for 200 is made anew when 100 are wanted. A buffer
    // that stays keeps its contents and their valid mark, while create clears the mark of a new
    // one.
    if (m_buffer && this->getMaximumCount() == count && this->getFormat() == format) return true;
    free();
    this->construct(count, format);
    if (!m_buffer) return false;
    ++getKind(*this).databaseCount;
    return true;
}

template <class CORE, class DIRECT3D> void P_D3DDeviceBuffer<CORE, DIRECT3D>::free() {
    // Counts down only for an existing buffer, mirroring provide, which counts up only if it got
    // one. It must precede destruct, after which that can no longer be told.
    if (m_buffer) --getKind(*this).databaseCount;
    this->destruct();
}

// The template's bodies are in this source file, so other sources can link only to the kinds
// instantiated here. A further kind needs its own line, and its own getKind, countBytes and
// getLockFlags.
template class P_D3DDeviceBuffer<P_DDVertexBuffer, IDirect3DVertexBuffer8>;
template class P_D3DDeviceBuffer<P_DDIndexBuffer, IDirect3DIndexBuffer8>;
