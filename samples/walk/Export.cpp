/*
 * Runs the level exporter into a temporary folder and hands back the result as a memory file. The
 * exporter reports through callbacks, which leave their text in one variable, and a failure throws
 * whatever stands there last.
 */
#include "Export.h"

#include "outside/enginecore/driver/DriverException.h"
#include "platform/services/Files.h"
#include "zoneforge/export/LevelFile.h"
#include "zoneforge/export/Zoneforge.h"

#include <filesystem>
#include <string_view>

// The callbacks capture nothing, so they need a variable outside the function; two exports at a
// time would mix their messages.
static std::string lastExportError;

R_MemoryFile exportLevel(const std::string& level, const std::string& database) {
    const std::string folder = platform::privateTemporaryFolder("walk");
    if (folder.empty()) R_throw<P_DriverException_Failed>("There is no place for the exported level.");
    // Removes the folder on return and on a throw alike. The error code keeps remove_all from
    // throwing out of the destructor.
    const struct Cleaning {
        const std::string& folder;
        ~Cleaning() {
            std::error_code ignored;
            std::filesystem::remove_all(folder, ignored);
        }
    } cleaning{folder};
    lastExportError = "The level could not be exported.";
    zoneforge::setVerboseCallback([](const char* line) {
        if (std::string_view(line).starts_with("Error: ")) lastExportError = line;
    });
    zoneforge::setErrorDialogCallback([](const std::string& text) {
        lastExportError = text;
        return true;
    });
    // No enemy goes anywhere here, and in large levels their ways take minutes.
    zoneforge::setAINetAbortCallback([] { return true; });
    const std::string exported = folder + "/level.ldb";
    const char* const arguments[] = {exported.c_str()};
    if (!zoneforge::exportLevelFile(database, level, 1, arguments))
        R_throw<P_DriverException_Failed>(lastExportError.c_str());
    // The result is constructed before the destructor of cleaning runs, so the file is still there
    // to be read.
    return R_MemoryFile(exported.c_str(), R_MemoryFile::MemoryMethod);
}
