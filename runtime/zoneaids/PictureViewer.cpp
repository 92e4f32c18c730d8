#include "runtime/zoneaids/PictureViewer.h"

#include "outside/enginecore/driver/Driver.h"

X_PictureViewer::X_PictureViewer(const std::string& fileName, int mapMode)
    : X_AdvSprite(fileName.c_str(), false, P_MaterialDefinitions::FILTER_BILINEAR,
                  P_MaterialDefinitions::ADDRESS_CLAMP, false),
      m_camera(X_own<P_Camera>()), m_scene(X_own<P_Scene>()) {
    if (mapMode != -1) {
        getMap()->setUsage(mapMode);
        getMap()->validate();
    }
    // Half a pixel to the left and up the texture's pixels fall onto those of the screen.
    const P_Driver& driver = *P_Driver::m_initializedDriver;
    const float width = P_Camera::SCREEN_WIDTH, height = P_Camera::SCREEN_HEIGHT;
    enableUVAdjustment(false);
    setScreenPosition(-0.5f * width / driver.getWidth(), -0.5f * height / driver.getHeight());
    setSize(width, height);
    m_camera->addTo(m_scene.get());
    addTo(m_scene.get());
}
