/*
 * Takes over dialog controls as spinners, buttons and colour swatches, each a heap object that
 * subclasses the control with the given id and belongs to the caller until the matching release
 * function deletes it. Arrow clicks and typed text both end in ISpinnerControl::SetValue, which
 * clamps, rewrites the field and then tells the parent window. A click on a swatch goes through a
 * colour dialog to SetColor, which tells the parent in the same way. These messages are sent, not
 * posted, so the dialog's handler has run before the setter returns.
 */
#include "platform/max/Controls.h"

#include "platform/mfc/MessageBox.h"
#include "platform/windows/ColorDialog.h"
#include "platform/windows/Convert.h"
#include "platform/windows/DC.h"
#include "platform/windows/DataExchange.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/ToolTip.h"

#include <QApplication>
#include <QWidget>
#include <algorithm>
#include <cmath>

namespace max {

// -------------------------------------------------------------------------------------------------- spinners

BEGIN_MESSAGE_MAP(ISpinnerControl, CSpinButtonCtrl)
ON_NOTIFY_REFLECT(UDN_DELTAPOS, &ISpinnerControl::counted)
END_MESSAGE_MAP()

BEGIN_MESSAGE_MAP(ISpinnerControl::Field, CEdit)
ON_CONTROL_REFLECT(EN_KILLFOCUS, &Field::left)
END_MESSAGE_MAP()

void ISpinnerControl::SetValue(float value, bool notify) {
    // std::clamp would pass a NaN through, so it becomes the minimum here.
    if (std::isnan(value)) value = m_min;
    const float before = m_value;
    // With the limits reversed, the upper one is raised to m_min, since std::clamp needs them in
    // order.
    m_value = std::clamp(value, m_min, std::max(m_min, m_max));
    show();
    // The comparison is made after clamping, so counting up at the maximum sends nothing.
    if (notify && m_value != before)
        if (CWnd* parent = GetParent())
            parent->SendMessage(CC_SPINNER_CHANGE, WPARAM(GetDlgCtrlID()), reinterpret_cast<LPARAM>(this));
}

void ISpinnerControl::Enable(bool enable) {
    EnableWindow(enable);
    m_field.EnableWindow(enable);
}

// The value moves first, the layer's own whole number stays.
void ISpinnerControl::counted(NMHDR* header, LRESULT* result) {
    // Pending text is taken over first, or show() would overwrite it and the step would start from
    // the old value.
    take();
    SetValue(m_value + float(reinterpret_cast<NMUPDOWN*>(header)->iDelta) * m_step, true);
    *result = TRUE;
}

// Does nothing unless the user has edited the field since the last show(). Text that gives no
// finite number puts the present value back. A whole spinner cuts towards zero, so 2.9 becomes 2
// and -2.9 becomes -2.
void ISpinnerControl::take() {
    if (!m_field.GetModify()) return;
    CString text;
    m_field.GetWindowText(text);
    const auto typed = static_cast<float>(typedNumber(text));
    SetValue(!std::isfinite(typed) ? m_value : m_isWhole ? std::trunc(typed) : typed, true);
}

void ISpinnerControl::show() {
    // As many decimals as the step needs, at least one: 0.1 gives 1, 0.05 gives 2. The 0.01 keeps
    // a rounding error in the logarithm from adding a digit. The step has to be above zero.
    const int decimals = m_isWhole ? 0 : std::max(1, int(std::ceil(-std::log10(m_step) - 0.01f)));
    CString text;
    text.Format("%.*f", decimals, double(m_value));
    m_field.SetWindowText(text);
    m_field.SetModify(FALSE);
}

ISpinnerControl* setUpSpinner(CWnd* dialog, int spinner, int edit, float min, float max, float value,
                              float step, bool isWhole) {
    // Step, kind and limits must be set and both windows attached before SetValue, which clamps to
    // the limits and writes into the field. It does not notify, so the dialog hears nothing during
    // setup.
    auto* const control = new ISpinnerControl;
    control->m_step = step;
    control->m_isWhole = isWhole;
    control->SetLimits(min, max);
    control->SubclassDlgItem(UINT(spinner), dialog);
    control->m_field.SubclassDlgItem(UINT(edit), dialog);
    control->SetValue(value, false);
    return control;
}

// The number is held as a float, which is exact for whole numbers up to 16777216.
ISpinnerControl* SetupIntSpinner(CWnd* dialog, int spinner, int edit, int min, int max, int value) {
    return setUpSpinner(dialog, spinner, edit, float(min), float(max), float(value), 1, true);
}
ISpinnerControl* SetupFloatSpinner(CWnd* dialog, int spinner, int edit, float min, float max, float value,
                                   float step) {
    return setUpSpinner(dialog, spinner, edit, min, max, value, step, false);
}
void ReleaseISpinner(ISpinnerControl* spinner) { delete spinner; }

// --------------------------------------------------------------------------------------------------- buttons

BEGIN_MESSAGE_MAP(ICustButton, CButton)
ON_WM_LBUTTONUP()
END_MESSAGE_MAP()

void ICustButton::SetTooltip(const char* text) { SetToolTip(*this, text); }

// Let go over another control, the button hands over what it stands for.
void ICustButton::OnLButtonUp(UINT flags, CPoint point) {
    // The handle is kept because the base class reports the click from within OnLButtonUp, and the
    // dialog may destroy this button in answer. For the same reason the point is converted to
    // screen coordinates beforehand.
    const HWND self = GetSafeHwnd();
    CPoint screen = point;
    ClientToScreen(&screen);
    CButton::OnLButtonUp(flags, point);
    if (!IsWindow(self) || !m_manager) return;
    CWnd* const target = fromWidget(QApplication::widgetAt(toQt(screen)));
    if (!target || target == this) return;
    // Null means that this button has nothing to give; the manager must also accept the target
    // before anything is dropped.
    ReferenceTarget* const thing = m_manager->GetInstance(self);
    if (thing && m_manager->OkToDrop(thing, target->GetSafeHwnd()))
        m_manager->Drop(thing, target->GetSafeHwnd());
}

template <class Control> static Control* take(CWnd* dialog, int id) {
    auto* const control = new Control;
    control->SubclassDlgItem(UINT(id), dialog);
    return control;
}

ICustButton* GetICustButton(CWnd* dialog, int id) { return take<ICustButton>(dialog, id); }
void ReleaseICustButton(ICustButton* button) { delete button; }

// The click notification goes to the parent and is reflected back, so the swatch handles its own
// clicks.
BEGIN_MESSAGE_MAP(IColorSwatch, CButton)
ON_CONTROL_REFLECT(BN_CLICKED, &IColorSwatch::choose)
END_MESSAGE_MAP()

void IColorSwatch::SetColor(COLORREF color, bool notify) {
    // Unlike the spinner, this notifies even when the colour is the same as before.
    m_color = color;
    Invalidate();
    if (notify)
        if (CWnd* parent = GetParent())
            parent->SendMessage(CC_COLOR_CHANGE, WPARAM(GetDlgCtrlID()), reinterpret_cast<LPARAM>(this));
}

void IColorSwatch::SetColor(const Color& color, bool notify) {
    // Rounds to the nearest step: 0.5 gives 127.5 + 0.5, thus 128. Values outside 0 to 1 are
    // clamped first.
    const auto byte = [](float channel) { return int(std::clamp(channel, 0.0f, 1.0f) * 255 + 0.5f); };
    SetColor(RGB(byte(color.r), byte(color.g), byte(color.b)), notify);
}

void IColorSwatch::DrawItem(DRAWITEMSTRUCT* item) {
    const RECT& all = item->rcItem;
    item->hDC->FillSolidRect(all, RGB(128, 128, 128)); // an edge, as the colour may be the page's own
    item->hDC->FillSolidRect({all.left + 1, all.top + 1, all.right - 1, all.bottom - 1}, m_color);
}

void IColorSwatch::choose() {
    // The modal dialog runs its own message loop, in which the swatch may be destroyed, so its
    // window is checked before the colour is stored.
    const HWND self = GetSafeHwnd();
    CColorDialog dialog(m_color, GetParent());
    if (dialog.DoModal() == IDOK && IsWindow(self)) SetColor(dialog.GetColor(), true);
}

IColorSwatch* GetIColorSwatch(CWnd* dialog, int id) { return take<IColorSwatch>(dialog, id); }
void ReleaseIColorSwatch(IColorSwatch* swatch) { delete swatch; }

} // namespace max
