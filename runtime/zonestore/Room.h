/*
 * Describes a room of a level as ten lists of keys, each key with a pointer to its element,
 * together with a name and a few properties. The lists are filled by read() or by the add methods,
 * which look the keys up in the level, and are then walked with the getFirst and getNext of each
 * kind. The pointers hold only as long as the level keeps the elements where they are.
 */
#pragma once

#include "runtime/zonestore/ObjectBase.h"
#include "runtime/zonestore/RoomContents.h"

// Declarations are enough, as the room only holds pointers to these; whoever calls a method of an
// element includes its header.
class X_LevelDBCharacter;
class X_LevelDBDynamicMesh;
class X_LevelDBExit;
class X_LevelDBFSM;
class X_LevelDBLevelItem;
class X_LevelDBStartpoint;
class X_LevelDBStaticLight;
class X_LevelDBStaticMesh;
class X_LevelDBStaticPointLight;
class X_LevelDBTrigger;

class X_LevelDBRoomProperties : public X_LevelDBObjectBase {
public:
    X_LevelDBRoomProperties() = default;
    X_LevelDBRoomProperties(const X_LevelDBRoomProperties&) = delete;

    // Has to take the same values in the same order as saveBase writes them.
    void loadBase(R_MemoryFile& file) override { file >> m_aiNetDensity; }
    void saveBase(R_MemoryFile& file) const override { file << m_aiNetDensity; }

    float getAINetDensity() const { return m_aiNetDensity; }
    void setAINetDensity(float density) { m_aiNetDensity = density; }

private:
    float m_aiNetDensity = 0;
};

// A room knows what lies in it; the elements belong to the containers of the level.
class X_LevelDBRoom : public X_LevelDBCompound<X_LevelDBObjectBase>,
                      public X_LevelDBLevelPointerImplementation {
public:
    static constexpr unsigned SmallestSize = 37;

    // A room without a level can carry a name, but needs setLevel before it is read, written or
    // added to.
    explicit X_LevelDBRoom(X_LevelDBLevel* level = nullptr) : X_LevelDBLevelPointerImplementation(level) {}
    X_LevelDBRoom(const X_LevelDBRoom&) = delete;
    X_LevelDBRoom& operator=(const X_LevelDBRoom&) = delete;

    const R_String& getName() const { return m_name; }
    void setName(const R_String& name) { m_name = name; }
    X_LevelDBRoomProperties& getRoomProperties() { return m_properties; }
    const X_LevelDBRoomProperties& getRoomProperties() const { return m_properties; }
    void dump() const override;

    // getStaticMeshCount, getFirstStaticMesh, getNextStaticMesh, and so for each kind. What the level lacks
    // is null, and counts: to see all, go by the count.
#define X_ROOM_CONTENTS(Kind, contents)                                                                      \
    int get##Kind##Count() const { return contents.getCount(); }                                             \
    X_LevelDB##Kind* getFirst##Kind() { return contents.getFirst(); }                                        \
    const X_LevelDB##Kind* getFirst##Kind() const { return contents.getFirst(); }                            \
    X_LevelDB##Kind* getNext##Kind() { return contents.getNext(); }                                          \
    const X_LevelDB##Kind* getNext##Kind() const { return contents.getNext(); }

    // Each kind has a cursor of its own, so a walk over the meshes may run inside one over the
    // exits. Two walks over the same kind disturb each other, even through a const room: dump()
    // inside a loop over the exits leaves that loop at the end.
    X_ROOM_CONTENTS(StaticMesh, m_staticMeshes)
    X_ROOM_CONTENTS(StaticLight, m_staticLights)
    X_ROOM_CONTENTS(Exit, m_exits)
    X_ROOM_CONTENTS(Startpoint, m_startpoints)
    X_ROOM_CONTENTS(FSM, m_fsms)
    X_ROOM_CONTENTS(Character, m_characters)
    X_ROOM_CONTENTS(Trigger, m_triggers)
    X_ROOM_CONTENTS(DynamicMesh, m_dynamicMeshes)
    X_ROOM_CONTENTS(LevelItem, m_levelItems)
    X_ROOM_CONTENTS(StaticPointLight, m_staticPointLights)
#undef X_ROOM_CONTENTS

protected:
    // For those who build levels.
    void addStaticMesh(int key);
    // Static lights, exits, triggers and dynamic meshes have no such method and come in through
    // read() alone.
    void addStaticPointLight(int key);
    void addFSM(const R_String& key);
    void addStartpoint(const R_String& key);
    void addCharacter(const R_String& key);
    void addLevelItem(const R_String& key);
    // Takes out the first entry with this key, so a key that was added twice stays once; an
    // unknown key changes nothing. The mesh itself stays in the level.
    void deleteStaticMesh(int key) { m_staticMeshes.remove(key); }

    // The form is a pointer to a member function, which the room passes on to its properties, so
    // that both are stored in the same form.
    void read(R_MemoryFile& file, Load form) override;
    void write(R_MemoryFile& file, Save form) const override;

private:
    // In the order of the file, each with the container of the level that holds its elements.
    template <class Self, class Call> static void forEachKind(Self& self, Call call);

    X_LevelDBRoomContents<int, X_LevelDBStaticMesh> m_staticMeshes;
    X_LevelDBRoomContents<R_String, X_LevelDBStaticLight> m_staticLights;
    X_LevelDBRoomContents<R_String, X_LevelDBExit> m_exits;
    X_LevelDBRoomContents<R_String, X_LevelDBStartpoint> m_startpoints;
    X_LevelDBRoomContents<R_String, X_LevelDBFSM> m_fsms;
    X_LevelDBRoomContents<R_String, X_LevelDBCharacter> m_characters;
    X_LevelDBRoomContents<R_String, X_LevelDBTrigger> m_triggers;
    X_LevelDBRoomContents<R_String, X_LevelDBDynamicMesh> m_dynamicMeshes;
    X_LevelDBRoomContents<R_String, X_LevelDBLevelItem> m_levelItems;
    X_LevelDBRoomContents<int, X_LevelDBStaticPointLight> m_staticPointLights;
    R_String m_name;
    X_LevelDBRoomProperties m_properties;
};
