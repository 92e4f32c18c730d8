#pragma once

namespace zoneforge {

struct LevelExport;

// Spheres first, then meshes.
void writeTriggers(LevelExport& level);
void makeTriggerShapes(LevelExport& level); // before they are written, which finds their faults

} // namespace zoneforge
