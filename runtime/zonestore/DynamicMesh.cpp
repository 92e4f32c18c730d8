/*
 * Builds, frees and serialises a moving mesh together with its animations. Reading and writing
 * pass the given member pointer on to the mesh and the animations, so both use the chosen form,
 * while the object's own base data goes through loadBase and saveBase. Both directions keep one
 * order: mesh, base data, animations, flags.
 */
#include "runtime/zonestore/DynamicMesh.h"

#include "runtime/zonestore/DynamicMeshAnimation.h"
#include "runtime/zonestore/StaticMesh.h"

X_LevelDBDynamicMesh::X_LevelDBDynamicMesh(X_LevelDBLevel* level) : X_LevelDBCompound(level) { construct(); }
// Qualified because a destructor can't reach the overrides of derived classes; these have to free
// their own parts before.
X_LevelDBDynamicMesh::~X_LevelDBDynamicMesh() { X_LevelDBDynamicMesh::destruct(); }

void X_LevelDBDynamicMesh::construct() {
    // Frees the parts of an earlier call, so construct() can be repeated; the first time there are
    // none.
    destruct();
    m_meshData.reset(allocateMeshData());
    m_animations = allocateAnimationContainer();
}

void X_LevelDBDynamicMesh::destruct() {
    m_meshData.reset();
    // The member is null before the container goes, so a second call passes null, which delete
    // ignores.
    freeAnimationContainer(std::exchange(m_animations, nullptr));
}

X_LevelDBStaticMesh* X_LevelDBDynamicMesh::allocateMeshData() { return new X_LevelDBStaticMesh(getLevel()); }
X_LevelDBDynamicMeshAnimationContainer* X_LevelDBDynamicMesh::allocateAnimationContainer() {
    return new X_LevelDBDynamicMeshAnimationContainer;
}
void X_LevelDBDynamicMesh::freeAnimationContainer(X_LevelDBDynamicMeshAnimationContainer* container) {
    delete container;
}

void X_LevelDBDynamicMesh::setLevel(X_LevelDBLevel* level) {
    X_LevelDBLevelObject::setLevel(level);
    m_meshData->setLevel(level);
}
void X_LevelDBDynamicMesh::setPool(X_LevelDBMeshPolygon::VertexPool* pool) { m_meshData->setPool(pool); }

void X_LevelDBDynamicMesh::read(R_MemoryFile& file, Load form) {
    (m_meshData.get()->*form)(file);
    X_LevelDBLevelObject::loadBase(file);
    (m_animations->*form)(file);
    file >> m_collisions >> m_bulletCollisions >> m_lightmapped >> m_continuousUpdate >>
        m_pointLightsAffect >> m_blocksExplosions;
}

void X_LevelDBDynamicMesh::write(R_MemoryFile& file, Save form) const {
    (m_meshData.get()->*form)(file);
    X_LevelDBLevelObject::saveBase(file);
    (m_animations->*form)(file);
    file << m_collisions << m_bulletCollisions << m_lightmapped << m_continuousUpdate << m_pointLightsAffect
         << m_blocksExplosions;
}
