#pragma once

#include "kavro/framework/UndoStack.h"
#include "scenedoc/fsm/FSM.h"

#include <memory>
#include <unordered_map>

// State machines as they were before a change: of every machine that it reaches, also one in which nothing
// but a name changes. Undo puts them back and computes nothing.
class KV_FSMEditUndo : public KV_UndoOperation {
public:
    // A state, custom event, animation or timer that got another name; without a new name it was deleted.
    struct SRename {
        enum Kind { State = 0, CustomEvent = 1, Animation = 2, Timer = 3 };
        KV_LevelEntity* entity = nullptr;
        E_FSM::Name oldName, newName;
        int kind = State;
    };

    static KV_FSMEditUndo* create() { return R_new<KV_FSMEditUndo>(); }

    void saveCopy(const E_FSM* fsm); // before its first change; later calls do nothing
    bool isEmpty() const { return m_copies.empty(); }
    void restore();
    void undo() override;

private:
    std::unordered_map<KV_LevelEntity*, std::unique_ptr<E_FSM>> m_copies; // by their owners
};
