#pragma once

namespace zoneforge {

struct LevelExport;

// Sections of objects that have a place and little else.
void writePointLights(LevelExport& level);
void writeFlares(LevelExport& level);
void writeLevelItems(LevelExport& level);
void writeExits(LevelExport& level);
void writeJumppoints(LevelExport& level);
void writeCharacterGroupsAndEnemies(LevelExport& level);

} // namespace zoneforge
