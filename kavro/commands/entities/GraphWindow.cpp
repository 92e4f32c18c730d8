#include "kavro/commands/entities/GraphWindow.h"

#include "kavro/commands/entities/SceneViewFinder.h"
#include "kavro/framework/KavroApp.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/framework/SceneView.h"
#include "platform/windows/DocTemplate.h"
#include "platform/windows/Keys.h"
#include "platform/windows/MessageMap.h"
#include "scenedoc/entities/KavroLevel.h"

// --- the view

IMPLEMENT_DYNCREATE(KV_GraphEditView, CGraphEditView)

BEGIN_MESSAGE_MAP(KV_GraphEditView, CGraphEditView)
ON_WM_KEYDOWN()
END_MESSAGE_MAP()

void KV_GraphEditView::open(KV_LevelEntity* entity, KV_MeshAnimation* animation, bool rotation) {
    CMultiDocTemplate* const windows = MFC_KavroApp::getInstance()->getGraphTemplate();
    CFrameWnd* const frame = windows ? windows->CreateNewFrame(nullptr, nullptr) : nullptr;
    if (!frame) return;
    frame->SetTitle("");
    windows->InitialUpdateFrame(frame, nullptr);
    auto& view = dynamic_cast<KV_GraphEditView&>(*frame->GetActiveView());
    view.m_entity = entity;
    view.m_animation = animation;
    view.setGraph(rotation ? animation->getRotationGraph() : animation->getPositionGraph());
}

bool KV_GraphEditView::isAnimationInLevel() const {
    return m_animation && m_entity && m_entity->isParent(MFC_KavroDoc::getActive()->getLevel());
}

void KV_GraphEditView::edited() {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!m_animation || !document) return; // a drag that ends with its window
    m_animation->updatePositionGraph();
    m_animation->updateRotationGraph();
    document->markChanged();
}

void KV_GraphEditView::OnKeyDown(UINT key, UINT repeats, UINT flags) {
    if (GetAsyncKeyState(VK_CONTROL) >= 0) return CGraphEditView::OnKeyDown(key, repeats, flags);
    if (key == 'R' && m_animation) {
        const double length = m_animation->getLength();
        OnReset();
        m_animation->reset();
        m_animation->setLength(length);
        Invalidate();
    } else if (key == 'G') {
        OnNextGridResolution();
    } else if (key == 'C') {
        OnEditCopy();
    } else if (key == 'V') {
        OnEditPaste();
    } else {
        CGraphEditView::OnKeyDown(key, repeats, flags);
    }
}

// --- the window

IMPLEMENT_DYNCREATE(KV_GraphEditFrame, CGraphEditFrame)

static CMDIChildWnd* findLevelWindow() {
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

KV_GraphEditFrame::KV_GraphEditFrame() {
    if (MFC_KavroDoc* const document = MFC_KavroDoc::getActive()) document->addDocObserver(this);
    const CMDIChildWnd* const level = findLevelWindow();
    const KV_GraphEditFrame* const other = findOther();
    m_wasLevelMaximized = (level && level->IsZoomed()) || (other && other->m_wasLevelMaximized);
}

KV_GraphEditFrame::~KV_GraphEditFrame() {
    if (MFC_KavroDoc* const document = MFC_KavroDoc::getActive()) document->removeDocObserver(this);
    CMDIChildWnd* const level = m_wasLevelMaximized && !findOther() ? findLevelWindow() : nullptr;
    if (level) level->MDIMaximize();
}

BOOL KV_GraphEditFrame::PreCreateWindow(CREATESTRUCT& create) {
    if (const MFC_SceneView* const view = KV_findSceneView()) {
        CRect place;
        view->GetWindowRect(place);
        create.x = create.y = 0;
        create.cx = place.Width();
        create.cy = place.Height();
    }
    return CGraphEditFrame::PreCreateWindow(create);
}

// This window has no document of its own, but the level can be saved from here, too.
BOOL KV_GraphEditFrame::OnCmdMsg(UINT id, int code, void* extra, AFX_CMDHANDLERINFO* info) {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return CGraphEditFrame::OnCmdMsg(id, code, extra, info) ||
           (document && document->OnCmdMsg(id, code, extra, info));
}

void KV_GraphEditFrame::GetMessageString(UINT id, CString& text) const {
    if (id == AFX_IDS_IDLEMESSAGE)
        text =
            "A double click makes a point of the curve, a drag moves it. Close the window when you are done.";
    else
        CGraphEditFrame::GetMessageString(id, text);
}

void KV_GraphEditFrame::documentChangedNotification(MFC_KavroDoc* editorDocument, KV_Document*,
                                                    KV_DocObserver*) {
    if (!editorDocument) DestroyWindow();
}

void KV_GraphEditFrame::documentUpdatedNotification(KV_DocObserver*) {
    auto* const view = dynamic_cast<KV_GraphEditView*>(GetActiveView());
    if (!view) return;
    if (view->isAnimationInLevel())
        view->Invalidate(); // undo may have changed the curve
    else
        DestroyWindow();
}
