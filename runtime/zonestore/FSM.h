#pragma once

#include "runtime/zonestore/LevelObject.h"
#include "runtime/zonestore/MessageNames.h"

#include <map>

// The state machine of a trigger or a dynamic mesh: which messages it sends when something happens.
class X_LevelDBFSM : public X_LevelDBLevelObject {
public:
    static constexpr unsigned SmallestSize = X_LevelDBLevelObject::SmallestSize + 24;

    // What one event sends: first and last what is always sent, in between what the current state adds.
    class MessageStrings {
    public:
        using StateMap = std::map<R_String, X_LevelDBMessageNames>;

        const X_LevelDBMessageNames& getMessagesToSendAlwaysBefore() const { return m_before; }
        X_LevelDBMessageNames& accessMessagesToSendAlwaysBefore() { return m_before; }
        const StateMap& getStateToMessages() const { return m_onState; }
        StateMap& accessStateToMessages() { return m_onState; }
        const X_LevelDBMessageNames& getMessagesToSendAlwaysAfter() const { return m_after; }
        X_LevelDBMessageNames& accessMessagesToSendAlwaysAfter() { return m_after; }

        bool doesMessagesToSendOnStateExist(const R_String& state) const { return m_onState.contains(state); }
        // None for a state that is not there.
        const X_LevelDBMessageNames& getMessagesToSendOnState(const R_String& state) const;

    private:
        X_LevelDBMessageNames m_before, m_after;
        StateMap m_onState;
    };
    using MessageStringsMap = std::map<R_String, MessageStrings>;

    using X_LevelDBLevelObject::X_LevelDBLevelObject;
    void loadBase(R_MemoryFile& file) override;
    void saveBase(R_MemoryFile& file) const override;
    void dump() const override;

    const std::vector<R_String>& getStates() const { return m_states; }
    void setStates(const std::vector<R_String>& states) { m_states = states; }
    const R_String& getDefaultState() const { return m_defaultState; }
    void setDefaultState(const R_String& state) { m_defaultState = state; }

    const MessageStrings& getOnInitMessageStrings() const { return m_onInit; }
    MessageStrings& accessOnInitMessageStrings() { return m_onInit; }

    // By the state that is switched to, the message that came, or the handler's name. What is not there is
    // empty when it is asked for and comes to be when it is accessed.
    const MessageStringsMap& getSwitchMessageStringsMap() const { return m_switch; }
    const MessageStrings& getSwitchMessageStrings(const R_String& name) const { return get(m_switch, name); }
    MessageStrings& accessSwitchMessageStrings(const R_String& name) { return m_switch[name]; }
    const MessageStringsMap& getSendMessageStringsMap() const { return m_send; }
    const MessageStrings& getSendMessageStrings(const R_String& name) const { return get(m_send, name); }
    MessageStrings& accessSendMessageStrings(const R_String& name) { return m_send[name]; }
    const MessageStringsMap& getOtherMessageStringsMap() const { return m_other; }
    const MessageStrings& getOtherMessageStrings(const R_String& name) const { return get(m_other, name); }
    MessageStrings& accessOtherMessageStrings(const R_String& name) { return m_other[name]; }

private:
    static const MessageStrings& get(const MessageStringsMap& map, const R_String& name);

    std::vector<R_String> m_states;
    R_String m_defaultState;
    MessageStrings m_onInit;
    MessageStringsMap m_switch, m_send, m_other;
};

R_MemoryFile& operator>>(R_MemoryFile& file, X_LevelDBFSM::MessageStrings& strings);
R_MemoryFile& operator<<(R_MemoryFile& file, const X_LevelDBFSM::MessageStrings& strings);
