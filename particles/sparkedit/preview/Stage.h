#pragma once

#include "outside/enginecore/scene/Camera.h"
#include "outside/enginecore/scene/Scene.h"

struct PSE_PreviewSettings;

// Where everything stands in the preview, and how it moves: the effect hangs on an object that may fly, fall
// and be followed by the camera.
class PSE_Stage {
public:
    PSE_Stage();

    void reset(const PSE_PreviewSettings& settings);
    void advance(const PSE_PreviewSettings& settings, float seconds);
    const M_Vector3& getVelocity() const { return m_velocity; } // of the object

    P_Scene scene;
    P_BaseObject surroundings; // the scene's model and its lights
    P_BaseObject object;       // the object's model and its lights
    P_BaseObject system;       // where the effect sits on it
    P_Camera camera;

private:
    void follow(float distance);

    M_Vector3 m_velocity, m_cameraStart;
};
