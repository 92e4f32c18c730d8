/*
 * Reads the things that move, each with its state machine, its mesh and body, and its animations,
 * and works out where an animation has brought one at a given time. The file's version decides
 * which fields are there; those missing keep their defaults. Meshes may share the shape of an
 * earlier one through a list in X_LevelReading, so their order in the file matters.
 */
#include "runtime/zonert/LevelDynamicMesh.h"

#include "outside/commonstore/SharedDB.h"
#include "runtime/bodysim/RigidBodyDynamicObject.h"
#include "runtime/zonert/LevelFSM.h"

#include <algorithm>

// A number that the database lacks stands for the default material; without one the first must do.
static const X_SharedDBPhysicalMaterial& findPhysicalMaterial(const X_LevelReading& reading, int& index) {
    const auto* const materials =
        reading.database ? reading.database->getPhysicalMaterialContainer() : nullptr;
    if (!materials || !materials->getCount())
        R_throw<X_LevelException_NoDatabase>(reading.file.getFilename());
    if (!materials->get(index)) {
        // Index belongs to the caller: m_physicalMaterial ends up naming the material that is
        // really used. Files before version 29 store none and come here with -1.
        index = 0;
        materials->findIndexByName("default", index);
    }
    return *materials->get(index);
}

void X_LevelDynamicMesh::read(X_LevelReading& reading) {
    R_MemoryFile& file = reading.file;
    const int version = reading.version;
    m_fsm = &reading.readFSM();
    file >> m_dynamicLightmapped >> m_pointlightsAffect >> m_continuousUpdate >> m_bulletCollisions >>
        m_characterCollisions >> m_blockExplosions >> m_noDecals;
    // The checks follow the order of the fields in the file, not that of the versions.
    if (version >= 32) file >> m_isElevator;
    if (version >= 29) file >> m_physicalMaterial;
    int sharedMesh = -1;
    bool ownPrimitives = false;
    if (version >= 30) file >> sharedMesh;
    if (version >= 34) file >> ownPrimitives;
    M_Vector3 boxMin, boxMax; // the object knows its own
    file >> boxMin >> boxMax;

    X_LevelMesh::DynamicObject object;
    object.physicalMaterial = &findPhysicalMaterial(reading, m_physicalMaterial);
    object.name = m_fsm->getName();
    std::vector<const X_LevelMesh*>& shared = reading.sharedMeshes;
    // The number has three meanings. With two meshes in the list, 0 or 1 copies that one, 2 makes
    // this mesh the third, and -1 or 3 leaves it on its own.
    const bool copies = sharedMesh >= 0 && sharedMesh < int(shared.size());
    if (copies) {
        object.shared = shared[std::size_t(sharedMesh)];
        object.ownPrimitives = ownPrimitives;
        if (version >= 33)
            object.sharedBody = static_cast<X_RigidBodyDynamicObject*>(object.shared->getRigidBody(0));
    }
    m_mesh.constructDynamicObject(reading, object);
    // The body exists only after constructDynamicObject.
    static_cast<X_RigidBodyDynamicObject*>(getRigidBody())->setIsElevator(m_isElevator);
    // The address stays valid because the level makes all dynamic meshes before it reads the
    // first.
    if (sharedMesh == int(shared.size())) shared.push_back(&m_mesh);

    m_animations = std::vector<X_LevelDynamicMeshAnimation>(
        std::size_t(reading.readCount(X_LevelDynamicMeshAnimation::SmallestSize)));
    for (X_LevelDynamicMeshAnimation& animation : m_animations) animation.construct(reading);
}

void X_LevelDynamicMeshAnimation::read(X_LevelReading& reading) {
    R_MemoryFile& file = reading.file;
    m_name = reading.readPoolText();
    M_Matrix4x3 start, end;
    file >> m_length >> start >> end;
    m_movement = {start, end};
    m_positionCurve.construct(file);
    m_rotationCurve.construct(file);
    file >> m_leavingFirst >> m_enteringFirst >> m_enteringLast;
}

M_Matrix4x3 X_LevelDynamicMeshAnimation::getMatrixAt(float time) const {
    if (time <= 0) return m_movement.getStart();
    // Together with the check above this also keeps a length of 0 from the division. In between, 1
    // second of 4 gives 0.25 on both curves.
    if (time >= m_length) return m_movement.getEnd();
    const float at = time / m_length;
    // Between their nodes curves swing beyond them. The editor keeps them within the movement, too.
    return m_movement.at(std::clamp(m_positionCurve.getCurveValue(0, at), 0.0f, m_movement.getDistance()),
                         std::clamp(m_rotationCurve.getCurveValue(0, at), 0.0f, 1.0f));
}
