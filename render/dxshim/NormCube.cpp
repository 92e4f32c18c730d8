/*
 * Computes a cube map whose texels hold their own direction as a colour. For each face and mipmap
 * level the constructor asks calculateVector for the direction of each texel, packs it into bytes
 * and loads the finished level.
 */
#include "render/dxshim/NormCube.h"

#include <algorithm>

D::NormCube::NormCube(int size, int mipmaps) {
    create(size, mipmaps, getColorFormat(true, true));
    // Maps -1 to 0 and 1 to 255; 0 gives 127, as the fraction is cut off.
    const auto encode = [](float component) { return std::uint8_t((component + 1) * 127.5f); };
    for (int face = 0; face < faceCount; ++face) {
        for (DWORD level = 0; level < m_texture->GetLevelCount(); ++level) {
            // Each level is computed anew instead of shrunk from the one above, which would
            // shorten the vectors. A size of 8 gives edges 8, 4, 2 and 1.
            const int edge = std::max(size >> level, 1);
            Pixels pixels;
            pixels.reserve(std::size_t(edge) * std::size_t(edge));
            for (int y = 0; y < edge; ++y)
                for (int x = 0; x < edge; ++x) {
                    M_Vector3 v;
                    calculateVector(face, edge, x, y, v);
                    pixels.push_back({encode(v.x), encode(v.y), encode(v.z), encode(v.z)});
                }
            loadSurface(*surfaceOf(face, level), pixels.data(), edge, edge, true);
        }
    }
}

void D::NormCube::calculateVector(int face, int edge, int x, int y, M_Vector3& vector) {
    // An edge of 4 gives -1, -1/3, 1/3 and 1. A single texel takes the middle, which also avoids
    // dividing by zero.
    const float s = edge < 2 ? 0 : 2 * float(x) / float(edge - 1) - 1;
    const float t = edge < 2 ? 0 : 2 * float(y) / float(edge - 1) - 1;
    switch (face) {
    case D3DCUBEMAP_FACE_POSITIVE_X:
        vector = {1, -t, -s};
        break;
    case D3DCUBEMAP_FACE_NEGATIVE_X:
        vector = {-1, -t, s};
        break;
    case D3DCUBEMAP_FACE_POSITIVE_Y:
        vector = {s, 1, t};
        break;
    case D3DCUBEMAP_FACE_NEGATIVE_Y:
        vector = {s, -1, -t};
        break;
    case D3DCUBEMAP_FACE_POSITIVE_Z:
        vector = {s, -t, 1};
        break;
    default:
        vector = {-s, -t, -1};
        break;
    }
    // One component is 1 or -1, so the length is never zero.
    vector.normalize();
}
