/*
 * Turns the program's arguments into a CommandLine, or into nothing when there is no job to run.
 * Options come first, and the first argument that is not one ends them; then follow the source and
 * the destination. Missing names and modes lead to the usage text, and a source that would give
 * names leading out of the archive leads to an error. What is superfluous is only remarked upon.
 */
#include "tools/packtool/CommandLine.h"

#include "platform/services/DiskPath.h"
#include "platform/services/Text.h"
#include "tools/packtool/ArchiveDirectory.h"
#include "tools/packtool/Report.h"

#include <algorithm>
#include <cstdio>
#include <string_view>

namespace {

constexpr double Version = 1.2;

void printUsage(const char* program) {
    std::printf("Usage: %s [options] [source] [destination]\n"
                "\n"
                "Options:\n"
                "  -a\tadd files\n"
                "  -m\tmove files (deletes from source)\n"
                "  -p\texclude source path (also requires -a or -m)\n"
                "  -c\tcompress all files (also requires -a or -m)\n"
                "  -v\tview archive contents\n"
                "  -x\textract files\n"
                "\n"
                "Examples:\n"
                "\n"
                "# Extract files from data.zas to current directory\n"
                "  %s -x data.zas\n"
                "# Add all files from data\\ to archive, keeping the data\\ in names\n"
                "  %s -a data data.zas\n"
                "# Add all files under e:\\temp to archive, excluding the e:\\temp from names\n"
                "  %s -a -p e:\\temp data.zas\n"
                "\n"
                "An archive that is replaced stays beside the new one if it holds other files.\n"
                "The exit status is 1 when all went well, and 0 after a warning or an error.\n",
                program, program, program, program);
}

// A slash also begins absolute paths: it marks an option only before a single letter.
bool isOption(std::string_view argument) {
    // So "/a" is an option and "/tmp" a path, while a directory such as "/d" has to be written in
    // another way, for instance "/d/".
    return argument.starts_with('-') || (argument.starts_with('/') && argument.size() == 2);
}

std::string directoryName(std::string_view argument) {
    std::string name = platform::storedName(argument);
    // Runs of backslashes shrink to one, so that a path typed with doubled separators gives the
    // same names in the archive. Other repeated characters stay.
    name.erase(std::unique(name.begin(), name.end(), [](char a, char b) { return a == '\\' && b == '\\'; }),
               name.end());
    return name;
}

} // namespace

std::optional<CommandLine> parseCommandLine(int argc, const char* const* argv) {
    const std::string name = platform::fileNameOf(argc > 0 ? argv[0] : "packtool");
    const char* const program = name.c_str();
    std::printf("Utility for archiving Vantor 2 files [%.2f/%s]\n"
                "Part of the Zorvel tools\n"
                "\n",
                Version, __DATE__);

    CommandLine run;
    bool help = false;
    int next = 1;
    // Each mode replaces the one before: "-a -x" extracts. The options for the path and for
    // compression add to any mode.
    for (; next < argc && isOption(argv[next]); ++next) {
        switch (platform::foldCase(argv[next][1])) {
        case 'a':
            run.mode = CommandLine::Add;
            break;
        case 'm':
            run.mode = CommandLine::Move;
            break;
        case 'v':
            run.mode = CommandLine::View;
            break;
        case 'x':
            run.mode = CommandLine::Extract;
            break;
        case 'p':
            run.excludeSourcePath = true;
            break;
        case 'c':
            run.compress = true;
            break;
        case '?':
            help = true;
            break;
        default:
            // Goes on with the next argument, so that unknown options are passed over in silence.
            // It also keeps a lone "-" from the check below, which would read beyond the end of
            // that string.
            continue;
        }
        if (argv[next][2])
            std::printf("Only the first letter of an option counts: the rest of \"%s\" is not read.\n",
                        platform::readable(argv[next]).c_str());
    }
    const std::string_view source = next < argc ? argv[next] : "",
                           destination = next + 1 < argc ? argv[next + 1] : "";
    const bool packs = run.mode == CommandLine::Add || run.mode == CommandLine::Move;
    // Viewing and extracting can do without a destination, but packing cannot. Options such as
    // "-c" alone choose no mode and end here too.
    if (help || run.mode == CommandLine::None || source.empty() || (packs && destination.empty())) {
        printUsage(program);
        return std::nullopt;
    }
    if (next + 2 < argc)
        std::printf("Only two names count: \"%s\" and what follows is not read.\n",
                    platform::readable(argv[next + 2]).c_str());
    run.source = directoryName(source);
    run.destination = directoryName(destination);

    // The source becomes part of the names in the archive, which must not lead out of it.
    if (packs && !run.excludeSourcePath &&
        (run.source.starts_with('.') || run.source.substr(1, 1) == ":" ||
         !platform::staysBelow(run.source))) {
        // Refuses "..\data" and "e:\temp", but also any name that merely begins with a dot. With
        // "-p" the source does not get into the names, and all of these are allowed.
        reportError("\nError: Source path must be relative when \"-p\" option is not used.\n");
        return std::nullopt;
    }
    return run;
}
