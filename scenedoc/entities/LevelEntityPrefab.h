#pragma once

#include "platform/services/Files.h"
#include "scenedoc/entities/UISphereEntity.h"

class KV_LevelEntityPrefabContent;
class KV_Selection;

// The state of a prefab file from which an instance has its content, or in which that was saved. Levels do
// not store it: what comes with one may be older than the file.
struct KV_PrefabSource {
    platform::FileStamp file;
    bool isNewer = false; // a newer editor has put more into it than is read here
    bool operator==(const KV_PrefabSource&) const = default;
};

// Places a named, reusable piece of level content, which hangs below its one child of kind prefab content.
class KV_LevelEntityPrefab : public KV_UISphereEntity {
public:
    static constexpr int KAVRO_LVL_ENTITY_PREFAB_VERSION = 3;

    KV_LevelEntityPrefab();
    KV_LevelEntityPrefab(const KV_LevelEntityPrefab& other);

    bool isEditable() const { return m_bEditable; }
    void setEditable(bool editable) { m_bEditable = editable; }
    const R_StringI& getPrefabType() const { return m_prefabType; }
    void setPrefabType(const R_StringI& type) { m_prefabType = type; }
    const KV_PrefabSource& getSource() const { return m_source; }
    void setSource(const KV_PrefabSource& source) { m_source = source; }
    // The child of kind prefab content, or null.
    const KV_LevelEntityPrefabContent* getPrefabContent() const;
    KV_LevelEntityPrefabContent* accessPrefabContent();
    KV_LevelEntityPrefabContent* createPrefabContent();
    void addContentToSelection(bool add, KV_Selection* selection);

    KV_LevelEntity* clone() const override;
    void acceptACVisitor(KV_AcyclicLevelVisitor& visitor) override { KV_accept(visitor, *this); }
    void loadEntitySpecificData(R_MemoryFile& file) override;
    void saveEntitySpecificData(R_MemoryFile& file) const override;
    bool onCanAdd(int typeId) const override { return KV_isPlaceable(typeId); }
    G_Color getColor() const override { return {195, 110, 170}; }

private:
    bool m_bEditable = true;
    R_StringI m_prefabType;
    KV_PrefabSource m_source;
};

class KV_LevelEntityPrefabContent : public KV_LevelEntity {
public:
    KV_LevelEntityPrefabContent();
    KV_LevelEntityPrefabContent(const KV_LevelEntityPrefabContent& other);

    void calculateBoundingBox() override; // around everything below it

    KV_LevelEntity* clone() const override;
    void acceptACVisitor(KV_AcyclicLevelVisitor& visitor) override { KV_accept(visitor, *this); }
    void loadEntitySpecificData(R_MemoryFile& file) override;
    void saveEntitySpecificData(R_MemoryFile&) const override {}
    bool onCanAdd(int typeId) const override;
};
