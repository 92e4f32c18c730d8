#pragma once

#include "platform/physics/ClosestPoints.h"
#include "platform/physics/RigidBody.h"

// Two bodies touch where they did not before.
struct hkContactPointAddedEvent {
    hkRigidBody& entity; // whose listener is asked
    hkRigidBody& bodyA;  // one of the two is the entity
    hkRigidBody& bodyB;
    hkContactPoint contact;  // its normal points from B to A
    float projectedVelocity; // of A against B along the normal; below 0 while they approach
    bool reject = false;     // set to let the bodies pass through each other here
};

// Asked before the contact has any effect. It must not add, remove or place bodies.
class hkCollisionListener {
public:
    virtual ~hkCollisionListener() = default;
    virtual void contactPointAdded(hkContactPointAddedEvent& event) = 0;
};
