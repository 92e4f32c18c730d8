#include "outside/enginecore/scene/Scene.h"

#include "outside/enginecore/driver/CPUDriver.h"
#include "outside/enginecore/driver/Driver.h"
#include "outside/enginecore/geometry/Buffer.h"
#include "outside/enginecore/materials/Material.h"
#include "outside/enginecore/scene/BitmapInterface.h"
#include "outside/enginecore/scene/Camera.h"
#include "outside/enginecore/scene/VirtualLight.h"
#include "outside/enginecore/scene/VirtualObject.h"

#include <algorithm>
#include <cmath>
#include <utility>

P_Scene::~P_Scene() { removeAll(); }

void P_Scene::forgetCamera(const P_Camera* camera) {
    for (P_Scene* scene = getFirst(); scene; scene = scene->getNext()) {
        if (scene->m_camera == camera) scene->m_camera = nullptr;
        for (WaitingFrame& frame : scene->m_waitingFrames)
            if (frame.camera == camera) frame.camera = nullptr;
    }
}

// One that begins while another is under way gives the scene back as it found it.
class P_Scene::Frame {
public:
    explicit Frame(P_Scene& scene) : m_scene(scene), m_isWithinAnother(!scene.m_frame.empty()) {
        if (!m_isWithinAnother) return;
        scene.m_waitingFrames.push_back({scene.m_camera, std::exchange(scene.m_frame, {})});
        ++scene.m_framesWithin;
    }
    ~Frame() {
        m_scene.m_frame.clear();
        if (!m_isWithinAnother) return;
        WaitingFrame& waiting = m_scene.m_waitingFrames.back();
        m_scene.m_camera = waiting.camera;
        m_scene.m_frame = std::move(waiting.objects);
        m_scene.m_waitingFrames.pop_back();
        for (unsigned i = 0; i < m_scene.m_frame.size(); ++i)
            if (P_BaseObject* const object = m_scene.m_frame[i]) object->m_frameIndex = i;
    }

private:
    P_Scene& m_scene;
    const bool m_isWithinAnother;
};

void P_Scene::forget(P_BaseObject* object) {
    if (m_frame.empty()) return;
    if (object->m_frameIndex < m_frame.size() && m_frame[object->m_frameIndex] == object)
        m_frame[object->m_frameIndex] = nullptr;
    for (WaitingFrame& frame : m_waitingFrames)
        std::replace(frame.objects.begin(), frame.objects.end(), object, static_cast<P_BaseObject*>(nullptr));
    for (P_BaseObject* child = object->getFirstObject(); child; child = child->getNextObject()) forget(child);
}

// Adds what is below the container to the frame.
void P_Scene::list(const P_ObjectContainer& container, bool onlyDrawn) {
    for (P_BaseObject* object = container.getFirstObject(); object; object = object->getNextObject()) {
        if (object->hasFlag(P_BaseObject::BRANCH_HIDDEN)) continue;
        if (onlyDrawn && !object->hasFlag(P_BaseObject::VISIBLE)) continue;
        if (!onlyDrawn || (object->isEnabled() && !object->hasFlag(P_BaseObject::LEFT_OUT))) {
            object->m_frameIndex = unsigned(m_frame.size());
            m_frame.push_back(object);
        }
        list(*object, onlyDrawn);
    }
}

// Whoever draws the scene when it is asked leaves the others as the camera of that frame wants them, with
// other levels of detail and other places before it. So they are asked once more.
template <class Ask> void P_Scene::askAll(Ask ask) {
    std::vector<std::size_t> drawers;
    for (std::size_t i = 0; i < m_frame.size(); ++i) {
        const unsigned framesWithin = m_framesWithin;
        if (m_frame[i]) ask(i);
        if (m_framesWithin != framesWithin) drawers.push_back(i);
    }
    for (std::size_t i = 0; !drawers.empty() && i < m_frame.size(); ++i)
        if (m_frame[i] && std::ranges::find(drawers, i) == drawers.end()) ask(i);
}

void P_Scene::render(P_Camera* camera) {
    const Frame frame(*this);
    m_camera = camera;
    // A texture of another size may be shown anywhere in a level. So its camera keeps the shape that it has.
    P_Driver& driver = *P_Driver::m_initializedDriver;
    const P_Driver::ScreenMode& screen = driver.getScreenMode();
    if (camera && driver.getWidth() == screen.width && driver.getHeight() == screen.height)
        camera->setScreenShape(screen.width, screen.height);

    // Objects may do what they like when they are asked: add and remove others, or delete them. So all are
    // listed before the first one is asked, and forget() takes out those that leave.
    list(*this, false);
    askAll([this](std::size_t i) {
        P_BaseObject* const object = m_frame[i];
        object->setFlag(P_BaseObject::LEFT_OUT, !object->executeAlways());
    });

    m_frame.clear();
    list(*this, true);
    askAll([this](std::size_t i) {
        P_BaseObject* const object = m_frame[i];
        if (m_camera && (!object->isInsideViewVolume(m_camera) || !object->executeVisible()))
            m_frame[i] = nullptr;
    });

    if (m_camera) {
        // From here on nobody is asked until all is drawn. What an earlier frame left behind may have ended
        // with an exception.
        m_lights.clear();
        m_objects.clear();
        m_sortBuffer.clear();
        for (P_BaseObject* object : m_frame)
            if (object) object->submit(this);
        // The next frame is cleared within the driver's viewport, and the camera's may be a part of it.
        const P_Rectangle viewport = driver.getViewport();
        try {
            draw();
        } catch (...) {
            driver.setViewport(viewport);
            throw;
        }
        driver.setViewport(viewport);
    }
}

void P_Scene::draw() {
    setView();
    prepareLights();
    renderInstances();
    for (std::size_t i = 0; i < m_frame.size(); ++i) {
        if (m_frame[i]) m_frame[i]->visualization();
        if (m_frame[i]) m_frame[i]->vertexNormalVisualization();
    }
}

void P_Scene::setView() {
    P_Driver& driver = *P_Driver::m_initializedDriver;
    const float scaleX = driver.getWidth() / P_Camera::SCREEN_WIDTH;
    const float scaleY = driver.getHeight() / P_Camera::SCREEN_HEIGHT;
    const auto pixel = [](float position) { return int(std::lround(position)); };
    const int left = pixel(m_camera->getViewportX() * scaleX), top = pixel(m_camera->getViewportY() * scaleY);
    const int right = pixel((m_camera->getViewportX() + m_camera->getViewportWidth()) * scaleX);
    const int bottom = pixel((m_camera->getViewportY() + m_camera->getViewportHeight()) * scaleY);
    driver.setViewport({left, top, right - left, bottom - top});
    driver.setViewMatrix(m_camera->getViewMatrix());
}

void P_Scene::prepareLights() {
    int slot = FIRST_LIGHT_SLOT;
    for (P_VirtualLight* light : m_lights) {
        light->m_slot = slot++;
        light->prepareScene(P_CPUDriver::m_initializedCPUDriver, light->m_slot);
    }
    for (P_VirtualObject* object : m_objects) {
        object->m_lightCollisions.clear();
        if (m_lights.empty()) continue;
        const M_Vector3& center = object->getPosition();
        const float radius = object->getBoundingRadiusInWorld();
        for (P_VirtualLight* light : m_lights)
            if (object->getCollisionMask() >> light->getCollisionGroup() & 1 &&
                light->reaches(center, radius))
                object->m_lightCollisions.push_back(light);
    }
}

// What shows through needs all that is solid behind it, whichever came first into the scene. After it come
// the panes of levels and models, which have 6, and what lies on the screen: sprites, and texts with 256.
static unsigned getPriority(const P_Material& material, bool isOnScreen) {
    constexpr unsigned translucent = 5, onScreen = 256;
    if (isOnScreen) return onScreen + material.getSortPriority();
    if (material.getSortPriority()) return material.getSortPriority();
    return material.isTranslucent() ? translucent : 0;
}

void P_Scene::renderInstances() {
    m_draws.clear();
    for (P_VirtualObject* object : m_objects) {
        const bool isOnScreen = dynamic_cast<const P_BitmapInterface*>(object);
        object->takeOverPrimitives();
        object->getDeviceDependent()->prepareProcess();
        for (int i = 0; i < object->getPrimitiveCount(); ++i) {
            P_PrimitiveInstance& instance = *object->getPrimitiveInstance(i);
            if (object->getPrimitive(i) && instance.isVisible() && instance.getMaterial())
                m_draws.push_back({instance.isSorting(), getPriority(*instance.getMaterial(), isOnScreen),
                                   object, i, instance.getOutputPrimitive()});
        }
    }
    std::stable_sort(m_draws.begin(), m_draws.end(), [](const Draw& a, const Draw& b) {
        return a.priority != b.priority ? a.priority < b.priority : a.sorting < b.sorting;
    });

    try {
        unsigned priority = 0;
        for (const Draw& draw : m_draws) {
            if (std::exchange(priority, draw.priority) != draw.priority) m_sortBuffer.render();
            m_sortBuffer.setObject(draw.object);
            draw.object->getPrimitive(draw.instance)->process(draw.object, draw.instance, &m_sortBuffer);
            if (draw.sorting) continue;
            if (draw.output->containsData()) draw.output->render(nullptr);
            draw.output->recycle();
            P_Buffer::finishUses();
        }
        m_sortBuffer.render();
    } catch (...) { // the next frame must not find buffers of primitives that are gone by then
        for (const Draw& draw : m_draws) draw.output->recycle();
        throw;
    }
    for (const Draw& draw : m_draws)
        if (draw.sorting) draw.output->recycle();
    P_Buffer::finishUses();
}
