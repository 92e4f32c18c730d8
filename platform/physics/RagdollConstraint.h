#pragma once

#include "platform/physics/Types.h"

#include <memory>

class btTypedConstraint;
class hkRigidBody;
class hkWorld;

// How a joint may turn, in radians.
struct hkRagdollLimits {
    // The joint's place in either body. Its x axis, about which it twists, leaves the parent along the child;
    // its y axis is the one about which it bends. All angles are 0 while the two frames coincide.
    hkTransform parentFrame, childFrame;
    float minimumBend = 0, maximumBend = 0;
    float coneAngle = 0;  // how far it leans to either side of the plane in which it bends
    float twistAngle = 0; // in either direction
};

// Keeps two bodies together at a point. They do not collide with each other while it is in a world.
class hkRagdollConstraint {
public:
    hkRagdollConstraint(hkRigidBody& parent, hkRigidBody& child, const hkRagdollLimits& limits);
    ~hkRagdollConstraint(); // leaves the world; must go before its bodies do

    hkWorld* getWorld() const { return m_world; }
    bool joins(const hkRigidBody& body) const { return &body == m_parent || &body == m_child; }

private:
    friend class hkWorld;

    void prepare(float seconds); // for a step: wakes the two, and slows down how they turn against each other

    const hkRigidBody *m_parent, *m_child;
    std::unique_ptr<btTypedConstraint> m_joint;
    hkWorld* m_world = nullptr;
};
