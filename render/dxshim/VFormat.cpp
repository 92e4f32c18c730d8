/*
 * Lays out a vertex by a running sum: each kind starts where the one before it ends, and a kind
 * without elements takes no room.
 */
#include "render/dxshim/VFormat.h"

void D::VFormat::validate() {
    m_tangentOffset = vectorSize * m_positionCount;
    m_binormalOffset = m_tangentOffset + vectorSize * m_tangentCount;
    m_normalOffset = m_binormalOffset + vectorSize * m_binormalCount;
    m_colorOffset = m_normalOffset + vectorSize * m_normalCount;
    m_size = m_colorOffset + colorSize * m_colorCount;
    // Sets may differ in size, so each needs its own offset.
    for (int set = 0; set < m_uvCount; ++set) {
        m_uvOffsets[std::size_t(set)] = m_size;
        m_size += int(sizeof(float)) * m_uvSizes[std::size_t(set)];
    }
    m_validated = true;
}
