/*
 * Provides the device buffers that particles are drawn from as quads. Each particle buffer has
 * vertices of its own, for which just the room is made here, while the indices follow one fixed
 * pattern and are shared by all. provideIndices() signs a buffer up as a sharer, and
 * deallocDeviceDependent() signs it off and deletes the indices with the last one.
 */
#include "drivers/dx8drv/ParticleBuffer.h"

#include "drivers/dx8drv/Log.h"
#include "outside/enginecore/driver/Statistics.h"

#include <algorithm>
#include <utility>

namespace {

// For vertices that the device processes, and for those that the processor does. They go with the last
// particle buffer that draws with them: a game that is a static object ends after those of this module.
P_D3DDDIndexBuffer* sharedIndices[2];
// Number of particle buffers whose m_sharesIndices is set.
int sharers = 0;

} // namespace

void P_D3DParticleBuffer::allocDeviceDependent() {
    P_VertexFormat format = P_getUsage(getFormat());
    format.setHasPosition();
    format.setHasNormal();
    format.setHasDiffuseAndAlpha();
    format.setTextureCoordinateCount(1);
    format.setDynamic();

    const unsigned quads = std::min(getMaximumCount(), MAXIMUM_QUADS);
    // Rounds up to the next 16 quads, of four vertices each: 100 quads give 96 * 4 + 64 = 448
    // vertices, where 400 are needed.
    const unsigned wanted = quads / 16 * 16 * 4 + 64;
    const unsigned there = m_device.isConstructed() ? m_device.getMaximumCount() : 0;
    // Asks for no less than is there, so a larger buffer does not shrink.
    if (!m_device.provide(std::max(wanted, there), format)) return;
    if (there < wanted) P_logAtRuntime("P_D3DParticleBuffer - vertex buffer allocation (%d)\n", int(wanted));
    setChanged(false);
}

P_D3DDDIndexBuffer* P_D3DParticleBuffer::provideIndices() {
    // The flag makes a buffer count once, however often it asks.
    if (!std::exchange(m_sharesIndices, true)) ++sharers;
    const bool software = getFormat().isUsageSoftware();
    P_D3DDDIndexBuffer*& indices = sharedIndices[software];
    if (!indices) indices = new P_D3DDDIndexBuffer;

    P_VertexFormat format;
    format.setHasTriangleIndices();
    format.setUsageSoftware(software);
    // Rounds up to the next 64 quads, of six indices each: 100 quads give (192 + 192) * 2 = 768
    // indices, enough for 128.
    const unsigned wanted = (std::min(getMaximumCount(), MAXIMUM_QUADS) / 64 * 192 + 192) * 2;
    if (indices->isConstructed() && indices->getMaximumCount() >= wanted) return indices;

    P_logAtRuntime("P_D3DParticleBuffer - index buffer allocation (%d)\n", int(wanted));
    if (!indices->provide(wanted, format)) return nullptr;
    ++P_Statistics::m_databaseTriangleBufferUpdates;
    P_logAtRuntime("P_D3DParticleBuffer - index buffer fill\n");
    indices->lock();
    std::uint16_t* index = indices->getIndices();
    // Two triangles share the diagonal from corner 0 to corner 2, so the second quad gets 4, 5, 6,
    // 4, 6, 7. With 768 indices the vertices run up to 511.
    for (unsigned vertex = 0; vertex < wanted / 6 * 4; vertex += 4)
        for (const unsigned corner : {0, 1, 2, 0, 2, 3}) *index++ = std::uint16_t(vertex + corner);
    indices->unlock();
    return indices;
}

void P_D3DParticleBuffer::deallocDeviceDependent() {
    if (m_device.isConstructed())
        P_logAtRuntime("P_D3DParticleBuffer - vertex and index buffer deallocation\n");
    m_device.free();
    // A buffer that never asked for indices must not lower the count, and while others still share
    // them the indices stay.
    if (!std::exchange(m_sharesIndices, false) || --sharers) return;
    for (P_D3DDDIndexBuffer*& indices : sharedIndices) {
        if (indices) indices->free();
        delete std::exchange(indices, nullptr);
    }
}
