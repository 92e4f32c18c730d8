/*
 * Finds, keeps and applies the passes in which a material is drawn. Results are stored by the bump
 * kinds of the textures, so copies of a material that share layers can switch between them without
 * a new search. validate() must come before passes are read, and adaptTo() then selects the set
 * for the copy to be drawn.
 */
#include "drivers/dx8drv/MaterialInfo.h"

#include "bedrock/System.h"
#include "drivers/dx8drv/D3D.h"
#include "drivers/dx8drv/PassFinder.h"
#include "outside/enginecore/geometry/OutputPrimitive.h"
#include "outside/enginecore/materials/Material.h"

// Stored passes belong to the old layers, so they are dropped before the search starts again with
// no bump maps.
void P_D3DMaterialInfo::validate(const P_LayerArray& layers) {
    m_found.clear();
    findPasses(layers, {});
}

void P_D3DMaterialInfo::findPasses(const P_LayerArray& layers, const P_BumpKinds& bumps) {
    P_OutputPrimitive::forgetCurrentMaterial(); // whose states are tried out now
    if (!m_found.contains(bumps)) {
        m_driver.unbindTextures();
        m_found[bumps] = P_D3DPassFinder(m_driver, m_info, layers, bumps).find();
    }
    // Entries of a std::map stay where they are when others are added, so this pointer holds until
    // validate() clears the map.
    m_passes = &m_found[bumps];
    m_bumps = bumps;
}

// Missing textures and maps of other kinds keep the default value. With a BUMP map as texture 1,
// just bumps[1] differs, and if the last material had the same pattern nothing is searched.
void P_D3DMaterialInfo::adaptTo(const P_Material& material) {
    P_BumpKinds bumps{};
    for (int i = 0; i < material.getTextureCount(); ++i) {
        const P_Map* const map = material.getTexture(i);
        if (map && (map->getKind() == P_Map::BUMP || map->getKind() == P_Map::LUMINANCE_BUMP))
            bumps[i] = map->getKind();
    }
    if (bumps == m_bumps) return;
    findPasses(m_info.getLayers(), bumps);
    endValidation();
}

void P_D3DMaterialInfo::endValidation() {
    if (P_Device::m_bMaterialVerbose) verboseStages();
}

void P_D3DMaterialInfo::apply(int pass) const { apply(m_driver, getD3DPassInfo(pass)); }

void P_D3DMaterialInfo::apply(P_D3D& driver, const D3DPassInfo& pass) {
    const int stages = int(pass.stages.size());
    for (int i = 0; i < stages; ++i)
        for (const auto& [state, value] : pass.stages[i].states) driver.setTextureStageState(i, state, value);
    // Direct3D ends the cascade at the first disabled colour stage, so stages left over from an
    // earlier pass do no harm. When the pass fills every stage there is none behind it to switch
    // off.
    if (stages < int(P_D3DStateCache::STAGES)) {
        driver.setTextureStageState(stages, D3DTSS_COLOROP, D3DTOP_DISABLE);
        driver.setTextureStageState(stages, D3DTSS_ALPHAOP, D3DTOP_DISABLE);
    }
    driver.setRenderState(D3DRS_TEXTUREFACTOR, pass.textureFactor);
    driver.setRenderState(D3DRS_SPECULARENABLE, pass.specular);
    driver.setRenderState(D3DRS_ALPHABLENDENABLE, pass.blending);
    // Blend factors have no effect while blending is off, so they are left as they were.
    if (!pass.blending) return;
    driver.setRenderState(D3DRS_SRCBLEND, pass.sourceBlend);
    driver.setRenderState(D3DRS_DESTBLEND, pass.destinationBlend);
}

void P_D3DMaterialInfo::verboseStages() const {
    for (int i = 0; i < getPassCount(); ++i) {
        const D3DPassInfo& pass = getD3DPassInfo(i);
        std::string text = R_STR("%spass%d : \n", pass.blending ? "" : "opaque ", i);
        for (const D3DPassInfo::Stage& stage : pass.stages) {
            text += R_STR("Texture  =%d\n      CoordinateIndex%d ", stage.texture, stage.coordinateSet);
            for (const auto& [state, value] : stage.states) text += R_STR("%u=%x ", state, value);
            text += "\n";
        }
        P_Device::materialVerbose(text.c_str());
    }
}
