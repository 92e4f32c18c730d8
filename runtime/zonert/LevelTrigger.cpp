#include "runtime/zonert/LevelTrigger.h"

#include "runtime/zonert/LevelFSM.h"

void X_LevelTrigger::read(X_LevelReading& reading) {
    R_MemoryFile& file = reading.file;
    m_fsm = &reading.readFSM();
    file >> m_radius >> m_player >> m_use >> m_enemy >> m_bullet >> m_lookAt;
    if (reading.version >= 24) file >> m_visibility;
    bool hasGeometry;
    file >> m_useAnimation >> hasGeometry;

    if (!hasGeometry) {
        m_body.reset(X_RigidBodyTrigger::allocateRigidBodyTrigger(m_radius));
        return;
    }
    std::vector<const X_RigidBodyTrigger*>& shared = reading.sharedTriggers;
    const int source = reading.version >= 34 ? reading.readIndex(int(shared.size()), true) : -1;
    if (source >= 0) {
        m_body.reset(X_RigidBodyTrigger::allocateRigidBodyTrigger(*shared[std::size_t(source)]));
        return;
    }
    X_LevelMesh::Geometries geometries = X_LevelMesh::loadSetOfRigidBodyShapes(reading);
    m_body.reset(X_LevelMesh::makeBody(geometries, [](const std::vector<X_HavokGeometry*>& shapes) {
        return X_RigidBodyTrigger::allocateRigidBodyTrigger(shapes);
    }));
    shared.push_back(m_body.get());
}
