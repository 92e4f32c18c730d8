#include "kavro/framework/CameraMoveMode.h"

#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/framework/SceneView.h"
#include "kavro/rendering/Grid.h"
#include "platform/windows/Keys.h"
#include "scenedoc/document/Camera.h"

#include <algorithm>
#include <utility>

// Where the pointer is means nothing while it turns the view.
KV_CameraMoveMode::KV_CameraMoveMode() : KV_SubMode(hiddenPointer, "CameraMoveMode") {}

KV_CommandResult KV_CameraMoveMode::execute(KV_CommandParams* params) {
    enterOrLeaveOnEvent(params);
    return KV_DONE;
}

void KV_CameraMoveMode::enter() {
    KV_SubMode::enter();
    captureMouse(); // which may get out of the view before it is brought back on the other side
    m_fast = GetKeyState(VK_SHIFT) < 0;
    m_slow = GetKeyState(VK_CONTROL) < 0;
    m_moving = false;
}

void KV_CameraMoveMode::leave() {
    restoreCapture();
    KV_SubMode::leave();
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!document) return;
    document->getGrid()->updateCursor(); // something else lies under the mouse now
    document->pickActiveElement();
}

void KV_CameraMoveMode::onMouseMove(unsigned, int x, int y) {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!document) return;
    constexpr float radiansPerPixel = 0.004f;
    KV_MouseTracker& mouse = KV_MouseTracker::instance();
    POINT point = {x, y};
    // The pointer goes on at the other side before its steps are taken: their sign tells the way.
    POSITION position = document->GetFirstViewPosition();
    if (auto* const view = dynamic_cast<MFC_SceneView*>(position ? document->GetNextView(position) : nullptr))
        view->wrapCursor(point);
    const float yaw = static_cast<float>(mouse.takeStepsX()), pitch = static_cast<float>(mouse.takeStepsY());
    document->accessCamera()->rotateCamera(pitch * radiansPerPixel, yaw * radiansPerPixel, 0);
}

void KV_CameraMoveMode::onMouseButton(UINT, unsigned, int, int) {}

bool KV_CameraMoveMode::move() {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    const auto held = [](int key) { return GetAsyncKeyState(key) < 0 ? 1 : 0; };
    const M_Vector3d way(held('D') - held('A'), 0, held('W') - held('S'));
    const auto now = std::chrono::steady_clock::now(), last = std::exchange(m_last, now);
    const bool wasMoving = std::exchange(m_moving, document && way != M_Vector3d());
    if (!m_moving || !wasMoving) return m_moving; // its time begins now

    // After a long frame the camera does not leap out of the room.
    const double seconds = std::min(std::chrono::duration<double>(now - last).count(), 0.25);
    constexpr double metresPerSecond = 5;
    const double speed = metresPerSecond * (m_fast ? 4 : 1) * (m_slow ? 0.25 : 1);
    document->accessCamera()->moveLocal(way * (speed * seconds));
    return true;
}
