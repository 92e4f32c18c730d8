/*
 * Draws a list of labels and keeps a field beside each row that has a value. Rows come first,
 * through addRow(); the add...Option() calls then create a field for an id or merge one more
 * object's value into it. Painting drives the rest: DrawItem() has each field create, move and
 * show its window, while hideUnseen() hides those that have been scrolled away. Before edited
 * values are read, finish() has to take over what is still being typed. Rows, fields and separator
 * ids belong together, and clear() resets them all.
 */
#include "kavro/properties/PropertyCtrl.h"

#include "platform/mfc/MessageBox.h"
#include "platform/windows/DC.h"
#include "platform/windows/Keys.h"
#include "platform/windows/MessageMap.h"

#include <algorithm>

BEGIN_MESSAGE_MAP(MFC_PropertyCtrl, CListCtrl)
ON_MESSAGE(WM_MEASUREITEM, &MFC_PropertyCtrl::OnMeasureItem)
ON_WM_VSCROLL()
ON_WM_SIZE()
ON_WM_LBUTTONDOWN()
ON_WM_KEYDOWN()
ON_WM_DESTROY()
END_MESSAGE_MAP()

void MFC_PropertyCtrl::PreSubclassWindow() {
    CListCtrl::PreSubclassWindow();
    // Column 0 holds the labels and column 1 the fields; drawing and the stored layout rely on
    // these indexes.
    InsertColumn(0, "Option");
    InsertColumn(1, "Value");
    SetMinColumnWidth(MinimumColumnWidth);
    SetBkColor(GetSysColor(COLOR_3DFACE));
}

LRESULT MFC_PropertyCtrl::OnMeasureItem(WPARAM, LPARAM measure) {
    UINT& height = reinterpret_cast<MEASUREITEMSTRUCT*>(measure)->itemHeight; // what the font needs
    // RowHeight is the least: a font that needs 16 gets 20, one that needs 26 gets 26.
    height = std::max<UINT>(height, RowHeight);
    return TRUE;
}

void MFC_PropertyCtrl::OnDestroy() {
    // Comes before the base class, while the list still has its window and its items can be
    // deleted.
    clear();
    CListCtrl::OnDestroy();
}

// ------------------------------------------------------------------------------------------------------ rows

void MFC_PropertyCtrl::addRow(const CString& label, int id) {
    const int row = InsertItem(GetItemCount(), label);
    SetItemData(row, static_cast<UINT_PTR>(id));
    // All headers share one id, so they cannot be looked up. If another id is added twice, lookups
    // keep finding its first row.
    if (id != HeaderId) m_rows.emplace(id, row);
}

int MFC_PropertyCtrl::addSeparator() {
    // The first separator gets id 0 and the call returns 1. Thus all ids from 0 up to, but not
    // including, m_nextSeparator are separators, which is how DrawItem() knows them.
    addRow("", m_nextSeparator);
    return ++m_nextSeparator;
}

int MFC_PropertyCtrl::findRow(int id) const {
    const auto found = m_rows.find(id);
    return found == m_rows.end() ? -1 : found->second;
}

void MFC_PropertyCtrl::clear() {
    m_editors.deleteAll();
    m_rows.clear();
    m_nextSeparator = 0;
    if (GetSafeHwnd()) DeleteAllItems();
}

// ---------------------------------------------------------------------------------------------------- values

template <class Editor, class T, class... Arguments>
Editor* MFC_PropertyCtrl::add(int id, const T& value, Arguments&&... arguments) {
    // The first object creates the field, and later ones only add their value: 5 and 5 stay a
    // shared 5, while 5 and 7 make the row mixed. The further arguments count only when the field
    // is created.
    auto* editor = dynamic_cast<Editor*>(m_editors.find(id));
    if (!editor) {
        auto made = std::make_unique<Editor>(id, std::forward<Arguments>(arguments)...);
        editor = made.get();
        m_editors.add(std::move(made));
    }
    editor->add(value);
    editor->refresh();
    return editor;
}

void MFC_PropertyCtrl::addIntOption(int id, int value, int min, int max, KV_OptionValidator validator) {
    add<MFC_OptionLongCtrl>(id, value, min, max, std::move(validator));
}
void MFC_PropertyCtrl::addRealOption(int id, double value, const KV_RealRange& range) {
    add<MFC_OptionFloatCtrl>(id, value, range);
}
void MFC_PropertyCtrl::addTextOption(int id, const CString& text, KV_OptionValidator validator) {
    add<MFC_OptionStringCtrl>(id, text, std::move(validator));
}
void MFC_PropertyCtrl::addEnumOption(int id, const CString& text, const std::vector<CString>& choices) {
    auto* const old = dynamic_cast<MFC_OptionEnumCtrl*>(m_editors.find(id));
    // A field is empty again after resetOption(). Only then are the choices replaced, so the
    // further objects of one filling do not change them.
    if (old && old->isEmpty()) old->setChoices(choices); // there may be others by now
    add<MFC_OptionEnumCtrl>(id, text, choices);
}
void MFC_PropertyCtrl::addFileOption(int id, const CString& path, const KV_FileChoice& choice,
                                     KV_OptionValidator validator) {
    add<MFC_OptionFileCtrl>(id, path, choice, std::move(validator));
}
void MFC_PropertyCtrl::addCheckOption(int id, bool checked, bool isRadio,
                                      MFC_OptionCheckCtrl::Callback changed) {
    add<MFC_OptionCheckCtrl>(id, checked, isRadio, std::move(changed));
}
void MFC_PropertyCtrl::addColorOption(int id, COLORREF color) { add<MFC_OptionColorCtrl>(id, color); }
void MFC_PropertyCtrl::addButtonOption(int id, const CString& caption, unsigned eventId) {
    // A button has no value to merge, so for a second object the list just keeps the first button.
    m_editors.add(std::make_unique<MFC_OptionButtonCtrl>(id, caption, eventId));
}

bool MFC_PropertyCtrl::isEdited(int id) const {
    const MFC_OptionEditor* const editor = m_editors.find(id);
    return editor && editor->isEdited();
}

bool MFC_PropertyCtrl::isEdited() const {
    return std::ranges::any_of(m_editors, [](const auto& editor) { return editor->isEdited(); });
}

void MFC_PropertyCtrl::resetOption(int id) {
    // Without this, the values of newly selected objects would be merged with the old one and the
    // row could become mixed.
    if (MFC_OptionEditor* const editor = m_editors.find(id)) editor->forget();
}

void MFC_PropertyCtrl::enableOption(int id, bool enabled) {
    MFC_OptionEditor* const editor = m_editors.find(id);
    if (!editor || editor->isEnabled() == enabled) return;
    editor->setEnabled(enabled);
    Invalidate(); // the label is grey, too
}

bool MFC_PropertyCtrl::finish() {
    for (const auto& editor : m_editors) {
        CString reason;
        // Stops at the first field that fails; those before it have already taken over their text.
        // An empty reason shows no message, but the field still gets the focus.
        if (editor->finish(reason)) continue;
        if (!reason.IsEmpty()) AfxMessageBox(reason);
        focusEditor(*editor);
        return false;
    }
    return true;
}

void MFC_PropertyCtrl::forgetTyped() {
    // Showing the stored value again overwrites the text in the window.
    for (const auto& editor : m_editors) editor->refresh();
}

// ----------------------------------------------------------------------------------------------------- focus

void MFC_PropertyCtrl::focusOption(int id) {
    if (MFC_OptionEditor* const editor = m_editors.find(id)) editor->focus();
}

void MFC_PropertyCtrl::focusEditor(MFC_OptionEditor& editor) {
    // The order matters: only a row in view is painted, and painting creates the window that can
    // take the focus.
    EnsureVisible(findRow(editor.getId()));
    RedrawWindow(); // makes its window
    editor.focus();
}

bool MFC_PropertyCtrl::focusNext(bool backwards) {
    const auto focused =
        std::ranges::find_if(m_editors, [](const auto& editor) { return editor->hasFocus(); });
    const int step = backwards ? -1 : 1;
    // Without a focused field the search starts just outside the list: of five fields, forwards
    // begins at -1 and tries 0 first, backwards begins at 5 and tries 4. It ends when at() returns
    // null past either end.
    int index = focused == m_editors.end() ? (backwards ? m_editors.count() : -1)
                                           : static_cast<int>(focused - m_editors.begin());
    for (index += step; MFC_OptionEditor* const editor = m_editors.at(index); index += step) {
        // Fields that are disabled or have no row are skipped, as they cannot be edited or
        // scrolled to.
        if (!editor->isEnabled() || !hasRow(editor->getId())) continue;
        focusEditor(*editor);
        return true;
    }
    return false;
}

// Tab goes through the rows in their order, also through those that have to be scrolled to, and then on to
// the buttons.
BOOL MFC_PropertyCtrl::PreTranslateMessage(MSG* message) {
    if (message->message == WM_KEYDOWN && message->wParam == VK_TAB) {
        const bool backwards = GetKeyState(VK_SHIFT) < 0;
        if (focusNext(backwards)) return TRUE;
        // Past the last row Tab goes to OK; with Shift, before the first row, it goes to Cancel.
        if (CWnd* const button = GetParent()->GetDlgItem(backwards ? IDCANCEL : IDOK)) {
            button->SetFocus();
            return TRUE;
        }
    }
    return CListCtrl::PreTranslateMessage(message);
}

void MFC_PropertyCtrl::OnLButtonDown(UINT flags, CPoint point) {
    CListCtrl::OnLButtonDown(flags, point);
    const int row = HitTest(point);
    // The item data is the id. Headers and separators have no field, so a click on them moves no
    // focus.
    if (row >= 0) focusOption(static_cast<int>(GetItemData(row)));
}

// There is no selection to be moved, and the keys come here from fields that do not need them.
void MFC_PropertyCtrl::OnKeyDown(UINT key, UINT repeatCount, UINT flags) {
    // The range from VK_PRIOR to VK_DOWN covers Page Up, Page Down, End, Home and the arrows. All
    // of these but Left and Right are swallowed here.
    if (key < VK_PRIOR || key > VK_DOWN || key == VK_LEFT || key == VK_RIGHT)
        CListCtrl::OnKeyDown(key, repeatCount, flags);
}

// --------------------------------------------------------------------------------------------------- drawing

void MFC_PropertyCtrl::DrawItem(DRAWITEMSTRUCT* item) {
    const int row = static_cast<int>(item->itemID), id = static_cast<int>(item->itemData);
    CDC& dc = *item->hDC;
    CRect label, cell;
    GetSubItemRect(row, 0, label);
    GetSubItemRect(row, 1, cell);
    // A separator is a line one pixel high across both columns, with neither label nor field.
    if (id >= 0 && id < m_nextSeparator) {
        const int middle = label.CenterPoint().y;
        dc.FillSolidRect(CRect(label.left, middle, cell.right, middle + 1), GetSysColor(COLOR_GRAYTEXT));
        return;
    }
    // Declared outside the block because the font must live until it is deselected below, after
    // the label is drawn.
    CFont bold;
    if (id == HeaderId) {
        QFont font = GetFont()->font();
        font.setBold(true);
        bold = CFont(font);
        dc.SelectObject(&bold);
    }
    MFC_OptionEditor* const editor = m_editors.find(id);
    dc.SetBkMode(TRANSPARENT);
    dc.SetTextColor(GetSysColor(editor && !editor->isEnabled() ? COLOR_GRAYTEXT : COLOR_WINDOWTEXT));
    label.left += 2;
    dc.DrawText(GetItemText(row, 0), label, DT_LEFT | DT_VCENTER);
    // Deselects the bold font before it is destroyed at the end of the function.
    dc.SelectObject(static_cast<CFont*>(nullptr));
    // The first painting creates the field's window; each later one moves it to where the cell is
    // now.
    if (editor) editor->draw(*this, CRect(cell.left + 3, cell.top, cell.right - 2, cell.bottom));
}

// The others are moved as they are drawn.
void MFC_PropertyCtrl::hideUnseen() {
    CRect seen, cell;
    GetClientRect(&seen);
    // Rows out of view are not painted, so their windows would stay where they were, on top of
    // other rows. A field without a row is hidden, too.
    for (const auto& editor : m_editors)
        if (const int row = findRow(editor->getId());
            row < 0 || !GetSubItemRect(row, 1, cell) || !cell.IntersectRect(cell, seen))
            editor->show(false);
    // The rows in view are painted again, which brings their fields to the new places.
    Invalidate();
}

void MFC_PropertyCtrl::OnVScroll(UINT code, UINT position, CWnd* bar) {
    // The base class scrolls first, so that the cells are measured at their new positions.
    CListCtrl::OnVScroll(code, position, bar);
    hideUnseen();
}

void MFC_PropertyCtrl::OnSize(UINT type, int width, int height) {
    CListCtrl::OnSize(type, width, height);
    hideUnseen();
}
