#pragma once

namespace zoneforge {

struct LevelExport;

// What moves, with its animations. Equal parts of equal prefabs share their geometry.
void writeDynamicMeshes(LevelExport& level);
void testDynamicMeshes(LevelExport& level); // finds what is wrong with their shapes, and writes nothing

} // namespace zoneforge
