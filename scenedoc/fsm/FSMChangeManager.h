#pragma once

#include "scenedoc/document/HostInterfaces.h"
#include "scenedoc/entities/EntityIterator.h"

#include <cstdint>
#include <unordered_map>

class KV_Selection;

// Keeps the entities that FSM messages name in step with the level tree: after reading, stored numbers become
// entities; after renaming or moving, texts follow their entities.
class KV_FSMChangeManager : public KV_DocObserver {
public:
    // Stored number to entity, for the read that ran last.
    static std::unordered_map<std::uint32_t, KV_LevelEntity*> g_mapLevelEntityDeSerialisationMap;

    static KV_FSMChangeManager* instance();

    void documentChangedNotification(MFC_KavroDoc* editorDocument, KV_Document* document,
                                     KV_DocObserver* sender) override;
    void documentUpdatedNotification(KV_DocObserver* sender) override;

    void setNameHasChanged() { m_bNameChanged = true; }
    void setHierarchyHasChanged() { m_bHierarchyChanged = true; }
    void updateMessages(); // does nothing when nothing has changed

    void startPrefabDeSerialisation() { m_bPrefab = true; }
    void stopPrefabDeSerialisation() { m_bPrefab = false; }
    bool isDeSerialisingPrefab() const { return m_bPrefab; }

    // With `clear` the messages forget their entities instead.
    void deserializeFSMs(KV_LevelEntity* root, bool clear);
    void deserializeFSMs(KV_EntityIterator& entities, bool clear);
    void deserializeFSMs(KV_Selection* selection, bool clear);

private:
    KV_FSMChangeManager() = default;

    bool m_bNameChanged = false, m_bHierarchyChanged = false, m_bPrefab = false;
    KV_Document* m_pDocument = nullptr;
};
