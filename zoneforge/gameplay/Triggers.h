#pragma once

namespace zoneforge {

struct LevelExport;

// Spheres first, then meshes.
void writeTriggers(LevelExport& level);
void testTriggers(LevelExport& level); // finds what is wrong with their shapes, and writes nothing

} // namespace zoneforge
