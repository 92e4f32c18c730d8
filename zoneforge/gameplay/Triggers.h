#pragma once

namespace zoneforge {

struct LevelExport;

// Spheres first, then meshes.
void writeTriggers(LevelExport& level);

} // namespace zoneforge
