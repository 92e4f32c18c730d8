#pragma once

#include "tools/modelhost/GltfFile.h"

// What the scene has and models cannot carry, a few words for each kind.
std::vector<std::string> listLeftOut(const GltfFile& file);
