/*
 * Tests what an adapter can do and translates its D3DCAPS8 into the engine's P_D3DDriverCaps.
 * run() makes the result, lets the read methods fill it through m_caps, then looks for display
 * modes, and gives it away only if the adapter can draw in at least one way. The read methods work
 * on m_caps and so can't be called before run() has made it. Their order counts too, as the
 * texture operations depend on the number of blend stages.
 */
#include "bedrock/System.h"
#include "drivers/dx8drv/AdapterTest.h"
#include "outside/enginecore/driver/Device.h"

#include <algorithm>

// Null means that the adapter is of no use at this level; the reason goes to the log.
std::unique_ptr<P_D3DDriverCaps> P_D3DAdapterTest::run() {
    m_caps = std::make_unique<P_D3DDriverCaps>();
    m_caps->d3d = m_d3d;
    readCapabilities();
    if (!(m_d3d.DevCaps & D3DDEVCAPS_DRAWPRIMTLVERTEX)) {
        P_Device::verbose("failed: must support drawPrimitive\n");
        return nullptr;
    }
    // Kept in a variable so that the window mode is looked for whether or not there are fullscreen
    // modes. Either is enough to pass.
    const bool hasModes = findModes();
    findWindowMode();
    if (!hasModes && !m_caps->windowMode) {
        P_Device::verbose("device can't render in any of the display modes\n");
        return nullptr;
    }
    // A member is not moved by a plain return. Afterwards m_caps is null, so the capabilities have
    // one owner.
    return std::move(m_caps);
}

void P_D3DAdapterTest::readCapabilities() {
    P_D3DDriverCaps& caps = *m_caps;
    // The upper half of a version word only marks the kind of shader. 0xFFFE0101, vertex shader
    // 1.1, becomes 0x0101, which can be compared with other versions by size.
    caps.vertexShaderVersion = m_d3d.VertexShaderVersion & 0xFFFF;
    caps.pixelShaderVersion = m_d3d.PixelShaderVersion & 0xFFFF;
    caps.transformedBuffersInSystemMemory = m_d3d.DevCaps & D3DDEVCAPS_TLVERTEXSYSTEMMEMORY;
    caps.transformedBuffersInVideoMemory = m_d3d.DevCaps & D3DDEVCAPS_TLVERTEXVIDEOMEMORY;
    caps.gammaControl = m_d3d.Caps2 & D3DCAPS2_FULLSCREENGAMMA;
    P_Device::runtimeVerbose(caps.gammaControl ? "gamma control\n" : "no gamma control\n");

    caps.guardBandLeft = m_d3d.GuardBandLeft;
    caps.guardBandTop = m_d3d.GuardBandTop;
    caps.guardBandRight = m_d3d.GuardBandRight;
    caps.guardBandBottom = m_d3d.GuardBandBottom;
    // One edge other than 0 is enough to count as a guard band.
    const bool hasGuardBand =
        caps.guardBandLeft || caps.guardBandTop || caps.guardBandRight || caps.guardBandBottom;
    P_Device::runtimeVerbose(hasGuardBand ? R_STR("guard band (left %.2f right %.2f top %.2f bottom %.2f)\n",
                                                  caps.guardBandLeft, caps.guardBandRight, caps.guardBandTop,
                                                  caps.guardBandBottom)
                                          : "no guard band\n");
    readTextures();
    readOperations();
    readPixels();
}

void P_D3DAdapterTest::readTextures() {
    P_D3DDriverCaps& caps = *m_caps;
    // Limits at both ends: a driver that reports 0 still gets 1, and one that reports more than 8
    // gets 8, the number of texture stages in Direct3D 8. The comparison is made unsigned, so a
    // huge count becomes 8 and not a negative number.
    const auto atLeastOne = [](DWORD count) { return int(std::clamp<DWORD>(count, 1, 8)); };
    // The count is only the low part of FVFCaps; the other bits are flags and would spoil it
    // without the mask.
    caps.textureCoordinateSets = atLeastOne(m_d3d.FVFCaps & D3DFVFCAPS_TEXCOORDCOUNTMASK);
    caps.textureBlendStages = atLeastOne(m_d3d.MaxTextureBlendStages);
    caps.simultaneousTextures = atLeastOne(m_d3d.MaxSimultaneousTextures);
    P_Device::runtimeVerbose(R_STR("max texture coordinates %d\n", caps.textureCoordinateSets));
    P_Device::runtimeVerbose(R_STR("max texture blend stages %d\n", caps.textureBlendStages));
    P_Device::runtimeVerbose(R_STR("max simultaneous textures %d\n", caps.simultaneousTextures));

    caps.separateTextureMemories = m_d3d.DevCaps & D3DDEVCAPS_SEPARATETEXTUREMEMORIES;
    caps.agpTexturing = m_d3d.DevCaps & D3DDEVCAPS_TEXTURENONLOCALVIDMEM;
    caps.systemMemoryTexturing = m_d3d.DevCaps & D3DDEVCAPS_TEXTURESYSTEMMEMORY;
    caps.videoMemoryTexturing = m_d3d.DevCaps & D3DDEVCAPS_TEXTUREVIDEOMEMORY;

    caps.textureWrap = m_d3d.TextureAddressCaps & D3DPTADDRESSCAPS_WRAP;
    caps.textureClamp = m_d3d.TextureAddressCaps & D3DPTADDRESSCAPS_CLAMP;
    caps.textureProjection = m_d3d.TextureCaps & D3DPTEXTURECAPS_PROJECTED;
    caps.cubeMaps = m_d3d.TextureCaps & D3DPTEXTURECAPS_CUBEMAP;
    caps.volumeMaps = m_d3d.TextureCaps & D3DPTEXTURECAPS_VOLUMEMAP;
    caps.squareTexturesOnly = m_d3d.TextureCaps & D3DPTEXTURECAPS_SQUAREONLY;

    // A driver may leave the size at 0. 256 is then assumed, so that later code never meets a
    // limit of 0.
    caps.maximumTextureWidth = m_d3d.MaxTextureWidth ? int(m_d3d.MaxTextureWidth) : 256;
    caps.maximumTextureHeight = m_d3d.MaxTextureHeight ? int(m_d3d.MaxTextureHeight) : 256;
    // Needs the three values above. Square textures force 1. If no ratio is reported, the smaller
    // side is the limit: with 2048 x 1024 it is 1024.
    caps.maximumTextureAspectRatio = caps.squareTexturesOnly ? 1
                                     : m_d3d.MaxTextureAspectRatio
                                         ? int(m_d3d.MaxTextureAspectRatio)
                                         : std::min(caps.maximumTextureWidth, caps.maximumTextureHeight);
}

void P_D3DAdapterTest::readOperations() {
    P_D3DDriverCaps& caps = *m_caps;
    // Each row holds a reference to its field, so the loop below writes straight into the
    // capabilities although the table is const.
    const struct {
        bool& field;
        DWORD bit;
        const char* name;
        bool isBump = false;
    } operations[] = {
        {caps.opAdd, D3DTEXOPCAPS_ADD, "ADD"},
        {caps.opModulate, D3DTEXOPCAPS_MODULATE, "MODULATE"},
        {caps.opSelectArg1, D3DTEXOPCAPS_SELECTARG1, "SELECTARG1"},
        {caps.opSelectArg2, D3DTEXOPCAPS_SELECTARG2, "SELECTARG2"},
        {caps.opDisable, D3DTEXOPCAPS_DISABLE, "DISABLE"},
        {caps.opBlendTextureAlpha, D3DTEXOPCAPS_BLENDTEXTUREALPHA, "BLENDTEXTUREALPHA"},
        {caps.opBumpEnvMap, D3DTEXOPCAPS_BUMPENVMAP, "BUMPENVMAP", true},
        {caps.opBumpEnvMapLuminance, D3DTEXOPCAPS_BUMPENVMAPLUMINANCE, "BUMPENVMAPLUMINANCE", true}};
    for (const auto& [field, bit, name, isBump] : operations) {
        // Bump mapping counts only with more than two blend stages. On a device with two,
        // BUMPENVMAP is logged as missing even if its bit is set. This is why readTextures() has
        // to run first.
        field = m_d3d.TextureOpCaps & bit && (!isBump || caps.textureBlendStages > 2);
        P_Device::runtimeVerbose(R_STR("%sD3DTEXOPCAPS_%s\n", field ? "" : "no ", name));
    }
    caps.opLerp = m_d3d.TextureOpCaps & D3DTEXOPCAPS_LERP;
    caps.temporaryRegister = m_d3d.PrimitiveMiscCaps & D3DPMISCCAPS_TSSARGTEMP;
}

void P_D3DAdapterTest::readPixels() {
    P_D3DDriverCaps& caps = *m_caps;
    // D3DBLEND values count from 1 while the capability bits count from 0, hence the - 1:
    // D3DBLEND_SRCALPHA is 5 and its bit is 1 << 4. Source and destination are looked up in
    // separate masks, and both must be there. The factors are stored even when the answer is
    // false, so they say nothing about support.
    const auto blends = [this](D3DBLEND source, D3DBLEND destination, P_DriverCaps::BlendFactors& factors) {
        factors = {source, destination};
        return (m_d3d.SrcBlendCaps >> (source - 1) & 1) && (m_d3d.DestBlendCaps >> (destination - 1) & 1);
    };
    caps.additiveBlending = blends(D3DBLEND_ONE, D3DBLEND_ONE, caps.additiveFactors);
    caps.multiplicativeBlending = blends(D3DBLEND_DESTCOLOR, D3DBLEND_ZERO, caps.multiplicativeFactors);
    caps.alphaBlending = blends(D3DBLEND_SRCALPHA, D3DBLEND_INVSRCALPHA, caps.alphaFactors);

    caps.cullNone = m_d3d.PrimitiveMiscCaps & D3DPMISCCAPS_CULLNONE;
    caps.cullCounterClockwise = m_d3d.PrimitiveMiscCaps & D3DPMISCCAPS_CULLCCW;
    caps.cullClockwise = m_d3d.PrimitiveMiscCaps & D3DPMISCCAPS_CULLCW;
    if (caps.cullNone) P_Device::runtimeVerbose("backface cull none\n");
    if (caps.cullCounterClockwise) P_Device::runtimeVerbose("backface cull ccw\n");
    if (caps.cullClockwise) P_Device::runtimeVerbose("backface cull cw\n");

    // Both are kept, but less-or-equal is preferred in the log, as it is when initDevice() in
    // D3D.cpp sets the depth test.
    caps.compareLessEqual = m_d3d.ZCmpCaps & D3DPCMPCAPS_LESSEQUAL;
    caps.compareLess = m_d3d.ZCmpCaps & D3DPCMPCAPS_LESS;
    P_Device::runtimeVerbose(caps.compareLessEqual ? "z compare lessequal\n"
                             : caps.compareLess    ? "z compare less\n"
                                                   : "no z compare\n");
    caps.wBuffer = m_d3d.RasterCaps & D3DPRASTERCAPS_WBUFFER;
    caps.vertexFog = m_d3d.RasterCaps & D3DPRASTERCAPS_FOGVERTEX;
    caps.tableFog = m_d3d.RasterCaps & D3DPRASTERCAPS_FOGTABLE;
    caps.rangeFog = m_d3d.RasterCaps & D3DPRASTERCAPS_FOGRANGE;
    caps.wFog = m_d3d.RasterCaps & D3DPRASTERCAPS_WFOG;
}
