#pragma once

#include "gi/scene/ID.h"

#include <cstddef>
#include <iosfwd>
#include <vector>

namespace GI {

class BinStream;

// Polygons of one cell that share a light map, and how their light is to be computed.
struct Strip {
    std::uint32_t id = NoID;
    std::uint32_t lightmapID = NoID;
    std::vector<std::uint32_t> polygonIndices; // into the cell's polygons
    float texelDensity = 4;                    // light-map texels per unit of length
    bool neverQueued = false;                  // keeps the strip out of the queue of shooters
    bool gathered = false;                     // receives its light by ray tracing
    std::uint32_t indexList = NoID;            // which of the cell's index lists is the strip's
    float fullConeAngle = 0;                   // of a light source, in degrees: full light inside,
    float cutoffConeAngle = 0;                 // none outside

    static constexpr std::size_t SmallestRecord = 30;
    void write(BinStream& stream) const;
    void read(BinStream& stream);
    void dump(std::ostream& out) const;
};

} // namespace GI
