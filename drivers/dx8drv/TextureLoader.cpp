/*
 * Turns a picture into a Direct3D texture and records its format, level count and compression in
 * the map. After refusing kinds of map that the mode lacks, load takes one of two ways: a DDS file
 * with colours goes to D3DX as a file, while other pictures are copied as pixels into the top
 * level, from which the smaller ones are filtered. Both ways write the chosen format into
 * m_map.m_device before they create the texture, because later steps read it there. A file that
 * D3DX rejects as invalid data changes over to the second way.
 */
#include "drivers/dx8drv/TextureLoader.h"

#include "drivers/dx8drv/D3D.h"
#include "drivers/dx8drv/Format.h"
#include "outside/mathgfx/ImageException.h"

#include <bit>
#include <cmath>

using direct3d::Pointer;

IDirect3DBaseTexture8* P_D3DTextureLoader::load(const G_Image& image) {
    checkKind();
    // The device takes what is in a file for colours, so the slopes of bump maps are read here.
    const bool hasColors = m_map.getKind() == P_Map::ORDINARY || m_map.getKind() == P_Map::CUBE;
    IDirect3DBaseTexture8* const texture = !image.isDdsFormat() ? DRV_createAndLoadTexture(image)
                                           : hasColors          ? loadDds(image)
                                                       : DRV_createAndLoadTexture(G_Image(image, true));
    // Read from the texture because it can differ from the map's own count: that is clamped to the
    // size of the picture, and a DDS file brings its own.
    m_map.m_device.mipmapCount = int(texture->GetLevelCount());
    // Taken after loading, as the fallback inside loadDds replaces the format that was chosen
    // first.
    m_map.m_device.compressed = m_map.m_device.format.compression;
    return texture;
}

// The switch collects the reason, and one place at the end throws it. Since load calls this before
// a format is chosen, a refused map keeps the device data it had.
void P_D3DTextureLoader::checkKind() const {
    const char* refusal = nullptr;
    switch (m_map.getKind()) {
    case P_Map::ORDINARY:
        break;
    case P_Map::BUMP:
        if (!m_mode.supportsEnvBump())
            refusal = "P_D3D::DRV_allocateMap\t- device does not support bump maps";
        break;
    case P_Map::LUMINANCE_BUMP:
        if (!m_mode.supportsEnvBumpWithLuminance())
            refusal = "P_D3D::DRV_allocateMap\t- device does not support luminance bump maps";
        break;
    case P_Map::CUBE:
        if (!m_mode.supportsCubeMaps())
            refusal = "P_D3D::DRV_allocateMap\t- device does not support cube maps";
        break;
    case P_Map::VOLUME: // nor does the device's interface
        refusal = "P_D3D::DRV_allocateMap\t- device does not support volume maps";
        break;
    case P_Map::BUMP_NORMAL:
        if (!m_mode.supportsBumpNormalMaps())
            refusal = "P_D3D::DRV_allocateMap\t- device does not support bump normal maps";
        break;
    default:
        refusal = "P_D3D::DRV_createAndLoadTexture - an unknown P_Map style ";
    }
    if (refusal) R_throw<P_DriverException_Failed>(refusal);
}

// --- DDS files

IDirect3DBaseTexture8* P_D3DTextureLoader::loadDds(const G_Image& image) {
    // Starts again with the smaller picture. The recursion ends when the peeled picture is
    // narrower than the map, for which countUnwantedLevels returns 0.
    if (const int unwanted = countUnwantedLevels(image)) return loadDds(image.peelMipmapsFromDDS(unwanted));

    m_map.m_device.format = chooseDdsFormat(*image.getDdsHeader());
    const G_Image::Buffer& file = image.getDdsFile();
    // A header may give 0 levels. That becomes 1, since D3DX takes 0 as a wish for a full chain.
    const auto size = UINT(file.size()), levels = UINT(std::max(image.getDdsHeader()->mipmapCount, 1));
    const auto format = D3DFORMAT(m_map.m_device.format.format);
    const bool cube = image.getDdsHeader()->cube;
    Pointer<IDirect3DCubeTexture8> cubeTexture;
    Pointer<IDirect3DTexture8> texture;
    const HRESULT result =
        cube ? D3DXCreateCubeTextureFromFileInMemoryEx(&m_device, file.data(), size, D3DX_DEFAULT, levels, 0,
                                                       format, m_pool, D3DX_FILTER_NONE, D3DX_FILTER_NONE,
                                                       cubeTexture.receive())
             : D3DXCreateTextureFromFileInMemoryEx(&m_device, file.data(), size, D3DX_DEFAULT, D3DX_DEFAULT,
                                                   levels, 0, format, m_pool, D3DX_FILTER_NONE,
                                                   D3DX_FILTER_NONE, texture.receive());
    // Some that the device does not know, such as grey ones, the engine's own reader does.
    if (result == D3DXERR_INVALIDDATA) return DRV_createAndLoadTexture(G_Image(image, true));
    P_D3D::check(cube ? "compressed cubemap texture:D3DXCreateCubeTextureFromFileInMemoryEx "
                      : "compressed texture:D3DXCreateTextureFromFileInMemoryEx ",
                 result);
    // Just one of the two pointers was filled, according to cube. detach hands its texture to the
    // caller instead of releasing it here.
    if (cube) return cubeTexture.detach();
    return texture.detach();
}

P_TextureFormat P_D3DTextureLoader::chooseDdsFormat(const G_DdsHeader& header) const {
    P_TextureFormat::Compression compression = P_TextureFormat::COMPRESSION_NONE;
    switch (header.fourCC) {
    case 0:
        break;
    case G_DdsHeader::DXT1:
        compression = P_TextureFormat::DXT1;
        break;
    case G_DdsHeader::DXT3:
        compression = P_TextureFormat::DXT3;
        break;
    case G_DdsHeader::DXT5:
        compression = P_TextureFormat::DXT5;
        break;
    default:
        R_throw<G_ImageLoaderException_DDSDecode>(
            "Unsupported compression type (only DXT1, DXT3 and DXT5 are supported)");
    }
    // A compressed format that the mode has is used directly. Otherwise a DXT file gets a plain
    // format, and D3DX unpacks the blocks while loading.
    if (compression)
        if (const P_TextureFormat* const format = m_mode.findCompressedFormat(compression)) return *format;
    // A compressed file counts as having alpha whatever its header says, because DXT blocks can
    // carry it.
    return m_mode.getTextureFormat(P_DisplayMode::NORMAL, header.alpha || header.fourCC);
}

int P_D3DTextureLoader::countUnwantedLevels(const G_Image& image) const {
    const int levels = image.getDdsHeader()->mipmapCount;
    // Files with one or two levels stay whole, and so does a picture whose width is not the map's.
    if (levels <= 2 || !P_Map::m_scalingCallback || image.getWidth() != m_map.getWidth()) return 0;
    int width = m_map.getWidth(), height = m_map.getHeight();
    // The callback answers by changing width and height, of which the width alone decides below.
    P_Map::m_scalingCallback(m_map, width, height);
    // Each level halves the width, so 1024 brought down to 256 gives log2(4), or 2 levels to drop.
    // Ratios between powers of two are rounded: 1024 to 300 gives 1.77 and also drops 2. A width
    // of 0 counts as 1, which avoids dividing by zero.
    const long unwanted = std::lround(std::log2(double(m_map.getWidth()) / std::max(width, 1)));
    // A callback that enlarges gives a negative number, which becomes 0. At the other end one
    // level is left over: of 5, at most 4 go.
    return int(std::clamp(unwanted, 0L, long(levels - 1)));
}

// --- plain pictures

IDirect3DBaseTexture8* P_D3DTextureLoader::DRV_createAndLoadTexture(const G_Image& image) {
    // Must come first: creating the texture and loadSurface both read the format from the map.
    m_map.m_device.format = chooseFormat();
    if (m_map.getKind() == P_Map::CUBE) return loadCube(image);
    const auto width = UINT(image.getWidth()), height = UINT(image.getHeight());
    // A chain down to one texel has as many levels as the longer edge has bits: 256 by 64 gives 9.
    // At least 1 is asked for, since 0 would mean a full chain to Direct3D.
    const auto levels =
        UINT(std::clamp(m_map.getMipmapCount(), 1, int(std::bit_width(std::max(width, height)))));
    Pointer<IDirect3DTexture8> texture;
    P_D3D::check("P_D3D::allocateMap - DRV_createAndLoadTexture failed ",
                 m_device.CreateTexture(width, height, levels, 0, D3DFORMAT(m_map.m_device.format.format),
                                        m_pool, texture.receive()));
    Pointer<IDirect3DSurface8> surface;
    P_D3D::check("GetSurfaceLevel", texture->GetSurfaceLevel(0, surface.receive()));
    loadSurface(*surface, image.getPixels(), image.getWidth());
    // Computes the smaller levels from the top one, so that one has to be filled before.
    P_D3D::check("D3DXFilterTexture", D3DXFilterTexture(texture.get(), D3DX_FILTER_BOX));
    return texture.detach();
}

// The faces lie side by side.
IDirect3DBaseTexture8* P_D3DTextureLoader::loadCube(const G_Image& image) {
    const auto edge = UINT(image.getHeight());
    // An edge of 0 would pass the comparison of width and height, so it is tested apart. This also
    // keeps the upper bound of the clamp below at 1 or more.
    if (!edge || image.getWidth() != 6 * image.getHeight())
        R_throw<P_DriverException_Failed>("a cube map needs six square faces side by side");
    const auto levels = UINT(std::clamp(m_map.getMipmapCount(), 1, int(std::bit_width(edge))));
    Pointer<IDirect3DCubeTexture8> texture;
    P_D3D::check("P_D3D::allocateMap - DRV_createAndLoadTexture failed ",
                 m_device.CreateCubeTexture(edge, levels, 0, D3DFORMAT(m_map.m_device.format.format), m_pool,
                                            texture.receive()));
    for (DWORD face = 0; face < 6; ++face) {
        Pointer<IDirect3DSurface8> surface;
        P_D3D::check("GetCubeMapSurface",
                     texture->GetCubeMapSurface(D3DCUBEMAP_FACES(face), 0, surface.receive()));
        // Begins at the first column of the face but steps by the width of the whole picture: with
        // an edge of 64, face 2 starts at column 128 and its rows are 384 texels apart.
        loadSurface(*surface, image.getPixels() + face * edge, image.getWidth());
    }
    P_D3D::check("D3DXFilterTexture", D3DXFilterTexture(texture.get(), D3DX_FILTER_BOX));
    return texture.detach();
}

P_TextureFormat P_D3DTextureLoader::chooseFormat() const {
    // Tries the kinds in the order given and takes the first that the mode has, so X8L8V8U8 goes
    // before L6V5U5. If there is none, the result is a default P_TextureFormat.
    const auto find = [this](std::initializer_list<P_TextureFormat::Bump> kinds) {
        for (const P_TextureFormat::Bump kind : kinds)
            if (const P_TextureFormat* const format = m_mode.findBumpFormat(kind)) return *format;
        return P_TextureFormat();
    };
    switch (m_map.getKind()) {
    case P_Map::BUMP:
        return find({P_TextureFormat::V8U8});
    case P_Map::LUMINANCE_BUMP:
        return find({P_TextureFormat::X8L8V8U8, P_TextureFormat::L6V5U5});
    case P_Map::BUMP_NORMAL:
        return find({P_TextureFormat::Q8W8V8U8});
    default: // the alpha of light is never shown, and would take bits from its colours
        return m_mode.getTextureFormat(P_DisplayMode::PixelSize(m_map.getBitsPerTexel()),
                                       m_map.hasAlpha() && m_map.getUsage() != P_Map::USAGE_LIGHTMAP);
    }
}

// In the picture of a bump map, 128 stands for no slope; the luminance is plain blue.
static std::vector<std::uint32_t> readSlopes(const G_Color* pixels, int pitch, int width, int height,
                                             bool luminance) {
    std::vector<std::uint32_t> slopes;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            // Rows are pitch texels apart in the picture but follow each other without gaps in the
            // result.
            const G_Color& color = pixels[std::size_t(y) * pitch + x];
            // Luminance has no sign and stays as it is. Otherwise blue is a signed component like
            // the other two.
            const std::uint32_t third = luminance ? color.b : color.b ^ 0x80u;
            // Flipping the top bit turns 0 to 255 into signed bytes from -128 to 127: 128 becomes
            // 0 and 255 becomes 127. A texel of red 128, green 128 and blue 255 without luminance
            // gives 0x7F7F0000, with red in the lowest byte.
            slopes.push_back((color.r ^ 0x80u) | (color.g ^ 0x80u) << 8 | third << 16 | 0x7F000000);
        }
    return slopes;
}

void P_D3DTextureLoader::loadSurface(IDirect3DSurface8& surface, const G_Color* pixels, int pitch) const {
    // The surface decides how much is read, so the picture must have at least that many columns
    // and rows.
    D3DSURFACE_DESC size;
    P_D3D::check("GetDesc", surface.GetDesc(&size));
    const RECT whole{0, 0, LONG(size.Width), LONG(size.Height)};
    const auto load = [&](const void* source, D3DFORMAT format, UINT columns) {
        P_D3D::check("D3DXLoadSurfaceFromMemory",
                     D3DXLoadSurfaceFromMemory(&surface, nullptr, source, format, columns * 4, &whole,
                                               D3DX_FILTER_NONE));
    };
    // Colours go in as they are, and D3DX converts them to the format of the surface.
    if (!m_map.m_device.format.bump) return load(pixels, D3DFMT_A8R8G8B8, UINT(pitch));
    const bool luminance = m_map.getKind() == P_Map::LUMINANCE_BUMP;
    // The vector is a temporary, but it lives until load has returned. Its rows are as long as the
    // surface is wide, so the width takes the place of pitch.
    load(readSlopes(pixels, pitch, int(size.Width), int(size.Height), luminance).data(),
         luminance ? D3DFMT_X8L8V8U8 : D3DFMT_Q8W8V8U8, size.Width);
}
