#pragma once

#include "outside/maths/Vector3.h"

#include <cstdint>
#include <vector>

class R_MemoryFile;

// Light sampled in space: grids of cells, attached to a mesh.
class KV_VolumeLighting {
public:
    static constexpr int KAVRO_VOLUME_LIGHTING_VERSION = 1;

#pragma pack(push, 1)
    struct LightingData {
        float ambient[3] = {}; // red, green, blue
        float measured = 0;    // 255, or 0 where the light was taken from neighbours
        std::uint8_t hue = 0;  // 255 is the full circle
        std::uint8_t saturation = 0;
        std::uint8_t direction[3] = {128, 128, 128}; // (b - 128) / 128
        float intensity = 0;
    };
#pragma pack(pop)
    static_assert(sizeof(LightingData) == 25);

    struct Grid {
        M_Vector3Template<float> min, max;
        int count[3] = {};
        std::vector<LightingData> cells; // x runs fastest

        // Continuous cell coordinates; false when the point lies outside.
        bool toCell(const M_Vector3Template<float>& point, M_Vector3Template<float>& cell) const;
    };

    // Where a grid lies in the world. It goes along when its room is moved.
    struct Box {
        M_Vector3Template<float> min, max;
    };
    std::vector<Box> getBoxes() const;
    void moveBoxes(const std::vector<Box>& from, const M_Vector3Template<float>& way);
    void mirror(int axis, float at); // with its room, at a plane across this axis

    void addGrid(const M_Vector3Template<float>& min, const M_Vector3Template<float>& max, int x, int y,
                 int z, std::vector<LightingData> cells);
    const std::vector<Grid>& getGrids() const { return m_grids; }
    bool isConstructed() const { return !m_grids.empty(); }
    int selectGrid(const M_Vector3Template<float>& point) const; // the nearest; -1 without grids
    void sample(const M_Vector3Template<float>& point, M_Vector3Template<float>& ambient,
                M_Vector3Template<float>& directional, M_Vector3Template<float>& direction) const;

    void load(R_MemoryFile& file);
    void save(R_MemoryFile& file) const;

private:
    std::vector<Grid> m_grids;
};
