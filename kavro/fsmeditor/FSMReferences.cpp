/*
 * Finds the messages in a level's state machines that refer to an entity, state, custom event or
 * timer, and deletes them, points them at another entity or gives them a new name. Predicates
 * decide which messages count, and KV_ReferringMessages keeps one predicate together with the
 * machines in which it found a match. Its calls have an order: collect first, then save copies for
 * undo, and only then delete or pass on, since both of these change the machines in place.
 * Renaming goes its own way through the tree and saves a machine just before it changes a message
 * there.
 */
#include "kavro/fsmeditor/FSMReferences.h"

#include "bedrock/System.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/OutputWindow.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/fsm/FSMChangeManager.h"

#include <algorithm>
#include <cstring>

// The set is captured by reference, so it has to outlive the returned test and whatever stores it.
KV_MessageTest
EntitySetMember_ReferencedViaTargetOrArgument(const std::set<const KV_LevelEntity*>& entities) {
    return [&entities](const E_FSM::Message& message) {
        if (message.isCommentMessage()) return false;
        // The target counts before the arguments: a message sent to a member of the set matches
        // whatever its arguments name.
        if (entities.count(message.m_pTarget)) return true;
        // Only the first entity that it names decides.
        const auto first = std::find_if(message.m_argumentEntities.begin(), message.m_argumentEntities.end(),
                                        [](const auto& argument) { return argument.get() != nullptr; });
        return first != message.m_argumentEntities.end() && entities.count(*first) != 0;
    };
}

KV_MessageTest FSMPred_EntityReferencedViaTargetOrArgument(const KV_LevelEntity* entity) {
    return [entity](const E_FSM::Message& message) {
        return !message.isCommentMessage() && message.refersTo(entity);
    };
}

// Unlike the set test above, this one looks at each argument, not just the first that names an
// entity. Null targets and empty arguments never match, even if the set should hold a null.
bool refersToAny(const E_FSM::Message& message, const std::unordered_set<const KV_LevelEntity*>& entities) {
    if (entities.empty() || message.isCommentMessage()) return false;
    const auto isOne = [&](const KV_LevelEntity* entity) { return entity && entities.count(entity); };
    return isOne(message.m_pTarget) || std::ranges::any_of(message.m_argumentEntities, isOne);
}

// True if the message refers to at least one of the names as this kind of item of the entity; with
// no names nothing matches. The kind and the entity pointer are copied into the test, but the
// names are held by reference and must live as long as it does.
static KV_MessageTest refersToItem(E_FSM::Item item, const KV_LevelEntity* entity,
                                   const E_FSM::Names& names) {
    return [=, &names](const E_FSM::Message& message) {
        return std::ranges::any_of(
            names, [&](const E_FSM::Name& name) { return message.refersTo(item, entity, name); });
    };
}

KV_MessageTest FSMPred_EntityStateReferenced(const KV_LevelEntity* entity, const E_FSM::Names& states) {
    return refersToItem(E_FSM::Item::State, entity, states);
}
KV_MessageTest FSMPred_EntityCustomEventReferenced(const KV_LevelEntity* entity, const E_FSM::Names& events) {
    return refersToItem(E_FSM::Item::CustomEvent, entity, events);
}
KV_MessageTest FSMPred_EntityTimerReferenced(const KV_LevelEntity* entity, const E_FSM::Names& timers) {
    return refersToItem(E_FSM::Item::Timer, entity, timers);
}

// A machine is noted once per call however many of its messages match. Collecting the same entity
// twice would list its machine twice.
void KV_ReferringMessages::collect(KV_LevelEntity* entity) {
    if (!entity->hasFSM()) return;
    bool found = false;
    // The walk goes on to the last message, but after the first match the test is no longer
    // called.
    entity->accessFSM()->forEachMessage([&](E_FSM::Message& message) { found = found || m_refers(message); });
    if (found) m_machines.push_back(entity->accessFSM());
}

void KV_ReferringMessages::collectLevel(KV_LevelEntity* root) {
    for (KV_PreIterator i = root->createIterator(); !i.end(); ++i) collect(*i);
}

// Has to come before deleteMessages or passOn, or undo would get machines that have already
// changed.
void KV_ReferringMessages::saveFSMCopies(KV_FSMEditUndo& undo) const {
    for (E_FSM* machine : m_machines) undo.saveCopy(machine);
}

void KV_ReferringMessages::deleteMessages() const {
    for (E_FSM* machine : m_machines) deleteMatchingMessages(*machine, m_refers, reportDeletedMessage);
}

// The test runs again for each message, because a collected machine also holds messages that do
// not match. Only places that name the old entity are replaced; other entities in the same message
// stay. The successor is asked per message, so two messages of one machine may go to different
// entities.
void KV_ReferringMessages::passOn(const KV_LevelEntity* from, const KV_Successor& successor) const {
    for (E_FSM* machine : m_machines)
        machine->forEachMessage([&](E_FSM::Message& message) {
            if (!m_refers(message)) return;
            KV_LevelEntity* const to = successor(message);
            if (!to) return;
            if (message.m_pTarget == from) message.m_pTarget = to;
            for (auto& argument : message.m_argumentEntities)
                if (argument == from) argument = to;
        });
    KV_FSMChangeManager::instance()->setNameHasChanged(); // the texts follow
}

// Goes through the lists of each handler and reports a message while it is still there, since its
// text is gone once erase_if has moved the others up.
void deleteMatchingMessages(E_FSM& fsm, const KV_MessageTest& test, KV_DeletionReport report) {
    // The handler's name is copied into a capture of its own because the inner lambda needs it for
    // the report.
    for (auto& [name, handler] : fsm.accessHandlers())
        handler.forEachList([&, handlerName = name](E_FSM::Messages& messages) {
            std::erase_if(messages, [&](const E_FSM::Message& message) {
                const bool matches = test(message);
                if (matches && report) report(fsm, handlerName, message);
                return matches;
            });
        });
}

void reportDeletedMessage(const E_FSM& fsm, const E_FSM::Name& handler, const E_FSM::Message& message) {
    KV_OutputWindowController::instance().warning(R_STR("MSG deleted from %s (handler %s) %s",
                                                        fsm.getParent()->generateQualifiedName().c_str(),
                                                        handler.c_str(), message.m_text.c_str()));
}

// The test holds the caller's names by reference; that works because the whole job, deletion
// included, is done before this returns.
static void removeReferences(KV_MessageTest refers, const E_FSM::Names& names, KV_FSMEditUndo* undo,
                             MFC_KavroDoc* document) {
    // Without names nothing can match, so the walk through the level is spared.
    if (names.empty()) return;
    KV_ReferringMessages messages(std::move(refers));
    messages.collectLevel(document->accessLevel());
    messages.saveFSMCopies(*undo);
    messages.deleteMessages();
}

void removeStateReferences(KV_LevelEntity* entity, const E_FSM::Names& names, KV_FSMEditUndo* undo,
                           MFC_KavroDoc* document) {
    removeReferences(FSMPred_EntityStateReferenced(entity, names), names, undo, document);
}
void removeCustomEventReferences(KV_LevelEntity* entity, const E_FSM::Names& names, KV_FSMEditUndo* undo,
                                 MFC_KavroDoc* document) {
    removeReferences(FSMPred_EntityCustomEventReferenced(entity, names), names, undo, document);
}
void removeTimerReferences(KV_LevelEntity* entity, const E_FSM::Names& names, KV_FSMEditUndo* undo,
                           MFC_KavroDoc* document) {
    removeReferences(FSMPred_EntityTimerReferenced(entity, names), names, undo, document);
}

// --- names

static E_FSM::Item itemOf(int kind) {
    using Rename = KV_FSMEditUndo::SRename;
    // A kind that is none of the first three counts as a timer.
    return kind == Rename::State         ? E_FSM::Item::State
           : kind == Rename::CustomEvent ? E_FSM::Item::CustomEvent
           : kind == Rename::Animation   ? E_FSM::Item::Animation
                                         : E_FSM::Item::Timer;
}

// Letter case counts: it may be all that changes.
static bool hasSameText(const E_FSM::Message& a, const E_FSM::Message& b) {
    return std::strcmp(a.m_text.c_str(), b.m_text.c_str()) == 0;
}

// Tries each rename on a copy of the message and keeps the first that alters the text, so machines
// without a change are not saved for undo. Only messages whose target is the renamed entity are
// considered.
void renameReferences(KV_LevelEntity* root, const std::vector<KV_FSMEditUndo::SRename>& renames,
                      KV_FSMEditUndo* undo) {
    if (renames.empty()) return;
    root->visitTree([&](KV_LevelEntity* entity) {
        if (!entity->hasFSM()) return;
        entity->accessFSM()->forEachMessage([&](E_FSM::Message& message) {
            for (const auto& rename : renames) {
                if (message.m_pTarget != rename.entity) continue;
                E_FSM::Message changed = message;
                changed.renameItem(itemOf(rename.kind), rename.entity, rename.oldName, rename.newName);
                if (hasSameText(changed, message)) continue;
                // The machine must be saved while it still has the old message; the new text is
                // put in afterwards.
                undo->saveCopy(entity->getFSM());
                message = std::move(changed);
                // With a swap of A to B and B to A, a message naming A becomes B by the first
                // rename. Going on would let the second turn it back into A.
                return; // a message names one item
            }
        });
    });
}
