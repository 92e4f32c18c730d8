/*
 * Runs the effect preview: a view that paints the engine's frames, and the MDI child frame around
 * it. OnInitialUpdate starts the drivers and creates the FrameView, OnDraw has the document draw
 * when no new frame waits, and OnDestroy takes everything down in reverse dependency. The frame
 * reports closing, moving and sizing to the document, which owns the running preview and its
 * clock. The place of the frame outlives it in CEditorApp's previewPlace: usePlace reads it and
 * storePlace writes it.
 */
#include "particles/sparkedit/PreviewView.h"

#include "outside/enginecore/driver/CPUDriver.h"
#include "outside/enginecore/driver/Driver.h"
#include "outside/enginecore/driver/DriverException.h"
#include "particles/sparkedit/EditorApp.h"
#include "particles/sparkedit/EditorDoc.h"
#include "platform/windows/DC.h"
#include "platform/windows/Keys.h"
#include "platform/windows/MessageMap.h"

#include <algorithm>
#include <string_view>

IMPLEMENT_DYNCREATE(CPreviewView, CView)
IMPLEMENT_DYNCREATE(CRenderFrame, CMDIChildWnd)

BEGIN_MESSAGE_MAP(CPreviewView, CView)
ON_WM_SIZE()
ON_WM_DESTROY()
ON_WM_SETFOCUS()
ON_WM_KILLFOCUS()
END_MESSAGE_MAP()

CEditorDoc& CPreviewView::document() const { return static_cast<CEditorDoc&>(*GetDocument()); }

// -------------------------------------------------------------------------------------------------- drawing

CSize CPreviewView::getPictureSize(CSize window) {
    // A window of 800 x 500 is too wide (500 * 4/3 = 666.7), so it gives 666 x 500; one of 410 x
    // 600 is too narrow and gives 410 x 307. Fractions are cut off, so the picture never exceeds
    // the window.
    constexpr float shape = 4.f / 3;
    const auto width = static_cast<float>(window.cx), height = static_cast<float>(window.cy);
    if (width > height * shape) return {static_cast<int>(height * shape), window.cy};
    return {window.cx, static_cast<int>(width / shape)};
}

// A first start of the editor has no level chosen.
static const P_HWAccelerationLevel* chooseLevel(const P_Driver& driver, const P_HWAccelerationLevel* chosen) {
    const P_HWAccelerationLevel* level = driver.getFirstHWAccelerationLevel();
    // With a chosen level the loop does not run at all. Without one it walks the driver's list and
    // ends either at the named level or at null.
    while (!chosen && level) {
        if (level->name == "D3D HAL HW T&L") return level;
        level = driver.getNextHWAccelerationLevel(level);
    }
    // Reached without a choice only if the named level is not in the list; the first level then
    // has to do.
    return chosen ? chosen : driver.getFirstHWAccelerationLevel();
}

void CPreviewView::OnInitialUpdate() {
    const Q7T::Settings& settings = CEditorApp::getInstance().settings;
    if (!settings.driver)
        R_throw<P_DriverException_Failed>("The preview cannot be shown: no display device was found.");
    // The driver must be initialized before m_driver is set, since OnSize and OnDestroy take a
    // non-null m_driver as one that runs. The view only borrows it from the settings and does not
    // delete it.
    settings.driver->init(chooseLevel(*settings.driver, settings.hwLevel));
    m_driver = settings.driver;
    if (settings.cpuDriver) settings.cpuDriver->init();
    m_frames = std::make_unique<FrameView>(this);
    CRect place;
    GetClientRect(place);
    const CSize size = getPictureSize(place.Size());
    m_driver->setWindowMode(GetSafeHwnd(), size.cx, size.cy, P_DisplayMode::MULTISAMPLE_NONE);
    CView::OnInitialUpdate();
}

void CPreviewView::OnDraw(CDC* dc) {
    // There are no frames before OnInitialUpdate has got that far, nor after OnDestroy.
    if (!m_frames) return;
    if (!m_frames->takeNew()) document().drawPreview();
    CRect place;
    GetClientRect(place);
    m_frames->paint(*dc, getPictureSize(place.Size()));
}

void CPreviewView::OnSize(UINT type, int width, int height) {
    // Windows sends sizes while the window is still being created, before there is a driver to
    // tell.
    if (m_driver) {
        const CSize size = getPictureSize({width, height});
        m_driver->setWindowMode(GetSafeHwnd(), size.cx, size.cy, P_DisplayMode::MULTISAMPLE_NONE);
    }
    CView::OnSize(type, width, height);
}

void CPreviewView::OnDestroy() {
    if (GetDocument()) document().endPreview(); // what it shows lives in the driver
    // The display mode is restored while the driver is still initialized. The null pointer
    // afterwards keeps a late OnSize away from the stopped driver.
    if (m_driver) {
        m_driver->restoreDisplayMode();
        m_driver->deinit();
        m_driver = nullptr;
    }
    m_frames.reset();
    CView::OnDestroy();
}

// ---------------------------------------------------------------------------------------------------- input

void CPreviewView::OnSetFocus(CWnd* other) {
    // False lifts the pause for this one reason, true in OnKillFocus sets it; MOVING in
    // CRenderFrame is a reason of its own.
    if (GetDocument()) document().pausePreviewClock(CEditorDoc::NO_FOCUS, false);
    CView::OnSetFocus(other);
}

void CPreviewView::OnKillFocus(CWnd* other) {
    if (GetDocument()) document().pausePreviewClock(CEditorDoc::NO_FOCUS, true);
    CView::OnKillFocus(other);
}

// Returning TRUE swallows the key, so it is not dispatched any further. Keys get special treatment
// only while the preview runs.
BOOL CPreviewView::PreTranslateMessage(MSG* message) {
    if (message->message != WM_KEYDOWN || !document().isPreviewRunning())
        return CView::PreTranslateMessage(message);
    switch (message->wParam) {
    case VK_F4:
        if (GetKeyState(VK_CONTROL) < 0) break; // closes the window, as everywhere
        [[fallthrough]];
    case VK_ESCAPE:
        document().closePreview();
        return TRUE;
    case 'C':
        // Ctrl+C remains the Copy command of the accelerator table. GetKeyState is negative while
        // the key is down.
        if (GetKeyState(VK_CONTROL) < 0) break;
        document().toggleCameraFollows();
        return TRUE;
    }
    return CView::PreTranslateMessage(message);
}

// ---------------------------------------------------------------------------------------------------- frame

BEGIN_MESSAGE_MAP(CRenderFrame, CMDIChildWnd)
ON_WM_SIZE()
ON_WM_MOVE()
ON_WM_CLOSE()
ON_WM_ENTERSIZEMOVE()
ON_WM_EXITSIZEMOVE()
END_MESSAGE_MAP()

CEditorDoc* CRenderFrame::document() { return dynamic_cast<CEditorDoc*>(GetActiveDocument()); }

// Values are changed to be seen there.
BOOL CRenderFrame::PreCreateWindow(CREATESTRUCT& create) {
    create.dwExStyle |= WS_EX_TOPMOST;
    return CMDIChildWnd::PreCreateWindow(create);
}

void CRenderFrame::OnUpdateFrameTitle(BOOL addToTitle) {
    CMDIChildWnd::OnUpdateFrameTitle(addToTitle);
    CString title;
    // The base class has just written the title, so the suffix goes behind it: "Effect1" becomes
    // "Effect1: Preview".
    GetWindowText(title);
    SetWindowText(title + ": Preview");
}

void CRenderFrame::usePlace() {
    SetIcon(CEditorApp::MAIN_FRAME); // not that of a curve
    const PreviewPlace& place = CEditorApp::getInstance().previewPlace;
    RecalcLayout();
    CRect window, client;
    GetWindowRect(window);
    GetClientRect(client);
    // The stored width and height are those of the picture, so the frame's border is added: 640 x
    // 480 with a border of 16 x 39 needs a window of 656 x 519.
    m_border = window.Size() - client.Size();
    const CSize size(place.width + m_border.cx, place.height + m_border.cy);
    CRect room;
    GetParent()->GetClientRect(room);
    // The lower right corner serves when no place is stored: in a room of 1000 x 700 that window
    // starts at 344, 181. Zero keeps the upper left corner visible when the window is larger than
    // the room.
    const CPoint free(std::max(room.Width() - size.cx, 0), std::max(room.Height() - size.cy, 0));
    MoveWindow(CRect(place.corner.value_or(free), size));
    notePlace();
}

void CRenderFrame::notePlace() {
    // A minimized or maximized window leaves m_place as it was, so storePlace saves the last
    // normal place.
    if (IsIconic() || IsZoomed()) return;
    GetWindowRect(m_place);
    // MoveWindow takes a child's place in its parent's coordinates, while GetWindowRect gives it
    // in those of the screen.
    GetParent()->ScreenToClient(m_place);
}

// Undoes the sum in usePlace, 656 - 16 = 640, and so needs the border measured there.
void CRenderFrame::storePlace() const {
    CEditorApp::getInstance().previewPlace = {m_place.TopLeft(), m_place.Width() - m_border.cx,
                                              m_place.Height() - m_border.cy};
}

void CRenderFrame::OnSize(UINT type, int width, int height) {
    CMDIChildWnd::OnSize(type, width, height);
    notePlace();
}

void CRenderFrame::OnMove(int x, int y) {
    CMDIChildWnd::OnMove(x, y);
    notePlace();
}

void CRenderFrame::OnClose() {
    // The base class is not called here, as the document ends the preview. The base handler closes
    // the window only when there is no such document.
    if (CEditorDoc* effect = document())
        effect->closePreview();
    else
        CMDIChildWnd::OnClose();
}

void CRenderFrame::OnEnterSizeMove() {
    // Windows runs a message loop of its own while the frame is dragged or sized; the clock stands
    // still until OnExitSizeMove.
    if (CEditorDoc* effect = document()) effect->pausePreviewClock(CEditorDoc::MOVING, true);
    CMDIChildWnd::OnEnterSizeMove();
}

void CRenderFrame::OnExitSizeMove() {
    if (CEditorDoc* effect = document()) effect->pausePreviewClock(CEditorDoc::MOVING, false);
    CMDIChildWnd::OnExitSizeMove();
}
