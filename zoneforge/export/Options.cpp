/*
 * Reads command line arguments into ExportOptions and prints the usage text. Options and the path
 * may come in any order, and unknown letters are passed over silently.
 */
#include "zoneforge/export/Options.h"

#include "platform/services/DiskPath.h"
#include "zoneforge/export/Verbose.h"

#include <cstring>

namespace zoneforge {

static const char* const usage[] = {
    "Usage: zoneforge shareddb_path lv2_file ldb_file [-p] [-l] [-d] [-a] [-v] [-i]",
    "",
    "Options:",
    "    -p    Do partial export from selected objects.",
    "    -c    Export only gameplay-critical objects.",
    "    -l    Save combined lightmaps.",
    "    -d    Store combined lightmaps in DDS format.",
    "    -a    Save basic level geometry in ASC format.",
    "    -v    Verbose mode.",
    "    -i    Don't show error dialog, append all errors to LDBErrors.txt."};

void printUsage() {
    for (const char* line : usage) printVerbose("%s", line);
}

// A slash begins absolute paths too, so it starts an option only when a single letter follows.
static bool isOption(const char* argument) {
    // "/v" is an option, "/home/a.ldb" a path. A minus always starts an option, so a path can't
    // begin with one.
    return argument[0] == '-' || (argument[0] == '/' && std::strlen(argument) == 2);
}

ExportOptions parseArguments(int count, const char* const* arguments) {
    ExportOptions options;
    for (int i = 0; i < count; ++i) {
        if (!isOption(arguments[i])) {
            // The first path wins; later ones are ignored.
            if (options.ldbPath.empty()) options.ldbPath = arguments[i];
            continue;
        }
        // Only the first letter after the sign counts, in either case: "-V" and "-verbose" both
        // mean "-v".
        switch (platform::foldCase(arguments[i][1])) {
        case 'p':
            options.partial = true;
            break;
        case 'c':
            options.gameplayCriticalOnly = true;
            break;
        case 'l':
            options.saveLightmaps = true;
            break;
        case 'd':
            options.ddsLightmaps = true;
            break;
        case 'v':
            options.verbose = true;
            break;
        case 'a':
            options.ascDump = true;
            break;
        case 'i':
            options.appendErrorsToLog = true;
            break;
        case 'x':
            options.saveDespiteErrors = true;
            break;
        }
    }

    // "maps/a.ldb" gives "maps/a.asc". The search is case-sensitive and takes the first match;
    // without one ascPath stays empty.
    if (const std::size_t extension = options.ldbPath.find(".ldb"); extension != std::string::npos) {
        options.ascPath = options.ldbPath;
        options.ascPath.replace(extension, 4, ".asc");
    }
    return options;
}

} // namespace zoneforge
