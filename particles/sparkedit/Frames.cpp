/*
 * Gives the main window and the page windows their behaviour. The main window passes commands and
 * undo keys on to the open effect, writes a hint into the status bar and pauses the preview while
 * another program is in front. A page window goes from its active view to the object shown there,
 * and from the object to its other windows through the document, so that they are minimised and
 * restored together. Closing a page accepts it, while closing the main page closes the whole
 * document.
 */
#include "particles/sparkedit/Frames.h"

#include "particles/sparkedit/EditorDoc.h"
#include "particles/sparkedit/pages/BaseFormView.h"
#include "platform/windows/Edit.h"
#include "platform/windows/Keys.h"
#include "platform/windows/MessageMap.h"

#include <algorithm>
#include <iterator>

IMPLEMENT_DYNCREATE(CEditorFrame, CMDIFrameWnd)
IMPLEMENT_DYNAMIC(CBaseFrame, CMDIChildWnd)
IMPLEMENT_DYNCREATE(CParticleFrame, CBaseFrame)
IMPLEMENT_DYNCREATE(CParticleEmitterFrame, CBaseFrame)
IMPLEMENT_DYNCREATE(CConfigurationFrame, CBaseFrame)

BEGIN_MESSAGE_MAP(CEditorFrame, CMDIFrameWnd)
ON_WM_CREATE()
ON_WM_ACTIVATEAPP()
END_MESSAGE_MAP()

static constexpr UINT showGroup = WM_USER + 1;

// The main page's map falls back on this one, so it shares the group handling and replaces only
// the closing.
BEGIN_MESSAGE_MAP(CBaseFrame, CMDIChildWnd)
ON_WM_SYSCOMMAND()
ON_MESSAGE(showGroup, &CBaseFrame::OnShowGroup)
ON_WM_CLOSE()
END_MESSAGE_MAP()

BEGIN_MESSAGE_MAP(CConfigurationFrame, CBaseFrame)
ON_WM_CLOSE()
END_MESSAGE_MAP()

int CEditorFrame::OnCreate(CREATESTRUCT* create) {
    constexpr UINT toolBar = 128;
    constexpr DWORD style = WS_CHILD | WS_VISIBLE | CBRS_TOP | CBRS_TOOLTIPS | CBRS_FLYBY | CBRS_SIZE_DYNAMIC;
    static constexpr UINT panes[] = {ID_SEPARATOR, ID_INDICATOR_CAPS, ID_INDICATOR_NUM, ID_INDICATOR_SCRL};
    // Each part is made only if those before it succeeded; -1 makes the creation of the whole
    // window fail.
    if (CMDIFrameWnd::OnCreate(create) == -1 || !m_toolBar.Create(this, style) ||
        !m_toolBar.LoadToolBar(toolBar) || !m_statusBar.Create(this) ||
        !m_statusBar.SetIndicators(panes, std::size(panes)))
        return -1;
    // The bar and the frame must both allow docking before the bar can be docked.
    m_toolBar.EnableDocking(CBRS_ALIGN_ANY);
    EnableDocking(CBRS_ALIGN_ANY);
    DockControlBar(&m_toolBar);
    DragAcceptFiles();
    return 0;
}

// The effect can be saved while all its windows are minimised, too.
BOOL CEditorFrame::OnCmdMsg(UINT id, int code, void* extra, AFX_CMDHANDLERINFO* info) {
    if (CMDIFrameWnd::OnCmdMsg(id, code, extra, info)) return TRUE;
    // With an active window, the base class has already offered the command to its document. Only
    // without one is the document asked here.
    CEditorDoc* const document = MDIGetActive() ? nullptr : CEditorDoc::getOpen();
    return document && document->OnCmdMsg(id, code, extra, info);
}

// In a field, Ctrl+Z and Ctrl+Y are for its own typing as long as there is any, and then for the effect.
BOOL CEditorFrame::PreTranslateMessage(MSG* message) {
    auto* const field = message->message == WM_KEYDOWN ? dynamic_cast<CEdit*>(GetFocus()) : nullptr;
    const bool undoes = message->wParam == 'Z', redoes = message->wParam == 'Y';
    // A key that is held down sends more messages with this flag; they go to the base class.
    const bool isRepeated = HIWORD(static_cast<DWORD>(message->lParam)) & KF_REPEAT;
    // A negative state means that the key is down. Shift and Alt must be up, so Ctrl+Shift+Z and
    // Ctrl+Alt+Z are left alone.
    const bool isControl =
        GetKeyState(VK_CONTROL) < 0 && GetKeyState(VK_SHIFT) >= 0 && GetKeyState(VK_MENU) >= 0;
    if (!field || !(undoes || redoes) || !isControl || isRepeated)
        return CMDIFrameWnd::PreTranslateMessage(message);
    // False from the field means that it had nothing to take back, so the effect's command runs
    // instead. The key is used up either way; passed on, it could undo a second time.
    if (!(undoes ? field->Undo() : field->Redo()))
        SendMessage(WM_COMMAND, undoes ? ID_EDIT_UNDO : ID_EDIT_REDO);
    return TRUE;
}

// What to do next, for those who do not know.
void CEditorFrame::GetMessageString(UINT id, CString& text) const {
    CMDIFrameWnd::GetMessageString(id, text);
    CEditorDoc* const document = id == AFX_IDS_IDLEMESSAGE ? CEditorDoc::getOpen() : nullptr;
    if (!document) return;
    const PSE_Configuration& effect = document->getEffect();
    const auto bare = std::ranges::find_if(
        effect.particles, [](const auto& particle) { return particle->bitmaps.containers.empty(); });
    // The order is that of the work, and the first thing lacking wins: with two particles, one
    // emitter and no emission, the hint is about the emission even if a particle has no pictures.
    if (effect.particles.empty())
        text = "Make a particle: \"New\" below the list on the left. F1 shows how effects are made.";
    else if (effect.emitters.empty())
        text = "Make an emitter: choose \"Particle Emitter\" above the list on the left, then \"New\".";
    else if (effect.system.emissions.empty())
        text = "Let the emitter emit the particle: select \"Particle System Root\", then \"New\" below it.";
    else if (bare != effect.particles.end())
        text = "\"" + (*bare)->name + "\" has no pictures yet: double-click it and press \"Import\".";
    else
        text = "Double-click a particle or emitter to change it. F5 shows the effect.";
}

void CEditorFrame::OnActivateApp(BOOL active, DWORD thread) {
    CMDIFrameWnd::OnActivateApp(active, thread);
    // Only this one reason is set or cleared, so a preview that also stands for another reason
    // does not start on return.
    if (CEditorDoc* document = CEditorDoc::getOpen())
        document->pausePreviewClock(CEditorDoc::OTHER_PROGRAM, !active);
}

// ---------------------------------------------------------------------------------------------------- pages

BOOL CBaseFrame::PreCreateWindow(CREATESTRUCT& create) {
    create.style = (create.style & ~(WS_MAXIMIZEBOX | WS_THICKFRAME)) | WS_BORDER;
    return CMDIChildWnd::PreCreateWindow(create);
}

const PSE_Base* CBaseFrame::getObject() const {
    const auto* const page = dynamic_cast<const CBaseFormView*>(GetActiveView());
    return page ? page->getObject() : nullptr;
}

void CBaseFrame::OnUpdateFrameTitle(BOOL addToTitle) {
    const PSE_Base* const object = getObject();
    if (!object) return CMDIChildWnd::OnUpdateFrameTitle(addToTitle);
    SetWindowText(object->name);
    // The main window's title depends on its active window, so it is renewed only when that is
    // this one.
    if (GetMDIFrame()->MDIGetActive() == this) GetMDIFrame()->OnUpdateFrameTitle(addToTitle);
}

// The others follow when this window has its own place again, which they would disturb.
void CBaseFrame::OnSysCommand(UINT command, LPARAM place) {
    // Posted, not sent: the message waits in the queue until the base class below has changed the
    // window.
    if (command == SC_MINIMIZE || command == SC_RESTORE) PostMessage(showGroup);
    CMDIChildWnd::OnSysCommand(command, place);
}

LRESULT CBaseFrame::OnShowGroup(WPARAM, LPARAM) {
    const auto* const document = dynamic_cast<CEditorDoc*>(GetActiveDocument());
    if (!document) return 0;
    // The message carries no state. What counts is how the window stands now, so several messages
    // in a row lead to the same end.
    const BOOL isIconic = IsIconic();
    bool hasFollowed = false;
    // The main page has no object, so null asks for all windows here.
    for (CFrameWnd* window : document->getWindowsOf(getObject())) {
        // Windows that already stand as they should are left alone. ShowWindow sends no system
        // command, so those that follow do not start a round of their own.
        if (window == this || window->IsIconic() == isIconic) continue;
        window->ShowWindow(isIconic ? SW_MINIMIZE : SW_RESTORE);
        hasFollowed = true;
    }
    // Restoring the others may have put them in front, so this window is brought back to the top.
    if (hasFollowed && !isIconic) ActivateFrame();
    return 0;
}

void CBaseFrame::OnClose() {
    // The base class is not called for such a page, so whether the window goes is up to accept.
    if (auto* page = dynamic_cast<CBaseFormView*>(GetActiveView()))
        page->accept();
    else
        CMDIChildWnd::OnClose();
}

void CConfigurationFrame::OnClose() {
    // SaveModified is false when the user cancels, and then everything stays open.
    if (CDocument* document = GetActiveDocument(); document->SaveModified()) document->OnCloseDocument();
}
