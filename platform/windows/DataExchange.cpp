/*
 * Carries values between a dialog's controls and its members, in the direction that
 * m_bSaveAndValidate gives. UpdateData and saveQuietly each start a run of DoDataExchange, whose
 * DDX functions fetch their controls through PrepareCtrl. That remembers the control, so that Fail
 * can lead the user back to it. Fail throws Refused, which ends the run at once and comes out as
 * FALSE; members filled before it keep their new values.
 */
#include "platform/windows/DataExchange.h"

#include "platform/mfc/MessageBox.h"
#include "platform/windows/Button.h"
#include "platform/windows/ComboBox.h"
#include "platform/windows/Convert.h"
#include "platform/windows/Edit.h"

#include <QRadioButton>
#include <charconv>
#include <cmath>
#include <concepts>
#include <optional>
#include <stdexcept>
#include <utility>

// What Fail throws, past the program's own handlers.
struct Refused {};

BOOL CWnd::UpdateData(BOOL save) {
    if (!widget()) return FALSE;
    // What controls tell meanwhile would find half of the values old.
    struct Quiet {
        // Keeps the flag's earlier value, so that a nested UpdateData does not clear it for the
        // outer one. The destructor restores it after an exception, too.
        explicit Quiet(bool& flag) : flag(flag), outer(std::exchange(flag, true)) {}
        ~Quiet() { flag = outer; }
        bool& flag;
        bool outer;
    } quiet(m_exchangesData);
    try {
        CDataExchange exchange(this, save);
        DoDataExchange(&exchange);
        return TRUE;
    } catch (const Refused&) {
        return FALSE;
    }
}

bool CDataExchange::saveQuietly(CWnd& dialog) {
    try {
        CDataExchange exchange(&dialog, TRUE);
        // Set before the run, since Fail then leaves out both the message and the move of the
        // focus.
        exchange.m_isQuiet = true;
        dialog.DoDataExchange(&exchange);
        return true;
    } catch (const Refused&) {
        return false;
    }
}

CWnd& CDataExchange::PrepareCtrl(int id) {
    m_last = m_pDlgWnd->GetDlgItem(id);
    // A mistake in the program and not in the input: this passes the handlers of Refused and
    // reaches the caller of UpdateData.
    if (!m_last) throw std::logic_error("The dialog has no control " + std::to_string(id) + ".");
    return *m_last;
}

void CDataExchange::Fail() {
    if (m_last && !m_isQuiet) {
        m_last->SetFocus();
        // Selects the whole text, so that typing replaces it.
        if (auto* edit = dynamic_cast<CEdit*>(m_last)) edit->SetSel(0, -1);
    }
    throw Refused();
}

void CDataExchange::Fail(const CString& prompt) {
    // The message comes first, so that the focus is set after its box has closed.
    if (!m_isQuiet) AfxMessageBox(prompt, MB_ICONEXCLAMATION);
    Fail();
}

void DDX_Control(CDataExchange* dx, int id, CWnd& control) {
    // Already attached by an earlier run, as DoDataExchange runs many times.
    if (control.GetSafeHwnd()) return;
    dx->PrepareCtrl(id);
    control.SubclassDlgItem(static_cast<UINT>(id), dx->m_pDlgWnd);
}

void DDX_Text(CDataExchange* dx, int id, CString& text) {
    CWnd& control = dx->PrepareCtrl(id);
    if (dx->m_bSaveAndValidate)
        control.GetWindowText(text);
    else
        control.SetWindowText(text);
}

// As short as it can be said, so that a value that nobody touched comes back the same.
template <class Number> static CString textOf(Number number) {
    // Fixed notation writes every place out: the largest double has 309 digits, and tiny ones need
    // more than 320 characters.
    char text[400];
    std::to_chars_result end{};
    if constexpr (std::floating_point<Number>)
        end = std::to_chars(text, std::end(text), number, std::chars_format::fixed);
    else
        end = std::to_chars(text, std::end(text), number);
    // to_chars writes no closing zero, so the length is passed along.
    return {text, static_cast<int>(end.ptr - text)};
}

// The whole text has to be one. Where people write a comma, number pads type it, too.
template <class Number> static std::optional<Number> readNumber(CString text) {
    text.Trim();
    // "1,5" is read as 1.5. With both signs, "1,000.5" becomes "1.000.5" and is refused.
    if constexpr (std::floating_point<Number>) text.Replace(',', '.');
    // from_chars takes no plus sign, so "+5" is read from the 5 on; a lone "+" stays and is
    // refused.
    const char* const start = text.GetString() + (text.GetLength() > 1 && text[0] == '+');
    const char* const end = text.GetString() + text.GetLength();
    Number number{};
    const auto [last, error] = std::from_chars(start, end, number);
    // An empty text or an overflow sets the error, "12 cm" stops before the end, and "inf" or
    // "nan" fail isfinite. A minus is an error for unsigned numbers.
    const bool isNumber = error == std::errc() && last == end && std::isfinite(static_cast<double>(number));
    return isNumber ? std::optional(number) : std::nullopt;
}

CString numberText(float number) { return textOf(number); }

// NaN is free to mean failure, because readNumber refuses it as input.
double typedNumber(const CString& text) { return readNumber<double>(text).value_or(std::nan("")); }

template <class Number> static void exchangeNumber(CDataExchange* dx, int id, Number& number) {
    CString text;
    if (!dx->m_bSaveAndValidate) {
        text = textOf(number);
        DDX_Text(dx, id, text);
        return;
    }
    DDX_Text(dx, id, text);
    const std::optional<Number> read = readNumber<Number>(text);
    // Fail does not return, so the member keeps its old number when the text is refused.
    if (!read)
        dx->Fail(std::floating_point<Number>    ? "Please enter a number."
                 : std::signed_integral<Number> ? "Please enter a whole number."
                                                : "Please enter a whole number that is not negative.");
    number = *read;
}

void DDX_Text(CDataExchange* dx, int id, int& number) { exchangeNumber(dx, id, number); }
void DDX_Text(CDataExchange* dx, int id, UINT& number) { exchangeNumber(dx, id, number); }
void DDX_Text(CDataExchange* dx, int id, float& number) { exchangeNumber(dx, id, number); }
void DDX_Text(CDataExchange* dx, int id, double& number) { exchangeNumber(dx, id, number); }

void DDX_Check(CDataExchange* dx, int id, int& state) {
    CWnd& box = dx->PrepareCtrl(id);
    if (dx->m_bSaveAndValidate)
        state = static_cast<int>(box.SendMessage(BM_GETCHECK));
    else
        box.SendMessage(BM_SETCHECK, static_cast<WPARAM>(state));
}

void DDX_Check(CDataExchange* dx, int id, bool& checked) {
    int state = checked;
    DDX_Check(dx, id, state);
    // A third state counts as unchecked. Towards the controls this gives the member back its own
    // value.
    checked = state == BST_CHECKED;
}

void DDX_Radio(CDataExchange* dx, int firstId, int& index) {
    CWnd& first = dx->PrepareCtrl(firstId);
    const auto buttons =
        first.widget()->parentWidget()->findChildren<QRadioButton*>(Qt::FindDirectChildrenOnly);
    // The index counts from the first button, through the radio buttons that follow it under the
    // same parent. With the first at place 2 and the one at place 3 checked, it is 1.
    const auto start = buttons.indexOf(static_cast<QRadioButton*>(first.widget()));
    if (dx->m_bSaveAndValidate) index = -1;
    for (auto i = start; i >= 0 && i < buttons.size(); ++i) {
        CWnd* const button = CWnd::fromWidget(buttons[i]);
        // A skipped button still uses up its number.
        if (!button) continue;
        if (!dx->m_bSaveAndValidate)
            button->SendMessage(BM_SETCHECK, i - start == index);
        else if (button->SendMessage(BM_GETCHECK))
            index = static_cast<int>(i - start);
    }
}

void DDX_CBIndex(CDataExchange* dx, int id, int& index) {
    // A control that is no CComboBox throws std::bad_cast, which UpdateData does not catch.
    auto& box = dynamic_cast<CComboBox&>(dx->PrepareCtrl(id));
    if (dx->m_bSaveAndValidate)
        index = box.GetCurSel();
    else
        box.SetCurSel(index);
}

template <class Number> void DDV_MinMax(CDataExchange* dx, const Number& value,
                                        std::type_identity_t<Number> min, std::type_identity_t<Number> max) {
    // Checked only on the way to the member, where DDX_Text has already stored the number; a
    // refused one stays there.
    if (!dx->m_bSaveAndValidate || (value >= min && value <= max)) return;
    dx->Fail("Please enter a number between " + numberText(min) + " and " + numberText(max) + ".");
}
// The template's body is in this file, so another number type needs its own line here.
template void DDV_MinMax(CDataExchange*, const int&, int, int);
template void DDV_MinMax(CDataExchange*, const UINT&, UINT, UINT);
template void DDV_MinMax(CDataExchange*, const float&, float, float);
template void DDV_MinMax(CDataExchange*, const double&, double, double);
