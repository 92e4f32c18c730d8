/*
 * Decides which entities take part in an export, which room each belongs to and which meshes make
 * up an object. The constructor numbers the whole tree; the sets of misplaced entities sort by
 * these numbers, so reports follow the tree. Rooms must be registered with setRoomIndex before
 * anything asks for its room, since only registered ones are found. A search that fails is
 * remembered in those sets, and listRoomContainmentErrors turns them into text later. Asking for a
 * room can therefore add an error to the report.
 */
#include "zoneforge/export/ObjectSelection.h"

#include "outside/commonstore/Records.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "zoneforge/export/Placement.h"

#include <algorithm>

namespace zoneforge {

// The options are kept by reference and must outlive this object. Both sets compare through the
// pointer given here, so a copy of the selection would still sort by the original's numbers.
ObjectSelection::ObjectSelection(const KV_Document& document, const ExportOptions& options)
    : m_level(document.getLevel()), m_options(options), m_outsideBSP(InTreeOrder{this}),
      m_notContained(InTreeOrder{this}),
      m_defaultExitMaterial(document.getMaterials()->getDefaultMaterial()) {
    m_level->visitTree([&](const KV_LevelEntity* entity) {
        // Entities get 0, 1, 2 and so on as visitTree meets them. An entity from outside this tree
        // has no number, and getTreeOrder throws for it.
        const int order = int(m_treeOrder.size());
        m_treeOrder.emplace(entity, order);
    });
}

// Judges selection and importance by the entity alone, not by its parents. A selected child of an
// unselected parent passes here, yet visit doesn't reach it.
bool ObjectSelection::isExported(const KV_LevelEntity* entity) const {
    return entity && !entity->isInExcludedFromGameSubtree() && (!m_options.partial || entity->selected()) &&
           (!m_options.gameplayCriticalOnly || entity->isGameplayCritical());
}

void ObjectSelection::pushExportedChildren(const KV_LevelEntity* entity,
                                           std::vector<const KV_LevelEntity*>& waiting) const {
    // The lists are used as stacks: of the children A, B, C, the last is taken first, with all
    // that hangs below it, then B, then A.
    for (const KV_LevelEntity* child : entity->getChildren())
        if (isExported(child)) waiting.push_back(child);
}

// --- rooms

void ObjectSelection::setRoomIndex(const KV_Mesh* room, int index) { m_roomIndices[room] = index; }

const KV_Mesh* ObjectSelection::findRoomByHierarchy(const KV_LevelEntity* entity) {
    // Starts with the entity itself, so a room is found as its own room. The cast below holds
    // because setRoomIndex accepts nothing but a KV_Mesh.
    for (const KV_LevelEntity* at = entity; at; at = at->getParent())
        if (const auto room = m_roomIndices.find(at); room != m_roomIndices.end())
            return static_cast<const KV_Mesh*>(at);
    // A set, so an entity that several sections ask about is reported once.
    m_notContained.insert(entity);
    return nullptr;
}

// Regrouped objects belong to the room that they stand in, wherever they hang in the tree.
const KV_Mesh* ObjectSelection::findRoomOf(const KV_LevelEntity* entity) {
    // The middle is moved by the placement before the search for a room. A registered room found
    // this way wins. If none is found, the entity is noted as outside and the tree still decides;
    // if the room found isn't registered, the tree decides without a note.
    if (entity->isInExportRegroupingEnabledSubtree()) {
        const KV_LevelEntity* const room = KV_HierarchyUtils::getRoomForEntity(
            entity, KV_HierarchyUtils::getMiddle(entity) * getPlacement(entity), entity);
        if (m_roomIndices.count(room)) return static_cast<const KV_Mesh*>(room);
        if (!room) m_outsideBSP.insert(entity);
    }
    return findRoomByHierarchy(entity);
}

int ObjectSelection::roomIndexOf(const KV_LevelEntity* entity) { return roomIndexOfMesh(findRoomOf(entity)); }

int ObjectSelection::roomIndexOfMesh(const KV_LevelEntity* entity) const {
    // Uses find, since operator[] would register the entity as room 0. Null isn't registered and
    // gives -1, which roomIndexOf relies on.
    const auto room = m_roomIndices.find(entity);
    return room == m_roomIndices.end() ? -1 : room->second;
}

void ObjectSelection::listRoomContainmentErrors(std::vector<std::string>& lines) const {
    // Adds nothing when all is well, because hasErrors takes any line for an error.
    if (m_outsideBSP.empty() && m_notContained.empty()) return;
    const auto list = [&](const char* title, const auto& entities) {
        lines.insert(lines.end(), {title, ""});
        for (const KV_LevelEntity* entity : entities) lines.push_back(getEntityPath(entity));
    };
    lines.insert(lines.end(), {"ROOM CONTAINMENT ERRORS", ""});
    if (!m_outsideBSP.empty()) list("Following objects are outside of any room's BSP:", m_outsideBSP);
    if (!m_outsideBSP.empty() && !m_notContained.empty()) lines.push_back("");
    if (!m_notContained.empty()) list("Following objects are not contained in any room:", m_notContained);
    lines.insert(lines.end(), {"", ""});
}

// --- meshes and their materials

static bool isTriggerMesh(const KV_LevelEntity* entity) {
    const auto* const mesh = dynamic_cast<const KV_Mesh*>(entity);
    return mesh && mesh->isTrigger();
}

static bool isPrefab(const KV_LevelEntity* entity) {
    return entity->getEntityId() == KV_TYPE_PREFAB || entity->getEntityId() == KV_TYPE_PREFAB_CONTENT;
}

// Walks down from the root, which may itself be dynamic or a trigger; such meshes further down are
// objects of their own and end the walk there. Prefabs are passed through without being listed.
// With room > prefab > wall both room and wall are found, but a mesh below a lamp is not.
std::vector<const KV_LevelEntity*> ObjectSelection::gatherExportedMeshes(const KV_LevelEntity* root,
                                                                         bool forCollision) const {
    std::vector<const KV_LevelEntity*> meshes, waiting;
    if (isExported(root)) waiting.push_back(root);
    while (!waiting.empty()) {
        const KV_LevelEntity* const entity = waiting.back();
        waiting.pop_back();
        const auto* const mesh = dynamic_cast<const KV_MeshInterface*>(entity);
        const bool belongs = mesh && (entity == root || (!mesh->isDynamic() && !isTriggerMesh(entity)));
        if (belongs) {
            const KV_MeshProperties& properties = mesh->getMeshProperties();
            // A mesh that fails this test is left out itself, but its children are still visited.
            if (forCollision ? properties.collisions : !properties.doNotRender) meshes.push_back(entity);
        } else if (!isPrefab(entity)) {
            continue;
        }
        pushExportedChildren(entity, waiting);
    }
    return meshes;
}

// Follows gatherExportedMeshes upwards: prefabs are skipped, and the first other entity above must
// be a mesh that isn't a trigger. A mesh in a prefab directly below the level is lost, the same
// prefab inside a room is not.
bool ObjectSelection::isLost(const KV_LevelEntity* entity) const {
    const auto* const mesh = dynamic_cast<const KV_MeshInterface*>(entity);
    if (!mesh || mesh->isDynamic() || isTriggerMesh(entity)) return false;
    const KV_LevelEntity* above = entity->getParent();
    if (above == m_level) return !dynamic_cast<const KV_LevelEntityMesh*>(entity); // or it is a room
    while (isPrefab(above)) above = above->getParent();
    return !dynamic_cast<const KV_MeshInterface*>(above) || isTriggerMesh(above);
}

static bool isWall(const KV_Material* material) {
    const X_SharedDBSurfaceMaterial* const surface =
        material ? material->getX_SharedDBSurfaceMaterial() : nullptr;
    // To stand in for a closed opening, a material has to be drawn, stop the player and not be
    // see-through.
    return surface && surface->drawPolygons() && surface->playerCollides() && !material->isAlpha();
}

const KV_Material* ObjectSelection::getPolygonMaterial(const KV_Polygon& polygon) const {
    // An exit without a destination counts as closed too, as isExported is false for null.
    if (!polygon.isExitPolygon() || isExported(polygon.getExitDestinationMesh()))
        return polygon.getMaterial();
    if (m_defaultExitMaterial) return m_defaultExitMaterial;
    for (const KV_Polygon& wall : polygon.getParent()->m_polygons)
        if (isWall(wall.getMaterial())) return wall.getMaterial();
    // Neither a default material nor a suitable one in the room: callers have to expect null.
    return nullptr;
}

const KV_LevelEntity* findDynamicMeshAncestor(const KV_LevelEntity* entity) {
    for (; entity; entity = entity->getParent())
        if (const auto* const mesh = dynamic_cast<const KV_MeshInterface*>(entity); mesh && mesh->isDynamic())
            return entity;
    return nullptr;
}

bool usesDetailTexture(const KV_Material& material) {
    return material.hasDetailTexture() && material.getBlendType() == BLEND_DETAIL;
}

bool hasAnimatedTextures(const KV_LevelEntity* entity) {
    const auto isAnimated = [](const auto& surface) {
        // More than one diffuse texture counts as an animation, and a single such surface is
        // enough for the whole entity.
        return surface.getMaterial() && surface.getMaterial()->getDiffuseTextures().size() > 1;
    };
    if (const auto* const mesh = dynamic_cast<const KV_Mesh*>(entity))
        return std::ranges::any_of(mesh->m_polygons, isAnimated);
    const auto* const triMesh = dynamic_cast<const KV_LevelEntityTriMesh*>(entity);
    return triMesh && std::ranges::any_of(triMesh->getTriangles(), isAnimated);
}

// --- names

std::string getEntityPath(const KV_LevelEntity* entity) {
    std::string path;
    // Builds the path from the end: "::Lamp", "::Group::Lamp", "::Room::Group::Lamp". The top
    // entity has no parent and is left out, so its own path is empty.
    for (; entity->getParent(); entity = entity->getParent())
        path = "::" + std::string(entity->getName().GetString()) + path;
    return path;
}

} // namespace zoneforge
