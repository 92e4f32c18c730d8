/*
 * Fills the device's copy of a line buffer from the lines in memory, then clears the changed mark.
 */
#include "drivers/dx8drv/LineBuffer.h"

#include "drivers/dx8drv/Log.h"
#include "outside/enginecore/driver/Statistics.h"

#include <cstring>

void P_D3DLineBuffer::allocDeviceDependent() {
    P_VertexFormat format = P_getUsage(getFormat());
    format.setHasPosition();
    format.setHasDiffuseAndAlpha();
    format.setDynamic();
    if (!m_device.provide(2 * getMaximumCount(), format)) return;

    ++P_Statistics::m_databaseVertexBufferUpdates;
    P_logAtRuntime("P_D3DLineBuffer - vertex buffer fill\n");
    m_device.lock();
    // Copies the full capacity, not the used part, and needs Line to be laid out as two vertices
    // of this format.
    std::memcpy(m_device.getVertexAddress(), getLines(), getMaximumCount() * sizeof(Line));
    m_device.unlock();
    setChanged(false);
}
