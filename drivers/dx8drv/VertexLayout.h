#pragma once

#include "outside/enginecore/geometry/VertexFormat.h"

#include <string>

// Where a vertex in the device has what, in the order of the device's flexible vertex formats.
struct P_D3DVertexLayout {
    static constexpr std::uint8_t ABSENT = 255;

    P_D3DVertexLayout() = default;
    explicit P_D3DVertexLayout(const P_VertexFormat& format);
    bool operator==(const P_D3DVertexLayout&) const = default;

    std::uint32_t fvf = 0; // 0 with vectors for vertex shaders: no code describes them
    std::uint16_t size = 0;
    std::uint8_t normal = ABSENT, diffuse = ABSENT, specular = ABSENT;
    std::uint8_t weights = ABSENT;       // one less than bones: the last one's is what they leave of 1
    std::uint8_t matrixIndices = ABSENT; // a byte for each bone
    std::uint8_t vsVectors = ABSENT;
    std::uint8_t textureCoordinates[P_VertexFormat::MAXIMUM_TEXTURE_COORDINATES] = {
        ABSENT, ABSENT, ABSENT, ABSENT, ABSENT, ABSENT, ABSENT, ABSENT};
};

// What the format tells of the buffer's use, without what a vertex carries.
P_VertexFormat P_getUsage(const P_VertexFormat& format);

// For the log: of a buffer that is there, and of one that is being made.
std::string P_describe(const P_VertexFormat& format);
std::string P_describeNew(const P_VertexFormat& format);
