/*
 * Builds movable objects from convex hulls and controls how they are moved, pushed and listed.
 * Both constructors fill in an hkRigidBodyInfo and pass it to make(), which creates the entity,
 * hooks up the listeners and sets the first state. The state decides the collision layers and the
 * kind of motion together. A push by a character is limited by the speeds of both before it
 * reaches the entity. Each change of the overlap lists also updates one static list of the objects
 * that touch a character or portal.
 */
#include "runtime/bodysim/RigidBodyDynamicObject.h"

#include "bedrock/Memory.h"
#include "runtime/bodysim/CollisionLayers.h"
#include "runtime/bodysim/Convert.h"
#include "runtime/bodysim/HavokGeometry.h"
#include "runtime/bodysim/HavokHelpers.h"

#include <algorithm>

namespace {

using L = X_CollisionLayers;

constexpr float SmallestMass = 0.01f; // for materials that weigh nothing
constexpr unsigned Obstacles = L::RoomGeneric | L::ObjectGeneric;

} // namespace

void X_ActivationListenerDynamicObject::activated(hkRigidBody&) { m_body.notifyActivated(); }

// Shared by all objects; it holds bare pointers and owns none of them.
std::vector<X_RigidBody*> X_RigidBodyDynamicObject::sm_withOverlaps;

X_RigidBodyDynamicObject* X_RigidBodyDynamicObject::allocateRigidBodyDynamicObject(
    const std::vector<X_HavokGeometry*>& geometries, float density, float restitution, float friction,
    bool hasDecals, bool isHollow, float surfaceThickness, const char* name) {
    return R_new<X_RigidBodyDynamicObject>(geometries, density, restitution, friction, hasDecals, isHollow,
                                           surfaceThickness, name);
}
X_RigidBodyDynamicObject*
X_RigidBodyDynamicObject::allocateRigidBodyDynamicObject(const X_RigidBodyDynamicObject& source) {
    return R_new<X_RigidBodyDynamicObject>(source);
}

X_RigidBodyDynamicObject::X_RigidBodyDynamicObject(const std::vector<X_HavokGeometry*>& geometries,
                                                   float density, float restitution, float friction,
                                                   bool hasDecals, bool isHollow, float surfaceThickness,
                                                   const char* name)
    : m_name(name ? name : ""), m_isGeometric(!geometries.empty()), m_hasDecals(hasDecals),
      m_collisionListener(Obstacles) {
    // Must be gathered before make(), because setState() builds the collision layers from it.
    // Without geometries it stays 0.
    for (const X_HavokGeometry* geometry : geometries) m_geometryMask |= geometry->getCollisionMask();
    hkRigidBodyInfo info;
    if (m_isGeometric)
        info.shape = X_HavokHelpers::createConvexShapes(geometries, m_name.c_str());
    else
        info.shape = std::make_shared<hkSphereShape>(0.05f);
    const hkMassProperties form = info.shape->getMassProperties();
    // At density 500, a solid of volume 1 weighs 500; a hollow one with surface 6 and thickness
    // 0.01 weighs 500 * 0.06 = 30.
    info.mass =
        std::max(density * (isHollow ? form.surfaceArea * surfaceThickness : form.volume), SmallestMass);
    info.restitution = restitution;
    info.friction = friction;
    make(info);
}

X_RigidBodyDynamicObject::X_RigidBodyDynamicObject(const X_RigidBodyDynamicObject& source)
    : m_name(source.m_name), m_isGeometric(source.m_isGeometric), m_hasDecals(source.m_hasDecals),
      m_isElevator(source.m_isElevator), m_geometryMask(source.m_geometryMask),
      m_collisionListener(Obstacles) {
    hkRigidBodyInfo info;
    info.shape = source.m_entity->shareShape();
    info.transform = source.m_entity->getTransform();
    // Taken from the stored mass, which holds whatever motion the source has at the moment.
    info.mass = source.m_mass;
    info.restitution = source.getRestitution();
    info.friction = source.m_entity->getFriction();
    make(info);
    // make() has just set the copy to dynamic and colliding, so the source's state is applied
    // afterwards. The runtime object, the overlaps and the activation flag are not copied.
    setState(source.isKeyframed(), source.m_collidesAgainstCharacters);
    shareGeometries(source);
}

void X_RigidBodyDynamicObject::make(const hkRigidBodyInfo& info) {
    m_mass = info.mass;
    setEntity(info);
    m_entity->setCollisionListener(&m_collisionListener);
    m_entity->setActivationListener(&m_activationListener);
    // Comes last because it writes the layers and the motion into the entity created above.
    setState(false, true);
}

X_RigidBodyDynamicObject::~X_RigidBodyDynamicObject() {
    // The destructor of the base class takes the object out of the static list; here only the
    // lists that it keeps itself are emptied, before they are destroyed.
    removeFromWorld();
    clearOverlaps(m_overlappingCharacters);
    clearOverlaps(m_overlappingPortals);
}

void X_RigidBodyDynamicObject::extractCollisionDetails(int& surfaceMaterial, const X_HavokGeometry*& geometry,
                                                       const X_LineSegment& segment,
                                                       const hkShape::hkRayResults& hit,
                                                       const hkCollidable*) const {
    extractHullDetails(surfaceMaterial, geometry, segment, hit);
}

// --- motion

void X_RigidBodyDynamicObject::setState(bool keyframed, bool collidesAgainstCharacters) {
    m_collidesAgainstCharacters = collidesAgainstCharacters;
    unsigned layers = m_geometryMask | L::Object;
    if (!keyframed) layers |= L::MovingObject;
    // Removed after the geometries' layers went in, so these two are gone even when a geometry
    // asks for them.
    if (!collidesAgainstCharacters) layers &= ~(L::ObjectPlayer | L::ObjectEnemy);
    m_entity->setCollisionFilterInfo(layers);
    m_entity->setMotion(keyframed ? hkMotion::Keyframed : hkMotion::Dynamic);
}

float X_RigidBodyDynamicObject::getCurrentVelocity(float radius) const {
    // An upper bound, reached when the turning adds straight to the movement: speed 3, spin 2 and
    // radius 0.5 give 4.
    return getLinearVelocity().length3() + getAngularVelocity().length3() * radius;
}

void X_RigidBodyDynamicObject::hittingCharacterController(const M_Vector3& point, const M_Vector3& direction,
                                                          float impulse, const M_Vector3& characterVelocity) {
    hkVector4 where, way, velocity;
    X_Convert::toHVector4(where, point);
    X_Convert::toHVector4(way, direction);
    X_Convert::toHVector4(velocity, characterVelocity);
    applyCollisionImpulse2(where, way, impulse, velocity);
}

void X_RigidBodyDynamicObject::applyCollisionImpulse2(const hkVector4& point, const hkVector4& direction,
                                                      float impulse, const hkVector4& characterVelocity) {
    const auto pushed = [](float speed) { return std::max(2.0f, 1.2f * speed); };
    // Measured before the push, so an object that is already faster than the character is not
    // slowed down to the character's pace.
    const float limit = std::max(getLinearVelocity().length3(), pushed(characterVelocity.length3()));
    // No more than it takes: the whole push would throw back what comes as if the character were of rubber.
    // The rest holds it, or it would tip over.
    const float needed =
        getMass() *
        std::max(pushed(characterVelocity.dot3(direction)) - getLinearVelocity().dot3(direction), 0.0f);
    // For mass 10, a character coming at 5 along the direction and an object moving at 2 that way,
    // needed is 10 * (6 - 2) = 40. An impulse of 100 is then cut to 40 and the present spin to 0.4
    // of itself. As needed is never negative, the divisor is above zero here.
    if (impulse > needed) {
        setAngularVelocity(getAngularVelocity() * (needed / impulse));
        impulse = needed;
    }
    // The body of a character begins half a metre above the floor, but hands reach further down.
    applyPointImpulse(direction * impulse, (point + getCenterOfMassInWorldSpace()) * 0.5f);
    const float speed = getLinearVelocity().length3();
    // Both velocities shrink by the same factor, which keeps the ratio of rolling to sliding: with
    // limit 6 and speed 8 each is multiplied by 0.75.
    if (speed > limit) {
        setLinearVelocity(getLinearVelocity() * (limit / speed));
        setAngularVelocity(getAngularVelocity() * (limit / speed));
    }
    applySpeedLimits();
}

// The flag stays up until resetActivation() is called, so several wakings in between count as one.
void X_RigidBodyDynamicObject::notifyActivated() { m_wasActivated = true; }

// --- what overlaps it

void X_RigidBodyDynamicObject::addOverlappingCharacter(X_RigidBody* character) {
    addOverlap(m_overlappingCharacters, character);
    updateListing();
}
void X_RigidBodyDynamicObject::removeOverlappingCharacter(X_RigidBody* character) {
    removeOverlap(m_overlappingCharacters, character);
    updateListing();
}
void X_RigidBodyDynamicObject::addOverlappingPortal(X_RigidBody* portal) {
    addOverlap(m_overlappingPortals, portal);
    updateListing();
}
void X_RigidBodyDynamicObject::removeOverlappingPortal(X_RigidBody* portal) {
    removeOverlap(m_overlappingPortals, portal);
    updateListing();
}

void X_RigidBodyDynamicObject::addDynamicObjectWithOverlap(X_RigidBodyDynamicObject* body) {
    addOverlap(sm_withOverlaps, body);
}
void X_RigidBodyDynamicObject::removeDynamicObjectWithOverlap(X_RigidBodyDynamicObject* body) {
    removeOverlap(sm_withOverlaps, body);
}

// Runs after every add or remove above. It may be repeated freely, since addOverlap() enters a
// body only once.
void X_RigidBodyDynamicObject::updateListing() {
    if (m_overlappingCharacters.empty() && m_overlappingPortals.empty())
        removeDynamicObjectWithOverlap(this);
    else
        addDynamicObjectWithOverlap(this);
}
