#pragma once

#include <string>
#include <vector>

namespace zoneforge {

struct LevelExport;

// What is wrong with a level, gathered while it is exported. A fatal error ends the export at the end of its
// section.
struct ErrorLists {
    std::vector<std::string> fatal, miscellaneous;
    bool geometryBroken = false; // something did not fit into the numbers of the file
};

bool hasErrors(const LevelExport& level);
// Shows all errors, or appends them to the log "LDBErrors.txt".
void reportErrors(const LevelExport& level, bool isWritten);

} // namespace zoneforge
