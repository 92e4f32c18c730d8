/*
 * Turns vertices and meshes into convex hulls and collision geometry, and does the vector
 * arithmetic that goes with them. Planes and shapes alike come from computeHull, so both refuse
 * the same objects. Geometries travel as plain pointers and end up as user data of the shapes made
 * from them. No state is kept between calls.
 */
#include "runtime/bodysim/HavokHelpers.h"

#include "bedrock/System.h"
#include "outside/enginecore/geometry/TriangleMesh.h"
#include "outside/enginecore/scene/VirtualObject.h"
#include "platform/physics/Hull.h"
#include "runtime/bodysim/Convert.h"
#include "runtime/bodysim/HavokGeometry.h"

#include <cstring>
#include <limits>

namespace {

hkHull computeHull(const hkArray<hkVector4>& points, const char* name) {
    hkHull hull = hkComputeHull(points);
    // A closed solid has at least four faces, as a tetrahedron does, so fewer planes mean that the
    // points span no volume.
    if (hull.planes.size() < 4) R_throw<X_HavokHelpers_InvalidObject_Exception>(name);
    return hull;
}

} // namespace

void X_HavokHelpers::computeConvexHullPlanes(hkArray<hkVector4>& planes, const void* points, int count,
                                             int stride, const char* name) {
    hkArray<hkVector4> copies(count);
    for (int i = 0; i < count; ++i) {
        M_Vector3 point;
        // The stride counts bytes and may be odd, so the coordinates are copied out instead of
        // being read through a pointer that might be misaligned.
        std::memcpy(&point, static_cast<const char*>(points) + std::size_t(i) * stride, sizeof point);
        X_Convert::toHVector4(copies[i], point);
    }
    planes = computeHull(copies, name).planes;
}

std::shared_ptr<hkShape> X_HavokHelpers::createConvexShape(X_HavokGeometry* geometry, const char* name) {
    hkArray<hkVector4> points(geometry->getVertexCount());
    for (int i = 0; i < geometry->getVertexCount(); ++i)
        X_Convert::toHVector4(points[i], geometry->getVertex(i));
    auto shape = std::make_shared<hkConvexVerticesShape>(points, computeHull(points, name));
    shape->setUserData(geometry);
    return shape;
}

std::shared_ptr<const hkShape>
X_HavokHelpers::createConvexShapes(const std::vector<X_HavokGeometry*>& geometries, const char* name) {
    // A single geometry needs no list around it. With none at all the result is a list without
    // children.
    if (geometries.size() == 1) return createConvexShape(geometries.front(), name);
    hkArray<std::shared_ptr<const hkShape>> shapes;
    for (X_HavokGeometry* geometry : geometries) shapes.push_back(createConvexShape(geometry, name));
    return std::make_shared<hkListShape>(std::move(shapes));
}

X_HavokGeometry* X_HavokHelpers::createBoneGeometry(std::vector<std::string>& warnings,
                                                    const P_VirtualObject& object) {
    const char* const name = object.getName();
    // The deleter frees the geometry and its arrays if anything below throws. On success release()
    // hands it to the caller, who then has to call freeBoneGeometry.
    std::unique_ptr<X_HavokGeometry, void (*)(X_HavokGeometry*)> geometry(X_HavokGeometry::allocateGeometry(),
                                                                          freeBoneGeometry);
    P_TriangleMesh* const mesh = object.getPrimitiveCount() > 0 ? object.getTriangleMesh(0) : nullptr;
    if (mesh) geometry->constructFromConvexTriangleMesh(mesh, {}, name);
    if (geometry->testContainsZeroAreaTriangles(nullptr))
        warnings.emplace_back(R_STR("Warning: mesh \"%s\" contains zero area triangle(s)\n", name));
    if (geometry->testIsValidPolytope())
        warnings.emplace_back(R_STR("Warning: mesh \"%s\" is not valid Havok geometry\n", name));
    return geometry.release();
}

void X_HavokHelpers::freeBoneGeometry(X_HavokGeometry* geometry) {
    // The arrays go first, because their addresses are read from the geometry.
    X_HavokGeometry::freeVertices(geometry->getVertices());
    X_HavokGeometry::freeTriangleIndices(geometry->getTriangles());
    X_HavokGeometry::freeGeometry(geometry);
}

void X_HavokHelpers::computePointVelocity(M_Vector3& velocity, const M_Vector3& centre,
                                          const M_Vector3& point, const M_Vector3& linearVelocity,
                                          const M_Vector3& angularVelocity) {
    // With an angular velocity of (0, 0, 2), a point 3 along x from the centre gets (0, 6, 0) on
    // top of the linear velocity.
    velocity = linearVelocity + (angularVelocity ^ (point - centre));
}

bool X_HavokHelpers::intersectSegmentTriangle(const M_Vector3& start, const M_Vector3& end,
                                              const M_Vector3& a, const M_Vector3& b, const M_Vector3& c,
                                              float* fraction) {
    const M_Vector3 normal = (b - a) ^ (c - a);
    const float before = normal.dot(start - a), behind = normal.dot(end - a);
    // The ends must lie strictly on opposite sides of the plane. An end that just touches it is no
    // hit, and neither is a triangle without area, whose normal is zero. This also keeps the
    // divisor below from being zero: 3 before and -1 behind give 3 / 4 = 0.75.
    if (!(before * behind < -std::numeric_limits<float>::min())) return false;
    const float way = before / (before - behind);
    const M_Vector3 point = start + (end - start) * way;
    if (((b - a) ^ (point - a)).dot(normal) < 0 || ((c - b) ^ (point - b)).dot(normal) < 0 ||
        ((a - c) ^ (point - c)).dot(normal) < 0)
        return false;
    if (fraction) *fraction = way;
    return true;
}

void X_HavokHelpers::normalizeSafe(hkVector4& vector) {
    const float length = vector.length3();
    vector *= length > std::numeric_limits<float>::epsilon() ? 1 / length : 0;
}
