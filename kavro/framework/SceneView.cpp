/*
 * Shows a level in a child window and turns keys, mouse and focus into work for the current mode.
 * Input that arrives while the view is not the active one of the main frame is kept from the
 * level. The rest goes to the mouse handler of the mode manager if there is one, or else through
 * the controller as a numbered event. Changes merely invalidate the window; OnDraw then renders
 * and paints. The frame around the view keeps the window size for the next level, tells the view
 * when its border is being dragged and moves the flying camera in idle time.
 */
#include "kavro/framework/SceneView.h"

#include "kavro/framework/CameraMoveMode.h"
#include "kavro/framework/EditStep.h"
#include "kavro/framework/KavroApp.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/framework/MainModes.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/framework/ViewEvents.h"
#include "kavro/rendering/Grid.h"
#include "kavro/rendering/Overlays.h"
#include "kavro/rendering/RenderingContext.h"
#include "platform/mfc/MessageBox.h"
#include "platform/windows/DC.h"
#include "platform/windows/Desktop.h"
#include "platform/windows/Keys.h"
#include "platform/windows/MessageMap.h"
#include "scenedoc/animation/AnimationInterface.h"
#include "scenedoc/animation/MeshAnimation.h"
#include "scenedoc/entities/LevelEntity.h"

#include <algorithm>
#include <utility>

// --- the frame

IMPLEMENT_DYNCREATE(MFC_SceneFrame, CMDIChildWnd)

BEGIN_MESSAGE_MAP(MFC_SceneFrame, CMDIChildWnd)
ON_WM_ENTERSIZEMOVE()
ON_WM_EXITSIZEMOVE()
ON_WM_SIZE()
ON_WM_MOUSEACTIVATE()
END_MESSAGE_MAP()

MFC_SceneView* MFC_SceneFrame::view() const { return dynamic_cast<MFC_SceneView*>(GetActiveView()); }

BOOL MFC_SceneFrame::Create(const char* className, const char* text, DWORD style, const RECT& rect,
                            CMDIFrameWnd* parent, CCreateContext* context) {
    MFC_KavroApp* const app = MFC_KavroApp::getInstance();
    // A copy, since OnSize can write to the settings while the window is being created and moved.
    const KV_Q7_Driver_Settings size = app ? *app->getDriverSettings() : KV_Q7_Driver_Settings();
    if (!CMDIChildWnd::Create(className, text, style, rect, parent, context)) return FALSE;
    if (!app) return TRUE;
    RecalcLayout();
    CRect window, client;
    GetWindowRect(&window);
    GetClientRect(&client);
    // The settings hold the size of the client area, so the borders are added: if the window is
    // 400 wide and its client area 384, a stored width of 800 makes a window of 816.
    MoveWindow(0, 0, size.width + window.Width() - client.Width(),
               size.height + window.Height() - client.Height());
    // Comes after the move, so that restoring the window later leads back to the stored size.
    // Without a saved value the window starts maximized.
    if (app->GetProfileInt("Application", "DocMaximized", 1)) MDIMaximize();
    return TRUE;
}

BOOL MFC_SceneFrame::DestroyWindow() {
    // Has to be asked before the base class destroys the window, as IsZoomed needs it.
    if (CWinApp* const app = AfxGetApp()) app->WriteProfileInt("Application", "DocMaximized", IsZoomed());
    return CMDIChildWnd::DestroyWindow();
}

// A flight lasts while Space is held. GetAsyncKeyState is negative for a key that is down, so zero
// or more ends the flight. The result is true when this step has moved the camera, and false
// without a flight, without a view or when the flight has just ended.
bool MFC_SceneFrame::onIdle() {
    auto* const flight = dynamic_cast<KV_CameraMoveMode*>(KV_ModeMgr::instance().getCurrentMode());
    if (!flight || !view()) return false;
    if (GetAsyncKeyState(VK_SPACE) >= 0) { // let go while Alt was held, which the view does not hear of
        KV_ModeMgr::instance().exitSubMode();
        view()->InvalidateRect(nullptr, FALSE);
        return false;
    }
    const bool moves = flight->move();
    if (moves) view()->InvalidateRect(nullptr, FALSE);
    return moves;
}

void MFC_SceneFrame::OnEnterSizeMove() {
    if (view()) view()->setInSizeMove(true);
    CMDIChildWnd::OnEnterSizeMove();
}

void MFC_SceneFrame::OnExitSizeMove() {
    if (view()) view()->setInSizeMove(false);
    CMDIChildWnd::OnExitSizeMove();
}

// The next level opens in the size of this one.
void MFC_SceneFrame::OnSize(UINT type, int width, int height) {
    CMDIChildWnd::OnSize(type, width, height);
    MFC_KavroApp* const app = MFC_KavroApp::getInstance();
    // The sizes of a maximized or minimized window are left out; they would make a poor restored
    // size for the next level.
    if (app && type == SIZE_RESTORED && view()) *app->getDriverSettings() = {true, width, height};
}

int MFC_SceneFrame::OnMouseActivate(CWnd* topLevel, UINT hit, UINT message) {
    const MFC_MainFrame* const frame = MFC_MainFrame::getInstance();
    MFC_SceneView* const scene = view();
    // Marks the click before the base class gets the message, which may make this view the active
    // one and so hide that it was not. Title bar and borders do not count, because their clicks do
    // not arrive in onButton.
    if (scene && frame && frame->getActiveView() != scene && hit == HTCLIENT) scene->setActivationClick();
    return CMDIChildWnd::OnMouseActivate(topLevel, hit, message);
}

// --- the controller

KV_SceneController::~KV_SceneController() {
    // Null if init was not reached. Otherwise the document must still exist when the controller
    // goes.
    if (m_document) m_document->accessSelection()->unregisterObserver(this);
}

void KV_SceneController::init(MFC_SceneView* view, MFC_KavroDoc* document) {
    m_view = view;
    m_document = document;
    m_mainFrame = MFC_MainFrame::getInstance();
    document->accessSelection()->registerObserver(this);
}

void KV_SceneController::selectionChangedNotification(KV_SelectionObserver*) {
    m_view->InvalidateRect(nullptr, FALSE);
}

void KV_SceneController::onKey(unsigned eventId, int virtualKey, int repeatCount, unsigned keyFlags) {
    KV_CommandParams params{keyFlags, virtualKey, repeatCount, m_view};
    KV_ModeMgr::instance().executeCommand(eventId, &params);
}

// The two numbers after the flags are the place on the screen here, but the key and its repeat
// count in onKey. A command has to know from its event how to read them.
void KV_SceneController::onMouse(unsigned eventId, unsigned mouseFlags, const POINT& screenPoint) {
    KV_CommandParams params{mouseFlags, screenPoint.x, screenPoint.y, m_view};
    KV_ModeMgr::instance().executeCommand(eventId, &params);
}

void KV_SceneController::onCommand(unsigned id) {
    KV_CommandParams params{0, 0, 0, m_view};
    KV_ModeMgr::instance().executeCommand(id, &params, true);
}

void KV_SceneController::onSetFocus() {
    if (m_mainFrame) m_mainFrame->setActiveView(m_view);
}

void KV_SceneController::onKillFocus() {
    // Nobody tells when Space is released out there, and whatever takes the focus must be reached with the
    // mouse.
    KV_ModeMgr& modes = KV_ModeMgr::instance();
    // A flight is ended, while another submode stays and just lets the pointer out of its clip
    // area.
    if (modes.isFlying()) modes.exitSubMode();
    if (modes.isSubModeActive()) ClipCursor(nullptr);
    // OnDestroy calls this as well, when another view may already be the active one; that one must
    // not be cleared.
    if (m_mainFrame && m_mainFrame->getActiveView() == m_view) m_mainFrame->setActiveView(nullptr);
}

// --- the view

IMPLEMENT_DYNCREATE(MFC_SceneView, CView)

BEGIN_MESSAGE_MAP(MFC_SceneView, CView)
ON_WM_CREATE()
ON_WM_DESTROY()
ON_WM_TIMER()
ON_WM_ERASEBKGND()
ON_WM_SIZE()
ON_WM_SETFOCUS()
ON_WM_KILLFOCUS()
ON_WM_SETCURSOR()
ON_WM_KEYDOWN()
ON_WM_KEYUP()
ON_WM_MOUSEMOVE()
ON_WM_LBUTTONDOWN()
ON_WM_LBUTTONUP()
ON_WM_MBUTTONDOWN()
ON_WM_MBUTTONUP()
ON_WM_RBUTTONDOWN()
ON_WM_RBUTTONUP()
END_MESSAGE_MAP()

MFC_SceneView::MFC_SceneView() = default;
MFC_SceneView::~MFC_SceneView() = default;

MFC_KavroDoc* MFC_SceneView::getKavroDoc() const { return dynamic_cast<MFC_KavroDoc*>(GetDocument()); }

int MFC_SceneView::OnCreate(CREATESTRUCT* create) {
    if (CView::OnCreate(create) == -1) return -1;
    MFC_KavroDoc* const document = getKavroDoc();
    // With -1 Windows gives up creating the window, so the code below can count on a document.
    if (!document) return -1;
    m_renderingContext = std::make_unique<KV_RenderingContext>(this);
    document->setRenderingContext(m_renderingContext.get());
    m_controller.init(this, document);
    // Four times a second OnTimer looks whether a new picture is wanted or rendering has failed.
    constexpr UINT redrawTimer = 1, period = 250;
    SetTimer(redrawTimer, period);
    return 0;
}

void MFC_SceneView::OnDestroy() {
    // The document must not keep a pointer to the context that is deleted below. If it holds the
    // context of another view by now, that one stays.
    if (MFC_KavroDoc* const document = getKavroDoc();
        document && document->getRenderingContext() == m_renderingContext.get())
        document->setRenderingContext(nullptr);
    m_controller.onKillFocus();
    m_renderingContext.reset();
    CView::OnDestroy();
}

void MFC_SceneView::executeViewCommand(unsigned id) {
    const MFC_KavroApp* const app = MFC_KavroApp::getInstance();
    // Does not ask takesInput, so a command gets through while another window has the focus, but
    // not before the application is ready.
    if (!app || app->isReady()) m_controller.onCommand(id);
}

void MFC_SceneView::OnTimer(UINT_PTR id) {
    if (m_renderingContext &&
        (KV_ProfilingOverlay::instance().isProfilingOverlayEnabled() || m_renderingContext->isRedrawWanted()))
        InvalidateRect(nullptr, FALSE);
    // Failures of rendering are picked up here, so the box opens from a timer message and not in
    // the middle of painting.
    if (const std::string failure = m_renderingContext ? m_renderingContext->takeFailure() : "";
        !failure.empty())
        AfxMessageBox(
            ("An unexpected exception has occurred while rendering.\nPlease save your work and exit the "
             "program.\n\nError message: " +
             failure)
                .c_str(),
            MB_OK | MB_ICONEXCLAMATION);
    CView::OnTimer(id);
}

void MFC_SceneView::OnDraw(CDC* dc) {
    if (!m_renderingContext) return;
    // A picture that is waiting is painted without rendering again. While the border is dragged
    // the last picture is reused, as the context gets its new size when the drag ends.
    if (!m_renderingContext->takeNewPicture() && !m_inSizeMove) m_renderingContext->render();
    m_renderingContext->paint(*dc);
}

// The picture and what it leaves black are painted in one go.
BOOL MFC_SceneView::OnEraseBkgnd(CDC*) { return TRUE; }

void MFC_SceneView::OnSize(UINT type, int width, int height) {
    CView::OnSize(type, width, height);
    // Kept before the early return, since setInSizeMove resizes the context to these values after
    // the drag. The context is still null for sizes that arrive before OnCreate has made it.
    m_width = width;
    m_height = height;
    if (m_inSizeMove || !m_renderingContext) return;
    m_renderingContext->resize(width, height);
    InvalidateRect(nullptr, FALSE);
}

void MFC_SceneView::setInSizeMove(bool moving) {
    m_inSizeMove = moving;
    if (moving || !m_renderingContext) return;
    m_renderingContext->resize(m_width, m_height);
    InvalidateRect(nullptr, FALSE);
}

void MFC_SceneView::OnSetFocus(CWnd* other) {
    CView::OnSetFocus(other);
    m_controller.onSetFocus();
    if (!takesInput()) return;
    // OnMouseMove has noted that the pointer moved while the view took no input, so what was
    // picked is out of date.
    if (std::exchange(m_missedMove, false)) followMouse(); // keys and menus are about what is under it
    // The desktop gives the focus before the click that brings a window to the front. A dialog that has
    // closed gives it back without one.
    const bool isFromDialog =
        other && other->IsWindowVisible() && other->GetTopLevelParent() != GetTopLevelParent();
    // The exchange stands on the left of the ||, so the mark is cleared even if the focus comes
    // from a dialog. A set m_activationClick makes onButton swallow the coming click; a movement
    // without a button takes it back.
    if (std::exchange(m_leftProgram, false) || isFromDialog) m_activationClick = true;
}

void MFC_SceneView::OnKillFocus(CWnd* other) {
    CView::OnKillFocus(other);
    m_controller.onKillFocus();
    // Null when no window of this thread is active, which tells a switch to another program from
    // one to another pane.
    m_leftProgram = !GetActiveWindow();
    InvalidateRect(nullptr, FALSE);
}

BOOL MFC_SceneView::OnSetCursor(CWnd* window, UINT hitTest, UINT message) {
    KV_ModeMgr& modes = KV_ModeMgr::instance();
    if (KV_MouseHandler* const handler = modes.getMouseHandler(); handler && takesInput())
        return handler->onSetCursor(window, hitTest, message);
    auto* const main = dynamic_cast<KV_MainMode*>(modes.getCurrentMode());
    // The pointer of the main mode is for the view with the focus. TRUE ends the handling, or the
    // window class would set its own pointer again.
    if (!main || GetFocus() != this) return CView::OnSetCursor(window, hitTest, message);
    main->accessCursor().set();
    return TRUE;
}

// The active view is set and cleared by the focus handlers of the controller. A missing
// application object counts as ready, but without a main frame no input is taken.
bool MFC_SceneView::takesInput() const {
    const MFC_KavroApp* const app = MFC_KavroApp::getInstance();
    const MFC_MainFrame* const frame = MFC_MainFrame::getInstance();
    return (!app || app->isReady()) && frame && frame->getActiveView() == this;
}

// --- keys

static KV_CameraMoveMode* flight() {
    return dynamic_cast<KV_CameraMoveMode*>(KV_ModeMgr::instance().getCurrentMode());
}

void MFC_SceneView::OnKeyDown(UINT key, UINT repeatCount, UINT flags) {
    if (!takesInput()) return CView::OnKeyDown(key, repeatCount, flags);
    if (key == VK_SHIFT && flight()) flight()->onShift(true);
    if (key == VK_CONTROL && flight()) flight()->onControl(true);
    // Modifiers are no commands by themselves; events read their state from the flags. The base
    // class still gets them.
    if (key == VK_SHIFT || key == VK_CONTROL || key == VK_MENU)
        return CView::OnKeyDown(key, repeatCount, flags);
    if (flags & KF_REPEAT) return; // a held Tab would take the focus elsewhere
    // The keys that open a menu do what the middle button does, which many mice and laptops lack.
    const bool opensMenu = key == VK_APPS || (key == VK_F10 && GetKeyState(VK_SHIFT) < 0);
    if (opensMenu && !KV_ModeMgr::instance().isSubModeActive()) {
        POINT mouse;
        GetCursorPos(&mouse);
        // GetCursorPos gives screen coordinates, which is what onMouse expects, so nothing is
        // converted as in onButton.
        return m_controller.onMouse(KV_EVENT_MIDDLE_DOWN, 0, mouse);
    }
    // There is no return here: F11 switches the overlay and is then run as a key like the others.
    if (key == VK_F11) {
        KV_ProfilingOverlay& overlay = KV_ProfilingOverlay::instance();
        overlay.setProfilingOverlay(!overlay.isProfilingOverlayEnabled());
    }
    runKey(key, repeatCount, flags);
}

void MFC_SceneView::runKey(UINT key, UINT repeatCount, UINT flags) {
    // Press and release have the same event number, the key code added to KV_EVENT_KEY. The KF_UP
    // bit in the flags tells them apart, so a command that should run once per stroke has to look
    // at it.
    m_controller.onKey(KV_EVENT_KEY + key, static_cast<int>(key), static_cast<int>(repeatCount), flags);
    InvalidateRect(nullptr, FALSE);
}

void MFC_SceneView::OnKeyUp(UINT key, UINT repeatCount, UINT flags) {
    if (takesInput()) {
        if (key == VK_SHIFT && flight()) flight()->onShift(false);
        if (key == VK_CONTROL && flight()) flight()->onControl(false);
        if (key != VK_SHIFT && key != VK_CONTROL && key != VK_MENU) runKey(key, repeatCount, flags);
    }
    CView::OnKeyUp(key, repeatCount, flags);
}

// --- mouse

static constexpr UINT AnyButton = MK_LBUTTON | MK_MBUTTON | MK_RBUTTON;

// Works from m_mouse, so the point has to be stored there before the call.
void MFC_SceneView::followMouse() {
    getKavroDoc()->getGrid()->setMousePoint(m_mouse);
    getKavroDoc()->pickActiveElement();
    InvalidateRect(nullptr, FALSE);
}

void MFC_SceneView::onButton(UINT message, unsigned eventId, UINT flags, CPoint point) {
    if (!takesInput()) return;
    const bool down = message == WM_LBUTTONDOWN || message == WM_MBUTTONDOWN || message == WM_RBUTTONDOWN;
    if (down) m_pressedAt = point;
    // Must be worked out before m_heldInTool loses its bits below. If a tool held the left button,
    // the release comes with that bit missing in flags, and MK_LBUTTON & ~0 is not zero. The
    // release then still belongs to the tool, even if it has ended meanwhile, and is not sent on
    // as an event.
    const bool isOfTool = !down && (m_heldInTool & ~flags);
    m_dragging &= flags;
    m_heldInTool &= flags;

    // The click that brings the view to the front must not change the level.
    if (eventId == KV_EVENT_MIDDLE_DOWN) m_activationClick = false;
    if (m_activationClick) {
        // Stays set while a button is down and is cleared by the release, which is swallowed too.
        // The press has MK_LBUTTON in flags, the release 0, and the next click works as usual.
        m_activationClick = (flags & AnyButton) != 0;
        m_mouse = point;
        return followMouse();
    }
    // Main modes that draw with the mouse leave the middle button to the context menu.
    const KV_ModeMgr& modes = KV_ModeMgr::instance();
    const bool opensMenu = eventId == KV_EVENT_MIDDLE_DOWN && !modes.isSubModeActive();
    if (KV_MouseHandler* const handler = modes.getMouseHandler(); handler && !opensMenu) {
        // Marks the buttons as dragging as well, so that OnMouseMove does not begin a new drag
        // with them if the tool ends before they are released.
        m_dragging = m_heldInTool = flags & AnyButton;
        m_mouse = point;
        if (down) followMouse(); // a change forgets what was picked
        KV_runEdit(getKavroDoc(), true, [&] { handler->onMouseButton(message, flags, point.x, point.y); });
    } else if (!isOfTool) {
        // The modifiers are added to the number: a left press with Ctrl and Shift becomes
        // KV_EVENT_LEFT_DOWN + KV_EVENT_CONTROL + KV_EVENT_SHIFT.
        if (flags & MK_CONTROL) eventId += KV_EVENT_CONTROL;
        if (flags & MK_SHIFT) eventId += KV_EVENT_SHIFT;
        POINT onScreen = point;
        ClientToScreen(&onScreen);
        m_controller.onMouse(eventId, flags, onScreen);
    }
    if (GetSafeHwnd()) InvalidateRect(nullptr, FALSE);
}

void MFC_SceneView::OnLButtonDown(UINT flags, CPoint point) {
    CView::OnLButtonDown(flags, point);
    onButton(WM_LBUTTONDOWN, KV_EVENT_LEFT_DOWN, flags, point);
}
void MFC_SceneView::OnLButtonUp(UINT flags, CPoint point) {
    CView::OnLButtonUp(flags, point);
    onButton(WM_LBUTTONUP, KV_EVENT_LEFT_UP, flags, point);
}
void MFC_SceneView::OnMButtonDown(UINT flags, CPoint point) {
    CView::OnMButtonDown(flags, point);
    onButton(WM_MBUTTONDOWN, KV_EVENT_MIDDLE_DOWN, flags, point);
}
void MFC_SceneView::OnMButtonUp(UINT flags, CPoint point) {
    CView::OnMButtonUp(flags, point);
    onButton(WM_MBUTTONUP, KV_EVENT_MIDDLE_UP, flags, point);
}
void MFC_SceneView::OnRButtonDown(UINT flags, CPoint point) {
    CView::OnRButtonDown(flags, point);
    onButton(WM_RBUTTONDOWN, KV_EVENT_RIGHT_DOWN, flags, point);
}
void MFC_SceneView::OnRButtonUp(UINT flags, CPoint point) {
    CView::OnRButtonUp(flags, point);
    onButton(WM_RBUTTONUP, KV_EVENT_RIGHT_UP, flags, point);
}

void MFC_SceneView::OnMouseMove(UINT flags, CPoint point) {
    // Windows also sends this message when the pointer stands still, for instance after windows
    // have changed under it. Comparing with the last point keeps these from counting as movement.
    const bool hasMoved = point != std::exchange(m_mouse, point);
    if (!takesInput()) {
        m_missedMove |= hasMoved;
        return CView::OnMouseMove(flags, point);
    }
    if (flags & AnyButton) {
        getKavroDoc()->getGrid()->setMousePoint(point);
        if (m_activationClick) return CView::OnMouseMove(flags, point); // the hand has slipped
    } else {
        followMouse();
        if (hasMoved) m_activationClick = false; // the view is in front already
    }

    if (KV_MouseHandler* const handler = KV_ModeMgr::instance().getMouseHandler()) {
        m_dragging = m_heldInTool = flags & AnyButton;
        // Comes before the tool runs, so that a wrapCursor called from there reads the steps of
        // this movement.
        KV_MouseTracker::instance().update(point);
        KV_runEdit(getKavroDoc(), false, [&] { handler->onMouseMove(flags, point.x, point.y); });
        InvalidateRect(nullptr, FALSE);
        return;
    }
    m_dragging &= flags;
    m_heldInTool &= flags;
    // The hand of a click slips by a pixel or two.
    const CSize way = point - m_pressedAt;
    // The longer of the two ways counts. With an SM_CXDRAG of 4, a press at (100, 100) is still a
    // click at (104, 98) and becomes a drag at (105, 98).
    const bool isFar = std::max(std::abs(way.cx), std::abs(way.cy)) > GetSystemMetrics(SM_CXDRAG);
    if ((flags & AnyButton) && isFar && !m_dragging) {
        // One drag is reported for a press, as m_dragging keeps its bit until the button is
        // released. With several buttons down, left goes before middle and middle before right.
        m_dragging = flags & MK_LBUTTON ? MK_LBUTTON : flags & MK_MBUTTON ? MK_MBUTTON : MK_RBUTTON;
        const unsigned drag = m_dragging == MK_LBUTTON   ? KV_EVENT_LEFT_DRAG
                              : m_dragging == MK_MBUTTON ? KV_EVENT_MIDDLE_DRAG
                                                         : KV_EVENT_RIGHT_DRAG;
        // The tool goes on from where the button was pressed.
        getKavroDoc()->getGrid()->setMousePoint(m_pressedAt);
        m_controller.onMouse(drag, flags, m_pressedAt);
        // If the drag event has started a tool, it first gets the starting point and then the
        // current one, so the pixels before the threshold are not lost. The repeated calls cannot
        // report another drag, because m_dragging is set by now.
        if (KV_ModeMgr::instance().getMouseHandler()) OnMouseMove(flags, m_pressedAt);
        return OnMouseMove(flags, point);
    }
    CView::OnMouseMove(flags, point);
    if (GetSafeHwnd()) InvalidateRect(nullptr, FALSE);
}

// Lets a drag go on past the edge by putting the pointer at the opposite side. On true clientPoint
// holds the new place, from which the caller has to go on; on false it is unchanged.
bool MFC_SceneView::wrapCursor(POINT& clientPoint) {
    CPoint point = clientPoint;
    ClientToScreen(&point);
    CRect bounds, window, kept;
    GetWindowRect(&bounds);
    AfxGetApp()->m_pMainWnd->GetWindowRect(&window);
    GetClipCursor(&kept); // a pointer that is put beyond these edges is put back
    // The pointer can be used where the view, the main window and the clip area overlap, so the
    // edges are taken from that common part, in screen coordinates.
    bounds.IntersectRect(bounds, window);
    bounds.IntersectRect(bounds, kept);

    // Not onto the edge, where the next movement would take it back.
    const auto jump = [](LONG at, LONG low, LONG high, int steps) {
        // For edges 0 and 1000, a pointer at 999 that moves right goes by 0 + 1 - 999 = -998 to 1,
        // and one at 0 that moves left goes by 1000 - 2 - 0 to 998. The sign of the steps matters,
        // as a pointer that rests at the edge or leaves it is not moved.
        return at >= high - 1 && steps > 0 ? low + 1 - at : at <= low && steps < 0 ? high - 2 - at : 0;
    };
    const KV_MouseTracker& mouse = KV_MouseTracker::instance();
    const CSize way(jump(point.x, bounds.left, bounds.right, mouse.getStepsX()),
                    jump(point.y, bounds.top, bounds.bottom, mouse.getStepsY()));
    if (way == CSize()) return false;
    point = point + way;
    SetCursorPos(point.x, point.y);
    ScreenToClient(&point);
    // Not `way`: between dense screens, places on the desktop have gaps.
    KV_MouseTracker::instance().expectJump(point - clientPoint);
    clientPoint = point;
    return true;
}

// --- preview of an animation

LRESULT MFC_SceneView::WindowProc(UINT message, WPARAM wParam, LPARAM lParam) {
    if (message != KV_EVENT_PREVIEW) return CView::WindowProc(message, wParam, lParam);
    playPreview();
    return 0;
}

void MFC_SceneView::playPreview() {
    MFC_KavroApp* const app = MFC_KavroApp::getInstance();
    KV_MeshAnimation* const animation = app ? app->getPlayingAnimation() : nullptr;
    if (!animation) return;
    // Past its length the animation is replaced by none. The redraw below is still needed then, or
    // its last picture would stay in the view.
    if (animation->accessTimer().getAge() > animation->getLength())
        app->startAnimation(nullptr, nullptr, nullptr, nullptr);
    InvalidateRect(nullptr, FALSE); // which draws it where it is by now
}
