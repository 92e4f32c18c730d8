/*
 * Creates, saves and loads one level with its textures, materials, lightmaps, selection, camera
 * and groups of enemies. The stream has no directory: save writes the parts in a fixed order and
 * load has to read them in the same one. While m_bLoading is set, entities can report themselves
 * as broken, newer or lost, and load deals with these lists once the whole tree is there. A load
 * starts by emptying the document and ends by telling the user what a newer editor has added.
 */
#include "scenedoc/document/Document.h"

#include "bedrock/MemoryFile.h"
#include "scenedoc/document/LoadScope.h"
#include "scenedoc/document/PolygonValidator.h"
#include "scenedoc/document/Problems.h"
#include "scenedoc/document/RecordVersion.h"
#include "scenedoc/entities/EntityFactory.h"
#include "scenedoc/entities/ExitDestinationPointerDeserializer.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "scenedoc/fsm/FSMChangeManager.h"
#include "scenedoc/geometry/Polygon.h"

#include <algorithm>
#include <utility>

namespace {

const char* const sentinel = "KAVRO1.1"; // the first text of every level file
constexpr int groupsVersion = 1;

std::map<R_StringI, int> firstCharacterGroups() { return {{"", 0}, {"PLAYER_GROUP", 0}}; }

} // namespace

// m_materials keeps the address of m_textures, which is declared before it and so already
// constructed.
KV_Document::KV_Document() : m_materials(&m_textures), m_aiCharacterGroups(firstCharacterGroups()) {}

KV_Document::~KV_Document() = default;

void KV_Document::createKavroLevelEntities() {
    // The selection refers to entities of the old level, so it is emptied before they are
    // destroyed.
    m_selection.clear();
    m_level.reset(
        static_cast<KV_KavroLevel*>(KV_EntityFactory::instance()->createEntity(KV_TYPE_LEVEL, this)));
    m_level->setName("World_Group", true);
    // Needs the new level, because the player is added to it as a child.
    addPlayer(true);
}

void KV_Document::addPlayer(bool keepWorldPlacement) {
    m_pPlayer = KV_EntityFactory::instance()->createEntity(KV_TYPE_PLAYER, this);
    m_pPlayer->setName("player", true);
    m_level->add(m_pPlayer, keepWorldPlacement);
}

KV_LevelEntity* KV_Document::accessPlayer() {
    return m_pPlayer && m_pPlayer->isParent(m_level.get()) ? m_pPlayer.get() : nullptr;
}

// Records refer to entities and polygons by number, so the numbers come first.
void KV_Document::save(R_MemoryFile& file) const {
    std::vector<KV_Polygon*> polygons;
    KV_PolygonValidator::instance()->enumeratePolygons(this, &polygons);
    m_level->assignSavedIdentities();

    // The pool may hold more: lightmaps of what undo can bring back, or of what a paste could not place.
    std::set<std::uint32_t> lightmaps;
    // Many polygons share a lightmap; the set keeps each number once.
    for (const KV_Polygon* polygon : polygons) lightmaps.insert(polygon->m_lightmapMapping.getLightmapID());
    m_level->visitTree([&](const KV_LevelEntity* entity) {
        if (const auto* mesh = dynamic_cast<const KV_LevelEntityTriMesh*>(entity))
            lightmaps.insert(mesh->getLightmapID());
    });

    // So do textures: whoever uses one no longer belongs to the level.
    std::set<const KV_Texture*> used;
    for (const KV_MaterialsCategory& category : m_materials.categories())
        for (const KV_Material* material : category.accessList())
            for (const KV_Texture* texture : material->getAllTextures()) used.insert(texture);
    std::vector<const KV_Texture*> textures;
    // A texture that nobody refers to is saved too. Left out is one that is referred to, but by
    // none of the materials in the categories, such as one held only by an undo step.
    for (const KV_Texture& texture : m_textures.list())
        if (!texture.isReferenced() || used.count(&texture)) textures.push_back(&texture);

    saveDocumentVersion(file);
    KV_TextureList::save(file, textures);
    m_materials.save(file);
    m_lightmaps.save(file, lightmaps);
    m_preferences.saveDocumentPreferences(file);
    m_level->save(file);
    m_selection.save(file, this);
    m_camera.save(file);

    file.createChunk(0, groupsVersion);
    file << static_cast<unsigned>(m_aiCharacterGroups.size());
    // Only the names are written. The counts are made again while the enemies of the level load.
    for (const auto& [group, count] : m_aiCharacterGroups) file << group;
    file.closeChunk();
}

void KV_Document::load(R_MemoryFile& file) {
    clear();
    // Stays in force until load returns or throws.
    const KV_LoadScope scope(KV_LoadScope::Level);
    int newer = KV_countNewerRecords();
    const auto note = [&](const char* part) { // that has just been read
        if (std::exchange(newer, KV_countNewerRecords()) != newer) m_newerParts.emplace_back(part);
    };
    loadDocumentVersion(file);
    m_textures.load(file);
    note("Textures");
    m_materials.load(file);
    note("Materials");
    m_lightmaps.load(file);
    note("Lightmaps");
    m_preferences.loadDocumentPreferences(file);
    note("Preferences of the document");

    // Has to be set before the level is read, because addBrokenEntity, addNewerEntity and
    // addLostEntity take entries only while it is.
    m_bLoading = true;
    int typeId;
    file >> typeId;
    // The type is checked before an entity is made, since the cast below relies on it being a
    // level.
    if (typeId != KV_TYPE_LEVEL) R_throw<KV_Document_Exception_InvalidFileFormat>(typeId);
    m_level.reset(static_cast<KV_KavroLevel*>(KV_EntityFactory::instance()->createEntity(typeId, this)));
    m_level->load(file);
    // Newer entities are listed one by one by name. The count is taken afresh so that their
    // records are not blamed on the parts that follow.
    newer = KV_countNewerRecords();
    for (const KV_LevelEntity* entity : m_newerEntities)
        m_newerParts.emplace_back(KV_HierarchyUtils::getFullyQualifiedName(entity));

    // The name decides first. Only if no child is called "player" does the first child of the
    // player type count.
    m_pPlayer = m_level->hasChildNamed("player");
    for (KV_LevelEntity* child : m_level->getChildren()) // one that the designer gave another name
        if (!m_pPlayer && child->getEntityId() == KV_TYPE_PLAYER) m_pPlayer = child;
    // Remembered because addPlayer fills m_pPlayer. The selection in the file was written without
    // this player and has to be told of it.
    const bool playerMissing = !m_pPlayer;
    if (playerMissing) addPlayer(false);
    // Has to run before removeLostEntities: a broken entity may also be a lost one, and its name
    // could not be read once it is deleted.
    reportBrokenEntities();
    KV_ExitDestinationPointerDeserializer::instance()->deserialize(m_level.get(),
                                                                   m_materials.getDefaultMaterial());
    m_selection.load(file, this, playerMissing ? m_pPlayer : nullptr);
    removeLostEntities();
    m_bLoading = false;
    // Comes after the lost entities are gone, so none of them takes part. From here on
    // addLostEntity returns false and leaves the removal to its caller.
    KV_FSMChangeManager::instance()->deserializeFSMs(m_level.get(), false);
    m_camera.load(file);
    loadAICharacterGroups(file);
    note("Selection and groups of enemies");
    if (file.peekChunk().isValid())
        m_newerParts.emplace_back("The level as a whole"); // files grow at the end
    reportNewerParts();
}

// What belonged to another level must not count in this one: its polygons, for one, let lightmaps go.
void KV_Document::clear() {
    // The order matters: the selection lets go of the entities, the level goes next, then the
    // materials, and only then can it be seen which textures are still referred to.
    m_selection.clear();
    m_level.reset();
    m_materials.clear(); // and with them their textures
    for (auto at = m_textures.list().begin(); at != m_textures.list().end();) {
        // The iterator moves on before the texture is removed, as it would otherwise point to an
        // element that no longer exists. Textures that something still refers to stay in the list.
        KV_Texture* const texture = &*at++;
        if (!texture->isReferenced()) m_textures.remove(texture);
    }
    m_lightmaps = KV_LightmapPool();
    m_aiCharacterGroups = firstCharacterGroups();
    m_brokenEntities.clear();
    m_brokenFSMs.clear();
    m_newerEntities.clear();
    m_newerParts.clear();
    m_lostEntities.clear();
    m_bAutoSelectChildren = true;
}

void KV_Document::saveDocumentVersion(R_MemoryFile& file) const {
    file.createChunk(0, KAVRO_DOCUMENT_VERSION);
    // Two versions are written: that of the chunk tells which fields it has, that in the data
    // whether the level can be read at all.
    file << CString(sentinel) << KAVRO_KV_DOCUMENT_VERSION << m_createdWithBuild;
    file.closeChunk();
}

void KV_Document::loadDocumentVersion(R_MemoryFile& file) {
    CString text;
    int version;
    // Stays in place for files without a chunk and for chunks of version 0, which do not name a
    // build.
    std::string build = "Before Build 22";
    try {
        R_MemoryFile::Chunk chunk = file.peekChunk(); // the oldest files have none
        // Without a chunk the fields are read straight from the file; with one, from the chunk,
        // while skipChunk moves the file past it whatever else it holds.
        R_MemoryFile& data = chunk.isValid() ? chunk : file;
        KV_noteVersion(chunk, KAVRO_DOCUMENT_VERSION);
        file.skipChunk();
        data >> text >> version;
        if (chunk.isValid() && chunk.getVersion() > 0) data >> build;
    } catch (R_Exception*) {
        // A stream that ends too early or holds something else is reported as a wrong format, with
        // -1 in place of a version.
        R_throw<KV_Document_Exception_InvalidFileFormat>(-1);
    }
    // The hint at a newer editor is given only if the first text is right, since otherwise the
    // number means nothing. With 3 expected, a 4 gives the hint and a 2 does not.
    if (text != sentinel || version != KAVRO_KV_DOCUMENT_VERSION)
        R_throw<KV_Document_Exception_InvalidFileFormat>(version, text == sentinel &&
                                                                      version > KAVRO_KV_DOCUMENT_VERSION);
    // load has emptied the document by now, so m_level is null there. A prefab or the clipboard
    // read into an open level leaves its build alone.
    if (!m_level) m_createdWithBuild = build; // else the stream holds a part of another level
}

void KV_Document::loadAICharacterGroups(R_MemoryFile& file) {
    R_MemoryFile::Chunk data = file.peekChunk();
    if (!data.isValid()) {                                   // older files end here
        if (file.getRemaining() == 1) file.throwDataError(); // cut behind the chunk's first byte
        return;
    }
    KV_noteVersion(data, groupsVersion);
    file.skipChunk();
    // Reads from the chunk, not from the file, which already stands behind it. Anything a newer
    // version put after the names is passed over.
    for (unsigned count = data.readCount<unsigned>(); count > 0; --count) {
        R_StringI group;
        data >> group;
        m_aiCharacterGroups.emplace(group, 0); // unless the level's enemies have entered it already
    }
}

void KV_Document::addBrokenEntity(const KV_LevelEntity* entity) {
    if (m_bLoading) m_brokenEntities.push_back(entity);
}

void KV_Document::reportBrokenEntities() {
    std::vector<CString> names;
    for (const KV_LevelEntity* entity : m_brokenEntities)
        names.emplace_back(KV_HierarchyUtils::getFullyQualifiedName(entity));
    KV_reportProblems(
        "The following entities have a broken rotation matrix! Contact a programmer immediately!!", names);
    // The pointers are needed only for the names, and some of the entities may be deleted soon
    // after.
    m_brokenEntities.clear();
}

void KV_Document::addNewerEntity(const KV_LevelEntity* entity) {
    if (m_bLoading) m_newerEntities.push_back(entity);
}

void KV_Document::reportNewerParts() const {
    if (m_newerParts.empty()) return;
    showMessage(2,
                "A newer editor has saved this level. What is saved here lacks what that one has added to:");
    constexpr std::size_t listed = 20;
    // Keeps the list short: of 25 parts it shows 20, then "and 5 more".
    for (std::size_t i = 0; i < std::min(m_newerParts.size(), listed); ++i) showMessage(1, m_newerParts[i]);
    if (m_newerParts.size() > listed)
        showMessage(1, ("and " + std::to_string(m_newerParts.size() - listed) + " more").c_str());
}

void KV_Document::addBrokenFSMDefaultStateEntity(const KV_LevelEntity* entity) {
    // Does not ask for m_bLoading, unlike the lists for broken and newer entities. load runs
    // deserializeFSMs after that flag is cleared, so a test would drop what is reported from
    // there.
    m_brokenFSMs.push_back(entity);
}

bool KV_Document::addLostEntity(KV_LevelEntity* entity) {
    if (m_bLoading) m_lostEntities.push_back(entity);
    return m_bLoading;
}

void KV_Document::removeLostEntities() {
    for (KV_LevelEntity* entity : m_lostEntities) {
        // The selection and the parent have to let go before the entity is deleted. It must have a
        // parent and be listed only once.
        m_selection.remove(entity);
        entity->getParent()->remove(entity);
        R_delete(entity);
    }
    m_lostEntities.clear();
}

void KV_Document::showMessage(int level, const CString& text) const {
    // Without a callback the message is dropped.
    if (m_errorCallback) m_errorCallback(level, text);
}
