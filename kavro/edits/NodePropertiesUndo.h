#pragma once

#include "kavro/edits/EntityProperties.h"

#include <map>
#include <set>
#include <typeindex>
#include <vector>

// What a property sheet changes, filled while it does and one step in the end.
class KV_PropertiesUndo : public KV_UndoOperation {
public:
    using KV_UndoOperation::KV_UndoOperation;
    virtual bool isModified() const = 0; // is there anything to take back?
    // An empty one for the next step of the same sheet.
    virtual KV_PropertiesUndo* createNext() const = 0;
};

// The properties of entities of all kinds, each as it was before its first change.
class KV_NodePropertiesUndo : public KV_PropertiesUndo {
public:
    using KV_PropertiesUndo::KV_PropertiesUndo;
    ~KV_NodePropertiesUndo() override;

    // Remembers what the entity has now, unless it is known already what it had before.
    template <class Properties> void keep(KV_LevelEntity& entity, const Properties& properties) {
        if (!m_known[typeid(Properties)].insert(&entity).second) return;
        auto* const record = R_new<KV_EntityPropertiesUndo<Properties>>();
        record->entity = &entity;
        record->properties = properties;
        m_records.push_back(record);
    }
    template <class Properties> bool knowsAny() const { return m_known.count(typeid(Properties)) != 0; }
    template <class Properties> bool knows(const KV_LevelEntity& entity) const {
        const auto kind = m_known.find(typeid(Properties));
        return kind != m_known.end() && kind->second.count(&entity) != 0;
    }
    // What new radiosity lights get.
    void keepDefaultLight();

    void undo() override;
    bool isModified() const override { return !m_records.empty(); }
    KV_PropertiesUndo* createNext() const override { return R_new<KV_NodePropertiesUndo>(command); }

private:
    std::vector<KV_UndoOperation*> m_records;
    std::map<std::type_index, std::set<const KV_LevelEntity*>> m_known;
};
