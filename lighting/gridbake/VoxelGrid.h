#pragma once

#include "lighting/gridbake/Room.h"
#include "scenedoc/entities/VolumeLighting.h"

#include <cstdint>
#include <unordered_map>
#include <vector>

namespace gridbake {

// A regular grid over the rooms that are to be lit. It keeps only those of its voxels that lie in a room.
class VoxelGrid {
public:
    struct Cell {
        Room* room;
        KV_VolumeLighting::LightingData light;
    };

    // Gives each voxel to the first room that accepts it; `size` is their distance. Throws when there are
    // more than the memory holds.
    void placeVoxels(const std::vector<Room*>& rooms, float size);

    M_Vector3 gridPosition(int x, int y, int z) const;
    Room::Voxel nearest(const M_Vector3& position) const;
    M_Vector3 getSpacing() const;    // from one voxel to the next
    Cell* find(int x, int y, int z); // null for a voxel outside all rooms

    int getCount(int axis) const { return m_count[axis]; }
    std::int64_t getTotalCells() const { return std::int64_t(m_cells.size()); }

private:
    std::int64_t indexOf(int x, int y, int z) const {
        return (std::int64_t(m_count[1]) * z + y) * m_count[0] + x;
    }
    void measure(const std::vector<Room*>& rooms, float size);
    [[noreturn]] void refuseSize() const;

    M_Vector3 m_min, m_max;
    int m_count[3] = {};
    std::unordered_map<std::int64_t, Cell> m_cells;
};

} // namespace gridbake
