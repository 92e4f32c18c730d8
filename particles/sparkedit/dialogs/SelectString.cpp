/*
 * Offers texts in a drop-down list: the constructor adds the template once, OnInitDialog fills the
 * list and OnOK turns the chosen row back into its text.
 */
#include "particles/sparkedit/dialogs/SelectString.h"

#include "platform/windows/ComboBox.h"
#include "platform/windows/DialogTemplate.h"
#include "platform/windows/Resource.h"

// The template in the constructor repeats listId as the literal 1086; both must change together.
static constexpr UINT dialogId = 150, listId = 1086;

CDlgSelectString::CDlgSelectString(const char* title, const std::vector<CString>& strings, CWnd* parent)
    : CDialog(dialogId, parent), m_title(title), m_strings(strings) {
    // As wide as its titles need.
    if (!resources<DialogTemplate>().find(dialogId))
        resources<DialogTemplate>().add(dialogId, R"~(
            DIALOG "", 190, 46
            COMBOBOX 1086, 7, 7, 176, 14, CBS_DROPDOWNLIST
            DEFPUSHBUTTON "&Ok", 1, 133, 27, 50, 14
        )~");
}

BOOL CDlgSelectString::OnInitDialog() {
    SetWindowText(m_title);
    auto& list = dynamic_cast<CComboBox&>(*GetDlgItem(listId));
    // The template does not ask for sorting, so row i of the list is m_strings[i], which OnOK
    // relies on.
    for (const CString& string : m_strings) list.AddString(string);
    list.SetCurSel(m_strings.empty() ? -1 : 0);
    return CDialog::OnInitDialog();
}

void CDlgSelectString::OnOK() {
    selectedIndex = dynamic_cast<CComboBox&>(*GetDlgItem(listId)).GetCurSel();
    // An empty list gives -1, and selected then stays empty.
    if (selectedIndex >= 0) selected = m_strings[static_cast<std::size_t>(selectedIndex)];
    CDialog::OnOK();
}
