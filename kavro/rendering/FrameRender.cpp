/*
 * Draws one frame of a level view, from checking that a frame can be drawn now to showing the
 * finished picture. render() turns away nested and paused calls, works out the pixel size again,
 * and then creates resources, restores a lost device, or collects the queues and flushes them.
 * flush() sets up the device and goes through the queues in an order that depth testing and
 * blending depend on. Two sizes run side by side: the area is in window units, while m_width and
 * m_height count device pixels. Exceptions decide whether the next frame recovers the device or
 * drawing stops.
 */
#include "bedrock/Profile.h"
#include "bedrock/System.h"
#include "kavro/framework/KavroApp.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/SceneView.h"
#include "kavro/rendering/Overlays.h"
#include "kavro/rendering/Primitives.h"
#include "kavro/rendering/RenderingContext.h"
#include "platform/windows/DC.h"
#include "render/drawkit/LineRenderer.h"
#include "render/drawkit/TextRenderer.h"
#include "render/dxshim/Direct3D.h"
#include "render/dxshim/Stats.h"
#include "scenedoc/animation/MeshAnimation.h"
#include "scenedoc/entities/LevelEntity.h"

#include <QWidget>
#include <algorithm>
#include <bit>
#include <cmath>

void KV_RenderingContext::fitToWindow() {
    // At least 1, since a window without any size would otherwise lead to a division by zero
    // below.
    m_areaWidth = std::max(m_windowWidth, 1);
    m_areaHeight = std::max(m_windowHeight, 1);
    if (m_square) m_areaWidth = m_areaHeight = std::min(m_areaWidth, m_areaHeight);
    // As many pixels as the screen has there, up to what the device draws.
    const double density =
        std::min({m_view->widget() ? m_view->widget()->devicePixelRatioF() : 1,
                  static_cast<double>(Width) / m_areaWidth, static_cast<double>(Height) / m_areaHeight});
    // An area 800 wide at a density of 1.5 becomes 1200 pixels. Were Width 1000, the density would
    // drop to 1.25 for both sides, so the picture keeps its proportions.
    m_width = std::max(static_cast<int>(std::lround(m_areaWidth * density)), 1);
    m_height = std::max(static_cast<int>(std::lround(m_areaHeight * density)), 1);
}

void KV_RenderingContext::resize(int width, int height) {
    m_windowWidth = width;
    m_windowHeight = height;
    fitToWindow();
}

void KV_RenderingContext::setSquare(bool square) {
    m_square = square;
    fitToWindow();
}

void KV_RenderingContext::paint(CDC& dc) { m_frames.paint(dc, {m_areaWidth, m_areaHeight}); }

void KV_RenderingContext::grabFrame(G_Image* image) const { D::Device::getInstance()->grabScreen(image); }

// For the length of a frame, where a playback has something. The level holds it where it arrives: what is
// saved or changed meanwhile must not find it on its way.
class PlayedPlace {
public:
    // The old place is saved before the new one is put. Without a playing animation m_entity stays
    // null, and the destructor then changes nothing.
    PlayedPlace() {
        const MFC_KavroApp* const app = MFC_KavroApp::getInstance();
        KV_MeshAnimation* const animation = app ? app->getPlayingAnimation() : nullptr;
        if (!animation) return;
        m_entity = app->getPlayingEntity();
        m_place = {m_entity->getRotation(), m_entity->getPosition()};
        const M_Matrix4x3 now = animation->getMatrixAt(static_cast<float>(animation->accessTimer().getAge()));
        put({M_Matrix3d(now.rotation), M_Vector3d(now.translation)});
    }
    // Also runs when an exception leaves the drawing, so the entity is back in its place before
    // the handlers in render() start.
    ~PlayedPlace() {
        if (m_entity) put(m_place);
    }
    // A copy would put the entity back a second time, the first time perhaps in the middle of the
    // frame.
    PlayedPlace(const PlayedPlace&) = delete;
    PlayedPlace& operator=(const PlayedPlace&) = delete;

private:
    void put(const M_Matrix4x3d& place) {
        m_entity->setPosition(place.translation);
        m_entity->setRotation(place.rotation);
    }

    KV_LevelEntity* m_entity = nullptr;
    M_Matrix4x3d m_place;
};

void KV_RenderingContext::render() {
    if (!m_enabled || m_rendering || !m_view->getKavroDoc() || !m_view->getKavroDoc()->getLevel()) return;
    // A frame asked for during a pause is not drawn, but m_redrawWanted remembers that one is due.
    if (KV_RenderingPause::isActive()) {
        m_redrawWanted = true;
        return;
    }
    // From here on a nested call returns at once, until the flag is cleared at the end.
    m_rendering = true;
    sm_current = this;
    KV_ProfilingOverlay& profiling = KV_ProfilingOverlay::instance();
    profiling.beginProfiledFrame();
    // Cleared before the drawing, not after it, so that a request made during this frame survives.
    m_redrawWanted = false;
    fitToWindow(); // on a screen that may be another one by now
    try {
        if (!m_resourcesCreated) {
            createResources();
            m_view->InvalidateRect(nullptr, FALSE); // this frame draws nothing
        } else if (m_deviceLost) {
            // When the reset fails, m_deviceLost stays set and the next frame tries again. Objects
            // are created only on a device that has come back.
            if (D::Device::getInstance()->reset()) {
                createDeviceObjects();
                m_deviceLost = false;
            }
            // Wanted whether or not the reset worked, since this frame has shown nothing.
            m_redrawWanted = true;
        } else {
            // Lives to the end of this branch, so collect() and flush() both find the entity where
            // the animation has it.
            const PlayedPlace played;
            D::Stats::getInstance()->clear();
            collect();
            profiling.draw();
            flush();
        }
    } catch (const D::Exception_DeviceLost*) {
        Sys->verbose("Device lost\n");
        // Direct3D refuses to reset a device while resources of its default pool are still held,
        // so they go now, before the next frame calls reset().
        releaseDeviceObjects();
        m_deviceLost = m_redrawWanted = true;
    } catch (const R_Exception* error) {
        Sys->verbose("Exception while rendering:\n\n%s", error->getErrorMessage());
        // Turns drawing off, so that the same error does not come back with each frame. The text
        // is kept in m_failure.
        m_enabled = false;
        m_failure = error->getErrorMessage();
    }
    profiling.endProfiledFrame();
    m_rendering = false;
}

void KV_RenderingContext::flush() {
    D::Device& device = *D::Device::getInstance();
    device.setViewport(0, 0, m_width, m_height);
    device.clearScreen(m_view->getKavroDoc()->getPreferences()->getBGColor(),
                       D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER);
    device.beginScene();
    device.setWorldToViewMatrix(m_camera.getWorldToLocalMatrix());
    device.setProjectionMatrix(m_camera.getProjectionMatrix());
    invalidateMaterialCache();

    const std::pair<D3DRENDERSTATETYPE, DWORD> states[] = {{D3DRS_CLIPPING, TRUE},
                                                           {D3DRS_LIGHTING, FALSE},
                                                           {D3DRS_FOGENABLE, FALSE},
                                                           {D3DRS_FILLMODE, D3DFILL_SOLID},
                                                           {D3DRS_ZENABLE, TRUE},
                                                           {D3DRS_ZFUNC, D3DCMP_LESSEQUAL},
                                                           {D3DRS_ALPHAFUNC, D3DCMP_GREATEREQUAL}};
    // With LESSEQUAL, a second pass over the same triangles gets through at equal depth.
    for (const auto& [state, value] : states) device.setRenderState(state, value);
    // Lines look as wide as on any screen, however many pixels that takes.
    const float lineWidth = std::round(static_cast<float>(m_width) / static_cast<float>(m_areaWidth));
    // Direct3D wants the bits of a float in this DWORD, and a plain conversion would store the
    // integer instead. With 1200 pixels for an area of 800, the ratio 1.5 is rounded to 2.
    device.setRenderState(D3DRS_POINTSIZE, std::bit_cast<DWORD>(lineWidth));
    device.setTextureStageState(0, D3DTSS_RESULTARG, D3DTA_CURRENT);
    // Null shaders bring back the fixed function pipeline, whatever was set last.
    device.setVShader(nullptr);
    device.setPShader(nullptr);
    for (int sampler = 0; sampler < KV_MaterialState::Stages; ++sampler) {
        device.setSamplerState(sampler, D3DSAMP_MINFILTER, D3DTEXF_LINEAR);
        device.setSamplerState(sampler, D3DSAMP_MAGFILTER, D3DTEXF_LINEAR);
        device.setSamplerState(sampler, D3DSAMP_MIPFILTER, D3DTEXF_POINT);
        device.setSamplerState(sampler, D3DSAMP_ADDRESSU, D3DTADDRESS_WRAP);
        device.setSamplerState(sampler, D3DSAMP_ADDRESSV, D3DTADDRESS_WRAP);
    }

    // What lies behind shines through what is in front of it.
    std::stable_sort(
        m_rendererQueue.begin(), m_rendererQueue.end(),
        [](const QueuedRenderer& a, const QueuedRenderer& b) { return a.distance < b.distance; });
    // Nearest first, so that the depth test can reject what is hidden. The translucent pass below
    // walks the same queue backwards, farthest first, as blending needs it. The stable sort keeps
    // renderers at equal distance in the order in which they were queued.
    for (const QueuedRenderer& queued : m_rendererQueue) queued.renderer->renderOpaque();
    drawWaiting();
    for (auto queued = m_rendererQueue.rbegin(); queued != m_rendererQueue.rend(); ++queued)
        queued->renderer->renderTranslucent();
    {
        const R_Profile profile("Marker mesh");
        m_markers->draw();
    }
    {
        const R_Profile profile("Bounds");
        setDepthOffset(0.0005f); // out of the faces of what is a box itself
        for (const QueuedBounds& bounds : m_boundsQueue) {
            M_Vector3d low, high;
            getBounds(bounds.entity, low, high);
            const M_Vector3 min(low), max(high);
            M_Matrix4x3 box;
            // Only the diagonal is filled, so the box stays parallel to the axes of the world.
            // From (1, 0, 2) to (3, 4, 8) the cube is scaled by 2, 4 and 6 and stands at (2, 2,
            // 5).
            for (int axis = 0; axis < 3; ++axis) box.rotation[axis][axis] = max[axis] - min[axis];
            box.translation = (min + max) / 2.0f;
            // Bounds without any width in x and y are left out, as those of a single point are.
            if (box.rotation[0][0] > 0 || box.rotation[1][1] > 0) m_cube->draw(box, bounds.colour, true);
        }
        // Put back, or all that follows would be drawn with the offset too.
        setDepthOffset(0);
    }
    {
        const R_Profile profile("Lines");
        m_lines->render(&m_camera);
    }
    {
        const R_Profile profile("Text");
        m_text->render(&m_camera);
    }
    {
        const R_Profile profile("Sprites");
        const M_Vector2 screen = m_camera.getScreenSize();
        for (const QueuedSprite& sprite : m_spriteQueue) {
            bool clipped = false;
            const M_Vector2 at = m_camera.getViewportCoordinate(sprite.position, &clipped);
            // A share of the screen, independent of distance: size 16 on a screen of 800 by 400
            // gives 0.02 by 0.04.
            const M_Vector2 size(sprite.size / screen.x, sprite.size / screen.y);
            if (!clipped) m_sprites->draw(at, size, sprite.colour, sprite.texture);
        }
    }
    device.endScene();
    // Has to follow endScene(), since Direct3D does not present inside a scene.
    device.swapScreen(m_width, m_height);
}
