/*
 * Runs the state machine editor on one machine and carries the result back into the level as one
 * undo step. Subclasses only decide whose machine is meant; execute gets an edited machine and a
 * list of renames from the editor, and applyFSMEdit saves the old machine, adjusts the references
 * to it, then overwrites it.
 */
#include "kavro/commands/fsm/EditFSMCommand.h"

#include "kavro/framework/KavroDoc.h"
#include "kavro/fsmeditor/FSMMsgEditorController.h"
#include "kavro/fsmeditor/FSMReferences.h"
#include "scenedoc/entities/KavroLevel.h"

#include <memory>

using Rename = KV_FSMEditUndo::SRename;

// The document is tested first because getTargetFSM uses the active one without a check.
bool KV_EditFSMCommand::canExecute() { return MFC_KavroDoc::getActive() && getTargetFSM(); }

KV_CommandResult KV_EditFSMCommand::execute(KV_CommandParams*) {
    E_FSM* const target = MFC_KavroDoc::getActive() ? getTargetFSM() : nullptr;
    std::vector<Rename> renames;
    const std::unique_ptr<E_FSM> edited(KV_FSMMsgEditorController::instance().editFSM(target, renames));
    if (!edited) return KV_NOT_EXECUTED;
    applyFSMEdit(*MFC_KavroDoc::getActive(), *target, *edited, renames, this);
    return KV_DOCUMENT_CHANGED;
}

void applyFSMEdit(MFC_KavroDoc& document, E_FSM& target, const E_FSM& edited,
                  const std::vector<Rename>& renames, KV_Command* command) {
    KV_FSMEditUndo* const undo = KV_FSMEditUndo::create();
    undo->command = command;
    undo->saveCopy(&target);

    // The level still uses the names from before the edit, so what is gone goes before another takes its
    // name.
    E_FSM::Names states, customEvents, timers;
    // An empty new name means removed. With A removed and B renamed to A, references to A go
    // first; in the other order those just renamed from B would go too.
    std::vector<Rename> renamed;
    for (const Rename& rename : renames)
        if (!rename.newName.empty())
            renamed.push_back(rename);
        else
            (rename.kind == Rename::State         ? states
             : rename.kind == Rename::CustomEvent ? customEvents
                                                  : timers)
                .insert(rename.oldName);
    // Removals start from the owner of the machine, renames from the whole level.
    KV_LevelEntity* const owner = target.getParent();
    removeStateReferences(owner, states, undo, &document);
    removeCustomEventReferences(owner, customEvents, undo, &document);
    removeTimerReferences(owner, timers, undo, &document);
    renameReferences(document.accessLevel(), renamed, undo);

    // Assigned in place, so pointers to the machine stay valid.
    target = edited;
    document.getUndoStack()->push(undo);
}

// --- whose machine

static E_FSM* machineOf(KV_LevelEntity* entity) { return entity ? entity->accessFSM() : nullptr; }

E_FSM* KV_EditSelectedEntityFSMCommand::getTargetFSM() const {
    return machineOf(MFC_KavroDoc::getActive()->accessSelection()->getOnly());
}

E_FSM* KV_EditActiveEntityFSMCommand::getTargetFSM() const {
    // An active entity that has no machine also falls back to the selection.
    E_FSM* const active = machineOf(MFC_KavroDoc::getActive()->getActiveEntity());
    return active ? active : machineOf(MFC_KavroDoc::getActive()->accessSelection()->getOnly());
}

E_FSM* KV_EditPlayerFSMCommand::getTargetFSM() const {
    KV_LevelEntity* const player = MFC_KavroDoc::getActive()->getDocument()->accessPlayer();
    return player ? player->accessFSM() : nullptr;
}
