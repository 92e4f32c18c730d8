/*
 * Frees device memory one buffer at a time, by searching all living buffers for the copy validated
 * longest ago.
 */
#include "outside/enginecore/geometry/Primitive.h"

#include "outside/enginecore/geometry/Buffer.h"

bool P_Primitive::deleteOneDeviceDependent() {
    P_Buffer* oldest = nullptr;
    for (P_Buffer* buffer = P_Buffer::getFirstBuffer(); buffer; buffer = buffer->getNextBuffer()) {
        // Zero means there is no copy to free, and a number above the finished use may still be
        // waiting to be drawn.
        const bool idle = buffer->getLastUse() != 0 && buffer->getLastUse() <= P_Buffer::getFinishedUse();
        if (idle && (!oldest || buffer->getLastUse() < oldest->getLastUse())) oldest = buffer;
    }
    // Sets its last use to zero, so the next call finds another buffer.
    if (oldest) oldest->invalidateDeviceDependent();
    return oldest;
}
