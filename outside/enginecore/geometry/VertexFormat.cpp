/*
 * Decodes stored format codes, merges formats and keeps the texture dimensions in step with the
 * set count. Unused sets have dimension 0 after a count change, which the defaulted comparison
 * depends on.
 */
#include "outside/enginecore/geometry/VertexFormat.h"

#include <algorithm>

// For example, 0x172 gives 2 texture sets, position, normal, diffuse with alpha and 1 bone.
P_VertexFormat P_VertexFormat::constructFromOldVertexFormat(int code) {
    P_VertexFormat format;
    format.setTextureCoordinateCount(code & 0xF);
    format.setHasPosition(code & 0x10);
    format.setHasNormal(code & 0x20);
    format.setHasDiffuseAndAlpha(code & 0x40);
    format.setBoneCount(code >> 8);
    return format;
}

P_VertexFormat& P_VertexFormat::operator|=(const P_VertexFormat& other) {
    m_flags |= other.m_flags;
    m_bones = std::max(m_bones, other.m_bones);
    m_vectors = std::max(m_vectors, other.m_vectors);
    m_vectorSize = std::max(m_vectorSize, other.m_vectorSize);
    m_textureCoordinates = std::max(m_textureCoordinates, other.m_textureCoordinates);
    for (int set = 0; set < MAXIMUM_TEXTURE_COORDINATES; ++set)
        m_dimensions[set] = std::max(m_dimensions[set], other.m_dimensions[set]);
    return *this;
}

void P_VertexFormat::setTextureCoordinateCount(int count) {
    // A stored code can ask for up to 15 sets; 8 is the limit.
    count = std::clamp(count, 0, MAXIMUM_TEXTURE_COORDINATES);
    // Going from 1 set to 3 gives sets 1 and 2 two dimensions and leaves set 0 alone; when
    // shrinking, this range is empty.
    std::fill(m_dimensions + std::min<int>(m_textureCoordinates, count), m_dimensions + count, 2);
    std::fill(m_dimensions + count, m_dimensions + MAXIMUM_TEXTURE_COORDINATES,
              0); // so that equal formats compare equal
    m_textureCoordinates = std::uint8_t(count);
}
