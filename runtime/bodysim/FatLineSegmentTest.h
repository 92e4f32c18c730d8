#pragma once

#include "outside/maths/Matrix4x3.h"
#include "platform/physics/Collidable.h"

#include <limits>
#include <memory>
#include <vector>

class X_HavokGeometry;
class X_LineSegment;
class X_QueryFilter;
class X_RigidBody;

class X_FatLineSegmentTestResult {
public:
    bool hasCollided() const { return m_hasCollided; }
    float getCollisionDistance() const { return m_distance; }
    void setHasCollided(bool collided) { m_hasCollided = collided; }
    void setCollisionDistance(float distance) { m_distance = distance; }

private:
    bool m_hasCollided = false;
    float m_distance = std::numeric_limits<float>::max();
};

// It may ask further questions, but not free bodies.
class X_FatRaycastCollisionHandler {
public:
    virtual ~X_FatRaycastCollisionHandler() = default;
    // How far the sphere's path passes a triangle, and at which fraction of the way it is closest.
    virtual void handleCollision(float distance, float fraction) = 0;
};

// Asks what a sphere meets on its way through the world. Masks and ignored bodies are as for
// X_LineSegmentTest.
class X_FatLineSegmentTest {
public:
    static X_FatLineSegmentTest* getInstance(); // made when it is first asked for

    // Passes gaps that are up to 0.05 narrower on each side.
    bool hasFatLineOfSight(const X_LineSegment& segment, float radius, unsigned mask, unsigned excludeMask,
                           const X_RigidBody* ignore);
    // These two see only bodies that are made from geometries.
    void findClosestPointOfCollision(X_FatLineSegmentTestResult* result, const X_LineSegment& segment,
                                     float radius, unsigned mask, unsigned excludeMask,
                                     const X_RigidBody* ignore);
    void findAllCollisions(X_FatRaycastCollisionHandler* handler, const X_LineSegment& segment, float radius,
                           unsigned mask, const X_RigidBody* ignore);

    // Where the sphere first touches a triangle, which counts as grown by the radius with its corners cut.
    static bool intersectTriangle(const M_Vector3& start, const M_Vector3& end, float radius,
                                  const M_Vector3& a, const M_Vector3& b, const M_Vector3& c,
                                  float& distance);

private:
    friend class X_PhysicalSimulation;

    static void cleanup();

    const hkArray<hkCollidable*>& findNear(const hkShape& capsule);
    template <class Visit> void forEachTriangle(const X_LineSegment& segment, float radius,
                                                const X_QueryFilter& filter, Visit&& visit);

    static std::unique_ptr<X_FatLineSegmentTest> sm_pInstance;

    hkArray<hkCollidable*> m_collidables;
};
