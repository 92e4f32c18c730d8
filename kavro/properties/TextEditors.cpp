/*
 * Lets the user type or pick the value of a row: text, whole numbers, real numbers with a spin
 * button, and file or folder names with a browse button. Leaving a field runs finish, which
 * compares the text with print, has take check and store it, and then asks the validator, putting
 * the old value back if that says no. A text that take refuses stays in the field and is tried
 * again by the next finish. A browse dialog fills the field and goes the same way, while a spin
 * step stores its result directly.
 */
#include "kavro/properties/TextEditors.h"

#include "platform/mfc/MessageBox.h"
#include "platform/services/DiskPath.h"
#include "platform/windows/FileDialog.h"
#include "platform/windows/FolderDialog.h"
#include "platform/windows/MessageMap.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>

static constexpr int ButtonWidth = 18; // behind a field

// ---------------------------------------------------------------------------------------------------- fields

BEGIN_MESSAGE_MAP(MFC_OptionEditCtrl, CEdit)
ON_CONTROL_REFLECT(EN_KILLFOCUS, &MFC_OptionEditCtrl::OnFieldLeft)
END_MESSAGE_MAP()

bool MFC_OptionEditCtrl::create(CWnd& list, const CRect& cell) {
    if (!CEdit::Create(WS_CHILD | WS_TABSTOP | ES_AUTOHSCROLL, cell, &list, static_cast<UINT>(getId())))
        return false;
    SetMargins(2, 2);
    return true;
}

void MFC_OptionEditCtrl::takeFocus() {
    SetFocus();
    SetSel(0, -1);
}

bool MFC_OptionEditCtrl::finish(CString& reason) {
    if (!GetSafeHwnd() || !GetModify()) return true;
    CString text;
    GetWindowText(text);
    // Typing back what was shown is no edit, so 1/3, printed with twelve decimals, keeps the
    // digits behind them.
    if (text == print()) return true;
    keepOld();
    if (!take(text, reason)) return false;
    // SetWindowText also clears the modified flag, which ends such a second call at its first
    // check.
    showValue(); // first, since leaving the field for a message of the validator comes here again
    if (m_validator && !m_validator(getId())) {
        restoreOld();
        showValue();
        return false;
    }
    return true;
}

// What is no value stays there to be corrected, and is refused when the sheet is applied.
void MFC_OptionEditCtrl::OnFieldLeft() {
    const CWnd* const next = GetFocus();
    if (next && next->GetDlgCtrlID() == IDCANCEL) return; // who gives it up need hear of no mistake
    CString reason;
    finish(reason);
}

// --------------------------------------------------------------------------------------------------- numbers

CString MFC_OptionLongCtrl::print() const {
    CString text = KV_mixedText;
    if (!isMixed()) text.Format("%d", shown());
    return text;
}

bool MFC_OptionLongCtrl::take(const CString& typed, CString& reason) {
    const CString text = CString(typed).Trim();
    char* end = nullptr;
    const long number = std::strtol(text, &end, 10);
    // Tested first, since strtol reads an empty text as 0 with nothing left over, which the next
    // check could let pass.
    if (text.IsEmpty()) {
        reason = "Insert a value!";
    } else if (*end || number < m_min || number > m_max) {
        reason.Format("Value not valid!\nValue should be in range %d to %d", m_min, m_max);
    } else {
        edit(static_cast<int>(number));
        return true;
    }
    return false;
}

// 0.1 in single precision is about 0.1000000015 as a double, so a typed 0.1 would fall below such
// a minimum. Rounded to float the two are equal, and includeMin decides.
bool KV_RealRange::contains(double value) const {
    const auto number = static_cast<float>(value), low = static_cast<float>(min),
               high = static_cast<float>(max);
    return (number > low || (includeMin && number == low)) &&
           (number < high || (includeMax && number == high));
}

CString MFC_OptionFloatCtrl::print() const {
    CString text = KV_mixedText;
    if (isMixed()) return text;
    // 3 is printed as 3.000000000000, cut to "3." and ends as "3.0"; 2.5 ends as "2.50". The point
    // stops the trimming, so the zeros of 100 stay.
    text.Format("%.12f", shown());
    text.TrimRight('0');
    return text + "0";
}

bool MFC_OptionFloatCtrl::take(const CString& typed, CString& reason) {
    CString text = CString(typed).Trim();
    text.Replace(',', '.'); // which many number pads type
    const CString digits = text.Left(1) == "-" ? text.Mid(1) : text;
    // strtod would also read 1e5 or inf and stop quietly at a letter, so the characters are
    // checked by hand: a minus in front, then digits with at most one point, where Find and
    // ReverseFind agree.
    const bool isNumber = digits.SpanIncluding("0123456789.") == digits &&
                          digits.Find('.') == digits.ReverseFind('.') && digits != "." && !digits.IsEmpty();
    const double number = std::strtod(text, nullptr);
    if (isNumber && m_range.contains(number)) {
        edit(number);
        return true;
    }
    reason = text.IsEmpty() ? "Insert a value!" : "Invalid value!";
    return false;
}

bool MFC_OptionFloatCtrl::create(CWnd& list, const CRect& cell) {
    if (!MFC_OptionEditCtrl::create(list, cell)) return false;
    m_spin.step = [this](int direction) { step(direction); };
    m_spin.Create(WS_CHILD, cell, &list, IDC_STATIC);
    m_spin.SetBuddy(this);
    return true;
}

void MFC_OptionFloatCtrl::place(const CRect& cell) {
    MoveWindow(cell.left, cell.top, cell.Width() - ButtonWidth, cell.Height());
    m_spin.MoveWindow(cell.right - ButtonWidth, cell.top, ButtonWidth, cell.Height());
}

void MFC_OptionFloatCtrl::show(bool visible) {
    MFC_OptionEditor::show(visible);
    if (m_spin.GetSafeHwnd()) m_spin.ShowWindow(visible ? SW_SHOW : SW_HIDE);
}

void MFC_OptionFloatCtrl::enableWindows(bool enabled) {
    EnableWindow(enabled);
    m_spin.EnableWindow(enabled);
}

// A tenth of the value's size, so that small and large numbers move alike.
void MFC_OptionFloatCtrl::step(int direction) {
    CString reason;
    double value = 0;
    if (!finish(reason) || !get(value)) return;
    // The power of ten at or below the value: 25 gives 10, and a step of 1 makes 26; 0.25 gives
    // 0.1 and makes 0.26. The 1e-9 keeps a logarithm just short of a whole number from giving the
    // size below. From 0 a step up leads to 0.1, but one down from there to 0.09, not to 0.
    const double size = value == 0 ? 1 : std::pow(10, std::floor(std::log10(std::abs(value)) + 1e-9));
    value = std::round(value / size * 10 + direction) * size / 10;
    // Nothing is clamped: where 1 is the maximum, a step up from it to 1.1 is dropped.
    if (!m_range.contains(value)) return;
    edit(value);
    showValue();
}

BEGIN_MESSAGE_MAP(MFC_OptionSpinCtrl, CSpinButtonCtrl)
ON_NOTIFY_REFLECT(UDN_DELTAPOS, &MFC_OptionSpinCtrl::OnStep)
END_MESSAGE_MAP()

void MFC_OptionSpinCtrl::OnStep(NMHDR* header, LRESULT* result) {
    *result = 1;
    // The nonzero result refuses the change of the control's own position, so just the number in
    // the field moves.
    step(reinterpret_cast<NMUPDOWN*>(header)->iDelta);
}

// ----------------------------------------------------------------------------------------------------- files

BEGIN_MESSAGE_MAP(MFC_BrowseButton, CButton)
ON_CONTROL_REFLECT(BN_CLICKED, &MFC_BrowseButton::OnClicked)
END_MESSAGE_MAP()

CString MFC_OptionFileCtrl::print() const {
    return platform::shownName(MFC_OptionStringCtrl::print().GetString()).c_str();
}

// Whoever compares names expects them as they are stored.
bool MFC_OptionFileCtrl::take(const CString& text, CString& reason) {
    CString name = text;
    name.Replace('/', '\\');
    return MFC_OptionStringCtrl::take(name, reason);
}

bool MFC_OptionFileCtrl::create(CWnd& list, const CRect& cell) {
    if (!MFC_OptionEditCtrl::create(list, cell)) return false;
    m_button.clicked = [this] { browse(); };
    return m_button.Create("...", WS_CHILD, cell, &list, IDC_STATIC);
}

void MFC_OptionFileCtrl::place(const CRect& cell) {
    MoveWindow(cell.left, cell.top, cell.Width() - ButtonWidth, cell.Height());
    m_button.MoveWindow(cell.right - ButtonWidth, cell.top, ButtonWidth, cell.Height());
}

void MFC_OptionFileCtrl::show(bool visible) {
    MFC_OptionEditor::show(visible);
    if (m_button.GetSafeHwnd()) m_button.ShowWindow(visible ? SW_SHOW : SW_HIDE);
}

void MFC_OptionFileCtrl::enableWindows(bool enabled) {
    EnableWindow(enabled);
    m_button.EnableWindow(enabled);
}

void MFC_OptionFileCtrl::browse() {
    // Kept in a local, so that the question after the dialogs does not depend on this object,
    // whose window can go while their message loops run.
    const HWND self = GetSafeHwnd();
    const CString old = isMixed() ? CString() : shown();
    CString chosen;
    if (m_choice.isFile) {
        CFileDialog dialog(TRUE, nullptr, nullptr,
                           OFN_EXPLORER | OFN_ENABLESIZING | OFN_FILEMUSTEXIST | OFN_HIDEREADONLY |
                               (m_choice.multiple ? OFN_ALLOWMULTISELECT : 0),
                           m_choice.filter, GetTopLevelParent());
        const CString folder = platform::folderOf(old);
        dialog.m_ofn.lpstrInitialDir = folder.IsEmpty() ? m_choice.defaultFolder : folder;
        if (dialog.DoModal() != IDOK) return;
        chosen = dialog.GetPathName();
        // GetPathName does not name them all when several files are chosen, so the text is built
        // anew: a and b become "a;b", with full paths.
        if (m_choice.multiple) {
            chosen.Empty();
            for (const CString& path : dialog.GetPathNames()) chosen += (chosen.IsEmpty() ? "" : ";") + path;
        }
    } else {
        CFolderDialog dialog("Select Directory", old, GetTopLevelParent());
        if (dialog.DoModal() != IDOK) return;
        chosen = dialog.GetPathName();
    }
    if (!IsWindow(self)) return; // the sheet may have closed meanwhile
    SetWindowText(chosen);
    // SetWindowText has just cleared this flag, and without it finish would return at once and
    // drop the choice.
    SetModify();
    CString reason;
    finish(reason);
}
