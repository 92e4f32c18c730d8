#pragma once

#include <string>

// Unpacks an archive below a directory, and never outside of it.
void extractArchive(const std::string& archive, std::string target);
