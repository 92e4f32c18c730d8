#pragma once

#include "platform/windows/Types.h"

class CCmdTarget;
class CMenu;
class CWnd;

// A command's entry in a menu, button on a toolbar, pane of a status bar or control, as its update handler
// sees it. This base stands for a menu entry or a control; toolbars and status bars derive theirs.
class CCmdUI {
public:
    virtual ~CCmdUI() = default;

    UINT m_nID = 0;
    unsigned m_nIndex = 0;       // the entry's position in its menu or bar
    unsigned m_nIndexMax = 0;    // how many entries there are
    CMenu* m_pMenu = nullptr;    // the menu, when this is an entry of one
    CMenu* m_pSubMenu = nullptr; // the submenu, when the entry opens one
    CWnd* m_pOther = nullptr;    // the control or bar, when this is none

    virtual void Enable(BOOL on = TRUE);
    virtual void SetCheck(int state = 1); // 0 off, 1 on, 2 neither
    virtual void SetRadio(BOOL on = TRUE);
    virtual void SetText(const char* text);

    // For a handler that leaves the update to whoever comes next on the command's way.
    void ContinueRouting() { m_bContinueRouting = TRUE; }

    // Asks `target` for the update. With `disableIfNoHandler` an entry whose command nobody handles is
    // greyed. False when nobody updated it.
    bool DoUpdate(CCmdTarget* target, bool disableIfNoHandler);

    BOOL m_bEnableChanged = FALSE;
    BOOL m_bContinueRouting = FALSE;
};
