#pragma once

#include "bedrock/MemoryFile.h"
#include "runtime/zonert/LevelException.h"
#include "runtime/zonert/LevelStringPool.h"

#include <span>
#include <vector>

class X_LevelFSM;
class X_LevelMaterials;
class X_LevelMesh;
class X_RigidBodyTrigger;
class X_SharedDB;

// What the records of one file share while they are read. Whatever refers to something that the file does not
// hold is refused here.
struct X_LevelReading {
    explicit X_LevelReading(R_MemoryFile& file) : file(file) {}

    [[noreturn]] void refuse() const { R_throw<X_LevelException_InvalidFormat>(file.getFilename()); }

    // A number of records that the rest of the file can hold.
    int readCount(unsigned smallestRecord) {
        int count;
        file >> count;
        if (count < 0 || std::uint64_t(count) * smallestRecord > file.getRemaining()) refuse();
        return count;
    }
    std::uint8_t peekTag() { // of the value that follows
        std::uint8_t tag;
        file.read(&tag, 1);
        file.seek(-1, R_MemoryFile::SeekRelative);
        return tag;
    }
    int readIndex(int count, bool orNone) { // of something that is there; -1 for none
        int index;
        file >> index;
        if (index >= count || index < (orNone ? -1 : 0)) refuse();
        return index;
    }
    int readRoom() { return readIndex(rooms, true); }
    const X_LevelFSM& readFSM();
    const char* readPoolText() {
        int offset;
        file >> offset;
        return X_LevelStringPool::getString(offset);
    }

    R_MemoryFile& file;
    int version = 0;
    int rooms = 0, exits = 0, waypoints = 0;
    int linksLeft = 0; // between waypoints: the pool has room for no more
    const X_SharedDB* database = nullptr;
    X_LevelMaterials* materials = nullptr;
    std::span<X_LevelFSM> fsms;

    // Records of geometry that later ones refer to.
    std::vector<const X_LevelMesh*> sharedMeshes;
    std::vector<const X_RigidBodyTrigger*> sharedTriggers;
};

// What every kind of record offers. It reads itself with read(X_LevelReading&), and is empty again when that
// fails.
template <class Record> class X_LevelRecord {
public:
    void construct(X_LevelReading& reading) {
        destruct();
        try {
            static_cast<Record*>(this)->read(reading);
        } catch (...) {
            destruct();
            throw;
        }
        m_constructed = true;
    }
    void destruct() { static_cast<Record&>(*this) = Record(); }
    bool isConstructed() const { return m_constructed; }

protected:
    X_LevelRecord() = default;
    X_LevelRecord(X_LevelRecord&&) = default;
    X_LevelRecord& operator=(X_LevelRecord&&) = default;
    ~X_LevelRecord() = default;

private:
    bool m_constructed = false;
};
