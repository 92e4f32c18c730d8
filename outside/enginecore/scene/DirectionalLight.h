#pragma once

#include "outside/enginecore/scene/VirtualLight.h"

// Shines everywhere, in one direction.
class P_DirectionalLight : public P_VirtualLight {
public:
    const char* getObjectType() const override { return "P_DirectionalLight"; }

    // Turns it; its position stays.
    void setDirection(const M_Vector3& direction);
    M_Vector3 getDirection() const { return getObjectToWorldMatrix().rotation[2]; } // in the world

    bool reaches(const M_Vector3&, float) const override { return true; }
    void prepareScene(P_CPUDriver* driver, int slot) override;
    void prepareObject(P_DeviceDependentVirtualObject* object) override;
};
