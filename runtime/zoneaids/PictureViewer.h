#pragma once

#include "outside/enginecore/scene/Camera.h"
#include "outside/enginecore/scene/Scene.h"
#include "runtime/zoneaids/AdvSprite.h"

#include <string>

// A picture that fills the screen, in a scene of its own, to which others can be added.
//
//     viewer.getScene()->render(viewer.getCamera());
class X_PictureViewer : public X_AdvSprite {
public:
    // The map mode is a P_Map::Usage, or -1 for that of sprites.
    X_PictureViewer(const std::string& fileName, int mapMode);

    P_Camera* getCamera() const { return m_camera.get(); }

private:
    X_Owned<P_Camera> m_camera;
    X_Owned<P_Scene> m_scene;
};
