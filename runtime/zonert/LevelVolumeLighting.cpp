#include "runtime/zonert/LevelVolumeLighting.h"

#include "outside/mathgfx/Color.h"

#include <algorithm>
#include <limits>

void X_LevelVolumeLighting::read(X_LevelReading& reading) {
    R_MemoryFile& file = reading.file;
    unsigned count = 1;
    if (reading.version >= 25) file >> count;
    if (count > file.getRemaining() / 32) reading.refuse();
    for (; count > 0; --count) {
        Grid grid;
        for (int& size : grid.size) file >> size;
        file >> grid.min >> grid.max;
        if (*std::min_element(grid.size.begin(), grid.size.end()) <= 0) continue; // no cells follow
        std::uint64_t cells = 1;
        for (const int size : grid.size) {
            cells *= unsigned(size);
            if (cells * sizeof(Cell) > file.getRemaining()) reading.refuse();
        }
        grid.cells.resize(cells);
        file.read(grid.cells.data(), unsigned(cells * sizeof(Cell)));
        m_grids.push_back(std::move(grid));
    }
}

// The nearest one; of several around the point the first.
const X_LevelVolumeLighting::Grid& X_LevelVolumeLighting::selectGrid(const M_Vector3& position) const {
    const Grid* nearest = &m_grids.front();
    float distance = std::numeric_limits<float>::max();
    for (const Grid& grid : m_grids) {
        M_Vector3 offset;
        for (int axis = 0; axis < 3; ++axis)
            offset[axis] =
                position[axis] - std::max(grid.min[axis], std::min(position[axis], grid.max[axis]));
        if (offset.dot(offset) >= distance) continue;
        distance = offset.dot(offset);
        nearest = &grid;
        if (distance < 0.001f) break;
    }
    return *nearest;
}

X_LevelVolumeLighting::Light X_LevelVolumeLighting::sample(const M_Vector3& position) const {
    if (m_grids.empty()) return {{0.5f, 0.5f, 0.5f}, {}, {0, 1, 0}};
    const Grid& grid = m_grids.size() == 1 ? m_grids.front() : selectGrid(position);

    int first[3];
    float part[3]; // of the way to the next sample
    for (int axis = 0; axis < 3; ++axis) {
        const float extent = grid.max[axis] - grid.min[axis];
        const float at = (position[axis] - grid.min[axis]) * float(grid.size[axis] - 1) / extent;
        const float last = float(grid.size[axis]) - 1 - 0.0001f;
        const float held =
            last > 0 && extent > 0 && at > 0 ? std::min(at, last) : 0; // one sample is the same all over
        first[axis] = std::min(int(held), std::max(grid.size[axis] - 2, 0));
        part[axis] = held - float(first[axis]);
    }

    Light light;
    for (int corner = 0; corner < 8; ++corner) {
        float weight = 1;
        std::size_t index = 0;
        for (int axis = 2; axis >= 0; --axis) {
            const int step = corner >> axis & 1;
            weight *= step ? part[axis] : 1 - part[axis];
            index = index * std::size_t(grid.size[axis]) + std::size_t(first[axis] + step);
        }
        if (weight == 0) continue; // may lie behind the last sample
        const Cell& cell = grid.cells[index];
        const auto& [red, green, blue] = cell.ambient;
        light.ambient += M_Vector3(red, green, blue) * (weight / 255);
        G_FColor color(float(cell.hue) * 1.4117647f, float(cell.saturation) / 255, 0.5f);
        color.HSVtoRGB();
        light.directional += M_Vector3(color.r, color.g, color.b) * (weight * cell.intensity / 255);
        const auto& [x, y, z] = cell.direction;
        light.direction += M_Vector3(float(x - 128), float(y - 128), float(z - 128)) * (weight / 128);
    }
    return light;
}

void X_LevelVolumeLighting::sample(const M_Vector3& position, M_Vector3& ambient, M_Vector3& directional,
                                   M_Vector3& direction) const {
    const Light light = sample(position);
    ambient = light.ambient;
    directional = light.directional;
    direction = light.direction;
}

void X_LevelVolumeLighting::sampleFiltered(const M_Vector3& position, float radius, M_Vector3& ambient,
                                           M_Vector3& directional, M_Vector3& direction) const {
    const float half = radius / 2;
    Light sum;
    for (const M_Vector3& offset : {M_Vector3(0, 0, 0), M_Vector3(half, 0, half), M_Vector3(-half, 0, half),
                                    M_Vector3(half, 0, -half), M_Vector3(-half, 0, -half)}) {
        const Light light = sample(position + offset);
        sum.ambient += light.ambient;
        sum.directional += light.directional;
        sum.direction += light.direction;
    }
    ambient = sum.ambient * 0.2f;
    directional = sum.directional * 0.2f;
    direction = sum.direction * 0.2f;
    direction.normalizeSafe();
}
