/*
 * Saves and loads mesh entities and tells their children where a polygon stands in the stored
 * mesh. During save() one table of positions is shared through m_pSaving, and getStoredPosition()
 * looks polygons up in it. The mesh's own data and its optional volume lighting go inside a chunk
 * with ID 1, which is also how loading tells the newer layout from the old one.
 */
#include "scenedoc/entities/LevelEntityMesh.h"

#include "bedrock/MemoryFile.h"
#include "scenedoc/document/RecordVersion.h"
#include "scenedoc/entities/EntityTypes.h"
#include "scenedoc/entities/VirtualNode.h"

#include <algorithm>

KV_LevelEntityMesh::KV_LevelEntityMesh(const KV_LevelEntityMesh& other) : KV_Mesh(other) {}

KV_LevelEntityMesh& KV_LevelEntityMesh::operator=(const KV_LevelEntityMesh& other) {
    KV_Mesh::operator=(other);
    return *this;
}

KV_LevelEntity* KV_LevelEntityMesh::clone() const { return R_new<KV_LevelEntityMesh>(*this); }

bool KV_LevelEntityMesh::isRoom() const { return getParent() && !getParent()->getParent() && hasExits(); }

bool KV_LevelEntityMesh::onCanAdd(int typeId) const {
    return KV_isPlaceable(typeId) || KV_isVirtualNode(typeId) || typeId == KV_TYPE_VOL_LIGHTING_BOX;
}

KV_LevelEntityMesh::Positions KV_LevelEntityMesh::storedPositions() const {
    Positions positions;
    // Polygons without edges get no number and leave no gap: if the second of three has none, the
    // first gets 0 and the third gets 1. The keys are addresses, so a table holds only while
    // m_polygons is unchanged.
    for (const KV_Polygon& polygon : m_polygons)
        if (!polygon.m_edges.empty())
            positions.emplace(&polygon, static_cast<std::uint32_t>(positions.size()));
    return positions;
}

std::uint32_t KV_LevelEntityMesh::getStoredPosition(const KV_Polygon* polygon) const {
    // Outside a save the whole table is built anew for each call, which is costly in a loop.
    const Positions own = m_pSaving ? Positions() : storedPositions();
    const Positions& positions = m_pSaving ? *m_pSaving : own;
    const auto found = positions.find(polygon);
    return found == positions.end() ? KV_VirtualNode::NoPolygon : found->second;
}

void KV_LevelEntityMesh::save(R_MemoryFile& file) const {
    // Groups, portals and lights ask for thousands of positions: they are counted once.
    const bool asked =
        std::any_of(getChildren().begin(), getChildren().end(),
                    [](const KV_LevelEntity* child) { return KV_isVirtualNode(child->getEntityId()); });
    const Positions positions = asked ? storedPositions() : Positions();
    struct Saving {
        const KV_LevelEntityMesh& mesh;
        // Clears the pointer however save() is left, even by an exception. Being declared after
        // positions, the guard is destroyed first, so m_pSaving never outlives the table.
        ~Saving() { mesh.m_pSaving = nullptr; }
    } saving{*this};
    m_pSaving = &positions;
    KV_Mesh::save(file);
}

void KV_LevelEntityMesh::saveEntitySpecificData(R_MemoryFile& file) const {
    file.createChunk(1, KAVRO_LVL_ENTITY_MESH_VERSION);
    KV_Mesh::saveEntitySpecificData(file);
    // The flag is written even without lighting, because loading reads it before deciding whether
    // lighting data follows.
    file << (m_volumeLighting != nullptr);
    if (m_volumeLighting) m_volumeLighting->save(file);
    file.closeChunk();
}

void KV_LevelEntityMesh::loadEntitySpecificData(R_MemoryFile& file) {
    R_MemoryFile::Chunk data = file.peekChunk();
    // Nothing has been consumed yet, so the base can read the old layout from its start.
    if (!data.isValid() || data.getID() != 1) return KV_Mesh::loadEntitySpecificData(file); // an old file
    KV_noteVersion(data, KAVRO_LVL_ENTITY_MESH_VERSION);
    file.skipChunk();
    // Reads from the chunk, not the file, since the base's data was saved inside it.
    KV_Mesh::loadEntitySpecificData(data);
    bool lit;
    data >> lit;
    if (lit) {
        // Loaded in full before it is handed over, so an exception in load() leaves the present
        // lighting in place.
        auto lighting = std::make_unique<KV_VolumeLighting>();
        lighting->load(data);
        m_volumeLighting = std::move(lighting);
    }
}
