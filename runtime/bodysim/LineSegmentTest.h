#pragma once

#include "outside/maths/Vector3.h"
#include "platform/physics/Collidable.h"

#include <limits>
#include <memory>
#include <vector>

class X_HavokGeometry;
class X_LineSegment;
class X_RigidBody;

class X_LineSegmentTestResult {
public:
    bool hasCollided() const { return m_hasCollided; }
    const X_RigidBody* getCollidingRigidBody() const { return m_rigidBody; }
    const X_HavokGeometry* getCollidingGeometry() const { return m_geometry; } // null when the body has none
    float getCollisionDistance() const { return m_distance; } // from the start of the segment
    const M_Vector3& getSurfaceNormal() const { return m_normal; }
    // For X_SharedDB::getSurfaceMaterialContainer(). -1 when the body has none.
    int getSurfaceMaterialIndex() const { return m_surfaceMaterial; }

private:
    friend class X_LineSegmentTest;

    bool m_hasCollided = false;
    const X_RigidBody* m_rigidBody = nullptr;
    const X_HavokGeometry* m_geometry = nullptr;
    float m_distance = std::numeric_limits<float>::max();
    M_Vector3 m_normal;
    int m_surfaceMaterial = -1;
};

// Asks what lies on a line through the world. Only bodies that belong to one of the layers of `mask` and to
// none of `excludeMask` count, whatever collides with what otherwise; the bodies to ignore may be null.
class X_LineSegmentTest {
public:
    static X_LineSegmentTest* getInstance() {
        return sm_pInstance.get();
    } // null unless the simulation is set up

    bool hasLineOfSight(const X_LineSegment& segment, unsigned mask, unsigned excludeMask,
                        const X_RigidBody* ignore1, const X_RigidBody* ignore2);
    void findClosestPointOfCollision(X_LineSegmentTestResult* result, const X_LineSegment& segment,
                                     unsigned mask, unsigned excludeMask, const X_RigidBody* ignore1,
                                     const X_RigidBody* ignore2);
    // One result for each body that is hit, the nearest first.
    void findAllCollisions(std::vector<X_LineSegmentTestResult>& results, const X_LineSegment& segment,
                           unsigned mask, unsigned excludeMask, const X_RigidBody* ignore1,
                           const X_RigidBody* ignore2);

private:
    friend class X_PhysicalSimulation;

    class AllCollisionsBroadphaseRaycaster;
    struct Hit {
        hkShape::hkRayResults ray;
        hkCollidable* collidable;
    };

    static void setup();
    static void cleanup();
    static void extractHitDetails(X_LineSegmentTestResult& result, const X_LineSegment& segment,
                                  const Hit& hit);

    static std::unique_ptr<X_LineSegmentTest> sm_pInstance;

    std::vector<Hit> m_hits;
};
