#pragma once

#include "tools/modelhost/GltfFile.h"

#include <set>

// What these meshes of the scene have and models cannot carry, a few words for each kind.
std::vector<std::string> listLeftOut(const GltfFile& file, const std::set<int>& meshes);
