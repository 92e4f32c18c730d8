/*
 * Ties a trigger's body to the game's trigger object. The constructor points the body at that
 * object, releaseRigidBody() cuts the link and hands the body back, and the destructor frees a
 * body that is still held. These three accept a null body; moving, saving and loading need one.
 */
#include "runtime/bodysim/PhysicalTrigger.h"

#include "bedrock/MemoryFile.h"
#include "runtime/bodysim/RigidBodyTrigger.h"

#include <utility>

namespace {

constexpr unsigned ChunkId = 0x77770021, ChunkVersion = 1;

} // namespace

X_PhysicalTrigger::X_PhysicalTrigger(X_RigidBodyTrigger* body, X_RuntimeTriggerBase* runtimeTrigger)
    : m_body(body), m_runtimeTrigger(runtimeTrigger) {
    if (m_body) m_body->setRuntimeTrigger(runtimeTrigger);
}

X_PhysicalTrigger::~X_PhysicalTrigger() {
    if (m_body) X_RigidBody::freeRigidBodyAndGeometries(m_body);
}

X_RigidBodyTrigger* X_PhysicalTrigger::releaseRigidBody() {
    if (m_body) m_body->setRuntimeTrigger(nullptr);
    // Leaves m_body null, so the destructor has nothing to free.
    return std::exchange(m_body, nullptr);
}

void X_PhysicalTrigger::moveToTransformation(const M_Matrix4x3& transform) {
    if (m_body->isAddedToWorld())
        m_body->setDisplayToWorldTransform(transform);
    else
        m_body->addToWorld(transform);
}

void X_PhysicalTrigger::save(R_MemoryFile& file) const {
    file.createChunk(ChunkId, ChunkVersion);
    m_body->save(file);
    file.closeChunk();
}

void X_PhysicalTrigger::load(R_MemoryFile& file) {
    R_MemoryFile::Chunk chunk = file.openChunk(ChunkId);
    m_body->load(chunk.getMemoryFile());
    file.skipChunk();
}
