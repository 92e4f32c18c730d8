#pragma once

#include "platform/windows/ControlBar.h"

#include <vector>

class QLabel;

// The line at the bottom of a frame. Its first pane says what commands do; panes with the ids of the lock
// keys follow them.
class CStatusBar : public CControlBar {
    DECLARE_DYNAMIC(CStatusBar)

public:
    BOOL Create(CWnd* parent, DWORD style = WS_CHILD | WS_VISIBLE | CBRS_BOTTOM,
                UINT id = AFX_IDW_STATUS_BAR);
    BOOL SetIndicators(const UINT* ids, int count); // their texts are the strings of these numbers

    int CommandToIndex(UINT id) const; // -1 when there is none
    CString GetPaneText(int index) const;
    BOOL SetPaneText(int index, const char* text, BOOL update = TRUE);
    void SetPaneTip(int index, const char* text); // for when the mouse rests on it

    void EnableDocking(DWORD) override {} // it has its place
    void OnUpdateCmdUI(CFrameWnd* target, BOOL disableIfNoHandler) override;

protected:
    QWidget* createWidget(QWidget* parent, const CREATESTRUCT& create) override;

private:
    struct Pane {
        UINT id;
        QLabel* label;
    };
    std::vector<Pane> m_panes;
};
