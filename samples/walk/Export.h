#pragma once

#include "bedrock/MemoryFile.h"

#include <string>

// Makes the file that the game loads from the one that the editor has saved. Throws an R_Exception*.
R_MemoryFile exportLevel(const std::string& level, const std::string& database);
