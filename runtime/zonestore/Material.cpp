/*
 * Loads and saves the texture names of a material and gives it an engine map built from the
 * pictures in its container. createMap() first looks in a table for the whole process for a map
 * already made from the same textures, and decodes the pictures only when there is none. The
 * materials own a map together while the table just watches it, so the last one to let go frees
 * it. A material must be adopted by its category before it is loaded, because loading reaches the
 * pictures through the container that adopt() sets.
 */
#include "runtime/zonestore/Material.h"

#include "bedrock/System.h"
#include "outside/mathgfx/ImageException.h"
#include "platform/services/DiskPath.h"
#include "runtime/zonestore/MaterialContainer.h"

X_LevelDBMapCreation X_LevelDBMaterial::sm_creation{.mipmaps = 16};

void X_LevelDBMaterial::loadBase(R_MemoryFile& file) {
    file >> m_textureName >> m_alphaTextureName >> m_alphaTest >> m_adultContent;
    const X_LevelDBTextureImageContainer& images = m_container->getTextureImageContainer();
    const auto find = [&](const R_String& name) { // an empty one means none, even if an image bears it
        return name.empty() ? nullptr : images.find(name);
    };
    try {
        createMap(find(m_textureName), find(m_alphaTextureName));
    } catch (const G_ImageException* error) { // the level can do without
        Sys->verbose("No map for the texture \"%s\" with the alpha texture \"%s\" in \"%s\": %s\n",
                     platform::shownName(m_textureName).c_str(),
                     platform::shownName(m_alphaTextureName).c_str(),
                     platform::shownName(file.getFilename()).c_str(), error->getErrorMessage());
    }
}

void X_LevelDBMaterial::saveBase(R_MemoryFile& file) const {
    file << m_textureName << m_alphaTextureName << m_alphaTest << m_adultContent;
}

// A material "wall" without an alpha texture gets {"wall", "", h, 0}, where h is the hash of the
// picture's stored bytes, taken without decoding them. A picture that is missing or was freed
// counts as 0.
X_LevelDBMaterial::MapID X_LevelDBMaterial::getMapID(const X_LevelDBImage* image,
                                                     const X_LevelDBImage* alpha) const {
    const auto hash = [](const X_LevelDBImage* of) {
        if (!of || !of->hasSource()) return std::size_t(0);
        const auto* const bytes = reinterpret_cast<const char*>(of->getSourceData());
        return std::hash<std::string_view>()({bytes, std::size_t(of->getSourceLength())});
    };
    return {m_textureName, m_alphaTextureName, hash(image), hash(alpha)};
}

void X_LevelDBMaterial::createMap(const X_LevelDBImage* image, const X_LevelDBImage* alpha) {
    if (m_adultContent && m_container->adultMapsSet()) {
        // Both replacement maps must be set, or the material shows its own textures.
        m_map = m_container->shareAdultMap(isAlpha());
        return;
    }
    // Of the whole process, and never taken down: a level may outlive it.
    static auto& maps = *new std::map<MapID, std::weak_ptr<P_Map>>;
    const MapID id = getMapID(image, alpha);
    const bool hasPicture = image && image->hasSource();
    // Who has none, as in a level that was saved after its pictures were freed, shows another's of that name.
    const auto found = maps.lower_bound(id);
    // With a picture only the very same ID will do, so another "wall" with other bytes gets its
    // own map. Without one the picture's hash is 0 and sorts first, so {"wall", "", 0, 0} lands on
    // an entry such as {"wall", "", h, 0}, and comparing the two names is enough.
    if (found != maps.end() && (hasPicture ? found->first == id
                                           : std::get<0>(found->first) == m_textureName &&
                                                 std::get<1>(found->first) == m_alphaTextureName)) {
        m_map = found->second.lock();
        return;
    }
    // Lets go first, so that a missing picture or a failed decode leaves null and not the former
    // map.
    m_map.reset();
    if (!hasPicture) return;

    const G_Image picture = image->decode();
    // An alpha texture that is named but has no picture leaves an empty image here, and its width
    // of 0 makes the map without alpha.
    const G_Image transparency = alpha && alpha->hasSource() ? alpha->decode() : G_Image();
    auto map = makeMap(&picture, transparency.getWidth() ? &transparency : nullptr,
                       (R_String("LDB: ") + m_textureName).c_str());
    // The deleter takes the entry out of the table, so the next material with this ID makes a new
    // map and does not find a dead one.
    m_map = std::shared_ptr<P_Map>(map.release(), [id](P_Map* unused) {
        maps.erase(id);
        delete unused;
    });
    maps.emplace(id, m_map);
}

std::unique_ptr<P_Map> X_LevelDBMaterial::makeMap(const G_Image* image, const G_Image* alpha,
                                                  const char* name) {
    auto map = std::make_unique<P_Map>(image, alpha);
    sm_creation.finish(*map, name);
    return map;
}

const X_SharedDBSurfaceMaterial* X_LevelDBMaterial::getSurfaceMaterialProperties() const {
    return m_category ? m_category->getSurfaceMaterial() : nullptr;
}

// The parent is copied into the material, so it must be set before this; a later setParent() does
// not reach materials already adopted.
void X_LevelDBMaterialCategory::adopt(X_LevelDBMaterial& material) {
    material.setMaterialCategory(this);
    material.setMaterialContainer(m_parent);
}

void X_LevelDBMaterialCategory::free(void* block) {
    // The container's cache by tag holds bare pointers to materials, which must not outlast this
    // block.
    if (m_parent) m_parent->forgetFoundMaterials();
    X_LevelDBArrayContainer::free(block);
}
