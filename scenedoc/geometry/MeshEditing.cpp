/*
 * Adds, copies, lofts, flips and erases the polygons of a mesh. Copies start from one common step
 * that takes over properties but no edges; the edges then come either from vertex numbers already
 * present, which lets the triangles be copied too, or from positions, after which triangles are
 * made anew. Copying from another frame brings the corners over first and the rest of the polygon
 * after them. Erasing goes through one method that keeps the last hit polygon and the dirty flags
 * right.
 */
#include "scenedoc/document/Document.h"
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/entities/LevelEntityRadiosityLight.h"
#include "scenedoc/geometry/Measures.h"
#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/geometry/Polygon2D.h"
#include "scenedoc/geometry/VertexIndex.h"

#include <algorithm>
#include <unordered_map>
#include <utility>

namespace {

using Vector = M_Vector3d;
using Matrix = M_Matrix3d;
using Placement = M_Matrix4x3d;

} // namespace

KV_Polygon* KV_Mesh::addFace(const std::vector<Vector>& ring, KV_Material* material) {
    // The first corner tells the plane, unless the ring runs on nearly straight there or turns in.
    Vector area, normal = (ring[1] - ring[0]) ^ (ring[2] - ring[1]);
    for (std::size_t i = 2; i < ring.size(); ++i) area += (ring[i - 1] - ring[0]) ^ (ring[i] - ring[0]);
    // For the ring (0,0), (0.1,0), (1,0), (1,1), (0,1) the first corner gives a zero normal, while
    // the area vector has length 2; 0 is below 0.1 * 4, so the area vector is used.
    if (normal.dot(area) < 0.1 * area.lengthSquared()) normal = area;

    // Stands before addPolygon, so that a throw for corners on one line leaves the mesh unchanged.
    const M_PlanarSpace3d space(uprightAxes(normal, Vector::unitY()), ring[0]);
    normal = space.normal;

    KV_Polygon* face = addPolygon();
    for (std::size_t i = 0; i < ring.size(); ++i) face->addEdge(ring[i], ring[(i + 1) % ring.size()]);
    face->m_normal = face->m_referenceNormal = normal;
    face->m_worldNormal = normal * m_worldRotation;
    face->m_pointOnPlane = ring[0];
    face->editUVSpace(0) = space;
    face->setMaterial(material);
    face->triangulize(true);
    return face;
}

// The copy has no edges or triangles yet; the caller must add both.
KV_Polygon* KV_Mesh::addCopy(const KV_Polygon& source) {
    KV_Polygon* copy = addPolygon();
    copy->copyPropertiesLocal(&source);
    copy->m_bToolFlagA = source.m_bToolFlagA;
    copy->m_lightmapMapping = source.m_lightmapMapping;
    copy->referenceLightmap(true);
    return copy;
}

// Edges and triangles, with other numbers for their vertices.
template <class NumberOf>
static void copyShape(const KV_Polygon& source, KV_Polygon& copy, const NumberOf& numberOf) {
    copy.m_edges.reserve(source.m_edges.size());
    for (const KV_Edge& edge : source.m_edges)
        copy.addEdge(numberOf(edge.index(0)), numberOf(edge.index(1)), false);
    // The copied triangles still name the source as parent and use its vertex numbers, so both are
    // replaced.
    copy.m_triangles = source.m_triangles;
    for (KV_Triangle& triangle : copy.m_triangles) {
        triangle.setParent(&copy);
        for (KV_Triangle::Corner& corner : triangle.m_corners) corner.vertex = numberOf(corner.vertex);
    }
}

// The vertices must be in this mesh already, appended as a block: with an offset of 8, number 3
// becomes 11. The list must not be this mesh's own, which grows during the loop.
void KV_Mesh::copyPolygonsLocal(const R_DLList<KV_Polygon>& polygons, int vertexOffset) {
    for (const KV_Polygon& source : polygons) {
        KV_Polygon* copy = addCopy(source);
        copyShape(source, *copy, [=](int vertex) { return vertex + vertexOffset; });
        if (copy->m_triangles.empty()) copy->triangulize(true);
    }
}

// The vector is indexed by the source's vertex numbers and must reach up to the highest one used.
KV_Polygon* KV_Mesh::addCopy(const KV_Polygon& source, const std::vector<int>& vertices,
                             const Placement& change) {
    KV_Polygon* copy = addCopy(source);
    copyShape(source, *copy, [&](int vertex) { return vertices[vertex]; });
    if (change != Placement()) s_reexpress(*copy, change);
    return copy;
}

void KV_Mesh::buildFrom(KV_Mesh* source, const std::vector<KV_Polygon*>& polygons) {
    // Assigns the entity part only; polygons and vertices are built below.
    KV_LevelEntity::operator=(*source);
    if (source->getParent()) source->getParent()->add(this, true);
    // Has to live until the last edge is added, as corners given by position are looked up among
    // the vertices.
    const KV_VertexIndex index(*this);
    for (const KV_Polygon* polygon : polygons) {
        KV_Polygon* copy = addCopy(*polygon);
        for (const KV_Edge& edge : polygon->m_edges) copy->addEdge(edge.getLocal(0), edge.getLocal(1));
        copy->triangulize(true);
    }
    m_bFlipped = source->m_bFlipped;
}

void KV_Mesh::join(KV_Mesh* other) {
    // Otherwise the loop would walk the very list it adds to.
    if (other == this) return;
    // Leads from the other mesh's local space through the world into this one's. The left factor
    // applies first, as vectors stand on the left.
    const Placement change = Placement(other->m_worldRotation, other->m_worldPosition) *
                             Placement(m_worldRotation, m_worldPosition).invert();
    const KV_VertexIndex index(*this);
    for (KV_Polygon& polygon : other->m_polygons) {
        KV_Polygon* copy = addCopy(polygon);
        for (const KV_Edge& edge : polygon.m_edges)
            copy->addEdge(edge.getLocal(0) * change, edge.getLocal(1) * change);
        // Comes before the world normal, which is derived from the local normal brought over here.
        s_reexpress(*copy, change);
        copy->m_worldNormal = copy->m_normal * m_worldRotation;

        // What leads to the polygon, or stands for it, takes the copy.
        if (polygon.isExitPolygon()) polygon.m_pExitDestination->m_pExitDestination = copy;
        if (KV_LevelEntityPortal* portal = polygon.getLevelEntityPortal()) portal->setPortalPolygon(copy);
        if (KV_LevelEntityRadiosityLight* light = polygon.getRadiosityLight())
            light->setRadiosityPolygon(copy);
        for (KV_LevelEntityPolygonGroup* group : m_polygonGroups) {
            if (!group->isMember(&polygon)) continue;
            group->removePolygon(&polygon);
            group->addPolygon(copy);
        }
        copy->triangulize(true);
    }
}

// Sets a cap opposite the polygon and a wall on each edge. A floor facing up, lofted by 3, gets a
// cap 3 above it facing down, and the faces look inwards as in a room; by -3 the cap lies below,
// still facing down, and they look outwards as on a block.
void KV_Mesh::loftPolygon(KV_Polygon* polygon, double distance) {
    if (polygon->numVertices() < 3) return;
    if (!polygon->m_vertices.empty()) polygon->constructEdges();
    // The order of the cap and the walls is derived from that of these edges, so it is settled
    // first.
    if (!KV_2DPolygon(polygon, 0.00001).isClockwise()) polygon->flipVertexOrder();

    const double textureSize =
        getDocument() ? std::max(getDocument()->getPreferences()->getDefaultUVScale(), 1u) : 1;
    const auto finish = [](KV_Polygon* face) {
        face->triangulize(true);
        face->m_lightmapMapping.initialFitLightmap(face, true);
    };

    const auto setSpaces = [](KV_Polygon* face, const M_Matrix3d& axes, const Vector& origin) {
        face->editUVSpace(0) = {turnUpright(axes), origin};
        face->addUVSpace(1); // a copy of it, like the next
        face->addUVSpace(2);
    };

    const Vector offset = polygon->m_normal * distance;
    // From a corner's number to that of its raised twin. Cap and walls take the twins from here
    // and so share vertices, even where the outline passes a corner twice.
    std::unordered_map<int, int> lifted;
    for (const KV_Edge& edge : polygon->m_edges)
        if (!lifted.count(edge.index(0)))
            lifted.emplace(edge.index(0), addVertex(edge.getLocal(0) + offset)->m_index);

    // The normals of all faces point to the same side, in or out, as that of the polygon.
    M_PlanarSpace3d& space = polygon->editUVSpace(0);
    // Done before the cap takes its axes from this space, so that both have the same texture size.
    space.setULength(textureSize);
    space.setVLength(textureSize);
    KV_Polygon* cap = addPolygon();
    cap->m_normal = -polygon->m_normal;
    cap->m_referenceNormal = -polygon->m_referenceNormal;
    cap->m_pointOnPlane = polygon->m_pointOnPlane + offset;
    cap->m_iUserValue = polygon->m_iUserValue;
    // Turning two of the three axes round is a half turn about the first, which keeps the space
    // from being mirrored.
    setSpaces(cap, {space.basis[0], -space.basis[1], -space.basis[2]},
              m_vertices[lifted.at(polygon->m_edges.front().index(0))].m_local);
    for (const KV_Edge& edge : polygon->m_edges)
        cap->addEdge(lifted.at(edge.index(0)), lifted.at(edge.index(1)), false);
    // The edges were added in the polygon's order, which runs the wrong way round for a face
    // looking the opposite way.
    cap->flipVertexOrder();

    for (const KV_Edge& edge : polygon->m_edges) {
        const int a = edge.index(0), b = edge.index(1);
        KV_Polygon* wall = addPolygon();
        for (const auto& [from, to] :
             {std::pair(b, a), {a, lifted.at(a)}, {lifted.at(a), lifted.at(b)}, {lifted.at(b), b}})
            wall->addEdge(from, to, false);
        // For an edge from (0,0,0) to (1,0,0) raised along (0,0,1), along is (-1,0,0) and the
        // normal (0,1,0). A negative distance turns up round, and the normal with it.
        const Vector along = (-edge.dir()).normalizeSafe(), up = Vector(offset).normalizeSafe();
        wall->m_normal = wall->m_referenceNormal = (along ^ up).normalizeSafe();
        wall->m_pointOnPlane = edge.getLocal(0);
        setSpaces(wall, {along * textureSize, up * textureSize, wall->m_normal}, wall->m_pointOnPlane);
        finish(wall);
    }
    finish(cap);
    finish(polygon);
}

R_DLList<KV_Polygon>::iterator KV_Mesh::erase(R_DLList<KV_Polygon>::iterator polygon) {
    // Compared while the polygon still exists; the pointer would otherwise outlive it.
    if (m_pLastHitPolygon == &*polygon) m_pLastHitPolygon = nullptr;
    setGeometryDirty();
    return m_polygons.erase(polygon);
}

// The polygon is gone even when this returns false; the mesh is then empty and has not been
// invalidated as an object. Vertices stay behind in either case.
bool KV_Mesh::deletePolygon(KV_Polygon* polygon) {
    erase(m_polygons.at(*polygon));
    if (m_polygons.empty()) return false;
    invalidateObject(true);
    return true;
}

void KV_Mesh::flipFaces() {
    for (KV_Polygon& polygon : m_polygons) polygon.flip(true);
    handleOwnHierarchy();
    invalidateObject(true);
    // Toggled, so a second flip restores it; buildFrom passes it on to new meshes.
    m_bFlipped = !m_bFlipped;
}

bool KV_Mesh::createBoundingBSP() {
    m_pBoundingBSP = std::make_unique<KV_BSPTree>();
    if (!m_pBoundingBSP->build(*this)) m_pBoundingBSP.reset();
    // Cleared after a failed build too, so getBoundingBSP returns null without trying again until
    // the geometry changes.
    m_bBSPDirty = false;
    return m_pBoundingBSP != nullptr;
}
