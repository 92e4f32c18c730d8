/*
 * Keeps one copy of a machine for each owner and puts its contents back on undo. An owner without
 * a machine by then takes over the copy itself, hence release().
 */
#include "kavro/fsmeditor/FSMEditUndo.h"

#include "scenedoc/entities/LevelEntity.h"

void KV_FSMEditUndo::saveCopy(const E_FSM* fsm) {
    std::unique_ptr<E_FSM>& copy = m_copies[fsm->getParent()];
    if (!copy) copy = std::make_unique<E_FSM>(*fsm);
}

void KV_FSMEditUndo::restore() {
    for (auto& [owner, copy] : m_copies)
        if (owner->hasFSM())
            *owner->accessFSM() = *copy; // others may point to the machine
        else
            owner->assignFSMTo(copy.release());
    m_copies.clear();
}

void KV_FSMEditUndo::undo() {
    restore();
    destroy();
}
