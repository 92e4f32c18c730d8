/*
 * Offers the same keyframe names in two lists and hands back the pair that the user confirms. The
 * caller may call setInitialSelection() before the dialog opens; OnInitDialog() turns those names
 * into rows, and OnOK() turns the chosen rows back into names.
 */
#include "kavro/commands/entities/KeyframeSelectDialog.h"

#include "platform/windows/ComboBox.h"
#include "platform/windows/DialogTemplate.h"
#include "platform/windows/Resource.h"

#include <algorithm>

enum : UINT { selectionDialog = 216, startList = 2011, endList = 2012 };

void MFC_KeyFrameSelectDlg::addTemplate() {
    resources<DialogTemplate>().add(selectionDialog, R"~(
        DIALOG "Keyframe selection"
        LTEXT "Start keyframe", 1000; COMBOBOX 2011, CBS_DROPDOWNLIST
        LTEXT "End keyframe", 1001; COMBOBOX 2012, CBS_DROPDOWNLIST
        DEFPUSHBUTTON "OK", 1
    )~");
}

MFC_KeyFrameSelectDlg::MFC_KeyFrameSelectDlg(std::vector<std::string> names, CWnd* parent)
    : CDialog(selectionDialog, parent), m_names(std::move(names)) {}

static CComboBox& comboBox(const CDialog& dialog, UINT id) {
    return dynamic_cast<CComboBox&>(*dialog.GetDlgItem(static_cast<int>(id)));
}

BOOL MFC_KeyFrameSelectDlg::OnInitDialog() {
    CDialog::OnInitDialog();
    for (const auto& [id, chosen] : {std::pair(startList, &m_start), std::pair(endList, &m_end)}) {
        for (const std::string& name : m_names) comboBox(*this, id).AddString(name.c_str());
        const auto found = std::ranges::find(m_names, *chosen);
        // A row number is also an index into m_names, as the lists are filled in its order and
        // don't sort. A name that isn't there selects row 0.
        comboBox(*this, id).SetCurSel(found == m_names.end() ? 0 : static_cast<int>(found - m_names.begin()));
    }
    return TRUE;
}

void MFC_KeyFrameSelectDlg::OnOK() {
    const int start = comboBox(*this, startList).GetCurSel(), end = comboBox(*this, endList).GetCurSel();
    // Leaving without the base class's OnOK() keeps the dialog open and m_start and m_end as they
    // were.
    if (start == end &&
        AfxMessageBox("Same keyframes selected; are you sure?", MB_YESNO | MB_ICONQUESTION) != IDYES)
        return;
    m_start = m_names[std::size_t(start)];
    m_end = m_names[std::size_t(end)];
    CDialog::OnOK();
}
