/*
 * Reads and writes the two kinds of stored light and makes engine lights from them. Both create
 * methods take the reach from virtual getters, then leave matrix, colour and falloff curve to
 * shine(). An engine light gets its values once, when it is made; later changes to the stored
 * light do not go through to it.
 */
#include "runtime/zonestore/StaticLights.h"

#include "outside/enginecore/scene/SpotLight.h"
#include "outside/mathgfx/Stream.h"

// Takes spot lights as well, since P_SpotLight derives from P_PointLight.
static void shine(P_PointLight& light, const X_LevelDBLevelObject& from, const G_FColor& color) {
    light.setObjectMatrix(from.getObjectToRoomMatrix());
    light.setColor(color);
    light.setFalloffCurve({0.01f, 0, 20});
}

void X_LevelDBStaticLight::loadBase(R_MemoryFile& file) {
    X_LevelDBLevelObject::loadBase(file);
    file >> m_rotationInsideRoom >> m_color >> m_area >> m_intensity >> m_hotspotAngle >> m_falloffAngle >>
        m_falloffRange >> m_colorMultiplier;
}
void X_LevelDBStaticLight::saveBase(R_MemoryFile& file) const {
    X_LevelDBLevelObject::saveBase(file);
    file << m_rotationInsideRoom << m_color << m_area << m_intensity << m_hotspotAngle << m_falloffAngle
         << m_falloffRange << m_colorMultiplier;
}

P_SpotLight* X_LevelDBStaticLight::createP_SpotLight() const {
    P_SpotLight* const light = R_new<P_SpotLight>();
    light->setHotspotAngle(getSpotlightCreationHotspotAngle());
    light->setFalloffAngle(getSpotlightCreationFalloffAngle(), -1);
    light->setFalloffRange(getSpotlightCreationFalloffRange());
    // The multiplier goes into the engine light only; the stored colour stays as it was, so a
    // second light does not come out multiplied twice.
    shine(*light, *this, m_color * m_colorMultiplier);
    return light;
}
// Has to be R_delete, the counterpart of the R_new in createP_SpotLight.
void X_LevelDBStaticLight::freeP_SpotLight(P_SpotLight* light) { R_delete(light); }

void X_LevelDBStaticPointLight::loadBase(R_MemoryFile& file) {
    X_LevelDBLevelObject::loadBase(file);
    file >> m_color >> m_falloffRange >> m_colorMultiplier;
}
void X_LevelDBStaticPointLight::saveBase(R_MemoryFile& file) const {
    X_LevelDBLevelObject::saveBase(file);
    file << m_color << m_falloffRange << m_colorMultiplier;
}

P_PointLight* X_LevelDBStaticPointLight::createP_PointLight() const {
    P_PointLight* const light = R_new<P_PointLight>();
    light->setFalloffRange(getPointlightCreationFalloffRange());
    shine(*light, *this, m_color * m_colorMultiplier);
    return light;
}
void X_LevelDBStaticPointLight::freeP_PointLight(P_PointLight* light) { R_delete(light); }
