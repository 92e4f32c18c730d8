/*
 * Wraps a Bullet body whose origin is the centre of mass, while callers place the shape's own
 * origin. Place and followBullet convert between the two by the form's centre. The kind of motion
 * decides the mass, Bullet's flags and where velocities are read from, so it changes only together
 * with applyMotion. Calls that push or move a body check their input first and wake it, and
 * tellActivation reports a change from asleep to awake once.
 */
#include "platform/physics/RigidBody.h"

#include "platform/physics/Form.h"
#include "platform/physics/Simulation.h"

#include <algorithm>

hkRigidBody::hkRigidBody(const hkRigidBodyInfo& info)
    : hkCollidable(info.shape, info.collisionFilterInfo, false), m_motion(info.motion), m_mass(info.mass),
      m_form(std::make_unique<Form>(info.shape.get())) {
    // NaN fails this test as well. A refused body is still made, but as a fixed one, so the next
    // check does not refuse it again.
    if (m_motion == hkMotion::Dynamic && !(std::isfinite(m_mass) && m_mass > 0)) {
        refuse("A body cannot move", "Its mass is not above 0");
        m_motion = hkMotion::Fixed;
    }
    if (m_motion != hkMotion::Fixed && m_form->hasSurfaces) {
        refuse("A body cannot move", "Its shape is a surface");
        m_motion = hkMotion::Fixed;
    }
    // Made without mass, which applyMotion sets below, and without a motion state, so transforms
    // are read from the body itself.
    btRigidBody::btRigidBodyConstructionInfo made(0, nullptr, &m_form->getShape());
    made.m_friction = info.friction;
    made.m_restitution = info.restitution;
    made.m_linearDamping = info.linearDamping;
    made.m_angularDamping = info.angularDamping;
    made.m_linearSleepingThreshold = info.restingSpeed;
    made.m_angularSleepingThreshold = info.restingTurn;
    m_body = std::make_unique<btRigidBody>(made);
    // The pointer is stored as void, so it must be cast back to hkCollidable, the type that it has
    // here, and not to hkRigidBody.
    m_body->setUserPointer(static_cast<hkCollidable*>(this));
    lookAhead();
    // Must come before applyMotion, which hands the inertia to Bullet.
    m_form->inertia *= info.inertiaScale;
    applyMotion();
    if (!info.transform.isFinite())
        refuse("A body cannot be placed", "Its transform is not finite");
    else
        place(info.transform);
}

hkRigidBody::~hkRigidBody() {
    if (getWorld()) getWorld()->remove(*this);
}

void hkRigidBody::lookAhead() {
    // What goes through a wall by more than a part of itself in one step may be pushed out on the far side.
    m_body->setCcdMotionThreshold(m_form->innerRadius / 4);
    // With an inner radius of 0.4, a step of more than 0.1 is swept, with a ball of radius 0.2.
    m_body->setCcdSweptSphereRadius(m_form->innerRadius / 2);
}

void hkRigidBody::applyMotion() {
    const float mass = getMass();
    // The form's inertia is for a mass of 1. Fixed and keyframed bodies have a mass of 0 here,
    // which Bullet takes as immovable.
    m_body->setMassProps(mass, toBullet(m_form->inertia * mass));
    // Read after setMassProps, which itself marks a body without mass as static; a keyframed one
    // must lose that mark again.
    int flags = m_body->getCollisionFlags() &
                ~(btCollisionObject::CF_STATIC_OBJECT | btCollisionObject::CF_KINEMATIC_OBJECT);
    if (m_motion == hkMotion::Fixed) flags |= btCollisionObject::CF_STATIC_OBJECT;
    if (m_motion == hkMotion::Keyframed) flags |= btCollisionObject::CF_KINEMATIC_OBJECT;
    m_body->setCollisionFlags(flags);
    m_body->updateInertiaTensor();
}

void hkRigidBody::setMotion(hkMotion motion) {
    if (motion == m_motion) return;
    if (motion != hkMotion::Fixed && m_form->hasSurfaces) {
        refuse("A body cannot move", "Its shape is a surface");
        return;
    }
    hkWorld* const world = getWorld();
    // Read before m_motion changes, since the getters choose between our copy and Bullet's by it.
    const hkVector4 linear = getLinearVelocity(), angular = getAngularVelocity();
    if (world) world->m_simulation->detach(*this);
    m_motion = motion;
    applyMotion();
    // The world is asked for again, so that a body which has left it during the detaching is not
    // attached.
    if (getWorld()) world->m_simulation->attach(*this);
    const bool moves = motion != hkMotion::Fixed;
    setVelocities(moves ? linear : hkVector4(), moves ? angular : hkVector4());
    activate();
}

void hkRigidBody::place(const hkTransform& transform) {
    m_transform = transform;
    const btTransform centre = toBullet(transform * m_form->centre);
    m_body->setWorldTransform(centre);
    // Bullet works out a kinematic body's velocity from the way between these two transforms, so a
    // jump must set both.
    m_body->setInterpolationWorldTransform(centre);
    m_body->updateInertiaTensor();
}

void hkRigidBody::followBullet() {
    // Undoes what place does: with the centre 1 above the origin and no rotation, a body placed at
    // height 5 is at 6 for Bullet, and comes back as 5.
    m_transform = fromBullet(m_body->getWorldTransform()) * m_form->centre.inverse();
}

void hkRigidBody::setTransform(const hkTransform& transform) {
    if (!transform.isFinite()) {
        refuse("A body cannot be placed", "Its transform is not finite");
        return;
    }
    if (!getWorld()) {
        place(transform);
        return;
    }
    hkWorld::Simulation& simulation = *getWorld()->m_simulation;
    simulation.wakeNeighbours(*this); // which may have rested on it
    place(transform);
    simulation.moved(*this);
    // The first call was for those at the old place, this one is for those at the new.
    simulation.wakeNeighbours(*this);
    activate();
}

hkVector4 hkRigidBody::getCenterOfMass() const { return fromBullet(m_body->getWorldTransform().getOrigin()); }

float hkRigidBody::getFriction() const { return m_body->getFriction(); }
float hkRigidBody::getRestitution() const { return m_body->getRestitution(); }

hkVector4 hkRigidBody::getLinearVelocity() const {
    return m_motion == hkMotion::Keyframed ? m_linearVelocity : fromBullet(m_body->getLinearVelocity());
}
hkVector4 hkRigidBody::getAngularVelocity() const {
    return m_motion == hkMotion::Keyframed ? m_angularVelocity : fromBullet(m_body->getAngularVelocity());
}
hkVector4 hkRigidBody::getPointVelocity(const hkVector4& point) const {
    // Turning at 2 about z, a point 3 along x from the centre gains a velocity of 6 along y.
    return getLinearVelocity() + getAngularVelocity().cross(point - getCenterOfMass());
}

// Wakes nothing, so that deactivate can use it to stop a body. Both copies are set, whatever the
// motion.
void hkRigidBody::setVelocities(const hkVector4& linear, const hkVector4& angular) {
    m_linearVelocity = linear;
    m_angularVelocity = angular;
    m_body->setLinearVelocity(toBullet(linear));
    m_body->setAngularVelocity(toBullet(angular));
}

void hkRigidBody::setLinearVelocity(const hkVector4& velocity) {
    if (!canTake(velocity)) return;
    setVelocities(velocity, getAngularVelocity());
    activate();
}

void hkRigidBody::setAngularVelocity(const hkVector4& velocity) {
    if (!canTake(velocity)) return;
    setVelocities(getLinearVelocity(), velocity);
    activate();
}

// Also used for points, of which only finiteness matters. A fixed body is turned down without a
// message; a keyframed one passes, so the impulses and forces ask for Dynamic themselves.
bool hkRigidBody::canTake(const hkVector4& push) const {
    if (!push.isFinite3())
        return refuse("A body cannot be moved", "Its velocity, or what pushes it, is not finite");
    return m_motion != hkMotion::Fixed;
}

void hkRigidBody::applyLinearImpulse(const hkVector4& impulse) {
    if (!canTake(impulse) || m_motion != hkMotion::Dynamic) return;
    activate();
    m_body->applyCentralImpulse(toBullet(impulse));
}

void hkRigidBody::applyAngularImpulse(const hkVector4& impulse) {
    if (!canTake(impulse) || m_motion != hkMotion::Dynamic) return;
    activate();
    m_body->applyTorqueImpulse(toBullet(impulse));
}

void hkRigidBody::applyPointImpulse(const hkVector4& impulse, const hkVector4& point) {
    if (!canTake(impulse) || !canTake(point) || m_motion != hkMotion::Dynamic) return;
    activate();
    // Bullet wants the point relative to the centre of mass, not in the world.
    m_body->applyImpulse(toBullet(impulse), toBullet(point - getCenterOfMass()));
}

void hkRigidBody::applyForce(const hkVector4& force, const hkVector4& point, float seconds) {
    if (!canTake(force) || !canTake(point) || m_motion != hkMotion::Dynamic) return;
    activate();
    // Forces add up and share one time, the longest asked for: one for 1 second and one for 0.5
    // both act for 1 second.
    m_force += force;
    m_torque += (point - getCenterOfMass()).cross(force);
    m_forceTime = std::max(m_forceTime, seconds);
}

void hkRigidBody::applyForces(float seconds) {
    m_body->applyCentralForce(toBullet(m_force));
    m_body->applyTorque(toBullet(m_torque));
    m_forceTime -= seconds;
    // 0.1 seconds at 30 steps a second last three steps, though the remainder may not be exactly
    // 0. A time of 0 falls below at once, so such a force acts for one step.
    if (m_forceTime > seconds / 2) return; // else what rounding leaves
    m_force = m_torque = {};
    m_forceTime = 0;
}

bool hkRigidBody::isActive() const { return m_motion != hkMotion::Fixed && m_body->isActive(); }

void hkRigidBody::activate() {
    if (m_motion == hkMotion::Fixed) return;
    // Without true, Bullet would ignore the call for a keyframed body.
    m_body->activate(true);
    tellActivation();
}

void hkRigidBody::deactivate() {
    if (m_motion == hkMotion::Fixed) return;
    setVelocities({}, {});
    m_body->forceActivationState(ISLAND_SLEEPING);
    // Noted here, so that the next waking counts as one.
    m_wasActive = false;
}

void hkRigidBody::tellActivation() {
    const bool wakes = isActive() && !m_wasActive;
    // Set before the listener is called, so that a listener which activates the body again is not
    // told twice.
    m_wasActive = isActive();
    if (wakes && m_activationListener && getWorld()) m_activationListener->activated(*this);
}
