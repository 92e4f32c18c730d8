/*
 * Makes, fills, draws on, compresses and frees the Direct3D textures behind maps. A map's driver
 * map holds the texture and, for render targets with depth, a depth surface, while format and
 * level count stand in the map itself; both have to change together. Once a texture is there, its
 * pixels can be converted in and out, and it can be drawn on, preloaded or compressed. Before a
 * texture is released, the device has to let go of it. Without a device no texture is made.
 */
#include "bedrock/Profile.h"
#include "bedrock/System.h"
#include "drivers/dx8drv/D3D.h"
#include "drivers/dx8drv/Format.h"
#include "drivers/dx8drv/Map.h"
#include "drivers/dx8drv/TextureLoader.h"
#include "outside/enginecore/geometry/OutputPrimitive.h"

using direct3d::Pointer;

void P_D3DMap::release() {
    // The pointer is cleared before Release(), so a second release() finds null and does nothing.
    // Release() returns the references that are left: 0 is the normal end and logs nothing, while
    // anything higher means that something else still holds the texture.
    if (const unsigned references = m_texture ? std::exchange(m_texture, nullptr)->Release() : 0)
        P_Device::verbose(R_STR("P_D3D::DRV_deallocateMap\t- texture ref count\t%u\n", references));
    if (const unsigned references = m_depthSurface ? std::exchange(m_depthSurface, nullptr)->Release() : 0)
        P_Device::verbose(R_STR("P_D3D::DRV_deallocateMap\t- texture zbuffer ref count\t%u\n", references));
}

static P_D3DMap& getTexture(const P_Map& map) { return static_cast<P_D3DMap&>(*map.getDriverMap()); }

std::unique_ptr<P_DriverMap> P_D3D::DRV_createDriverMap() { return std::make_unique<P_D3DMap>(); }

// --- loading

static unsigned estimateBytes(const P_Map& map, int width, int height) {
    const double bytes = double(map.m_device.format.bitsPerPixel) / 8 * width * height;
    // A full mipmap chain adds 1/4 + 1/16 + ... of the top level, about a third, hence 1.34. A 256
    // x 256 map of 32 bits takes 262144 bytes alone and 351272 with mipmaps. Counting in double
    // avoids integer overflow, and the cap keeps the conversion to unsigned in range.
    return unsigned(std::min(map.m_device.mipmapCount > 1 ? bytes * 1.34 : bytes, double(0xFFFFFFFE)));
}

unsigned P_D3D::DRV_allocateMap(P_Map& map, const G_Image* image) {
    if (!m_device) return 0;
    return P_reportFailure("P_D3D::allocateMap - ", [&]() -> unsigned {
        try {
            if (map.getMapType() != P_Map::TYPE_TEXTURE) {
                createRenderTarget(map);
            } else {
                if (!image) return 0;
                P_D3DTextureLoader loader(*m_device, getDisplayMode(), getTexturePool(), map);
                getTexture(map).m_texture = loader.load(*image);
            }
        } catch (R_Exception*) {
            // Creation can fail halfway, for example with the texture made but not its depth
            // surface. Whatever the map holds by then is freed before the exception goes on to
            // P_reportFailure.
            DRV_deallocateMap(map);
            throw;
        }
        return estimateBytes(map, map.getWidth(), map.getHeight());
    });
}

void P_D3D::DRV_deallocateMap(P_Map& map) {
    P_OutputPrimitive::forgetCurrentMaterial();
    // The device keeps references of its own to the render target and to bound textures. Drawing
    // returns to the screen and the stages are emptied first, so that release() does not leave the
    // texture alive in the device.
    if (m_renderTarget == &map) setRenderTarget(nullptr);
    unbindTextures();
    if (map.getDriverMap()) getTexture(map).release();
}

void P_D3D::unbindTextures() {
    if (!m_device) return;
    // Goes straight to the device, past m_states. Callers pair it with forgetCurrentMaterial(),
    // since the textures of the current material are no longer bound afterwards.
    for (unsigned stage = 0; stage < P_D3DStateCache::STAGES; ++stage) m_device->SetTexture(stage, nullptr);
}

D3DPOOL P_D3D::getTexturePool() const {
    // Managed textures have a copy in system memory and survive a device reset, unlike render
    // targets, which must lie in D3DPOOL_DEFAULT.
    return m_d3dCaps->videoMemoryTexturing ? D3DPOOL_MANAGED : D3DPOOL_SYSTEMMEM;
}

// --- textures that are drawn on

void P_D3D::createRenderTarget(P_Map& map) {
    // Indexed by getKind(), so the order must follow the values of the kinds, and a new kind needs
    // an entry here. Null marks the kind that is accepted.
    static constexpr const char* refusals[] = {
        nullptr,
        "P_D3D::DRV_allocateMap\t- rendering to a bump map not supported",
        "P_D3D::DRV_allocateMap\t- rendering to a luminance bump map not supported",
        "P_D3D::DRV_allocateMap\t- rendering to a cube map not supported",
        "P_D3D::DRV_allocateMap\t- rendering to a volume map not supported",
        "P_D3D::DRV_allocateMap\t- rendering to a bump normal map not supported"};
    if (const char* const refusal = refusals[map.getKind()]) R_throw<P_DriverException_Failed>(refusal);

    const P_DisplayMode& mode = getDisplayMode();
    P_D3DMap& texture = getTexture(map);
    // Set before the check for a lost device, because DRV_allocateMap estimates the size from it
    // even when no texture could be made.
    map.m_device.format = mode.getRenderTargetFormat();
    map.m_device.mipmapCount = 1;
    if (isLost()) return; // the reset makes it
    const auto width = UINT(map.getWidth()), height = UINT(map.getHeight());
    Pointer<IDirect3DTexture8> created;
    check("P_D3D::allocateMap - CreateTexture ( for a rendertarget) failed ",
          m_device->CreateTexture(width, height, 1, D3DUSAGE_RENDERTARGET,
                                  D3DFORMAT(map.m_device.format.format), D3DPOOL_DEFAULT, created.receive()));
    // The map owns the texture from here on. If the depth surface fails next, the catch in
    // DRV_allocateMap frees the texture through the map.
    texture.m_texture = created.detach();
    if (map.getMapType() == P_Map::TYPE_RENDER_TARGET_WITH_DEPTH)
        check("rendertarget texture:CreateTexture ",
              m_device->CreateDepthStencilSurface(width, height, m_parameters.AutoDepthStencilFormat,
                                                  &texture.m_depthSurface));
}

void P_D3D::DRV_setRenderTarget(P_Map* map) {
    if (!m_device || isLost()) { // the reset returns to the screen
        m_renderTarget = map;
        return;
    }
    Pointer<IDirect3DSurface8> target;
    // The screen's depth surface serves only the screen. A map brings its own, and one without
    // depth passes null, which leaves the device without a depth buffer.
    IDirect3DSurface8* depth = m_depthSurface;
    if (map) {
        const auto* const texture = map->getDriverMap() ? &getTexture(*map) : nullptr;
        if (!texture || !texture->m_texture || map->getKind() != P_Map::ORDINARY)
            R_throw<P_DriverException_Failed>("SetRenderTarget : the map is no render target");
        check("GetSurfaceLevel",
              static_cast<IDirect3DTexture8*>(texture->m_texture)->GetSurfaceLevel(0, target.receive()));
        depth = texture->m_depthSurface;
    } else {
        check("GetBackBuffer", m_device->GetBackBuffer(target.receive()));
    }
    check("SetRenderTarget", m_device->SetRenderTarget(target.get(), depth));
    m_renderTarget = map; // after a failure the device draws where it did
}

// --- their pixels

// A level of a flat texture in the caller's hands; the part that both have.
template <class CONVERT> static void withLevel(const P_Map& map, int level, int width, int height,
                                               DWORD flags, const CONVERT& convert) {
    if (!map.getDriverMap() || !getTexture(map).m_texture) return;
    // The cast below holds only for flat textures, and compressed formats store blocks, not single
    // pixels that could be converted in rows.
    if (map.getKind() == P_Map::CUBE || map.m_device.format.compression)
        R_throw<P_DriverException_Failed>("only plain textures give and take pixels");
    auto& texture = static_cast<IDirect3DTexture8&>(*getTexture(map).m_texture);
    D3DSURFACE_DESC description;
    P_D3D::check("texture:LockRect ", texture.GetLevelDesc(UINT(level), &description));
    D3DLOCKED_RECT locked;
    P_D3D::check("texture:LockRect ", texture.LockRect(UINT(level), &locked, nullptr, flags));
    // The size is cut to that of the level: asking for 256 x 256 at level 1 of a 256 x 256 texture
    // converts 128 x 128.
    convert(locked, std::min(width, int(description.Width)), std::min(height, int(description.Height)));
    texture.UnlockRect(UINT(level));
}

void P_D3D::DRV_convertMap(P_Map& map, int level, const P_TextureFormat& format, const void* pixels,
                           int pitch, int width, int height) {
    P_reportFailure("P_D3D::convertMap -\t", [&] {
        withLevel(map, level, width, height, 0, [&](const D3DLOCKED_RECT& locked, int columns, int rows) {
            convertTexture(format, pixels, pitch, map.m_device.format, locked.pBits, locked.Pitch, columns,
                           rows);
        });
    });
}

void P_D3D::DRV_unconvertMap(P_Map& map, int level, const P_TextureFormat& format, void* pixels, int pitch,
                             int width, int height) {
    P_reportFailure("P_D3D::unconvertMap - ", [&] {
        // Read-only, so the texture does not count as changed and a managed one need not be
        // uploaded again.
        withLevel(map, level, width, height, D3DLOCK_READONLY,
                  [&](const D3DLOCKED_RECT& locked, int columns, int rows) {
                      convertTexture(map.m_device.format, locked.pBits, locked.Pitch, format, pixels, pitch,
                                     columns, rows);
                  });
    });
}

// --- texture memory

unsigned P_D3D::DRV_getAvailableTextureMemory() const {
    return m_device ? m_device->GetAvailableTextureMem() : UNKNOWN_MEMORY;
}

void P_D3D::DRV_clearTextureMemory() {
    if (m_device) check("ResourceManagerDiscardBytes", m_device->ResourceManagerDiscardBytes(0));
}

void P_D3D::DRV_addToTextureMemory(P_Map& map) {
    if (!m_device || !getTexture(map).m_texture || map.m_device.bytes > DRV_getAvailableTextureMemory())
        return;
    P_Device::runtimeVerbose(R_STR("map preload begin (%uK) ", map.m_device.bytes / 1024));
    getTexture(map).m_texture->PreLoad();
    P_Device::runtimeVerbose("end\n");
}

// --- compression

unsigned P_D3D::DRV_convertToDDS(P_Map& map) {
    const bool isPlain = map.getMapType() == P_Map::TYPE_TEXTURE && map.getKind() == P_Map::ORDINARY;
    if (!m_device || map.m_device.compressed || !isPlain || !getTexture(map).m_texture) return 0;
    const P_TextureFormat* const format =
        getDisplayMode().findCompressedFormat(map.hasAlpha() ? P_TextureFormat::DXT3 : P_TextureFormat::DXT1);
    if (!format) return 0;

    R_Profile profile("DDS compression");
    auto& old = static_cast<IDirect3DTexture8&>(*getTexture(map).m_texture);
    D3DSURFACE_DESC top;
    Pointer<IDirect3DTexture8> compressed;
    // Everything is built in a second texture of the same size and level count. A failure up to
    // the end of the loop returns 0 with the old texture still in place, and Pointer releases the
    // new one.
    if (FAILED(old.GetLevelDesc(0, &top)) ||
        FAILED(m_device->CreateTexture(top.Width, top.Height, old.GetLevelCount(), 0,
                                       D3DFORMAT(format->format), getTexturePool(), compressed.receive())))
        return 0;
    unsigned bytes = 0;
    for (DWORD level = 0; level < compressed->GetLevelCount(); ++level) {
        Pointer<IDirect3DSurface8> from, to;
        D3DSURFACE_DESC size;
        if (FAILED(old.GetSurfaceLevel(level, from.receive())) ||
            FAILED(compressed->GetSurfaceLevel(level, to.receive())) || FAILED(to->GetDesc(&size)) ||
            FAILED(D3DXLoadSurfaceFromSurface(to.get(), nullptr, from.get(), nullptr, D3DX_FILTER_TRIANGLE)))
            return 0;
        // A block covers 4 x 4 pixels and so takes 16 * bitsPerPixel / 8 bytes, which is
        // bitsPerPixel * 2. At 4 bits, a 256 x 256 level has 64 * 64 blocks of 8 bytes, 32768 in
        // all, and a 1 x 1 level still fills one whole block.
        bytes += (size.Width + 3) / 4 * ((size.Height + 3) / 4) * unsigned(format->bitsPerPixel) * 2;
    }

    P_OutputPrimitive::forgetCurrentMaterial();
    unbindTextures();
    // From here on old must not be used, as its texture may be gone. Texture, format, level count
    // and the compressed flag change together, since withLevel() and DRV_getCompressedImage() go
    // by them.
    getTexture(map).release();
    map.m_device.mipmapCount = int(compressed->GetLevelCount());
    map.m_device.compressed = true;
    map.m_device.format = *format;
    getTexture(map).m_texture = compressed.detach();
    return bytes;
}

void P_D3D::DRV_getCompressedImage(P_Map& map, G_Image& image) {
    if (!m_device || !map.m_device.compressed || !getTexture(map).m_texture) return;
    P_reportFailure("P_D3D::getCompressedImage - ",
                    [&] { image = P_saveCompressedTexture(*getTexture(map).m_texture); });
}
