#pragma once

#include "platform/services/Time.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// The directories and files below a source directory, sorted by their paths whatever their letter case.
struct SourceTree {
    struct Directory {
        std::string path; // ends with a backslash
        platform::FileTime written = 0;
        bool link = false, behindLink = false; // what lies there belongs to another place
    };
    struct File {
        std::string path;
        std::uint32_t size = 0;
        platform::FileTime written = 0;
        std::uint32_t directory = 0;
    };

    std::vector<Directory> directories;
    std::vector<File> files;
};

// Follows the name of an archive that was replaced and kept; from the second one on a number stands behind
// it.
inline constexpr std::string_view FormerEnding = ".old";

// Leaves out the archive that is about to be written and its former ones, should they lie there, and, with a
// warning, what cannot be read or stored.
SourceTree gatherSources(const std::string& source, const std::string& archive);
