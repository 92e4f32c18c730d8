/*
 * Rewrites each prefab file in the folders of a library so that it names its textures at their new
 * places, with the open document as workbench. For one file at a time, repair() stands a prefab in
 * the level, refreshes it, saves it while the textures bear their new names, and takes it out
 * again. Between files the old texture names come back and materials without a use are dropped.
 * Only when at least one file was written do the document's own textures move for good.
 */
#include "kavro/document/PrefabRepairCommand.h"

#include "kavro/document/MovedFolders.h"
#include "kavro/edits/PrefabUpdater.h"
#include "kavro/framework/BusyCursor.h"
#include "kavro/framework/KavroDoc.h"
#include "platform/mfc/MessageBox.h"
#include "platform/services/Files.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityPrefab.h"

namespace {

// A prefab that stands in the level for as long as its file is worked on.
class PlacedPrefab {
public:
    PlacedPrefab(MFC_KavroDoc& document, const CString& path)
        : m_document(document),
          m_prefab(document.accessLevel()->addNew<KV_LevelEntityPrefab>(KV_TYPE_PREFAB, "prefab")) {
        m_prefab->setPrefabType(path.GetString());
        m_prefab->createPrefabContent();
    }
    // The selection is emptied first because it could still point at the prefab, and the level
    // lets go of the prefab before it is deleted.
    ~PlacedPrefab() {
        m_document.accessSelection()->clear();
        m_document.getUndoStack()->clear(); // its steps refer to the prefab
        m_document.accessLevel()->remove(m_prefab);
        R_delete(static_cast<KV_LevelEntity*>(m_prefab));
    }
    PlacedPrefab(const PlacedPrefab&) = delete;
    PlacedPrefab& operator=(const PlacedPrefab&) = delete;
    KV_LevelEntityPrefab* get() const { return m_prefab; }

private:
    MFC_KavroDoc& m_document;
    // Owned here, though it stands in the level: the destructor both removes and deletes it.
    KV_LevelEntityPrefab* m_prefab;
};

// The new names, for as long as a file is written with them. The next file names the old ones again, and has
// to find the level's materials equal to its own: it would get copies of them under other names.
class TexturesAtNewPlace {
public:
    explicit TexturesAtNewPlace(KV_TextureList& textures) {
        // The names must be noted before KV_moveTextures changes them, as nothing else here keeps
        // the old ones.
        for (KV_Texture& texture : textures.list()) m_names.emplace_back(&texture, texture.name());
        KV_moveTextures(textures);
    }
    ~TexturesAtNewPlace() {
        for (const auto& [texture, name] : m_names)
            if (texture->name() != name) texture->setName(name);
    }
    TexturesAtNewPlace(const TexturesAtNewPlace&) = delete;
    TexturesAtNewPlace& operator=(const TexturesAtNewPlace&) = delete;

private:
    // Holds addresses of textures in the list, so no texture may leave the list or change its
    // place in memory while this object lives.
    std::vector<std::pair<KV_Texture*, CString>> m_names;
};

void removeUnusedMaterials(KV_MaterialWrapper& materials) {
    // Walks a copy of each list, since remove() takes materials out of the list itself. The
    // default material stays even with a use count of 0.
    for (KV_MaterialsCategory& category : materials.categories())
        for (KV_Material* material : KV_MaterialList(category.accessList()))
            if (material->getUseCount() == 0 && material != materials.getDefaultMaterial())
                category.remove(material, true);
}

// The order of the locals matters, as they end in reverse: the old texture names return, then the
// undo step closes, then the prefab goes and clears the history with that step in it. This also
// holds when the refresh fails or saving throws; both give false.
bool repair(MFC_KavroDoc& document, const CString& path) {
    const PlacedPrefab prefab(document, path);
    KV_PrefabUpdater& updater = *document.getPrefabState();
    const KV_UndoScope step(document.getUndoStack(), nullptr);
    if (!updater.refreshPrefab(prefab.get(), true)) return false;
    // Must follow the refresh, which still has to find the old names.
    const TexturesAtNewPlace textures(*document.accessTextures());
    try {
        updater.savePrefab(prefab.get(), path, false, 0);
        return true;
    } catch (const R_Exception* error) {
        AfxMessageBox(error->getErrorMessage()); // the others can be written all the same
        return false;
    }
}

} // namespace

int repairPrefabFiles(MFC_KavroDoc& document, const CString& library) {
    const KV_BusyCursor busy;
    int written = 0;
    for (const platform::FileInfo& set : platform::listFolder(std::string(library + "\\*"))) {
        if (!set.directory) continue;
        const CString folder = library + "\\" + set.name.c_str();
        for (const platform::FileInfo& file : platform::listFolder(std::string(folder + "\\*"))) {
            if (file.directory || file.name.find(".pre") == std::string::npos) continue;
            written += repair(document, folder + "\\" + file.name.c_str());
            // Comes after repair() has taken its prefab out, when materials that only the prefab
            // used have a use count of 0.
            removeUnusedMaterials(*document.accessMaterials());
        }
    }
    if (written) KV_moveTextures(*document.accessTextures());
    return written;
}

KV_CommandResult KV_ReparePrefabsCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    // repair() dereferences the prefab state without a test, so a document that has none is turned
    // away here.
    if (!document || !document->getPrefabState()) return KV_NOT_EXECUTED;
    document->accessSelection()->clear();
    repairPrefabFiles(*document, "x:\\art\\ps2\\levels\\prefabs\\generic\\set");
    return KV_DOCUMENT_CHANGED;
}
