/*
 * Runs the life of a buffer, while derived classes supply the arrays and the device copy through
 * virtual methods. Changes mark the buffer, and the next validation sees the mark and has the
 * device copy made anew.
 */
#include "outside/enginecore/geometry/Buffer.h"

#include <algorithm>

void P_Buffer::construct(unsigned count, const P_VertexFormat& format) {
    releaseElements();
    alloc(count, format);
    m_format = format;
    m_maximumCount = count;
    m_constructed = true;
    setChanged(true);
}

void P_Buffer::resize(unsigned count, const P_VertexFormat& format) {
    if (!m_constructed) return construct(count, format);
    // Only elements that both sizes have can be kept: going from 10 to 4 keeps 4, and from 4 to 10
    // also 4.
    realloc(count, format, std::min(count, m_maximumCount));
    m_format = format;
    m_maximumCount = count;
    m_usedCount = std::min(m_usedCount, count);
    setChanged(true);
}

void P_Buffer::destruct() {
    invalidateDeviceDependent();
    releaseElements();
}

void P_Buffer::releaseElements() {
    if (m_constructed) dealloc();
    m_constructed = false;
    m_maximumCount = m_usedCount = 0;
}

void P_Buffer::copyFrom(const P_Buffer& other) {
    construct(other.m_maximumCount, other.m_format);
    copy(other, other.m_maximumCount);
    // Comes after construct, which has set the used count to zero.
    m_usedCount = other.m_usedCount;
}

void P_Buffer::validateDeviceDependent(bool software, bool nPatches) {
    m_lastUse = ++sm_lastUse; // first, so that making room for it spares what it has already
    // Compared before the setters below overwrite the old usage; a copy made for another usage
    // cannot be drawn with.
    const bool sameUsage = m_format.isUsageSoftware() == software && m_format.isUsageNPatches() == nPatches;
    m_format.setUsageSoftware(software);
    m_format.setUsageNPatches(nPatches);
    if (!sameUsage || m_changed || !isDeviceDependentValidated()) allocDeviceDependent();
}
