/*
 * Wraps one hkRigidBody and converts between the game's matrices and vectors and those of the
 * physics library. A derived class must call setEntity() before anything else here is used, as the
 * other methods work through m_entity. Ordinary velocity changes pass through two setters that
 * ignore tiny differences, and the speed limits build on them. Tests against other bodies first
 * gather candidates by box and filter, then examine each one exactly. Saving and loading share one
 * chunk layout, so the two must change together.
 */
#include "runtime/bodysim/RigidBodyEntity.h"

#include "runtime/bodysim/Convert.h"
#include "runtime/bodysim/OverlapClosestPointsDetails.h"
#include "runtime/bodysim/PhysicalSimulation.h"
#include "runtime/bodysim/PhysicalSimulationStatistics.h"
#include "runtime/bodysim/SavedValues.h"

#include <algorithm>
#include <numbers>

namespace {

constexpr unsigned ChunkId = 0x77770001, ChunkVersion = 1;
constexpr float MaximumLinearSpeed = 22.5f, MaximumAngularSpeed = 3 * std::numbers::pi_v<float>;

// Compares each component with a tolerance of 0.001. Written as a negation so that a NaN counts as
// different.
bool differs(const hkVector4& a, const hkVector4& b) {
    const hkVector4 change = a - b;
    return !(std::abs(change.x) <= 0.001f && std::abs(change.y) <= 0.001f && std::abs(change.z) <= 0.001f);
}

} // namespace

X_RigidBodyEntity::~X_RigidBodyEntity() = default;

void X_RigidBodyEntity::setEntity(const hkRigidBodyInfo& info) {
    m_entity = std::make_unique<hkRigidBody>(info);
    // User data is an untyped pointer that X_RigidBody::get() casts back to X_RigidBody, so it has
    // to be stored as exactly that type.
    m_entity->setUserData(static_cast<X_RigidBody*>(this));
}

// --- in the world

void X_RigidBodyEntity::addToWorld(const M_Matrix4x3& displayToWorld) {
    // Makes a second call move the body instead of adding it twice.
    removeFromWorld();
    // A fixed body ignores the matrix and enters at the transform it already has.
    if (m_entity->getMotion() != hkMotion::Fixed) setDisplayToWorldTransform(displayToWorld);
    X_PhysicalSimulation::requireWorld().add(*m_entity);
    X_PhysicalSimulationStatistics::add(this);
}

void X_RigidBodyEntity::removeFromWorld() {
    if (!isAddedToWorld()) return;
    m_entity->getWorld()->remove(*m_entity);
    X_PhysicalSimulationStatistics::remove(this);
}

void X_RigidBodyEntity::setTransform(const hkTransform& transform) {
    // A fixed body can be placed only while it is out of the world; afterwards the call does
    // nothing.
    if (m_entity->getMotion() == hkMotion::Fixed && isAddedToWorld()) return;
    m_entity->setTransform(transform);
}

void X_RigidBodyEntity::setDisplayToWorldTransform(const M_Matrix4x3& transform) {
    hkQuaternion rotation;
    X_Convert::toHQuaternion(rotation, transform.rotation);
    hkTransform place;
    place.rotation = rotation.getRotation();
    X_Convert::toHVector4(place.translation, transform.translation);
    setTransform(place);
}

void X_RigidBodyEntity::getDisplayToWorldTransform(M_Matrix4x3& transform) const {
    transform = X_Convert::toMMatrix4x3(m_entity->getTransform());
}

M_Vector3 X_RigidBodyEntity::getDisplayToWorldTranslation() const {
    return X_Convert::toMVector3(getPosition());
}

void X_RigidBodyEntity::getAABB(M_Vector3& min, M_Vector3& max) const {
    const hkAabb box = m_entity->getShape()->getAabb(m_entity->getTransform(), 0);
    min = X_Convert::toMVector3(box.min);
    max = X_Convert::toMVector3(box.max);
}

// --- motion

void X_RigidBodyEntity::setLinearVelocity(const hkVector4& velocity) {
    // A change of at most 0.001 in every component is dropped, and the old velocity stays.
    if (differs(velocity, getLinearVelocity())) m_entity->setLinearVelocity(velocity);
}

void X_RigidBodyEntity::setAngularVelocity(const hkVector4& velocity) {
    if (differs(velocity, getAngularVelocity())) m_entity->setAngularVelocity(velocity);
}

void X_RigidBodyEntity::setVelocities(const M_Matrix4x3& target, float dt) {
    // Zero, negative and NaN time steps leave the velocities as they are.
    if (!(dt > 0)) return;
    M_Matrix4x3 present;
    getDisplayToWorldTransform(present);
    const M_Vector3 centre = X_Convert::toMVector3(getCenterOfMassInWorldSpace());
    M_Matrix4x3 way = present;
    // Gives the motion in world space that carries any point of the body from its present place to
    // the target.
    way.invert() *= target;
    // The axis of the turn lies in what is not symmetric about it.
    const M_Matrix3& turn = way.rotation;
    // For a quarter turn about z, row 0 is (0, 1, 0) and row 1 is (-1, 0, 0), so the axis becomes
    // (0, 0, 2), the sine 1 and the cosine 0.
    M_Vector3 axis(turn[1].z - turn[2].y, turn[2].x - turn[0].z, turn[0].y - turn[1].x);
    const float sine = axis.length() / 2, cosine = (turn[0].x + turn[1].y + turn[2].z - 1) / 2;
    // No turn at all has a vanishing sine too, but its cosine is 1; it skips this branch and ends
    // with an angle of about 0.
    if (sine < 1e-4f && cosine < 0) {
        // Half a turn has no such part. Its axis is the row that it moves least, taken twice.
        const int row =
            turn[0].x > turn[1].y ? (turn[0].x > turn[2].z ? 0 : 2) : (turn[1].y > turn[2].z ? 1 : 2);
        // Half a turn about y has the diagonal -1, 1, -1, so row 1 is chosen, and (0, 1, 0)
        // becomes (0, 2, 0). The largest diagonal element avoids a row that is nearly cancelled
        // out.
        axis = turn[row];
        axis[row] += 1;
    }
    // The sine is never negative, so the angle lies between 0 and pi and the body turns the
    // shorter way.
    const float angle = std::atan2(sine, cosine);
    hkVector4 linear, angular;
    // Follows the centre of mass, not the origin, because the linear velocity is that of the
    // centre of mass. A shift of 0.5 in 0.1 seconds gives 5.
    X_Convert::toHVector4(linear, (centre * way - centre) / dt);
    X_Convert::toHVector4(angular, axis.normalizeSafe() * (angle / dt));
    // What has arrived may fall asleep, and with it what lies on it.
    setLinearVelocity(differs(linear, {}) ? linear : hkVector4());
    setAngularVelocity(differs(angular, {}) ? angular : hkVector4());
}

void X_RigidBodyEntity::haltMovement() {
    setLinearVelocity({});
    setAngularVelocity({});
}

void X_RigidBodyEntity::clampLinearVelocity(float maximum) {
    const hkVector4 velocity = getLinearVelocity();
    const float speed = velocity.length3();
    // Keeps the direction: at a maximum of 22.5, a speed of 30 is multiplied by 0.75.
    if (speed > maximum) setLinearVelocity(velocity * (maximum / speed));
}

void X_RigidBodyEntity::applySpeedLimits() {
    clampLinearVelocity(MaximumLinearSpeed);
    const hkVector4 velocity = getAngularVelocity();
    const float speed = velocity.length3();
    // The maximum of 3 pi radians a second is one and a half turns.
    if (speed > MaximumAngularSpeed) setAngularVelocity(velocity * (MaximumAngularSpeed / speed));
}

void X_RigidBodyEntity::bulletCollided(const M_Vector3& point, const M_Vector3& direction, float impulse) {
    hkVector4 push, where;
    X_Convert::toHVector4(push, direction * impulse);
    X_Convert::toHVector4(where, point);
    applyPointImpulse(push, where);
}

M_Vector3 X_RigidBodyEntity::getPressure(float strength, const M_Vector3& centre) const {
    M_Vector3 away = X_Convert::toMVector3(getCenterOfMassInWorldSpace()) - centre;
    const float distance = away.length();
    // At the very centre there is no direction to push in, so the push goes straight up.
    if (distance < 0.001f) away = {0, 1, 0};
    // Full strength at distance 0, half at 1 and a fifth at 2.
    return away.normalize() * (strength / (1 + distance * distance));
}

void X_RigidBodyEntity::pressureWave(float strength, const M_Vector3& centre) {
    hkVector4 push;
    X_Convert::toHVector4(push, getPressure(strength, centre));
    // Acts on the centre of mass, so the wave sets nothing spinning, unlike a bullet, which pushes
    // at the point it hits.
    applyLinearImpulse(push);
}

// --- against others

std::vector<hkCollidable*> X_RigidBodyEntity::getCandidates(unsigned mask) const {
    const hkWorld& world = X_PhysicalSimulation::requireWorld();
    std::vector<hkCollidable*> candidates;
    world.queryAabb(m_entity->getShape()->getAabb(m_entity->getTransform(), 0), candidates);
    // Drops the body itself, whatever has no shape or none of the layers, and pairs that the
    // world's filter keeps apart. What remains merely has touching boxes, so callers still need an
    // exact test.
    std::erase_if(candidates, [&](const hkCollidable* other) {
        return other == m_entity.get() || !other->getShape() || !(other->getCollisionFilterInfo() & mask) ||
               !world.isCollisionEnabled(*m_entity, *other);
    });
    return candidates;
}

void X_RigidBodyEntity::queryOverlaps(unsigned mask, std::vector<X_RigidBody*>& bodies) {
    for (const hkCollidable* other : getCandidates(mask))
        if (X_RigidBody* body = get(*other); body && hkIsPenetrating(*m_entity, *other))
            bodies.push_back(body);
}

bool X_RigidBodyEntity::isPenetrating(unsigned mask) const {
    const std::vector<hkCollidable*> candidates = getCandidates(mask);
    // Also counts collidables without a body behind them, which queryOverlaps() passes over, and
    // stops at the first hit.
    return std::any_of(candidates.begin(), candidates.end(),
                       [&](const hkCollidable* other) { return hkIsPenetrating(*m_entity, *other); });
}

float X_RigidBodyEntity::getClosestDistance(unsigned mask) const {
    const float tolerance = X_PhysicalSimulation::getInstance()->getTolerance();
    float closest = std::numeric_limits<float>::max();
    for (const hkCollidable* other : getCandidates(mask))
        closest = std::min(closest, X_OverlapClosestPointsDetails(*m_entity, *other, tolerance).distance);
    // Remains the largest float when there are no candidates. As the box query has no margin, a
    // neighbour whose box does not touch is not measured.
    return closest;
}

// --- saved games

void X_RigidBodyEntity::save(R_MemoryFile& file) {
    M_Matrix4x3 transform;
    getDisplayToWorldTransform(transform);
    file.createChunk(ChunkId, ChunkVersion);
    // The order is the one in which load() reads the values back.
    file << transform << X_Convert::toMVector3(getLinearVelocity())
         << X_Convert::toMVector3(getAngularVelocity()) << isActive();
    file.closeChunk();
}

void X_RigidBodyEntity::load(R_MemoryFile& file) {
    R_MemoryFile::Chunk chunk = file.openChunk(ChunkId);
    M_Matrix4x3 transform;
    M_Vector3 linear, angular;
    bool active = false;
    X_SavedValues values(chunk.getMemoryFile());
    values.readPlace(transform);
    values.readVelocity(linear);
    values.readVelocity(angular);
    values >> active;
    // Lives until the end of the function, so it spans the placing, the velocities and the
    // activation.
    const hkWorld::Restoring restoring(m_entity->getWorld());
    hkTransform place;
    X_Convert::toHTransform(place, transform);
    setTransform(place);
    hkVector4 velocity;
    X_Convert::toHVector4(velocity, linear);
    // Set on the entity directly, since the method of this class would drop a saved velocity that
    // is within 0.001 of the present one.
    m_entity->setLinearVelocity(velocity);
    X_Convert::toHVector4(velocity, angular);
    m_entity->setAngularVelocity(velocity);
    // Done last, so that the saved state of sleep prevails over any effect of the setters before
    // it.
    active ? forceActivate() : forceDeactivate();
    file.skipChunk();
}
