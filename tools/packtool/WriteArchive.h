#pragma once

#include <string>

struct PackingOptions {
    bool excludeSourcePath = false, compress = false;
    bool move = false; // deletes what was packed, once the archive is complete
};

// Packs a source directory. Whatever fails leaves an archive of that name as it was. One that is replaced is
// kept beside the new one after a move, or if that lacks some of its files.
void writeArchive(const std::string& source, const std::string& archive, const PackingOptions& options);
