#pragma once

#include "platform/physics/Broadphase.h"
#include "platform/physics/CollisionListener.h"
#include "platform/physics/ContactSolver.h"
#include "platform/physics/HullCollision.h"
#include "platform/physics/World.h"

// What Bullet puts a world together from. It must be there before the world, and outlive it.
struct BulletParts {
    HullCollisionConfiguration configuration;
    btCollisionDispatcher dispatcher{&configuration};
    Broadphase boxes;
    ContactSolver solver;
};

// Bullet's side of a world. It asks our filter who collides, and lets us judge contacts before they have any
// effect.
struct hkWorld::Simulation final : private BulletParts,
                                   private btOverlapFilterCallback,
                                   btDiscreteDynamicsWorld {
    explicit Simulation(hkWorld& world);
    ~Simulation() override;

    void step(float seconds);

    void attach(hkRigidBody& body);
    void detach(hkRigidBody& body);
    void attach(hkPhantom& phantom);
    void detach(hkPhantom& phantom);
    void moved(hkRigidBody& body);
    void wakeNeighbours(const hkRigidBody& body);

    // After something has moved or come, and before it goes: who overlaps whose box.
    void updateOverlaps(hkCollidable& collidable);
    void clearOverlaps(hkCollidable& collidable);

    using BulletParts::boxes;

    hkContactOverflowListener* overflowListener = nullptr;
    int maximumPointCount = 0;
    hkStepTimes times;
    std::vector<hkRagdollConstraint*> joints;
    int restorings = 0; // that live

private:
    static hkRigidBody& getBody(const btCollisionObject* object) {
        return static_cast<hkRigidBody&>(*static_cast<hkCollidable*>(object->getUserPointer()));
    }

    bool needBroadphaseCollision(btBroadphaseProxy* a, btBroadphaseProxy* b) const override;
    void performDiscreteCollisionDetection() override;
    void saveKinematicState(btScalar) override {} // which takes speeds from how far bodies have gone
    void solveConstraints(btContactSolverInfo& info) override;

    static bool isDriven(const hkRigidBody& body); // by velocities that nothing stops
    void moveKeyframedBodies(float seconds);
    void followBodies();
    void keepInFront(hkRigidBody& body);
    void limitPressure(float seconds);
    bool goAlong(const hkRigidBody& a, const hkRigidBody& b) const;
    void judgeContacts(btPersistentManifold& manifold);
    bool isRejected(hkRigidBody& entity, hkRigidBody& a, hkRigidBody& b, const btManifoldPoint& point) const;
    void letPass(hkRigidBody& a, hkRigidBody& b, bool isForeseen);
    void reportOverflows();

    hkWorld& m_world;
    std::vector<hkRigidBody*> m_passing; // through each other, as a listener wants it
    float m_lookAheadTime = 0;           // while Bullet moves the bodies, and looks ahead for the fast ones
};
