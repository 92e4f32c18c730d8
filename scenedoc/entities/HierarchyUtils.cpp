/*
 * Answers questions about the entity tree: where a path leads, which room, prefab or level an
 * entity belongs to, which picture the editor shows for it, and whether a level can be exported.
 * Many answers come from climbing parent links or scanning the children of the level's root. The
 * search for a room goes from cheap to exact: the hint's own room, then the bounding boxes of the
 * others, then the solid that a room encloses.
 */
#include "scenedoc/entities/HierarchyUtils.h"

#include "scenedoc/document/Document.h"
#include "scenedoc/document/PerfCounter.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "scenedoc/fsm/FSMFunctors.h"
#include "scenedoc/geometry/BSPTree.h"

#include <algorithm>

namespace KV_HierarchyUtils {

std::uint64_t g_GlobalPerfCounter = 0;
std::uint32_t g_callCount = 0;

namespace {

using Vector = M_Vector3d;

// The nearest one above the entity that passes.
template <class Condition> KV_LevelEntity* findAbove(const KV_LevelEntity* entity, Condition&& condition) {
    KV_LevelEntity* parent = entity->getParent();
    while (parent && !condition(parent)) parent = parent->getParent();
    return parent;
}

bool isPrefabContent(const KV_LevelEntity* entity) { return entity->getEntityId() == KV_TYPE_PREFAB_CONTENT; }

bool roomContains(KV_LevelEntity* entity, const Vector& position) {
    // This test comes first because it also turns away null and proves the type that the cast
    // below relies on. A room without a solid contains nothing.
    if (!isRoom(entity)) return false;
    const KV_BSPTree* const solid = static_cast<KV_LevelEntityMesh*>(entity)->getBoundingBSP();
    return solid && solid->inside(position);
}

// Far quicker than by the room's walls, which decide: rounding must not count here.
bool boxContains(const KV_LevelEntity* entity, const Vector& position) {
    // A place at 5.005 still passes for a box that ends at 5. Letting too many through costs no
    // more than an exact test, while turning one away here would lose its room.
    constexpr double margin = 0.01;
    for (int axis = 0; axis < 3; ++axis)
        if (position[axis] < entity->getBBoxMin()[axis] - margin ||
            position[axis] > entity->getBBoxMax()[axis] + margin)
            return false;
    return true;
}

} // namespace

// Paths

KV_LevelEntity* mapNameToObject(const R_StringI& path, const KV_LevelEntity** lastReached,
                                const KV_LevelEntity* context) {
    const KV_PerfCounter timer(&g_GlobalPerfCounter);
    ++g_callCount;
    const KV_LevelEntity* unwanted;
    // A reference to the caller's pointer, so each step below is seen outside at once and the last
    // entity reached is still known when a name is not found.
    const KV_LevelEntity*& reached = lastReached ? *lastReached : unwanted;

    reached = context;
    if (path == "this") return const_cast<KV_LevelEntity*>(context);
    // A path that starts with "::" begins at the level's root. So does one asked from an entity
    // without a parent. An empty path takes no step and yields the starting point.
    if (!context->getParent() || path.compare(0, 2, "::") == 0) {
        if (const KV_LevelEntity* level = getLevel(context)) reached = level;
        while (reached->getParent()) reached = reached->getParent(); // of a tree that belongs to no document
    }
    // In "::Room::Door" the first pass skips to 2 and takes "Room" up to 6, the second skips to 8
    // and takes "Door" up to 12, the length. The minimum turns a failed search into that length.
    for (std::size_t at = 0; at < path.size();) {
        if (path.compare(at, 2, "::") == 0) at += 2;
        const std::size_t end = std::min(path.find("::", at), path.size());
        const R_StringI component = path.substr(at, end - at);
        if (component == "parent") {
            reached = reached->getParent();
            if (!reached) return nullptr;
        } else {
            const KV_LevelEntity* child = reached->hasChildNamed(component.c_str());
            if (!child) return nullptr;
            reached = child;
        }
        at = end;
    }
    return const_cast<KV_LevelEntity*>(reached);
}

const char* getFullyQualifiedName(const KV_LevelEntity* entity) {
    static std::string name;
    static std::vector<const KV_LevelEntity*> chain;
    chain.clear();
    for (; entity->getParent(); entity = entity->getParent()) chain.push_back(entity);
    name.clear();
    for (auto i = chain.rbegin(); i != chain.rend(); ++i) name.append("::").append((*i)->getName());
    return name.c_str();
}

// Places in the tree

KV_KavroLevel* getLevel(const KV_LevelEntity* entity) {
    return entity && entity->getDocument() ? entity->getDocument()->accessLevel() : nullptr;
}

KV_LevelEntity* getTopLevelParent(const KV_LevelEntity* entity) {
    if (!entity->getParent()) return nullptr;
    while (entity->getParent()->getParent()) entity = entity->getParent();
    return const_cast<KV_LevelEntity*>(entity);
}

KV_LevelEntity* getRoomContaining(const KV_LevelEntity* entity) {
    KV_LevelEntity* top = getTopLevelParent(entity);
    return isRoom(top) ? top : nullptr;
}

KV_LevelEntity* getRoomContainingPosition(const Vector& position, const KV_LevelEntity* hint,
                                          const Vector& side) {
    KV_LevelEntity* const likely = hint ? getTopLevelParent(hint) : nullptr;
    const KV_KavroLevel* const level = getLevel(hint);
    // The place shifted to the wanted side is tried in full before the bare position, so a point
    // on a shared floor goes to that side. The second round catches points that the shift pushed
    // out of their room, as under a ceiling. Without a hint there is neither a likely room nor a
    // level, and the answer is null.
    for (const Vector& place : {position + side, position}) {
        if (roomContains(likely, place)) return likely;
        if (!level) continue;
        for (KV_LevelEntity* entity : level->getTopLevelChildren())
            if (entity != likely && boxContains(entity, place) && roomContains(entity, place)) return entity;
    }
    return nullptr;
}

KV_LevelEntity* getRoomForEntity(const KV_LevelEntity* entity, const Vector& position,
                                 const KV_LevelEntity* hint) {
    const KV_EntityTypeId type = entity->getEntityId();
    const bool isLamp = type == KV_TYPE_DYN_POINTLIGHT || type == KV_TYPE_FLARE;
    const Vector above(0, 0.001, 0);
    // Take a floor at height 3. A lamp there that belongs to the room below finds 3.001 outside
    // its own room and is looked up at 2.999; one that belongs to the room above finds 3.001
    // inside and is looked up there.
    const bool hangs = isLamp && !roomContains(getTopLevelParent(entity), position + above);
    return getRoomContainingPosition(position, hint, hangs ? -above : above);
}

Vector getMiddle(const KV_LevelEntity* entity) {
    Vector sum;
    std::size_t corners = 0;
    if (const auto* const mesh = dynamic_cast<const KV_Mesh*>(entity))
        for (const KV_Polygon& polygon : mesh->m_polygons) {
            for (const KV_Edge& edge : polygon.m_edges) sum += edge.getLocal(0);
            corners += polygon.m_edges.size();
        }
    if (const auto* const triMesh = dynamic_cast<const KV_LevelEntityTriMesh*>(entity)) {
        for (const KV_TMVertex& vertex : triMesh->getVertices()) sum += vertex.m_position;
        corners = triMesh->getVertices().size();
    }
    return corners ? sum / static_cast<double>(corners) : sum;
}

bool isRoom(const KV_LevelEntity* entity) {
    // The cast yields null for null and for other kinds, so callers may pass what
    // getTopLevelParent returns without a test.
    const auto* mesh = dynamic_cast<const KV_LevelEntityMesh*>(entity);
    return mesh && mesh->isRoom();
}

int getEntityDepth(const KV_LevelEntity* entity) {
    int depth = 0;
    while ((entity = entity->getParent())) ++depth;
    return depth;
}

KV_LevelEntity* getFirstSelectedParent(const KV_LevelEntity* entity, const KV_Selection* selection) {
    return findAbove(entity, [=](const KV_LevelEntity* parent) { return selection->isInSelection(parent); });
}

KV_LevelEntity* getFirstNonSelectedParent(const KV_LevelEntity* entity, const KV_Selection* selection) {
    return findAbove(entity, [=](const KV_LevelEntity* parent) { return !selection->isInSelection(parent); });
}

const KV_MeshInterface* getFirstDynamicParentOrSelf(const KV_LevelEntity* entity) {
    for (; entity; entity = entity->getParent()) {
        const auto* mesh = dynamic_cast<const KV_MeshInterface*>(entity);
        if (mesh && mesh->isDynamic()) return mesh;
    }
    return nullptr;
}

// Prefabs

KV_LevelEntityPrefab* findParentPrefab(const KV_LevelEntity* entity) {
    // A prefab is its own answer, even when it lies inside another one. Anything else goes to the
    // nearest content node, itself included, whose parent is the prefab. Outside a prefab the
    // pointer becomes null and passes through the cast as null.
    if (entity->getEntityId() != KV_TYPE_PREFAB) {
        if (!isPrefabContent(entity)) entity = findAbove(entity, isPrefabContent);
        if (entity) entity = entity->getParent();
    }
    return const_cast<KV_LevelEntityPrefab*>(dynamic_cast<const KV_LevelEntityPrefab*>(entity));
}

KV_LevelEntityPrefab* getParentPrefab(const KV_LevelEntity* entity, bool editable) {
    KV_LevelEntityPrefab* prefab = findParentPrefab(entity);
    return prefab && prefab->isEditable() == editable ? prefab : nullptr;
}

bool isNonEditablePrefabContent(const KV_LevelEntity* entity) {
    if (isPrefabContent(entity)) return true;
    // The prefab is looked up from the content node and not from the entity. For a prefab nested
    // in another, findParentPrefab would return the nested one, whereas the enclosing one decides
    // here.
    const KV_LevelEntity* content = findAbove(entity, isPrefabContent);
    return content && !getParentPrefab(content, true);
}

void gatherReferencedPrefabs(const KV_Document* document, std::set<const KV_LevelEntity*>& prefabs) {
    GatherReferencedPrefabs gather(&prefabs);
    for (KV_ConstPreIterator i = document->getLevel()->createConstIterator(); !i.end(); ++i) gather(*i);
}

// For the editor

int getImageIndex(const KV_LevelEntity* entity, bool plain, int& overlay) {
    int index = entity->getImageIndex();
    const auto* mesh = dynamic_cast<const KV_MeshInterface*>(entity);
    if (entity->getEntityId() == KV_TYPE_MESH) {
        if (mesh->isDynamic())
            index = KV_PICTURE_DYNAMIC_MESH;
        else if (static_cast<const KV_LevelEntityMesh*>(entity)->isTrigger())
            index = KV_PICTURE_TRIGGER_MESH;
        else if (isRoom(entity))
            index = KV_PICTURE_ROOM;
    } else if (entity->getEntityId() == KV_TYPE_TRI_MESH && mesh->isDynamic()) {
        index = KV_PICTURE_DYNAMIC_TRI_MESH;
    }
    // The overlay is left as the caller set it.
    if (plain) return index;

    // The image list holds every picture again for hidden entities, and all of these again for closed
    // prefabs.
    if (!entity->isVisible()) index += KV_EntityPictureCount;
    // With N pictures, picture 3 becomes 3 + N when hidden, 3 + 2N in a closed prefab and 3 + 3N
    // when both apply.
    if (getParentPrefab(entity, false)) index += 2 * KV_EntityPictureCount;
    // The entity's own switch is asked first because the subtree tests include the entity. The
    // sums stay distinct from 0 to 8: exclusion inherited from above and regrouping switched on
    // here give 2 + 3 = 5.
    overlay = entity->isExcludedFromGame() ? 1 : entity->isInExcludedFromGameSubtree() ? 2 : 0;
    overlay += entity->isExportRegroupingEnabled() ? 3 : entity->isInExportRegroupingEnabledSubtree() ? 6 : 0;
    return index;
}

void calculateBoundingBoxLocal(const KV_MeshInterface* mesh, Vector& min, Vector& max) {
    KV_LevelEntity::clearBoundingBox(min, max);
    if (const auto* polygonMesh = dynamic_cast<const KV_Mesh*>(mesh)) {
        min = polygonMesh->getObjectBBoxMin();
        max = polygonMesh->getObjectBBoxMax();
    } else if (const auto* triMesh = dynamic_cast<const KV_LevelEntityTriMesh*>(mesh)) {
        min = triMesh->getObjectBBoxMin();
        max = triMesh->getObjectBBoxMax();
    }
}

static std::vector<const KV_LevelEntity*> findEntitiesWithoutRoom(const KV_Document* document,
                                                                  bool selectionOnly) {
    std::vector<const KV_LevelEntity*> found;
    for (const KV_LevelEntity* entity : document->getLevel()->getTopLevelChildren())
        if (entity->getEntityId() != KV_TYPE_PLAYER && (!selectionOnly || entity->selected()) &&
            !isRoom(entity))
            found.push_back(entity);
    return found;
}

bool areAllTopLevelEntitiesRooms(const KV_Document* document, bool selectionOnly, int& notRooms) {
    notRooms = static_cast<int>(findEntitiesWithoutRoom(document, selectionOnly).size());
    return notRooms == 0;
}

// Its faces look at what it encloses, as those of a room do.
static bool looksInwards(const KV_Mesh& mesh) {
    const Vector middle = (mesh.getObjectBBoxMin() + mesh.getObjectBBoxMax()) / 2;
    double volume = 0;
    for (const KV_Polygon& polygon : mesh.m_polygons) {
        if (polygon.m_edges.empty()) continue;
        const Vector corner = polygon.m_edges.front().getLocal(0);
        Vector area;
        // The cross products of a fan from the first corner add up to a vector twice as long as
        // the area is large.
        for (const KV_Edge& edge : polygon.m_edges)
            area += (edge.getLocal(0) - corner) ^ (edge.getLocal(1) - corner);
        // Adds twice the area times the height over the middle, negative when the normal points
        // back at it. A cube of side 2 gives 1 * 8 for each of six faces, so 48 with unit normals
        // outwards and -48 inwards. That is six times the volume, but the sign is what counts.
        volume += (corner - middle).dot(polygon.m_normal) * area.length();
    }
    return volume < 0;
}

std::vector<std::string> describeEntitiesWithoutRoom(const KV_Document* document, bool selectionOnly) {
    std::vector<std::string> lines;
    for (const KV_LevelEntity* entity : findEntitiesWithoutRoom(document, selectionOnly)) {
        const auto* const mesh = dynamic_cast<const KV_LevelEntityMesh*>(entity);
        // These entities have failed isRoom, so a static mesh that looks inwards is shaped like a
        // room but lacks exits. Dynamic and trigger meshes get the other advice whatever their
        // shape.
        const bool isClosedRoom = mesh && !mesh->isDynamic() && !mesh->isTrigger() && looksInwards(*mesh);
        // The name is copied into the line before the next pass overwrites the shared buffer.
        lines.push_back(getFullyQualifiedName(entity) +
                        std::string(isClosedRoom
                                        ? " is a room without an exit: a portal has to lead to the next room."
                                        : " is not grouped to a room: drag it onto its room in the tree."));
    }
    return lines;
}

bool canExportLevelOrSelection(const KV_Document* document, bool selectionOnly, std::string& message) {
    int notRooms;
    if (!areAllTopLevelEntitiesRooms(document, selectionOnly, notRooms)) {
        message = std::string("Can't export. ") + (selectionOnly ? "The selection has " : "There are ") +
                  std::to_string(notRooms) + " top level entities that are not grouped to a room!";
        return false;
    }
    // The check above looks at direct children of the root. A selected entity further down passes
    // it unseen, so the selection is asked too.
    if (selectionOnly && !document->getSelection()->areAllSelectedParantedToSelectedRoom()) {
        message =
            "Can't export. There are entities selected that are not grouped to a room, which is selected!";
        return false;
    }
    return true;
}

} // namespace KV_HierarchyUtils
