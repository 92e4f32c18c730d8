/*
 * Connects the messages of the machines with the entities they name, and keeps their texts current
 * when entities move or are renamed. After reading, the references are resolved for a subtree, a
 * selection or an iterator, first by stored number and then by name, and the texts are rebuilt
 * from them. Later changes are only flagged; the next document update walks the level once and
 * clears the flags. The map of read entities must be filled before references are resolved.
 */
#include "scenedoc/fsm/FSMChangeManager.h"

#include "scenedoc/document/Document.h"
#include "scenedoc/document/Selection.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/fsm/FSMFunctors.h"

std::unordered_map<std::uint32_t, KV_LevelEntity*> KV_FSMChangeManager::g_mapLevelEntityDeSerialisationMap;

namespace {

// Zero stands for no entity and is not looked up, so it gives null like an unknown number.
KV_LevelEntity* findRead(std::uint32_t identity) {
    const auto& read = KV_FSMChangeManager::g_mapLevelEntityDeSerialisationMap;
    const auto found = identity ? read.find(identity) : read.end();
    return found == read.end() ? nullptr : found->second;
}

// From the numbers that were stored, and where these lead nowhere, from the names. What a message refers to
// already stays: the machine may have stood in the level before.
void deserialize(const E_FSM& fsm, E_FSM::Message& message) {
    // Needs at least as many argument entities as argument keys, because both are reached by the
    // same index.
    for (std::size_t i = 0; i < message.m_argumentKeys.size(); ++i) {
        KV_Reference<KV_LevelEntity>& entity = message.m_argumentEntities[i];
        // Older editors kept no number where anything may stand.
        const bool isNamed = i < message.m_arguments.size() && message.m_arguments[i].starts_with("::");
        // With key 0, `idle` is passed over but `::guard` is looked up by name. A key such as 7
        // that is not in the map falls back to the name too.
        if (entity || !(message.m_argumentKeys[i] || isNamed)) continue;
        entity = findRead(message.m_argumentKeys[i]);
        if (!entity && i < message.m_arguments.size()) entity = fsm.findArgument(message.m_arguments[i]);
    }
    if (!message.m_pTarget) message.m_pTarget = findRead(message.m_targetKey);
    if (!message.m_pTarget) // a prefab's content has other paths here than where it was saved
        message.m_pTarget =
            fsm.findReceiver(KV_FSMChangeManager::instance()->isDeSerialisingPrefab() ? message.getReceiver()
                                                                                      : message.m_targetName);
}

struct ForEach_FSMDeserializeEntityReferences : ForEach_FSM {
    explicit ForEach_FSMDeserializeEntityReferences(bool clear)
        : ForEach_FSM([clear](E_FSM& fsm) {
              fsm.forEachMessage([&](E_FSM::Message& message) {
                  // Comments are left entirely alone, their stored numbers included.
                  if (message.isCommentMessage()) return;
                  if (clear) {
                      message.m_pTarget = nullptr;
                      // Empties the references but keeps their count, so that they still line up
                      // with the arguments.
                      message.m_argumentEntities.assign(message.m_argumentEntities.size(), nullptr);
                  } else {
                      deserialize(fsm, message);
                  }
                  // The numbers serve once, whether used or discarded; a later pass has only the
                  // names to go by.
                  message.m_targetKey = 0;
                  message.m_argumentKeys.clear();
              });
          }) {}
};

struct ForEach_FSMUpdateTargetNames : ForEach_FSM {
    ForEach_FSMUpdateTargetNames()
        : ForEach_FSM([](E_FSM& fsm) {
              fsm.forEachMessage([&](E_FSM::Message& message) { message.updateTargetName(&fsm); });
          }) {}
};

struct ForEach_FSMUpdateArgumentEntityReferences : ForEach_FSM {
    ForEach_FSMUpdateArgumentEntityReferences()
        : ForEach_FSM([](E_FSM& fsm) {
              fsm.forEachMessage([](E_FSM::Message& message) {
                  // A text without entities among its arguments is not rewritten here.
                  if (!message.isCommentMessage() && message.nameArguments()) message.updateArguments();
              });
          }) {}
};

// Starts over with begin(), so one iterator can serve several passes, even after it has reached
// its end.
void run(KV_ForEach&& function, KV_EntityIterator& entities) {
    for (entities.begin(); !entities.end(); ++entities) function(*entities);
}

void updateTexts(KV_EntityIterator& entities) {
    run(ForEach_FSMUpdateTargetNames(), entities);
    run(ForEach_FSMUpdateArgumentEntityReferences(), entities);
}

} // namespace

KV_FSMChangeManager* KV_FSMChangeManager::instance() {
    static KV_FSMChangeManager manager;
    return &manager;
}

// Only remembers the document; the texts wait for an update.
void KV_FSMChangeManager::documentChangedNotification(MFC_KavroDoc*, KV_Document* document, KV_DocObserver*) {
    m_pDocument = document;
}

void KV_FSMChangeManager::documentUpdatedNotification(KV_DocObserver*) { updateMessages(); }

void KV_FSMChangeManager::updateMessages() {
    // Leaving here does not reset the flags, so a change noted without a document or level is
    // still pending later.
    if (!m_pDocument || !m_pDocument->accessLevel() || !(m_bHierarchyChanged || m_bNameChanged)) return;
    KV_PreIterator entities = m_pDocument->accessLevel()->createIterator();
    // Every qualified name is refreshed before the first text is rebuilt, as a text can name an
    // entity that comes later in the walk.
    if (m_bHierarchyChanged)
        for (; !entities.end(); ++entities) (*entities)->updateQualifiedName();
    updateTexts(entities);
    m_bHierarchyChanged = m_bNameChanged = false;
}

void KV_FSMChangeManager::deserializeFSMs(KV_LevelEntity* root, bool clear) {
    KV_PreIterator entities = root->createIterator();
    deserializeFSMs(entities, clear);
}

void KV_FSMChangeManager::deserializeFSMs(KV_Selection* selection, bool clear) {
    KV_SelectionIterator entities = selection->createIterator();
    deserializeFSMs(entities, clear);
}

void KV_FSMChangeManager::deserializeFSMs(KV_EntityIterator& entities, bool clear) {
    run(ForEach_FSMDeserializeEntityReferences(clear), entities);
    // A separate pass, so all references are resolved before any text changes. When clearing, the
    // texts stay as they are, since there is no target left to rebuild them from.
    if (!clear) updateTexts(entities);
}
