/*
 * Hands a state machine to another entity and redirects the level's messages to it; undo makes the
 * same move with the owners swapped.
 */
#include "kavro/geometrytools/FSMEntityPointerChangeUndo.h"

#include "kavro/fsmeditor/FSMReferences.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/fsm/FSMChangeManager.h"

void moveFSM(KV_LevelEntity* from, KV_LevelEntity* to) {
    to->assignFSMTo(from->releaseFSM());
    to->accessFSM()->reParentTo(to);
    KV_ReferringMessages messages(FSMPred_EntityReferencedViaTargetOrArgument(from));
    messages.collectLevel(to->getDocument()->accessLevel());
    messages.passOn(from, [=](const E_FSM::Message&) { return to; });
    KV_FSMChangeManager::instance()->updateMessages();
}

void KV_FSMEntityPointerChangeUndo::undo() {
    moveFSM(m_newOwner, m_oldOwner);
    // Comes last, as the operation gives itself up here and its members must not be used
    // afterwards.
    destroy();
}
