#pragma once

#include "gi/scene/ID.h"

#include <cstddef>
#include <iosfwd>
#include <string>

namespace GI {

class BinStream;

// Names the two files of a portal's lumigraph: the one that collects light, and the one before it.
struct LumigraphContainer {
    std::uint32_t id = NoID;
    std::string lumigraphName, lumigraphBackupName;

    // Names the files after the id. They lie in the folder of the running task.
    void setId(std::uint32_t newID);
    void swapFiles() { lumigraphName.swap(lumigraphBackupName); }

    static constexpr std::size_t SmallestRecord = 12;
    void write(BinStream& stream) const;
    void read(BinStream& stream);
    void dump(std::ostream& out) const;
};

} // namespace GI
