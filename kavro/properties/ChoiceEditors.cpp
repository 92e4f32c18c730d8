/*
 * Implements the option editors that are worked by clicking or choosing: check and radio buttons,
 * a colour field, a command button and a drop-down list. Notifications are reflected from the
 * parent back to the control, where OnClicked() or OnChosen() passes the new value to edit() and
 * then calls showValue(), so the screen follows the stored value. The command button holds no
 * value and runs a command instead.
 */
#include "kavro/properties/ChoiceEditors.h"

#include "kavro/framework/ModeMgr.h"
#include "platform/mfc/MessageBox.h"
#include "platform/windows/ColorDialog.h"
#include "platform/windows/DC.h"
#include "platform/windows/MessageMap.h"

#include <QAbstractButton>

BEGIN_MESSAGE_MAP(MFC_OptionClickCtrl, CButton)
ON_CONTROL_REFLECT(BN_CLICKED, &MFC_OptionClickCtrl::OnClicked)
END_MESSAGE_MAP()

bool MFC_OptionClickCtrl::createButton(CWnd& list, const CRect& cell, const char* text, DWORD kind) {
    return Create(text, WS_CHILD | WS_TABSTOP | kind, cell, &list, static_cast<UINT>(getId()));
}

// ----------------------------------------------------------------------------------------------------- check

bool MFC_OptionCheckCtrl::create(CWnd& list, const CRect& cell) {
    if (!createButton(list, cell, "", m_isRadio ? BS_AUTORADIOBUTTON : BS_AUTOCHECKBOX)) return false;
    button()->setAutoExclusive(false); // all radio buttons of the list would be one group
    return true;
}

void MFC_OptionCheckCtrl::showValue() {
    SetCheck(isMixed() ? BST_INDETERMINATE : shown() ? BST_CHECKED : BST_UNCHECKED);
}

void MFC_OptionCheckCtrl::OnClicked() {
    bool old = false;
    get(old); // mixed becomes on
    // A radio button can only be turned on here. Clicking one that is already on leaves old and
    // shown() both true, so m_changed is not called.
    edit(m_isRadio || !old);
    showValue();
    if (m_changed && shown() != old) m_changed(getId());
}

// ---------------------------------------------------------------------------------------------------- colour

bool MFC_OptionColorCtrl::create(CWnd& list, const CRect& cell) {
    return createButton(list, cell, "", BS_OWNERDRAW);
}

void MFC_OptionColorCtrl::DrawItem(DRAWITEMSTRUCT* item) {
    // A disabled field loses its colour but keeps its numbers; a mixed one has neither.
    const COLORREF color = isMixed() || !isEnabled() ? GetSysColor(COLOR_3DFACE) : shown();
    const int red = GetRValue(color), green = GetGValue(color), blue = GetBValue(color);
    CString text = KV_mixedText;
    if (!isMixed()) {
        const COLORREF value = shown();
        text.Format("%d, %d, %d", GetRValue(value), GetGValue(value), GetBValue(value));
    }
    const RECT& edge = item->rcItem;
    item->hDC->FillSolidRect(edge, GetSysColor(COLOR_GRAYTEXT));
    item->hDC->FillSolidRect({edge.left + 1, edge.top + 1, edge.right - 1, edge.bottom - 1}, color);
    item->hDC->SetBkMode(TRANSPARENT);
    // Weighs green most and blue least, out of at most 2550, and changes the text colour at half.
    // For 220, 200, 60 the sum is 1920 and the text black; for 200, 60, 40 it is 1000 and the text
    // white.
    item->hDC->SetTextColor(red * 3 + green * 6 + blue > 1275 ? RGB(0, 0, 0) : RGB(255, 255, 255));
    item->hDC->DrawText(text, item->rcItem, DT_CENTER | DT_VCENTER);
    if (item->itemState & ODS_FOCUS) item->hDC->DrawFocusRect(item->rcItem);
}

void MFC_OptionColorCtrl::OnClicked() {
    // The control may be destroyed while the dialog runs its own message loop. The handle is kept
    // in a local so that the check after it touches no member.
    const HWND self = GetSafeHwnd();
    CColorDialog dialog(isMixed() ? RGB(255, 255, 255) : shown(), GetTopLevelParent());
    if (dialog.DoModal() != IDOK || !IsWindow(self)) return;
    edit(dialog.GetColor());
    showValue();
}

// ---------------------------------------------------------------------------------------------------- button

bool MFC_OptionButtonCtrl::create(CWnd& list, const CRect& cell) {
    return createButton(list, cell, m_caption, BS_PUSHBUTTON);
}

void MFC_OptionButtonCtrl::OnClicked() {
    KV_CommandParams params(0, 0, 0, GetParent());
    KV_ModeMgr::instance().executeCommand(m_eventId, &params);
}

// --------------------------------------------------------------------------------------------------- choices

BEGIN_MESSAGE_MAP(MFC_OptionListCtrl, CComboBox)
ON_CONTROL_REFLECT(CBN_SELCHANGE, &MFC_OptionListCtrl::OnChosen)
END_MESSAGE_MAP()

bool MFC_OptionEnumCtrl::create(CWnd& list, const CRect& cell) {
    if (!Create(WS_CHILD | WS_TABSTOP | CBS_DROPDOWNLIST, cell, &list, static_cast<UINT>(getId())))
        return false;
    widget()->setFixedHeight(cell.Height());
    SetMinVisibleItems(20);
    return true;
}

void MFC_OptionEnumCtrl::showValue() {
    ResetContent();
    for (const CString& choice : m_choices) AddString(choice);
    const CString value = isMixed() ? KV_mixedText : shown();
    int selected = FindStringExact(-1, value);
    // A value outside the choices, or the mixed text, gets a row of its own at the top: with
    // choices A and B and the value C, the list reads C, A, B.
    if (selected == CB_ERR) selected = InsertString(0, value);
    SetCurSel(selected);
}

void MFC_OptionEnumCtrl::OnChosen() {
    CString value;
    GetWindowText(value);
    // Picking the mixed text again is no choice and must not be stored as a value.
    if (isMixed() && value == KV_mixedText) return;
    edit(value);
    // Rebuilding drops the extra row when the value now shown is one of the choices.
    showValue();
}
