#pragma once

#include "platform/windows/ListCtrl.h"

#include <vector>

// What could be written at the caret. The keyboard stays with the editor, which moves the selection here;
// the mouse does, too.
class MFC_ACListCtrl : public CListCtrl {
public:
    BOOL Create(CWnd* parent, UINT id);
    // Below the caret, or above it where there is no room. In the parent's coordinates.
    void offer(const std::vector<CString>& texts, const CRect& caret);
    void hide() { ShowWindow(SW_HIDE); }
    bool isShown() const { return IsWindowVisible(); }
    void moveSelection(int by);
    CString getSelected() const { return GetItemText(GetNextItem(-1, LVNI_SELECTED), 0); }

private:
    void select(int row);
};
