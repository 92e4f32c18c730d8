#pragma once

#include "kavro/fsmeditor/ArgumentTypes.h"
#include "kavro/fsmeditor/Scanner.h"
#include "scenedoc/fsm/FSM.h"

#include <set>
#include <string>
#include <vector>

// Checks the arguments of a message against its definition, the level and the game database, and keeps what
// they are. Where a definition or the database is missing, and where only the game can tell, it accepts: what
// is invalid gets deleted when a prefab is refreshed.
class KV_FSMMsgValidator {
public:
    KV_FSMMsgValidator();
    virtual ~KV_FSMMsgValidator() = default;

    // Reads the definitions again, and says what is missing.
    void reset();
    // Whether all are known: behind a mistake in their file there may be others.
    bool hasDefinitions() const {
        return !m_provider->getMessages().empty() && m_provider->getError().empty();
    }
    const KV_FSMMessageInfoProvider::Messages& getMessages() const { return m_provider->getMessages(); }
    // Receivers that the game knows by name and the level does not: "activator".
    const E_FSM::Names& getNamedReceivers() const { return m_namedReceivers; }

    void setMessage(const KV_MessageInfo* info); // null: nobody knows it
    const KV_MessageInfo* getMessage() const { return m_message; }

    // The next argument. The machine is the one that sends the message.
    bool checkArgument(const Token& token, const std::string& text, KV_LevelEntity*& target,
                       const KV_LevelEntity* receiver, const E_FSM& fsm);
    std::size_t getArgumentIndex() const { return m_texts.size(); } // of the next one
    const std::vector<E_FSM::Name>& getArgumentTexts() const { return m_texts; }
    const std::vector<KV_Reference<KV_LevelEntity>>& getArgumentTargets() const { return m_targets; }

    // What the next argument may be, as far as it can be listed, with a name that begins with the prefix. Of
    // entities those below the root: the level, or the prefab that is open.
    E_FSM::Names listCandidates(const E_FSM::Name& prefix, const KV_LevelEntity* receiver, const E_FSM& fsm,
                                const KV_LevelEntity& root) const;

private:
    unsigned nextType() const { return KV_getArgumentType(*m_message, m_texts.size(), m_texts); }
    bool isValue(const E_FSM::Name& text, unsigned type, const KV_LevelEntity* receiver,
                 const E_FSM& fsm) const;

    KV_FSMMessageInfoProvider* m_provider;
    E_FSM::Names m_namedReceivers;
    const KV_MessageInfo* m_message = nullptr;
    std::vector<E_FSM::Name> m_texts;
    std::vector<KV_Reference<KV_LevelEntity>> m_targets;
};
