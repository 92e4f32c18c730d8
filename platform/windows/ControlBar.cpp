/*
 * Ties a bar to its frame window. joinFrame enters the bar in the frame's list, and leaveFrame
 * takes it out when the window or the object goes, so that the list keeps no pointer to it.
 * Commands that the bar does not handle go on to the frame.
 */
#include "platform/windows/ControlBar.h"

#include <QToolBar>
#include <algorithm>

IMPLEMENT_DYNAMIC(CControlBar, CWnd)

CControlBar::~CControlBar() { leaveFrame(); }

void CControlBar::joinFrame(CWnd* frame) {
    m_frame = dynamic_cast<CFrameWnd*>(frame);
    if (m_frame) m_frame->m_bars.push_back(this);
    widget()->setObjectName(QString::number(GetDlgCtrlID())); // by which stored states know it
}

// Can run twice, as m_frame is null the second time.
void CControlBar::leaveFrame() {
    if (m_frame) std::erase(m_frame->m_bars, this);
    m_frame = nullptr;
}

void CControlBar::PostNcDestroy() {
    leaveFrame();
    CWnd::PostNcDestroy();
}

BOOL CControlBar::OnCmdMsg(UINT id, int code, void* extra, AFX_CMDHANDLERINFO* info) {
    return CWnd::OnCmdMsg(id, code, extra, info) || (m_frame && m_frame->OnCmdMsg(id, code, extra, info));
}

BOOL CControlBar::IsVisible() const {
    return widget() && !widget()->isHidden(); // a pane behind another counts
}

int CControlBar::allowedSides(DWORD sides) const {
    // With a frame, a side needs the consent of both.
    if (m_frame) sides &= m_frame->m_dockingSides;
    return (sides & CBRS_ALIGN_LEFT ? Qt::LeftDockWidgetArea : 0) |
           (sides & CBRS_ALIGN_RIGHT ? Qt::RightDockWidgetArea : 0) |
           (sides & CBRS_ALIGN_TOP ? Qt::TopDockWidgetArea : 0) |
           (sides & CBRS_ALIGN_BOTTOM ? Qt::BottomDockWidgetArea : 0);
}
