#pragma once

#include "platform/windows/MDIFrameWnd.h"

// The window of a CGraphEditView inside a program's main window.
class CGraphEditFrame : public CMDIChildWnd {
    DECLARE_DYNCREATE(CGraphEditFrame)
    DECLARE_MESSAGE_MAP()

protected:
    virtual void closing() {} // for hosts, before the window goes

    void OnClose();
    void OnGetMinMaxInfo(MINMAXINFO* info);
};
