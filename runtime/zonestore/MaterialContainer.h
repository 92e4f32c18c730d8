#pragma once

#include "runtime/zonestore/Image.h"
#include "runtime/zonestore/Material.h"

#include <map>
#include <unordered_map>

class X_SharedDBSurfaceMaterial;
template <class Record> class X_SharedDBContainer;
using X_SharedDBSurfaceMaterialContainer = X_SharedDBContainer<X_SharedDBSurfaceMaterial>;

class X_LevelDBTextureImageContainer
    : public X_LevelDBArrayContainer<X_LevelDBNamedObjectContainer<X_LevelDBTextureImage>> {
public:
    void freeSourceData(); // of all images, which stay
};

// The materials of a level, by category, and the pictures that they show. What refers to a material does so
// by its tag, a number that stands for the names of both.
class X_LevelDBMaterialContainer
    : public X_LevelDBArrayContainer<X_LevelDBNamedObjectContainer<X_LevelDBMaterialCategory>>,
      public X_LevelDBLevelPointerImplementation {
public:
    X_LevelDBMaterialContainer(X_LevelDBLevel* level, const X_SharedDBSurfaceMaterialContainer* surfaces);
    ~X_LevelDBMaterialContainer() override { X_LevelDBMaterialContainer::destruct(); }

    using X_LevelDBArrayContainer::construct;
    void construct() override;
    void destruct() override;

    // Null for what is not there.
    X_LevelDBMaterial* findMaterial(const char* category, const char* material);
    X_LevelDBMaterial* findMaterial(int tag);
    void forgetFoundMaterials() { m_foundByTag.clear(); } // when some of them are freed

    const X_LevelDBTextureImageContainer& getTextureImageContainer() const { return *m_textureImages; }
    X_LevelDBTextureImageContainer& getTextureImageContainer() { return *m_textureImages; }
    // Of the shared database, which must know every category then. Null without one.
    const X_SharedDBSurfaceMaterialContainer* getSurfaceMaterialContainer() const { return m_surfaces; }

    // What materials with adult content show in place of their own textures, once they are read.
    void setAdultContentMaps(G_Image* opaque, G_Image* alpha);
    void freeAdultMaps();
    bool adultMapsSet() const { return m_adultOpaque && m_adultAlpha; }
    P_Map* getAdultMapOpaque() const { return m_adultOpaque.get(); }
    P_Map* getAdultMapAlpha() const { return m_adultAlpha.get(); }
    std::shared_ptr<P_Map> shareAdultMap(bool alpha) const { return alpha ? m_adultAlpha : m_adultOpaque; }

protected:
    friend X_LevelDBLevel;

    int getMaterialTag(const R_String& category, const R_String& material); // a new one for new names
    void setSurfaceMaterialContainer(const X_SharedDBSurfaceMaterialContainer* surfaces);
    virtual X_LevelDBTextureImageContainer* createTextureContainer();

    void adopt(X_LevelDBMaterialCategory& category) override { category.setParent(this); }
    void read(R_MemoryFile& file, Load form) override;
    void write(R_MemoryFile& file, Save form) const override;

private:
    using Names = std::pair<R_String, R_String>; // of the category and the material

    const X_SharedDBSurfaceMaterialContainer* m_surfaces;
    std::unique_ptr<X_LevelDBTextureImageContainer> m_textureImages;
    std::map<int, Names> m_namesByTag;
    std::map<Names, int> m_tagsByNames;
    std::unordered_map<int, X_LevelDBMaterial*> m_foundByTag;
    std::shared_ptr<P_Map> m_adultOpaque, m_adultAlpha;
};
