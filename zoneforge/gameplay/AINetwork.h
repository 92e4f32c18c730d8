#pragma once

#include <string>
#include <vector>

namespace zoneforge {

struct LevelExport;

// Links the nodes and waypoints between which an enemy can walk, and writes them. Stopped by the user, they
// are written without links.
void writeAINetwork(LevelExport& level);
void listAINodePlacementErrors(const LevelExport& level, std::vector<std::string>& lines);

} // namespace zoneforge
