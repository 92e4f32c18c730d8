/*
 * Keeps a mesh's polygons, vertices and groups together as one entity of the scene, copies it for
 * undo, and switches it between static and dynamic. Changes to shape go through setGeometryDirty
 * or invalidateObject, which mark what was derived from the geometry as stale. Vertices are named
 * by their index in the list, so their order must hold while polygons refer to them. The exit
 * functions at the end search the polygons afresh on each call.
 */
#include "scenedoc/geometry/Mesh.h"

#include "scenedoc/entities/EntityTypes.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/fsm/FSM.h"
#include "scenedoc/geometry/VertexIndex.h"
#include "scenedoc/materials/Material.h"

#include <algorithm>
#include <cmath>

bool KV_Mesh::m_bRenderTriangles = false;

KV_Mesh::KV_Mesh() : KV_LevelEntity(KV_TYPE_MESH, KV_PICTURE_MESH) {
    accessGeneralProperties()->gameplayCritical = false; // until a designer says otherwise
}

KV_Mesh::KV_Mesh(KV_Document*) : KV_Mesh() {}

KV_Mesh::KV_Mesh(const KV_Mesh& other) : KV_Mesh() { *this = other; }

KV_Mesh& KV_Mesh::operator=(const KV_Mesh& other) {
    // Without this, clearing the polygons below would empty the source as well.
    if (this == &other) return *this;

    m_polygons.clear(); // while the document, which counts their lightmaps, is still theirs

    KV_LevelEntity::operator=(other);
    m_vertices = other.m_vertices;
    setGeometryDirty();
    m_bUVDirty = m_bLightingDirty = true;
    m_bFlipped = other.m_bFlipped;
    // It could still point to one of the polygons cleared above.
    m_pLastHitPolygon = nullptr;
    // The tree and the weld groups describe the old geometry, so they go rather than being copied.
    m_pBoundingBSP.reset();
    m_weldGroups.clear();
    m_meshProperties = other.m_meshProperties;
    m_bDynamic = other.m_bDynamic;
    m_animation = other.m_animation;
    copyPolygonsLocal(other.m_polygons, 0);

    // Undo puts a snapshot back into the mesh that it was taken from, and exits of other rooms lead here
    // again.
    auto copy = m_polygons.begin();
    // Walks both lists in step, so it relies on the copies standing in the same order as their
    // sources, one for each.
    for (const KV_Polygon& polygon : other.m_polygons) (copy++)->takePlaceOf(polygon, getParent() != nullptr);

    createRenderer(&KV_EntityRendererFactory::createMeshRenderer);
    // Each mesh gets its own copy of the trigger properties, or none if the source has none.
    m_pTriggerProperties.reset(
        other.m_pTriggerProperties ? new KV_TriggerProperties(*other.m_pTriggerProperties) : nullptr);
    return *this;
}

KV_Mesh::~KV_Mesh() { m_polygons.clear(); } // they still reach their groups and their document

// The entity

void KV_Mesh::add(KV_LevelEntity* child, bool keepWorldPlacement) {
    // Groups are children like others but are also kept in a set of their own; add and remove must
    // keep the two in step.
    if (auto* group = dynamic_cast<KV_LevelEntityPolygonGroup*>(child)) m_polygonGroups.insert(group);
    KV_LevelEntity::add(child, keepWorldPlacement);
}

void KV_Mesh::remove(KV_LevelEntity* child) {
    if (auto* group = dynamic_cast<KV_LevelEntityPolygonGroup*>(child)) m_polygonGroups.erase(group);
    KV_LevelEntity::remove(child);
}

// Starts from a copy of the prototype and takes over its polygons only on request. The document is
// set before any polygon is added.
KV_LevelEntityPolygonGroup* KV_Mesh::addNewPolygroup(const KV_LevelEntityPolygonGroup* prototype,
                                                     bool withPolygons) {
    auto* group = R_new<KV_LevelEntityPolygonGroup>(*prototype);
    group->setDocument(getDocument());
    if (withPolygons)
        for (KV_Polygon* polygon : prototype->getSet()) group->addPolygon(polygon);
    add(group, true);
    return group;
}

// Tests only the middle of the entity, in world space, so one that sticks out through a wall can
// still pass. Without a bounding tree nothing is accepted.
bool KV_Mesh::isParentableNonRoom(KV_LevelEntity* entity) {
    const KV_BSPTree* const solid = getBoundingBSP();
    return solid && !KV_HierarchyUtils::isRoom(entity) &&
           solid->inside(entity->worldTransform(KV_HierarchyUtils::getMiddle(entity)));
}

void KV_Mesh::invalidateObject(bool geometry) {
    setGeometryDirty();
    invalidateMapping();
    KV_LevelEntity::invalidateObject(geometry);
}

// Marks the mesh and each polygon, since both carry their own flags for texture coordinates and
// lighting.
void KV_Mesh::invalidateMapping() {
    m_bUVDirty = m_bLightingDirty = true;
    for (KV_Polygon& polygon : m_polygons) polygon.m_bUVDirty = polygon.m_bLightingDirty = true;
    KV_LevelEntity::invalidateMapping();
}

void KV_Mesh::createFSM() {
    KV_LevelEntity::createFSM();
    // Dynamic comes first: a mesh that is both dynamic and a trigger gets only the handlers for
    // dynamic ones.
    if (isDynamic()) {
        for (const char* message : {"DO_MovedToInvalidPosition", "DO_MovedToInvalidPositionEnds",
                                    "DO_BulletCollides", "DO_OnDeath"})
            accessFSM()->createMessageHandler(message);
    } else if (isTrigger()) {
        accessFSM()->createMessageHandler("T_Activate");
    }
}

void KV_Mesh::makeDynamic(bool keepLit) {
    // Set before createFSM runs, because that asks isDynamic which handlers to create.
    m_bDynamic = true;
    m_animation.makeDynamic(this);
    m_meshProperties.useLightmaps = keepLit;
    m_meshProperties.setDefaultPhysicalMaterial();
    createFSM();
    invalidateObject(true);
}

void KV_Mesh::makeStatic() {
    // Runs while the mesh is still flagged as dynamic; the flag falls only afterwards.
    m_animation.makeStatic(this);
    m_bDynamic = false;
    deleteFSM();
    invalidateObject(true);
}

// Adds or takes back one use for each polygon, not for each distinct material, so every call that
// adds needs one that removes while the materials are unchanged.
void KV_Mesh::updateMaterialRefCounts(bool add) {
    for (KV_Polygon& polygon : m_polygons) {
        KV_Material* material = polygon.getMaterial();
        if (material) add ? material->addUse() : material->removeUse();
    }
}

// Polygons and vertices

KV_Polygon* KV_Mesh::addPolygon() {
    KV_Polygon& polygon = m_polygons.append();
    polygon.setParent(this);
    setGeometryDirty();
    return &polygon;
}

KV_Vertex* KV_Mesh::addVertex() {
    KV_Vertex& vertex = m_vertices.emplace_back();
    // The index is the vertex's place in the list, which is what edges store.
    vertex.m_index = static_cast<int>(m_vertices.size()) - 1;
    return &vertex;
}

// Fills in both positions, so the vertex can be used in world space at once.
KV_Vertex* KV_Mesh::addVertex(const M_Vector3d& position) {
    KV_Vertex* vertex = addVertex();
    vertex->m_local = position;
    vertex->m_world = worldTransform(position);
    return vertex;
}

// Returns a vertex closer than the tolerance in the mesh's space, or appends a new one. The index
// serves only tolerances within its reach; for larger ones, or without an index, the list is
// searched from the start and the first match wins, even if a later one is nearer.
KV_Vertex* KV_Mesh::addVertexCheck(const M_Vector3d& position, double tolerance) {
    if (m_pVertexIndex && tolerance <= KV_VertexIndex::Reach) {
        const int known = m_pVertexIndex->find(position, tolerance);
        return known < 0 ? addVertex(position) : &m_vertices[known];
    }
    for (KV_Vertex& vertex : m_vertices)
        if ((vertex.m_local - position).length() < tolerance) return &vertex;
    return addVertex(position);
}

KV_Vertex* KV_Mesh::addVertexCheckWorld(const M_Vector3d& worldPosition, double tolerance) {
    return addVertexCheck(worldToObject(worldPosition), tolerance);
}

void KV_Mesh::texturize(KV_Material* material, bool fitTiles) {
    for (KV_Polygon& polygon : m_polygons) {
        if (polygon.m_type == KV_Polygon::PT_EXIT) continue;
        polygon.setMaterial(material);
        // A null material is still assigned above, but there is nothing to fit the tiles to.
        if (!fitTiles || !material) continue;
        const int id = polygon.getUVSpaceID();
        material->fit(polygon.editUVSpace(id), id);
    }
}

void KV_Mesh::triangulizeAll(bool convexify) {
    for (KV_Polygon& polygon : m_polygons) polygon.triangulize(convexify);
}

// Takes the largest of the geometric mean of the edge lengths, a 32nd of their plain mean, and
// twice the reach. Nine edges of 1 and one of 10000 have a geometric mean of about 2.5, but the
// plain mean of 1000.9 raises the cell to about 31.3. Zero and infinite lengths are left out, as
// their logarithms would spoil the sum; with no usable edge the result is 0.
double KV_Mesh::getCellSize(double reach) const {
    double sum = 0, sumOfLogs = 0;
    int edges = 0;
    for (const KV_Polygon& polygon : m_polygons)
        for (const KV_Edge& edge : polygon.m_edges)
            if (const double length = edge.dir().length(); length > 0 && std::isfinite(length)) {
                sum += length;
                sumOfLogs += std::log(length);
                ++edges;
            }
    // A typical edge, so that the corners of small parts do not share one cell; but long edges must not have
    // to run through thousands.
    return edges ? std::max({std::exp(sumOfLogs / edges), sum / edges / 32, 2 * reach}) : 0;
}

// Exits

bool KV_Mesh::hasExits() const {
    // An exit that leads back into this same mesh does not count.
    for (const KV_Polygon& polygon : m_polygons)
        if (polygon.isExitPolygon() && polygon.getExitDestinationMesh() != this) return true;
    return false;
}

std::vector<const KV_Polygon*> KV_Mesh::getExitList() const {
    std::vector<const KV_Polygon*> exits;
    for (const KV_Polygon& polygon : m_polygons)
        if (polygon.isExitPolygon()) exits.push_back(&polygon);
    return exits;
}

// Compares the names of the portals, so an exit without one cannot be found. The first match in
// polygon order wins.
KV_Polygon* KV_Mesh::findExit(const R_StringI& name) const {
    for (const KV_Polygon* exit : getExitList()) {
        const KV_LevelEntityPortal* portal = exit->getLevelEntityPortal();
        if (portal && name == portal->getName().GetString()) return const_cast<KV_Polygon*>(exit);
    }
    return nullptr;
}

// Gives the lowest free number: with Exit0 and Exit2 taken it returns Exit1. The loop ends because
// the mesh has only so many exits to occupy names.
R_StringI KV_Mesh::getNextExitName() const {
    for (int number = 0;; ++number) {
        const R_StringI name = ("Exit" + std::to_string(number)).c_str();
        if (!findExit(name)) return name;
    }
}
