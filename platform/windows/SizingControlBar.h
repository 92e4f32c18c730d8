#pragma once

#include "platform/windows/ControlBar.h"

class QDockWidget;

// A pane that docks at the sides of a frame or floats, can be closed and sized, and finds its place again at
// the next start. Its controls are its child windows; OnSize places them.
class CSizingControlBar : public CControlBar {
    DECLARE_DYNAMIC(CSizingControlBar)
    DECLARE_MESSAGE_MAP()

public:
    virtual BOOL Create(const char* title, CWnd* frame, CSize size, BOOL gripper, UINT id,
                        DWORD style = WS_CHILD | WS_VISIBLE | CBRS_TOP);

    BOOL IsFloating() const override;
    void EnableDocking(DWORD sides) override;

    // The pane's size. Where it stands is the frame's to store, with SaveBarState.
    virtual void LoadState(const char* section);
    virtual void SaveState(const char* section);

    void OnUpdateCmdUI(CFrameWnd* target, BOOL disableIfNoHandler) override;

    QWidget* clientWidget() const override;

protected:
    void OnClose() { ShowWindow(SW_HIDE); }
    QWidget* createWidget(QWidget* parent, const CREATESTRUCT& create) override;

private:
    QDockWidget* dock() const;
};

using CSizingControlBarG = CSizingControlBar;
using CSizingControlBarCF = CSizingControlBar;
