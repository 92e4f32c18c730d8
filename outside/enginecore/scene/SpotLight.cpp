/*
 * Holds the angles of the cone and hands the light to the spot calls of driver and object, in
 * place of the point calls it would inherit.
 */
#include "outside/enginecore/scene/SpotLight.h"

#include "outside/enginecore/driver/CPUDriver.h"
#include "outside/enginecore/scene/DeviceDependentVirtualObject.h"

void P_SpotLight::setFalloffAngle(float angle, float hotspotAngle) {
    m_falloffAngle = angle;
    if (hotspotAngle >= 0) m_hotspotAngle = hotspotAngle;
}

void P_SpotLight::prepareScene(P_CPUDriver* driver, int slot) { driver->prepareSceneSpotLight(this, slot); }
void P_SpotLight::prepareObject(P_DeviceDependentVirtualObject* object) { object->prepareSpotLight(this); }
