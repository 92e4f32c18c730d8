#pragma once

#include "kavro/fsmeditor/FSMMsgValidator.h"
#include "kavro/fsmeditor/Parser.h"
#include "platform/mfc/String.h"

#include <vector>

class KV_LevelEntityPrefab;

// What an editor shows of a line while it is written.
struct KV_LineHelp {
    struct Piece {
        int start, end, type; // columns, TokenType
    };
    std::vector<Piece> pieces;
    CString hint; // what comes next, or what is wrong
    // What could stand between these columns, where the caret is.
    int start = 0, end = 0;
    std::vector<CString> completions;
    bool isValid = false;
};

// Reads message lines and finds out whom and what they name. Lists of what could be written are made for the
// place of a caret alone.
class KV_MessageReader : private SemanticAnalyzer {
public:
    KV_MessageReader() { m_parser.setAnalyzer(this); }

    void reset() { m_validator.reset(); } // before a level or a machine is looked at
    const KV_FSMMessageInfoProvider::Messages& getMessages() const { return m_validator.getMessages(); }

    // Fills the message when the line is right, and does not touch it otherwise. The handler decides which
    // receivers there are. The index is that of an argument that is wrong; it stays when none is.
    bool read(const E_FSM& fsm, const E_FSM::Name& handler, const char* line, E_FSM::Message* message,
              int* badArgument = nullptr);
    KV_LineHelp help(const E_FSM& fsm, const E_FSM::Name& handler, const char* line, int caret);

    static int getReceiverType(const KV_LevelEntity* entity); // by the numbers of "messages.txt"

private:
    struct Path {
        KV_LevelEntity* entity = nullptr; // reached so far
        bool isNamed = false;             // a receiver that only the game knows
    };

    void reportToken(const Token& token, int start, int end, const char* message) override;
    bool checkPathToken(const Token& token, int start, int end, bool& incomplete) override;
    void setReceiverText(const std::string& text) override { m_receiverText = text.c_str(); }
    bool checkMessageName(const std::string& name, int start, int end, bool& incomplete) override;
    void beginArgument(const Token& token, int start, int end) override;
    bool checkArgument(const Token& value, const std::string& text, int* context) override;
    void beginLine() override;
    int getArgumentCount() override;
    const char* getErrorText() override { return m_error; }

    KV_LevelEntity* owner() const { return m_fsm->getParent(); }
    bool enterScope();
    bool followName(const E_FSM::Name& name, bool& incomplete);
    bool isAllowed(const KV_MessageInfo& info) const;

    bool isCaretIn(int start, int end) const { return m_help && m_caret >= start && m_caret <= end; }
    // Of a token, as far as it is written before the caret.
    E_FSM::Name prefix(const std::string& text, int start) const;
    void offer(int start, int end, const E_FSM::Names& names);
    void offerArguments(int start, int end, const E_FSM::Name& prefix);
    E_FSM::Names listReceivers(const E_FSM::Name& prefix) const;
    E_FSM::Names listMessages(const E_FSM::Name& prefix) const;

    Parser m_parser;
    KV_FSMMsgValidator m_validator;
    const E_FSM* m_fsm = nullptr;
    E_FSM::Name m_handler;
    const KV_LevelEntityPrefab* m_openPrefab = nullptr; // around the machine's owner

    Path m_path, m_receiver;
    E_FSM::Name m_receiverText, m_messageName;
    const char* m_error = nullptr;

    KV_LineHelp* m_help = nullptr; // null while nobody writes
    const char* m_line = nullptr;
    int m_caret = 0;
};
