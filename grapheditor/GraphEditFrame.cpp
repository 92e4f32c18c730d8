#include "grapheditor/GraphEditFrame.h"

#include "platform/windows/MessageMap.h"

IMPLEMENT_DYNCREATE(CGraphEditFrame, CMDIChildWnd)

BEGIN_MESSAGE_MAP(CGraphEditFrame, CMDIChildWnd)
ON_WM_CLOSE()
ON_WM_GETMINMAXINFO()
END_MESSAGE_MAP()

void CGraphEditFrame::OnClose() {
    closing();
    CMDIChildWnd::OnClose();
}

// Room for the numbers at the axes and some curve between them.
void CGraphEditFrame::OnGetMinMaxInfo(MINMAXINFO* info) {
    CMDIChildWnd::OnGetMinMaxInfo(info);
    info->ptMinTrackSize = CPoint(300, 200);
}
