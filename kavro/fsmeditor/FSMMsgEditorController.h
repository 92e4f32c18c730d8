#pragma once

#include "kavro/fsmeditor/FSMEditUndo.h"
#include "kavro/fsmeditor/MessageReader.h"

#include <vector>

// Where the rest of the editor comes to read, check and edit the messages of state machines.
class KV_FSMMsgEditorController {
public:
    static KV_FSMMsgEditorController& instance();

    // Lets the user edit a copy, which the caller owns then; null when he gave up. What happened to the names
    // of states, custom events and timers goes to `renames`, from those before the edit to those after it.
    E_FSM* editFSM(const E_FSM* fsm, std::vector<KV_FSMEditUndo::SRename>& renames);

    // Reads a line of a handler, and fills the message when it is right.
    bool parseMessage(const E_FSM& fsm, const E_FSM::Name& handler, E_FSM::Message& message, const char* line,
                      int* badArgument = nullptr) {
        return m_reader.read(fsm, handler, line, &message, badArgument);
    }
    // Whether a wrong argument is the name of a record that the game database lacks. It may come back, or the
    // user replaces the name.
    bool lacksRecord(const E_FSM::Message& message, int badArgument) const;
    // Reads all messages of a level, changes none, and appends a line to the report for each that is wrong.
    // The names in them that the game database lacks go to `invalidNames`, unless it is null.
    void validateFSMs(const KV_LevelEntity* root, ArgumentReplacementMap* invalidNames, CString& report);

private:
    KV_FSMMsgEditorController() { m_reader.reset(); }

    KV_MessageReader m_reader;
};
