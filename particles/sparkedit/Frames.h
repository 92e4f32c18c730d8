#pragma once

#include "platform/windows/MDIFrameWnd.h"
#include "platform/windows/StatusBar.h"
#include "platform/windows/ToolBar.h"

class PSE_Base;

// The main window: a toolbar above, a status bar below, the effect's windows between them.
class CEditorFrame : public CMDIFrameWnd {
    DECLARE_DYNCREATE(CEditorFrame)
    DECLARE_MESSAGE_MAP()

    BOOL OnCmdMsg(UINT id, int code, void* extra, AFX_CMDHANDLERINFO* info) override;
    BOOL PreTranslateMessage(MSG* message) override;
    void GetMessageString(UINT id, CString& text) const override;
    int OnCreate(CREATESTRUCT* create);
    void OnActivateApp(BOOL active, DWORD thread);

    CToolBar m_toolBar;
    CStatusBar m_statusBar;
};

// The window of a page, which keeps the size that the page needs. An object's curves are minimised and
// restored with its page, and all windows with the main page.
class CBaseFrame : public CMDIChildWnd {
    DECLARE_DYNAMIC(CBaseFrame)
    DECLARE_MESSAGE_MAP()

public:
    void OnUpdateFrameTitle(BOOL addToTitle) override; // the object's name

protected:
    BOOL PreCreateWindow(CREATESTRUCT& create) override;
    void OnSysCommand(UINT command, LPARAM place);
    LRESULT OnShowGroup(WPARAM, LPARAM);
    void OnClose();                    // as "Ok": what was typed is not thrown away
    const PSE_Base* getObject() const; // null on the main page
};

class CParticleFrame : public CBaseFrame {
    DECLARE_DYNCREATE(CParticleFrame)
};
class CParticleEmitterFrame : public CBaseFrame {
    DECLARE_DYNCREATE(CParticleEmitterFrame)
};

// Closes the effect with all its windows.
class CConfigurationFrame : public CBaseFrame {
    DECLARE_DYNCREATE(CConfigurationFrame)
    DECLARE_MESSAGE_MAP()

    void OnClose();
};
