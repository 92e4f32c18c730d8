#pragma once

#include "outside/enginecore/scene/VirtualLight.h"

// Shines to all sides, up to its range.
class P_PointLight : public P_VirtualLight {
public:
    const char* getObjectType() const override { return "P_PointLight"; }

    void setFalloffRange(float range) { m_range = range; }
    float getFalloffRange() const { return m_range; }
    // At the part t of the range the light is divided by x + y t + z t².
    void setFalloffCurve(const M_Vector3& curve) { m_curve = curve; }
    const M_Vector3& getFalloffCurve() const { return m_curve; }
    // The same for a distance in place of t.
    M_Vector3 getAttenuation() const;

    bool reaches(const M_Vector3& center, float radius) const override;
    void prepareScene(P_CPUDriver* driver, int slot) override;
    void prepareObject(P_DeviceDependentVirtualObject* object) override;

private:
    float m_range = 1;
    M_Vector3 m_curve{1, 0, 0};
};
