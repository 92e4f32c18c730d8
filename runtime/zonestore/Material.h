#pragma once

#include "runtime/zonestore/ArrayContainer.h"
#include "runtime/zonestore/MapCreation.h"

#include <tuple>

class X_LevelDBImage;
class X_LevelDBMaterialCategory;
class X_LevelDBMaterialContainer;
class X_SharedDBSurfaceMaterial;

// The textures of a surface, and the engine's map made from them. Materials with the same two textures share
// one map, whichever level they belong to; it goes with the last of them. Textures are the same when they
// bear one name and show one picture: two levels may each have a "wall".
class X_LevelDBMaterial : public X_LevelDBObjectBase {
public:
    static constexpr unsigned SmallestSize = 8;

    void loadBase(R_MemoryFile& file) override;
    void saveBase(R_MemoryFile& file) const override;

    const R_String& getTextureName() const { return m_textureName; }
    void setTextureName(const R_String& name) { m_textureName = name; }
    const R_String& getAlphaTextureName() const { return m_alphaTextureName; }
    void setAlphaTextureName(const R_String& name) { m_alphaTextureName = name; }
    bool isAlpha() const { return !m_alphaTextureName.empty(); }
    bool doesAlphaTest() const { return m_alphaTest; }
    void setAlphaTest(bool test) { m_alphaTest = test; }
    bool isAdultContent() const { return m_adultContent; }
    void setAdultContent(bool adult) { m_adultContent = adult; }
    P_Map* getMap() const { return m_map.get(); } // null when its picture is missing or unreadable

    X_LevelDBMaterialCategory* getMaterialCategory() const { return m_category; }
    void setMaterialCategory(X_LevelDBMaterialCategory* category) { m_category = category; }
    X_LevelDBMaterialContainer* getMaterialContainer() const { return m_container; }
    void setMaterialContainer(X_LevelDBMaterialContainer* container) { m_container = container; }
    // Null when no shared database tells them.
    const X_SharedDBSurfaceMaterial* getSurfaceMaterialProperties() const;

    // For all maps that are made from then on.
    static P_Map::MapType getBitmapCreationMapType() { return sm_creation.mapType; }
    static void setBitmapCreationMapType(P_Map::MapType type) { sm_creation.mapType = type; }
    static P_Map::BitsPerTexel getBitmapCreationBitsPerTexel() { return sm_creation.bitsPerTexel; }
    static void setBitmapCreationBitsPerTexel(P_Map::BitsPerTexel bits) { sm_creation.bitsPerTexel = bits; }
    static int getBitmapCreationMipmaps() { return sm_creation.mipmaps; }
    static void setBitmapCreationMipmaps(int levels) { sm_creation.mipmaps = levels; }
    static int getBitmapCreationID() { return X_LevelDBMapCreation::ID; }

    // With the settings above, ready to be shown.
    static std::unique_ptr<P_Map> makeMap(const G_Image* image, const G_Image* alpha, const char* name);

private:
    using MapID = std::tuple<R_String, R_String, std::size_t, std::size_t>;
    MapID getMapID(const X_LevelDBImage* image, const X_LevelDBImage* alpha) const;
    void createMap(const X_LevelDBImage* image, const X_LevelDBImage* alpha);

    static X_LevelDBMapCreation sm_creation;

    X_LevelDBMaterialCategory* m_category = nullptr;
    X_LevelDBMaterialContainer* m_container = nullptr;
    R_String m_textureName, m_alphaTextureName;
    bool m_alphaTest = false, m_adultContent = false;
    std::shared_ptr<P_Map> m_map;
};

// The materials of one surface: what it is like stands in the shared database, under the category's name.
class X_LevelDBMaterialCategory
    : public X_LevelDBArrayContainer<X_LevelDBNamedObjectContainer<X_LevelDBMaterial>> {
public:
    static constexpr unsigned SmallestSize = 2;

    ~X_LevelDBMaterialCategory() override { X_LevelDBMaterialCategory::destruct(); }

    X_LevelDBMaterialContainer* getParent() const { return m_parent; }
    void setParent(X_LevelDBMaterialContainer* parent) { m_parent = parent; }
    const X_SharedDBSurfaceMaterial* getSurfaceMaterial() const { return m_surfaceMaterial; }
    void setSurfaceMaterial(const X_SharedDBSurfaceMaterial* material) { m_surfaceMaterial = material; }

protected:
    void adopt(X_LevelDBMaterial& material) override;
    void free(void* block) override;

private:
    X_LevelDBMaterialContainer* m_parent = nullptr;
    const X_SharedDBSurfaceMaterial* m_surfaceMaterial = nullptr;
};
