#pragma once

namespace zoneforge {

struct LevelExport;

// What moves, with its animations. Equal parts of equal prefabs share their geometry.
void writeDynamicMeshes(LevelExport& level);
void makeDynamicShapes(LevelExport& level); // before they are written, which finds their faults

} // namespace zoneforge
