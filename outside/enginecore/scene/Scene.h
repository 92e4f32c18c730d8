#pragma once

#include "outside/enginecore/geometry/SortBuffer.h"
#include "outside/enginecore/scene/ObjectContainer.h"
#include "outside/mathgfx/Color.h"

#include <vector>

class P_Camera;
class P_VirtualLight;
class P_VirtualObject;

// Objects that are drawn together.
class P_Scene : public P_ObjectContainer {
public:
    // Light slots 0 and 1 are for the volume lighting of each object.
    static constexpr int FIRST_LIGHT_SLOT = 2;

    P_Scene* getScene() override { return this; }

    // Between beginScene and endScene of the driver.
    void render(P_Camera* camera);
    P_Camera* getCamera() const { return m_camera; } // the one that it was rendered with last

    // Each channel 0 to 255.
    void setAmbientColor(const G_FColor& color) { m_ambientColor = color; }
    const G_FColor& getAmbientColor() const { return m_ambientColor; }

    // From start to end for materials with linear fog, else by the density.
    void setFog(float start, float end, float density) {
        m_fogStart = start;
        m_fogEnd = end;
        m_fogDensity = density;
    }
    float getFogStart() const { return m_fogStart; }
    float getFogEnd() const { return m_fogEnd; }
    float getFogDensity() const { return m_fogDensity; }

    // For objects that submit themselves to this frame.
    void submitLight(P_VirtualLight* light) { m_lights.push_back(light); }
    void submitObject(P_VirtualObject* object) { m_objects.push_back(object); }

private:
    friend P_BaseObject;

    void execute(P_ObjectContainer* container);
    void collect(P_ObjectContainer* container);
    void prepareLights();
    void renderInstances();
    // An object leaves, to which the walk over the objects or the camera may point.
    void forget(P_BaseObject* object);

    P_Camera* m_camera = nullptr;
    G_FColor m_ambientColor{0, 0, 0};
    float m_fogStart = 0, m_fogEnd = 0, m_fogDensity = 0;
    std::vector<P_VirtualLight*> m_lights;
    std::vector<P_VirtualObject*> m_objects;
    std::vector<P_BaseObject*> m_next; // where the walk goes on, on each level
    P_SortBuffer m_sortBuffer;
};
