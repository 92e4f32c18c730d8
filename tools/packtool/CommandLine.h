#pragma once

#include <optional>
#include <string>

struct CommandLine {
    enum Mode { None, Add, Move, View, Extract };

    Mode mode = None;
    bool excludeSourcePath = false; // archive names start below the source directory
    bool compress = false;
    // As stored names, with backslashes.
    std::string source, destination;
};

// Prints the banner and, unless the arguments make sense, what is wrong with them.
std::optional<CommandLine> parseCommandLine(int argc, const char* const* argv);
