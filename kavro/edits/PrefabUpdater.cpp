/*
 * Prefab content goes from files into the level through KV_PrefabRefresh, and back through
 * savePrefab(), with undo records for what changes on the way. Changes that must succeed as a
 * whole run inside change(), which cancels its undo step when the action fails. The instance's
 * source keeps the stamp of its file, and it is compared before a file is replaced, so it has to
 * be renewed after each write. The material functions at the end only find instances and ask the
 * user; they change nothing themselves.
 */
#include "kavro/edits/PrefabUpdater.h"

#include "bedrock/System.h"
#include "kavro/edits/EntityProperties.h"
#include "kavro/edits/MeshRepair.h"
#include "kavro/edits/PrefabFile.h"
#include "kavro/edits/PrefabRefresh.h"
#include "kavro/edits/PrefabUndo.h"
#include "kavro/framework/BusyCursor.h"
#include "kavro/framework/DisplayFilter.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/framework/SharedFiles.h"
#include "kavro/rendering/RenderingContext.h"
#include "platform/mfc/MessageBox.h"
#include "platform/services/DiskPath.h"
#include "platform/windows/CmdTarget.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"

#include <algorithm>
#include <map>
#include <memory>

namespace {

class NoPrefabFile : public R_Exception {
public:
    explicit NoPrefabFile(const char* path) {
        setError("\"%s\" is no prefab file. It stays as it is: save the prefab under another name.",
                 platform::shownName(path).c_str());
    }
};

class NewerPrefabFile : public R_Exception {
public:
    explicit NewerPrefabFile(const char* path) {
        setError(
            "A newer editor has saved \"%s\". What that one has added to it would be lost: save the prefab "
            "under another name.",
            platform::shownName(path).c_str());
    }
};

// Undo records end through destroy(). This lets a unique_ptr own one until the undo stack takes
// it.
struct Discard {
    void operator()(KV_UndoOperation* record) const { record->destroy(); }
};

// Looks at the entity's own polygons or triangles and not at its children, so callers have to walk
// the tree themselves. Other kinds of entities give false.
bool usesAny(const KV_LevelEntity* entity, const std::set<KV_Material*>& materials) {
    const auto isUsed = [&](const auto& surface) { return materials.count(surface.getMaterial()) != 0; };
    if (const auto* const mesh = dynamic_cast<const KV_Mesh*>(entity))
        return std::any_of(mesh->m_polygons.begin(), mesh->m_polygons.end(), isUsed);
    if (const auto* const mesh = dynamic_cast<const KV_LevelEntityTriMesh*>(entity))
        return std::ranges::any_of(mesh->getTriangles(), isUsed);
    return false;
}

} // namespace

void KV_PrefabUpdater::setLocatedPrefab(const std::string& path) {
    m_locatedPrefab = path;
    if (KV_RenderingContext* const context = MFC_KavroDoc::getActive()->getRenderingContext())
        context->markPrefabs(path.c_str());
    if (!path.empty()) MFC_DisplayFilterDlg::instance().show(&KV_DisplayFilter::LocatorIcons);
}

KV_CommandResult KV_PrefabUpdater::change(KV_Command* command, const char* failure,
                                          const std::function<bool()>& act) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    const KV_BusyCursor busy;
    KV_UndoScope step(document.getUndoStack(), command);
    // Goes in before anything that `act` pushes. Undone in reverse, it comes last, when the
    // entities that were selected are back.
    document.getUndoStack()->pushSelectionUndo();
    if (act()) return KV_DOCUMENT_CHANGED;
    step.cancel();
    KV_OutputWindowController::instance().error(failure);
    return KV_NOT_EXECUTED;
}

// --- reading

bool KV_PrefabUpdater::refreshPrefab(KV_LevelEntityPrefab* prefab, bool takeName) {
    return KV_PrefabRefresh(MFC_KavroDoc::getActive()).refresh(prefab, takeName);
}

KV_CommandResult KV_PrefabUpdater::refreshPrefabs(const std::vector<KV_LevelEntityPrefab*>& prefabs,
                                                  KV_Command* command, const char* failure,
                                                  const std::function<bool(KV_LevelEntityPrefab*)>& prepare) {
    // One KV_PrefabRefresh serves all instances, so that they share its walk over the level. The
    // loop stops at the first failure, and change() then takes back the instances that were
    // already done.
    return change(command, failure, [&] {
        MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
        KV_ChangePrefabTypeUndo* const types = KV_ChangePrefabTypeUndo::create();
        // Pushed while still empty, so that a failure halfway is undone with the entries made up
        // to then. The stack has the record from here on, and `types` only adds to it.
        document->getUndoStack()->push(types);
        KV_PrefabRefresh refresh(document);
        return std::ranges::all_of(prefabs, [&](KV_LevelEntityPrefab* prefab) {
            // The type is noted before prepare() runs, since that may give the instance another
            // one.
            types->add(prefab, prefab->getPrefabType());
            // An instance that prepare() leaves out counts as a success and does not stop the
            // others.
            return !prepare(prefab) || refresh.refresh(prefab, false);
        });
    });
}

void KV_PrefabUpdater::closePrefab(KV_LevelEntityPrefab* prefab) {
    if (!prefab->isEditable()) return;
    KV_SetPrefabEditableUndo* const undo = KV_SetPrefabEditableUndo::create();
    undo->prefab = prefab;
    undo->editable = true;
    MFC_KavroDoc::getActive()->getUndoStack()->push(undo);
    prefab->setEditable(false);
}

// The message is written only when the answer is false. An empty type is caught first, because
// there is no path to look for.
bool KV_PrefabUpdater::checkPrefabFile(const KV_LevelEntityPrefab* prefab, CString& message) {
    const R_StringI& type = prefab->getPrefabType();
    if (type.empty())
        message = "Couldn't load prefab";
    else if (!platform::fileInfo(m_folder.find(type)))
        message.Format("Loading of prefab of type %s failed; prefab file doesn't exist",
                       platform::shownName(type.c_str()).c_str());
    else
        return true;
    return false;
}

// --- writing

void KV_PrefabUpdater::savePrefab(KV_LevelEntityPrefab* prefab, const CString& path, bool weld,
                                  float tolerance) {
    // Both refusals come before welding and writing, so a refused save leaves the level and the
    // file alone. The second one concerns only a file whose stamp equals that of the newer file
    // this instance was read from; another path can be written.
    if (!KV_mayHoldPrefab(path)) R_throw<NoPrefabFile>(path.GetString());
    if (prefab->getSource().isNewer && platform::fileStamp(path.GetString()) == prefab->getSource().file)
        R_throw<NewerPrefabFile>(path.GetString());
    // Welding changes the meshes in the level itself, before they are written, so that the
    // instance and its file hold the same geometry.
    if (weld)
        for (KV_PreIterator i = prefab->createIterator(); !i.end(); ++i)
            if (auto* const mesh = dynamic_cast<KV_LevelEntityMesh*>(*i)) fixMeshGeometry(mesh, tolerance);
    // The record stays out of the undo stack until the file is complete. If the backup or the
    // writing throws, Discard destroys it, and its destructor removes a backup that was made.
    std::unique_ptr<KV_SavePrefabUndo, Discard> undo(KV_SavePrefabUndo::create());
    undo->backUpFile(path.GetString());
    KV_writePrefabFile(*prefab, path);
    // Must follow the writing: undo() compares this stamp to notice that somebody has saved the
    // file since.
    undo->setWritten();
    MFC_KavroDoc::getActive()->getUndoStack()->push(undo.release());
    setSource(prefab, {platform::fileStamp(path.GetString())});
}

void KV_PrefabUpdater::setSource(KV_LevelEntityPrefab* prefab, const KV_PrefabSource& source) {
    auto* const undo = R_new<KV_PrefabSourceUndo>();
    undo->entity = prefab;
    // The former source has to be read before setSource() replaces it below.
    undo->properties = prefab->getSource();
    MFC_KavroDoc::getActive()->getUndoStack()->push(undo);
    prefab->setSource(source);
}

void KV_PrefabUpdater::savePrefabTypes(const std::vector<KV_LevelEntityPrefab*>& prefabs) {
    if (prefabs.empty()) return;
    float tolerance = 0;
    const bool weld = askWeldTolerance(tolerance);
    // Types that were met, with the source that further instances of the same type take over. For
    // instances of types A, A and B, the first A and B are written, and the second A only gets the
    // source of the first. A type that was skipped or failed stays in the map with its old source,
    // so it is not tried again.
    std::map<R_StringI, KV_PrefabSource> written;
    for (KV_LevelEntityPrefab* prefab : prefabs) {
        const auto [type, isNew] = written.try_emplace(prefab->getPrefabType(), prefab->getSource());
        if (!isNew) { // it has the same content, and the same change
            setSource(prefab, type->second);
            continue;
        }
        const std::string path = m_folder.find(prefab->getPrefabType());
        if (!KV_mayReplace(path.c_str(), prefab->getSource().file)) continue;
        try {
            savePrefab(prefab, path.c_str(), weld, tolerance);
            // savePrefab() has just renewed the source. Without this line later instances would
            // get the stamp from before the writing.
            type->second = prefab->getSource();
        } catch (const R_Exception* error) {
            AfxMessageBox(error->getErrorMessage()); // the others can be written all the same
        }
    }
}

// --- materials

void KV_PrefabUpdater::findPrefabsUsingMaterials(const std::set<KV_Material*>& materials,
                                                 std::vector<KV_LevelEntityPrefab*>& result) {
    // Appends to `result` without clearing it. The inner walk goes through everything below an
    // instance, so a prefab that contains another one is found through the inner one's meshes too,
    // and both are listed, the outer one first.
    KV_KavroLevel* const level = MFC_KavroDoc::getActive()->accessLevel();
    for (KV_PreIterator i = level->createIterator(); !i.end(); ++i) {
        auto* const prefab = dynamic_cast<KV_LevelEntityPrefab*>(*i);
        if (!prefab || prefab->getPrefabType().empty())
            continue; // a new one has no file yet that could follow
        KV_PreIterator inside = prefab->createIterator();
        while (!inside.end() && !usesAny(*inside, materials)) ++inside;
        if (!inside.end()) result.push_back(prefab);
    }
}

bool KV_PrefabUpdater::confirmMaterialChange(const std::set<KV_Material*>& materials,
                                             std::vector<KV_LevelEntityPrefab*>& result) {
    {
        // The block ends the wait cursor before the message box opens.
        const CWaitCursor wait;
        findPrefabsUsingMaterials(materials, result);
    }
    // With nothing in the list the user is not asked and the change may go on. The list stays
    // filled after a cancel, so callers must go by the returned value.
    return result.empty() ||
           AfxMessageBox("Warning: Some prefabs are using this material. All them will be closed, saved with "
                         "material changes and refreshed. You will lose lightmaps and possible unsaved "
                         "changes in these prefabs.",
                         MB_OKCANCEL) == IDOK;
}
