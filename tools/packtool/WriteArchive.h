#pragma once

#include <string>

struct PackingOptions {
    bool excludeSourcePath = false, compress = false;
    bool move = false; // deletes what was packed, once the archive is complete
};

// Packs a source directory. Whatever fails leaves an archive of that name as it was.
void writeArchive(const std::string& source, const std::string& archive, const PackingOptions& options);
