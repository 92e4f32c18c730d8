#pragma once

#include "kavro/imports/AsciiScene.h"

class KV_EntityTransfer;

// The document's materials for those of a scene file, in the file's order. What it lacks is added to it.
std::vector<KV_Material*> KV_addSceneMaterials(const KV_AsciiScene& scene, KV_EntityTransfer& transfer);
