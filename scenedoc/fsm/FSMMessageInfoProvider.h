#pragma once

#include "bedrock/String.h"

#include <map>
#include <string>
#include <vector>

// The messages that state machines may send, as "messages.txt" in the current directory defines them.
class KV_FSMMessageInfoProvider {
public:
    struct Value {
        R_StringI string;
        unsigned dependentType = 0;
    };
    struct Argument {
        R_StringI format;
        unsigned type = 0;
        R_StringI description;
        std::vector<Value> values;
    };
    struct Receiver {
        unsigned type = 0;
        R_StringI name;
    };
    struct MessageInfo {
        R_StringI name;
        std::vector<Argument> arguments;
        std::vector<Receiver> receivers;
    };

    using Messages = std::map<R_StringI, MessageInfo>;

    KV_FSMMessageInfoProvider() { initMessageInfoData(); }

    MessageInfo* getMessageInfo(const R_StringI& name);        // null when there is none
    const Messages& getMessages() const { return m_messages; } // in the order of their names
    void reset();                                              // reads the file again
    // What ended the reading before the end of the file: the messages behind it are not known here.
    const std::string& getError() const { return m_error; }

private:
    void initMessageInfoData();
    void readMessageInfos(const char* fileName);

    Messages m_messages;
    std::string m_error;
};
