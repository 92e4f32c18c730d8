/*
 * Brings a material's blending, depth, culling, alpha test and texture stages to the current
 * device. Render states that have not changed are dropped by the Device, so calling this for each
 * object is cheap in that part; stage and sampler states are sent each time.
 */
#include "render/dxshim/Material.h"

#include "render/dxshim/Device.h"

void D::Material::use() const {
    Device* device = Device::getInstance();
    device->setRenderState(D3DRS_ALPHABLENDENABLE, m_blend != Opaque);
    if (m_blend != Opaque) {
        // Indexed by the Blend value, so the rows must keep the order of that enum. The first, for
        // Opaque, just fills its place.
        static constexpr struct {
            D3DBLEND source, destination;
        } factors[] = {{D3DBLEND_ONE, D3DBLEND_ZERO},
                       {D3DBLEND_ONE, D3DBLEND_ONE},
                       {D3DBLEND_DESTCOLOR, D3DBLEND_ZERO},
                       {D3DBLEND_SRCALPHA, D3DBLEND_INVSRCALPHA}};
        device->setRenderState(D3DRS_SRCBLEND, factors[m_blend].source);
        device->setRenderState(D3DRS_DESTBLEND, factors[m_blend].destination);
    }
    device->setRenderState(D3DRS_CULLMODE, m_cull);
    device->setRenderState(D3DRS_ZENABLE, D3DZB_TRUE);
    device->setRenderState(D3DRS_ZFUNC, m_zFunc);
    device->setRenderState(D3DRS_ZWRITEENABLE, m_zWrite);
    device->setRenderState(D3DRS_ALPHATESTENABLE, m_alphaTest);
    if (m_alphaTest) {
        // A pixel stays when its alpha is at least the reference: with 128, 127 is dropped and 128
        // drawn.
        device->setRenderState(D3DRS_ALPHAFUNC, D3DCMP_GREATEREQUAL);
        device->setRenderState(D3DRS_ALPHAREF, DWORD(m_alphaRef));
    }

    // Stages from the first empty one on are not touched and keep what they had.
    for (int i = 0; i < int(m_stages.size()) && m_stages[std::size_t(i)].texture; ++i) {
        const Stage& stage = m_stages[std::size_t(i)];
        device->setTexture(i, stage.texture);
        device->setSamplerState(i, D3DSAMP_MINFILTER, stage.minFilter);
        device->setSamplerState(i, D3DSAMP_MAGFILTER, stage.magFilter);
        device->setSamplerState(i, D3DSAMP_MIPFILTER, stage.mipFilter);
        device->setSamplerState(i, D3DSAMP_ADDRESSU, stage.addressMode);
        device->setSamplerState(i, D3DSAMP_ADDRESSV, stage.addressMode);
        // Stage i reads texture coordinate set i, and the next line turns its texture matrix off.
        device->setTextureStageState(i, D3DTSS_TEXCOORDINDEX, DWORD(i));
        device->setTextureStageState(i, D3DTSS_TEXTURETRANSFORMFLAGS, D3DTTFF_DISABLE);
    }
}
