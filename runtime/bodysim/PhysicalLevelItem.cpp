#include "runtime/bodysim/PhysicalLevelItem.h"

#include "bedrock/MemoryFile.h"
#include "runtime/bodysim/CollisionLayers.h"
#include "runtime/bodysim/Convert.h"
#include "runtime/bodysim/PhysicalSimulation.h"
#include "runtime/bodysim/RigidBodyLevelItem.h"

#include <utility>

namespace {

constexpr unsigned ChunkId = 0x77770041, ChunkVersion = 1;

} // namespace

X_PhysicalLevelItem::X_PhysicalLevelItem(X_HavokGeometry* geometry, float mass, float restitution,
                                         float friction, X_RuntimeLevelItemBase* runtimeItem,
                                         bool startsActive)
    : m_body(R_new<X_RigidBodyLevelItem>(geometry, mass, restitution, friction, runtimeItem)),
      m_startsActive(startsActive) {}

X_PhysicalLevelItem::X_PhysicalLevelItem(const X_PhysicalLevelItem& source,
                                         X_RuntimeLevelItemBase* runtimeItem)
    : m_body(R_new<X_RigidBodyLevelItem>(*source.m_body, runtimeItem)),
      m_startsActive(source.m_startsActive) {}

X_PhysicalLevelItem::~X_PhysicalLevelItem() { X_RigidBody::freeRigidBodyAndGeometries(m_body); }

void X_PhysicalLevelItem::addToSimulation(const M_Matrix4x3& transform) {
    if (isAddedToSimulation()) removeFromSimulation();
    m_body->addToWorld(transform);
    if (!std::exchange(m_wasAdded, true)) m_firstPlace = transform.translation;
    // A level that begins again puts it back there. Elsewhere somebody has dropped it.
    if (m_startsActive || (transform.translation - m_firstPlace).length() > 0.001f)
        m_body->forceActivate(); // it may have slept where it lay before
    else
        m_body->forceDeactivate();
}

// Whoever picks it up in flight and lays it down somewhere does not throw it.
void X_PhysicalLevelItem::removeFromSimulation() {
    m_body->removeFromWorld();
    m_body->haltMovement();
}

X_RuntimeLevelItemBase* X_PhysicalLevelItem::getRuntimeItem() const { return m_body->getRuntimeItem(); }
bool X_PhysicalLevelItem::isAddedToSimulation() const { return m_body->isAddedToWorld(); }
bool X_PhysicalLevelItem::isActive() const { return m_body->isActive(); }

bool X_PhysicalLevelItem::isPenetrating() const {
    return m_body->isPenetrating(X_CollisionLayers::RoomGeneric | X_CollisionLayers::ObjectGeneric);
}

M_Vector3 X_PhysicalLevelItem::getCurrentPosition() const { return m_body->getDisplayToWorldTranslation(); }

M_Matrix4x3 X_PhysicalLevelItem::getCurrentTransformation() const {
    M_Matrix4x3 transform;
    m_body->getDisplayToWorldTransform(transform);
    return transform;
}

void X_PhysicalLevelItem::setAngularVelocity(const M_Vector3& velocity) {
    hkVector4 converted;
    X_Convert::toHVector4(converted, velocity);
    m_body->setAngularVelocity(converted);
}

void X_PhysicalLevelItem::bulletCollided(const M_Vector3& point, const M_Vector3& direction, float impulse) {
    m_body->bulletCollided(point, direction, impulse);
}

void X_PhysicalLevelItem::pressureWave(float strength, const M_Vector3& centre) {
    m_body->pressureWave(strength, centre);
}

bool X_PhysicalLevelItem::evaluateCollisionEvents(int& surfaceMaterial, M_Matrix4x3& contactFrame) {
    return m_body->getCollisionListener().evaluate(surfaceMaterial, contactFrame);
}

void X_PhysicalLevelItem::save(R_MemoryFile& file) const {
    file.createChunk(ChunkId, ChunkVersion);
    file << isAddedToSimulation();
    m_body->save(file);
    file.closeChunk();
}

void X_PhysicalLevelItem::load(R_MemoryFile& file) {
    R_MemoryFile::Chunk chunk = file.openChunk(ChunkId);
    R_MemoryFile& content = chunk.getMemoryFile();
    const hkWorld::Restoring restoring(X_PhysicalSimulation::getInstance()->getWorld());
    bool added = false;
    content >> added;
    // The body lies in the world before it hears whether it moves there.
    if (added)
        m_body->addToWorld(getCurrentTransformation());
    else
        m_body->removeFromWorld();
    m_body->load(content);
    // What hangs in the game that was saved may hang there when the level begins again, or when its room is
    // shown. What was never added lies at the origin.
    const M_Vector3 place = getCurrentPosition();
    const bool knowsPlace = added ? !isActive() : place.length() > 0;
    if (!m_wasAdded && knowsPlace) m_firstPlace = place;
    m_wasAdded |= added || knowsPlace;
    file.skipChunk();
}
