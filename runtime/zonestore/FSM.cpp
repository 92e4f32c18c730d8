/*
 * Looks up, serialises and prints the message lists of a state machine. A list is found first by
 * event, in one of three handler maps, and then by state within it; both steps answer something
 * empty when the name is missing. Messages pass through removeObjectKinds as they are read, so a
 * later save writes the names as that left them.
 */
#include "runtime/zonestore/FSM.h"

#include "bedrock/System.h"

template <class Map>
static const typename Map::mapped_type& valueOrEmpty(const Map& map, const R_String& key) {
    // There is one for each map type. It is static because a reference to it is returned, which
    // has to outlive the call.
    static const typename Map::mapped_type empty;
    // Uses find because [] would insert the missing key, and a const map doesn't offer it.
    const auto found = map.find(key);
    return found == map.end() ? empty : found->second;
}

const X_LevelDBMessageNames&
X_LevelDBFSM::MessageStrings::getMessagesToSendOnState(const R_String& state) const {
    return valueOrEmpty(m_onState, state);
}
const X_LevelDBFSM::MessageStrings& X_LevelDBFSM::get(const MessageStringsMap& map, const R_String& name) {
    return valueOrEmpty(map, name);
}

R_MemoryFile& operator>>(R_MemoryFile& file, X_LevelDBFSM::MessageStrings& strings) {
    file >> strings.accessMessagesToSendAlwaysBefore() >> strings.accessStateToMessages() >>
        strings.accessMessagesToSendAlwaysAfter();
    removeObjectKinds(strings.accessMessagesToSendAlwaysBefore());
    // Only the messages are changed; the states, which are the keys, stay as they were read.
    for (auto& [state, messages] : strings.accessStateToMessages()) removeObjectKinds(messages);
    removeObjectKinds(strings.accessMessagesToSendAlwaysAfter());
    return file;
}
R_MemoryFile& operator<<(R_MemoryFile& file, const X_LevelDBFSM::MessageStrings& strings) {
    return file << strings.getMessagesToSendAlwaysBefore() << strings.getStateToMessages()
                << strings.getMessagesToSendAlwaysAfter();
}

void X_LevelDBFSM::loadBase(R_MemoryFile& file) {
    X_LevelDBLevelObject::loadBase(file);
    // Reads in the order in which saveBase writes. The three maps have the same type, so swapping
    // two of them would still compile and would mix up their handlers.
    file >> m_states >> m_defaultState >> m_onInit >> m_switch >> m_send >> m_other;
}
void X_LevelDBFSM::saveBase(R_MemoryFile& file) const {
    X_LevelDBLevelObject::saveBase(file);
    file << m_states << m_defaultState << m_onInit << m_switch << m_send << m_other;
}

// --- dump

static void printNames(const char* indent, const std::vector<R_String>& names) {
    // The name goes in as an argument, so a percent sign in it is printed as it stands.
    for (const R_String& name : names) Sys->verbose("%s%s\n", indent, name.c_str());
}

static void printMessages(const X_LevelDBFSM::MessageStrings& strings) {
    Sys->verbose("    Always before\n");
    printNames("      ", strings.getMessagesToSendAlwaysBefore());
    for (const auto& [state, messages] : strings.getStateToMessages()) {
        Sys->verbose("    On state '%s'\n", state.c_str());
        printNames("      ", messages);
    }
    Sys->verbose("    Always after\n");
    printNames("      ", strings.getMessagesToSendAlwaysAfter());
}

static void printHandlers(const char* title, const char* kind, const X_LevelDBFSM::MessageStringsMap& map) {
    Sys->verbose("\n%s message handlers:\n", title);
    for (const auto& [name, strings] : map) {
        Sys->verbose("  %s '%s':\n", kind, name.c_str());
        printMessages(strings);
    }
}

void X_LevelDBFSM::dump() const {
    Sys->verbose("X_LevelDBFSM ('%s')\n------------\nDefault state: %s\n\nStates:\n", getName().c_str(),
                 m_defaultState.c_str());
    printNames("  ", m_states);
    Sys->verbose("\nOnInit messages\n");
    printNames("  ", m_onInit.getMessagesToSendAlwaysBefore());
    // Unlike printMessages, this lists the messages without the state they belong to.
    for (const auto& [state, messages] : m_onInit.getStateToMessages()) printNames("  ", messages);
    printNames("  ", m_onInit.getMessagesToSendAlwaysAfter());
    printHandlers("FSM_Switch", "To state", m_switch);
    printHandlers("FSM_Send", "Message", m_send);
    printHandlers("Other", "Other handler", m_other);
}
