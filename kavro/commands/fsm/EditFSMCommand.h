#pragma once

#include "kavro/framework/Command.h"
#include "kavro/fsmeditor/FSMEditUndo.h"

#include <vector>

class MFC_KavroDoc;

// Opens the state machine editor on the machine of one entity.
class KV_EditFSMCommand : public KV_Command {
public:
    KV_EditFSMCommand() : KV_Command("Edit FSM") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;

protected:
    virtual E_FSM* getTargetFSM() const = 0; // null when there is none
};

class KV_EditSelectedEntityFSMCommand : public KV_EditFSMCommand {
protected:
    E_FSM* getTargetFSM() const override;
};
class KV_EditActiveEntityFSMCommand : public KV_EditFSMCommand {
protected:
    E_FSM* getTargetFSM() const override;
};
class KV_EditPlayerFSMCommand : public KV_EditFSMCommand {
protected:
    E_FSM* getTargetFSM() const override;
};

// Puts an edited copy in place of a machine, and makes the rest of the level follow the names that have
// changed: one step for undo.
void applyFSMEdit(MFC_KavroDoc& document, E_FSM& target, const E_FSM& edited,
                  const std::vector<KV_FSMEditUndo::SRename>& renames, KV_Command* command);
