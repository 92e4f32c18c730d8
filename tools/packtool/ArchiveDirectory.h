#pragma once

#include "bedrock/ArchiveFormat.h"

#include <cstdint>
#include <cstdio>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// What an archive says of its content, and the way to that content.
struct ArchiveDirectory {
    struct Entry {
        std::string name; // begins and ends with a backslash
        platform::SystemTime written;
    };
    struct File {
        std::string name;
        zas::FileRecord record;
        std::uint64_t offset = 0;
    };

    std::shared_ptr<std::FILE> archive;
    std::vector<Entry> directories;
    std::vector<File> files;

    std::string pathOf(const File& file) const;
    std::uint64_t totalSize() const;
    // Nothing when the archive does not hold the file whole. Threads may use it side by side.
    std::optional<std::vector<std::uint8_t>> load(const File& file) const;
};

// Reports what is wrong with the archive. The check sums stay unchecked: a damaged archive gives what it can.
std::optional<ArchiveDirectory> readArchiveDirectory(const std::string& archive);

void viewArchive(const std::string& archive);
