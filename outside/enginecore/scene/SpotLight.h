#pragma once

#include "outside/enginecore/scene/PointLight.h"

// A point light that shines into a cone: fully within the hotspot angle, not at all beyond the falloff angle.
class P_SpotLight : public P_PointLight {
public:
    const char* getObjectType() const override { return "P_SpotLight"; }

    // Angles go from side to side of the cone, in radians. A falloff angle may bring its hotspot angle along;
    // below zero it leaves it.
    void setFalloffAngle(float angle, float hotspotAngle = -1);
    void setHotspotAngle(float angle) { m_hotspotAngle = angle; }
    float getFalloffAngle() const { return m_falloffAngle; }
    float getHotspotAngle() const { return m_hotspotAngle; }
    // The light within the cone is raised to this.
    void setFalloff(float exponent) { m_falloff = exponent; }
    float getFalloff() const { return m_falloff; }
    M_Vector3 getDirection() const { return getObjectToWorldMatrix().rotation[2]; } // in the world

    void prepareScene(P_CPUDriver* driver, int slot) override;
    void prepareObject(P_DeviceDependentVirtualObject* object) override;

private:
    float m_falloffAngle = 1, m_hotspotAngle = 0.5f, m_falloff = 1;
};
