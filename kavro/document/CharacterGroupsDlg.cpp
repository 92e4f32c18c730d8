/*
 * Lets the user add, rename and delete groups in a modal dialog, and takes the changes over into
 * the property sheet and the undo stack. The buttons change the document at once through the
 * functions in CharacterGroups, append to the command's records and fill the list anew. When the
 * dialog has closed, however that came about, execute() first brings the sheet up to date, reading
 * the records, and then pushes them. No records means that nothing changed, and the command
 * reports KV_DONE.
 */
#include "kavro/document/CharacterGroupsDlg.h"

#include "kavro/framework/KavroDoc.h"
#include "kavro/properties/NodeOptions.h"
#include "kavro/properties/PropertyCtrl.h"
#include "platform/windows/DialogTemplate.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Resource.h"
#include "scenedoc/entities/NameValidator.h"

// The values have to match the numbers in the template below: the list is 2031, and Rename, Add
// and Delete follow as 2032, 2033 and 2034.
enum : UINT { groupsDialog = 224, groupList = 2031, renameButton, addButton, deleteButton };

bool MFC_GroupValidator::validate(const std::string& text, std::string& error) {
    // The first objection that applies is the one shown, and an empty text means that the name is
    // accepted.
    error = text.empty()  ? "Group name cannot be empty"
            : text == "0" ? "0 (zero) is an illegal name for a group!"
            : m_document.getAICharacterGroups().count(text.c_str())  ? "Group already exists"
            : !KV_NameValidator::instance()->isValidEntityName(text) ? "Not a valid group name"
                                                                     : "";
    return error.empty();
}

BEGIN_MESSAGE_MAP(MFC_AICharacterGroupsDlg, CDialog)
ON_BN_CLICKED(addButton, &MFC_AICharacterGroupsDlg::OnAdd)
ON_BN_CLICKED(renameButton, &MFC_AICharacterGroupsDlg::OnRename)
ON_BN_CLICKED(deleteButton, &MFC_AICharacterGroupsDlg::OnDelete)
END_MESSAGE_MAP()

void MFC_AICharacterGroupsDlg::addTemplate() {
    // Close has the id 1, which is IDOK, so it ends in OnOK(), where the place and the selected
    // group are kept.
    resources<DialogTemplate>().add(groupsDialog, R"~(
        DIALOG "AI Character Groups", 260, 150
        LISTVIEW 2031, 7, 7, 185, 136, LVS_REPORT | LVS_SINGLESEL
        PUSHBUTTON "&Add", 2033, 199, 7, 54, 15
        PUSHBUTTON "&Rename", 2032, 199, 26, 54, 15
        PUSHBUTTON "&Delete", 2034, 199, 45, 54, 15
        DEFPUSHBUTTON "&Close", 1, 199, 128, 54, 15
    )~");
}

MFC_AICharacterGroupsDlg::MFC_AICharacterGroupsDlg(KV_Document& document, KV_UndoRecords& records,
                                                   CWnd* parent)
    : CDialog(groupsDialog, parent), m_document(document), m_records(records) {}

// Both at -1 means that there is no place yet. It lasts from one dialog to the next while the
// program runs.
static CPoint lastPlace(-1, -1);

BOOL MFC_AICharacterGroupsDlg::OnInitDialog() {
    CDialog::OnInitDialog();
    m_list.SubclassDlgItem(groupList, this);
    m_list.InsertColumn(0, "Group", LVCFMT_LEFT, 200);
    m_list.InsertColumn(1, "Member Count", LVCFMT_LEFT, 100);
    fill("");
    if (lastPlace.x != -1 && lastPlace.y != -1)
        SetWindowPos(nullptr, lastPlace.x, lastPlace.y, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
    m_list.SetFocus();
    // FALSE tells Windows that the focus is set already. TRUE would move it to the first control.
    return FALSE;
}

void MFC_AICharacterGroupsDlg::OnOK() {
    CRect place;
    GetWindowRect(place);
    lastPlace = place.TopLeft();
    // Read before the base class ends the dialog, while the list is still there to ask.
    m_selected = selected();
    CDialog::OnOK();
}

void MFC_AICharacterGroupsDlg::fill(const CString& selected) {
    m_list.DeleteAllItems();
    for (const auto& [group, members] : m_document.getAICharacterGroups()) {
        const int row = m_list.InsertItem(m_list.GetItemCount(), group.c_str());
        m_list.SetItemText(row, 1, std::to_string(members).c_str());
        // The comparison ignores case, so the row is found even if the name was typed in other
        // letters than the map holds. An empty name selects no row.
        if (selected.IsEmpty() || selected.CompareNoCase(group.c_str()) != 0) continue;
        m_list.SetItemState(row, LVIS_SELECTED, LVIS_SELECTED);
        m_list.EnsureVisible(row);
    }
}

CString MFC_AICharacterGroupsDlg::selected() const {
    const int row = m_list.GetNextItem(-1, LVNI_SELECTED);
    return row < 0 ? CString() : m_list.GetItemText(row, 0);
}

CString MFC_AICharacterGroupsDlg::selectedOwn(const char* refusal) const {
    const CString group = selected();
    // Nothing selected is no mistake and gives an empty result in silence. The refusal is shown
    // for PLAYER_GROUP, in upper or lower case, and for a group without a name.
    if (m_list.GetSelectedCount() == 0) return {};
    if (!group.IsEmpty() && group.CompareNoCase("PLAYER_GROUP") != 0) return group;
    AfxMessageBox(refusal);
    return {};
}

bool MFC_AICharacterGroupsDlg::askName(const char* title, CString& name) {
    MFC_GroupValidator validator(m_document);
    MFC_TextInputDlg dialog(title, "Enter Name", "", &validator, this);
    // On a cancel the caller's name stays untouched. The validator lives on the stack, which is
    // long enough because DoModal returns after the dialog has closed.
    if (dialog.DoModal() != IDOK) return false;
    name = dialog.getText();
    return true;
}

void MFC_AICharacterGroupsDlg::OnAdd() {
    CString name;
    if (!askName("New AI Character Group", name)) return;
    addCharacterGroup(m_document, name.GetString(), m_records);
    fill(name);
}

void MFC_AICharacterGroupsDlg::OnRename() {
    const CString old = selectedOwn("Cannot rename group");
    CString name;
    // The validator refuses names that exist, the old one included, so a group is not renamed to
    // itself here.
    if (old.IsEmpty() || !askName("Rename AI Character Group", name)) return;
    renameCharacterGroup(m_document, old.GetString(), name.GetString(), m_records);
    fill(name);
}

void MFC_AICharacterGroupsDlg::OnDelete() {
    const CString group = selectedOwn("Cannot delete group");
    if (group.IsEmpty()) return;
    deleteCharacterGroup(m_document, group.GetString(), m_records);
    fill("");
}

// --- the command

// The sheet may show other enemies than are selected by now, and a choice that is not applied yet: what it
// shows follows the changes.
static void showGroups(const KV_Document& document, const KV_UndoRecords& changes, MFC_PropertyCtrl& sheet) {
    constexpr int row = node_options::Group;
    std::vector<CString> groups;
    for (const auto& [group, members] : document.getAICharacterGroups()) groups.emplace_back(group.c_str());

    CString shown;
    // Both answers are taken before resetOption() below, since they describe the row as the user
    // left it.
    const bool isOne = sheet.getTextOption(row, shown), isEdited = sheet.isEdited(row);
    // The records are followed in their order: with A renamed to B and then B to C, a sheet that
    // shows A ends at C. A deleted group leaves an empty text, and additions are passed over for
    // having no old name.
    for (const KV_UndoOperation* record : changes)
        if (const auto* const change = dynamic_cast<const KV_ChangeCharacterGroupsUndo*>(record);
            change && !change->oldName.empty() && change->oldName == shown.GetString())
            shown = change->newName.c_str();
    sheet.resetOption(row);
    sheet.addEnumOption(row, shown, groups);
    if (!isOne) sheet.addEnumOption(row, "PLAYER_GROUP", groups); // the enemies still differ
    if (isEdited) sheet.editOption(row, shown);
}

KV_CommandResult KV_ManageAICharacterGroupsCommand::execute(KV_CommandParams* params) {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!document) return KV_NOT_EXECUTED;
    // Without parameters, or from another kind of view, there is no sheet: the dialog gets no
    // parent and the update is skipped.
    auto* const sheet = dynamic_cast<MFC_PropertyCtrl*>(params ? params->view : nullptr);
    KV_UndoRecords records;
    MFC_AICharacterGroupsDlg(*document->getDocument(), records, sheet ? sheet->GetTopLevelParent() : nullptr)
        .DoModal();
    if (sheet && sheet->hasRow(node_options::Group)) showGroups(*document->getDocument(), records, *sheet);
    if (!records.empty()) {
        // The scope is opened just when there is something to push, and it encloses all records of
        // this dialog.
        const KV_UndoScope step(document->getUndoStack(), this);
        for (KV_UndoOperation* record : records) document->getUndoStack()->push(record);
    }
    // Pushing does not empty the vector, so it still tells whether there were changes.
    return records.empty() ? KV_DONE : KV_DOCUMENT_CHANGED;
}
