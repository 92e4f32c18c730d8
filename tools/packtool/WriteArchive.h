#pragma once

#include <string>

struct PackingOptions {
    bool excludeSourcePath = false, compress = false;
    // Deletes what was packed, once the archive is complete. One that it replaces is kept beside it.
    bool move = false;
};

// Packs a source directory. Whatever fails leaves an archive of that name as it was.
void writeArchive(const std::string& source, const std::string& archive, const PackingOptions& options);
