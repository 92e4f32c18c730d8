#include "runtime/bodysim/CharacterController.h"

#include "bedrock/Random.h"
#include "runtime/bodysim/CharacterMovementProperties.h"
#include "runtime/bodysim/CharacterPhysicalProperties.h"
#include "runtime/bodysim/CollisionLayers.h"
#include "runtime/bodysim/Convert.h"
#include "runtime/bodysim/LineSegment.h"
#include "runtime/bodysim/LineSegmentTest.h"
#include "runtime/bodysim/PhysicalSimulation.h"
#include "runtime/bodysim/RigidBodyCharacter.h"
#include "runtime/bodysim/RigidBodyDynamicObject.h"
#include "runtime/bodysim/SavedValues.h"

#include <algorithm>

namespace {

constexpr unsigned ChunkId = 0x77770012, ChunkVersion = 5;

constexpr float StepGrace = 0.05f; // seconds in which a character may still step onto ground that it has left
constexpr float AirborneDelay = 0.2f; // seconds until it counts as airborne
constexpr float SlowestMove = 0.001f; // metres a second; what is slower stands
constexpr float StairsStep = 0.3f;    // that it goes down without falling
constexpr float Weight = 90;          // of a character, for what it stands on
constexpr float LightestGround = 25;  // objects lighter than this do not feel it
constexpr float HeaviestGround = 200; // nor do those from this mass on, and nobody pushes them

// What is less high counts as level.
float getLeastRise() { return X_PhysicalSimulation::getInstance()->getTolerance() * 0.25f; }

bool isPushed(const X_RigidBodyDynamicObject& object) {
    return !object.isKeyframed() && object.getMass() < HeaviestGround;
}
bool feelsWeight(const X_RigidBodyDynamicObject& object) {
    return isPushed(object) && object.getMass() >= LightestGround;
}

// With which the character jumps off an object or lands on it. What is lighter would shoot away.
float getWeight(const X_RigidBodyDynamicObject& object) { return std::min(Weight, object.getMass()); }

// A level direction of unit length; any if the vector has none.
M_Vector3 getLevelDirection(M_Vector3 vector, float shortest) {
    vector.y = 0;
    while (vector.length() < shortest) vector = {M_RAND(), 0, M_RAND()};
    return vector.normalize();
}

// Without what leads against a surface that stands upright and has this level normal.
M_Vector3 stopAt(const M_Vector3& wall, const M_Vector3& way) {
    return way - wall * std::min(wall.dot(way), 0.0f);
}

M_Matrix3 makeUpright(const M_Matrix3& rotation) {
    const M_Vector3 forward(rotation[2].x, 0, rotation[2].z);
    if (forward.lengthSquared() < 1e-6f) return {};
    const M_Vector3 ahead = M_Vector3(forward).normalize();
    return {M_Vector3::unitY() ^ ahead, M_Vector3::unitY(), ahead};
}

} // namespace

X_CharacterController::X_CharacterController(X_RigidBodyCharacter* body, float maxStep,
                                             X_CharacterPhysicalProperties* physical,
                                             const X_CharacterMovementProperties* movement, float yOffset,
                                             float pushStrength)
    : X_SlidingCodeBase(body, maxStep), m_body(body), m_physical(physical), m_movement(movement),
      m_yOffset(X_PhysicalSimulation::getInstance()->getTolerance() + yOffset), m_pushStrength(pushStrength) {
    m_physical->resetProperties();
}

X_CharacterController::~X_CharacterController() {
    clearGround();
    X_RigidBody::clearOverlaps(m_touchedBodies);
}

void X_CharacterController::update(float dt, bool collidesAgainstDOs, bool primaryGroup,
                                   bool inCinematicMode) {
    setState(dt, collidesAgainstDOs, primaryGroup, inCinematicMode);
    // What moves has moved since, and may have gone from under the feet.
    const X_RigidBody* const ground = m_ground.getBody();
    if (ground && ground->getType() != X_RigidBodyType::Room) probeGround(m_lookDown + 0.1f);

    M_Matrix3 rotation;
    M_Vector3 displacement = findDisplacement(rotation);
    alignWithSlope(displacement);
    m_velocity = dt > 0 ? displacement / dt : M_Vector3();

    // In a short frame it goes hardly any way, but must not get through a wall so.
    const bool force = m_ground.getBody() != ground || isApproached() || m_velocity.length() > SlowestMove;

    X_RigidBody::clearOverlaps(m_touchedBodies);
    M_Vector3 moved, position = m_body->getDisplayToWorldTranslation();
    // What sinks further in a frame than the capsule is above it must not hold it back.
    X_RigidBody* const sinking = m_onGround && displacement.y < -0.3f ? getGroundObject() : nullptr;
    if (!slide(moved, position, displacement, rotation, force, getMovementMask(), sinking))
        pushOut(moved, position, rotation);
    // Until it has moved too, it is where the character looks down from, and so is not seen.
    if (sinking) {
        clearGround();
        X_RigidBody::addOverlap(m_ground.bodies, sinking);
    }

    // Whoever hits a ceiling falls at once.
    if (m_physical->getUpwardVelocity() > 0 && displacement.y > 0.001f && moved.y < displacement.y / 2)
        m_physical->setUpwardVelocity(0);
    updateAirborne(displacement.y, moved.y);
    const float way = M_Vector3(moved.x, 0, moved.z).length(),
                wanted = M_Vector3(displacement.x, 0, displacement.z).length();
    if (dt > 0) m_speed = way / dt;
    // What has stopped it is not pressed on until it lands.
    if (way < wanted / 2) m_drift = {};
    // Also along a wall it looks down for the next step of a stairs, however short a frame is.
    m_isOnFoot = m_onGround && way >= wanted / 10;
    m_lookDown = m_isOnFoot ? std::max(way, StairsStep + m_stepLeft) : way;
    updateVisibleOffset(displacement.y, moved.y);
}

void X_CharacterController::findGround(bool collidesAgainstDOs, bool primaryGroup, bool inCinematicMode) {
    setState(0, collidesAgainstDOs, primaryGroup, inCinematicMode);
    probeGround(m_lookDown + 0.1f);
}

bool X_CharacterController::dragDown(bool collidesAgainstDOs, bool primaryGroup) {
    setState(0, collidesAgainstDOs, primaryGroup, false);
    m_airborneTimer = m_airTime = m_lookDown = 0;
    m_isOnFoot = false;
    m_drift = {};
    clearFall();
    m_lastDistance = X_PhysicalSimulation::getInstance()->getTolerance();
    m_lastCorrection = {};

    probeGround(0.1f);
    m_physical->resetProperties();
    // Those jumps are over.
    m_physical->setAckdJumpingVelocity(m_movement->getJumpingVelocity());
    M_Matrix4x3 transform;
    m_body->getDisplayToWorldTransform(transform);
    if (m_ground.getBody()) transform.translation.y += m_yOffset - m_ground.distance;
    m_body->setDisplayToWorldTransform(transform);
    const bool isFree = !m_body->isPenetrating(getGroundMask(), nullptr);
    if (isFree)
        probeGround(0.1f);
    else
        clearGround();
    m_onGround = isOnGround();
    updateVisibleOffset(0, 0);
    updateAirborne(0, 0);
    return isFree;
}

void X_CharacterController::setState(float dt, bool collidesAgainstDOs, bool primaryGroup,
                                     bool inCinematicMode) {
    m_dt = dt;
    m_collidesAgainstDOs = collidesAgainstDOs;
    m_primaryGroup = primaryGroup;
    m_inCinematicMode = inCinematicMode;
}

// --- the ground

unsigned X_CharacterController::getMovementMask() const {
    using L = X_CollisionLayers;
    if (m_inCinematicMode) return 0;
    return L::AllCharacters |
           (m_primaryGroup ? L::RoomPlayer | L::ObjectPlayer : L::RoomEnemy | L::ObjectEnemy);
}

unsigned X_CharacterController::getGroundMask() const {
    using L = X_CollisionLayers;
    const unsigned objects = m_collidesAgainstDOs ? (m_primaryGroup ? L::ObjectPlayer : L::ObjectEnemy) : 0;
    return L::AllCharacters | (m_primaryGroup ? L::RoomPlayer : L::RoomEnemy) | objects;
}

void X_CharacterController::clearGround() {
    X_RigidBody::clearOverlaps(m_ground.bodies);
    m_ground.normal = {0, 1, 0};
    m_ground.distance = m_yOffset;
}

void X_CharacterController::probeGround(float extraLength, float ahead) {
    clearGround();
    if (m_inCinematicMode) return;
    const float reach = X_PhysicalSimulation::getInstance()->getTolerance() * 0.5f + m_yOffset + extraLength;
    const M_Vector3 top = m_body->getDisplayToWorldTranslation() + M_Vector3(0, m_yOffset, 0);
    X_LineSegmentTestResult hit;
    X_LineSegmentTest::getInstance()->findClosestPointOfCollision(&hit, {top, top - M_Vector3(0, reach, 0)},
                                                                  getGroundMask(), 0, m_body, nullptr);
    if (!hit.getCollidingRigidBody()) return;
    X_RigidBody::addOverlap(m_ground.bodies, X_RigidBody::get(*hit.getCollidingRigidBody()->getCollidable()));
    m_ground.normal = hit.getSurfaceNormal();
    m_ground.distance = hit.getCollisionDistance();
    if (const X_RigidBodyDynamicObject* object = getGroundObject(); object && object->isActive()) {
        hkVector4 velocity;
        object->getPointVelocity(velocity, getGroundPoint());
        m_ground.distance -= velocity.y * ahead;
    }
}

bool X_CharacterController::standsWithin(float extraReach) const {
    const X_RigidBody* const body = m_ground.getBody();
    M_Vector3 wall;
    return body &&
           m_ground.distance <
               X_PhysicalSimulation::getInstance()->getTolerance() * 0.5f + m_yOffset + extraReach &&
           (body->getType() == X_RigidBodyType::Character || m_ground.normal.y > WalkableSlope ||
            (m_ground.normal.y > 0.001f && !isBeforeSlope(wall))); // the front of a kerb
}

bool X_CharacterController::isOnGround() const { return standsWithin(0); }
bool X_CharacterController::isNearGround() const { return m_airTime < StepGrace && standsWithin(m_lookDown); }

bool X_CharacterController::isBeforeSlope(M_Vector3& wall) const {
    const M_Vector3& normal = m_ground.normal;
    const X_RigidBody* const body = m_ground.getBody();
    if (!body || body->getType() == X_RigidBodyType::Character || normal.y <= 0.001f ||
        normal.y > WalkableSlope)
        return false;
    wall = {normal.x, 0, normal.z};
    // From where the character looks down, straight to where the slope is as high. What ends below is a step.
    const float way = m_ground.distance * normal.y / wall.length() + 0.05f;
    wall.normalize();
    const M_Vector3 top = m_body->getDisplayToWorldTranslation() + M_Vector3(0, m_yOffset, 0);
    X_LineSegmentTestResult hit;
    X_LineSegmentTest::getInstance()->findClosestPointOfCollision(&hit, {top, top - wall * way},
                                                                  getGroundMask(), 0, m_body, nullptr);
    return hit.hasCollided();
}

X_RigidBodyDynamicObject* X_CharacterController::getGroundObject() const {
    X_RigidBody* const body = m_ground.getBody();
    return body && body->getType() == X_RigidBodyType::DynamicObject
               ? static_cast<X_RigidBodyDynamicObject*>(body)
               : nullptr;
}

hkVector4 X_CharacterController::getGroundPoint() const {
    hkVector4 point = m_body->getPosition();
    point.y += m_yOffset - m_ground.distance;
    return point;
}

// --- where the character wants to go

M_Vector3 X_CharacterController::findDisplacement(M_Matrix3& rotation) {
    float oldVelocity = m_physical->getUpwardVelocity(), velocity = oldVelocity;
    const float jump = m_movement->getJumpingVelocity() - m_physical->getAckdJumpingVelocity();
    if (jump > 0 && velocity < 0) velocity = 0;
    velocity += jump;
    m_physical->setAckdJumpingVelocity(m_movement->getJumpingVelocity());

    const bool stands = isOnGround() || isNearGround();
    if (const X_RigidBodyDynamicObject* object = getGroundObject(); object && jump > 0 && stands)
        velocity += object->getLinearVelocity().y;

    M_Vector3 own = m_movement->getVelocity() * m_dt, carried;
    M_Matrix3 turn;
    if (m_inCinematicMode) {
        oldVelocity = velocity = m_airTime = 0;
        m_drift = {};
        m_onGround = true;
    } else if (stands && oldVelocity <= 1) {
        const float down = m_ground.distance - m_yOffset;
        // Down a stairs it goes in bends, for which small gaps in the floor are too narrow. Onto higher
        // ground slideStep lifts it, and only once, however many steps the way takes.
        if (m_isOnFoot && down > getLeastRise()) {
            m_descent += std::max(4 * m_speed * m_speed, -m_physical->getGravity()) * m_dt;
            const float present = std::min(down, m_descent * m_dt);
            own.y -= present;
            m_stepLeft = down - present;
        } else {
            m_descent = m_stepLeft = 0;
            own.y -= std::max(down, -getLeastRise());
        }
        carried = standOnGround(jump, turn);
        m_airTime = jump > 0.001f ? StepGrace : 0;
        m_onGround = true;
    } else {
        velocity += m_physical->getGravity() * m_dt;
        m_airTime += m_dt;
        m_onGround = false;
        carried = m_drift * m_dt;
    }
    own.y += m_dt * (oldVelocity + velocity) * 0.5f;
    m_physical->setUpwardVelocity(velocity);

    M_Matrix4x3 transform;
    m_body->getDisplayToWorldTransform(transform);
    rotation.makeRotation(M_Vector3::unitY(), m_movement->getAngularVelocity() * m_dt);
    rotation *= transform.rotation * turn;
    rotation.orthonormalize();
    return carried + own * rotation;
}

M_Vector3 X_CharacterController::standOnGround(float jump, M_Matrix3& turn) {
    const M_Vector3 drift = m_drift;
    m_drift = {};
    if (X_RigidBodyDynamicObject* const object = getGroundObject()) {
        const hkVector4 point = getGroundPoint();
        // Before it feels the character: what that does to it must not carry the character along.
        const bool carries = object->isActive();
        hkVector4 velocity;
        object->getPointVelocity(velocity, point);
        const float turning = object->getAngularVelocity().y;
        if (feelsWeight(*object)) {
            if (jump > 0)
                object->applyPointImpulse({0, -getWeight(*object) * jump, 0}, point);
            else
                object->applyForce({0, Weight * m_physical->getGravity(), 0}, point, m_dt);
        }
        if (!carries) return {};
        m_drift = {velocity.x, 0, velocity.z};
        if (!object->isKeyframed()) { // it may be shot from under the feet, which hold on no better than this
            const M_Vector3 change = m_drift - drift;
            const float grip = -m_physical->getGravity() * m_dt;
            if (change.length() > grip) m_drift = drift + M_Vector3(change).normalize() * grip;
        }
        const float angle = turning * m_dt;
        turn.makeRotation(M_Vector3::unitY(), angle);
        // The way bends round the middle of what turns: straight on leads ever further away from there.
        const M_Vector3 arm = X_Convert::toMVector3(point - object->getCenterOfMassInWorldSpace());
        const M_Vector3 straight = (M_Vector3::unitY() ^ arm) * angle, bent = arm * turn - arm;
        return (m_drift + M_Vector3(0, velocity.y, 0)) * m_dt + bent - straight;
    }
    const X_RigidBody& body = *m_ground.getBody();
    if (body.getType() != X_RigidBodyType::Character) return {};
    // Nobody stays on somebody's head.
    const M_Vector3 offset = m_body->getDisplayToWorldTranslation() - body.getDisplayToWorldTranslation();
    return getLevelDirection(offset, 0.001f) * (6 * m_dt);
}

void X_CharacterController::alignWithSlope(M_Vector3& displacement) const {
    const M_Vector3& normal = m_ground.normal;
    if (m_onGround) {
        if (normal.y <= WalkableSlope) return; // a step, which would lead whoever comes askew along its front
        // Up and down a slope as fast as on level ground.
        const M_Vector3 level(displacement.x, 0, displacement.z);
        M_Vector3 along = level - normal * normal.dot(level);
        along = along.normalizeSafe() * level.length();
        displacement = along + M_Vector3(0, displacement.y, 0);
    } else if (normal.y > 0.001f && normal.y <= WalkableSlope) {
        // Who runs against it must not be carried up.
        if (M_Vector3 wall; isBeforeSlope(wall)) displacement = stopAt(wall, displacement);
        displacement -= normal * std::min(normal.dot(displacement), 0.0f);
    }
}

// --- getting there

bool X_CharacterController::slideStep(M_Vector3& achieved, const M_Vector3& position,
                                      const M_Vector3& requested, const M_Matrix3& rotation, bool inPlace,
                                      unsigned filterMask, const X_RigidBody* ignoredBody) {
    const auto tryStep = [&](const M_Vector3& step, bool here) {
        const bool succeeds =
            X_SlidingCodeBase::slideStep(achieved, position, step, rotation, here, filterMask, ignoredBody);
        // What carries it up comes after it.
        const float carried = m_onGround ? std::max(m_velocity.y * m_dt, 0.0f) : 0;
        probeGround(m_lookDown + 0.1f + carried, m_progress * m_dt);
        return succeeds;
    };
    // A step that ends within a wall may still lead along it, as seen from where it begins.
    if (!tryStep(requested, inPlace) &&
        (inPlace || requested.length() <= ShortestMove || !tryStep(requested, true)))
        return false;

    // Higher ground is a step to climb, or a slope to stop at. Who falls lands there, and no deeper.
    const auto rises = [&](float least) {
        return (m_onGround || (requested.y < 0 && m_ground.normal.y > WalkableSlope)) &&
               m_yOffset - m_ground.distance > least;
    };
    if (M_Vector3 wall; rises(0) && isBeforeSlope(wall)) {
        if (!tryStep(stopAt(wall, requested), inPlace)) return false;
        if (isBeforeSlope(wall)) return true;
    }
    const float least = getLeastRise();
    if (!rises(least)) return true;
    const float rise = m_yOffset - m_ground.distance;
    if (tryStep(achieved + M_Vector3(0, rise, 0), false)) {
        // Something that comes down must not press it into the ground.
        if (achieved.y >= 0 || !rises(least)) return true;
        place(position, rotation);
    }
    achieved = {};
    return false;
}

void X_CharacterController::contactsFound(const std::vector<X_OverlapClosestPointsDetails>& contacts) {
    for (const X_OverlapClosestPointsDetails& contact : contacts) {
        X_RigidBody* const body = X_RigidBody::get(*contact.b);
        if (!body || std::find(m_touchedBodies.begin(), m_touchedBodies.end(), body) != m_touchedBodies.end())
            continue;
        X_RigidBody::addOverlap(m_touchedBodies, body);
        if (body->getType() != X_RigidBodyType::DynamicObject) continue;
        auto& object = static_cast<X_RigidBodyDynamicObject&>(*body);
        if (!isPushed(object)) continue;
        const hkContactPoint& point = contact.points[contact.closest];
        object.hittingCharacterController(X_Convert::toMVector3(point.position),
                                          -X_Convert::toMVector3(point.separatingNormal),
                                          m_pushStrength * m_dt, m_velocity);
    }
}

bool X_CharacterController::isApproached() const {
    constexpr unsigned Objects = X_CollisionLayers::ObjectPlayer | X_CollisionLayers::ObjectEnemy;
    int closest;
    const auto& contacts =
        m_body->getCollisionDetails(closest, getMovementMask() & Objects, m_ground.getBody());
    return std::any_of(contacts.begin(), contacts.end(), [](const X_OverlapClosestPointsDetails& contact) {
        const X_RigidBody* const body = X_RigidBody::get(*contact.b);
        if (!body || body->getType() != X_RigidBodyType::DynamicObject) return false;
        const auto& object = static_cast<const X_RigidBodyDynamicObject&>(*body);
        const hkContactPoint& point = contact.points[contact.closest];
        hkVector4 velocity;
        object.getPointVelocity(velocity, point.position);
        return object.isActive() &&
               (point.getDistance() < 0 || velocity.dot3(point.separatingNormal) > 0.01f);
    });
}

void X_CharacterController::pushOut(M_Vector3& moved, M_Vector3& position, const M_Matrix3& rotation) {
    X_RigidBody* other;
    M_Vector3 normal;
    const unsigned mask = getMovementMask();
    if (!m_body->isPenetrating(other, normal, mask, nullptr)) return;
    const M_Vector3 away = getLevelDirection(normal, 0.0316f);
    float speed = 3;
    if (other->getType() == X_RigidBodyType::DynamicObject) {
        const auto& object = static_cast<const X_RigidBodyDynamicObject&>(*other);
        if (!isPushed(object)) { // and would go through whoever is slower
            hkVector4 velocity;
            object.getPointVelocity(velocity, m_body->getPosition());
            speed += std::max(0.0f, away.dot(X_Convert::toMVector3(velocity)));
        }
    }
    // It can only leave what it is in by moving through it.
    slide(moved, position, away * (speed * m_dt), rotation, false, mask, other);
}

// --- what follows from it

void X_CharacterController::clearFall() { m_fallTime = m_requestedFall = m_achievedFall = 0; }

void X_CharacterController::updateAirborne(float requestedY, float achievedY) {
    const float y = m_body->getPosition().y;
    if (m_inCinematicMode) {
        clearFall();
        m_airborneTimer = 0;
    } else {
        m_airborneTimer += m_dt;
        const bool isBlocked = isFallBlocked(requestedY, achievedY);
        if (m_physical->getUpwardVelocity() > 1) {
            m_airborneTimer = AirborneDelay;
            clearFall();
        } else if (isBlocked || isOnGround() || isNearGround()) {
            m_airborneTimer = 0;
            clearFall();
            if (m_physical->getUpwardVelocity() < 0) land(y);
        } else if (m_fallTime > 0.05f) {
            clearFall();
        }
    }
    m_physical->setIsAirborne(m_airborneTimer >= AirborneDelay);
    m_apexHeight = m_physical->isAirborne() ? std::max(m_apexHeight, y) : y;
}

// Whether something other than the ground below its middle holds the character up, such as the two sides of a
// gap.
bool X_CharacterController::isFallBlocked(float requestedY, float achievedY) {
    m_fallTime += m_dt;
    m_requestedFall += requestedY;
    m_achievedFall += achievedY;
    if (m_fallTime <= 0.05f || m_physical->getGravity() * m_fallTime * m_fallTime * 0.8f <= m_requestedFall ||
        m_requestedFall * 0.2f >= m_achievedFall)
        return false;
    M_Matrix4x3 transform;
    m_body->getDisplayToWorldTransform(transform);
    X_SlidingCodeBase probe(m_body, m_maxStep);
    constexpr float Way = 0.2f;
    M_Vector3 moved, position = transform.translation;
    probe.slide(moved, position, {0, -Way, 0}, transform.rotation, false, getMovementMask(), nullptr);
    m_body->setDisplayToWorldTransform(transform);
    return moved.y >= -Way * WalkableSlope; // down a slope on which it can stand it slides less far
}

void X_CharacterController::land(float y) {
    float velocity = -M_sqrt(-2 * m_physical->getGravity() * (m_apexHeight - y));
    if (X_RigidBodyDynamicObject* const object = getGroundObject()) {
        velocity -= object->getLinearVelocity().y;
        if (feelsWeight(*object))
            object->applyPointImpulse({0, getWeight(*object) * velocity, 0}, getGroundPoint());
    }
    m_physical->setLandingVelocity(velocity);
    m_physical->setUpwardVelocity(0);
}

void X_CharacterController::updateVisibleOffset(float requestedY, float achievedY) {
    const float climbed = std::max(0.0f, achievedY - std::max(requestedY, 0.0f));
    m_physical->setYOffsetInsideController(
        std::clamp(m_physical->getYOffsetInsideController() - climbed + m_dt, -0.3f, 0.0f));
    M_Matrix4x3 transform;
    m_body->getDisplayToWorldTransform(transform);
    transform.rotation = makeUpright(transform.rotation);
    m_physical->setPhysicalTransformation(transform);
}

// --- saved games

void X_CharacterController::save(R_MemoryFile& file) const {
    file.createChunk(ChunkId, ChunkVersion);
    file << m_airborneTimer << m_fallTime << m_requestedFall << m_achievedFall << m_apexHeight << m_airTime
         << m_onGround << m_lookDown;
    X_SlidingCodeBase::save(file);
    file << m_drift;
    file.closeChunk();
}

void X_CharacterController::load(R_MemoryFile& file, bool collidesAgainstDOs, bool primaryGroup,
                                 bool inCinematicMode) {
    R_MemoryFile::Chunk chunk = file.openChunk(ChunkId);
    X_SavedValues content(chunk.getMemoryFile());
    const unsigned version = chunk.getVersion();
    float dropped;
    M_Vector3 droppedVector;
    content >> m_airborneTimer;
    clearFall();
    m_drift = {};
    m_speed = m_descent = m_stepLeft = 0;
    m_apexHeight = 0;
    if (version >= 3) content >> m_fallTime >> m_requestedFall >> m_achievedFall >> m_apexHeight;
    if (version < 2) content >> dropped;
    content >> m_airTime >> m_onGround >> m_lookDown;
    m_isOnFoot = m_lookDown >= StairsStep;
    if (version >= 4)
        X_SlidingCodeBase::load(chunk.getMemoryFile());
    else
        content >> dropped >> droppedVector;
    if (version >= 5) content >> m_drift;
    findGround(collidesAgainstDOs, primaryGroup, inCinematicMode);
    file.skipChunk();
}
