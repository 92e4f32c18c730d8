#pragma once

#include "runtime/zonestore/ObjectBase.h"

class X_LevelDBCharacterContainer;
class X_LevelDBDynamicMeshContainer;
class X_LevelDBExitContainer;
class X_LevelDBFSMContainer;
class X_LevelDBLevelItemContainer;
class X_LevelDBLightmapContainer;
class X_LevelDBMaterialContainer;
class X_LevelDBRoomContainer;
class X_LevelDBStartpointContainer;
class X_LevelDBStaticLightContainer;
class X_LevelDBStaticMeshContainer;
class X_LevelDBStaticPointLightContainer;
class X_LevelDBTriggerContainer;
class X_SharedDB;

// A level in the former format of the game: all its elements, each kind in a container of its own.
//
//     X_LevelDBLevel level(&database);
//     level.load(file);
//     X_LevelDBExit* door = level.getExitContainer().find("door");
//
// Reading throws an R_Exception* and leaves the level empty, or as it was when the file does not begin with
// this version.
//
// A derived level can have containers of its own. It calls construct() in its constructor and destruct() in
// its destructor, because only there its factories run.
class X_LevelDBLevel : public X_LevelDBCompound<X_LevelDBObjectBase> {
public:
    static constexpr int Version = 32;

    // The shared database, null for none, must know the surfaces, skins and level items of what is read.
    explicit X_LevelDBLevel(const X_SharedDB* database);
    ~X_LevelDBLevel() override;
    X_LevelDBLevel(const X_LevelDBLevel&) = delete;
    X_LevelDBLevel& operator=(const X_LevelDBLevel&) = delete;

    void dump() const override;
    virtual void prepareSave() {} // for derived levels

    const X_SharedDB* getSharedDB() const { return m_sharedDB; }
    void setSharedDB(const X_SharedDB* database); // what is loaded looks up its surfaces there

    // For each kind its container (getExitContainer), and how it is made and freed (allocateExitContainer,
    // freeExitContainer).
#define X_LEVEL_CONTAINER(Kind, member)                                                                      \
public:                                                                                                      \
    X_LevelDB##Kind##Container& get##Kind##Container() { return *member; }                                   \
    const X_LevelDB##Kind##Container& get##Kind##Container() const { return *member; }                       \
                                                                                                             \
protected:                                                                                                   \
    virtual X_LevelDB##Kind##Container* allocate##Kind##Container();                                         \
    virtual void free##Kind##Container(X_LevelDB##Kind##Container* container);                               \
                                                                                                             \
private:                                                                                                     \
    X_LevelDB##Kind##Container* member = nullptr;

    X_LEVEL_CONTAINER(Material, m_materials)
    X_LEVEL_CONTAINER(Lightmap, m_lightmaps)
    X_LEVEL_CONTAINER(Exit, m_exits)
    X_LEVEL_CONTAINER(Room, m_rooms)
    X_LEVEL_CONTAINER(StaticMesh, m_staticMeshes)
    X_LEVEL_CONTAINER(StaticLight, m_staticLights)
    X_LEVEL_CONTAINER(Startpoint, m_startpoints)
    X_LEVEL_CONTAINER(FSM, m_fsms)
    X_LEVEL_CONTAINER(Character, m_characters)
    X_LEVEL_CONTAINER(Trigger, m_triggers)
    X_LEVEL_CONTAINER(DynamicMesh, m_dynamicMeshes)
    X_LEVEL_CONTAINER(LevelItem, m_levelItems)
    X_LEVEL_CONTAINER(StaticPointLight, m_staticPointLights)
#undef X_LEVEL_CONTAINER

protected:
    void construct(); // with new, empty containers
    void destruct();
    virtual void validate(); // binds the elements to each other after they were read

    void read(R_MemoryFile& file, Load form) override;
    void write(R_MemoryFile& file, Save form) const override;

private:
    template <class Call> void forEachContainer(Call call) const; // in the order of the file

    const X_SharedDB* m_sharedDB;
};
