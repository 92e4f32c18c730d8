#pragma once

#include "outside/enginecore/scene/BaseObject.h"
#include "outside/mathgfx/Color.h"

class P_CPUDriver;
class P_DeviceDependentVirtualObject;

// A light, which shines along its z axis if it shines in one direction. It lights the objects within its
// reach whose collision mask has its collision group.
class P_VirtualLight : public P_BaseObject {
public:
    ObjectType getType() const override { return TYPE_LIGHT; }

    // Each channel 0 to 255; more for a light that is brighter than white.
    void setColor(const G_FColor& color) { m_color = color; }
    const G_FColor& getColor() const { return m_color; }
    G_FColor& accessColor() { return m_color; }
    void setSpecularColor(const G_FColor& color) { m_specularColor = color; }
    const G_FColor& getSpecularColor() const { return m_specularColor; }

    virtual bool reaches(const M_Vector3& center, float radius) const = 0;

    // --- for drivers
    int getSlot() const { return m_slot; } // of the device, in this frame
    // Each calls the function for its own kind.
    virtual void prepareScene(P_CPUDriver* driver, int slot) = 0;
    virtual void prepareObject(P_DeviceDependentVirtualObject* object) = 0;

    static int getMaximumLightsPerObject() { return sm_maximumLightsPerObject; }
    static void setMaximumLightsPerObject(int lights) { sm_maximumLightsPerObject = lights; }

protected:
    void submit(P_Scene* scene) override;

private:
    friend P_Scene;

    static int sm_maximumLightsPerObject;

    G_FColor m_color{255, 255, 255}, m_specularColor{255, 255, 255};
    int m_slot = -1;
};
