/*
 * Registers the state machine editor's dialog, then adds the commands that work on state machines
 * to the contributions it is given.
 */
#include "kavro/commands/fsm/FSMTools.h"

#include "kavro/commands/fsm/EditFSMCommand.h"
#include "kavro/commands/fsm/ReplaceDBNameCommand.h"
#include "kavro/framework/Contributions.h"
#include "kavro/fsmeditor/FSMEditorDlg.h"

void KV_addFSMTools(KV_Contributions& to) {
    KV_addFSMEditorDialog();
    to.addCommand<KV_EditSelectedEntityFSMCommand>();
    to.addCommand<KV_EditActiveEntityFSMCommand>();
    to.addCommand<KV_EditPlayerFSMCommand>();
    to.addCommand<KV_ReplaceDBNameInFSMsCommand>();
}
