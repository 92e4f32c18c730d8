/*
 * Lends out vertex and index buffers and keeps returned ones for reuse, sorted by format and then
 * by capacity. The manager owns its buffers throughout: request moves one into the used set and
 * returns a plain pointer, recycle moves it back among the free ones, and deleteAll ends both
 * kinds.
 */
#include "drivers/dx8drv/BufferManager.h"

#include "drivers/dx8drv/DDIndexBuffer.h"
#include "drivers/dx8drv/DDVertexBuffer.h"
#include "drivers/dx8drv/Log.h"

#include <utility>

// The pointer only selects the overload and is not read, so null will do.
static const char* getKind(const P_DDVertexBuffer*) { return "vertex"; }
static const char* getKind(const P_DDIndexBuffer*) { return "index"; }
static const char* getName(const P_DDVertexBuffer*) { return "P_D3DVertexBufferManager::request - "; }
static const char* getName(const P_DDIndexBuffer*) { return "P_D3DIndexBufferManager::request - "; }

template <class BUFFER> P_D3DBufferManager<BUFFER>::P_D3DBufferManager(P_D3D& driver) : m_driver(driver) {}

template <class BUFFER> P_D3DBufferManager<BUFFER>::~P_D3DBufferManager() {
    dump();
    deleteAll();
}

template <class BUFFER>
BUFFER* P_D3DBufferManager<BUFFER>::request(unsigned count, const P_VertexFormat& format) {
    auto& free = m_free[format];
    std::unique_ptr<BUFFER> buffer;
    // Takes the smallest free buffer with room enough: with 100 and 300 free, a request for 200
    // gets the 300.
    if (const auto found = free.lower_bound(count); found != free.end()) {
        buffer = std::move(found->second);
        free.erase(found);
        --m_freeCount;
    } else {
        P_logAtRuntime(getName(buffer.get()));
        buffer = std::make_unique<BUFFER>();
        buffer->construct(count, format);
    }
    buffer->setContentsValid(false);
    // Noted before the release, so that the buffer still has its owner if the insertion throws.
    m_used.insert(buffer.get());
    return buffer.release();
}

template <class BUFFER> void P_D3DBufferManager<BUFFER>::recycle(BUFFER* buffer) {
    // Null, a pointer from elsewhere or a buffer returned twice is not in the used set and is
    // ignored.
    if (!m_used.erase(buffer)) return;
    std::unique_ptr<BUFFER> owned(buffer);
    if (!buffer->isConstructed()) return; // there was no device
    buffer->setContentsValid(false);
    m_free[buffer->getFormat()].emplace(buffer->getMaximumCount(), std::move(owned));
    ++m_freeCount;
}

template <class BUFFER> void P_D3DBufferManager<BUFFER>::deleteAll() {
    // Buffers still lent out are deleted too, so pointers from request are dead after this.
    for (BUFFER* const buffer : std::exchange(m_used, {})) delete buffer;
    m_free.clear();
    m_freeCount = 0;
}

template <class BUFFER> void P_D3DBufferManager<BUFFER>::dump() const {
    if (!P_Device::m_bRuntimeVerbose) return;
    P_logAtRuntime("free %s buffer dump\n", getKind(static_cast<BUFFER*>(nullptr)));
    for (const auto& [format, buffers] : m_free) {
        std::string line = "format " + P_describe(format) + "\n";
        for (const auto& entry : buffers) line += R_STR("   %d", int(entry.first));
        P_Device::runtimeVerbose(line.c_str());
    }
    for (const BUFFER* const buffer : m_used)
        P_logAtRuntime("format %s   %d", P_describe(buffer->getFormat()).c_str(),
                       int(buffer->getMaximumCount()));
}

// The templates are defined in this source file, so both kinds must be instantiated here for
// others to link.
template class P_D3DBufferManager<P_D3DDDVertexBuffer>;
template class P_D3DBufferManager<P_D3DDDIndexBuffer>;
