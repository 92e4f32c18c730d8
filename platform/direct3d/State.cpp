/*
 * Sets up the Direct3D state that a device starts with and returns to. The constructor writes the
 * defaults that are not zero over arrays that the header has already zeroed. reset() assigns a
 * fresh State over the old one, which also sets the change flags again, and then moves the group
 * versions on so that programs send their uniforms anew.
 */
#include "platform/direct3d/State.h"

#include <bit>

namespace direct3d {

// Float states are kept as raw bits, not converted: 1.0f is stored as 0x3F800000.
float State::renderFloat(D3DRENDERSTATETYPE state) const { return std::bit_cast<float>(render[state]); }

void State::reset() {
    const auto seen = versions;
    *this = State();
    // Counting on from the old versions matters: a program that last saw version 7 now finds 8 and
    // sends the defaults. A plain 1 could equal a version it has already seen.
    for (std::size_t i = 0; i < seen.size(); ++i) versions[i] = seen[i] + 1;
}

State::State()
    : view(identity), projection(identity), world(matrixCount, identity), vertexConstants(256),
      pixelConstants(32) {
    const DWORD one = std::bit_cast<DWORD>(1.0f);
    constexpr DWORD on = 1;
    const std::pair<D3DRENDERSTATETYPE, DWORD> renderDefaults[] = {
        {D3DRS_ZENABLE, D3DZB_TRUE},
        {D3DRS_FILLMODE, D3DFILL_SOLID},
        {D3DRS_SHADEMODE, D3DSHADE_GOURAUD},
        {D3DRS_ZWRITEENABLE, on},
        {D3DRS_LASTPIXEL, on},
        {D3DRS_SRCBLEND, D3DBLEND_ONE},
        {D3DRS_DESTBLEND, D3DBLEND_ZERO},
        {D3DRS_CULLMODE, D3DCULL_CCW},
        {D3DRS_ZFUNC, D3DCMP_LESSEQUAL},
        {D3DRS_ALPHAFUNC, D3DCMP_ALWAYS},
        {D3DRS_FOGEND, one},
        {D3DRS_FOGDENSITY, one},
        {D3DRS_TEXTUREFACTOR, 0xFFFFFFFF},
        {D3DRS_CLIPPING, on},
        {D3DRS_LIGHTING, on},
        {D3DRS_COLORVERTEX, on},
        {D3DRS_LOCALVIEWER, on},
        {D3DRS_DIFFUSEMATERIALSOURCE, D3DMCS_COLOR1},
        {D3DRS_SPECULARMATERIALSOURCE, D3DMCS_COLOR2},
        {D3DRS_POINTSIZE, one},
        {D3DRS_COLORWRITEENABLE, 0xF},
    };
    for (auto [state, value] : renderDefaults) render[state] = value;
    for (DWORD i = 0; i < stageCount; ++i) {
        // Stage 0 multiplies the texture with the current colour; the disabled stage 1 ends the
        // chain.
        stages[i][D3DTSS_COLOROP] = i == 0 ? D3DTOP_MODULATE : D3DTOP_DISABLE;
        stages[i][D3DTSS_ALPHAOP] = i == 0 ? D3DTOP_SELECTARG1 : D3DTOP_DISABLE;
        stages[i][D3DTSS_COLORARG1] = stages[i][D3DTSS_ALPHAARG1] = D3DTA_TEXTURE;
        stages[i][D3DTSS_COLORARG2] = stages[i][D3DTSS_ALPHAARG2] = D3DTA_CURRENT;
        stages[i][D3DTSS_COLORARG0] = stages[i][D3DTSS_ALPHAARG0] = D3DTA_CURRENT;
        stages[i][D3DTSS_RESULTARG] = D3DTA_CURRENT;
        stages[i][D3DTSS_TEXCOORDINDEX] = i;
        textureMatrices[i] = identity;
    }
    for (auto& sampler : samplers) {
        sampler[D3DSAMP_ADDRESSU] = sampler[D3DSAMP_ADDRESSV] = sampler[D3DSAMP_ADDRESSW] = D3DTADDRESS_WRAP;
        sampler[D3DSAMP_MAGFILTER] = sampler[D3DSAMP_MINFILTER] = D3DTEXF_POINT;
        sampler[D3DSAMP_MAXANISOTROPY] = 1;
    }
    versions.fill(1); // programs have seen version 0
}

} // namespace direct3d
