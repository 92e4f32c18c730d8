#pragma once

#include "kavro/fsmeditor/FSMEditUndo.h"

#include <functional>
#include <set>
#include <unordered_set>
#include <vector>

class KV_LevelEntity;
class MFC_KavroDoc;

// Messages that refer to something that goes away would hang in the air: they are found, their machines kept
// for undo, and deleted with a word in the output window.

using KV_MessageTest = std::function<bool(const E_FSM::Message&)>;
// Whom a message names from now on; null when it stays as it is.
using KV_Successor = std::function<KV_LevelEntity*(const E_FSM::Message&)>;

// Which messages refer to what. Comments refer to nothing.
KV_MessageTest EntitySetMember_ReferencedViaTargetOrArgument(const std::set<const KV_LevelEntity*>& entities);
KV_MessageTest FSMPred_EntityReferencedViaTargetOrArgument(const KV_LevelEntity* entity);
bool refersToAny(const E_FSM::Message& message, const std::unordered_set<const KV_LevelEntity*>& entities);
KV_MessageTest FSMPred_EntityStateReferenced(const KV_LevelEntity* entity, const E_FSM::Names& states);
KV_MessageTest FSMPred_EntityCustomEventReferenced(const KV_LevelEntity* entity, const E_FSM::Names& events);
KV_MessageTest FSMPred_EntityTimerReferenced(const KV_LevelEntity* entity, const E_FSM::Names& timers);

// Deletes the messages of one machine. The report tells which; it may be null.
using KV_DeletionReport = void (*)(const E_FSM& fsm, const E_FSM::Name& handler,
                                   const E_FSM::Message& message);
void deleteMatchingMessages(E_FSM& fsm, const KV_MessageTest& test, KV_DeletionReport report);
void reportDeletedMessage(const E_FSM& fsm, const E_FSM::Name& handler, const E_FSM::Message& message);

class KV_ReferringMessages {
public:
    explicit KV_ReferringMessages(KV_MessageTest refers) : m_refers(std::move(refers)) {}

    void collect(KV_LevelEntity* entity); // its machine, if that refers to it
    void collectLevel(KV_LevelEntity* root);
    bool isEmpty() const { return m_machines.empty(); }
    void saveFSMCopies(KV_FSMEditUndo& undo) const; // before anything is deleted
    void deleteMessages() const;
    void passOn(const KV_LevelEntity* from, const KV_Successor& successor) const;

private:
    KV_MessageTest m_refers;
    std::vector<E_FSM*> m_machines;
};

// All of it, for names that an entity no longer has.
void removeStateReferences(KV_LevelEntity* entity, const E_FSM::Names& names, KV_FSMEditUndo* undo,
                           MFC_KavroDoc* document);
void removeCustomEventReferences(KV_LevelEntity* entity, const E_FSM::Names& names, KV_FSMEditUndo* undo,
                                 MFC_KavroDoc* document);
void removeTimerReferences(KV_LevelEntity* entity, const E_FSM::Names& names, KV_FSMEditUndo* undo,
                           MFC_KavroDoc* document);

// Gives the messages of a level the new names. All at once: two names may have been swapped.
void renameReferences(KV_LevelEntity* root, const std::vector<KV_FSMEditUndo::SRename>& renames,
                      KV_FSMEditUndo* undo);
