#pragma once

#include "outside/enginecore/materials/Map.h"
#include "outside/enginecore/materials/Material.h"
#include "runtime/zonert/LevelMaterialInfo.h"
#include "runtime/zonert/LevelReading.h"

#include <deque>

// The textures, lightmaps and materials of a level.
class X_LevelMaterials : public X_LevelRecord<X_LevelMaterials> {
public:
    // For all levels; the game sets them before it loads one.
    static void setMaterialFilterMode(P_Material::FILTER_MODE mode) { sm_eMaterialFilterMode = mode; }
    static void setTextureBitsPerTexel(P_Map::BitsPerTexel bits) { sm_eTextureBitsPerTexel = bits; }
    static void setLightmapBitsPerTexel(P_Map::BitsPerTexel bits) { sm_eLightmapBitsPerTexel = bits; }
    static void setTextureMipmaps(int levels) { sm_iTextureMipmaps = levels; }
    static void setDetailTextures(bool use) { sm_bDetailTextures = use; }
    static bool useDetailTextures() { return sm_bDetailTextures; }
    static void setCubeMaps(bool use) { sm_bUseCubeMaps = use; }
    static bool useCubeMaps() { return sm_bUseCubeMaps; }
    // Shows each material in a flat colour of its own.
    static void setPrimitiveVisualization(bool show) { sm_bPrimitiveVisualization = show; }

    int getMaterialCount() const { return int(m_infos.size()); }
    P_Material* getMaterial(int index) { return &m_materials[index]; }

    int getTextureAnimationFrameCount(int material) const {
        return m_infos[material].lastTexture - m_infos[material].firstTexture + 1;
    }
    int getTextureAnimationFPS(int material) const { return m_infos[material].animationFPS; }
    int getTextureAnimationDefaultFrame(int material) const {
        return m_infos[material].animationDefaultFrame;
    }
    void setTextureAnimationFrame(int material, unsigned char frame); // one that it lacks changes nothing

private:
    friend X_LevelRecord;
    // Grown one by one: a damaged count must not take gigabytes.
    using Maps = std::deque<P_Map>;

    void read(X_LevelReading& reading);
    void readInfos(X_LevelReading& reading, int detailTextures);
    void makeVisualizationMaps();
    P_Material makeMaterial(const X_LevelMaterialInfo& info, const P_Material& materialTemplate);

    static P_Material::FILTER_MODE sm_eMaterialFilterMode;
    static P_Map::BitsPerTexel sm_eTextureBitsPerTexel, sm_eLightmapBitsPerTexel;
    static int sm_iTextureMipmaps;
    static bool sm_bDetailTextures, sm_bUseCubeMaps, sm_bPrimitiveVisualization;

    Maps m_textures, m_lightmaps, m_detailTextures, m_reflectionTextures, m_glossTextures;
    Maps m_visualizationMaps; // the lightmap first; they take the place of textures and lightmaps
    std::vector<X_LevelMaterialInfo> m_infos;
    std::deque<P_Material> m_materials;
};
