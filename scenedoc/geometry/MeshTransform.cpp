/*
 * Moves, scales, mirrors and re-pivots a mesh, and finds where a ray hits it. Vertices, planes,
 * texture spaces and lightmap mappings are held in the mesh's own space, while a keyframe places
 * that space in the parent; each change therefore builds a map for the geometry and a matching one
 * for the keyframes. Points stand left of the matrix, so a product applies its left factor first.
 * World positions and normals are derived from the local ones and have to be refreshed after each
 * change.
 */
#include "scenedoc/geometry/Mesh.h"

#include <limits>

namespace {

using Vector = M_Vector3d;
using Matrix = M_Matrix3d;
using Placement = M_Matrix4x3d;
using Space = M_PlanarSpace3d;

void move(Space& space, const Placement& map) {
    // The axes are directions and take only the rotation part; the origin is a point and is
    // shifted as well.
    space.transform(map.rotation);
    space.origin *= map;
}

// Turns the axes into a plane; they keep their lengths, and so the texture its size.
void layOnto(Space& space, const Vector& normal) {
    for (int axis = 0; axis < 2; ++axis) {
        const double length = space.basis[axis].length();
        // Taking away the part along the normal shortens the axis, and the next line undoes that:
        // an axis of length 2 at 60 degrees to the plane is cut to 1 and then doubled.
        space.basis[axis] -= space.basis[axis].projectedOn(normal);
        space.basis[axis] *= length / space.basis[axis].length();
    }
    space.basis[2] = normal;
    // The inverse is derived from the basis, so it is updated once all three axes are final.
    space.updateInverse();
}

// Rounding must not add up from one change to the next: a plane that is axis-aligned and on the grid but for
// that becomes exactly so. The corners, which have moved already, stay where they are.
void cleanPlane(KV_Polygon& polygon) {
    if (polygon.m_normal.maxNorm() <= 0.9999) return;
    Vector normal = polygon.m_normal, point = polygon.m_pointOnPlane;
    s_snapPlane(normal, point);
    // One corner farther off than this keeps the old plane, for the snapped one would no longer
    // carry its face.
    for (const KV_Edge& edge : polygon.m_edges)
        if (std::abs((edge.getLocal(0) - point).dot(normal)) > 0.00001) return;
    polygon.adjustPlane(normal, point);
}

// Planes and lightmaps follow the vertices through any map that does not mirror.
void mapPlane(KV_Polygon& polygon, const Placement& map) {
    const Matrix& m = map.rotation;
    // Normals need the cofactors, not the map itself. Stretching x by 2 gives diag(1, 2, 2) here,
    // so the normal of x + y = c goes from (1, 1, 0) to (1, 2, 0), which fits x / 2 + y = c.
    // Lengths are lost, hence the normalizing. A mirroring map would turn the normals round.
    const Matrix forNormals(m[1] ^ m[2], m[2] ^ m[0], m[0] ^ m[1]);
    (polygon.m_normal *= forNormals).normalizeSafe();
    (polygon.m_referenceNormal *= forNormals).normalizeSafe();
    polygon.m_pointOnPlane *= map;
    move(polygon.m_lightmapMapping.getPhysicalSpace(), map);
    cleanPlane(polygon);
}

} // namespace

void KV_Mesh::s_reexpress(KV_Polygon& polygon, const Placement& change) {
    mapPlane(polygon, change);
    // The surface does not move in the world here, so the texture axes take the whole map, unlike
    // in scale().
    for (auto& [id, space] : polygon.m_uvSpaces) move(space, change);
    polygon.setUVDirty();
}

void KV_Mesh::transform() {
    for (KV_Vertex& vertex : m_vertices) vertex.m_world = worldTransform(vertex.m_local);
}

void KV_Mesh::calculateBoundingBox() {
    clearBoundingBox(m_bboxMin, m_bboxMax);
    clearBoundingBox(m_localBBoxMin, m_localBBoxMax);
    // The world box is built from m_world, which has to be fresh before include() reads it.
    transform();
    m_center = {};
    double radius = 0;
    int corners = 0;
    const auto include = [&](const KV_Vertex& vertex) {
        checkBoundingBox(vertex.m_world, m_bboxMin, m_bboxMax);
        checkBoundingBox(vertex.m_local, m_localBBoxMin, m_localBBoxMax);
        radius = std::max(radius, vertex.m_local.length());
        // A vertex is counted once for each polygon that uses it, so a corner shared by three
        // faces weighs three times in the center. The radius is measured from the local origin,
        // not from this center.
        m_center += vertex.m_local;
        ++corners;
    };
    for (const KV_Polygon& polygon : m_polygons) {
        if (polygon.m_vertices.empty())
            for (const KV_Edge& edge : polygon.m_edges) include(m_vertices[edge.index(0)]);
        else
            for (const KV_Vertex* vertex : polygon.m_vertices) include(*vertex);
    }
    if (corners) m_center /= corners;
    m_boundingRadius = static_cast<float>(radius);
}

void KV_Mesh::relocateCenter(double step) {
    // Each vertex counts once here. Without vertices the mean stays at the local origin, and only
    // the rounding moves the pivot.
    Vector mean;
    for (const KV_Vertex& vertex : m_vertices) mean += vertex.m_local;
    if (!m_vertices.empty()) mean *= 1.0 / static_cast<double>(m_vertices.size());

    Vector pivot = worldTransform(mean);
    for (int axis = 0; axis < 3; ++axis) pivot[axis] = M_roundToStep(pivot[axis], step);
    // The pivot is rounded in world space but handed over in the parent's space. The new space has
    // no rotation of its own; the geometry takes over what the mesh had.
    changeSpaceExplicit({Matrix(), getParent() ? getParent()->worldToObject(pivot) : pivot});
}

void KV_Mesh::handleHierarchy(const Vector& parentPosition, const Matrix& parentRotation, bool force) {
    if (placeIn(parentPosition, parentRotation)) m_bBSPDirty = true; // the solid stands in world space
    for (KV_Polygon& polygon : m_polygons) polygon.m_worldNormal = polygon.m_normal * m_worldRotation;
    transform();
    // Children are placed relative to this mesh's world placement, so they come after it.
    for (KV_LevelEntity* child : getChildren())
        child->handleHierarchy(m_worldPosition, m_worldRotation, force);
}

void KV_Mesh::changeSpaceExplicit(const Placement& space) {
    // From the old space to the new one: a vertex times map times the new placement is where the
    // old placement had it, so nothing moves in the world. It has to be made before the base class
    // takes over the new space.
    const Placement map = Placement(m_rotation, m_position) * Placement(space).invert();
    for (KV_Vertex& vertex : m_vertices) vertex.m_local *= map;
    for (KV_Polygon& polygon : m_polygons) s_reexpress(polygon, map);
    // The inverse map leads back to the old space first, so each keyframe shows the mesh where it
    // did before.
    moveKeyframes([&](const std::string&, const Placement& old) { return Placement(map).invert() * old; });
    setGeometryDirty();
    KV_LevelEntity::changeSpaceExplicit(space);
    handleOwnHierarchy();
}

void KV_Mesh::scale(const Vector& factors, const Vector& pivot, const Placement* frame) {
    Matrix axes;
    if (frame)
        for (int axis = 0; axis < 3; ++axis)
            axes[axis] = vectorWorldToObject(frame->rotation[axis]).normalizeSafe();
    Matrix stretched = axes;
    for (int axis = 0; axis < 3; ++axis) stretched[axis] *= factors[axis];
    // Splits a vector into its parts along the axes, stretches each by its factor and adds them up
    // again. Without a frame the axes are the mesh's own.
    const Matrix scaling = axes.transposed() * stretched;
    // The translation keeps the pivot fixed: pivot * scaling + pivot - pivot * scaling is the
    // pivot again.
    const Placement map(scaling, pivot - pivot * scaling);
    // The same scaling as seen by the parent, where the keyframes have their translations: into
    // the mesh, through the map and out again.
    const Placement here(m_rotation, m_position), inParent = Placement(here).invert() * map * here;

    // A way grows with what moves on it, and a hinge, which is what moves least, goes along with its door.
    moveKeyframes([&](const std::string&, const Placement& old) {
        const auto wayOf = [&](const Vector& point) { return (point * old - point * here).length(); };
        Vector hinge;
        // A vertex has to move less by more than half a snap step to replace the current hinge, so
        // rounding does not choose between equals.
        for (const KV_Vertex& vertex : m_vertices)
            if (wayOf(vertex.m_local) < wayOf(hinge) - SnapStep / 2) hinge = vertex.m_local;
        // The rotation stays. The translation is solved so that the scaled hinge lands where its
        // old place goes under the scaling in the parent.
        return Placement(old.rotation, hinge * old * inParent - hinge * map * old.rotation);
    });
    for (KV_Vertex& vertex : m_vertices) vertex.m_local *= map;
    for (KV_Polygon& polygon : m_polygons) {
        const Vector oldNormal = polygon.m_normal;
        mapPlane(polygon, map);
        for (auto& [id, uvSpace] : polygon.m_uvSpaces) {
            uvSpace.origin *= map;
            // A face that keeps its normal keeps its texture axes untouched; only a tilted one
            // needs them laid into its new plane.
            if (polygon.m_normal != oldNormal) layOnto(uvSpace, polygon.m_normal);
        }
    }
    invalidateObject(true);
    handleOwnHierarchy();
    // Between two keyframes a mesh turns about its pivot, which has to lie where it lay in the mesh.
    if (accessKeyframes()) changeSpaceExplicit({here.rotation, here.translation * inParent});
}

void KV_Mesh::mirror(const M_Plane3d& worldPlane, bool parentMirrored) {
    // The pivot is the caller's business: the geometry is mirrored about the parallel plane through it.
    Vector normal = vectorWorldToObject(worldPlane.normal), point = worldToObject(worldPlane.origin);
    if (normal.maxNorm() > 0.9999) s_snapPlane(normal, point);
    // The translation is dropped, so the mirror plane runs through the pivot: across x, (3, 1, 0)
    // becomes (-3, 1, 0) wherever the world plane lies.
    const Placement map(Placement().makeMirror({normal, point}).rotation, {});

    for (KV_Vertex& vertex : m_vertices) vertex.m_local *= map;
    for (KV_Polygon& polygon : m_polygons) {
        // Mirroring reverses the sense of a ring, so the order is turned back to fit the normal.
        // The normals take the map directly, since the cofactors of a mirror would flip them.
        polygon.flipVertexOrder();
        polygon.m_normal *= map.rotation;
        polygon.m_referenceNormal *= map.rotation;
        polygon.m_pointOnPlane *= map.rotation;
        cleanPlane(polygon);
        for (int id : {1, 2}) polygon.addUVSpace(id);
        for (auto& [id, space] : polygon.m_uvSpaces) move(space, map);
        polygon.setUVDirty();
        move(polygon.m_lightmapMapping.getPhysicalSpace(), map);
    }

    if (isDynamic() && accessKeyframes()) {
        M_Plane3d plane = worldPlane;
        if (const KV_LevelEntity* parent = getParent())
            plane = {parent->vectorWorldToObject(worldPlane.normal),
                     parent->worldToObject(worldPlane.origin)};
        const Placement inParent = Placement().makeMirror(plane);
        // What turned to one side turns to the other.
        moveKeyframes([&](const std::string&, const Placement& old) {
            // The geometry has been mirrored already, and the leading map undoes that before the
            // old keyframe and the mirror in the parent follow. Two mirrors also leave the
            // determinant positive. With a mirrored parent only the direction of the plane counts.
            return Placement(map.rotation * old.rotation * inParent.rotation,
                             parentMirrored ? old.translation * inParent.rotation
                                            : old.translation * inParent);
        });
    }
    // cleanPlane() may have shifted planes without their corners, which are brought back onto them
    // here.
    reworkVerticesWithoutWelding();
    invalidateObject(true);
    handleOwnHierarchy();
}

bool KV_Mesh::intersectRay(Vector& hit, double& distance, const Vector& origin, const Vector& direction,
                           bool cullBackFaces, bool inObjectSpace, PolygonFilter skip) {
    // Cleared first, so after a miss no polygon from an earlier ray remains.
    m_pLastHitPolygon = nullptr;
    double toVolume;
    // The distance passed in is already a limit: hits count only when nearer, and hit and distance
    // stay as they were on a miss.
    if (!isVisible() || !rayToBoundingVolume(&toVolume, origin, direction, inObjectSpace) ||
        toVolume > distance)
        return false;

    const Vector start = inObjectSpace ? origin : worldToObject(origin);
    const Vector along = inObjectSpace ? direction : vectorWorldToObject(direction);
    for (KV_Polygon& polygon : m_polygons) {
        if (cullBackFaces && polygon.m_normal.dot(along) >= 0) continue;
        Vector point;
        if (!polygon.intersectPlane(point, along, start, nullptr, true)) continue;
        const double away = (point - start).length();
        // The border counts, or rays would pass between two faces.
        if (away >= distance || (skip && skip(&polygon, polygon.getMaterial(), isDynamic())) ||
            !(polygon.pointInPoly(point, true) || polygon.vertexIsInPolygon(point)))
            continue;
        // Each accepted hit tightens the limit for the remaining polygons, so the nearest one is
        // left at the end.
        distance = away;
        hit = inObjectSpace ? point : worldTransform(point);
        m_pLastHitPolygon = &polygon;
    }
    return m_pLastHitPolygon != nullptr;
}
