/*
 * Finds the state machines whose messages name entities in prefabs, and deletes or re-reads such
 * messages when those entities go or are replaced. KV_PrefabReferences maps a prefab to the owners
 * of these machines; the map only grows, and findOwners() leaves out what has gone from the level.
 * The free functions change the messages themselves. KV_deleteMessagesTo() returns a record to
 * undo that, while KV_renewMessages() keeps none, so its caller has to save the machines before.
 */
#include "kavro/edits/PrefabReferences.h"

#include "kavro/fsmeditor/FSMMsgEditorController.h"
#include "kavro/fsmeditor/FSMReferences.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/LevelEntityPrefab.h"

#include <algorithm>
#include <utility>

namespace {

// The prefab of an entity, then those around it.
template <class Function> void visitPrefabs(const KV_LevelEntity* entity, Function&& function) {
    while (const KV_LevelEntityPrefab* const prefab =
               entity ? KV_HierarchyUtils::findParentPrefab(entity) : nullptr) {
        function(prefab);
        // Going on from the parent puts the next search outside the prefab just visited: an entity
        // in B, which lies in A, gives B and then A.
        entity = prefab->getParent();
    }
}

template <class Function> void visitReferences(const E_FSM::Message& message, Function&& function) {
    if (message.isCommentMessage()) return;
    if (message.m_pTarget) function(message.m_pTarget.get());
    for (const KV_LevelEntity* entity : message.m_argumentEntities)
        if (entity) function(entity);
}

} // namespace

void KV_PrefabReferences::addBelow(KV_LevelEntity* root) {
    for (KV_PreIterator i = root->createIterator(); !i.end(); ++i) {
        KV_LevelEntity* const owner = *i;
        if (!owner->hasFSM()) continue;
        const auto add = [&](const KV_LevelEntityPrefab* prefab) {
            const KV_LevelEntity* const content = prefab->getPrefabContent();
            // A machine within the content is replaced together with it. This is asked for each
            // prefab by itself: an owner in A that names something in B, which also lies in A, is
            // noted for B but not for A.
            if (content && owner->isParent(content)) return;
            std::vector<KV_Reference<KV_LevelEntity>>& owners = m_owners[prefab];
            // An owner has all its messages visited in a row, so a look at the last entry is
            // enough to avoid duplicates within a walk.
            if (owners.empty() || owners.back() != owner) owners.emplace_back(owner);
        };
        std::as_const(*owner->accessFSM()).forEachMessage([&](const E_FSM::Message& message) {
            visitReferences(message, [&](const KV_LevelEntity* named) { visitPrefabs(named, add); });
        });
    }
}

std::vector<KV_LevelEntity*> KV_PrefabReferences::findOwners(const KV_LevelEntityPrefab* prefab) const {
    std::vector<KV_LevelEntity*> owners;
    const auto found = m_owners.find(prefab);
    if (found == m_owners.end()) return owners;
    for (KV_LevelEntity* owner : found->second)
        if (owner && owner->isParent(m_level)) owners.push_back(owner);
    return owners;
}

bool KV_namesAny(const KV_LevelEntity* owner, const KV_EntitySet& entities) {
    return owner->hasFSM() && owner->getFSM()->anyMessage([&](const E_FSM::Message& message) {
        return refersToAny(message, entities);
    });
}

KV_FSMEditUndo* KV_deleteMessagesTo(const KV_EntitySet& entities, KV_LevelEntity* level) {
    KV_ReferringMessages messages([&](const auto& message) { return refersToAny(message, entities); });
    // Entities that leave are passed over, as their own messages go with them.
    for (KV_PreIterator i = level->createIterator(); !i.end(); ++i)
        if (!entities.count(*i)) messages.collect(*i);
    KV_FSMEditUndo* const undo = KV_FSMEditUndo::create();
    // The copies come before the deletion, or undo would bring back machines without the messages.
    messages.saveFSMCopies(*undo);
    messages.deleteMessages();
    return undo;
}

static bool renew(const E_FSM& fsm, const E_FSM::Name& handler, E_FSM::Message& message,
                  const KV_EntitySet& replaced) {
    if (replaced.count(message.m_pTarget)) {
        message.m_pTarget = fsm.findReceiver(message.getReceiver());
        if (!message.m_pTarget) return false;
    }
    for (std::size_t i = 0; i < message.m_argumentEntities.size(); ++i) {
        KV_Reference<KV_LevelEntity>& entity = message.m_argumentEntities[i];
        if (!replaced.count(entity)) continue;
        // An argument is looked up by its text. An entity without a text at the same index cannot
        // be found again, and the message is lost.
        entity = i < message.m_arguments.size() ? fsm.findArgument(message.m_arguments[i]) : nullptr;
        if (!entity) return false;
    }
    // A copy, so that the text to be parsed does not lie in the message that is handed over for
    // change.
    const E_FSM::Name line = message.m_text;
    KV_FSMMsgEditorController& editor = KV_FSMMsgEditorController::instance();
    int badArgument = -1;
    return editor.parseMessage(fsm, handler, message, line.c_str(), &badArgument) ||
           editor.lacksRecord(message, badArgument);
}

void KV_renewMessages(KV_LevelEntity* owner, const KV_EntitySet& replaced) {
    E_FSM& fsm = *owner->accessFSM();
    for (auto& [name, handler] : fsm.accessHandlers())
        handler.forEachList([&, handlerName = name](E_FSM::Messages& messages) {
            // This is the next free place. If B is lost from A, B, C, then A stays, C moves to the
            // second place and the rest is erased, so the order is kept. While nothing is lost,
            // each message is its own place and is not moved.
            auto end = messages.begin(); // of those that stay, which mostly are all
            for (E_FSM::Message& message : messages)
                if (refersToAny(message, replaced) && !renew(fsm, handlerName, message, replaced))
                    reportDeletedMessage(fsm, handlerName, message);
                else if (E_FSM::Message& place = *end++; &place != &message)
                    place = std::move(message);
            messages.erase(end, messages.end());
        });
}
