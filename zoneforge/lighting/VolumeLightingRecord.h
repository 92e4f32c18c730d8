#pragma once

class KV_LevelEntityMesh;

namespace zoneforge {

struct LevelExport;

// The light in a room, for what moves there. At the end of the room's record.
void writeVolumeLighting(LevelExport& level, const KV_LevelEntityMesh& room);

} // namespace zoneforge
