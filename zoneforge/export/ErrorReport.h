#pragma once

#include <string>
#include <vector>

namespace zoneforge {

struct ExportOptions;
struct LevelExport;

// What is wrong with a level, gathered while it is exported. A fatal error ends the export at the end of its
// section.
struct ErrorLists {
    std::vector<std::string> fatal, miscellaneous;
    std::vector<std::string> brokenGeometry; // what did not fit into the numbers of the file
    std::vector<std::string> warnings;       // which keep no level from being written
};

bool hasErrors(const LevelExport& level);
// Shows the errors, or appends them to the log "LDBErrors.txt", together with the warnings.
void reportErrors(const LevelExport& level, bool isWritten);
// Of a level that came to no export, or only to the beginning of one: an entry in the log where one is
// wanted.
void reportFailure(const ExportOptions& options, const std::string& levelPath, const std::string& reason);

std::string describeException(); // the one that is being handled

} // namespace zoneforge
