#pragma once

#include "bedrock/MemoryFile.h"

class X_LevelDBLevel;

// The level, its containers and their elements: each writes itself into a stream of typed values and reads
// itself from there. The base form holds what the game needs, the full form may hold more.
class X_LevelDBObjectBase {
public:
    virtual ~X_LevelDBObjectBase() = default;

    virtual void loadBase(R_MemoryFile& file) = 0;
    virtual void saveBase(R_MemoryFile& file) const = 0;
    virtual void load(R_MemoryFile& file) { loadBase(file); }
    virtual void save(R_MemoryFile& file) const { saveBase(file); }
    virtual void dump() const {} // into the verbose log
};

// What holds other objects has one record for both forms, in which they stand in the form that was asked for:
//
//     (m_container->*form)(file);
template <class Base> class X_LevelDBCompound : public Base {
public:
    using Base::Base;

    void loadBase(R_MemoryFile& file) override { read(file, &X_LevelDBObjectBase::loadBase); }
    void saveBase(R_MemoryFile& file) const override { write(file, &X_LevelDBObjectBase::saveBase); }
    void load(R_MemoryFile& file) override { read(file, &X_LevelDBObjectBase::load); }
    void save(R_MemoryFile& file) const override { write(file, &X_LevelDBObjectBase::save); }

protected:
    using Load = void (X_LevelDBObjectBase::*)(R_MemoryFile&);
    using Save = void (X_LevelDBObjectBase::*)(R_MemoryFile&) const;

    virtual void read(R_MemoryFile& file, Load form) = 0;
    virtual void write(R_MemoryFile& file, Save form) const = 0;
};

// For objects that look up others in their level.
class X_LevelDBLevelPointerImplementation {
public:
    explicit X_LevelDBLevelPointerImplementation(X_LevelDBLevel* level) : m_level(level) {}

    void setLevel(X_LevelDBLevel* level) { m_level = level; }
    X_LevelDBLevel* getLevel() const { return m_level; }

private:
    X_LevelDBLevel* m_level;
};
