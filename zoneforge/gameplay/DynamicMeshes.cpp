/*
 * Writes the meshes that move into the level's body: switches, geometry, collision and animations.
 * Parts that twinKeyOf finds equal get one number and share what the first of them wrote.
 * makeDynamicShapes and writeDynamicMeshes take the meshes from findDynamicMeshes in the same
 * order and compare them by the same key, so a shape is made for just those parts whose collision
 * is written later. The state machines must have been numbered before, since each mesh is written
 * with the number of its own.
 */
#include "zoneforge/gameplay/DynamicMeshes.h"

#include "scenedoc/animation/AnimationInterface.h"
#include "scenedoc/document/SharedDB.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "scenedoc/entities/MeshInterface.h"
#include "scenedoc/entities/MeshProperties.h"
#include "scenedoc/geometry/Polygon.h"
#include "zoneforge/export/LevelExport.h"
#include "zoneforge/export/Placement.h"
#include "zoneforge/geometry/RenderGeometry.h"
#include "zoneforge/geometry/RenderMesh.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <set>
#include <tuple>

namespace zoneforge {
namespace {

// The same part of the same kind of prefab, whose geometry the file holds once. One that was changed in the
// level, or is older than the prefab's file, looks different and has its own.
struct Twins {
    // Doubles as the mark of a fresh entry, which the lookup in the map creates on its own.
    int index = -1; // until the first one is written
    M_Vector3 centre;
    bool hasLightmaps = false;
};
using TwinKey = std::tuple<R_StringI, R_StringI, std::string>; // the prefab's type, the path within it, look

// All that the geometry of a moving object is made from, but for its place and its lightmaps.
std::string describeLook(const LevelExport& level, const KV_LevelEntity* object) {
    // Serves only for comparison: two parts are twins when these bytes are the same from first to
    // last.
    R_MemoryFile look(8192);
    // Takes the bytes of each value as they lie in memory; a pointer counts by its address, not by
    // what it points to.
    const auto add = [&look](const auto&... values) { (look.write(&values, sizeof values), ...); };
    // Two parts may look the same and still collide differently, so both sets of meshes count.
    for (const bool forCollision : {false, true}) {
        const auto meshes = level.objects.gatherExportedMeshes(object, forCollision);
        const RenderGeometry geometry = collectPolygons(level, *object, meshes);
        for (const TessVertex& vertex : geometry.vertices)
            add(vertex.position, vertex.normal, vertex.texture, vertex.detail);
        for (const TessTriangle& triangle : geometry.triangles)
            add(triangle.corners, triangle.maxEdgeLength, triangle.polygon->getMaterial());
        for (const KV_LevelEntity* mesh : meshes) {
            KV_MeshProperties properties = dynamic_cast<const KV_MeshInterface*>(mesh)->getMeshProperties();
            // Changes a copy, not the document. Parts that differ only in this switch remain twins
            // and share their collision; the writer decides whether they can share the mesh too.
            properties.useLightmaps = false;
            properties.save(look);
            const auto* const triMesh = dynamic_cast<const KV_LevelEntityTriMesh*>(mesh);
            if (!triMesh) continue;
            // Relative to the object, so that its own place in the level makes no difference.
            add(getPlacementIn(mesh, object));
            for (const KV_TMVertex& vertex : triMesh->getVertices())
                add(vertex.m_position, vertex.m_normal, vertex.m_texture);
            for (const KV_TMTriangle& triangle : triMesh->getTriangles())
                add(triangle.m_vertices, triangle.getMaterial());
        }
    }
    // The size must be given, as the bytes may contain zeros that would end a plain string.
    return {reinterpret_cast<const char*>(look.getAddress()), look.getSize()};
}

// Without a key a part shares nothing: it is written in full and gets -1 for its number.
std::optional<TwinKey> twinKeyOf(const LevelExport& level, const KV_LevelEntity* mesh) {
    const KV_LevelEntityPrefab* const prefab = KV_HierarchyUtils::findParentPrefab(mesh);
    if (!prefab) return {};
    // Each plays its own pictures, also those of parts that move along.
    if (std::ranges::any_of(level.objects.gatherExportedMeshes(mesh, false), hasAnimatedTextures)) return {};
    // Cuts the prefab's own name off the front. If that has 9 characters, the path is what follows
    // the ninth in the mesh's name, and so is equal in each copy of the prefab.
    const std::size_t prefabPath = std::strlen(KV_HierarchyUtils::getFullyQualifiedName(prefab));
    const R_StringI path(KV_HierarchyUtils::getFullyQualifiedName(mesh));
    return TwinKey(R_StringI(prefab->getPrefabType().c_str()), path.substr(prefabPath),
                   describeLook(level, mesh));
}

// A keyframe of that name comes before the matrix remembered in the animation, which serves when
// there is none. Either is then carried over into the space of the moving parent, or of the level
// if there is no such parent.
M_Matrix4x3 findFrame(const KV_AnimationInterface& animated, const std::string& name,
                      const M_Matrix4x3& remembered, const M_Matrix4x3d& toParent) {
    const KV_Keyframe* const frame = animated.getKeyframes() ? animated.getKeyframes()->find(name) : nullptr;
    return M_Matrix4x3((frame ? frame->getMatrix() : M_Matrix4x3d(remembered)) * toParent);
}

// A mesh that cannot be animated, or has no animations, still writes a count of 0.
void writeAnimations(LevelExport& level, const KV_LevelEntity* mesh, const M_Matrix4x3d& toParent) {
    const auto* const animated = dynamic_cast<const KV_AnimationInterface*>(mesh);
    const KV_MeshAnimations* const animations = animated ? animated->getAnimations() : nullptr;
    R_MemoryFile& body = level.body;
    body << (animations ? animations->getCount() : 0);
    if (!animations) return;
    for (const auto& [name, animation] : *animations) {
        body << level.pool.writeString(name.c_str()) << float(animation->getLength())
             << findFrame(*animated, animation->getStartFrame(), animation->getStartMatrix(), toParent)
             << findFrame(*animated, animation->getEndFrame(), animation->getEndMatrix(), toParent);
        animation->getPositionGraph()->writeCurveStream(body);
        animation->getRotationGraph()->writeCurveStream(body);
        // The mesh has a state machine here, because findDynamicMeshes passes over those without.
        // These handlers are written nowhere else: writeOtherHandlers leaves them out.
        const E_FSM::MessageHandler* const handler =
            mesh->getFSM()->getMessageHandler("Animation(" + name + ")");
        // Three positions follow each animation, in this order. Without a handler or an entry for
        // the key, the pointer stays null and an empty list is written.
        for (const char* key : {"Leave1st", "Enter1st", "Enter2nd"}) {
            const E_FSM::Messages* messages = nullptr;
            if (handler)
                if (const auto found = handler->sendOnState.find(key); found != handler->sendOnState.end())
                    messages = &found->second;
            body << writePoolMessageList(level, messages);
        }
    }
}

class DynamicMeshWriter {
public:
    explicit DynamicMeshWriter(LevelExport& level) : m_level(level) {}

    void write(const KV_LevelEntity* mesh) {
        const KV_MeshProperties& properties =
            dynamic_cast<const KV_MeshInterface*>(mesh)->getMeshProperties();
        R_MemoryFile& body = m_level.body;
        int parent, material = -1;
        // Only the matrix is used here. The parent's number is written by writeMachine, with the
        // mesh's state machine.
        const M_Matrix4x3d toParent = calculateObjectToParent(m_level, mesh, parent);
        KV_SharedDB::instance()->getPhysicalMaterialContainer()->findIndexByName(
            properties.physicalMaterial.c_str(), material);
        body << m_level.stateMachines.at(mesh) << properties.useLightmaps << properties.pointlightsAffect
             << properties.continuousUpdate << properties.bulletCollisions << properties.characterCollisions
             << properties.blockExplosions << properties.noDecals << properties.elevator << material;

        const std::optional<TwinKey> key = twinKeyOf(m_level, mesh);
        Twins* const twins = key ? &m_twins[*key] : nullptr;
        const bool isFirst = !twins || twins->index < 0;
        // Numbers are given in the order of writing, from 0. A part without a key always counts as
        // first but takes no number.
        if (twins && isFirst) twins->index = m_sharedCount++;
        // What has lightmaps cannot show another's, and they are not for what the game lights.
        const bool hasOwnMesh = isFirst || properties.useLightmaps || twins->hasLightmaps;
        // The flag tells of a later twin that brings its own mesh all the same. If the first has
        // no lightmaps, a second one with them writes 0 and true, and a third without them 0 and
        // false.
        body << (twins ? twins->index : -1) << (!isFirst && hasOwnMesh);

        M_Vector3 centre;
        // Otherwise two default vectors and the first twin's centre take the place of a mesh.
        if (hasOwnMesh)
            centre = writeDynamicMesh(m_level, *mesh, m_level.objects.gatherExportedMeshes(mesh, false));
        else
            body << M_Vector3() << M_Vector3() << twins->centre;
        // Later twins leave this alone, even with a mesh of their own, since sharing always refers
        // to the first.
        if (twins && isFirst) {
            twins->centre = centre;
            twins->hasLightmaps = properties.useLightmaps;
        }
        // Once for all twins, also for those with their own mesh, as lightmaps do not change how a
        // part collides.
        if (isFirst) m_level.collision.writeDynamicObject(m_level, *mesh);
        writeAnimations(m_level, mesh, toParent);
    }

private:
    LevelExport& m_level;
    std::map<TwinKey, Twins> m_twins;
    int m_sharedCount = 0;
};

// Whoever changes this choice must keep it in step with isExported in the state machines, which
// has to number each mesh found here.
std::vector<const KV_LevelEntity*> findDynamicMeshes(const LevelExport& level) {
    std::vector<const KV_LevelEntity*> meshes;
    level.objects.visit([&](const KV_LevelEntity* entity) {
        const auto* const mesh = dynamic_cast<const KV_MeshInterface*>(entity);
        if (mesh && mesh->isDynamic() && entity->hasFSM()) meshes.push_back(entity);
    });
    return meshes;
}

} // namespace

void makeDynamicShapes(LevelExport& level) {
    std::set<TwinKey> made;
    for (const KV_LevelEntity* mesh : findDynamicMeshes(level)) {
        std::optional<TwinKey> key = twinKeyOf(level, mesh);
        // The key may be moved away, as nothing reads it afterwards.
        if (key && !made.insert(std::move(*key)).second) continue;
        // The centre comes from the meshes that are seen, the shape around it from those that
        // collide.
        const M_Vector3 centre = findCentre(level, *mesh, level.objects.gatherExportedMeshes(mesh, false));
        level.collision.makeConvex(level, CollisionMode::DynamicObject, *mesh,
                                   level.objects.gatherExportedMeshes(mesh, true), centre);
    }
}

void writeDynamicMeshes(LevelExport& level) {
    const std::vector<const KV_LevelEntity*> meshes = findDynamicMeshes(level);
    level.body << int(meshes.size());
    DynamicMeshWriter writer(level);
    for (const KV_LevelEntity* mesh : meshes) writer.write(mesh);
}

} // namespace zoneforge
