#include "drivers/dx8drv/MaterialInfo.h"

#include "bedrock/System.h"
#include "drivers/dx8drv/D3D.h"
#include "drivers/dx8drv/PassFinder.h"
#include "outside/enginecore/geometry/OutputPrimitive.h"

void P_D3DMaterialInfo::validate(const P_LayerArray& layers) {
    P_OutputPrimitive::forgetCurrentMaterial(); // whose states are tried out now
    m_driver.unbindTextures();
    m_passes = P_D3DPassFinder(m_driver, m_info, layers).find();
}

void P_D3DMaterialInfo::endValidation() {
    if (P_Device::m_bMaterialVerbose) verboseStages();
}

void P_D3DMaterialInfo::apply(int pass) const { apply(m_driver, m_passes[pass]); }

void P_D3DMaterialInfo::apply(P_D3D& driver, const D3DPassInfo& pass) {
    const int stages = int(pass.stages.size());
    for (int i = 0; i < stages; ++i)
        for (const auto& [state, value] : pass.stages[i].states) driver.setTextureStageState(i, state, value);
    if (stages < int(P_D3DStateCache::STAGES)) {
        driver.setTextureStageState(stages, D3DTSS_COLOROP, D3DTOP_DISABLE);
        driver.setTextureStageState(stages, D3DTSS_ALPHAOP, D3DTOP_DISABLE);
    }
    driver.setRenderState(D3DRS_TEXTUREFACTOR, pass.textureFactor);
    driver.setRenderState(D3DRS_SPECULARENABLE, pass.specular);
    driver.setRenderState(D3DRS_ALPHABLENDENABLE, pass.blending);
    if (!pass.blending) return;
    driver.setRenderState(D3DRS_SRCBLEND, pass.sourceBlend);
    driver.setRenderState(D3DRS_DESTBLEND, pass.destinationBlend);
}

void P_D3DMaterialInfo::verboseStages() const {
    for (std::size_t i = 0; i < m_passes.size(); ++i) {
        const D3DPassInfo& pass = m_passes[i];
        std::string text = R_STR("%spass%u : \n", pass.blending ? "" : "opaque ", unsigned(i));
        for (const D3DPassInfo::Stage& stage : pass.stages) {
            text += R_STR("Texture  =%d\n      CoordinateIndex%d ", stage.texture, stage.coordinateSet);
            for (const auto& [state, value] : stage.states) text += R_STR("%u=%x ", state, value);
            text += "\n";
        }
        P_Device::materialVerbose(text.c_str());
    }
}
