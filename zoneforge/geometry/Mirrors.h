#pragma once

namespace zoneforge {

struct LevelExport;

// The mirroring polygons of each mesh that has some.
void writeMirrors(LevelExport& level);

} // namespace zoneforge
