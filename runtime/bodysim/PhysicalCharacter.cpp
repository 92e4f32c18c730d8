/*
 * Ties a character's rigid body to the controller that moves it, and keeps the state that decides
 * whether the body is in the world. setState is the one place that changes this state: it takes
 * the body out, sets its collision mask and puts it back if the character can be touched. Updates
 * and dragging down then pass the stored flags on to the controller. Loading reads body and
 * controller first and ends in setState, so a loaded character goes through the same steps.
 */
#include "runtime/bodysim/PhysicalCharacter.h"

#include "bedrock/MemoryFile.h"
#include "runtime/bodysim/CharacterController.h"
#include "runtime/bodysim/CharacterPhysicalProperties.h"
#include "runtime/bodysim/Convert.h"
#include "runtime/bodysim/PhysicalSimulation.h"
#include "runtime/bodysim/RigidBodyCharacter.h"
#include "runtime/bodysim/RigidBodyDynamicObject.h"

namespace {

// Raise the version whenever save() writes something new, and let load() read it only from that
// version on.
constexpr unsigned ChunkId = 0x77770011, ChunkVersion = 4;

float getTolerance() { return X_PhysicalSimulation::getInstance()->getTolerance(); }

} // namespace

// Members of the primary group give up the tolerance at the radius, the others at top and floor
// instead. The simulation must exist for any of these three.
float X_PhysicalCharacter::calculateRigidBodyRadius(float radius, bool primaryGroup) {
    return primaryGroup ? radius - getTolerance() : radius;
}
float X_PhysicalCharacter::calculateTopDistance(bool primaryGroup) {
    return primaryGroup ? 0 : getTolerance();
}
float X_PhysicalCharacter::calculateFloorDistance(bool primaryGroup) {
    return calculateTopDistance(primaryGroup) + 0.35f;
}

X_PhysicalCharacter::X_PhysicalCharacter(float bottom, float height, float radius,
                                         X_RuntimeCharacterBase* runtimeCharacter, bool primaryGroup,
                                         X_CharacterPhysicalProperties* physicalProperties,
                                         const X_CharacterMovementProperties* movementProperties,
                                         float pushStrength)
    : m_physicalProperties(physicalProperties), m_primaryGroup(primaryGroup) {
    const float floorDistance = calculateFloorDistance(primaryGroup);
    const float bodyRadius = calculateRigidBodyRadius(radius, primaryGroup);
    // The body comes first, since the controller is given a pointer to it.
    m_body = std::make_unique<X_RigidBodyCharacter>(height - radius - calculateTopDistance(primaryGroup),
                                                    floorDistance + bottom + radius, bodyRadius - 0.05f,
                                                    runtimeCharacter, primaryGroup);
    // The floor distance passed here is the same for both groups. With tolerance 0.1 and radius
    // 0.4, the primary group gets 0.35 + 0.4 - 0.3 = 0.45 and the others 0.45 + 0.4 - 0.4 = 0.45.
    m_controller = std::make_unique<X_CharacterController>(m_body.get(), bodyRadius, physicalProperties,
                                                           movementProperties,
                                                           floorDistance + radius - bodyRadius, pushStrength);
}

X_PhysicalCharacter::~X_PhysicalCharacter() = default;

void X_PhysicalCharacter::update(float dt) {
    m_controller->update(dt, m_collidesAgainstDOs, m_primaryGroup, m_inCinematicMode);
}

bool X_PhysicalCharacter::dragDown() { return m_controller->dragDown(m_collidesAgainstDOs, m_primaryGroup); }

void X_PhysicalCharacter::setState(HealthState state, bool hidden, bool collidesAgainstDOs,
                                   bool inCinematicMode, bool /*reAdd*/) {
    // The body leaves the world before its mask changes and comes back with the new one. In any
    // state but the two below it stays out.
    removeRigidBodyFromSimulation();
    if (state == Alive || state == Unconscious) {
        // An unconscious character still gets a body in the world, only with a different mask. A
        // hidden one has its mask set too, but is not added.
        m_body->setCollisionMask(state == Alive, collidesAgainstDOs, m_primaryGroup, inCinematicMode);
        if (!hidden) {
            addRigidBodyToSimulation();
            // Looks for ground only once the body is in its place, and with the new flags, because
            // the members still hold the old ones.
            m_controller->findGround(collidesAgainstDOs, m_primaryGroup, inCinematicMode);
        }
    }
    m_state = state;
    m_hidden = hidden;
    m_collidesAgainstDOs = collidesAgainstDOs;
    m_inCinematicMode = inCinematicMode;
}

void X_PhysicalCharacter::addRigidBodyToSimulation() {
    const M_Matrix4x3& place = m_physicalProperties->getPhysicalTransformation();
    // Ground found at another place no longer holds. The comparison has to come before addToWorld,
    // which is given the new place.
    if (place.translation != m_body->getDisplayToWorldTranslation()) m_controller->leaveGround();
    m_body->addToWorld(place);
}
void X_PhysicalCharacter::removeRigidBodyFromSimulation() { m_body->removeFromWorld(); }
bool X_PhysicalCharacter::isAddedToWorld() const { return m_body->isAddedToWorld(); }

bool X_PhysicalCharacter::isStandingOnTopOfAnotherCharacterOrDynamicObject() const {
    const X_RigidBody* const ground = m_controller->getGroundContact().getBody();
    return ground && (ground->getType() == X_RigidBodyType::Character ||
                      ground->getType() == X_RigidBodyType::DynamicObject);
}

bool X_PhysicalCharacter::isStandingOnTopOfDynamicObject(M_Vector3& velocity) const {
    const X_RigidBody* const ground = m_controller->getGroundContact().getBody();
    // The velocity is left untouched when the answer is false. The check of the type is what makes
    // the cast below valid.
    if (!isAddedToWorld() || !ground || ground->getType() != X_RigidBodyType::DynamicObject) return false;
    velocity =
        X_Convert::toMVector3(static_cast<const X_RigidBodyDynamicObject*>(ground)->getLinearVelocity());
    return true;
}

void X_PhysicalCharacter::save(R_MemoryFile& file) const {
    file.createChunk(ChunkId, ChunkVersion);
    // load() reads these in the same order, followed by the body and the controller.
    file << static_cast<int>(m_state) << m_hidden << m_collidesAgainstDOs << m_inCinematicMode;
    m_body->save(file);
    m_controller->save(file);
    file.closeChunk();
}

void X_PhysicalCharacter::load(R_MemoryFile& file) {
    R_MemoryFile::Chunk chunk = file.openChunk(ChunkId);
    R_MemoryFile& content = chunk.getMemoryFile();
    const unsigned version = chunk.getVersion();
    // What an older chunk lacks keeps these values: version 1 gives a living, visible character
    // that collides with dynamic objects, and version 3 lacks only the cinematic mode.
    int state = Alive;
    bool hidden = false, collidesAgainstDOs = true, inCinematicMode = false;
    if (version >= 2) content >> state >> hidden;
    if (version >= 3) content >> collidesAgainstDOs;
    if (version >= 4) content >> inCinematicMode;
    // Checked before the number is cast to HealthState and before the body and the controller read
    // on.
    if (state < Alive || state > Dead) content.throwDataError();
    m_body->load(content);
    // Takes the flags just read, as the members are not updated until setState. The primary group
    // is not in the chunk; it comes from the constructor.
    m_controller->load(content, collidesAgainstDOs, m_primaryGroup, inCinematicMode);
    // A visible character that is not dead is added at the place m_physicalProperties gives at
    // this moment, so that has to be up to date by now.
    setState(static_cast<HealthState>(state), hidden, collidesAgainstDOs, inCinematicMode, true);
    file.skipChunk();
}
