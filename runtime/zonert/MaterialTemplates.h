#pragma once

#include "outside/enginecore/materials/Material.h"
#include "runtime/zonert/LevelMaterialInfo.h"

#include <array>

// The materials of which a level's own are copies, by their numbers.
using X_MaterialTemplates = std::array<P_Material, X_LevelMaterialInfo::MT_COUNT>;

// What the device cannot draw becomes simpler: reflections and details go. Throws when it cannot draw the
// simple ones. Switches the detail textures off if they are what it cannot draw.
X_MaterialTemplates buildMaterialTemplates(P_Material::FILTER_MODE filter, bool& detailTextures,
                                           bool cubeMaps);
