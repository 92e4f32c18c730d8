#pragma once

#include "outside/enginecore/scene/DeviceDependentVirtualObject.h"

#include <vector>

class P_PointLight;
class P_VirtualLight;

// The lights that touch an object, the strongest first: the device takes only a few at once.
class P_D3DVirtualObject final : public P_DeviceDependentVirtualObject {
public:
    struct Light {
        float weight;
        int slot;            // of the device
        P_PointLight* point; // null for lights of other kinds
    };

    using P_DeviceDependentVirtualObject::P_DeviceDependentVirtualObject;

    void prepareProcess() override;
    void prepareDirectionalLight(P_DirectionalLight* light) override;
    void preparePointLight(P_PointLight* light) override;
    void prepareSpotLight(P_SpotLight* light) override;

    const std::vector<Light>& getLights() const { return m_lights; }
    bool hasDirectionalLight() const { return m_hasDirectionalLight; }
    bool hasPositionalLight() const { return m_hasPositionalLight; }

private:
    float getWeight(const P_PointLight& light) const;

    std::vector<Light> m_lights;
    bool m_hasDirectionalLight = false, m_hasPositionalLight = false;
};
