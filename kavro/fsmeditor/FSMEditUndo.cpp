#include "kavro/fsmeditor/FSMEditUndo.h"

#include "kavro/framework/KavroDoc.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/fsm/FSMFunctors.h"

#include <utility>

E_FSM* cloneFSM(const E_FSM* fsm) { return R_new<E_FSM>(*fsm); }

KV_FSMEditUndo::~KV_FSMEditUndo() {
    for (const SFSMCopy& saved : m_FSMCopies) R_delete(saved.copy);
}

void KV_FSMEditUndo::saveCopy(E_FSM* fsm) { m_FSMCopies.push_back({cloneFSM(fsm), fsm}); }

void KV_FSMEditUndo::restore() {
    // Of several copies of one machine the earliest comes last.
    for (; !m_FSMCopies.empty(); m_FSMCopies.pop_back()) {
        *m_FSMCopies.back().source = *m_FSMCopies.back().copy;
        R_delete(m_FSMCopies.back().copy);
    }
    KV_KavroLevel* const level = MFC_KavroDoc::getActive()->accessLevel();
    const auto run = [&](auto&& walk) { level->forEachEntity(&walk); };
    for (const SRename& rename : std::exchange(m_Renames, {})) switch (rename.kind) {
        case SRename::State:
            run(ForEach_FSMRenameStates(rename.entity, rename.newName, rename.oldName));
            break;
        case SRename::CustomEvent:
            run(ForEach_FSMRenameCustomSends(rename.entity, rename.newName, rename.oldName));
            break;
        case SRename::Animation:
            run(ForEach_FSMRenameAnimations(rename.entity, rename.newName, rename.oldName));
            break;
        case SRename::Timer:
            run(ForEach_FSMRenameTimer(rename.entity, rename.newName, rename.oldName));
            break;
        }
}

void KV_FSMEditUndo::undo() {
    restore();
    destroy();
}
