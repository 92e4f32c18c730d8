#include "platform/physics/Penetration.h"

#include "platform/physics/Shape.h"

#include <BulletCollision/CollisionShapes/btConvexPolyhedron.h>
#include <BulletCollision/CollisionShapes/btTriangleShape.h>

namespace {

// Calls visit on the direction of each side, in the shape's own space. Round things have none.
template <class Visit> void forEachSide(const btConvexShape& shape, Visit&& visit) {
    switch (shape.getShapeType()) {
    case CONVEX_HULL_SHAPE_PROXYTYPE:
        if (const auto* polyhedron = static_cast<const btConvexHullShape&>(shape).getConvexPolyhedron())
            for (int i = 0; i < polyhedron->m_faces.size(); ++i) {
                const btScalar* plane = polyhedron->m_faces[i].m_plane;
                visit(btVector3(plane[0], plane[1], plane[2]));
            }
        return;
    case CONVEX_POINT_CLOUD_SHAPE_PROXYTYPE: // which ClosestPoints makes of a hull
        for (const hkVector4& plane :
             static_cast<const hkConvexVerticesShape*>(shape.getUserPointer())->getPlanes())
            visit(toBullet(plane));
        return;
    case TRIANGLE_SHAPE_PROXYTYPE: {
        btVector3 normal;
        static_cast<const btTriangleShape&>(shape).calcNormal(normal);
        if (!(normal.length2() > btScalar(0.5))) return; // a line or a point, with a radius
        visit(normal);
        visit(-normal);
        return;
    }
    default:
        return;
    }
}

} // namespace

bool PenetrationSolver::calcPenDepth(btSimplexSolverInterface& simplex, const btConvexShape* a,
                                     const btConvexShape* b, const btTransform& atA, const btTransform& atB,
                                     btVector3& axis, btVector3& pointOnA, btVector3& pointOnB,
                                     btIDebugDraw* drawer) {
    if (!m_bullet.calcPenDepth(simplex, a, b, atA, atB, axis, pointOnA, pointOnB, drawer)) return false;

    // How far A has to go in a direction until it is out of B.
    const auto end = [](const btConvexShape& shape, const btTransform& place, const btVector3& direction) {
        return direction.dot(place * shape.localGetSupportingVertex(direction * place.getBasis()));
    };
    const auto measure = [&](const btVector3& direction) {
        return end(*b, atB, direction) + end(*a, atA, -direction);
    };
    btVector3 best = pointOnB - pointOnA;
    btScalar shortest = BT_LARGE_FLOAT;
    // What is as good stays as it is. Sometimes Bullet finds no depth at all.
    if (best.length2() > btScalar(1e-12)) shortest = measure(best.normalize()) - btScalar(1e-4);
    bool isBetter = false;
    const auto consider = [&](const btVector3& direction) {
        const btScalar depth = measure(direction);
        if (depth >= shortest) return;
        shortest = depth;
        best = direction;
        isBetter = true;
    };
    forEachSide(*a, [&](const btVector3& side) { consider(atA.getBasis() * -side); });
    forEachSide(*b, [&](const btVector3& side) { consider(atB.getBasis() * side); });
    if (!isBetter) return true;
    pointOnB += best * (end(*b, atB, best) - best.dot(pointOnB));
    pointOnA = pointOnB - best * shortest;
    axis = best;
    return true;
}
