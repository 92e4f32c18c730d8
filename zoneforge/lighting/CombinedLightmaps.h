#pragma once

#include "outside/mathgfx/Image.h"
#include "outside/maths/Vector2.h"
#include "zoneforge/export/Options.h"

#include <cstdint>
#include <unordered_map>
#include <vector>

class KV_LevelEntityMesh;
class KV_LevelEntityTriMesh;
class KV_Polygon;

namespace zoneforge {

struct LevelExport;

// The lightmaps of polygons, packed room by room into few maps of one size, as the game wants them. Those of
// triangle meshes stay whole.
class CombinedLightmaps {
public:
    static constexpr int MapSize = 256;
    static constexpr int None = 0xffff;
    // For each corner of each piece of a polygon, in the order of KV_Polygon::m_triangles.
    using Coordinates = std::vector<std::vector<M_Vector2>>;

    bool combine(LevelExport& level); // false when the export cannot go on; the reason has been printed

    int indexOf(const KV_Polygon& polygon) const;                      // None when it has no lightmap
    const Coordinates* coordinatesOf(const KV_Polygon& polygon) const; // or null
    int indexOf(const KV_LevelEntityTriMesh& mesh) const { return m_triMeshes.at(&mesh); }

    // As the level holds them, encoded as the options ask.
    const std::vector<std::vector<std::uint8_t>>& getFiles() const { return m_files; }
    void saveFiles(const ExportOptions& options) const; // "lm0000.TGA" and so on, in the current folder

private:
    struct Placed {
        int map = None;
        Coordinates coordinates;
    };
    void addTriMesh(const LevelExport& level, const KV_LevelEntityTriMesh& mesh);

    std::unordered_map<const KV_Polygon*, Placed> m_polygons;
    std::unordered_map<const KV_LevelEntityTriMesh*, int> m_triMeshes;
    std::unordered_map<std::uint32_t, int> m_triMeshLightmaps; // by id
    std::vector<std::vector<std::uint8_t>> m_files;
};

} // namespace zoneforge
