#pragma once

#include "platform/physics/Bullet.h"

#include <BulletCollision/NarrowPhaseCollision/btGjkEpaPenetrationDepthSolver.h>

// How deep one thing is in another. Bullet errs where their sides lie exactly in line, as crates do in a pile
// and walls in a level: it takes the way out over an edge. The shortest one mostly leads through a side.
class PenetrationSolver final : public btConvexPenetrationDepthSolver {
public:
    bool calcPenDepth(btSimplexSolverInterface& simplex, const btConvexShape* a, const btConvexShape* b,
                      const btTransform& atA, const btTransform& atB, btVector3& axis, btVector3& pointOnA,
                      btVector3& pointOnB, btIDebugDraw* drawer) override;

private:
    btGjkEpaPenetrationDepthSolver m_bullet;
};
