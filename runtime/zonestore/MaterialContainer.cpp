/*
 * Keeps a level's materials by category, together with their pictures and the tags that stand for
 * them. A tag leads to a pair of names and the names to a material; the result is cached as a bare
 * pointer, so the cache is emptied when materials are freed or another file is read. Reading goes
 * from pictures to tags to materials and then to surfaces, because each material makes its map
 * from the pictures while it loads.
 */
#include "runtime/zonestore/MaterialContainer.h"

#include "outside/commonstore/SharedDB.h"
#include "runtime/zonestore/LevelDBException.h"

// Maps that were already made stay, but a material loaded after this has no picture to make one
// from.
void X_LevelDBTextureImageContainer::freeSourceData() {
    for (X_LevelDBTextureImage* image = getFirst(); image; image = getNext()) image->freeData();
}

X_LevelDBMaterialContainer::X_LevelDBMaterialContainer(X_LevelDBLevel* level,
                                                       const X_SharedDBSurfaceMaterialContainer* surfaces)
    : X_LevelDBLevelPointerImplementation(level), m_surfaces(surfaces) {
    // During construction the virtual createTextureContainer() is the one of this class; an
    // override in a derived class takes effect only when construct() is called again.
    X_LevelDBMaterialContainer::construct();
}

void X_LevelDBMaterialContainer::construct() {
    X_LevelDBArrayContainer::construct();
    m_textureImages.reset(createTextureContainer());
}

// The surfaces and the adult maps are left as they are, and so serve the next level too.
void X_LevelDBMaterialContainer::destruct() {
    X_LevelDBArrayContainer::destruct();
    if (m_textureImages) m_textureImages->destruct(); // and stays, so that the next level can be read
    m_namesByTag.clear();
    m_tagsByNames.clear();
    forgetFoundMaterials();
}

X_LevelDBTextureImageContainer* X_LevelDBMaterialContainer::createTextureContainer() {
    return new X_LevelDBTextureImageContainer;
}

X_LevelDBMaterial* X_LevelDBMaterialContainer::findMaterial(const char* category, const char* material) {
    X_LevelDBMaterialCategory* const found = find(category);
    return found ? found->find(material) : nullptr;
}

X_LevelDBMaterial* X_LevelDBMaterialContainer::findMaterial(int tag) {
    if (const auto found = m_foundByTag.find(tag); found != m_foundByTag.end()) return found->second;
    const auto names = m_namesByTag.find(tag);
    if (names == m_namesByTag.end()) return nullptr;
    X_LevelDBMaterial* const material =
        findMaterial(names->second.first.c_str(), names->second.second.c_str());
    // Only hits are kept, so a material that is added later under these names is still found.
    if (material) m_foundByTag.emplace(tag, material);
    return material;
}

int X_LevelDBMaterialContainer::getMaterialTag(const R_String& category, const R_String& material) {
    const auto [entry, isNew] = m_tagsByNames.try_emplace({category, material}, int(m_namesByTag.size()));
    // The count is only a first guess at a free number. With the tags 0, 1 and 3 in use it is 3,
    // which is taken, so the new names get 4.
    if (isNew) {
        while (m_namesByTag.contains(entry->second)) ++entry->second; // a file may leave numbers out
        m_namesByTag.emplace(entry->second, entry->first);
    }
    return entry->second;
}

void X_LevelDBMaterialContainer::setSurfaceMaterialContainer(
    const X_SharedDBSurfaceMaterialContainer* surfaces) {
    m_surfaces = surfaces;
    // A category that the surfaces lack gets null here without an error; read() is what refuses
    // it.
    for (X_LevelDBMaterialCategory* category = getFirst(); category; category = getNext())
        category->setSurfaceMaterial(surfaces ? surfaces->find(getCurrentName()->c_str()) : nullptr);
}

void X_LevelDBMaterialContainer::setAdultContentMaps(G_Image* opaque, G_Image* alpha) {
    m_adultOpaque = X_LevelDBMaterial::makeMap(opaque, nullptr, "LDB adult content");
    m_adultAlpha = X_LevelDBMaterial::makeMap(alpha, nullptr, "LDB adult content, alpha");
}
// Materials that already show one of these maps keep it alive. Those loaded afterwards use their
// own textures, as adultMapsSet() is then false.
void X_LevelDBMaterialContainer::freeAdultMaps() {
    m_adultOpaque.reset();
    m_adultAlpha.reset();
}

void X_LevelDBMaterialContainer::read(R_MemoryFile& file, Load form) {
    (m_textureImages.get()->*form)(file);
    // The same tag may stand for other names in the new file.
    forgetFoundMaterials();
    file >> m_namesByTag >> m_tagsByNames;
    X_LevelDBArrayContainer::read(file, form);
    setSurfaceMaterialContainer(m_surfaces);
    // Without a shared database, category names are not checked.
    if (!m_surfaces) return;
    for (const X_LevelDBMaterialCategory* category = getFirst(); category; category = getNext())
        if (!category->getSurfaceMaterial())
            R_throw<X_LevelDBException_InvalidCategory>(getCurrentName()->c_str());
}

// Must keep the order in which read() takes the parts.
void X_LevelDBMaterialContainer::write(R_MemoryFile& file, Save form) const {
    (m_textureImages.get()->*form)(file);
    file << m_namesByTag << m_tagsByNames;
    X_LevelDBArrayContainer::write(file, form);
}
