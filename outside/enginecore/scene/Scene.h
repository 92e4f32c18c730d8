#pragma once

#include "outside/enginecore/driver/Registered.h"
#include "outside/enginecore/geometry/SortBuffer.h"
#include "outside/enginecore/scene/ObjectContainer.h"
#include "outside/mathgfx/Color.h"

#include <vector>

class P_BaseObject;
class P_Camera;
class P_OutputPrimitive;
class P_VirtualLight;
class P_VirtualObject;

// Objects that are drawn together.
class P_Scene : public P_ObjectContainer, private P_Registered<P_Scene> {
public:
    // Light slots 0 and 1 are for the volume lighting of each object.
    static constexpr int FIRST_LIGHT_SLOT = 2;

    P_Scene() = default;
    ~P_Scene() override;

    P_Scene* getScene() override { return this; }

    // Between beginScene and endScene of the driver, whose viewport stays as it was. An object that is asked
    // in a frame may draw the scene itself, as a mirror does into its texture.
    void render(P_Camera* camera);
    // The one that it was rendered with last; null once that is gone.
    P_Camera* getCamera() const { return m_camera; }
    static void forgetCamera(const P_Camera* camera);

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
    friend P_Registered<P_Scene>;

    class Frame;
    struct WaitingFrame {
        P_Camera* camera;
        std::vector<P_BaseObject*> objects;
    };
    struct Draw {
        bool sorting;
        unsigned priority;
        P_VirtualObject* object;
        int instance;
        P_OutputPrimitive* output;
    };

    void list(const P_ObjectContainer& container, bool onlyDrawn);
    template <class Ask> void askAll(Ask ask);
    void forget(P_BaseObject* object); // it leaves the scene, with all that is below it
    void draw();
    void setView();
    void prepareLights();
    void renderInstances();

    P_Camera* m_camera = nullptr;
    G_FColor m_ambientColor{0, 0, 0};
    float m_fogStart = 0, m_fogEnd = 0, m_fogDensity = 0;
    // Of this frame: all that are asked, where those that leave meanwhile become null, and what they
    // submitted.
    std::vector<P_BaseObject*> m_frame;
    std::vector<WaitingFrame> m_waitingFrames; // in which somebody is asked and draws this one
    unsigned m_framesWithin = 0;               // drawn so since the scene was made
    std::vector<P_VirtualLight*> m_lights;
    std::vector<P_VirtualObject*> m_objects;
    std::vector<Draw> m_draws;
    P_SortBuffer m_sortBuffer;
};
