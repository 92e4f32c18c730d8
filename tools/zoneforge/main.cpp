#include "bedrock/File.h"
#include "bedrock/System.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "platform/services/Text.h"
#include "zoneforge/export/ErrorReport.h"
#include "zoneforge/export/LevelFile.h"
#include "zoneforge/export/Zoneforge.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <exception>

// Also what fails in another thread ends with its reason, and with the status of a failure.
[[noreturn]] static void endWithReason() {
    std::fprintf(stderr, "%s\n", zoneforge::describeException().c_str());
    std::_Exit(1);
}

// Exports a level without the editor. The exit status is 0 only when the file was written and nothing is
// wrong with the level.
int main(int argc, char** argv) {
    std::set_terminate(endWithReason);
    // The library has entered the program's folder; names count from where the user stands.
    R_File::setArchiveHandling(0);
    platform::changeFolder(R_File::getStartupDirectory());
    R_File::changeDirectory(R_File::getStartupDirectory());
    Sys->ceaseVerbose(1);
    zoneforge::setVerboseCallback([](const char* text) {
        std::puts(platform::readable(text).c_str());
        std::fflush(stdout);
    });
    // Options stand behind the three names.
    if (argc < 4 || std::any_of(argv + 1, argv + 4, [](const char* name) { return *name == '-'; })) {
        zoneforge::exportLevel(nullptr, 0, nullptr, nullptr); // prints the usage
        return 1;
    }
    try {
        return zoneforge::exportLevelFile(argv[1], argv[2], argc - 3, argv + 3) ? 0 : 1;
    } catch (...) {
        const std::string text = platform::shownName(argv[2]) + ": " + zoneforge::describeException();
        std::fprintf(stderr, "%s\n", platform::readable(text).c_str());
    }
    return 1;
}
