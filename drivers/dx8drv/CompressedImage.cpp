/*
 * Reads a block-compressed texture back from Direct3D and builds a DDS file of it in memory.
 * P_saveCompressedTexture() picks the flat or the cube path; each writes a header from the top
 * level and then appends the levels from large to small. Failed Direct3D calls leave through
 * P_D3D::check() as exceptions, so a file is returned whole or not at all.
 */
#include "drivers/dx8drv/D3D.h"
#include "drivers/dx8drv/TextureLoader.h"

#include <cstring>

// --- what a DDS file is made of: a mark, 31 numbers, and the levels of each face

static G_Image::Buffer makeHeader(const D3DSURFACE_DESC& size, DWORD levels, bool cube) {
    std::uint32_t header[32] = {fourCC('D', 'D', 'S', ' '), 124, 0xA1007, size.Height, size.Width};
    // Bytes of the top level. Blocks cover 4 x 4 pixels and sides are rounded up: 130 x 64 in DXT1
    // gives 33 * 16 * 8 = 4224. A level of 1 x 1 still takes a whole block.
    header[5] = (size.Width + 3) / 4 * ((size.Height + 3) / 4) * (size.Format == D3DFMT_DXT1 ? 8 : 16);
    header[7] = levels;
    header[19] = 32; // the size of what follows
    header[20] = 4;  // a compressed format
    header[21] = size.Format;
    header[27] = 0x1000 | (levels > 1 ? 0x400008 : 0) | (cube ? 0x8 : 0);
    header[28] = cube ? 0xFE00 : 0;
    const auto* const bytes = reinterpret_cast<const std::uint8_t*>(header);
    return {bytes, bytes + sizeof header};
}

// Pitch is the distance between rows of blocks and may be larger than the row, so the rows are
// copied one by one without the padding. A level of 10 x 6 in DXT1 has rows of 3 * 8 = 24 bytes,
// taken at y = 0 and y = 4, 48 bytes in all.
static void append(G_Image::Buffer& file, const D3DLOCKED_RECT& locked, const D3DSURFACE_DESC& size) {
    const std::size_t row = (size.Width + 3) / 4 * (size.Format == D3DFMT_DXT1 ? 8 : 16);
    const auto* from = static_cast<const std::uint8_t*>(locked.pBits);
    for (UINT y = 0; y < size.Height; y += 4, from += locked.Pitch) file.insert(file.end(), from, from + row);
}

static G_Image::Buffer saveFlat(IDirect3DTexture8& texture) {
    D3DSURFACE_DESC size;
    P_D3D::check("compressedTexture:LockRect ", texture.GetLevelDesc(0, &size));
    // Must come before the loop, which overwrites size with that of each level.
    G_Image::Buffer file = makeHeader(size, texture.GetLevelCount(), false);
    for (DWORD level = 0; level < texture.GetLevelCount(); ++level) {
        D3DLOCKED_RECT locked;
        P_D3D::check("compressedTexture:LockRect ", texture.GetLevelDesc(level, &size));
        P_D3D::check("compressedTexture:LockRect ",
                     texture.LockRect(level, &locked, nullptr, D3DLOCK_READONLY));
        append(file, locked, size);
        P_D3D::check("compressedTexture:UnlockRect ", texture.UnlockRect(level));
    }
    return file;
}

static G_Image::Buffer saveCube(IDirect3DCubeTexture8& texture) {
    D3DSURFACE_DESC size;
    P_D3D::check("compressedCubemap:LockRect (mip=0, face=0)", texture.GetLevelDesc(0, &size));
    G_Image::Buffer file = makeHeader(size, texture.GetLevelCount(), true);
    // DDS keeps all levels of one face together before the next face, so the face has to be the
    // outer loop. The faces follow the order of D3DCUBEMAP_FACES, +X to -Z.
    for (DWORD face = 0; face < 6; ++face) {
        for (DWORD level = 0; level < texture.GetLevelCount(); ++level) {
            const std::string context = "compressedCubemap:LockRect (mip=" + std::to_string(level) +
                                        ", face=" + std::to_string(face) + ")";
            D3DLOCKED_RECT locked;
            P_D3D::check(context.c_str(), texture.GetLevelDesc(level, &size));
            P_D3D::check(context.c_str(),
                         texture.LockRect(D3DCUBEMAP_FACES(face), level, &locked, nullptr, D3DLOCK_READONLY));
            append(file, locked, size);
            P_D3D::check("compressedCubemap:UnlockRect ", texture.UnlockRect(D3DCUBEMAP_FACES(face), level));
        }
    }
    return file;
}

// The texture must be in a DXT format, as the sizes are computed in blocks. Whatever is not a cube
// is cast to a flat texture, so a volume texture must not come here.
G_Image P_saveCompressedTexture(IDirect3DBaseTexture8& texture) {
    const G_Image::Buffer file = texture.GetType() == D3DRTYPE_CUBETEXTURE
                                     ? saveCube(static_cast<IDirect3DCubeTexture8&>(texture))
                                     : saveFlat(static_cast<IDirect3DTexture8&>(texture));
    return {G_Image::DDS, file.data(), int(file.size())};
}
