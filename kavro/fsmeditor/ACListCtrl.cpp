/*
 * A popup list of suggestions for a text editor. It is filled and placed anew with each offer,
 * starts with its first row selected, and hides itself when there is nothing to offer.
 */
#include "kavro/fsmeditor/ACListCtrl.h"

#include <QWidget>
#include <algorithm>

static constexpr int width = 300, rowsShown = 10;

BOOL MFC_ACListCtrl::Create(CWnd* parent, UINT id) {
    if (!CListCtrl::Create(WS_CHILD | WS_BORDER | LVS_REPORT | LVS_SINGLESEL | LVS_SHOWSELALWAYS |
                               LVS_NOCOLUMNHEADER,
                           {0, 0, width, width}, parent, id))
        return FALSE;
    widget()->setFocusPolicy(Qt::NoFocus);
    InsertColumn(0, "Type", LVCFMT_LEFT, width - 20);
    return TRUE;
}

void MFC_ACListCtrl::offer(const std::vector<CString>& texts, const CRect& caret) {
    DeleteAllItems();
    for (int row = 0; row < static_cast<int>(texts.size()); ++row) InsertItem(row, texts[row]);
    if (texts.empty()) return hide();
    select(0);

    CRect row, room;
    GetItemRect(0, row);
    GetParent()->GetClientRect(room);
    // Three rows of 16 pixels give 3 * 16 + 6 = 54, and 25 rows are cut to ten, 166. If the caret
    // ends at 396 in a room of 400, 54 do not fit below, so the list goes above.
    const int height = std::max(row.Height(), 10) * std::min(static_cast<int>(texts.size()), rowsShown) + 6;
    const int top = caret.bottom + height <= room.bottom ? caret.bottom : std::max(caret.top - height, 0);
    // The inner max keeps the upper bound from falling below 0 in a parent narrower than the list,
    // which std::clamp does not allow.
    MoveWindow(std::clamp(caret.left, 0, std::max(room.right - width, 0)), top, width, height);
    ShowWindow(SW_SHOWNOACTIVATE);
    BringWindowToTop();
}

void MFC_ACListCtrl::moveSelection(int by) {
    select(std::clamp(GetNextItem(-1, LVNI_SELECTED) + by, 0, GetItemCount() - 1));
}

void MFC_ACListCtrl::select(int row) {
    SetItemState(row, LVIS_SELECTED | LVIS_FOCUSED, LVIS_SELECTED | LVIS_FOCUSED);
    EnsureVisible(row);
}
