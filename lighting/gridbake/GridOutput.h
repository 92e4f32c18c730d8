#pragma once

#include "lighting/gridbake/VoxelGrid.h"
#include "outside/mathgfx/Color.h"

namespace gridbake {

using LightingData = KV_VolumeLighting::LightingData;

// Writes what a cell stores, but for its strength.
void encodeLighting(LightingData& record, const G_FColor& colour, const M_Vector3& direction);

// The part of a grid that goes into a level.
struct CellBox {
    int dx, dy, dz;

    std::size_t size() const { return std::size_t(dx) * std::size_t(dy) * std::size_t(dz); }
    std::size_t indexOf(int x, int y, int z) const {
        return (std::size_t(dy) * std::size_t(z) + std::size_t(y)) * std::size_t(dx) + std::size_t(x);
    }
};

// Cells without light of their own get that of their neighbours, up to eight cells far.
void fillEmptyCells(std::vector<LightingData>& records, std::vector<bool>& valid, const CellBox& box);

// Puts the light of a room's cells into its mesh: a grid for each volume lighting box, or one for the room.
void storeVolumeLighting(Room& room, VoxelGrid& grid, float size);

} // namespace gridbake
