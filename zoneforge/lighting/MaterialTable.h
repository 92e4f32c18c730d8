#pragma once

#include "runtime/zonert/LevelMaterialInfo.h"

#include <map>
#include <vector>

class KV_LevelEntity;
class KV_LevelEntityMesh;
class KV_LevelEntityTriMesh;
class KV_Material;
class KV_Polygon;
class KV_TMTriangle;
class KV_Texture;

namespace zoneforge {

struct LevelExport;

// A material of the file: one of the level with one lightmap. Moving objects with animated textures have
// their own, so that each shows its own frame.
struct MaterialKey {
    const KV_Material* material = nullptr;
    int lightmap = 0xffff;
    const KV_LevelEntity* animationOwner = nullptr;

    auto operator<=>(const MaterialKey&) const = default;
};

// The key of something that is drawn; without a material when it is not.
MaterialKey materialKeyOf(const LevelExport& level, const KV_Polygon& polygon);
MaterialKey materialKeyOf(const LevelExport& level, const KV_LevelEntityTriMesh& mesh,
                          const KV_TMTriangle& triangle);
MaterialKey mirrorKeyOf(const KV_Material& material);

// The materials of the file and their textures.
class MaterialTable {
public:
    void collect(LevelExport& level); // what the exported meshes use
    void write(LevelExport& level);   // textures, lightmaps and materials, the first section

    std::size_t getCount() const { return m_infos.size(); }
    int indexOf(const MaterialKey& key) const { return m_indices.at(key); }
    const X_LevelMaterialInfo& getInfo(int index) const { return m_infos[std::size_t(index)]; }

private:
    using Textures = std::vector<const KV_Texture*>; // null for the placeholder

    void add(LevelExport& level, const MaterialKey& key);
    static unsigned short indexOf(Textures& list, const Textures& wanted);

    std::map<MaterialKey, int> m_indices; // only looked up: its order is that of addresses
    std::vector<X_LevelMaterialInfo> m_infos;
    Textures m_textures, m_detailTextures, m_reflectionTextures, m_glossTextures;
};

} // namespace zoneforge
