#include "kavro/geometrytools/FSMEntityPointerChangeUndo.h"

#include "scenedoc/document/Document.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/fsm/FSM.h"
#include "scenedoc/fsm/FSMChangeManager.h"

void moveFSM(KV_LevelEntity* from, KV_LevelEntity* to) {
    to->assignFSMTo(from->releaseFSM());
    to->accessFSM()->reParentTo(to);
    to->getDocument()->accessLevel()->visitTree([&](KV_LevelEntity* entity) {
        if (!entity->hasFSM()) return;
        entity->accessFSM()->forEachMessage([&](E_FSM::Message& message) {
            if (message.isCommentMessage()) return;
            if (message.m_pTarget == from) message.m_pTarget = to;
            for (auto& argument : message.m_argumentEntities)
                if (argument == from) argument = to;
        });
    });
    KV_FSMChangeManager::instance()->setNameHasChanged(); // the texts follow
    KV_FSMChangeManager::instance()->updateMessages();
}

void KV_FSMEntityPointerChangeUndo::undo() {
    moveFSM(m_newOwner, m_oldOwner);
    destroy();
}
