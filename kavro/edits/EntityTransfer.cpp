/*
 * Reads a stream into the open document section by section: materials with their textures, then
 * lightmaps, then entities. The readers share one KV_EntityTransfer, which holds the undo records
 * of what has been added and the tables that lead from stored names and numbers to those used
 * here. Materials and lightmaps have to be read before the entities, because the surfaces of these
 * are remapped with the tables as soon as they arrive. At the end, commit passes the records to
 * the undo stack, or the destructor undoes them.
 */
#include "kavro/edits/EntityTransfer.h"

#include "bedrock/File.h"
#include "bedrock/MemoryFile.h"
#include "bedrock/System.h"
#include "kavro/edits/EntityUndo.h"
#include "kavro/edits/MaterialUndo.h"
#include "kavro/edits/SavedTransform.h"
#include "kavro/framework/KavroApp.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/rendering/Grid.h"
#include "kavro/rendering/RenderingContext.h"
#include "platform/services/DiskPath.h"
#include "scenedoc/entities/EntityFactory.h"
#include "scenedoc/entities/ExitDestinationPointerDeserializer.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "scenedoc/fsm/FSMChangeManager.h"

#include <algorithm>
#include <memory>
#include <ranges>
#include <utility>

static MFC_KavroDoc& openDocument() { return *MFC_KavroDoc::getActive(); }

// --- the transfer

R_StringI KV_EntityTransfer::keyOf(const CString& category, const CString& material) {
    // The bar keeps the two names apart: "ab" with "c" gives "ab|c", while "a" with "bc" gives
    // "a|bc".
    return R_StringI((category + "|" + material).GetString());
}

KV_EntityTransfer::~KV_EntityTransfer() {
    // Kept for the end, since the loop below empties the list.
    const bool hasFailed = !m_records.empty();
    // Newest first, so that entities are gone before the materials they use are taken away. Each
    // record leaves the list before its undo, which may destroy it.
    while (!m_records.empty()) {
        KV_UndoOperation* const record = m_records.back();
        m_records.pop_back();
        record->undo();
    }
    // What nothing refers to after all. Textures may have gone with their materials.
    KV_TextureList& list = *openDocument().accessTextures();
    // Runs after a commit too, and then drops textures that no material took. The set is compared
    // by address and its entries are not followed, as some of these textures may have ceased to
    // exist. The iterator moves on before its element can be removed.
    for (auto at = list.list().begin(); at != list.list().end();) {
        KV_Texture* const texture = &*at++;
        if (textures.count(texture) && !texture->isReferenced()) list.remove(texture);
    }
    KV_LightmapPool& pool = *openDocument().getDocument()->accessLightmapPool();
    // Looks only at numbers that this transfer gave out. A reference is added by takeLightmap
    // whenever a surface or a triangle mesh names the lightmap, so one that is in use stays.
    for (const auto& [there, here] : lightmaps)
        if (const KV_Lightmap* const lightmap = pool.getLightmap(here);
            lightmap && lightmap->getRefCount() <= 0)
            pool.deleteLightmap(here);
    // This leaves no step, but another category of materials may be the current one.
    if (hasFailed) openDocument().notifyDocObservers(nullptr);
}

void KV_EntityTransfer::commit(KV_Command* command) {
    if (m_records.empty()) return;
    const KV_UndoScope step(openDocument().getUndoStack(), command);
    // The exchange empties the list before the first push, so the destructor finds nothing to undo
    // and the records belong to the stack alone.
    for (KV_UndoOperation* record : std::exchange(m_records, {})) openDocument().getUndoStack()->push(record);
}

// --- materials

// Whatever the letter case of their names.
static bool haveSamePicture(const KV_Texture& a, const KV_Texture& b) {
    // With both ends given, sources of different sizes count as different and neither is read past
    // its end.
    return std::equal(a.getSource(), a.getSource() + a.getSourceSize(), b.getSource(),
                      b.getSource() + b.getSourceSize());
}

static void loadTextures(R_MemoryFile& file, KV_EntityTransfer& transfer, bool reload) {
    KV_TextureList& list = *openDocument().accessTextures();
    // Tells old textures from new ones, which relies on load putting its own at the end. With 5
    // before and 7 after loading, the first 5 are skipped and the last 2 are examined.
    int known = list.list().count();
    list.load(file);
    for (auto at = list.list().begin(); at != list.list().end();) {
        KV_Texture* const texture = &*at++;
        if (known-- > 0) continue;
        // If the name leads to another texture, the newcomer is a duplicate and is removed.
        // Textures are read ahead of the materials, so no material of the stream can have taken it
        // yet.
        if (const KV_Texture* const older = list.get(texture->name()); older != texture) {
            if (!reload && !haveSamePicture(*older, *texture)) // files of prefabs are allowed to be behind
                KV_OutputWindowController::instance().warning(
                    "The level has another picture of the name " + platform::shownName(texture->name()) +
                    " already. It is shown in place of the one that came in.");
            list.remove(texture);
            continue;
        }
        // Marks the texture for the destructor, which removes it if nothing refers to it by then.
        transfer.textures.insert(texture);
        if (reload && R_File::exists(texture->name())) texture->load(texture->name());
    }
}

bool loadMaterialsFromMemoryFile(R_MemoryFile& file, KV_EntityTransfer& transfer, bool reloadTextures) {
    KV_MaterialWrapper& all = *openDocument().accessMaterials();
    KV_TextureList* const textures = openDocument().accessTextures();
    // The version stands first in the stream, then the textures, then the materials; each call
    // reads on from where the last one stopped.
    openDocument().getDocument()->loadDocumentVersion(file);
    loadTextures(file, transfer, reloadTextures);

    int newMaterials = 0, newCategories = 0;
    unsigned categories;
    for (file >> categories; categories > 0; --categories) {
        // Only serves to read the stored properties, since the name must be known before the
        // document can be searched for it. A category that is missing is made from this name
        // alone.
        KV_MaterialsCategory properties(textures);
        int count = properties.loadCategoryProperties(file);
        KV_MaterialsCategory* category = all.find(properties.name());
        if (!category) {
            auto* const added = KV_AddMaterialCategoryUndo::create();
            added->category = properties.name();
            transfer.addRecord(added);
            category = all.addCategory(properties.name());
            ++newCategories;
        }
        // One record for each category in the stream, filled as materials are added. If the fourth
        // of four new materials fails to load, the first three are on record already and can be
        // undone.
        KV_AddMaterialUndo* const added = createAddMaterialUndo();
        added->category = category->name();
        transfer.addRecord(added);
        for (; count > 0; --count) {
            auto loaded = std::make_unique<KV_Material>();
            loaded->setList(textures);
            // The unique pointer frees the material that failed. What came in before it is undone
            // when the caller lets the transfer end without a commit.
            if (!loaded->load(file)) return false;
            const CString storedName = loaded->name();
            KV_Material* const unique = loaded.release();
            KV_Material* const material = category->setUniqueName(unique, true);
            // A material that has this parent already was in the category before and is used as it
            // is. It must not be recorded, or undo would take away something that the stream did
            // not bring.
            if (material->getParent() != category) {
                category->add(material);
                added->materials.push_back(material);
                ++newMaterials;
            }
            // Only changed names need an entry. If "brick" of the stream is called "brick2" here,
            // surfaces that ask for "brick" have to be led to "brick2", as the document may have
            // another "brick".
            if (material->name() != storedName)
                transfer.materials[KV_EntityTransfer::keyOf(category->name(), storedName)] = material;
        }
    }
    textures->reportMissing();
    if (newMaterials || newCategories)
        KV_OutputWindowController::instance().print(
            R_STR("Added %d materials and %d categories", newMaterials, newCategories));
    return true;
}

// --- lightmaps

void loadLightmapsFromMemoryFile(R_MemoryFile& file, KV_EntityTransfer& transfer) {
    // A pool of its own, because the stored numbers may be taken in the document. If 3 comes in
    // and 8 is free here, the table leads from 3 to 8.
    KV_LightmapPool stored;
    stored.load(file);
    KV_LightmapPool& pool = *openDocument().getDocument()->accessLightmapPool();
    for (const auto& [id, lightmap] : stored.lightmaps()) {
        const std::uint32_t here = pool.getNextFreeID();
        transfer.lightmaps[id] = here;
        // Takes the number before the next round asks for a free one.
        KV_Lightmap* const copy = pool.allocateNew(here);
        copy->copyFPMapFrom(*lightmap);
        copy->setPassThrough(lightmap->isPassThrough());
    }
}

// --- entities

namespace {

// Enemies that are read bring their groups along. Once they are gone again, so are these.
class CharacterGroupsUndo : public KV_UndoOperation {
public:
    void undo() override {
        MFC_KavroDoc::getActiveLevelDocument()->accessAICharacterGroups() = m_groups;
        destroy();
    }

private:
    // Copied as the record is constructed, so the record must exist before the first entity is
    // read.
    const std::map<R_StringI, int> m_groups = MFC_KavroDoc::getActiveLevelDocument()->getAICharacterGroups();
};

// Gives surfaces the materials and lightmaps that theirs have become.
class Remapper {
public:
    explicit Remapper(const KV_EntityTransfer& transfer) : m_transfer(transfer) {}

    // Polygons have a lightmap each, whereas a triangle mesh has a single one for all its
    // triangles.
    void operator()(KV_LevelEntity* entity) const {
        if (auto* const mesh = dynamic_cast<KV_Mesh*>(entity))
            for (KV_Polygon& polygon : mesh->m_polygons) {
                remap(polygon);
                KV_LightmapMapping& mapping = polygon.m_lightmapMapping;
                mapping.setValidLightmapID(takeLightmap(mapping.getLightmapID()));
            }
        if (auto* const mesh = dynamic_cast<KV_LevelEntityTriMesh*>(entity)) {
            for (KV_TMTriangle& triangle : mesh->accessTriangles()) remap(triangle);
            mesh->setLightmapID(takeLightmap(mesh->getLightmapID()));
        }
    }

private:
    template <class Surface> void remap(Surface& surface) const {
        // The key is made of the material that the surface holds after loading. Nothing is looked
        // up when no material was renamed, and a material outside any category has no key.
        const KV_Material* const material = m_transfer.materials.empty() ? nullptr : surface.getMaterial();
        if (!material || !material->getParent()) return;
        const auto found = m_transfer.materials.find(
            KV_EntityTransfer::keyOf(material->getParent()->name(), material->name()));
        if (found != m_transfer.materials.end()) surface.setMaterial(found->second);
    }
    // One that the stream does not hold is none.
    std::uint32_t takeLightmap(std::uint32_t id) const {
        // Must be asked once for each stored number. A second pass over the same entity would take
        // the new number for a stored one, and could add another reference.
        const auto found = m_transfer.lightmaps.find(id);
        if (found == m_transfer.lightmaps.end()) return KV_LightmapMapping::NoLightmap;
        openDocument().accessLightmaps()->referenceLightmap(found->second);
        return found->second;
    }

    const KV_EntityTransfer& m_transfer;
};

// An exit whose other side stayed behind becomes wall, for which there must be a material.
KV_Material* sealingMaterial() {
    KV_MaterialWrapper& materials = *openDocument().accessMaterials();
    if (KV_Material* const material = materials.getDefaultMaterial()) return material;
    return materials.addCategory("Default")->add(openDocument().getPreferences()->getDefaultUVScale());
}

} // namespace

std::optional<KV_Selection> loadEntitiesFromMemoryFile(R_MemoryFile& file, KV_EntityTransfer& transfer,
                                                       const KV_InsertOptions& options) {
    const KV_RenderingPause pause; // names may have to be asked for when only a part is there
    if (MFC_KavroApp* const app = MFC_KavroApp::getInstance()) app->updateSharedDatabase();
    MFC_KavroDoc& document = openDocument();
    KV_LevelEntity* const level = document.accessLevel();
    KV_LevelEntity* const parent = options.parent ? options.parent : level;
    M_Vector3d centre;
    // The option has to fit the stream: without these three numbers in it, the data of the
    // entities would be read as coordinates.
    if (options.readCentre) file >> centre.x >> centre.y >> centre.z;
    // The move from the centre to the cursor. With the centre at (2, 0, 0) and the cursor at (10,
    // 0, 4) it is (8, 0, 4), the same for all entities, which so keep their distances.
    const M_Vector3d way =
        options.placeAtGridCursor ? document.getGrid()->getCursorPoint() - centre : M_Vector3d();

    // Stands before the record of the entities, so that undoing in reverse deletes the enemies
    // first and then puts the old groups back.
    transfer.addRecord(R_new<CharacterGroupsUndo>());
    KV_CreateEntityUndo* const inserted = createCreateEntityUndo();
    transfer.addRecord(inserted);
    const Remapper remap(transfer);
    KV_Selection all;
    std::vector<KV_LevelEntityPortal*> portals;
    for (unsigned count = file.readCount<unsigned>(); count > 0; --count) {
        int type;
        file >> type;
        std::unique_ptr<KV_LevelEntity> read(
            KV_EntityFactory::instance()->createEntity(type, document.getDocument()));
        // Without an entity there is nothing that could read its data, so the stream cannot be
        // followed further. The empty result differs from an empty selection, which a count of 0
        // gives.
        if (!read) return {};
        read->load(file);
        read->handleHierarchy(parent->getWorldPosition(), parent->getWorldRotation(), true);
        // Not a failure: the entity has been read to its end, the unique pointer frees it, and the
        // next one follows.
        if (!parent->canAdd(read.get())) continue;
        KV_LevelEntity* const entity = read.release();
        // From here the record answers for the entity. Its undo copes with one that has no parent
        // yet.
        inserted->addEntity(entity);
        parent->add(entity, true);
        // Positions directly below the level are offsets from the centre: (1, 0, 0) about (2, 0,
        // 0) becomes (3, 0, 0).
        if (parent == level) entity->setPosition(centre + entity->getPosition());
        if (options.placeAtGridCursor) KV_SavedTransform(entity).place({{}, way}, false);
        // Gathers children as well, because the exits and state machines below are resolved
        // through this selection.
        entity->visitTree([&](KV_LevelEntity* each) {
            remap(each);
            all.add(each);
            if (auto* const portal = dynamic_cast<KV_LevelEntityPortal*>(each)) portals.push_back(portal);
        });
    }

    // Waits until all entities are in, as an exit may lead to one that comes later in the stream.
    KV_SelectionIterator entities = all.createIterator();
    KV_ExitDestinationPointerDeserializer::instance()->deserialize(&entities, sealingMaterial());
    KV_FSMChangeManager::instance()->deserializeFSMs(&all, false);
    for (KV_LevelEntityPortal* portal : portals) {
        // A portal without a polygon has no exit to stand for. It leaves the selection and its
        // parent before it is deleted, so that neither keeps a pointer to it.
        if (portal->getPortalPolygon()) continue;
        all.remove(portal);
        portal->getParent()->remove(portal);
        R_delete(static_cast<KV_LevelEntity*>(portal));
    }
    return all;
}

void selectOnly(const KV_Selection& entities) {
    // Entities are added from last to first to keep their order: for A, B, C the calls are C, B,
    // A, and A ends up in front.
    KV_Selection& selection = *openDocument().accessSelection();
    selection.clear();
    // The selection puts each entity in front.
    for (KV_LevelEntity* entity : std::views::reverse(entities.getEntities())) selection.add(entity);
}
