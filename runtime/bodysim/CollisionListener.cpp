/*
 * Keeps the fastest contact of the listened-to body since the last reset. A new contact first
 * passes the ignored bodies, then the test for stuck limbs, which may lengthen that list, and only
 * then is its speed compared. A winner is refined by a short ray against the other body, which
 * yields the material and the point on the surface. evaluate hands this over and clears it, so the
 * getters must be read before that call.
 */
#include "runtime/bodysim/CollisionListener.h"

#include "runtime/bodysim/Convert.h"
#include "runtime/bodysim/LineSegment.h"
#include "runtime/bodysim/RigidBodyDynamicObject.h"

#include <algorithm>

namespace {

// The normal points into the surface. The identity when it is no good.
M_Matrix4x3 makeContactFrame(const M_Vector3& position, const M_Vector3& normal) {
    // Put as a negated comparison so that a NaN fails too.
    if (!(std::abs(normal.lengthSquared() - 1) <= 0.02f)) return {};
    M_Matrix4x3 frame;
    frame.translation = position;
    M_Matrix3& rows = frame.rotation;
    rows[1] = -normal;
    // The helper axis must not run along the normal, or the cross products vanish. A normal of (0,
    // -1, 0) gives the identity rotation; for (1, 0, 0) the helper is Z.
    rows[0] = std::abs(rows[1].x) > 0.95f ? M_Vector3::unitZ() : M_Vector3::unitX();
    rows[2] = rows[0] ^ rows[1];
    rows[0] = rows[1] ^ rows[2];
    rows.orthonormalize();
    return frame;
}

// A limb that is stuck in something moving would be thrown away by it.
bool isStuckInMovingObject(const X_RigidBody& owner, const X_RigidBody& other,
                           const hkContactPoint& contact) {
    if (owner.getType() != X_RigidBodyType::RagdollBone ||
        other.getType() != X_RigidBodyType::DynamicObject || contact.getDistance() >= -0.05f)
        return false;
    const auto& object = static_cast<const X_RigidBodyDynamicObject&>(other);
    return !object.isElevator() &&
           (object.getLinearVelocity().length3() > 0.01f || object.getAngularVelocity().length3() > 0.01f);
}

} // namespace

X_CollisionListener::X_CollisionListener(unsigned collisionMask) : m_collisionMask(collisionMask) {}
X_CollisionListener::~X_CollisionListener() { X_RigidBody::clearOverlaps(m_ignoredBodies); }

void X_CollisionListener::reset() {
    m_strongestImpact = WeakestImpact;
    m_hasCollided = false;
    m_surfaceMaterialIndex = -1;
    m_contactFrame = {};
}

void X_CollisionListener::addIgnoredBody(X_RigidBody* body) {
    X_RigidBody::addOverlap(m_ignoredBodies, body);
}

bool X_CollisionListener::evaluate(int& surfaceMaterial, M_Matrix4x3& contactFrame, float minimumImpact) {
    // Impacts at or below 2 are never stored, so limits up to 2 all act alike. On false the
    // arguments stay untouched, yet the memory is cleared.
    const bool counts = m_hasCollided && m_strongestImpact > minimumImpact;
    if (counts) {
        surfaceMaterial = m_surfaceMaterialIndex;
        contactFrame = m_contactFrame;
    }
    reset();
    return counts;
}

void X_CollisionListener::contactPointAdded(hkContactPointAddedEvent& event) {
    const bool ownerIsA = &event.entity == &event.bodyA;
    const hkRigidBody& otherEntity = ownerIsA ? event.bodyB : event.bodyA;
    const X_RigidBody* const owner = X_RigidBody::get(event.entity);
    X_RigidBody* const other = X_RigidBody::get(otherEntity);
    if (!owner || !other) return;

    if (std::find(m_ignoredBodies.begin(), m_ignoredBodies.end(), other) != m_ignoredBodies.end()) {
        event.reject = true;
        return;
    }
    if (isStuckInMovingObject(*owner, *other, event.contact)) {
        // This lasts: later contacts with the body are rejected above, even once it stands still.
        addIgnoredBody(other);
        event.reject = true;
        return;
    }

    const float impact = std::abs(event.projectedVelocity);
    if (!(impact > m_strongestImpact) || !(other->getCollisionMask() & m_collisionMask)) return;
    m_strongestImpact = impact;
    // The ray below may miss, and the former material must not go with the new contact.
    m_surfaceMaterialIndex = -1;

    // From the owner into what it hit.
    M_Vector3 position = X_Convert::toMVector3(event.contact.position);
    M_Vector3 normal = X_Convert::toMVector3(event.contact.separatingNormal);
    // The contact's normal points from B to A, so it is turned only when the owner is A.
    if (ownerIsA) normal = -normal;
    if (const hkShape* shape = otherEntity.getShape()) {
        // Reaches 0.2 to either side of the contact. A hit at fraction 0.25 puts the position 0.1
        // before it.
        const X_LineSegment segment(position - normal * 0.2f, position + normal * 0.2f);
        hkVector4 start, end;
        X_Convert::toHVector4(start, segment.getStart());
        X_Convert::toHVector4(end, segment.getEnd());
        const hkTransform& place = otherEntity.getTransform();
        hkShape::hkRayResults results;
        const X_HavokGeometry* geometry = nullptr;
        if (shape->castRay(place.transformBack(start), place.transformBack(end), results)) {
            other->extractCollisionDetails(m_surfaceMaterialIndex, geometry, segment, results, &otherEntity);
            // The contact may lie on the owner, which has entered the surface or is still before it.
            position = segment.getStart() + (segment.getEnd() - segment.getStart()) * results.fraction;
        }
    }
    m_contactFrame = makeContactFrame(position, normal);
    m_hasCollided = true;
}
