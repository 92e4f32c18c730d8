#pragma once

#include "gi/scene/Matrix4.h"
#include "gi/scene/Polygon.h"
#include "gi/scene/Strip.h"

namespace GI {

// A part of the level that is lit by itself. Portals join it to its neighbours.
struct Cell {
    std::uint32_t id = NoID;
    std::vector<Polygon> polygons;
    std::vector<Strip> strips;
    std::vector<M_Vector3> vertices;
    std::vector<std::uint32_t> portalIDs; // the portals that leave this cell
    Matrix4 worldTransform;
    std::vector<std::vector<std::uint32_t>> indexLists; // the level's polygons, by the strips that hold them
    float energy = 0;                                   // the light that the cell has to give off at first

    static constexpr std::size_t SmallestRecord = 92;
    void write(BinStream& stream) const;
    void read(BinStream& stream);
    void dump(std::ostream& out) const;
};

} // namespace GI
