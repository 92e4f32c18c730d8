/*
 * Finds picture files through a list of folders and lets textures share one loaded map. The
 * constructor turns names into full paths, asks the table for a living map and loads one when
 * there is none. The table holds weak pointers, so a map lives as long as some texture holds it,
 * and its deleter takes the entry out again.
 */
#include "models/qm2/Texture.h"

#include "bedrock/File.h"
#include "bedrock/System.h"
#include "models/qm2/Exceptions.h"
#include "outside/enginecore/materials/Map.h"
#include "platform/services/DiskPath.h"

#include <map>
#include <tuple>
#include <vector>

namespace QM2 {

QM_TextureCallback* QM_Texture::sm_callback = nullptr;

using MapKey = std::tuple<R_StringI, R_StringI, int>;

// All maps in use. Never freed, since materials in static objects may be the last to go.
static std::map<MapKey, std::weak_ptr<P_Map>>& maps() {
    static auto& maps = *new std::map<MapKey, std::weak_ptr<P_Map>>;
    return maps;
}

static std::vector<R_String>& folders() {
    static std::vector<R_String> folders;
    return folders;
}

void QM_Texture::addTexturePath(const R_String& folder) { folders().push_back(folder); }
void QM_Texture::clearTexturePathList() { folders().clear(); }
unsigned QM_Texture::getTexturePathCount() { return unsigned(folders().size()); }
const R_String& QM_Texture::getTexturePath(unsigned index) { return folders()[index]; }

R_String QM_Texture::findFileFromGlobalPathList(const R_String& fileName) {
    // Folders are tried in the order they were added, and the first hit wins. An empty folder gets
    // no separator, so the name is tried as given.
    for (const R_String& folder : folders()) {
        const bool parted = folder.empty() || folder.ends_with('\\') || folder.ends_with('/');
        const R_String name = File->getFullPathName((folder + (parted ? "" : "\\") + fileName).c_str());
        if (File->exists(name.c_str())) return name;
    }
    return File->exists(fileName.c_str()) ? R_String(File->getFullPathName(fileName.c_str())) : R_String();
}

static R_String findTexture(const R_String& fileName) {
    R_String path = QM_Texture::findFileFromGlobalPathList(fileName);
    if (path.empty()) R_throw<QM_Exception_TextureNotFound>(fileName.c_str());
    return path;
}

QM_Texture::QM_Texture(const CreateInfo& info) : m_info(info), m_path(findTexture(info.fileName)) {
    if (!info.alphaFileName.empty()) m_alphaPath = findTexture(info.alphaFileName);
    m_map = findMap();
    if (!m_map) m_map = loadMap();
}

// Made of the paths found, so different names that lead to one file share a map. Another mipmap
// count makes another map.
static MapKey keyOf(const QM_Texture& texture) {
    return {texture.getPath().c_str(), texture.getAlphaPath().c_str(), texture.getMipmapCount()};
}

std::shared_ptr<P_Map> QM_Texture::findMap() const {
    const auto found = maps().find(keyOf(*this));
    return found == maps().end() ? nullptr : found->second.lock();
}

std::shared_ptr<P_Map> QM_Texture::loadMap() const {
    Sys->verbose("QM: %s\n", platform::shownName(m_path).c_str());
    const MapKey key = keyOf(*this);
    // The key is copied into the deleter, because the map can outlive the texture that loaded it.
    std::shared_ptr<P_Map> map(new P_Map(m_path.c_str(), m_alphaPath.c_str()), [key](P_Map* map) {
        maps().erase(key);
        delete map;
    });
    if (m_info.mipmapCount) map->setMipmapCount(m_info.mipmapCount);
    // The callback runs once per loaded map; textures that find it in the table get its settings
    // as they are.
    if (sm_callback) (*sm_callback)(map.get(), *this);
    map->validate();
    // Entered after validate, so a picture that makes it throw is never shared.
    maps()[key] = map;
    return map;
}

void QM_Texture::addToTextureMemory() const {
    if (m_map) m_map->addToTextureMemory();
}
void QM_Texture::removeFromTextureMemory() const {
    if (m_map) m_map->removeFromTextureMemory();
}

} // namespace QM2
