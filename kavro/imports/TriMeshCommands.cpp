/*
 * Brings triangle meshes from ASCII scene files into the level, and reads their geometry again
 * later. Import reads and checks the whole scene before it touches the document, then adds the
 * materials, and creates, places and fills one entity for each mesh. The entity keeps the path of
 * the file and its name in there; refresh groups the selected meshes by these, so that a file is
 * read once for all of them. Both commands gather their undo records in one transfer and commit it
 * at the end.
 */
#include "kavro/imports/TriMeshCommands.h"

#include "kavro/edits/EntityTransfer.h"
#include "kavro/edits/EntityUndo.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/imports/SceneMaterials.h"
#include "kavro/imports/TriMeshGeometry.h"
#include "kavro/rendering/Grid.h"
#include "platform/services/DiskPath.h"
#include "scenedoc/entities/EntityFactory.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "scenedoc/entities/NameValidator.h"

#include <algorithm>
#include <map>
#include <utility>

static void reportError(const CString& text) { KV_OutputWindowController::instance().error(text); }

// --- import

static KV_MeshProperties propertiesOf(const KV_AsciiScene::Mesh& source) {
    KV_MeshProperties properties;
    properties.castNoShadows = source.castNoShadows;
    properties.doNotRender = source.doNotRender;
    properties.collisions = source.collisions;
    properties.bulletCollisions = source.bulletCollisions;
    properties.characterCollisions = source.characterCollisions;
    properties.blockExplosions = source.blockExplosions;
    // A static mesh keeps the physical material that new properties start with.
    if (source.dynamic) properties.setDefaultPhysicalMaterial();
    return properties;
}

using ImportedMeshes = std::map<R_StringI, KV_LevelEntityTriMesh*>; // by their names in the file

// Creates the entity, hangs it in the level and places it, but leaves it without geometry. A
// parent has to come before its children in the file: one that comes later is not in `imported`
// yet, so the level is searched, and failing that the mesh goes to the top.
static KV_LevelEntityTriMesh* addMesh(MFC_KavroDoc& document, const KV_AsciiScene::Mesh& source,
                                      const CString& path, const ImportedMeshes& imported,
                                      KV_CreateEntityUndo& undo) {
    auto* const mesh = static_cast<KV_LevelEntityTriMesh*>(
        KV_EntityFactory::instance()->createEntity(KV_TYPE_TRI_MESH, document.getDocument()));
    // File and object name are what the refresh command later finds the geometry by.
    mesh->setSourceFileName(path.GetString());
    mesh->setSourceObjectName(source.name.GetString());
    mesh->setName(source.getEntityName(), false);

    KV_LevelEntity* const level = document.accessLevel();
    KV_LevelEntity* parent = nullptr;
    if (const CString parents = source.getParentPath(); !parents.IsEmpty()) {
        // The level may have another one of that name, such as from the same scene before.
        const auto own = imported.find(parents.GetString());
        parent = own != imported.end()
                     ? own->second
                     : KV_HierarchyUtils::mapNameToObject(parents.GetString(), nullptr, level);
    }
    // Also when the parent does not take the mesh, or belongs to a closed prefab, it goes to the
    // top of the level.
    if (!parent || !parent->canAdd(mesh) || KV_HierarchyUtils::getParentPrefab(parent, false)) parent = level;
    parent->add(mesh, true);
    undo.addEntity(mesh);
    // Meshes at the top are moved by the cursor, those below another move along with it. With the
    // cursor at (10, 0, 0), a mesh at (1, 0, 2) comes to (11, 0, 2), while its child at (0, 1, 0)
    // keeps these numbers.
    mesh->setPosition(parent == level ? source.position + document.getGrid()->getCursorPoint()
                                      : source.position);
    mesh->setRotation(source.rotation);
    if (source.dynamic) mesh->makeDynamic(true);
    mesh->setMeshProperties(propertiesOf(source));
    return mesh;
}

// Checks the names of all meshes in advance, so that a bad one at the end of the file does not
// leave half a scene in the level.
static bool readScene(std::string text, KV_AsciiScene& scene, CString& error) {
    if (!scene.read(std::move(text), error)) return false;
    for (const KV_AsciiScene::Mesh& mesh : scene.meshes)
        if (KV_NameValidator& names = *KV_NameValidator::instance();
            !names.isValidEntityName(mesh.getEntityName().GetString())) {
            error = names.getLastNameFaultDescription().c_str();
            return false;
        }
    return true;
}

KV_CommandResult KV_ImportTriMeshCommand::execute(KV_CommandParams* params) {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    // Of several files the first is taken.
    if (!document || !params->files || params->files->empty()) return KV_NOT_EXECUTED;
    const CString path = params->files->front();
    std::string text;
    if (!KV_readTextFile(path, text)) {
        reportError("Static geometry import: couldn't open " + platform::shownName(path));
        return KV_NOT_EXECUTED;
    }
    KV_AsciiScene scene;
    CString error;
    if (!readScene(std::move(text), scene, error)) {
        // The reason may be empty; the line that names the file follows in either case.
        if (!error.IsEmpty()) reportError(error);
        reportError("Static geometry import failed from file " + platform::shownName(path));
        return KV_NOT_EXECUTED;
    }

    KV_EntityTransfer transfer;
    const std::vector<KV_Material*> materials = KV_addSceneMaterials(scene, transfer);
    KV_Selection& selection = *document->accessSelection();
    // Comes after the reading, so a failed import leaves the selection alone.
    selection.clear();
    // A scene with materials alone is imported too, without an empty record for entities.
    if (!scene.meshes.empty()) {
        KV_CreateEntityUndo* const undo = createCreateEntityUndo();
        transfer.addRecord(undo);
        ImportedMeshes imported;
        for (const KV_AsciiScene::Mesh& source : scene.meshes) {
            KV_LevelEntityTriMesh* const mesh = addMesh(*document, source, path, imported, *undo);
            // When a name comes twice in a file, meshes below it hang on the latest one before
            // them.
            imported[source.name.GetString()] = mesh;
            // Has to follow `addMesh`: `copyTo` reads how the mesh is turned in the world, which
            // depends on its parent and rotation.
            KV_TriMeshGeometry(source, materials, *document->getDocument()).copyTo(*mesh);
            selection.add(mesh);
        }
    }
    transfer.commit(this);
    return KV_DOCUMENT_CHANGED;
}

// --- refresh

// What hangs in a closed prefab is selected with it, but looks like all others of its kind.
static bool isRefreshed(const KV_LevelEntity* entity) {
    return entity->getEntityId() == KV_TYPE_TRI_MESH && !KV_HierarchyUtils::getParentPrefab(entity, false);
}

// `execute` counts on this: it does not ask again whether a document is open.
bool KV_RefreshTriMeshCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document && std::ranges::any_of(document->accessSelection()->getEntities(), isRefreshed);
}

using MeshesByName = std::multimap<R_StringI, KV_LevelEntityTriMesh*>; // in their files

// Takes the meshes by value, because those that are done are struck off; what is left at the end
// was not in the file. A file that cannot be read leaves its meshes as they were, and the other
// files still have their turn.
static void refresh(const CString& path, MeshesByName meshes, KV_EntityTransfer& transfer) {
    CString text;
    const auto say = [&](const char* format) {
        text.Format(format, platform::shownName(path).c_str());
        return text;
    };
    std::string content;
    if (!KV_readTextFile(path, content))
        return reportError(say("Triangle Mesh Refresh: couldn't open \"%s\""));
    KV_AsciiScene scene;
    CString error;
    if (!scene.read(std::move(content), error))
        return reportError(say("Triangle Mesh Refresh: Error occurred while reading file \"%s\""));

    // Brings in the materials of the whole scene, also those that no selected mesh uses.
    const std::vector<KV_Material*> materials = KV_addSceneMaterials(scene, transfer);
    for (const KV_AsciiScene::Mesh& source : scene.meshes) {
        const auto [first, last] = meshes.equal_range(source.name.GetString());
        if (first == last) continue;
        // Made once for all copies of the mesh in the level.
        const KV_TriMeshGeometry geometry(source, materials, *MFC_KavroDoc::getActiveLevelDocument());
        for (auto mesh = first; mesh != last; ++mesh) {
            // The record takes down the state of the mesh, so it must be made before `copyTo`
            // changes that.
            transfer.addRecord(R_new<KV_TriMeshGeometryUndo>(mesh->second));
            geometry.copyTo(*mesh->second);
        }
        // If the file has the name a second time, nothing is found for it, and the first one
        // counts.
        meshes.erase(first, last);
    }
    if (!meshes.empty())
        KV_OutputWindowController::instance().warning(
            say("Couldn't refresh all meshes; data was missing from file \"%s\""));
}

KV_CommandResult KV_RefreshTriMeshCommand::execute(KV_CommandParams*) {
    std::map<R_StringI, MeshesByName> files;
    for (KV_LevelEntity* entity : MFC_KavroDoc::getActive()->accessSelection()->getEntities())
        if (isRefreshed(entity)) {
            auto* const mesh = static_cast<KV_LevelEntityTriMesh*>(entity);
            files[mesh->getSourceFileName()].emplace(mesh->getSourceObjectName(), mesh);
        }
    KV_EntityTransfer transfer;
    for (const auto& [path, meshes] : files) refresh(path.c_str(), meshes, transfer);
    transfer.commit(this);
    return KV_DOCUMENT_CHANGED;
}
