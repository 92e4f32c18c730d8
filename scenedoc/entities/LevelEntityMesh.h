#pragma once

#include "scenedoc/entities/VolumeLighting.h"
#include "scenedoc/geometry/Mesh.h"

#include <cstdint>
#include <memory>
#include <unordered_map>

// The editable mesh as an entity: rooms, static, moving and trigger meshes.
class KV_LevelEntityMesh : public KV_Mesh {
public:
    static constexpr int KAVRO_LVL_ENTITY_MESH_VERSION = 0;

    KV_LevelEntityMesh() = default;
    // A copy has no volume lighting, and assignment leaves the target its own.
    KV_LevelEntityMesh(const KV_LevelEntityMesh& other);
    KV_LevelEntityMesh& operator=(const KV_LevelEntityMesh& other);

    const KV_Mesh* getMesh() const { return this; }
    KV_Mesh* accessMesh() { return this; }
    bool isRoom() const; // right below the level's root, with an exit
    const KV_VolumeLighting* getVolumeLighting() const { return m_volumeLighting.get(); }
    KV_VolumeLighting* accessVolumeLighting() { return m_volumeLighting.get(); }
    void replaceVolumeLighting(std::unique_ptr<KV_VolumeLighting> lighting) {
        m_volumeLighting = std::move(lighting);
    }
    // Where a polygon stands among those that the record holds; KV_VirtualNode::NoPolygon when it does not.
    std::uint32_t getStoredPosition(const KV_Polygon* polygon) const;

    KV_LevelEntity* clone() const override;
    void acceptACVisitor(KV_AcyclicLevelVisitor& visitor) override { KV_accept(visitor, *this); }
    void save(R_MemoryFile& file) const override;
    void loadEntitySpecificData(R_MemoryFile& file) override;
    void saveEntitySpecificData(R_MemoryFile& file) const override;
    bool onCanAdd(int typeId) const override;

private:
    using Positions = std::unordered_map<const KV_Polygon*, std::uint32_t>;
    Positions storedPositions() const;

    std::unique_ptr<KV_VolumeLighting> m_volumeLighting;
    mutable const Positions* m_pSaving = nullptr; // while the children are written
};
