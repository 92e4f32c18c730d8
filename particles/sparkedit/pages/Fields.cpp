/*
 * Carries values between controls and variables for the editor's pages and dialogs, in the
 * direction that the CDataExchange gives. Numbers of each type go through exchangeNumber(), which
 * checks the range, passes greyed fields to takeGreyed() and lets a refusal travel on as an
 * exception. Lists are handled by position, so whoever fills one fixes the meaning of the stored
 * index.
 */
#include "particles/sparkedit/pages/Fields.h"

#include "platform/windows/ComboBox.h"
#include "platform/windows/Edit.h"
#include "platform/windows/FormView.h"
#include "platform/windows/FrameWnd.h"
#include "platform/windows/Messages.h"

namespace fields {

// A greyed field means nothing at the moment, and nobody could correct it: what it would refuse is left out.
template <class Value>
static void takeGreyed(const CDataExchange* dx, int id, Value& value, Value low, Value high) {
    CDataExchange quiet(dx->m_pDlgWnd, TRUE);
    quiet.m_isQuiet = true;
    try {
        // Read aside, so that the value changes only after both checks: with limits 0 and 1000, a
        // greyed 1500 leaves it alone.
        Value typed{};
        DDX_Text(&quiet, id, typed);
        DDV_MinMax(&quiet, typed, low, high);
        value = typed;
    } catch (...) {
    }
}

// A field that refuses gets the focus. When its page was behind another, it loses it again while the page
// comes to the front.
template <class Value>
static void exchangeNumber(CDataExchange* dx, int id, Value& value, Value low, Value high) {
    // Only when reading from the page; greyed fields are still filled when it is shown.
    if (dx->m_bSaveAndValidate && !dx->m_pDlgWnd->GetDlgItem(id)->IsWindowEnabled())
        return takeGreyed(dx, id, value, low, high);
    // DDX_Text writes before DDV_MinMax checks, so the value may hold the refused number
    // afterwards. A caller that wants all or nothing passes a copy, as CNumericNodeEdit does.
    try {
        DDX_Text(dx, id, value);
        DDV_MinMax(dx, value, low, high);
    } catch (...) {
        // A quiet exchange only asks, and must not move the focus.
        if (dx->m_isQuiet) throw;
        const auto* const page = dynamic_cast<CFormView*>(dx->m_pDlgWnd);
        auto* const field = page ? dynamic_cast<CEdit*>(page->GetDlgItem(id)) : nullptr;
        if (field) {
            page->GetParentFrame()->ActivateFrame();
            field->SetFocus();
            field->SetSel(0, -1);
        }
        // Passed on, so that the fields after this one are not exchanged.
        throw;
    }
}

void exchange(CDataExchange* dx, int id, float& value, float low, float high) {
    exchangeNumber(dx, id, value, low, high);
}

void exchange(CDataExchange* dx, int id, int& value, int low, int high) {
    exchangeNumber(dx, id, value, low, high);
}

void exchange(CDataExchange* dx, int id, std::uint32_t& value, std::uint32_t low, std::uint32_t high) {
    exchangeNumber(dx, id, value, low, high);
}

void exchange(CDataExchange* dx, const int (&ids)[3], M_Vector3& vector, float low, float high) {
    for (int axis = 0; axis != 3; ++axis) exchange(dx, ids[axis], vector[axis], low, high);
}

void exchangeCheck(CDataExchange* dx, int id, int& flag) {
    bool isSet = flag != 0;
    DDX_Check(dx, id, isSet);
    // Written only when its truth changes: a flag of 2 whose box stays ticked remains 2 and does
    // not become 1.
    if (isSet != (flag != 0)) flag = isSet;
}

void exchangeBit(CDataExchange* dx, int id, std::uint32_t& flags, std::uint32_t bit) {
    bool isSet = (flags & bit) != 0;
    DDX_Check(dx, id, isSet);
    // The other bits survive: flags 5 with bit 1 unticked become 4.
    flags = isSet ? flags | bit : flags & ~bit;
}

void exchangeChoice(CDataExchange* dx, int id, int& index) {
    int chosen = index;
    DDX_CBIndex(dx, id, chosen);
    // With nothing selected the position is -1, so a stored 7 in a list of three entries is kept.
    if (chosen >= 0) index = chosen;
}

// The id must exist on the page; a control of another kind throws std::bad_cast.
static CComboBox& listOf(const CWnd& page, int id) { return dynamic_cast<CComboBox&>(*page.GetDlgItem(id)); }

void fillList(CWnd& page, int id, std::initializer_list<const char*> entries) {
    CComboBox& list = listOf(page, id);
    // Filling again must not double the entries. It also drops the selection, so lists are filled
    // before values are shown.
    list.ResetContent();
    for (const char* entry : entries) list.AddString(entry);
}

int getChoice(const CWnd& page, int id) { return listOf(page, id).GetCurSel(); }

void enable(const CWnd& page, std::initializer_list<int> ids, bool on) {
    for (const int id : ids) page.GetDlgItem(id)->EnableWindow(on);
}

} // namespace fields
