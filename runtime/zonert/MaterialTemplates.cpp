#include "runtime/zonert/MaterialTemplates.h"

#include "bedrock/System.h"
#include "outside/enginecore/driver/Driver.h"
#include "outside/enginecore/materials/MaterialHelpers.h"
#include "runtime/zonert/LevelException.h"

namespace {

using Info = X_LevelMaterialInfo;

// Takes over what was made, or leaves the template as it is.
bool take(P_Material& to, P_Material* made) {
    if (!made) return false;
    to = *made;
    P_MaterialHelpers::freeMaterial(made);
    return true;
}

void demand(P_Material& to, P_Material* made, const char* name) {
    if (!take(to, made)) R_throw<X_LevelException_UnableToValidateMaterialTemplate>(name);
}

// The three kinds of a reflecting material stand in for the three plain ones.
constexpr struct { bool blend, alphaTest; } kinds[] = {{false, false}, {false, true}, {true, true}};

} // namespace

X_MaterialTemplates buildMaterialTemplates(P_Material::FILTER_MODE filter, bool& detailTextures,
                                           bool cubeMaps) {
    using Make = P_MaterialHelpers;
    X_MaterialTemplates all;
    demand(all[Info::MT_DIFFUSE], Make::makeTextureAndLightmap(filter), "MT_DIFFUSE");
    demand(all[Info::MT_DIFFUSE_ALPHATEST], Make::makeTextureAndLightmapTransparent(filter, false, true),
           "MT_DIFFUSE_ALPHATEST");
    demand(all[Info::MT_DIFFUSE_ALPHATESTWITHBLEND],
           Make::makeTextureAndLightmapTransparent(filter, true, true), "MT_DIFFUSE_ALPHATESTWITHBLEND");
    demand(all[Info::MT_ALPHABLEND], Make::makeTextureAndLightmapTransparent(filter, true, false),
           "MT_ALPHABLEND");
    demand(all[Info::MT_ADDITIVE], Make::makeAdditiveTexture(filter), "MT_ADDITIVE");

    all[Info::MT_DETAIL] = all[Info::MT_DIFFUSE];
    if (detailTextures)
        detailTextures = take(all[Info::MT_DETAIL], Make::makeTextureAndLightmapDetail(filter));

    const P_DriverCaps& caps = P_Driver::m_initializedDriver->getDriverCaps();
    for (const bool cube : {false, true}) {
        const bool hasMaps = !cube || caps.cubeMaps, wanted = !cube || cubeMaps;
        const bool reflects = hasMaps && caps.simultaneousTextures >= 3 && caps.textureBlendStages >= 3;
        const bool masks = hasMaps && caps.temporaryRegister && caps.opLerp &&
                           caps.simultaneousTextures >= 4 && caps.textureBlendStages >= 5;
        if (!reflects) Sys->verbose("Reflection caps check FAILED - using fallback\n");
        if (!masks) Sys->verbose("Masked reflection caps check FAILED - using fallback\n");

        P_Material* const plain = &all[cube ? Info::MT_CUBE_REFLECTION : Info::MT_REFLECTION];
        P_Material* const masked = &all[cube ? Info::MT_CUBE_REFLECTION_GLOSS : Info::MT_REFLECTION_GLOSS];
        for (int i = 0; i < 3; ++i) {
            const auto [blend, alphaTest] = kinds[i];
            plain[i] = masked[i] = all[i];
            if (reflects && wanted)
                take(plain[i], Make::makeTextureAndLightmapWithReflection(filter, blend, alphaTest, cube));
            if (masks && wanted)
                take(masked[i],
                     Make::makeTextureAndLightmapWithReflectionAndMask(filter, blend, alphaTest, cube));
        }
    }
    return all;
}
