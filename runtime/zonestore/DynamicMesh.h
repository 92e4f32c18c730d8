/*
 * Describes a level object that owns a mesh and a container of animations and points to a state
 * machine that it doesn't own. The parts come from virtual allocate functions, which construct()
 * calls, so a derived class can supply its own kinds. After destruct() there is no mesh until
 * construct() runs again, and setLevel, setPool, reading and writing must not be called in
 * between.
 */
#pragma once

#include "runtime/zonestore/LevelObject.h"
#include "runtime/zonestore/MeshPolygon.h"

class X_LevelDBDynamicMeshAnimationContainer;
class X_LevelDBFSM;
class X_LevelDBStaticMesh;

// A thing that moves: a mesh, the ways that it can take, and the state machine that sends it there.
//
// A derived class that makes parts of its own calls construct() in its constructor and destruct() in its
// destructor.
class X_LevelDBDynamicMesh : public X_LevelDBCompound<X_LevelDBLevelObject> {
public:
    static constexpr unsigned SmallestSize = X_LevelDBLevelObject::SmallestSize + 63;

    explicit X_LevelDBDynamicMesh(X_LevelDBLevel* level = nullptr);
    ~X_LevelDBDynamicMesh() override;

    // Both reach its mesh.
    void setLevel(X_LevelDBLevel* level);
    void setPool(X_LevelDBMeshPolygon::VertexPool* pool);

    X_LevelDBStaticMesh* getMeshData() { return m_meshData.get(); }
    const X_LevelDBStaticMesh* getMeshData() const { return m_meshData.get(); }
    X_LevelDBDynamicMeshAnimationContainer* getAnimationContainer() { return m_animations; }
    const X_LevelDBDynamicMeshAnimationContainer* getAnimationContainer() const { return m_animations; }
    X_LevelDBFSM* getFSM() const { return m_fsm; } // null when the level has none for it
    void setFSM(X_LevelDBFSM* fsm) { m_fsm = fsm; }

    bool collisionsEnabled() const { return m_collisions; }
    void setCollisionsEnabled(bool enabled) { m_collisions = enabled; }
    bool bulletCollisionsEnabled() const { return m_bulletCollisions; }
    void setBulletCollisionsEnabled(bool enabled) { m_bulletCollisions = enabled; }
    bool isLightmapped() const { return m_lightmapped; }
    void setLightmapped(bool lightmapped) { m_lightmapped = lightmapped; }
    bool needsContinuousUpdate() const { return m_continuousUpdate; }
    void setNeedsContinuousUpdate(bool needs) { m_continuousUpdate = needs; }
    bool doLevelPointLightsAffect() const { return m_pointLightsAffect; }
    void setLevelPointLightsAffect(bool affect) { m_pointLightsAffect = affect; }
    bool blocksExplosions() const { return m_blocksExplosions; }
    void setBlocksExplosions(bool blocks) { m_blocksExplosions = blocks; }

    // Frees the mesh and the animations and leaves both pointers null; the state machine pointer
    // and the flags stay.
    virtual void destruct();

protected:
    // Called from the constructor of this class it reaches only the allocators of this class; the
    // call in a derived constructor replaces those parts with the derived ones.
    void construct();
    virtual X_LevelDBStaticMesh* allocateMeshData();
    virtual X_LevelDBDynamicMeshAnimationContainer* allocateAnimationContainer();
    // Has to undo what allocateAnimationContainer did, and has to take null, as construct() frees
    // before it first allocates.
    virtual void freeAnimationContainer(X_LevelDBDynamicMeshAnimationContainer* container);
    void read(R_MemoryFile& file, Load form) override;
    void write(R_MemoryFile& file, Save form) const override;

private:
    // Deleted as an X_LevelDBStaticMesh, whatever allocateMeshData made. The type is incomplete
    // here, so the destructor has to be defined where it is complete.
    std::unique_ptr<X_LevelDBStaticMesh> m_meshData;
    X_LevelDBDynamicMeshAnimationContainer* m_animations = nullptr;
    // Not owned and not saved; it is looked up anew after a level is loaded.
    X_LevelDBFSM* m_fsm = nullptr;
    bool m_collisions = false, m_bulletCollisions = false, m_lightmapped = false, m_continuousUpdate = false;
    bool m_pointLightsAffect = false, m_blocksExplosions = false;
};
