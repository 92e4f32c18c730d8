/*
 * Keeps grids of light cells in world space and blends the cells around a point into ambient
 * light, directional light and a direction. sample picks the nearest grid, turns the point into
 * cell coordinates and weights eight corners. The index arithmetic relies on x running fastest,
 * and mirror reorders the cells in place to keep that.
 */
#include "scenedoc/entities/VolumeLighting.h"

#include "bedrock/MemoryFile.h"
#include "outside/mathgfx/Color.h"
#include "scenedoc/document/RecordVersion.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <utility>

using Vector = M_Vector3Template<float>;

bool KV_VolumeLighting::Grid::toCell(const Vector& point, Vector& cell) const {
    bool inside = true;
    for (int axis = 0; axis < 3; ++axis) {
        // The small margin keeps the cell below the last one, so that its upper neighbour exists;
        // with a single cell it is 0. With 5 cells from 0 to 8, point 3 gives 1.5, while point 9
        // gives 4.5, is held at 3.9999 and counts as outside.
        const float last = std::max(static_cast<float>(count[axis] - 1) - 0.0001f, 0.0f);
        const float size = max[axis] - min[axis];
        const float at =
            size > 0 ? (point[axis] - min[axis]) * static_cast<float>(count[axis] - 1) / size : 0;
        cell[axis] = at > 0 ? std::min(at, last) : 0;
        inside = inside && at == cell[axis];
    }
    return inside;
}

void KV_VolumeLighting::addGrid(const Vector& min, const Vector& max, int x, int y, int z,
                                std::vector<LightingData> cells) {
    m_grids.push_back({min, max, {x, y, z}, std::move(cells)});
}

int KV_VolumeLighting::selectGrid(const Vector& point) const {
    int nearest = m_grids.empty() ? -1 : 0;
    float best = FLT_MAX;
    for (int i = 0; i < static_cast<int>(m_grids.size()) && best >= 0.001f; ++i) {
        Vector away;
        for (int axis = 0; axis < 3; ++axis)
            away[axis] =
                point[axis] - std::max(m_grids[i].min[axis], std::min(point[axis], m_grids[i].max[axis]));
        if (away.lengthSquared() >= best) continue;
        best = away.lengthSquared();
        nearest = i;
    }
    return nearest;
}

void KV_VolumeLighting::sample(const Vector& point, Vector& ambient, Vector& directional,
                               Vector& direction) const {
    ambient = directional = direction = {};
    if (m_grids.empty()) return;
    const Grid& grid = m_grids[m_grids.size() > 1 ? selectGrid(point) : 0];
    if (grid.cells.empty()) return;

    Vector at;
    grid.toCell(point, at);
    const Vector first(std::floor(at.x), std::floor(at.y), std::floor(at.z)), share = at - first;
    for (int corner = 0; corner < 8; ++corner) {
        float weight = 1;
        std::size_t index = 0;
        // Going from z down to x builds the index with x fastest: in a grid of 4 by 3 by 2, cell
        // (1, 2, 1) is (1 * 3 + 2) * 4 + 1 = 21.
        for (int axis = 2; axis >= 0; --axis) {
            const int further = corner >> axis & 1;
            weight *= further ? share[axis] : 1 - share[axis];
            index = index * grid.count[axis] + static_cast<int>(first[axis]) + further;
        }
        if (weight == 0) continue; // there may be no such cell

        const LightingData& cell = grid.cells[index];
        G_FColor color(static_cast<float>(cell.hue) * (360.0f / 255),
                       static_cast<float>(cell.saturation) / 255, 1);
        color.HSVtoRGB();
        ambient += Vector(cell.ambient[0], cell.ambient[1], cell.ambient[2]) * (weight / 255);
        directional += Vector(color.r, color.g, color.b) * (weight * cell.intensity / 255);
        for (int axis = 0; axis < 3; ++axis)
            direction[axis] += weight * static_cast<float>(cell.direction[axis] - 128) / 128;
    }
}

std::vector<KV_VolumeLighting::Box> KV_VolumeLighting::getBoxes() const {
    std::vector<Box> boxes;
    for (const Grid& grid : m_grids) boxes.push_back({grid.min, grid.max});
    return boxes;
}

void KV_VolumeLighting::moveBoxes(const std::vector<Box>& from, const Vector& way) {
    // Starts from the given boxes and not from the present ones, so repeated calls with a growing
    // way do not add up.
    for (std::size_t i = 0; i < std::min(from.size(), m_grids.size()); ++i) {
        m_grids[i].min = from[i].min + way;
        m_grids[i].max = from[i].max + way;
    }
}

void KV_VolumeLighting::mirror(int axis, float at) {
    for (Grid& grid : m_grids) {
        // exchange hands over the old max while storing the new one: with the plane at 5, the span
        // 1 to 3 becomes 7 to 9.
        grid.min[axis] = 2 * at - std::exchange(grid.max[axis], 2 * at - grid.min[axis]);
        // Along the axis, equal steps lead from one cell to the next.
        std::size_t step = 1;
        for (int i = 0; i < axis; ++i) step *= grid.count[i];
        const std::size_t row = step * grid.count[axis];
        // image has the mirrored coordinate on this axis; in a row of 4 along x, i = 3 gives 0.
        // Swapping only when image is smaller treats each pair once, as a second swap would undo
        // the first.
        for (std::size_t i = 0; i < grid.cells.size(); ++i)
            if (const std::size_t image = i + row - step - 2 * (i % row - i % step); i < image)
                std::swap(grid.cells[i], grid.cells[image]);
        // 128 stands for zero, so 192 becomes 64; a 0 would give 256 and is held at 255.
        for (LightingData& cell : grid.cells)
            cell.direction[axis] = static_cast<std::uint8_t>(std::min(256 - cell.direction[axis], 255));
    }
}

void KV_VolumeLighting::load(R_MemoryFile& file) {
    R_MemoryFile::Chunk data = KV_takeRecord(file, KAVRO_VOLUME_LIGHTING_VERSION);
    unsigned gridCount = 1;
    if (data.getVersion() >= 1) data >> gridCount;
    std::vector<Grid> grids;
    while (gridCount-- > 0) {
        Grid grid;
        std::size_t cellCount = 1;
        for (int& count : grid.count) {
            data >> count;
            // Checked before multiplying, so that the product stays within the remaining bytes and
            // cannot overflow; a zero count gives a grid without cells.
            if (count < 0 || (count > 0 && cellCount > data.getRemaining() / count)) data.throwDataError();
            cellCount *= count;
        }
        data >> grid.min >> grid.max;
        if (cellCount > data.getRemaining() / sizeof(LightingData)) data.throwDataError();
        grid.cells.resize(cellCount);
        data.read(grid.cells.data(), static_cast<unsigned>(cellCount * sizeof(LightingData)));
        grids.push_back(std::move(grid));
    }
    // Replaced only at the end, so a data error that throws leaves the old grids in place.
    m_grids = std::move(grids);
}

void KV_VolumeLighting::save(R_MemoryFile& file) const {
    file.createChunk(0, KAVRO_VOLUME_LIGHTING_VERSION);
    file << static_cast<unsigned>(m_grids.size());
    for (const Grid& grid : m_grids) {
        file << grid.count[0] << grid.count[1] << grid.count[2] << grid.min << grid.max;
        file.write(grid.cells.data(), static_cast<unsigned>(grid.cells.size() * sizeof(LightingData)));
    }
    file.closeChunk();
}
