#pragma once

#include "models/qm2/LightAnimation.h"
#include "models/qm2/LoaderCallbacks.h"
#include "models/qm2/ObjectAnimation.h"
#include "outside/enginecore/scene/DirectionalLight.h"
#include "outside/enginecore/scene/SpotLight.h"
#include "platform/mfc/String.h"

#include <map>

// Keeps the colours of a scene's surroundings.
class EnvironmentCallback : public QM2::QM_EnvironmentCallback {
public:
    void operator()(const QM2::EnvironmentChunk& environment) override { ambient = environment.ambient; }

    G_Color ambient{48, 48, 48};
};

// Makes the lights of a model, and keeps them. Each hangs on the light that it belongs to, the others on
// `root`.
class LightCallback : public QM2::QM_LightCallback {
public:
    explicit LightCallback(P_ObjectContainer& root) : m_root(root) {}

    void operator()(const QM2::SpotLightAnimationChunk& record) override { attach(m_spotLights, record); }
    void operator()(const QM2::DirectionalLightAnimationChunk& record) override {
        attach(m_directionalLights, record);
    }
    void operator()(const QM2::PointLightAnimationChunk& record) override { attach(m_pointLights, record); }
    void operator()(const QM2::SpotLightChunk& record) override;
    void operator()(const QM2::DirectionalLightChunk& record) override;
    void operator()(const QM2::PointLightChunk& record) override;

    // Moves the lights that belong to meshes to where these stand. The model is complete, and in no scene
    // yet.
    void placeAtMeshes(const QM2::QM_ObjectAnimation& model);
    void animate(float seconds);

private:
    template <class Light, class Animation> struct Entry {
        std::unique_ptr<Light> light;
        std::unique_ptr<Animation> animation; // null without one
    };
    template <class Light, class Animation> using Lights = std::vector<Entry<Light, Animation>>;

    template <class Light, class Animation, class Record>
    Light& add(Lights<Light, Animation>& lights, const Record& record);
    template <class Light, class Animation, class Record>
    static void attach(Lights<Light, Animation>& lights, const Record& record);

    P_ObjectContainer& m_root;
    Lights<P_PointLight, QM2::QM_PointLightAnimation> m_pointLights;
    Lights<P_DirectionalLight, QM2::QM_DirectionalLightAnimation> m_directionalLights;
    Lights<P_SpotLight, QM2::QM_SpotLightAnimation> m_spotLights;
    std::map<R_String, P_VirtualLight*> m_lightsByName;
    std::vector<std::pair<P_VirtualLight*, R_String>> m_lightsOfOthers; // and whose they are
};

// A model that the preview shows with the effect.
struct PSE_ImportedModel {
    explicit PSE_ImportedModel(P_ObjectContainer& root) : lights(root) {}

    LightCallback lights;
    QM2::QM_ObjectAnimation model;
};

// Loads the block of a model script, with its lights, below `root`. Without a script there is none. One that
// is gone is taken out, and when no block was chosen yet the user is asked for one: both texts may change.
std::unique_ptr<PSE_ImportedModel> PSE_importModel(CString& script, CString& block, P_ObjectContainer& root,
                                                   EnvironmentCallback& environment);
