/*
 * Declares the objects that add a few fields to the common part of a level object: start points,
 * triggers, characters and level items. Each names the least room its record takes, which its
 * container uses when it reads the count of elements. Containers make the elements first and then
 * fill them through loadBase(), so the fields start with harmless defaults.
 */
#pragma once

#include "runtime/zonestore/LevelObject.h"
#include "runtime/zonestore/MessageNames.h"

class X_LevelDBFSM;

// What stands in a level and tells little more than its place. Types are numbers of the game's.

class X_LevelDBStartpoint : public X_LevelDBLevelObject {
public:
    // Must grow or shrink with the fields in saveBase(); the 2 stands for the type. A value above
    // the real minimum would make the container expect more bytes than a valid file may have.
    static constexpr unsigned SmallestSize = X_LevelDBLevelObject::SmallestSize + 2;
    // It has no enumerators, but the fixed underlying type lets it hold each int, so loadBase()
    // can convert what it reads without a check.
    enum SPType : int {};

    using X_LevelDBLevelObject::X_LevelDBLevelObject;
    void loadBase(R_MemoryFile& file) override;
    void saveBase(R_MemoryFile& file) const override;

    SPType getType() const { return m_type; }
    void setType(SPType type) { m_type = type; }

private:
    SPType m_type{};
};

class X_LevelDBTrigger : public X_LevelDBLevelObject {
public:
    // Type and radius together: 2 for the int, as in the start point, and 4 for the float.
    static constexpr unsigned SmallestSize = X_LevelDBLevelObject::SmallestSize + 6;
    enum Type : int {};

    using X_LevelDBLevelObject::X_LevelDBLevelObject;
    void loadBase(R_MemoryFile& file) override;
    void saveBase(R_MemoryFile& file) const override;

    float getRadius() const { return m_radius; }
    void setRadius(float radius) { m_radius = radius; }
    Type getType() const { return m_type; }
    void setType(Type type) { m_type = type; }
    X_LevelDBFSM* getFSM() const { return m_fsm; } // null when the level has none for it
    // Loading does not call this, so whoever reads a trigger has to link it afterwards.
    void setFSM(X_LevelDBFSM* fsm) { m_fsm = fsm; }

private:
    float m_radius = 0;
    Type m_type{};
    // Not owned: the trigger does not delete it, and copies of a trigger point to the same object.
    X_LevelDBFSM* m_fsm = nullptr;
};

class X_LevelDBCharacter : public X_LevelDBLevelObject {
public:
    // Five fields at 3 each, the name and four lists, of which each may be empty.
    static constexpr unsigned SmallestSize = X_LevelDBLevelObject::SmallestSize + 15;

    using X_LevelDBLevelObject::X_LevelDBLevelObject;
    void loadBase(R_MemoryFile& file) override;
    void saveBase(R_MemoryFile& file) const override;

    // Reading the character container throws when the level has a shared database whose skin
    // container lacks this name.
    const R_String& getSharedDBName() const { return m_sharedDBName; } // of its skin
    const X_LevelDBMessageNames& getOnInitMessages() const { return m_onInit; }
    const X_LevelDBMessageNames& getOnDeathMessages() const { return m_onDeath; }
    const X_LevelDBMessageNames& getOnActivateMessages() const { return m_onActivate; }
    const X_LevelDBMessageNames& getOnSpecialMessages() const { return m_onSpecial; }

protected:
    void setSharedDBName(const R_String& name) { m_sharedDBName = name; }
    // Messages are stored as given, here and in the three setters below. Just loadBase() cuts off
    // kinds, so a ".DO" set here stays until the object is saved and read again.
    void setOnInitMessages(const X_LevelDBMessageNames& messages) { m_onInit = messages; }
    void setOnDeathMessages(const X_LevelDBMessageNames& messages) { m_onDeath = messages; }
    void setOnActivateMessages(const X_LevelDBMessageNames& messages) { m_onActivate = messages; }
    void setOnSpecialMessages(const X_LevelDBMessageNames& messages) { m_onSpecial = messages; }

private:
    R_String m_sharedDBName;
    // They stand in the record in this order, behind the skin's name.
    X_LevelDBMessageNames m_onInit, m_onDeath, m_onActivate, m_onSpecial;
};

class X_LevelDBLevelItem : public X_LevelDBLevelObject {
public:
    static constexpr unsigned SmallestSize = X_LevelDBLevelObject::SmallestSize + 3;

    using X_LevelDBLevelObject::X_LevelDBLevelObject;
    void loadBase(R_MemoryFile& file) override;
    void saveBase(R_MemoryFile& file) const override;

    const R_String& getSharedDBName() const { return m_sharedDBName; }
    // The name is not checked here. A wrong one shows up when the container is next read with a
    // shared database at hand.
    void setSharedDBName(const R_String& name) { m_sharedDBName = name; }

private:
    R_String m_sharedDBName;
};
