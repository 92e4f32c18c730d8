/*
 * Shows a position or rotation curve of an animation in a child window and makes each edit an undo
 * step. The view works on the animation's own graph and keeps a copy, m_before, to tell what an
 * edit has changed; that copy has to be renewed whenever the graph changes by other means. The
 * frame observes the document: on each update it refreshes the view, or closes the window if the
 * animation has left the level. It also supplies the menu, the keys and the window size.
 */
#include "kavro/commands/entities/GraphWindow.h"

#include "kavro/commands/entities/SceneViewFinder.h"
#include "kavro/edits/AnimationUndo.h"
#include "kavro/framework/CommandsMgr.h"
#include "kavro/framework/KavroApp.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/framework/Resources.h"
#include "kavro/framework/SceneView.h"
#include "platform/windows/CmdUI.h"
#include "platform/windows/DocTemplate.h"
#include "platform/windows/Keys.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Messages.h"
#include "platform/windows/Resource.h"
#include "scenedoc/entities/KavroLevel.h"

#include <algorithm>

// --- the view

enum { fewerSamples = 0x8020, moreSamples, gridResolution, evenCurves };

// Commands from the menu and the keys arrive here. Handlers that this class does not declare, such
// as OnHalveSampleRate, are inherited from CGraphEditView.
IMPLEMENT_DYNCREATE(KV_GraphEditView, CGraphEditView)

BEGIN_MESSAGE_MAP(KV_GraphEditView, CGraphEditView)
ON_COMMAND(ID_EDIT_UNDO, &KV_GraphEditView::OnEditUndo)
ON_COMMAND(ID_EDIT_CLEAR, &KV_GraphEditView::OnDeleteNode)
ON_COMMAND(fewerSamples, &KV_GraphEditView::OnHalveSampleRate)
ON_COMMAND(moreSamples, &KV_GraphEditView::OnDoubleSampleRate)
ON_COMMAND(gridResolution, &KV_GraphEditView::OnNextGridResolution)
ON_COMMAND(evenCurves, &KV_GraphEditView::OnResetAnimation)
ON_UPDATE_COMMAND_UI(ID_EDIT_UNDO, &KV_GraphEditView::OnUpdateEditUndo)
ON_UPDATE_COMMAND_UI(ID_EDIT_CLEAR, &KV_GraphEditView::OnUpdateDeleteNode)
ON_UPDATE_COMMAND_UI(fewerSamples, &KV_GraphEditView::OnUpdateHalveSampleRate)
ON_UPDATE_COMMAND_UI(moreSamples, &KV_GraphEditView::OnUpdateDoubleSampleRate)
END_MESSAGE_MAP()

void KV_GraphEditView::open(KV_LevelEntity* entity, KV_MeshAnimation* animation, bool rotation) {
    // Does nothing if there is no template or the frame cannot be made.
    CMultiDocTemplate* const windows = MFC_KavroApp::getInstance()->getGraphTemplate();
    CFrameWnd* const frame = windows ? windows->CreateNewFrame(nullptr, nullptr) : nullptr;
    if (!frame) return;
    frame->SetTitle("");
    // This activates the view, so GetActiveView can only be asked afterwards.
    windows->InitialUpdateFrame(frame, nullptr);
    auto& view = dynamic_cast<KV_GraphEditView&>(*frame->GetActiveView());
    view.m_entity = entity;
    view.m_animation = animation;
    view.setGraph(rotation ? animation->getRotationGraph() : animation->getPositionGraph());
    // Taken once the graph is set. The copy made at construction is of the view's initial graph,
    // and the first edit would be compared with that.
    view.m_before = *view.getGraph();
}

// It is not enough that mesh and animation exist: a mesh that no longer hangs below the level does
// not count.
bool KV_GraphEditView::isAnimationInLevel() const {
    return m_animation && m_entity && m_entity->isParent(MFC_KavroDoc::getActive()->getLevel());
}

void KV_GraphEditView::levelChanged() {
    if (m_animation) m_before = *getGraph(); // undo may have changed it
    Invalidate();
}

// Called after the graph has changed. A change of curve type or points becomes an undo step; a
// point that is only chosen, or dragged and put back exactly, makes none.
void KV_GraphEditView::edited() {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!m_animation || !document) return; // a drag that ends with its window
    const T_GraphEdit now = *getGraph();
    // The points are compared with both ends given, so curves with different numbers of points are
    // unequal and neither is read past its end.
    const bool isOnlyShownAnew =
        now.curveType == m_before.curveType &&
        std::equal(now.nodes.begin(), now.nodes.end(), m_before.nodes.begin(), m_before.nodes.end());
    if (!isOnlyShownAnew) {
        *getGraph() = m_before;
        // The record takes its copy from the animation itself. The old curve is therefore put back
        // for a moment before this call, and the new one returns after the push; without that,
        // undo would restore the edited curve.
        KV_ChangeAnimationsUndo* const undo = createChangeAnimationsUndo(m_entity);
        undo->command = KV_CommandsMgr::instance().findCommandByName("KV_ShowAnimationMgrCommand");
        document->getUndoStack()->push(undo);
        // The number identifies the step for canUndo(), and is read once the record is on the
        // stack.
        m_steps.insert(undo->number);
        *getGraph() = now;
    }
    m_animation->updateAllGraphs(); // a pasted curve was made for another way
    // The next edit starts from here, including what updateAllGraphs has just changed.
    m_before = *getGraph();
    document->markChanged();
}

void KV_GraphEditView::OnResetAnimation() {
    if (!m_animation) return;
    // Read before the reset and set again after it, so that only the curves become even and the
    // duration stays.
    const double length = m_animation->getLength();
    OnReset();
    m_animation->reset();
    m_animation->setLength(length);
    // Other curve windows renew their m_before on this notice; otherwise their next edit would
    // seem to include the reset.
    MFC_KavroDoc::getActive()->notifyDocObservers(nullptr); // both curves are even now
}

// Of what was done elsewhere, also to another curve, one would not see what goes.
bool KV_GraphEditView::canUndo() const {
    // Only the latest step counts. If this window made step 7 and step 8 was made elsewhere, Undo
    // is disabled here until 8 has been undone.
    return m_steps.count(MFC_KavroDoc::getActive()->getUndoStack()->getLastNumber());
}

// The curve comes back with the point that was chosen then. What the user works on now stays chosen, or the
// next key would delete another one.
void KV_GraphEditView::OnEditUndo() {
    if (!canUndo()) return;
    const HWND window = this; // which goes when its animation does
    // Kept in local variables, because the command below can undo what the view depends on and
    // make the frame destroy both.
    const int chosen = getGraph()->selectedNode, count = getGraph()->nodes.count();
    KV_ModeMgr::instance().executeCommand("KV_UndoCommand");
    // IsWindow has to come first, since the view may be gone and its members with it. The index is
    // put back only if the number of points is the same: when undo removes an added point, 5
    // become 4, and the old index could mean another point or none.
    if (IsWindow(window) && getGraph()->nodes.count() == count) getGraph()->selectedNode = chosen;
}

void KV_GraphEditView::OnUpdateEditUndo(CCmdUI* ui) { ui->Enable(canUndo()); }

// --- the window

IMPLEMENT_DYNCREATE(KV_GraphEditFrame, CGraphEditFrame)

static CMDIChildWnd* findLevelWindow() {
    // The first child window that is no curve window, or null if there are only curves.
    for (CMDIChildWnd* const window : MFC_MainFrame::getInstance()->children())
        if (!dynamic_cast<const KV_GraphEditFrame*>(window)) return window;
    return nullptr;
}

const KV_GraphEditFrame* KV_GraphEditFrame::findOther() const {
    for (const CMDIChildWnd* window : MFC_MainFrame::getInstance()->children())
        if (const auto* const other = dynamic_cast<const KV_GraphEditFrame*>(window); other && other != this)
            return other;
    return nullptr;
}

// Once a curve is open, the level window need not be maximized any more, so a second curve window
// could not tell how it was. It takes over the answer of one that is already open.
KV_GraphEditFrame::KV_GraphEditFrame() {
    if (MFC_KavroDoc* const document = MFC_KavroDoc::getActive()) document->addDocObserver(this);
    const CMDIChildWnd* const level = findLevelWindow();
    const KV_GraphEditFrame* const other = findOther();
    m_wasLevelMaximized = (level && level->IsZoomed()) || (other && other->m_wasLevelMaximized);
}

// Only the last curve window to go maximizes the level again; while another is open, that one
// carries the flag on. The document may already be gone, and then there is nothing to leave.
KV_GraphEditFrame::~KV_GraphEditFrame() {
    if (MFC_KavroDoc* const document = MFC_KavroDoc::getActive()) document->removeDocObserver(this);
    CMDIChildWnd* const level = m_wasLevelMaximized && !findOther() ? findLevelWindow() : nullptr;
    if (level) level->MDIMaximize();
}

// What the level's own menu holds is mostly for the scene view.
static HMENU getCurveMenu() {
    // Built at the first call and shared by all curve windows. The static object owns the menu, so
    // its handle stays valid after any of them closes.
    static CMenu menu;
    if (menu.m_hMenu) return menu.m_hMenu;
    constexpr UINT id = 130;
    const MenuTemplate::Line line;
    resources<MenuTemplate>().add(
        id, {{"&File",
              {{"&Save\tCtrl+S", ID_FILE_SAVE},
               {"Save &As...", ID_FILE_SAVE_AS},
               line,
               {"&Export...", KV_ID_EXPORT_LEVEL},
               line,
               {"E&xit", ID_APP_EXIT}}},
             {"&Edit",
              {{"&Undo\tCtrl+Z", ID_EDIT_UNDO},
               line,
               {"&Copy\tCtrl+C", ID_EDIT_COPY},
               {"&Paste\tCtrl+V", ID_EDIT_PASTE},
               {"&Delete Point\tDel", ID_EDIT_CLEAR}}},
             {"&Graph",
              {{"&Fewer Samples", fewerSamples},
               {"&More Samples", moreSamples},
               {"&Grid Resolution\tCtrl+G", gridResolution},
               line,
               {"&Reset\tCtrl+R", evenCurves}}},
             {"&View",
              {{"&Hierarchy View\tF9", KV_ID_HIERARCHY_PANE},
               {"&Material View\tShift+F9", KV_ID_MATERIAL_PANE},
               {"&Output Window\tF10", KV_ID_OUTPUT_PANE},
               {"&Status Bar", AFX_IDW_STATUS_BAR},
               {"&Toolbar", KV_ID_TOOLBAR}}},
             {"&Window", {{"&Cascade", ID_WINDOW_CASCADE}, {"&Tile", ID_WINDOW_TILE_HORZ}}},
             {"&Help", {{"&About Kavro...", ID_APP_ABOUT}}}});
    // Loads by number what was added to the resources just above, so the add has to come first.
    menu.LoadMenu(id);
    return menu.m_hMenu;
}

BOOL KV_GraphEditFrame::PreCreateWindow(CREATESTRUCT& create) {
    constexpr BYTE key = FVIRTKEY, control = FVIRTKEY | FCONTROL;
    // Static, because the frame keeps a pointer to the table for as long as it lives.
    static const AcceleratorTable keys = {{control, 'Z', ID_EDIT_UNDO},   {control, 'C', ID_EDIT_COPY},
                                          {control, 'V', ID_EDIT_PASTE},  {key, VK_DELETE, ID_EDIT_CLEAR},
                                          {control, 'G', gridResolution}, {control, 'R', evenCurves}};
    // Menu and keys are set before the base class gets to create the window.
    m_menu = getCurveMenu();
    m_hAccelTable = &keys;
    if (const MFC_SceneView* const view = KV_findSceneView()) {
        CRect place;
        view->GetWindowRect(place);
        // Only the size is taken from the scene view, since its rectangle is in screen
        // coordinates. Without a scene view the given values stay.
        create.x = create.y = 0;
        create.cx = place.Width();
        create.cy = place.Height();
    }
    return CGraphEditFrame::PreCreateWindow(create);
}

// This window has no document of its own, but the level can be saved from here, too.
BOOL KV_GraphEditFrame::OnCmdMsg(UINT id, int code, void* extra, AFX_CMDHANDLERINFO* info) {
    // The document is asked only for what the base class has not handled, so Undo and Delete go to
    // the curve and Save reaches the level.
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return CGraphEditFrame::OnCmdMsg(id, code, extra, info) ||
           (document && document->OnCmdMsg(id, code, extra, info));
}

void KV_GraphEditFrame::GetMessageString(UINT id, CString& text) const {
    if (id == AFX_IDS_IDLEMESSAGE)
        text = "A double click makes a point, a drag moves it, Delete removes it. Close the window when you "
               "are done.";
    else
        CGraphEditFrame::GetMessageString(id, text);
}

void KV_GraphEditFrame::documentChangedNotification(MFC_KavroDoc* editorDocument, KV_Document*,
                                                    KV_DocObserver*) {
    // No document means that it is closing. An MFC frame deletes itself with its window, so
    // nothing may use this object after the call.
    if (!editorDocument) DestroyWindow();
}

// Undo and edits elsewhere arrive here as well. It is this call that can destroy the view while
// its OnEditUndo is still running.
void KV_GraphEditFrame::documentUpdatedNotification(KV_DocObserver*) {
    auto* const view = dynamic_cast<KV_GraphEditView*>(GetActiveView());
    if (!view) return;
    if (view->isAnimationInLevel())
        view->levelChanged();
    else
        DestroyWindow();
}
