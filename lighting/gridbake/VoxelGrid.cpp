/*
 * Lays a regular grid over the rooms and gives each voxel that is wanted to one room. placeVoxels
 * first has measure fix the bounds and counts on which all positions and spacings rest, then
 * records accepted voxels both in the map of cells and in their room's list. Only these take up
 * memory, so find gives null for the rest.
 */
#include "lighting/gridbake/VoxelGrid.h"

#include "bedrock/System.h"
#include "lighting/gridbake/Failure.h"

#include <algorithm>
#include <climits>
#include <cmath>

namespace gridbake {

// Most rooms of a large level lie elsewhere.
static std::vector<Room*> roomsAt(const std::vector<Room*>& rooms, int axis, float coordinate) {
    std::vector<Room*> found;
    std::copy_if(rooms.begin(), rooms.end(), std::back_inserter(found),
                 [=](const Room* room) { return room->reaches(axis, coordinate); });
    return found;
}

void VoxelGrid::measure(const std::vector<Room*>& rooms, float size) {
    m_min = {FLT_MAX, FLT_MAX, FLT_MAX};
    m_max = -m_min;
    for (const Room* const room : rooms)
        for (int axis = 0; axis < 3; ++axis) {
            m_min[axis] = std::min(m_min[axis], room->min[axis]);
            m_max[axis] = std::max(m_max[axis], room->max[axis]);
        }
    double total = 1;
    for (int axis = 0; axis < 3; ++axis) {
        // An extent of 10.5 with a size of 1 gives 10 voxels, and as the first and last lie on the
        // bounds, they are 10.5 / 9 = 1.17 apart. Without rooms or triangles the extent is
        // negative and the count becomes 1.
        const double count = std::floor((m_max[axis] - m_min[axis]) / size);
        m_count[axis] = int(std::clamp(count, 1.0, double(INT_MAX)));
        total *= m_count[axis];
    }
    // Rooms that lie so far apart do so by mistake, and it would take for ever to look through what is
    // between.
    if (total / CHAR_BIT > double(Sys->getTotalPhysicalMemory()) ||
        *std::max_element(m_count, m_count + 3) == INT_MAX)
        refuseSize();
}

void VoxelGrid::refuseSize() const {
    R_throw<GridbakeException>("A grid of %d x %d x %d cells does not fit into the memory.", m_count[0],
                               m_count[1], m_count[2]);
}

void VoxelGrid::placeVoxels(const std::vector<Room*>& rooms, float size) {
    measure(rooms, size);
    // What a cell takes here and in its room, with what the map needs for it.
    constexpr std::uint64_t bytes = sizeof(Room::Voxel) + sizeof(Cell) + 4 * sizeof(void*);
    const std::uint64_t most = Sys->getTotalPhysicalMemory() / bytes;

    const M_Vector3 spacing = getSpacing();
    Room* owner = nullptr; // of the last voxel, and likely of the next one
    for (int x = 0; x < m_count[0]; ++x) {
        // A coordinate depends on its own index alone, so the zeros do not matter. Each loop
        // passes on only the rooms that its line can meet.
        const std::vector<Room*> slice = roomsAt(rooms, 0, gridPosition(x, 0, 0).x);
        for (int y = 0; y < m_count[1]; ++y) {
            const std::vector<Room*> row = roomsAt(slice, 1, gridPosition(0, y, 0).y);
            for (int z = 0; z < m_count[2] && !row.empty(); ++z) {
                const M_Vector3 position = gridPosition(x, y, z);
                const Room::Voxel voxel{x, y, z};
                const auto accepts = [&](const Room* room) {
                    return room->acceptsVoxel(position, voxel, spacing);
                };
                // The last owner may not be in this row, but acceptsVoxel tests all three axes
                // itself. Where rooms overlap, the last owner keeps the voxel.
                if (!owner || !accepts(owner)) {
                    const auto other = std::find_if(row.begin(), row.end(), accepts);
                    if (other == row.end()) continue;
                    owner = *other;
                }
                // Checked against the cells really taken, since most of a grid may be empty.
                if (m_cells.size() == most) refuseSize();
                m_cells.emplace(indexOf(x, y, z), Cell{owner, {}});
                owner->voxels.push_back(voxel);
            }
        }
    }
}

M_Vector3 VoxelGrid::gridPosition(int x, int y, int z) const {
    const int voxel[] = {x, y, z};
    M_Vector3 position = m_min;
    // From 0 to 10 with 6 voxels, number 2 lies at 10 * 2 / 5 = 4. A single voxel stays at the
    // lower bound, which also avoids dividing by zero.
    for (int axis = 0; axis < 3; ++axis)
        if (m_count[axis] > 1)
            position[axis] += (m_max[axis] - m_min[axis]) * float(voxel[axis]) / float(m_count[axis] - 1);
    return position;
}

Room::Voxel VoxelGrid::nearest(const M_Vector3& position) const {
    const M_Vector3 spacing = getSpacing();
    int voxel[3] = {};
    // Places outside the grid go to its edge. The voxel returned need not have a cell.
    for (int axis = 0; axis < 3; ++axis)
        if (m_count[axis] > 1)
            voxel[axis] = int(std::clamp(std::round((position[axis] - m_min[axis]) / spacing[axis]), 0.0f,
                                         float(m_count[axis] - 1)));
    return {voxel[0], voxel[1], voxel[2]};
}

M_Vector3 VoxelGrid::getSpacing() const {
    M_Vector3 spacing = m_max - m_min;
    // An axis with one voxel has its whole extent as spacing.
    for (int axis = 0; axis < 3; ++axis) spacing[axis] /= float(std::max(m_count[axis] - 1, 1));
    return spacing;
}

VoxelGrid::Cell* VoxelGrid::find(int x, int y, int z) {
    const auto found = m_cells.find(indexOf(x, y, z));
    return found == m_cells.end() ? nullptr : &found->second;
}

} // namespace gridbake
