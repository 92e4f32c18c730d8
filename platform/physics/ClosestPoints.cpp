/*
 * Finds where two shapes are closest, or whether they are in each other by more than a touch.
 * Search takes lists, moved shapes and surfaces apart until two convex parts are left, and passes
 * over list children and triangles that boxes show to be far away. Bullet compares the parts as
 * Cores, while spheres and capsules meet triangles in plain arithmetic. What is within the
 * tolerance goes to a callback, which collects it or ends the search by returning false.
 */
#include "platform/physics/ClosestPoints.h"

#include "platform/physics/Penetration.h"
#include "platform/physics/Surface.h"

#include <BulletCollision/CollisionShapes/btConvexPointCloudShape.h>
#include <BulletCollision/CollisionShapes/btTriangleShape.h>
#include <BulletCollision/NarrowPhaseCollision/btGjkPairDetector.h>

#include <algorithm>
#include <limits>

namespace {

constexpr float Touching = 0.001f; // the depth that bodies at rest may have

// A convex thing as points with a radius around them: exactly what it is, without any skin.
class Core {
public:
    explicit Core(const SurfaceTriangle& triangle)
        : m_corners{triangle.corners[0], triangle.corners[1], triangle.corners[2]} {
        setTriangle();
    }
    // Only for convex shapes: what is neither sphere nor capsule is taken for a hull, so search
    // has to take lists, moved shapes and trees apart first.
    explicit Core(const hkShape& shape) {
        switch (shape.getType()) {
        case hkShape::Type::Sphere:
            m_radius = static_cast<const hkSphereShape&>(shape).getRadius();
            setTriangle();
            break;
        case hkShape::Type::Capsule: {
            const auto& capsule = static_cast<const hkCapsuleShape&>(shape);
            m_corners[0] = capsule.getStart();
            // Two corners in one place make the triangle a line, and its margin makes that a
            // capsule.
            m_corners[1] = m_corners[2] = capsule.getEnd();
            m_radius = capsule.getRadius();
            setTriangle();
            break;
        }
        default: {
            // Bullet's vectors are laid out like ours, and it only reads them.
            const auto& vertices = static_cast<const hkConvexVerticesShape&>(shape).getVertices();
            static_assert(sizeof(btVector3) == sizeof(hkVector4));
            // Bullet keeps this pointer and copies nothing, so the shape has to outlive the Core.
            m_points.setPoints(const_cast<btVector3*>(reinterpret_cast<const btVector3*>(vertices.data())),
                               static_cast<int>(vertices.size()), false);
            m_points.setMargin(0);
            m_points.setUserPointer(
                const_cast<hkShape*>(&shape)); // for PenetrationSolver, which only reads it
        }
        }
    }

    bool isHull() const { return m_points.getNumPoints() > 0; }
    const btConvexShape& get() const {
        return isHull() ? static_cast<const btConvexShape&>(m_points) : m_triangle;
    }
    const hkVector4* getCorners() const { return m_corners; } // of a triangle, a line or a point
    float getRadius() const { return m_radius; }

private:
    // Runs after corners and radius are set, because Bullet's triangle gets copies of both.
    void setTriangle() {
        for (int i = 0; i < 3; ++i) m_triangle.m_vertices1[i] = toBullet(m_corners[i]);
        m_triangle.setMargin(m_radius);
    }

    hkVector4 m_corners[3];
    float m_radius = 0;
    btTriangleShape m_triangle;
    btConvexPointCloudShape m_points;
};

// Returns whether the two are within the tolerance. `closest` is overwritten in either case, so it
// means something only after true.
bool findClosest(const Core& a, const hkTransform& atA, const Core& b, const hkTransform& atB,
                 float tolerance, hkContactPoint& closest) {
    struct Result final : btDiscreteCollisionDetectorInterface::Result {
        void setShapeIdentifiersA(int, int) override {}
        void setShapeIdentifiersB(int, int) override {}
        void addContactPoint(const btVector3& normal, const btVector3& point, btScalar distance) override {
            closest.position = fromBullet(point);
            closest.separatingNormal = fromBullet(normal);
            closest.separatingNormal.w = distance;
            found = true;
        }
        hkContactPoint closest;
        bool found = false;
    } result;
    btVoronoiSimplexSolver simplex;
    // GJK finds no depth for cores that overlap; the detector then asks this solver.
    PenetrationSolver penetration;
    btGjkPairDetector detector(&a.get(), &b.get(), &simplex, &penetration);
    btGjkPairDetector::ClosestPointInput input;
    input.m_transformA = toBullet(atA);
    input.m_transformB = toBullet(atB);
    // The detector holds the cores without their radii against this limit, so these are added.
    // Radii of 0.3 and 0 and a tolerance of 0.1 give 0.41; the return below then applies the 0.1
    // itself.
    const float reach = a.getRadius() + b.getRadius() + tolerance + 0.01f;
    input.m_maximumDistanceSquared = reach * reach;
    detector.getClosestPoints(input, result, nullptr);
    closest = result.closest;
    return result.found && closest.getDistance() <= tolerance;
}

// Asks which corner or edge the point lies beyond, and otherwise drops it onto the plane. For
// corners (0,0,0), (4,0,0), (0,4,0) and the point (1,-2,0), d1 is 4, d3 is -12 and vc is -128, so
// the first edge answers at 4 / 16 of its length, (1,0,0).
hkVector4 closestOnTriangle(const hkVector4& point, const hkVector4* t) {
    const hkVector4 ab = t[1] - t[0], ac = t[2] - t[0], ap = point - t[0];
    const float d1 = ab.dot3(ap), d2 = ac.dot3(ap);
    if (d1 <= 0 && d2 <= 0) return t[0];
    const hkVector4 bp = point - t[1];
    const float d3 = ab.dot3(bp), d4 = ac.dot3(bp);
    if (d3 >= 0 && d4 <= d3) return t[1];
    // Parts of the triangle. In long thin ones, products of the numbers above would be off by decimetres.
    const hkVector4 normal = ab.cross(ac);
    // Negative when the point, seen along the normal, is outside the edge from t[0] to t[1]; vb
    // and va tell the same of the other edges.
    const float vc = normal.dot3(ap.cross(bp));
    if (vc <= 0 && d1 >= 0 && d3 <= 0) return t[0] + ab * (d1 / (d1 - d3));
    const hkVector4 cp = point - t[2];
    const float d5 = ab.dot3(cp), d6 = ac.dot3(cp);
    if (d6 >= 0 && d5 <= d6) return t[2];
    const float vb = normal.dot3(cp.cross(ap));
    if (vb <= 0 && d2 >= 0 && d6 <= 0) return t[0] + ac * (d2 / (d2 - d6));
    const float va = normal.dot3(bp.cross(cp));
    if (va <= 0 && d4 - d3 >= 0 && d5 - d6 >= 0)
        return t[1] + (t[2] - t[1]) * ((d4 - d3) / ((d4 - d3) + (d5 - d6)));
    return point - normal * (normal.dot3(ap) / normal.dot3(normal));
}

// The closest points of the lines p + s * d and q + t * e between their ends.
void closestOnLines(const hkVector4& p, const hkVector4& d, const hkVector4& q, const hkVector4& e,
                    hkVector4& onP, hkVector4& onQ) {
    const hkVector4 r = p - q;
    const float dd = d.dot3(d), ee = e.dot3(e), de = d.dot3(e), dr = d.dot3(r), er = e.dot3(r);
    const float denominator = dd * ee - de * de;
    // Parallel lines, or one without length, leave no usable denominator. Then s begins at 0, and
    // the steps below find the t that fits it.
    float s =
        denominator > 1e-12f * dd * ee ? std::clamp((de * er - dr * ee) / denominator, 0.0f, 1.0f) : 0.0f;
    float t = ee > 0 ? (de * s + er) / ee : 0.0f;
    // An s that suits a free t no longer fits once t is clamped. With p (0,0,0), d (4,0,0), q
    // (2,1,0) and e (1,1,0), s is 0.25 and t is -1; t becomes 0 and s becomes 8 / 16.
    if (t < 0 || t > 1) {
        t = std::clamp(t, 0.0f, 1.0f);
        s = dd > 0 ? std::clamp((de * t - dr) / dd, 0.0f, 1.0f) : 0.0f;
    }
    onP = p + d * s;
    onQ = q + e * t;
}

// A line with a radius around it against a triangle, in one space. Most questions are this one.
hkContactPoint findClosest(const Core& line, const hkTransform& at, const SurfaceTriangle& triangle) {
    const hkVector4 start = at.transform(line.getCorners()[0]), end = at.transform(line.getCorners()[1]);
    const hkVector4 way = end - start, *t = triangle.corners;
    hkVector4 apart;
    float nearest = std::numeric_limits<float>::max();
    hkContactPoint closest;
    const auto consider = [&](const hkVector4& onLine, const hkVector4& onTriangle) {
        const hkVector4 between = onLine - onTriangle;
        if (!(between.dot3(between) < nearest)) return;
        nearest = between.dot3(between);
        apart = between;
        closest.position = onTriangle;
    };
    // Unless the line crosses the triangle, the shortest way begins at an end of the line or
    // arrives at an edge of the triangle, so these five candidates are enough.
    consider(start, closestOnTriangle(start, t));
    consider(end, closestOnTriangle(end, t));
    for (int i = 0; i < 3; ++i) {
        hkVector4 onLine, onEdge;
        closestOnLines(start, way, t[i], t[(i + 1) % 3] - t[i], onLine, onEdge);
        consider(onLine, onEdge);
    }
    hkVector4 normal = triangle.getNormal();
    float startHeight = normal.dot3(start - t[0]), endHeight = normal.dot3(end - t[0]);
    // Heights of opposite signs cross the plane, perhaps beside the triangle. From 3 to -1 that is
    // at 3 / 4 of the way; inside the triangle, nearest drops to about 0.
    if (startHeight * endHeight < 0) {
        const hkVector4 point = start + way * (startHeight / (startHeight - endHeight));
        consider(point, closestOnTriangle(point, t));
    }
    float distance = std::sqrt(nearest);
    // A shorter `apart` gives no direction to rely on, so the triangle's normal has to serve
    // below.
    if (distance > 1e-4f) {
        normal = apart * (1 / distance);
    } else {
        // The line touches the triangle or pierces it: it has to leave on the side where more of it is.
        if (startHeight + endHeight < 0) {
            normal = -normal;
            startHeight = -startHeight;
            endHeight = -endHeight;
        }
        // The deeper end tells the depth: heights 3 and -1 give -1, which a radius of 0.2 makes
        // -1.2 below.
        distance = std::min({startHeight, endHeight, 0.0f});
    }
    closest.separatingNormal = normal;
    closest.separatingNormal.w = distance - line.getRadius();
    return closest;
}

bool isCompound(const hkShape& shape) {
    return shape.getType() == hkShape::Type::Transform || shape.getType() == hkShape::Type::List;
}

// Goes through the parts of two shapes. `found` hears of the points as they are; it returns whether to go on.
template <class Found> class Search {
public:
    Search(float tolerance, bool wantsPoints, Found found)
        : m_tolerance(tolerance), m_wantsPoints(wantsPoints), m_found(found) {}

    // Takes a apart first, then b, by calling itself for each part. The two never change places on
    // the way, because the side and sign of a contact depend on their order. False means that the
    // callback ended the search, and it ends all the outer calls too.
    bool search(const hkShape& a, const hkTransform& atA, const hkShape& b, const hkTransform& atB) {
        if (isCompound(a))
            return forEachPart(a, atA, b, atB, [&](const hkShape& part, const hkTransform& at) {
                return search(part, at, b, atB);
            });
        if (isCompound(b))
            return forEachPart(b, atB, a, atA, [&](const hkShape& part, const hkTransform& at) {
                return search(a, atA, part, at);
            });
        const bool surfaceIsA = a.getType() == hkShape::Type::Tree;
        if (surfaceIsA || b.getType() == hkShape::Type::Tree) {
            if (a.getType() == b.getType()) return true; // two surfaces have no inside that could touch
            return surfaceIsA ? searchSurface(static_cast<const hkTreeShape&>(a), atA, b, atB, true)
                              : searchSurface(static_cast<const hkTreeShape&>(b), atB, a, atA, false);
        }
        hkContactPoint closest;
        return !findClosest(Core(a), atA, Core(b), atB, m_tolerance, closest) || m_found(closest);
    }

private:
    template <class Visit> bool forEachPart(const hkShape& shape, const hkTransform& at, const hkShape& other,
                                            const hkTransform& atOther, Visit&& visit) {
        if (shape.getType() == hkShape::Type::Transform) {
            const auto& moved = static_cast<const hkTransformShape&>(shape);
            return visit(moved.getChild(), at * moved.getTransform());
        }
        const auto& list = static_cast<const hkListShape&>(shape);
        // Widening one of the two boxes is enough to keep children that are near without
        // overlapping.
        const hkAabb box = other.getAabb(atOther, m_tolerance);
        for (int i = 0; i < list.getChildCount(); ++i)
            if (list.getChild(i).getAabb(at, 0).overlaps(box) && !visit(list.getChild(i), at)) return false;
        return true;
    }

    void findNear(const hkTreeShape& tree, const hkShape& convex, const hkTransform& place,
                  hkArray<int>& near) const {
        if (convex.getType() == hkShape::Type::Capsule) {
            // The box around a long slanted line holds much that is nowhere near it.
            const auto& capsule = static_cast<const hkCapsuleShape&>(convex);
            const float length = (capsule.getEnd() - capsule.getStart()).length3(),
                        reach = capsule.getRadius() + m_tolerance;
            // Length 3, radius 0.2 and tolerance 0.05 give a reach of 0.25; as 3 exceeds 8 * 0.25,
            // a box turned along the line is used, with half sizes of 0.25, 1.75 and 0.25.
            if (length > 8 * reach) {
                tree.queryBox(place * capsule.getMassProperties().principalFrame,
                              {reach, length / 2 + reach, reach}, near);
                return;
            }
        }
        tree.queryAabb(convex.getAabb(place, m_tolerance), near);
    }

    bool searchSurface(const hkTreeShape& tree, const hkTransform& atTree, const hkShape& convex,
                       const hkTransform& atConvex, bool surfaceIsA) {
        const hkTransform place = atTree.inverse() * atConvex; // all in the surface's space
        hkArray<int> near;
        findNear(tree, convex, place, near);
        const Core core(convex);
        const hkAabb box = convex.getAabb(place, m_tolerance);
        for (int index : near) {
            const SurfaceTriangle triangle(tree.getMesh(), index);
            hkContactPoint closest;
            if (core.isHull()) {
                // Stands for nothing found: a triangle without a piece in reach is then passed
                // over by the tolerance test.
                closest.separatingNormal.w = std::numeric_limits<float>::max();
                triangle.visitNear(box, [&](const SurfaceTriangle& piece) {
                    hkContactPoint point;
                    if (findClosest(core, place, Core(piece), {}, m_tolerance, point) &&
                        point.getDistance() < closest.getDistance())
                        closest = point;
                });
            } else {
                closest = findClosest(core, place, triangle);
            }
            if (closest.getDistance() > m_tolerance) continue;
            // A normal within some 2.6 degrees of the triangle's own belongs to its face and
            // stays; others, at edges and corners, go if surfaceRises says so. This comes before
            // the step to world space, since the mesh is in the surface's.
            if (m_wantsPoints) {
                const hkVector4& normal = closest.separatingNormal;
                if (std::abs(triangle.getNormal().dot3(normal)) < 0.999f &&
                    surfaceRises(tree.getMesh(), near, closest.position, normal))
                    continue;
            }
            // Kept apart, since w must hold it again after the normal is rotated and perhaps
            // negated.
            const float distance = closest.getDistance();
            hkVector4 normal = atTree.rotation.rotate(closest.separatingNormal);
            if (surfaceIsA) { // the point belongs on the other one's surface, and the normal away from it
                // A normal (0,1,0) and a distance of 0.05 lift the point by 0.05, and the normal
                // becomes (0,-1,0).
                closest.position += closest.separatingNormal * distance;
                normal = -normal;
            }
            closest.position.w = 0;
            closest.position = atTree.transform(closest.position);
            closest.separatingNormal = normal;
            closest.separatingNormal.w = distance;
            if (!m_found(closest)) return false;
        }
        return true;
    }

    float m_tolerance;
    bool m_wantsPoints;
    Found m_found;
};

} // namespace

void hkGetClosestPoints(const hkShape& a, const hkTransform& atA, const hkShape& b, const hkTransform& atB,
                        float tolerance, hkArray<hkContactPoint>& points) {
    Search(tolerance, true, [&](const hkContactPoint& point) {
        points.push_back(point);
        return true;
    }).search(a, atA, b, atB);
}

bool hkIsPenetrating(const hkShape& a, const hkTransform& atA, const hkShape& b, const hkTransform& atB) {
    // A distance of -0.0005 lets the search go on, -0.002 ends it. Search then returns false,
    // which the negation turns into a yes.
    return !Search(0, false, [](const hkContactPoint& point) {
                return point.getDistance() >= -Touching;
            }).search(a, atA, b, atB);
}

void hkGetClosestPoints(const hkCollidable& a, const hkCollidable& b, float tolerance,
                        hkArray<hkContactPoint>& points) {
    if (a.getShape() && b.getShape())
        hkGetClosestPoints(*a.getShape(), a.getTransform(), *b.getShape(), b.getTransform(), tolerance,
                           points);
}

bool hkIsPenetrating(const hkCollidable& a, const hkCollidable& b) {
    return a.getShape() && b.getShape() &&
           hkIsPenetrating(*a.getShape(), a.getTransform(), *b.getShape(), b.getTransform());
}
