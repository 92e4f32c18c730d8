/*
 * Runs the dialog that lists an entity's animations and adds, deletes, renames and changes them.
 * The handlers share one path: take the name in the selected row, ask the user, call ensureUndo(),
 * change the entity, and refill the list with the row to select. Each animation has a message
 * handler in the entity's state machine, which is created, renamed and deleted along with it. For
 * work that goes on elsewhere, closeFor() ends the dialog and keeps the chosen animation and the
 * next step for the caller.
 */
#include "kavro/commands/entities/AnimationDialog.h"

#include "kavro/commands/entities/KeyframeSelectDialog.h"
#include "kavro/edits/AnimationUndo.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/TextDialogs.h"
#include "kavro/fsmeditor/FSMReferences.h"
#include "platform/windows/DataExchange.h"
#include "platform/windows/DialogTemplate.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Resource.h"
#include "scenedoc/animation/AnimationInterface.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/fsm/FSMFunctors.h"

#include <cmath>

// The numbers must match those in the template below. From addButton on they count up by one, so
// deleteButton is 2008; a name put in between would shift all that follow.
enum : UINT {
    animationDialog = 215,
    animationList = 2009,
    addButton = 2002,
    keyframesButton,
    lengthButton,
    positionButton,
    rotationButton,
    messagesButton,
    deleteButton,
    renameButton = 2010
};

BEGIN_MESSAGE_MAP(MFC_AnimationDlg, MFC_MeshListDlg)
ON_BN_CLICKED(addButton, &MFC_AnimationDlg::onAdd)
ON_BN_CLICKED(deleteButton, &MFC_AnimationDlg::onDelete)
ON_BN_CLICKED(renameButton, &MFC_AnimationDlg::onRename)
ON_BN_CLICKED(keyframesButton, &MFC_AnimationDlg::onKeyframes)
ON_BN_CLICKED(lengthButton, &MFC_AnimationDlg::onLength)
ON_BN_CLICKED(positionButton, &MFC_AnimationDlg::onPositionGraph)
ON_BN_CLICKED(rotationButton, &MFC_AnimationDlg::onRotationGraph)
ON_BN_CLICKED(messagesButton, &MFC_AnimationDlg::onMessages)
ON_NOTIFY(NM_DBLCLK, animationList, &MFC_AnimationDlg::onDoubleClick)
END_MESSAGE_MAP()

void MFC_AnimationDlg::addTemplate() {
    // Button 1 is IDOK. The list sorts its rows by name, so a row's number says nothing about when
    // it was inserted.
    resources<DialogTemplate>().add(animationDialog, R"~(
        DIALOG "", 370, 191
        LISTVIEW 2009, 7, 7, 298, 177, LVS_REPORT | LVS_SINGLESEL | LVS_SHOWSELALWAYS | LVS_SORTASCENDING
        DEFPUSHBUTTON "&Close", 1, 312, 7, 52, 14
        PUSHBUTTON "&Add", 2002, 312, 24, 52, 14
        PUSHBUTTON "&Delete", 2008, 312, 41, 52, 14
        PUSHBUTTON "&Rename", 2010, 312, 59, 52, 14
        PUSHBUTTON "&Keyframes", 2003, 312, 100, 52, 14
        PUSHBUTTON "&Length", 2004, 312, 117, 52, 14
        PUSHBUTTON "&Position graph", 2005, 312, 134, 52, 14
        PUSHBUTTON "R&otation graph", 2006, 312, 152, 52, 14
        PUSHBUTTON "&Messages", 2007, 312, 170, 52, 14
    )~");
}

// "Walk" gives "Animation(Walk)". Adding, renaming and deleting all use this, or they would miss
// each other's handlers.
static E_FSM::Name handlerOf(const E_FSM::Name& animation) { return "Animation(" + animation + ")"; }

// `undo` refers to the caller's own pointer, so what ensureUndo() creates is still there for the
// caller after the dialog is gone.
MFC_AnimationDlg::MFC_AnimationDlg(KV_LevelEntity* entity, KV_ChangeAnimationsUndo*& undo, CWnd* parent)
    : MFC_MeshListDlg(animationDialog, animationList, entity, s_lastPlace, parent), m_undo(undo) {}

BOOL MFC_AnimationDlg::OnInitDialog() {
    SetWindowText(m_entity->getName() + "'s animations");
    list().InsertColumn(0, "Name", LVCFMT_LEFT, 128);
    list().InsertColumn(1, "Length", LVCFMT_LEFT, 48);
    list().InsertColumn(2, "Start", LVCFMT_LEFT, 128);
    list().InsertColumn(3, "End", LVCFMT_LEFT, 128);
    // The keyframes are brought up to date and every animation gets its handler before the base
    // class goes on. The columns too must exist before fillList() writes into them.
    m_animated.accessAnimations()->updateKeyframes();
    for (const auto& [name, animation] : *m_animated.getAnimations()) createHandler(name);
    return MFC_MeshListDlg::OnInitDialog();
}

void MFC_AnimationDlg::fillList() {
    for (const auto& [name, animation] : *m_animated.getAnimations()) {
        // The list sorts, so the new row may land anywhere. The texts must go to the row that
        // InsertItem() returns, not to the last one.
        const int row = list().InsertItem(list().GetItemCount(), name.c_str());
        CString length;
        length.Format("%.3lf", animation->getLength());
        list().SetItemText(row, 1, length);
        list().SetItemText(row, 2, animation->getStartFrame().c_str());
        list().SetItemText(row, 3, animation->getEndFrame().c_str());
    }
}

// Called when the user has agreed and before the first change. A cancelled question thus creates
// no undo, and all changes made in the dialog share one.
void MFC_AnimationDlg::ensureUndo() {
    if (!m_undo) m_undo = createChangeAnimationsUndo(m_entity);
}

// An empty name means that no row is selected. No animation can be renamed to that, as the
// validator refuses it.
E_FSM::Name MFC_AnimationDlg::getSelected() const {
    const int row = getSelectedRow();
    return row < 0 ? "" : list().GetItemText(row, 0).GetString();
}

// Looks the animation up again by name; null when there is none by that name.
KV_MeshAnimation* MFC_AnimationDlg::getChosen() const {
    return m_animated.accessAnimations()->find(m_chosen);
}

// The state machine must exist before a handler can be added to it. Using [] without assigning is
// enough to make an entry for each event.
void MFC_AnimationDlg::createHandler(const E_FSM::Name& animation) const {
    m_entity->createFSM();
    E_FSM::MessageHandler* const handler = m_entity->accessFSM()->createMessageHandler(handlerOf(animation));
    for (const char* event : {"Leave1st", "Enter1st", "Enter2nd"}) handler->sendOnState[event];
}

// --- the set of animations

void MFC_AnimationDlg::onAdd() {
    if (!m_animated.getKeyframes()->getCount()) {
        AfxMessageBox("No keyframes defined; need at least 1 to create an animation!");
        return;
    }
    MFC_KeyFrameSelectDlg keyframes(m_animated.getKeyframes()->getNames(), this);
    if (keyframes.DoModal() != IDOK) return;
    ensureUndo();
    KV_MeshAnimations& animations = *m_animated.accessAnimations();
    std::unique_ptr<KV_MeshAnimation> animation = animations.allocate();
    animation->setStartFrame(keyframes.getStart());
    animation->setEndFrame(keyframes.getEnd());
    animation->setLength(5);
    // Comes after the keyframes and the length are set, since the curves have to lead from the new
    // start to the new end.
    animation->updateAllGraphs();
    const E_FSM::Name name = animations.getNextUniqueName("Animation_");
    animations.insert(name, std::move(animation));
    createHandler(name);
    refill(name.c_str());
}

void MFC_AnimationDlg::onDelete() {
    const E_FSM::Name name = getSelected();
    constexpr UINT question = MB_YESNO | MB_ICONQUESTION;
    if (name.empty() || AfxMessageBox("Delete animation: Are you sure?", question) != IDYES) return;
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    // The messages that refer to the animation are collected first, over the whole level, because
    // their number decides whether a second question is asked. Up to there nothing has changed, so
    // either No leaves all as it was.
    KV_ReferringMessages messages(FSMPred_RefersAnimation(m_entity, name));
    messages.collectLevel(document.accessLevel());
    if (!messages.isEmpty() &&
        AfxMessageBox("This animation is being referenced by other objects: Are you absolutely sure?",
                      question) != IDYES)
        return;
    ensureUndo();
    // The copies must be taken before the deletions below, or undo would keep the machines without
    // their messages.
    messages.saveFSMCopies(m_undo->accessMachines());
    m_entity->accessFSM()->deleteMessageHandler(handlerOf(name));
    messages.deleteMessages();
    // Playback must end before the animation it may be showing is erased.
    KV_stopPlayback(m_entity);
    m_animated.accessAnimations()->erase(name);
    document.notifyDocObservers(nullptr); // the windows of its curves close
    refill("");
}

namespace {

class MFC_AnimationNameValidator : public MFC_TextInputValidator {
public:
    // Keeps a reference, so the animations must outlive the validator.
    explicit MFC_AnimationNameValidator(const KV_MeshAnimations& animations) : m_animations(animations) {}
    bool validate(const std::string& text, std::string& error) override {
        if (text.empty())
            error = "Animation name cannot be empty!";
        else if (m_animations.find(text.c_str()))
            error = "An animation by that name already exists!";
        else if (!E_FSM::canBeNamed(text.c_str()))
            error = "No message could name such an animation!";
        // A good name leaves `error` alone, so it must come in empty. The animation's own old name
        // counts as taken too.
        return error.empty();
    }

private:
    const KV_MeshAnimations& m_animations;
};

// As it will be kept: with fewer digits than the text may have.
float lengthIn(const char* text) { return static_cast<float>(typedNumber(text)); }

class MFC_AnimationLengthValidator : public MFC_TextInputValidator {
public:
    bool validate(const std::string& text, std::string& error) override {
        const float length = lengthIn(text.c_str());
        // Set even when the length is good; the result alone decides. Too small a number, such as
        // 1e-50, becomes 0 as a float and is refused as not above zero, while one too large
        // becomes infinite and gets the other text.
        error = length > 0 ? "An animation must end!" : "AnimationLength cannot be <= 0!";
        return length > 0 && std::isfinite(length);
    }
};

} // namespace

void MFC_AnimationDlg::onRename() {
    const E_FSM::Name from = getSelected();
    if (from.empty()) return;
    MFC_AnimationNameValidator validator(*m_animated.getAnimations());
    MFC_TextInputDlg dialog("Rename Animation", "Enter Name", from.c_str(), &validator, this);
    if (dialog.DoModal() != IDOK) return;
    const E_FSM::Name to = dialog.getText().GetString();
    ensureUndo();
    // The new name comes first. The animation, its handler and all messages in the level that name
    // it must change together, or messages would ask for an animation that is gone. The machines
    // changed on the way are handed to the undo.
    m_animated.accessAnimations()->reindex(to, from);
    m_entity->accessFSM()->renameMessageHandler(handlerOf(from), handlerOf(to));
    renameReferences(MFC_KavroDoc::getActive()->accessLevel(),
                     {{m_entity, from, to, KV_FSMEditUndo::SRename::Animation}}, &m_undo->accessMachines());
    refill(to.c_str());
}

// --- one animation

void MFC_AnimationDlg::onKeyframes() {
    const E_FSM::Name name = getSelected();
    // With no row selected the name is empty, nothing is found, and the handler ends here.
    KV_MeshAnimation* const animation = m_animated.accessAnimations()->find(name);
    if (!animation) return;
    MFC_KeyFrameSelectDlg keyframes(m_animated.getKeyframes()->getNames(), this);
    keyframes.setInitialSelection(animation->getStartFrame(), animation->getEndFrame());
    if (keyframes.DoModal() != IDOK) return;
    ensureUndo();
    animation->setStartFrame(keyframes.getStart());
    animation->setEndFrame(keyframes.getEnd());
    animation->updateAllGraphs(); // or it would stop short, or go too far
    refill(name.c_str());
}

void MFC_AnimationDlg::onLength() {
    const E_FSM::Name name = getSelected();
    KV_MeshAnimation* const animation = m_animated.accessAnimations()->find(name);
    if (!animation) return;
    CString length;
    length.Format("%.2f", animation->getLength());
    MFC_AnimationLengthValidator validator;
    MFC_TextInputDlg dialog("Set Animation Length", "Enter Length (s)", length, &validator, this);
    if (dialog.DoModal() != IDOK) return;
    ensureUndo();
    animation->setLength(lengthIn(dialog.getText()));
    refill(name.c_str());
}

void MFC_AnimationDlg::closeFor(Next next) {
    // Read while the list still exists, since getChosen() is of use after the dialog has closed.
    // With no row selected the dialog stays open.
    m_chosen = getSelected();
    if (m_chosen.empty()) return;
    m_next = next;
    EndDialog(IDOK);
}
