#pragma once

#include <optional>
#include <string>
#include <vector>

struct CommandLine {
    std::string scene, model;
    std::string animation;         // none: the bind pose
    std::vector<std::string> only; // none: everything
    std::string settings;          // the folder of the plug-ins' settings
    bool isQuiet = false, showsMaterials = false;
};

// Nothing, and a line on the error output, when the arguments make no sense.
std::optional<CommandLine> parseCommandLine(int count, const char* const* arguments);
