#pragma once

#include <string>

namespace zoneforge {

// Exports a level file with the given database, for programs that have no level open. The options are those
// of exportLevel; the level's own follow them. Throws, an R_Exception* mostly, when the level or the database
// cannot be opened. True when the file was written, without any error listed.
bool exportLevelFile(const std::string& databasePath, const std::string& levelPath, int argumentCount,
                     const char* const* arguments);

} // namespace zoneforge
