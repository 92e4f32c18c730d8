/*
 * Writes the mesh-specific part of a level record into a chunk and reads it back from chunks of
 * several versions. Saving and loading walk the same sequence of vertices, polygons, animation,
 * mesh properties and trigger properties, with a count or flag ahead of what can repeat or be
 * absent. Fixes for older versions come last in loading, because they depend on the dynamic flag,
 * the trigger and the exits met on the way.
 */
#include "bedrock/MemoryFile.h"
#include "bedrock/System.h"
#include "scenedoc/animation/Keyframes.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/document/Problems.h"
#include "scenedoc/document/RecordVersion.h"
#include "scenedoc/fsm/FSM.h"
#include "scenedoc/geometry/Mesh.h"

#include <algorithm>

namespace {

// A keyframe that mirrors its mesh cannot be a placement.
void reportBrokenKeyframes(const KV_Mesh& mesh) {
    const CString entity = mesh.getName(); // it has no parent yet, and so no path
    bool isBroken = false;
    for (const auto& [name, keyframe] : *mesh.getKeyframes()) {
        const M_Matrix4x3d& matrix = keyframe->getMatrix();
        // A rotation has determinant 1; mirroring one axis, as diag(-1, 1, 1) does, makes it -1.
        if (matrix.rotation.determinant() >= 0) continue;
        Sys->verbose("%s = %s %s %s %s\n", entity.GetString(), matrix[0].toString().GetString(),
                     matrix[1].toString().GetString(), matrix[2].toString().GetString(),
                     matrix[3].toString().GetString());
        isBroken = true;
    }
    // Asked after the loop, so a mesh adds one problem however many of its keyframes are broken.
    if (isBroken)
        KV_RecordProblems::add("Entity : " + entity +
                               " has a broken keyframe matrix! Contact a programmer immediately!!");
}

} // namespace

void KV_Mesh::saveEntitySpecificData(R_MemoryFile& file) const {
    file.createChunk(0, KAVRO_MESH_VERSION);
    file << m_bFlipped;
    file << static_cast<unsigned>(m_vertices.size());
    for (const KV_Vertex& vertex : m_vertices) vertex.save(file);

    // What has no ring yet is still being drawn.
    const auto finished = [](const KV_Polygon& polygon) { return !polygon.m_edges.empty(); };
    // Loading reads exactly as many polygons as this count says, so it has to use the same test as
    // the loop below.
    file << static_cast<unsigned>(std::count_if(m_polygons.begin(), m_polygons.end(), finished));
    for (const KV_Polygon& polygon : m_polygons)
        if (finished(polygon)) polygon.save(file);

    file << m_bDynamic;
    if (m_bDynamic) m_animation.saveAnimations(file);
    m_meshProperties.save(file);
    file << isTrigger();
    if (isTrigger()) m_pTriggerProperties->save(file);
    file.closeChunk();
}

void KV_Mesh::loadEntitySpecificData(R_MemoryFile& file) {
    R_MemoryFile::Chunk data = KV_takeRecord(file, KAVRO_MESH_VERSION);
    const unsigned version = data.getVersion();
    m_polygons.clear();
    m_vertices.clear();

    unsigned count;
    data >> m_bFlipped >> count;
    // Vertices come before polygons: the edges hold indices into them, and isCorner takes its size
    // from them.
    for (; count > 0; --count) addVertex()->load(data);
    bool exits = false; // their partners are found when the whole level has been read
    std::vector<bool> isCorner(m_vertices.size());
    for (data >> count; count > 0; --count) {
        KV_Polygon* polygon = addPolygon();
        polygon->load(data);
        exits = exits || polygon->m_exitDestinationIndex != KV_Polygon::NON_EXIT_INDEX;
        // In a closed ring each corner starts one edge, so the first index of every edge is enough
        // to find them all.
        for (const KV_Edge& edge : polygon->m_edges) isCorner[edge.index(0)] = true;
    }
    // Older versions have kept the corners of faces that had gone.
    if (std::ranges::find(isCorner, false) != isCorner.end()) removeUnusedVertices();

    data >> m_bDynamic;
    if (m_bDynamic) {
        m_animation.loadAnimations(data);
        reportBrokenKeyframes(*this);
        if (!hasFSM()) {
            KV_RecordProblems::add(
                "The mesh : " + getName() +
                " is dynamic but no FSM was stored with it! Creating an empty FSM for it!");
            createFSM();
        }
        // The handler needs an FSM to go into, so a missing one has been created just before.
        accessFSM()->createMessageHandler("DO_MovedToInvalidPositionEnds");
    }
    m_meshProperties.load(data, static_cast<int>(version));
    if (m_bDynamic)
        m_meshProperties.setAndCheckPhysicalMaterial();
    else
        m_meshProperties.physicalMaterial.clear();

    bool trigger = false;
    // Chunks before version 3 hold no trigger flag, and reading one would shift all that follows.
    if (version >= 3) data >> trigger;
    m_pTriggerProperties.reset(trigger ? new KV_TriggerProperties : nullptr);
    if (trigger) m_pTriggerProperties->load(data);

    // What older versions did not know yet.
    if (trigger && version <= 6 && getDocument())
        for (KV_Polygon& polygon : m_polygons)
            polygon.setMaterial(getDocument()->getMaterials()->getDefaultMaterial());
    if (version <= 7 && (m_bDynamic || trigger || exits)) accessGeneralProperties()->gameplayCritical = true;
    if (version <= 8 && !m_bDynamic) m_meshProperties.initStaticMeshCollisionFlags();
    // This has to follow the static defaults above. A static mesh with an exit from version 7 is
    // made gameplay critical, gets the static flags, and then has these three switched on whatever
    // the defaults were.
    if (exits)
        m_meshProperties.collisions = m_meshProperties.bulletCollisions =
            m_meshProperties.characterCollisions = true;
}
