/*
 * Passes what the game asks of a dynamic object on to its rigid body, and lets a dummy answer with
 * zeros, false or no action. The flags live here and reach the body through setState(), which the
 * constructor and load() use too. Both setState() and moveToTransformation() end in settle(),
 * which wakes the body or puts it to sleep as the active flag says. place() and settle() use the
 * body without a test, so their callers must rule out a dummy first.
 */
#include "runtime/bodysim/PhysicalDynamicObject.h"

#include "bedrock/MemoryFile.h"
#include "runtime/bodysim/Convert.h"
#include "runtime/bodysim/PhysicalSimulation.h"
#include "runtime/bodysim/RigidBodyDynamicObject.h"

#include <utility>

namespace {

// load() reads the active flag from version 2 on, the character flag from 3, the keyframed flag
// from 4 and the float from 5. A further field needs a higher version and its own test there.
constexpr unsigned ChunkId = 0x77770031, ChunkVersion = 5;

} // namespace

X_PhysicalDynamicObject::X_PhysicalDynamicObject(bool active, X_RigidBodyDynamicObject* body,
                                                 X_RuntimeDynamicObjectBase* runtimeObject, float value)
    : m_body(body), m_active(active), m_value(value), m_runtimeObject(runtimeObject) {
    if (m_body) m_body->setRuntimeObject(runtimeObject);
    // The two flags already hold their defaults from the class. This call makes the body agree
    // with them.
    setState(active, m_collidesAgainstCharacters, m_keyframed, false);
}

X_PhysicalDynamicObject::~X_PhysicalDynamicObject() {
    if (m_body) X_RigidBody::freeRigidBodyAndGeometries(m_body);
}

// Afterwards the object is a dummy, so the destructor frees nothing. The link to the runtime
// object is cut because the body may outlive it.
X_RigidBodyDynamicObject* X_PhysicalDynamicObject::releaseRigidBody() {
    if (m_body) m_body->setRuntimeObject(nullptr);
    return std::exchange(m_body, nullptr);
}

// settle() clears the body's mark, so this tells of activations since then. m_active itself stays
// false, and the next settle() puts such a body back to sleep.
bool X_PhysicalDynamicObject::isActive() const { return m_active || (m_body && m_body->wasActivated()); }

void X_PhysicalDynamicObject::setState(bool active, bool collidesAgainstCharacters, bool keyframed,
                                       bool keepVelocities) {
    m_active = active;
    m_collidesAgainstCharacters = collidesAgainstCharacters;
    m_keyframed = keyframed;
    // The flags are stored before this test, so a dummy still reports and saves them.
    if (!m_body) return;
    // What is to stand still does not wake what stands beside it.
    const hkWorld::Restoring restoring(active ? nullptr : X_PhysicalSimulation::getInstance()->getWorld());
    m_body->setState(keyframed, collidesAgainstCharacters);
    if (!keepVelocities) m_body->haltMovement();
    settle();
}

void X_PhysicalDynamicObject::settle() {
    if (m_active)
        m_body->forceActivate();
    else
        m_body->forceDeactivate();
    // This comes last, so that the calls above do not count as something having moved the object.
    m_body->resetActivation();
}

// --- place

void X_PhysicalDynamicObject::place(const M_Matrix4x3& transform) {
    // The first placement brings the body into the world, and later ones move it there.
    if (m_body->isAddedToWorld())
        m_body->setDisplayToWorldTransform(transform);
    else
        m_body->addToWorld(transform);
}

void X_PhysicalDynamicObject::moveToTransformation(const M_Matrix4x3& transform) {
    M_Vector3 linearVelocity, angularVelocity;
    moveToTransformation(linearVelocity, angularVelocity, transform);
}

void X_PhysicalDynamicObject::moveToTransformation(M_Vector3& linearVelocity, M_Vector3& angularVelocity,
                                                   const M_Matrix4x3& transform) {
    // Cleared before the test, so that a dummy reports no motion instead of leaving the caller's
    // old values.
    linearVelocity = angularVelocity = {};
    if (!m_body) return;
    // Both velocities must be read before haltMovement() takes them away.
    linearVelocity = X_Convert::toMVector3(m_body->getLinearVelocity());
    angularVelocity = X_Convert::toMVector3(m_body->getAngularVelocity());
    m_body->haltMovement();
    place(transform);
    settle();
}

// A dummy gives the default matrix, wherever it was told to move.
M_Matrix4x3 X_PhysicalDynamicObject::getCurrentTransformation() const {
    M_Matrix4x3 transform;
    if (m_body) m_body->getDisplayToWorldTransform(transform);
    return transform;
}

// --- motion

void X_PhysicalDynamicObject::setVelocities(const M_Matrix4x3& target, float dt) {
    if (m_body) m_body->setVelocities(target, dt);
}
void X_PhysicalDynamicObject::clampLinearVelocity(float maximum) {
    if (m_body) m_body->clampLinearVelocity(maximum);
}
void X_PhysicalDynamicObject::applySpeedLimits() {
    if (m_body) m_body->applySpeedLimits();
}
void X_PhysicalDynamicObject::haltMovement() {
    if (m_body) m_body->haltMovement();
}

M_Vector3 X_PhysicalDynamicObject::getPointVelocity(const M_Vector3& point) const {
    hkVector4 velocity, where;
    X_Convert::toHVector4(where, point);
    getPointVelocity(velocity, where);
    return X_Convert::toMVector3(velocity);
}
void X_PhysicalDynamicObject::getPointVelocity(hkVector4& velocity, const hkVector4& point) const {
    velocity = {};
    if (m_body) m_body->getPointVelocity(velocity, point);
}
M_Vector3 X_PhysicalDynamicObject::getCurrentVelocity() const {
    return m_body ? X_Convert::toMVector3(m_body->getLinearVelocity()) : M_Vector3();
}
float X_PhysicalDynamicObject::getCurrentVelocity(float radius) const {
    return m_body ? m_body->getCurrentVelocity(radius) : 0;
}

// --- what happens to it

void X_PhysicalDynamicObject::hittingCharacterController(const M_Vector3& point, const M_Vector3& direction,
                                                         float impulse, const M_Vector3& characterVelocity) {
    if (m_body) m_body->hittingCharacterController(point, direction, impulse, characterVelocity);
}
void X_PhysicalDynamicObject::bulletCollided(const M_Vector3& point, const M_Vector3& direction,
                                             float impulse) {
    if (m_body) m_body->bulletCollided(point, direction, impulse);
}
void X_PhysicalDynamicObject::pressureWave(float strength, const M_Vector3& centre) {
    if (m_body) m_body->pressureWave(strength, centre);
}
// For a dummy this is false, and neither output is written.
bool X_PhysicalDynamicObject::evaluateCollisionEvents(int& surfaceMaterial, M_Matrix4x3& contactFrame,
                                                      float minimumImpact) {
    return m_body && m_body->getCollisionListener().evaluate(surfaceMaterial, contactFrame, minimumImpact);
}

// --- saved games

void X_PhysicalDynamicObject::save(R_MemoryFile& file) const {
    file.createChunk(ChunkId, ChunkVersion);
    // This saves isActive() and not m_active: an inactive object that was knocked over is loaded
    // as an active one and may go on moving.
    file << isActive() << m_collidesAgainstCharacters << m_keyframed;
    if (m_body) m_body->save(file);
    file << m_value;
    file.closeChunk();
}

void X_PhysicalDynamicObject::load(R_MemoryFile& file) {
    R_MemoryFile::Chunk chunk = file.openChunk(ChunkId);
    R_MemoryFile& content = chunk.getMemoryFile();
    const unsigned version = chunk.getVersion();
    // These values stand for what an older chunk lacks. Version 1 thus gives an inactive,
    // keyframed object that ignores characters, with a float of 0.
    bool active = false, collidesAgainstCharacters = false, keyframed = true;
    if (version >= 2) content >> active;
    if (version >= 3) content >> collidesAgainstCharacters;
    if (version >= 4) content >> keyframed;
    // It lasts to the end of the function, so it also covers setState() and the last
    // forceDeactivate().
    const hkWorld::Restoring restoring(X_PhysicalSimulation::getInstance()->getWorld());
    const bool hasBody = content.peekChunk().isValid(); // a dummy has none
    bool slept = false;
    if (hasBody && m_body) {
        m_body->load(content);
        // Noted now, because settle() wakes the body of every active object.
        slept = !m_body->isActive();
        if (!m_body->isAddedToWorld()) m_body->addToWorld(getCurrentTransformation());
    } else if (hasBody) {
        // The game saved a body but this object is a dummy. Its chunk must be passed over, or the
        // float would be read from the wrong place.
        content.skipChunk();
    }
    // Velocities are kept if the chunk held a body. If it held none, a body that exists here is
    // halted.
    setState(active, collidesAgainstCharacters, keyframed, hasBody);
    // `slept` is true only when there is a body, so no test is needed. m_active stays as
    // setState() left it.
    if (slept) m_body->forceDeactivate(); // it may move, but has come to rest
    m_value = 0;
    if (version >= 5) content >> m_value;
    file.skipChunk();
}
