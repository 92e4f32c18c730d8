#pragma once

#include "gi/scene/ID.h"
#include "outside/maths/Vector3.h"

#include <cstddef>
#include <iosfwd>
#include <vector>

namespace GI {

class BinStream;

// An opening between two cells, as seen from one of them.
struct Portal {
    std::uint32_t id = NoID;
    std::uint32_t destinationID = NoID; // the same opening's portal on the far side
    std::uint32_t lumigraphID = NoID;   // names the files of the light that passes
    M_Vector3 normal;
    std::vector<M_Vector3> vertices, convexHull;
    std::vector<M_Vector3> triangulation; // three points each
    // The grids of the portal's lumigraph: samples per unit of length, and the edge of the direction grid.
    // With 0 the lighting server chooses.
    float sampleDensity = 0;
    std::uint32_t directions = 0;

    static constexpr std::size_t SmallestRecord = 44;
    void write(BinStream& stream) const;
    void read(BinStream& stream);
    void dump(std::ostream& out) const;
};

} // namespace GI
