#pragma once

#include "kavro/edits/MaterialController.h"

#include <set>
#include <vector>

// What the designer has chosen in the material pane. Null without a document.
KV_MaterialController* KV_openMaterials();

// Is something chosen, in a category that is not empty?
bool KV_hasChosenMaterials();
std::vector<KV_Material*> KV_chosenMaterials(); // in the order in which they were chosen
