/*
 * Finds the display modes in which an adapter can render, and records what the device supports in
 * each. findModes goes through the full-screen modes and findWindowMode takes the desktop's
 * format; both drop formats that fail canRender, link a mode in m_caps and have fillMode complete
 * it. The answers come from Direct3D's check calls, which depend on the display format, so each
 * mode is examined for itself. m_caps must exist beforehand, with its bump, cube and volume flags
 * set, because fillMode combines them with the format checks.
 */
#include "drivers/dx8drv/AdapterTest.h"
#include "drivers/dx8drv/D3D.h"
#include "drivers/dx8drv/Format.h"

#include <algorithm>

// The adapter lists a size once for each refresh rate, and these entries are merged. If 1024x768
// in one format comes with 60 and 85 Hz, the first entry links and fills the mode, and the second
// only adds its rate.
bool P_D3DAdapterTest::findModes() {
    const UINT count = m_direct3D.GetAdapterModeCount(m_adapter);
    for (UINT i = 0; i < count; ++i) {
        D3DDISPLAYMODE found;
        P_D3D::check("D3D->EnumAdapterModes", m_direct3D.EnumAdapterModes(m_adapter, i, &found));
        if (!canRender(found.Format, false)) continue;
        const auto width = int(found.Width), height = int(found.Height), bits = getBitsPerPixel(found.Format);
        // The masks keep formats apart that have equally many bits but divide them differently
        // among the channels.
        const std::uint32_t red = getRedMask(found.Format), green = getGreenMask(found.Format),
                            blue = getBlueMask(found.Format);
        P_DisplayMode* mode = m_caps->findMode(width, height, bits, red, green, blue);
        if (!mode) {
            mode = &m_caps->linkMode(width, height, bits, red, green, blue, found.Format,
                                     hasAlphaTextures(found.Format), hasCompressedTextures(found.Format));
            // Needed only once for each mode, as none of the checks in it depends on the refresh
            // rate.
            fillMode(*mode, false);
        }
        mode->addRefreshRate(int(found.RefreshRate));
    }
    return !m_caps->modes.empty();
}

// A window shares the desktop's format, so there is just one candidate. If the device cannot
// render in it, no window mode is linked, and the caller is not told here.
void P_D3DAdapterTest::findWindowMode() {
    D3DDISPLAYMODE desktop;
    P_D3D::check("setWindow - GetAdapterDisplayMode", m_direct3D.GetAdapterDisplayMode(m_adapter, &desktop));
    if (!canRender(desktop.Format, true)) return;
    fillMode(m_caps->linkWindowMode(getBitsPerPixel(desktop.Format), getRedMask(desktop.Format),
                                    getGreenMask(desktop.Format), getBlueMask(desktop.Format), desktop.Format,
                                    hasAlphaTextures(desktop.Format), hasCompressedTextures(desktop.Format)),
             true);
}

// The back buffer is assumed to have the display's own format, hence display is passed twice. The
// device must offer that pairing and also accept the format as a render target.
bool P_D3DAdapterTest::canRender(D3DFORMAT display, bool windowed) const {
    return SUCCEEDED(m_direct3D.CheckDeviceType(m_adapter, m_d3d.DeviceType, display, display, windowed)) &&
           accepts(display, D3DRTYPE_SURFACE, display, D3DUSAGE_RENDERTARGET);
}

bool P_D3DAdapterTest::accepts(D3DFORMAT display, D3DRESOURCETYPE type, D3DFORMAT format, DWORD usage) const {
    return SUCCEEDED(m_direct3D.CheckDeviceFormat(m_adapter, m_d3d.DeviceType, display, usage, type, format));
}

bool P_D3DAdapterTest::hasAlphaTextures(D3DFORMAT display) const {
    return accepts(display, D3DRTYPE_TEXTURE, D3DFMT_A8R8G8B8);
}
// All three formats are required: a device that takes DXT1 but not DXT5 counts as having no
// compressed textures.
bool P_D3DAdapterTest::hasCompressedTextures(D3DFORMAT display) const {
    return std::ranges::all_of(std::initializer_list<D3DFORMAT>{D3DFMT_DXT1, D3DFMT_DXT3, D3DFMT_DXT5},
                               [&](D3DFORMAT format) { return accepts(display, D3DRTYPE_TEXTURE, format); });
}

void P_D3DAdapterTest::fillMode(P_DisplayMode& mode, bool windowed) {
    // The mode must have been linked with its format, since the checks below read it from there.
    const auto display = D3DFORMAT(mode.getFormat());
    mode.addRefreshRate(P_DisplayMode::REFRESHRATE_DEFAULT);
    mode.addMultiSampleMode(P_DisplayMode::MULTISAMPLE_NONE);
    // The values of D3DMULTISAMPLE_TYPE from 2 to 16 equal their numbers of samples, so the
    // counter can be cast.
    for (int samples = 2; samples <= 16; ++samples)
        if (SUCCEEDED(m_direct3D.CheckDeviceMultiSampleType(m_adapter, m_d3d.DeviceType, display, windowed,
                                                            D3DMULTISAMPLE_TYPE(samples))))
            mode.addMultiSampleMode(samples);

    for (const D3DFORMAT format :
         {D3DFMT_R8G8B8, D3DFMT_A8R8G8B8, D3DFMT_X8R8G8B8, D3DFMT_R5G6B5, D3DFMT_X1R5G5B5, D3DFMT_A1R5G5B5,
          D3DFMT_A4R4G4B4, D3DFMT_X4R4G4B4, D3DFMT_R3G3B2, D3DFMT_A8R3G3B2, D3DFMT_DXT1, D3DFMT_DXT3,
          D3DFMT_DXT5, D3DFMT_V8U8, D3DFMT_L6V5U5, D3DFMT_X8L8V8U8, D3DFMT_Q8W8V8U8, D3DFMT_V16U16,
          D3DFMT_W11V11U10})
        if (accepts(display, D3DRTYPE_TEXTURE, format)) mode.linkTextureFormat(describeTextureFormat(format));
    // Chooses among the formats linked just above, so it has to follow the loop.
    mode.chooseTextureFormats();

    // The best comes first: it is the one that the screen gets.
    for (const D3DFORMAT format :
         {D3DFMT_D24S8, D3DFMT_D24X8, D3DFMT_D24X4S4, D3DFMT_D32, D3DFMT_D16, D3DFMT_D15S1})
        if (accepts(display, D3DRTYPE_SURFACE, format, D3DUSAGE_DEPTHSTENCIL) &&
            SUCCEEDED(
                m_direct3D.CheckDepthStencilMatch(m_adapter, m_d3d.DeviceType, display, display, format)))
            mode.linkZBufferFormat(std::popcount(getZMask(format)), std::popcount(getStencilMask(format)),
                                   format);

    // The first accepted format wins, and the display's own is tried first. If none is accepted,
    // setRenderTargetFormat is not called.
    for (const D3DFORMAT format : {display, D3DFMT_X8R8G8B8, D3DFMT_A8R8G8B8, D3DFMT_R5G6B5})
        if (accepts(display, D3DRTYPE_TEXTURE, format, D3DUSAGE_RENDERTARGET)) {
            mode.setRenderTargetFormat(describeTextureFormat(format));
            break;
        }

    // Bump mapping needs both the blending operation and a texture format to feed it. For
    // luminance either of two formats will do, while the last argument depends on its format
    // alone.
    mode.setBumpSupport(m_caps->opBumpEnvMap && accepts(display, D3DRTYPE_TEXTURE, D3DFMT_V8U8),
                        m_caps->opBumpEnvMapLuminance &&
                            (accepts(display, D3DRTYPE_TEXTURE, D3DFMT_L6V5U5) ||
                             accepts(display, D3DRTYPE_TEXTURE, D3DFMT_X8L8V8U8)),
                        accepts(display, D3DRTYPE_TEXTURE, D3DFMT_Q8W8V8U8));
    mode.setCubeMapSupport(m_caps->cubeMaps && accepts(display, D3DRTYPE_CUBETEXTURE, D3DFMT_X8R8G8B8));
    mode.setVolumeMapSupport(m_caps->volumeMaps && accepts(display, D3DRTYPE_VOLUMETEXTURE, D3DFMT_X8R8G8B8));
}
