#pragma once

namespace zoneforge {

struct LevelExport;

// Every exported mesh directly below the level's root, with its geometry to see and to collide with, and its
// light. Gives the rooms their indices.
void writeRooms(LevelExport& level);

} // namespace zoneforge
