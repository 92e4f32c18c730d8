/*
 * Copies the triangles of a mesh into an index buffer of the device, three indices for each, and
 * then marks them as unchanged.
 */
#include "drivers/dx8drv/TriangleBuffer.h"

#include "drivers/dx8drv/Log.h"
#include "outside/enginecore/driver/Statistics.h"

#include <cstring>

void P_D3DTriangleBuffer::allocDeviceDependent() {
    P_VertexFormat format = P_getUsage(getFormat());
    format.setHasTriangleIndices();
    // When provide returns false, the change flag stays as it is and nothing is copied.
    if (!m_device.provide(3 * getMaximumCount(), format)) return;

    ++P_Statistics::m_databaseTriangleBufferUpdates;
    P_logAtRuntime("P_D3DMeshImplementation - triangle buffer fill (%d)\n", int(getMaximumCount()));
    m_device.lock();
    std::memcpy(m_device.getIndices(), getTriangles(), getMaximumCount() * sizeof(Triangle));
    m_device.unlock();
    setChanged(false);
}
