#pragma once

#include "platform/physics/Penetration.h"

// Finds where hulls touch each other and surfaces: at the corners of the area that they share. Bullet itself
// finds one point in each step, lets piles sway until it has enough of them, and stumbles over the edges
// within a floor.
class HullCollisionConfiguration final : public btDefaultCollisionConfiguration {
public:
    HullCollisionConfiguration();

    btCollisionAlgorithmCreateFunc* getCollisionAlgorithmCreateFunc(int typeA, int typeB) override;

private:
    template <class Collision> struct Create final : btCollisionAlgorithmCreateFunc {
        btCollisionAlgorithm* CreateCollisionAlgorithm(btCollisionAlgorithmConstructionInfo& info,
                                                       const btCollisionObjectWrapper* a,
                                                       const btCollisionObjectWrapper* b) override;
        btConvexPenetrationDepthSolver* penetration = nullptr;
    };

    PenetrationSolver m_penetration;
    Create<class HullWithHull> m_hulls;
    Create<class HullWithSurface> m_surface;
    Create<class SurfaceWithHull> m_swappedSurface;
};
