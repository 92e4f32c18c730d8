#pragma once

#include "kavro/framework/UndoStack.h"
#include "scenedoc/fsm/FSM.h"

#include <vector>

// State machines as they were before a change, and the names that the change has given to what other machines
// refer to.
class KV_FSMEditUndo : public KV_UndoOperation {
public:
    // The machine inside its entity, and what it was.
    struct SFSMCopy {
        E_FSM* copy = nullptr;
        E_FSM* source = nullptr;
    };
    struct SRename {
        enum Kind { State = 0, CustomEvent = 1, Animation = 2, Timer = 3 };
        KV_LevelEntity* entity = nullptr;
        E_FSM::Name oldName, newName;
        int kind = State;
    };

    KV_FSMEditUndo() = default;
    ~KV_FSMEditUndo() override;
    static KV_FSMEditUndo* create() { return R_new<KV_FSMEditUndo>(); }

    void saveCopy(E_FSM* fsm); // before it changes
    void restore();
    void undo() override;

    std::vector<SFSMCopy> m_FSMCopies;
    std::vector<SRename> m_Renames;
};

E_FSM* cloneFSM(const E_FSM* fsm);
