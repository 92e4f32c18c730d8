/*
 * Turns a range and a falloff curve into attenuation by distance, and tells which spheres the
 * light reaches.
 */
#include "outside/enginecore/scene/PointLight.h"

#include "outside/enginecore/driver/CPUDriver.h"
#include "outside/enginecore/scene/DeviceDependentVirtualObject.h"

M_Vector3 P_PointLight::getAttenuation() const {
    // With range 10 and curve 1, 2, 3 this gives 1, 0.2, 0.03; at distance 5 both forms divide by
    // 2.75. A range of zero leaves only the constant part.
    const float part = m_range > 0 ? 1 / m_range : 0;
    return {m_curve.x, m_curve.y * part, m_curve.z * part * part};
}

bool P_PointLight::reaches(const M_Vector3& center, float radius) const {
    const float distance = m_range + radius;
    return m_range > 0 && (center - getPosition()).lengthSquared() < distance * distance;
}

void P_PointLight::prepareScene(P_CPUDriver* driver, int slot) { driver->prepareScenePointLight(this, slot); }
void P_PointLight::prepareObject(P_DeviceDependentVirtualObject* object) { object->preparePointLight(this); }
