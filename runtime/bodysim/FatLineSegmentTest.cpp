/*
 * Moves a sphere along a segment and tells what it meets. The line of sight leaves the test to the
 * physics library, as a capsule against whole shapes; the two other questions go through
 * forEachTriangle and do their own maths in the space of each geometry. All of them start with
 * findNear, which refills one shared member, so its result holds only until the next question.
 */
#include "runtime/bodysim/FatLineSegmentTest.h"

#include "bedrock/Memory.h"
#include "platform/physics/ClosestPoints.h"
#include "runtime/bodysim/Convert.h"
#include "runtime/bodysim/HavokGeometry.h"
#include "runtime/bodysim/HavokHelpers.h"
#include "runtime/bodysim/LineSegment.h"
#include "runtime/bodysim/PhysicalSimulation.h"
#include "runtime/bodysim/QueryFilter.h"

#include <algorithm>

namespace {

struct Triangle {
    M_Vector3 a, b, c;
};

hkCapsuleShape makeCapsule(const X_LineSegment& segment, float radius) {
    hkVector4 start, end;
    X_Convert::toHVector4(start, segment.getStart());
    X_Convert::toHVector4(end, segment.getEnd());
    return {start, end, radius};
}

// A box's placement along a segment: the third axis is its direction.
M_Matrix4x3 makeFrame(const X_LineSegment& segment) {
    M_Matrix4x3 frame;
    frame.translation = (segment.getStart() + segment.getEnd()) * 0.5f;
    const M_Vector3& along = segment.getDirection();
    if (along == M_Vector3::zero()) return frame;
    // Crossing with a nearly parallel axis would give no usable direction, hence X for steep
    // segments. A segment along Z gets X across and Y second, which is the identity.
    const M_Vector3 up = std::abs(along.y) < 0.99f ? M_Vector3::unitY() : M_Vector3::unitX();
    const M_Vector3 across = (up ^ along).normalize();
    frame.rotation = {across, along ^ across, along};
    return frame;
}

} // namespace

std::unique_ptr<X_FatLineSegmentTest> X_FatLineSegmentTest::sm_pInstance;

X_FatLineSegmentTest* X_FatLineSegmentTest::getInstance() {
    if (!sm_pInstance) sm_pInstance = std::make_unique<X_FatLineSegmentTest>();
    return sm_pInstance.get();
}
void X_FatLineSegmentTest::cleanup() { sm_pInstance.reset(); }

const hkArray<hkCollidable*>& X_FatLineSegmentTest::findNear(const hkShape& capsule) {
    // The capsule is already in world space, so its box needs no placement.
    X_PhysicalSimulation::requireWorld().queryAabb(capsule.getAabb({}, 0), m_collidables);
    return m_collidables;
}

bool X_FatLineSegmentTest::hasFatLineOfSight(const X_LineSegment& segment, float radius, unsigned mask,
                                             unsigned excludeMask, const X_RigidBody* ignore) {
    // A radius of 0.3 is tested as 0.25; one of 0.05 or less leaves the bare segment.
    const hkCapsuleShape capsule = makeCapsule(segment, std::max(0.0f, radius - 0.05f));
    const X_QueryFilter filter(mask, excludeMask, ignore, nullptr);
    const auto& near = findNear(capsule);
    return std::none_of(near.begin(), near.end(), [&](const hkCollidable* collidable) {
        return filter.accepts(*collidable) &&
               hkIsPenetrating(capsule, {}, *collidable->getShape(), collidable->getTransform());
    });
}

// Calls visit(Triangle, X_LineSegment) for every triangle that the sphere may meet, with the segment in the
// triangle's space.
template <class Visit> void X_FatLineSegmentTest::forEachTriangle(const X_LineSegment& segment, float radius,
                                                                  const X_QueryFilter& filter,
                                                                  Visit&& visit) {
    const M_Matrix4x3 frame = makeFrame(segment);
    const M_Vector3 halfExtents(radius, radius, segment.getLength() * 0.5f);
    const hkArray<hkCollidable*> near = findNear(makeCapsule(segment, radius)); // who visits may ask, too
    std::vector<int> triangles;
    for (const hkCollidable* collidable : near) {
        const X_RigidBody* const body = X_RigidBody::get(*collidable);
        if (!filter.accepts(*collidable) || !body || !body->isGeometric()) continue;
        M_Matrix4x3 bodyToWorld;
        body->getDisplayToWorldTransform(bodyToWorld);
        for (int i = 0; i < body->getGeometryCount(); ++i) {
            const X_HavokGeometry* const geometry = body->getGeometry(i);
            if (!geometry) continue;
            M_Matrix4x3 worldToGeometry;
            // At first this holds geometry to body. Multiplied by body to world and inverted, it
            // becomes what its name says. Radius and distances are used unchanged in that space,
            // so the transforms must not scale.
            body->getGeometryLocalTransform(worldToGeometry, i);
            (worldToGeometry *= bodyToWorld).invert();
            const X_LineSegment local(segment.getStart() * worldToGeometry,
                                      segment.getEnd() * worldToGeometry);
            // These are only candidates, and all triangles when the geometry has no tree; the
            // exact test is up to the visitor.
            geometry->collectTriangles(triangles, frame * worldToGeometry, halfExtents);
            const auto corner = [&](int triangle, int index) {
                return geometry->getVertex(geometry->getVertexIndex(triangle, index));
            };
            for (const int t : triangles) visit(Triangle{corner(t, 0), corner(t, 1), corner(t, 2)}, local);
        }
    }
}

void X_FatLineSegmentTest::findClosestPointOfCollision(X_FatLineSegmentTestResult* result,
                                                       const X_LineSegment& segment, float radius,
                                                       unsigned mask, unsigned excludeMask,
                                                       const X_RigidBody* ignore) {
    *result = {};
    forEachTriangle(segment, radius, {mask, excludeMask, ignore, nullptr},
                    [&](const Triangle& triangle, const X_LineSegment& local) {
                        float distance;
                        // The distance is written only on a hit, so it must be compared second. It
                        // is measured along the way to the first touch and is not the gap to the
                        // triangle. The result starts at the largest float, so the first hit
                        // always enters.
                        if (!intersectTriangle(local.getStart(), local.getEnd(), radius, triangle.a,
                                               triangle.b, triangle.c, distance) ||
                            distance >= result->getCollisionDistance())
                            return;
                        result->setHasCollided(true);
                        result->setCollisionDistance(distance);
                    });
}

void X_FatLineSegmentTest::findAllCollisions(X_FatRaycastCollisionHandler* handler,
                                             const X_LineSegment& segment, float radius, unsigned mask,
                                             const X_RigidBody* ignore) {
    // One triangle may call the handler up to four times, once for each edge within the radius and
    // once when it is pierced. The calls come in the order of the triangles and not by distance.
    forEachTriangle(segment, radius, {mask, 0, ignore, nullptr},
                    [&](const Triangle& triangle, const X_LineSegment& local) {
                        // The way keeps its full length, which makes s a fraction of the segment.
                        const M_Vector3 &start = local.getStart(), way = local.getEnd() - start;
                        // The first corner is repeated to close the loop of edges.
                        const M_Vector3 corners[] = {triangle.a, triangle.b, triangle.c, triangle.a};
                        for (int i = 0; i < 3; ++i) {
                            const M_Vector3 edge = corners[i + 1] - corners[i];
                            float s, t;
                            X_LineSegment::minLineLine(start, way, corners[i], edge, &s, &t);
                            const float distance = (start + way * s - corners[i] - edge * t).length();
                            if (distance < radius) handler->handleCollision(distance, s);
                        }
                        float fraction;
                        // The edges alone would miss a thin path through the middle: in a triangle
                        // with sides of 1 the centre is 0.29 from each edge, beyond a radius of
                        // 0.1.
                        if (X_HavokHelpers::intersectSegmentTriangle(start, local.getEnd(), triangle.a,
                                                                     triangle.b, triangle.c, &fraction))
                            handler->handleCollision(0, fraction);
                    });
}

bool X_FatLineSegmentTest::intersectTriangle(const M_Vector3& start, const M_Vector3& end, float radius,
                                             const M_Vector3& a, const M_Vector3& b, const M_Vector3& c,
                                             float& distance) {
    const M_Vector3 ab = (b - a).normalizeSafe(), bc = (c - b).normalizeSafe(), ca = (a - c).normalizeSafe();
    // This order of the product makes normal ^ edge point out of the triangle, whichever way it
    // winds. With a at the origin, b on X and c on Y the normal is -Z, and the side plane of ab
    // faces -Y, away from c.
    const M_Vector3 normal = (bc ^ ab).normalizeSafe();
    // The part of the way that is inside all planes so far, as fractions.
    float entering = 0, leaving = 1;
    // Cuts off what lies in front of a plane. False when nothing is left.
    const auto clip = [&](const M_Vector3& outwards, const M_Vector3& point) {
        // Signed distances of both ends from the plane after it is moved outwards by the radius.
        // With radius 0.5, a start 2 in front and an end 1 behind give 1.5 and -1.5, so the sphere
        // touches at fraction 0.5.
        const float before = outwards.dot(start - point) - radius,
                    behind = outwards.dot(end - point) - radius;
        if (before >= 0 && behind >= 0) return false;
        if (before < 0 && behind < 0) return true;
        // One end is outside and the other is not, so the divisor cannot be zero.
        const float fraction = before / (before - behind);
        if (before >= 0)
            entering = std::max(entering, fraction);
        else
            leaving = std::min(leaving, fraction);
        return leaving > entering;
    };
    // The dot product of two edges is minus the cosine of the corner's angle, so corners below
    // about 73 degrees get an extra plane. At 60 degrees the moved sides would meet at twice the
    // radius from the corner.
    constexpr float Sharp = -0.3f; // corners that reach far beyond the radius
    // Both faces are clipped, so the triangle is a slab that can be hit from either side.
    const bool isHit = clip(normal, a) && clip(-normal, a) && clip((normal ^ ab).normalizeSafe(), a) &&
                       clip((normal ^ bc).normalizeSafe(), b) && clip((normal ^ ca).normalizeSafe(), c) &&
                       (ab.dot(ca) >= Sharp || clip(ca, a)) && (ab.dot(bc) >= Sharp || clip(ab, b)) &&
                       (ca.dot(bc) >= Sharp || clip(bc, c));
    // A sphere that touches at the start has entering still at 0 and so reports distance 0.
    if (isHit) distance = entering * (end - start).length();
    return isHit;
}
