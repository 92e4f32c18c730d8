#include "bedrock/File.h"
#include "bedrock/System.h"
#include "platform/services/Files.h"
#include "tools/packtool/ArchiveDirectory.h"
#include "tools/packtool/CommandLine.h"
#include "tools/packtool/ExtractArchive.h"
#include "tools/packtool/Report.h"
#include "tools/packtool/WriteArchive.h"

#include <cstdio>
#include <new>

// The exit status is 1 after a run without warnings or errors and 0 otherwise: scripts rely on it.
int main(int argc, char** argv) {
    // The library has entered the program's folder and looked into the archives there; names given here are
    // plain files, seen from where the user stands.
    R_File::setArchiveHandling(0);
    platform::changeFolder(R_File::getStartupDirectory());
    Sys->ceaseVerbose(1);
    const std::optional<CommandLine> run = parseCommandLine(argc, argv);
    if (!run) return 1;
    try {
        switch (run->mode) {
        case CommandLine::Add:
        case CommandLine::Move:
            writeArchive(run->source, run->destination,
                         {run->excludeSourcePath, run->compress, run->mode == CommandLine::Move});
            break;
        case CommandLine::View:
            viewArchive(run->source);
            break;
        case CommandLine::Extract:
            extractArchive(run->source, run->destination);
            break;
        case CommandLine::None:
            break;
        }
    } catch (const std::bad_alloc&) {
        reportError("Error: Out of system memory resources\n");
    }
    const bool told = std::fflush(stdout) == 0 && !std::ferror(stdout);
    return told && !hadWarnings() && !hadErrors();
}
