#pragma once

namespace zoneforge {

struct LevelExport;

// What moves, with its animations. Equal parts of equal prefabs share their geometry.
void writeDynamicMeshes(LevelExport& level);

} // namespace zoneforge
