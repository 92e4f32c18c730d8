/*
 * Lets the user go to, add, rename, delete and mark the keyframes of one dynamic mesh. A handler
 * takes the name from the selected row, has ensureUndo() make the undo record before anything
 * changes, works on the mesh through m_animated and updates the list. The changes of one session
 * go into the same record. It is not pushed here: it stays in the caller's pointer, and its isWork
 * tells whether more happened than going from one keyframe to another.
 */
#include "kavro/commands/entities/KeyframeDialog.h"

#include "kavro/edits/AnimationUndo.h"
#include "kavro/framework/TextDialogs.h"
#include "platform/windows/DialogTemplate.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Resource.h"
#include "scenedoc/animation/AnimationInterface.h"
#include "scenedoc/entities/LevelEntity.h"

// The numbers have to agree with those in the text of addTemplate(), which doesn't use these
// names.
enum : UINT {
    keyframeDialog = 198,
    keyframeList = 1093,
    addButton = 1090,
    deleteButton = 1091,
    gotoButton = 1092,
    defaultButton = 1094,
    renameButton = 1095,
    lightingButton = 2037
};

BEGIN_MESSAGE_MAP(MFC_KeyFrameDlg, MFC_MeshListDlg)
ON_BN_CLICKED(addButton, &MFC_KeyFrameDlg::onAdd)
ON_BN_CLICKED(deleteButton, &MFC_KeyFrameDlg::onDelete)
ON_BN_CLICKED(renameButton, &MFC_KeyFrameDlg::onRename)
ON_BN_CLICKED(gotoButton, &MFC_KeyFrameDlg::onGoto)
ON_BN_CLICKED(defaultButton, &MFC_KeyFrameDlg::onMakeDefault)
ON_BN_CLICKED(lightingButton, &MFC_KeyFrameDlg::onMakeLighting)
ON_NOTIFY(NM_DBLCLK, keyframeList, &MFC_KeyFrameDlg::onDoubleClick)
END_MESSAGE_MAP()

void MFC_KeyFrameDlg::addTemplate() {
    resources<DialogTemplate>().add(keyframeDialog, R"~(
        DIALOG "Keyframes", 295, 159
        LISTVIEW 1093, 7, 7, 224, 145, LVS_REPORT | LVS_SINGLESEL | LVS_SHOWSELALWAYS | LVS_SORTASCENDING
        DEFPUSHBUTTON "&Close", 1, 238, 7, 52, 14
        PUSHBUTTON "&Add", 1090, 238, 24, 52, 14
        PUSHBUTTON "&Delete", 1091, 238, 41, 52, 14
        PUSHBUTTON "&Rename", 1095, 238, 58, 52, 14
        PUSHBUTTON "&Goto", 1092, 238, 104, 52, 14
        PUSHBUTTON "&Make default", 1094, 238, 121, 52, 14
        PUSHBUTTON "Make &Lighting", 2037, 238, 138, 52, 14
    )~");
}

MFC_KeyFrameDlg::MFC_KeyFrameDlg(KV_LevelEntity* entity, bool viewOnly, KV_ChangeKeyframesUndo*& undo,
                                 CWnd* parent)
    : MFC_MeshListDlg(keyframeDialog, keyframeList, entity, s_lastPlace, parent), m_viewOnly(viewOnly),
      m_undo(undo) {}

// The columns must exist before the base class runs, as its OnInitDialog() calls fillList(), which
// writes into columns 1 and 2.
BOOL MFC_KeyFrameDlg::OnInitDialog() {
    SetWindowText(m_entity->getName() + "'s keyframes");
    list().InsertColumn(0, "Name", LVCFMT_LEFT, 128);
    list().InsertColumn(1, "Default", LVCFMT_CENTER, 48);
    list().InsertColumn(2, "Lighting", LVCFMT_CENTER, 52);
    // gotoButton isn't among them, so it stays enabled for somebody who may only look.
    for (const UINT id : {addButton, deleteButton, renameButton, defaultButton, lightingButton})
        GetDlgItem(static_cast<int>(id))->EnableWindow(!m_viewOnly);
    return MFC_MeshListDlg::OnInitDialog();
}

void MFC_KeyFrameDlg::fillList() {
    for (const std::string& name : m_animated.getKeyframes()->getNames()) {
        // The list sorts itself, so the new row may land anywhere; the marks go to the row that
        // InsertItem() returns.
        const int row = list().InsertItem(list().GetItemCount(), name.c_str());
        if (name == m_animated.getDefaultKeyframe()) list().SetItemText(row, 1, "YES");
        if (name == m_animated.getLightingKeyframe()) list().SetItemText(row, 2, "YES");
    }
}

void MFC_KeyFrameDlg::ensureUndo(bool isWork) {
    // m_undo refers to the caller's pointer, so a record that is already there is kept and takes
    // the further changes too.
    if (!m_undo) {
        m_undo = createChangeKeyframesUndo(m_entity);
        m_undo->isWork = false;
    }
    // Once true it stays true: onAdd() sets it, and the gotoKeyframe() that follows can't clear
    // it.
    m_undo->isWork |= isWork;
}

std::string MFC_KeyFrameDlg::getSelected() const {
    const int row = getSelectedRow();
    return row < 0 ? std::string() : std::string(list().GetItemText(row, 0));
}

std::string MFC_KeyFrameDlg::askForName(const char* title, const std::string& proposal) {
    struct : MFC_TextInputValidator {
        const KV_Keyframes* keyframes;
        // Renaming proposes the present name, which find() finds, so OK is accepted only after the
        // text was changed.
        bool validate(const std::string& text, std::string& error) override {
            error = text.empty()            ? "Keyframe name cannot be empty!"
                    : keyframes->find(text) ? "A keyframe by that name already exists!"
                                            : "";
            return error.empty();
        }
    } validator;
    validator.keyframes = m_animated.getKeyframes();
    MFC_TextInputDlg dialog(title, "Enter Name", proposal.c_str(), &validator, this);
    return dialog.DoModal() == IDOK ? std::string(dialog.getText()) : "";
}

void MFC_KeyFrameDlg::gotoKeyframe(const std::string& name) {
    ensureUndo(false); // it moves the mesh, but somebody may only look at them
    m_animated.gotoKeyframe(name);
    redrawViews();
}

void MFC_KeyFrameDlg::onGoto() {
    const std::string name = getSelected();
    if (name.empty()) return;
    gotoKeyframe(name);
    // The click moved the focus to the button; selectRow() gives it back to the list.
    selectRow(getSelectedRow());
}

void MFC_KeyFrameDlg::onAdd() {
    const std::string name =
        askForName("New Keyframe", m_animated.getKeyframes()->getNextUniqueName("Keyframe_"));
    if (name.empty()) return;
    ensureUndo();
    m_animated.addKeyframe(name);
    gotoKeyframe(name);
    refill(name.c_str());
}

void MFC_KeyFrameDlg::onRename() {
    const std::string from = getSelected();
    const std::string to = from.empty() ? from : askForName("Rename Keyframe", from);
    if (to.empty()) return;
    ensureUndo();
    m_animated.accessKeyframes()->reindex(to, from);
    // Animations and the three marks below refer to a keyframe by its name, so they have to follow
    // the new one. Start and end are tested separately because an animation may begin and end at
    // the same keyframe.
    for (const auto& [name, animation] : *m_animated.getAnimations()) {
        if (animation->getStartFrame() == from) animation->setStartFrame(to);
        if (animation->getEndFrame() == from) animation->setEndFrame(to);
    }
    if (m_animated.getCurrentKeyframe() == from) m_animated.setCurrentKeyframe(to);
    if (m_animated.getDefaultKeyframe() == from) m_animated.setDefaultKeyframe(to);
    if (m_animated.getLightingKeyframe() == from) m_animated.setLightingKeyframe(to);
    refill(to.c_str());
}

// The first reason that applies is the one shown: a default keyframe that an animation uses is
// reported as in use.
CString MFC_KeyFrameDlg::whyNotDelete(const std::string& name) const {
    if (m_animated.getKeyframes()->getCount() == 1) return "Cannot delete only keyframe!";
    if (m_animated.getAnimations()->keyframeInUse(name))
        return "Keyframe '" + CString(name.c_str()) + "' is in use, cannot delete!";
    if (name == m_animated.getDefaultKeyframe()) return "Cannot delete default keyframe!";
    if (name == m_animated.getLightingKeyframe()) return "Cannot delete lighting keyframe!";
    return "";
}

void MFC_KeyFrameDlg::onDelete() {
    const std::string name = getSelected();
    if (name.empty()) return;
    if (const CString reason = whyNotDelete(name); !reason.IsEmpty()) {
        AfxMessageBox(reason);
        return;
    }
    ensureUndo();
    m_animated.accessKeyframes()->erase(name);
    // The list still shows the erased row here, so this is its number. After the refill the next
    // keyframe has that number: with four rows, deleting row 1 selects the former row 2, while
    // deleting row 3 finds only three rows left and selects row 0. whyNotDelete() keeps the last
    // keyframe, so there is a row to select.
    const int row = getSelectedRow();
    refill("");
    selectRow(row < list().GetItemCount() ? row : 0);
    // The mesh may have stood at the erased keyframe, so it goes to the selected one.
    gotoKeyframe(getSelected());
}

void MFC_KeyFrameDlg::onMakeDefault() {
    const std::string name = getSelected();
    if (name.empty()) return;
    ensureUndo();
    m_animated.setDefaultKeyframe(name);
    refill(name.c_str());
}

void MFC_KeyFrameDlg::onMakeLighting() {
    const std::string name = getSelected();
    if (name.empty()) return;
    ensureUndo();
    m_animated.setLightingKeyframe(name);
    refill(name.c_str());
}
