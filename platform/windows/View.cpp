/*
 * Connects a window with the document it shows. Creation registers the view with the document from
 * the create context, and destruction takes it out again. Updates end in a repaint, which goes
 * through OnPrepareDC to the derived class's OnDraw. Commands that the view leaves go on to its
 * document.
 */
#include "platform/windows/View.h"

#include "platform/windows/DC.h"
#include "platform/windows/Document.h"
#include "platform/windows/FrameWnd.h"
#include "platform/windows/MessageMap.h"

IMPLEMENT_DYNAMIC(CView, CWnd)

BEGIN_MESSAGE_MAP(CView, CWnd)
ON_WM_CREATE()
ON_WM_PAINT()
ON_WM_MOUSEACTIVATE()
END_MESSAGE_MAP()

CView::~CView() {
    if (m_pDocument) m_pDocument->RemoveView(this);
}

int CView::OnCreate(CREATESTRUCT* create) {
    // A failed base creation ends here, before the document hears of the view.
    if (CWnd::OnCreate(create) == -1) return -1;
    // The cast is unchecked: lpCreateParams must be null or point to a CCreateContext.
    const auto* const context = static_cast<const CCreateContext*>(create->lpCreateParams);
    if (context && context->m_pCurrentDoc) context->m_pCurrentDoc->AddView(this);
    return 0;
}

void CView::OnInitialUpdate() { OnUpdate(nullptr, 0, nullptr); }

// Ignores the hint and repaints everything; an override can use it to redraw less.
void CView::OnUpdate(CView*, LPARAM, CObject*) { Invalidate(); }

void CView::OnPaint() {
    CPaintDC dc(this);
    OnPrepareDC(&dc);
    OnDraw(&dc);
}

void CView::OnActivateView(BOOL activate, CView*, CView*) {
    // A click may have chosen a control in it already.
    if (activate && !IsChild(GetFocus())) SetFocus();
}

// A click makes this its frame's view, with the focus.
int CView::OnMouseActivate(CWnd* topLevel, UINT hit, UINT message) {
    const int result = CWnd::OnMouseActivate(topLevel, hit, message);
    CFrameWnd* const frame = result == MA_NOACTIVATE ? nullptr : GetParentFrame();
    if (!frame) return result;
    const CWnd* const focus = GetFocus();
    // A view that is already active takes the focus back only when neither it nor a child has it.
    if (frame->GetActiveView() != this)
        frame->SetActiveView(this);
    else if (focus != this && !IsChild(focus))
        OnActivateView(TRUE, this, this);
    return result;
}

BOOL CView::OnCmdMsg(UINT id, int code, void* extra, AFX_CMDHANDLERINFO* info) {
    return CWnd::OnCmdMsg(id, code, extra, info) ||
           (m_pDocument && m_pDocument->OnCmdMsg(id, code, extra, info));
}
