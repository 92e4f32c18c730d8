/*
 * Owns the containers that make up a level, saves and loads them as a whole and binds their
 * elements to each other. Loading checks the version, fills the containers in a fixed order and
 * then runs validate(), which turns names and indices into pointers. A failure after the version
 * check has every container constructed anew, so no half-bound level stays behind. The shared
 * database is only referred to and lends its surface materials to the material container.
 */
#include "runtime/zonestore/Level.h"

#include "outside/commonstore/SharedDB.h"
#include "runtime/zonestore/LevelDBException.h"
#include "runtime/zonestore/MaterialContainer.h"
#include "runtime/zonestore/MeshContainers.h"
#include "runtime/zonestore/ObjectContainers.h"
#include "runtime/zonestore/RoomContainer.h"

// Sets the order of the containers in the file for both read and write, so moving a line changes
// the format. It is const yet passes containers that can be changed, since the members are
// pointers.
template <class Call> void X_LevelDBLevel::forEachContainer(Call call) const {
    call(*m_materials);
    call(*m_lightmaps);
    call(*m_exits);
    call(*m_staticMeshes);
    call(*m_staticLights);
    call(*m_startpoints);
    call(*m_fsms);
    call(*m_characters);
    call(*m_triggers);
    call(*m_dynamicMeshes);
    call(*m_levelItems);
    call(*m_staticPointLights);
    call(*m_rooms); // they name all the others
}

X_LevelDBLevel::X_LevelDBLevel(const X_SharedDB* database) : m_sharedDB(database) { construct(); }
X_LevelDBLevel::~X_LevelDBLevel() { destruct(); }

void X_LevelDBLevel::construct() {
    // m_materials tells whether the containers exist. destruct() clears m_sharedDB, so the
    // database is kept aside and put back.
    if (m_materials) {
        const X_SharedDB* const database = m_sharedDB;
        destruct();
        m_sharedDB = database;
    }
    m_materials = allocateMaterialContainer();
    m_lightmaps = allocateLightmapContainer();
    m_staticMeshes = allocateStaticMeshContainer();
    m_staticLights = allocateStaticLightContainer();
    m_exits = allocateExitContainer();
    m_rooms = allocateRoomContainer();
    m_startpoints = allocateStartpointContainer();
    m_fsms = allocateFSMContainer();
    m_characters = allocateCharacterContainer();
    m_triggers = allocateTriggerContainer();
    m_dynamicMeshes = allocateDynamicMeshContainer();
    m_levelItems = allocateLevelItemContainer();
    m_staticPointLights = allocateStaticPointLightContainer();
    // Comes after the allocations because it goes through m_materials.
    setSharedDB(m_sharedDB);
}

void X_LevelDBLevel::destruct() {
    // Each member is null before its container is freed, so a second call passes on nothing but
    // nulls. The rooms go first, as they name the others.
    freeRoomContainer(std::exchange(m_rooms, nullptr));
    freeStaticLightContainer(std::exchange(m_staticLights, nullptr));
    freeStaticMeshContainer(std::exchange(m_staticMeshes, nullptr));
    freeDynamicMeshContainer(std::exchange(m_dynamicMeshes, nullptr));
    freeExitContainer(std::exchange(m_exits, nullptr));
    freeMaterialContainer(std::exchange(m_materials, nullptr));
    freeLightmapContainer(std::exchange(m_lightmaps, nullptr));
    freeStartpointContainer(std::exchange(m_startpoints, nullptr));
    freeFSMContainer(std::exchange(m_fsms, nullptr));
    freeCharacterContainer(std::exchange(m_characters, nullptr));
    freeTriggerContainer(std::exchange(m_triggers, nullptr));
    freeLevelItemContainer(std::exchange(m_levelItems, nullptr));
    freeStaticPointLightContainer(std::exchange(m_staticPointLights, nullptr));
    m_sharedDB = nullptr;
}

void X_LevelDBLevel::setSharedDB(const X_SharedDB* database) {
    m_sharedDB = database;
    // Needs the material container, so it can't be called after destruct(). Without a database the
    // materials get null.
    m_materials->setSurfaceMaterialContainer(database ? database->getSurfaceMaterialContainer() : nullptr);
}

X_LevelDBMaterialContainer* X_LevelDBLevel::allocateMaterialContainer() {
    return R_new<X_LevelDBMaterialContainer>(this, m_sharedDB ? m_sharedDB->getSurfaceMaterialContainer()
                                                              : nullptr);
}
void X_LevelDBLevel::freeMaterialContainer(X_LevelDBMaterialContainer* container) { R_delete(container); }

// Writes both functions for one kind: Exit gives allocateExitContainer and freeExitContainer.
// Material is written out above because its constructor takes a second argument.
#define X_LEVEL_CONTAINER(Kind)                                                                              \
    X_LevelDB##Kind##Container* X_LevelDBLevel::allocate##Kind##Container() {                                \
        return R_new<X_LevelDB##Kind##Container>(this);                                                      \
    }                                                                                                        \
    void X_LevelDBLevel::free##Kind##Container(X_LevelDB##Kind##Container* container) { R_delete(container); }

X_LEVEL_CONTAINER(Lightmap)
X_LEVEL_CONTAINER(Exit)
X_LEVEL_CONTAINER(Room)
X_LEVEL_CONTAINER(StaticMesh)
X_LEVEL_CONTAINER(StaticLight)
X_LEVEL_CONTAINER(Startpoint)
X_LEVEL_CONTAINER(FSM)
X_LEVEL_CONTAINER(Character)
X_LEVEL_CONTAINER(Trigger)
X_LEVEL_CONTAINER(DynamicMesh)
X_LEVEL_CONTAINER(LevelItem)
X_LEVEL_CONTAINER(StaticPointLight)
#undef X_LEVEL_CONTAINER

void X_LevelDBLevel::write(R_MemoryFile& file, Save form) const {
    // Goes first, so read() can refuse another version before it touches a container.
    file << Version;
    forEachContainer([&](const X_LevelDBObjectBase& container) { (container.*form)(file); });
}

void X_LevelDBLevel::read(R_MemoryFile& file, Load form) {
    int version;
    file >> version;
    // Thrown outside the try, so the level keeps what it held.
    if (version != Version) R_throw<X_LevelDBException_WrongVersion>(version, Version);
    try {
        forEachContainer([&](X_LevelDBObjectBase& container) { (container.*form)(file); });
        // Has to wait until all containers are filled, since an element may refer to one in
        // another container.
        validate();
    } catch (...) { // elements may point to others that are gone
        // All are constructed anew, including those that loaded well, and the caller still gets
        // the exception.
        forEachContainer([](auto& container) { container.construct(); });
        throw;
    }
}

// Walks with the container's own cursor, so call must not start another walk over the same
// container.
template <class Container, class Call> static void forEachElement(Container& container, Call call) {
    for (auto* element = container.getFirst(); element; element = container.getNext()) call(*element);
}

// Materials, lightmaps, static meshes and rooms aren't visited; the other kinds get their room
// pointers here.
void X_LevelDBLevel::validate() {
    const auto bind = [](X_LevelDBLevelObject& object) { object.validateRoomPointer(); };
    // The state machine of an object bears its name and its kind.
    const auto bindWithFSM = [&](auto& container, const char* kind) {
        forEachElement(container, [&](auto& object) {
            bind(object);
            // The current name is that of the object being visited. A trigger named door looks for
            // door.TRIGGER, a dynamic mesh named door for door.DO.
            object.setFSM(m_fsms->find(*container.getCurrentName() + kind));
        });
    };
    forEachElement(*m_exits, [](X_LevelDBExit& exit) { exit.validateDataPointers(); });
    forEachElement(*m_startpoints, bind);
    forEachElement(*m_staticLights, bind);
    forEachElement(*m_fsms, bind);
    forEachElement(*m_characters, bind);
    bindWithFSM(*m_triggers, ".TRIGGER");
    bindWithFSM(*m_dynamicMeshes, ".DO");
    forEachElement(*m_levelItems, bind);
    forEachElement(*m_staticPointLights, bind);
}
