#pragma once

#include "kavro/edits/NodePropertiesUndo.h"
#include "scenedoc/materials/Material.h"

#include <map>
#include <memory>

// What the level's surfaces need after materials have changed, gathered so that it is done once.
class KV_MaterialRedraw {
public:
    void add(const KV_Material& before, const KV_Material& after);
    void run() const; // and tells the document's observers

private:
    bool m_objects = false, m_mapping = false;
};

// Materials as they were before a sheet first changed them.
class KV_MaterialPropertiesUndo : public KV_PropertiesUndo {
public:
    using KV_PropertiesUndo::KV_PropertiesUndo;

    void keep(KV_Material* material, std::unique_ptr<KV_Material> before) {
        m_before.try_emplace(material, std::move(before));
    }
    void undo() override;
    bool isModified() const override { return !m_before.empty(); }
    KV_PropertiesUndo* createNext() const override { return R_new<KV_MaterialPropertiesUndo>(command); }

private:
    std::map<KV_Material*, std::unique_ptr<KV_Material>> m_before;
};
