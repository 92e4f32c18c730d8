#pragma once

#include "platform/windows/ControlBar.h"

#include <vector>

class QAction;
class QIcon;
class QToolBar;

inline constexpr UINT TBBS_BUTTON = 0, TBBS_SEPARATOR = 1, TBBS_CHECKBOX = 2, TBBS_CHECKED = 0x0100,
                      TBBS_DISABLED = 0x0400;

// Buttons for commands. LoadToolBar takes them from a ToolBarTemplate. A separator with an id makes room for
// a control: place one over GetItemRect.
class CToolBar : public CControlBar {
    DECLARE_DYNAMIC(CToolBar)

public:
    BOOL Create(CWnd* parent, DWORD style = WS_CHILD | WS_VISIBLE | CBRS_TOP, UINT id = AFX_IDW_TOOLBAR);
    BOOL CreateEx(CWnd* parent, DWORD controlStyle = 0, DWORD style = WS_CHILD | WS_VISIBLE | CBRS_TOP,
                  CRect borders = {}, UINT id = AFX_IDW_TOOLBAR);
    BOOL LoadToolBar(UINT id);

    int GetCount() const { return static_cast<int>(m_items.size()); }
    int CommandToIndex(UINT id) const; // -1 when there is none
    void SetButtonStyle(int index, UINT style);
    void SetButtonText(int index, const char* text);
    void SetButtonInfo(int index, UINT id, UINT style, int width); // the width counts for separators
    void GetItemRect(int index, RECT* rect) const;

    void EnableDocking(DWORD sides) override;
    void OnUpdateCmdUI(CFrameWnd* target, BOOL disableIfNoHandler) override;

protected:
    QWidget* createWidget(QWidget* parent, const CREATESTRUCT& create) override;

private:
    struct Item {
        UINT id, style;
        QAction* action;
        QWidget* room = nullptr; // what a separator for a control consists of
    };
    QToolBar* toolBar() const;
    Item& addItem(UINT id, const QIcon& icon);
    void adoptControls();

    std::vector<Item> m_items;
};
