#pragma once

#include "scenedoc/materials/MaterialsCategory.h"

#include <cstdint>
#include <map>
#include <set>

class KV_Document;
class KV_LevelEntity;
class KV_Selection;
class KV_Texture;
class R_MemoryFile;

// Writes entities with all that they need of their document: version, textures, materials, lightmaps, then
// the entities. EntityTransfer.h reads it, in another document as well.

struct KV_CopySets {
    std::set<const KV_Texture*> textures;
    std::map<const KV_MaterialsCategory*, KV_MaterialList> materials; // each once, as they were met
    std::set<std::uint32_t> lightmaps;
};
void addMaterialToCopySets(KV_Material* material, KV_CopySets& sets); // with its textures
void collectEntityMaterials(const KV_LevelEntity* entity, KV_CopySets& sets);
void collectEntityLightmapIDs(const KV_LevelEntity* entity, KV_CopySets& sets);

void saveTexturesToMemoryFile(R_MemoryFile& file, const KV_Document& document, const KV_CopySets& sets);
void saveMaterialsToMemoryFile(R_MemoryFile& file, const KV_Document& document, const KV_CopySets& sets);
void saveLightmapsToMemoryFile(R_MemoryFile& file, const KV_Document& document, const KV_CopySets& sets);

// All of it, with what is selected; nothing else below a selected entity goes along but what stands for its
// polygons. The entities lie about the middle of them all. False when there is nothing to write.
bool copyEntitiesToMemoryFile(R_MemoryFile& file, KV_Document& document, const KV_Selection& selection);
