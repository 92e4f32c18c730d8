/*
 * Keeps what an artist changed in the materials in a file beside the scene, and puts it back when
 * the scene is opened again. stored turns a material into chunks, which serve both to compare it
 * with its state fresh from the scene and as the content of the file. load reads these chunks back
 * and lets pictureNow find each picture again, as made ones change their names with their colour
 * and content. The materials and their pictures must have been made from the scene before load
 * runs.
 */
#include "platform/max/Bitmap.h"
#include "platform/max/Interface.h"
#include "platform/max/SceneStream.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "tools/modelhost/SceneMaterials.h"

using namespace max;

// These numbers stand in saved files, so they must keep their meaning. A material chunk holds the
// name, then one values chunk and one layer chunk for each layer in use.
enum : WORD { MaterialChunk = 1, ValuesChunk = 2, LayerChunk = 3 };

std::string SceneMaterials::stored(Mtl& material) const {
    ISave file(m_path);
    file.BeginChunk(MaterialChunk);
    file.WriteString(material.GetName());
    file.BeginChunk(ValuesChunk);
    material.Save(&file);
    file.EndChunk();
    // Empty layers are left out; loadMaterial clears all layers first, so a missing chunk means an
    // empty one.
    for (int layer = 0; layer < material.NumSubTexmaps(); ++layer) {
        Texmap* const map = material.GetSubTexmap(layer);
        if (!map) continue;
        file.BeginChunk(LayerChunk);
        file.Write(layer);
        map->Save(&file);
        file.EndChunk();
    }
    file.EndChunk();
    return file.data();
}

std::string SceneMaterials::changes() {
    std::string changed; // the scene goes on to say what the others are
    // Only materials with an entry in m_asInScene are compared, by the same number.
    for (std::size_t i = 0; i < m_asInScene.size(); ++i)
        if (const std::string now = stored(*at(int(i))); now != m_asInScene[i]) changed += now;
    return changed;
}

void SceneMaterials::save() {
    const std::string changed = changes();
    // Without changes there should be no file. If an old one can't be removed, it is overwritten
    // with nothing instead, and only if that fails too is it an error.
    if (changed.empty() && (!platform::fileInfo(m_savedName) || platform::removeFile(m_savedName))) return;
    platform::ReplacingFile to(m_savedName);
    if (!to.isOpen() || !to.write(changed.data(), changed.size()) || !to.commit())
        R_throw<GltfException>(m_savedName, platform::lastError());
}

// ------------------------------------------------------------------------------------------------- pictures

// The names of pictures that are made end in their colour, if that is not white, and in a checksum.
static constexpr std::size_t colorDigits = 6, checksumDigits = 8;
// With 8 digits "brick_0A1B2C3D" becomes "brick"; with 6 it stays, as its ending is too long.
// Small letters don't count, since the names are made with capital ones.
static std::string withoutNumber(const std::string& name, std::size_t digits) {
    const std::size_t at = name.rfind('_');
    const bool hasNumber = at != name.npos && name.size() - at - 1 == digits &&
                           name.find_first_not_of("0123456789ABCDEF", at + 1) == name.npos;
    return hasNumber ? name.substr(0, at) : name;
}
static std::string stemOf(const std::string& picture) {
    std::string stem;
    BMMSplitFilename(picture, nullptr, &stem, nullptr);
    return stem;
}

// Also for this scene under another name; older ones have no checksum. Artists keep pictures there, too, but
// only TGA files are made.
bool SceneMaterials::isMade(const std::string& picture) const {
    std::string path, stem, ending;
    BMMSplitFilename(picture, &path, &stem, &ending);
    // The path ends in a separator, which must go before its last folder can be split off. An
    // empty path stays empty.
    const std::string folder = SplitPathFile(path.substr(0, path.size() - 1));
    return ending == ".tga" &&
           (folder == SplitPathFile(m_folder) ||
            (folder.ends_with(folderEnding) && withoutNumber(stem, checksumDigits) != stem));
}

// From "brick_FF0000_0A1B2C3D.tga" it looks for "brick_FF0000" among the pictures of this scene.
// If the colour is now another, the layer's own picture will do when it is of "brick" too, and
// after that any other of "brick". An empty text means that the image is gone.
std::string SceneMaterials::madeNow(const std::string& before, const std::string& ofLayer) const {
    const std::string name = withoutNumber(stemOf(before), checksumDigits);
    if (const auto same = m_pictures.find(name); same != m_pictures.end()) return same->second;
    // Its material had another colour.
    const auto imageOf = [](const std::string& name) { return withoutNumber(name, colorDigits); };
    if (imageOf(withoutNumber(stemOf(ofLayer), checksumDigits)) == imageOf(name)) return ofLayer;
    for (const auto& [other, path] : m_pictures)
        if (imageOf(other) == imageOf(name)) return path;
    return {};
}

// A made picture is replaced first, even if the old file is still there, as that may show an
// outdated image. A chosen one that is found nowhere keeps its name, so that the export can report
// it.
std::string SceneMaterials::pictureNow(const std::string& before, const std::string& ofLayer) const {
    if (isMade(before))
        if (const std::string made = madeNow(before, ofLayer); !made.empty()) return made;
    const auto isThere = [](const std::string& path) {
        const auto info = platform::fileInfo(path);
        return info && !info->directory;
    };
    if (isThere(before)) return before;
    // It may have come here from elsewhere, with the scene.
    constexpr const char* separators = "/\\";
    // For "D:\art\wood\a.tga" it tries "art\wood\a.tga", "wood\a.tga" and "a.tga" below the
    // scene's folder, so the longest match wins.
    for (std::size_t at = 0; (at = before.find_first_of(separators, at)) != before.npos;) {
        const std::string beside = m_path + platform::shownName(before.substr(++at));
        if (isThere(beside)) return beside;
    }
    return isMade(before) ? ofLayer : before;
}

// ------------------------------------------------------------------------------------------------- the file

bool SceneMaterials::loadMaterial(ILoad& file) {
    // False means damage. A material that is unknown by now is no damage: load closes its chunk
    // and goes on with the next.
    std::string name;
    if (file.ReadString(name) != IO_OK) return false;
    Mtl* material = nullptr;
    for (int i = 0; i < count(); ++i)
        if (at(i)->GetName() == name) material = at(i);
    if (!material) return true;       // the scene has it no more
    std::map<int, std::string> scene; // the pictures that it gives to the layers
    // The names are kept before the layers are cleared, because pictureNow needs the scene's
    // picture for each layer.
    for (int layer = 0; layer < material->NumSubTexmaps(); ++layer) {
        if (auto* const map = static_cast<BitmapTex*>(material->GetSubTexmap(layer)))
            scene[layer] = map->GetMapName();
        material->ReplaceReference(layer, nullptr);
    }
    IOResult result;
    while ((result = file.OpenChunk()) == IO_OK) {
        if (file.CurChunkID() == ValuesChunk) {
            result = material->Load(&file);
        } else if (file.CurChunkID() == LayerChunk) {
            int layer;
            // The number comes from the file, so it is checked before it picks a layer.
            if (file.Read(layer) != IO_OK || layer < 0 || layer >= material->NumSubTexmaps()) return false;
            auto* const map = static_cast<BitmapTex*>(makeTexture("", ""));
            material->ReplaceReference(layer, map);
            // Loading comes before the new name is set, since it brings the saved name from which
            // that is found.
            result = map->Load(&file);
            // Which also counts its frames anew.
            map->SetMapName(pictureNow(map->GetMapName(), scene[layer]).c_str());
        }
        if (result != IO_OK || file.CloseChunk() != IO_OK) return false;
    }
    // The chunks must run out in the regular way; any other result means that the file is cut off
    // or broken.
    return result == IO_END;
}

void SceneMaterials::load() {
    if (!platform::fileInfo(m_savedName)) return;
    const std::optional<std::string> content = platform::fileContent(m_savedName);
    if (!content) R_throw<GltfException>(m_savedName, platform::lastError());
    ILoad file(*content, m_path);
    IOResult result;
    // A material that was read falls through to the else branch as well, which closes its chunk.
    while ((result = file.OpenChunk()) == IO_OK)
        if (file.CurChunkID() == MaterialChunk && !loadMaterial(file))
            R_throw<GltfException>(m_savedName, "the file is damaged");
        else
            file.CloseChunk();
    if (result != IO_END) R_throw<GltfException>(m_savedName, "the file is damaged");
}
