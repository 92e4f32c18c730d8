#pragma once

#include "scenedoc/document/HostInterfaces.h"
#include "scenedoc/entities/EntityIterator.h"
#include "scenedoc/entities/ForEach.h"

#include <unordered_map>
#include <vector>

class KV_Document;
class R_MemoryFile;

// What the user has selected. A selected entity stands before the selected ones below it. Changes are silent,
// and remembered: its observers hear of them once, when the command or the tool that made them has done its
// step.
class KV_Selection {
public:
    static constexpr int KAVRO_SELECTION_VERSION = 1;

    KV_Selection() = default;
    KV_Selection(const KV_Selection& other);
    KV_Selection& operator=(const KV_Selection& other);

    void add(KV_LevelEntity* entity);
    void remove(KV_LevelEntity* entity);
    void clear();
    void addSubTrees(bool add, KV_LevelEntity* entity);
    bool isInSelection(const KV_LevelEntity* entity) const { return m_index.count(entity) != 0; }
    int getCount() const { return static_cast<int>(m_entities.size()); }
    const KV_EntityList& getEntities() const { return m_entities; }
    // The one that all others lie below; null when several things are selected, or nothing.
    KV_LevelEntity* getOnly() const;
    KV_SelectionIterator createIterator() const { return KV_SelectionIterator(m_entities); }
    KV_ConstSelectionIterator createConstIterator() const { return KV_ConstSelectionIterator(m_entities); }
    void forEachSelected(KV_ForEach* function);
    bool areAllSelectedParantedToSelectedRoom() const;
    void getListOfNonSelectedChildren(std::vector<KV_LevelEntity*>& out) const;

    void registerObserver(KV_SelectionObserver* observer);
    void unregisterObserver(KV_SelectionObserver* observer);
    void notifyObservers(KV_SelectionObserver* sender);
    void notifyOfChanges() { // since they last heard
        if (m_isChanged) notifyObservers(nullptr);
    }

    // Files number the entities of the tree as it was saved: one that was added since is `notStored`.
    void load(R_MemoryFile& file, KV_Document* document, const KV_LevelEntity* notStored = nullptr);
    void save(R_MemoryFile& file, const KV_Document* document) const;

private:
    std::vector<KV_SelectionObserver*> m_observers;
    KV_EntityList m_entities;
    std::unordered_map<const KV_LevelEntity*, KV_EntityList::iterator> m_index;
    bool m_isChanged = false;
};
