#pragma once

#include "platform/physics/Collidable.h"

class btRigidBody;
class hkCollisionListener;
class hkRigidBody;

enum class hkMotion {
    Dynamic,   // forces and collisions move it
    Keyframed, // its velocities move it, and nothing stops it
    Fixed      // stays where it was put
};

struct hkRigidBodyInfo {
    std::shared_ptr<const hkShape> shape;
    hkTransform transform;
    hkMotion motion = hkMotion::Dynamic;
    float mass = 1;
    float inertiaScale = 1; // above 1 it is harder to turn than its mass tells
    float friction = 0.5f, restitution = 0.4f;
    float linearDamping = 0, angularDamping = 0.05f; // the share of the speed that is lost in a second
    // A body that stays slower comes to rest, in units and radians a second.
    float restingSpeed = 0.15f, restingTurn = 0.3f;
    unsigned collisionFilterInfo = 0;
};

// It may move bodies, but not take them out of the world.
class hkActivationListener {
public:
    virtual ~hkActivationListener() = default;
    // The body was asleep and moves again; told by the call that woke it, or after the step.
    virtual void activated(hkRigidBody& body) = 0;
};

// A body that the world moves. Bodies that come to rest fall asleep, and wake when something touches them or
// what they rest on moves or goes. All vectors are in the world's space.
class hkRigidBody final : public hkCollidable {
public:
    explicit hkRigidBody(const hkRigidBodyInfo& info);
    ~hkRigidBody() override; // leaves the world

    hkMotion getMotion() const { return m_motion; }
    void setMotion(hkMotion motion); // keeps the velocities, but a fixed body has none

    hkTransform getTransform() const override { return m_transform; }
    void setTransform(const hkTransform& transform); // wakes what touched it
    hkVector4 getCenterOfMass() const;

    float getMass() const { return m_motion == hkMotion::Dynamic ? m_mass : 0; }
    float getFriction() const;
    float getRestitution() const;

    hkVector4 getLinearVelocity() const; // of the centre of mass
    hkVector4 getAngularVelocity() const;
    hkVector4 getPointVelocity(const hkVector4& point) const;
    void setLinearVelocity(const hkVector4& velocity);
    void setAngularVelocity(const hkVector4& velocity);

    // Only dynamic bodies yield to these. A force acts during the next step, and on until a time is over.
    void applyLinearImpulse(const hkVector4& impulse);
    void applyAngularImpulse(const hkVector4& impulse);
    void applyPointImpulse(const hkVector4& impulse, const hkVector4& point);
    void applyForce(const hkVector4& force, const hkVector4& point, float seconds = 0);

    bool isActive() const; // outside a world, whether it starts awake
    void activate();
    void deactivate(); // until something wakes it

    // Not owned; null for none.
    void setCollisionListener(hkCollisionListener* listener) { m_collisionListener = listener; }
    void setActivationListener(hkActivationListener* listener) { m_activationListener = listener; }

private:
    friend class hkWorld;
    friend class hkRagdollConstraint;
    struct Form; // the shape about its centre of mass

    void applyMotion();
    void applyForces(float seconds); // for a step
    void lookAhead();                // for what it would pass through
    void place(const hkTransform& transform);
    void setVelocities(const hkVector4& linear, const hkVector4& angular);
    bool canTake(const hkVector4& push) const;
    void followBullet(); // takes over where the last step has moved it
    void tellActivation();

    hkMotion m_motion;
    float m_mass;
    hkTransform m_transform;
    std::unique_ptr<Form> m_form;
    std::unique_ptr<btRigidBody> m_body;
    hkVector4 m_linearVelocity, m_angularVelocity; // of a keyframed body
    hkCollisionListener* m_collisionListener = nullptr;
    hkActivationListener* m_activationListener = nullptr;
    bool m_wasActive = true; // when its listener last knew
    float m_depth = 0;       // to which something has entered it in the present step
    hkVector4 m_force, m_torque;
    float m_forceTime = 0; // for which these still act
};
