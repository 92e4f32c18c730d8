/*
 * Corrects contacts of a body with a triangle surface that were made at an edge where the surface
 * just goes on. straightenContact brings the contact's point and normal into the surface's space,
 * collects the triangles around the point from the tree, and has findRising look for one that
 * holds the point and climbs towards the normal. If there is one, its normal replaces the
 * contact's. SurfaceTriangle copies its corners out of the mesh and answers the geometric
 * questions for this.
 */
#include "platform/physics/Surface.h"

#include "platform/physics/RigidBody.h"

#include <algorithm>

namespace {

constexpr float OnSurface = 0.001f; // what counts as on a triangle
constexpr float Rise = 0.02f;       // by which a surface must rise in a metre
constexpr float Long = 50;          // the side of a triangle that is cut

} // namespace

SurfaceTriangle::SurfaceTriangle(const hkMesh& mesh, int index) {
    for (int i = 0; i < 3; ++i) {
        const float* v = mesh.vertices + 3 * mesh.indices[3 * index + i];
        corners[i] = {v[0], v[1], v[2]};
    }
}

hkVector4 SurfaceTriangle::getNormal() const {
    const hkVector4 normal = (corners[1] - corners[0]).cross(corners[2] - corners[0]);
    const float length = normal.length3();
    // Zero marks a triangle without area, whose length cannot be divided by.
    return length > 0 ? normal * (1 / length) : hkVector4();
}

bool SurfaceTriangle::contains(const hkVector4& point) const {
    const hkVector4 normal = getNormal();
    if (normal == hkVector4() || std::abs(normal.dot3(point - corners[0])) > OnSurface) return false;
    for (int i = 0; i < 3; ++i) {
        const hkVector4 edge = corners[(i + 1) % 3] - corners[i];
        // The normal has length one, so this product is the distance inside the edge times the
        // edge's length. The limit is scaled alike and allows 0.001 outside of long and short
        // edges.
        if (normal.cross(edge).dot3(point - corners[i]) < -OnSurface * edge.length3()) return false;
    }
    return true;
}

bool SurfaceTriangle::rises(const hkVector4& point, const hkVector4& up) const {
    const hkVector4 normal = getNormal();
    // What remains of `up` is its part along the plane. For an `up` of length one, a plane within
    // about 1.1 degrees of square to it does not rise. A triangle without area would pass from
    // here on, so findRising asks contains() first.
    if ((up - normal * normal.dot3(up)).length3() < Rise) return false;
    for (int i = 0; i < 3; ++i) {
        const hkVector4 edge = corners[(i + 1) % 3] - corners[i], inwards = normal.cross(edge);
        const float near = OnSurface * edge.length3(); // also for what leans along the edge
        // At this edge `up` leads straight out of the triangle, so nothing of it lies further that
        // way.
        if (inwards.dot3(up) < -near && inwards.dot3(point - corners[i]) < near) return false;
    }
    return true;
}

bool SurfaceTriangle::reachesInto(const hkAabb& box) const {
    for (int i = 0; i < 3; ++i)
        if (std::min({corners[0][i], corners[1][i], corners[2][i]}) > box.max[i] ||
            std::max({corners[0][i], corners[1][i], corners[2][i]}) < box.min[i])
            return false;
    return true;
}

int SurfaceTriangle::findLongSide() const {
    int longest = -1;
    // Squares spare the roots. A side of exactly 50 stays whole.
    float most = Long * Long;
    for (int i = 0; i < 3; ++i) {
        const hkVector4 side = corners[(i + 1) % 3] - corners[i];
        if (side.dot3(side) > most) {
            most = side.dot3(side);
            longest = i;
        }
    }
    return longest;
}

int findRising(const hkMesh& mesh, const hkArray<int>& near, const hkVector4& point,
               const hkVector4& normal) {
    const hkVector4 reach(OnSurface, OnSurface, OnSurface);
    const hkAabb around{point - reach, point + reach};
    const auto found = std::find_if(near.begin(), near.end(), [&](int index) {
        const SurfaceTriangle triangle(mesh, index);
        return triangle.reachesInto(around) && // most are elsewhere
               triangle.contains(point) && triangle.rises(point, normal);
    });
    return found == near.end() ? -1 : *found;
}

void straightenContact(btManifoldPoint& contact, const btPersistentManifold& manifold, const hkRigidBody& a,
                       const hkRigidBody& b) {
    const auto isSurface = [](const hkRigidBody& body) {
        return body.getShape() && body.getShape()->getType() == hkShape::Type::Tree;
    };
    const bool surfaceIsA = isSurface(a);
    if (!surfaceIsA && !isSurface(b)) return;
    const int index = surfaceIsA ? contact.m_index0 : contact.m_index1;
    if (index < 0) return; // one that is foreseen for a fast body, and has no triangle
    const hkRigidBody &surface = surfaceIsA ? a : b, &body = surfaceIsA ? b : a;
    const auto& tree = static_cast<const hkTreeShape&>(*surface.getShape());
    const hkTransform& place = surface.getTransform();

    // All in the surface's own space, with normals that lead away from it.
    const float sign = surfaceIsA ? -1.0f : 1.0f;
    // Bullet's normal leads from B to A, so it is turned round when the surface is A.
    const hkVector4 normal = place.rotation.rotateBack(fromBullet(contact.m_normalWorldOnB)) * sign;
    const hkVector4 point = place.transformBack(
        fromBullet(surfaceIsA ? contact.getPositionWorldOnA() : contact.getPositionWorldOnB()));
    const auto getNormal = [&](int triangle) {
        const hkVector4 across = SurfaceTriangle(tree.getMesh(), triangle).getNormal();
        // The order of the corners does not tell which side is meant; the side of the body's
        // centre decides.
        return across.dot3(place.transformBack(body.getCenterOfMass()) - point) < 0 ? -across : across;
    };
    // Within about 2.6 degrees of its own triangle's normal the contact is left alone.
    if (getNormal(index).dot3(normal) > 0.999f) return;

    // Kept for each thread to reuse its memory; queryAabb empties it first.
    thread_local hkArray<int> near;
    const hkVector4 reach(OnSurface, OnSurface, OnSurface);
    tree.queryAabb({point - reach, point + reach}, near);
    const int nearer = findRising(tree.getMesh(), near, point, normal);
    if (nearer < 0) return;
    const hkVector4 straight = getNormal(nearer);
    contact.m_normalWorldOnB = toBullet(place.rotation.rotate(straight) * sign);
    // Bullet finds the distance again from the two points: they must lie across the surface now.
    contact.m_positionWorldOnB = contact.m_positionWorldOnA - contact.m_normalWorldOnB * contact.m_distance1;
    // Bullet refreshes contacts from the points in the bodies' own spaces, so this one has to
    // follow the moved point.
    contact.m_localPointB = static_cast<const btCollisionObject*>(manifold.getBody1())
                                ->getWorldTransform()
                                .invXform(contact.m_positionWorldOnB);
}
