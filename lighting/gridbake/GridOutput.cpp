/*
 * Turns the light of a room's voxels into the grids that its mesh stores. For each lighting box,
 * or for the whole room, a range of cells is found, widened, copied from the voxel grid, filled
 * where it is empty and handed to the mesh's new volume lighting. Records and their flags run side
 * by side in the order of CellBox::indexOf, x fastest. The voxel grid must hold the light of all
 * rooms first, since a room also takes some from its neighbours.
 */
#include "lighting/gridbake/GridOutput.h"

#include "lighting/gridbake/Failure.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityVolLightingBox.h"

#include <algorithm>
#include <climits>
#include <utility>

namespace gridbake {

namespace {

constexpr int FillingPasses = 8;

// Written so that NaN becomes 0.
std::uint8_t toByte(float value) { return value > 0 ? std::uint8_t(std::min(value, 255.0f)) : 0; }

// Undoes the packing of encodeLighting: 0 gives -1 and 255 gives 1. A component of 0 is stored as
// 127, because 127.5 is cut off, and comes back as about -0.004.
M_Vector3 directionOf(const LightingData& record) {
    M_Vector3 direction;
    for (int axis = 0; axis < 3; ++axis) direction[axis] = float(record.direction[axis]) / 255 * 2 - 1;
    return direction;
}

// What a cell takes over from the neighbours that have light.
class Mean {
public:
    void add(const LightingData& record) {
        ++m_count;
        m_colour += {record.ambient[0], record.ambient[1], record.ambient[2]};
        // Light from everywhere is weak: its direction says little.
        m_direction += directionOf(record) * record.intensity;
        m_strength += record.intensity;
    }
    bool isEmpty() const { return m_count == 0; }
    LightingData record() const {
        // Needs at least one added record, so callers ask isEmpty first.
        const float share = 1 / float(m_count);
        LightingData record;
        // The weighted directions only matter by where they point together. Opposite ones can
        // cancel out, which leaves no length to divide by.
        encodeLighting(record, m_colour * share, M_Vector3(m_direction).normalizeSafe());
        record.intensity = m_strength * share;
        return record;
    }

private:
    int m_count = 0;
    G_FColor m_colour;
    M_Vector3 m_direction;
    float m_strength = 0;
};

} // namespace

void encodeLighting(LightingData& record, const G_FColor& colour, const M_Vector3& direction) {
    G_FColor hsv = colour;
    hsv.RGBtoHSV();
    record.ambient[0] = colour.r;
    record.ambient[1] = colour.g;
    record.ambient[2] = colour.b;
    // A full circle of 360 degrees is squeezed into a byte: 120 becomes 85.
    record.hue = toByte(hsv.r * (255.0f / 360));
    record.saturation = toByte(hsv.g * 255);
    for (int axis = 0; axis < 3; ++axis) record.direction[axis] = toByte((direction[axis] + 1) / 2 * 255);
}

// Light spreads by one cell in each pass. In a row where only cell 0 has light, the first pass
// fills cell 1, the second cell 2 and the eighth cell 8, while cell 9 keeps the record it came
// with. Both vectors need box.size() elements.
void fillEmptyCells(std::vector<LightingData>& records, std::vector<bool>& valid, const CellBox& box) {
    for (int pass = 0; pass < FillingPasses; ++pass) {
        std::vector<std::pair<std::size_t, LightingData>> filled; // none of them helps another in this pass
        for (int z = 0; z < box.dz; ++z)
            for (int y = 0; y < box.dy; ++y)
                for (int x = 0; x < box.dx; ++x) {
                    if (valid[box.indexOf(x, y, z)]) continue;
                    Mean mean;
                    // The bounds are cut to the box, so a corner cell looks at 7 neighbours
                    // instead of 26. The cell itself is in the loop too, but is not valid and adds
                    // nothing.
                    for (int nz = std::max(z - 1, 0); nz <= std::min(z + 1, box.dz - 1); ++nz)
                        for (int ny = std::max(y - 1, 0); ny <= std::min(y + 1, box.dy - 1); ++ny)
                            for (int nx = std::max(x - 1, 0); nx <= std::min(x + 1, box.dx - 1); ++nx)
                                if (const std::size_t neighbour = box.indexOf(nx, ny, nz); valid[neighbour])
                                    mean.add(records[neighbour]);
                    if (!mean.isEmpty()) filled.emplace_back(box.indexOf(x, y, z), mean.record());
                }
        // Either each cell has light by now or none has, and further passes would change nothing.
        if (filled.empty()) return;
        for (const auto& [cell, record] : filled) {
            records[cell] = record;
            valid[cell] = true;
        }
    }
}

namespace {

// Starts inside out, so that the first voxel sets both ends. If none comes, last stays at -1, by
// which addGrid knows an empty range.
struct Range {
    void include(const Room::Voxel& voxel) {
        const int place[] = {voxel.x, voxel.y, voxel.z};
        for (int axis = 0; axis < 3; ++axis) {
            first[axis] = std::min(first[axis], place[axis]);
            last[axis] = std::max(last[axis], place[axis]);
        }
    }

    int first[3] = {INT_MAX, INT_MAX, INT_MAX}, last[3] = {-1, -1, -1};
};

// The room's cells in one of its boxes, or without one all of them.
Range findCells(const Room& room, const KV_LevelEntityVolLightingBox* bounds, const VoxelGrid& grid) {
    Range cells;
    for (const Room::Voxel& voxel : room.voxels)
        if (!bounds || isWithin(*bounds, grid.gridPosition(voxel.x, voxel.y, voxel.z), grid.getSpacing()))
            cells.include(voxel);
    return cells;
}

void addGrid(KV_VolumeLighting& lighting, const Room& room, const Range& cells, VoxelGrid& grid, float size) {
    auto [first, last] = cells;
    if (last[0] < 0) return;
    for (int axis = 0; axis < 3; ++axis) {
        // Takes one more cell on each side where the grid has one, to reach doorways and the cells
        // in the walls. In a grid of 10, the range 0 to 8 becomes 0 to 9.
        first[axis] = std::max(first[axis] - 1, 0);
        last[axis] = std::min(last[axis] + 1, grid.getCount(axis) - 1);
    }

    const CellBox box{last[0] - first[0] + 1, last[1] - first[1] + 1, last[2] - first[2] + 1};
    // The records' size in bytes must fit an unsigned int. Dividing the limit avoids a product
    // that could itself overflow.
    if (box.size() > UINT_MAX / sizeof(LightingData))
        R_throw<GridbakeException>("Room '%s' has too many cells for a level file.",
                                   room.mesh.getName().GetString());
    std::vector<LightingData> records(box.size(), {.direction = {}});
    std::vector<bool> valid(box.size());
    std::vector<std::pair<std::size_t, LightingData>> beyond; // the doorways
    for (int z = 0; z < box.dz; ++z)
        for (int y = 0; y < box.dy; ++y)
            for (int x = 0; x < box.dx; ++x) {
                const int at[] = {first[0] + x, first[1] + y, first[2] + z};
                const VoxelGrid::Cell* const cell = grid.find(at[0], at[1], at[2]);
                if (!cell) continue;
                const std::size_t index = box.indexOf(x, y, z);
                // Another room's cell counts only if it is near and this room opens into it there;
                // otherwise light would come through walls.
                if (cell->room != &room) {
                    const M_Vector3 position = grid.gridPosition(at[0], at[1], at[2]);
                    if (room.distance(position) >= 2 * size ||
                        !room.opensInto(*cell->room, position, grid.getSpacing()))
                        continue;
                    // Such light is put aside and not marked valid, or fillEmptyCells would spread
                    // it along the walls. A room without cells has no other light and takes it as
                    // its own.
                    if (!room.voxels.empty()) {
                        beyond.emplace_back(index, cell->light);
                        continue;
                    }
                }
                records[index] = cell->light;
                valid[index] = true;
            }
    // Without a single lit cell there is nothing to spread, and no grid is added.
    if (std::find(valid.begin(), valid.end(), true) == valid.end()) return;
    // The next room's light goes on beyond a doorway, for what stands in it. Beside it there is a wall.
    fillEmptyCells(records, valid, box);
    for (const auto& [index, light] : beyond) records[index] = light;
    // The corners are the positions of the first and last cell, so the counts include both ends.
    lighting.addGrid(grid.gridPosition(first[0], first[1], first[2]),
                     grid.gridPosition(last[0], last[1], last[2]), box.dx, box.dy, box.dz,
                     std::move(records));
}

} // namespace

// The mesh's former lighting is replaced even if no grid came about, so no old light stays behind.
void storeVolumeLighting(Room& room, VoxelGrid& grid, float size) {
    auto lighting = std::make_unique<KV_VolumeLighting>();
    if (room.boxes.empty()) addGrid(*lighting, room, findCells(room, nullptr, grid), grid, size);
    for (const KV_LevelEntityVolLightingBox* const box : room.boxes)
        addGrid(*lighting, room, findCells(room, box, grid), grid, size);
    // Without voxels findCells returned empty ranges, so nothing has been added above and this
    // becomes the only grid.
    if (room.voxels.empty()) {
        // A passage may lie between the cells. It gets the light of the rooms that it leads to.
        Range around;
        for (const M_Vector3d& corner : {room.mesh.getBBoxMin(), room.mesh.getBBoxMax()})
            around.include(grid.nearest(M_Vector3(corner)));
        addGrid(*lighting, room, around, grid, size);
    }
    room.mesh.replaceVolumeLighting(std::move(lighting));
}

} // namespace gridbake
