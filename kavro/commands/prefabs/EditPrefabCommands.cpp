/*
 * Opens a closed prefab for editing, and closes it again by writing its content to a file. Both
 * commands work on the first selected entity and make their changes inside the updater's change(),
 * with undo records pushed as they go. Closing first checks the content, settles the file and asks
 * about welding, and only then touches the level. Afterwards other instances of the same type are
 * read anew, and entities that send messages to something outside are listed in the output window.
 */
#include "kavro/commands/prefabs/EditPrefabCommands.h"

#include "bedrock/System.h"
#include "kavro/edits/HideUndo.h"
#include "kavro/edits/MeshRepair.h"
#include "kavro/edits/PrefabRefresh.h"
#include "kavro/edits/PrefabUndo.h"
#include "kavro/edits/PrefabUpdater.h"
#include "kavro/framework/KavroApp.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/framework/SharedFiles.h"
#include "platform/mfc/MessageBox.h"
#include "platform/windows/FileDialog.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityPrefab.h"

#include <algorithm>

// The selected instance, which may have others selected behind it.
static KV_LevelEntityPrefab* firstSelectedPrefab() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    // An entity of another kind gives null as well, so callers need to check only that.
    if (!document || document->accessSelection()->getCount() == 0) return nullptr;
    return dynamic_cast<KV_LevelEntityPrefab*>(document->accessSelection()->getEntities().front());
}

// --- opening

bool KV_StartPrefabEditingCommand::canExecute() {
    // Opening needs the prefab to be the only thing selected, whereas closing is content with it
    // being the first.
    const KV_LevelEntityPrefab* const prefab = firstSelectedPrefab();
    return prefab && !prefab->isEditable() &&
           MFC_KavroDoc::getActive()->accessSelection()->getOnly() == prefab;
}

KV_CommandResult KV_StartPrefabEditingCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    KV_LevelEntityPrefab* const prefab = firstSelectedPrefab();
    KV_PrefabUpdater& updater = *document->getPrefabState();
    return updater.change(this, "Prefab refreshing failed.", [&] {
        // What it shows now is not what is in the file: written over that, it would destroy it.
        if (m_master && !updater.refreshPrefab(prefab, false)) return false;
        KV_SetPrefabEditableUndo* const undo = KV_SetPrefabEditableUndo::create();
        // The record holds the state to go back to, which is closed, and is pushed before the
        // prefab is opened.
        undo->prefab = prefab;
        undo->editable = false;
        document->getUndoStack()->push(undo);
        prefab->setEditable(true);
        return true;
    });
}

// --- closing

bool KV_StopPrefabEditingCommand::canExecute() {
    const KV_LevelEntityPrefab* const prefab = firstSelectedPrefab();
    return prefab && prefab->isEditable();
}

const char* KV_StopPrefabEditingCommand::getRefusal() const {
    return "Select a prefab that is open. A click into it takes one of its parts: "
           "it stands above them in the tree.";
}

// Why the content cannot be written; null when it can.
static const char* findObstacle(KV_LevelEntity* content) {
    // An empty prefab is reported first, and otherwise the first portal or prefab found in the
    // tree decides the message.
    if (!content || content->getChildren().empty())
        return "Prefab is empty. What belongs to it lies in its node \"prefab\": drag it there in the tree.";
    for (KV_PreIterator i = content->createIterator(); !i.end(); ++i) {
        if ((*i)->getEntityId() == KV_TYPE_PORTAL) return "Cannot save a prefab that contains portals.";
        if ((*i)->getEntityId() == KV_TYPE_PREFAB) return "Prefabs in prefabs are not allowed.";
    }
    return nullptr;
}

// What is hidden would be so in the file too. Null when nothing is.
static KV_HideUndo* showAll(KV_LevelEntityPrefab* prefab) {
    KV_HideUndo* const undo = createHideUndo(false);
    // Only entities that were hidden are recorded, so undo hides just these again.
    prefab->visitTree([&](KV_LevelEntity* entity) {
        if (entity->isVisible()) return;
        changeVisibility(entity, true);
        undo->addEntity(entity);
    });
    if (undo->hasEntities()) return undo;
    undo->destroy();
    return nullptr;
}

// A lever whose door has stayed outside. The next level may have none of that name, or another one.
static void warnOfMessagesThatLeave(const KV_LevelEntityPrefab& prefab) {
    // A message without a target, the prefab itself, whatever lies in it and the player do not
    // count as outside.
    const auto isOutside = [&](const KV_LevelEntity* entity) {
        return entity && entity != &prefab && !entity->isParent(&prefab) &&
               entity->getEntityId() != KV_TYPE_PLAYER;
    };
    prefab.getPrefabContent()->visitTree([&](const KV_LevelEntity* entity) {
        const KV_LevelEntity* outside = nullptr;
        const auto look = [&](const KV_LevelEntity* named) {
            // Keeps the first one found, so an entity gets at most one warning however many of its
            // messages leave the prefab.
            if (!outside && isOutside(named)) outside = named;
        };
        if (entity->hasFSM())
            entity->getFSM()->forEachMessage([&](const E_FSM::Message& message) {
                if (message.isCommentMessage()) return;
                look(message.m_pTarget);
                for (const KV_LevelEntity* argument : message.m_argumentEntities) look(argument);
            });
        if (outside)
            KV_OutputWindowController::instance().warning(
                R_STR("%s speaks to %s, which is no part of the prefab. Other levels may lack it.",
                      entity->getQualifiedName().c_str(), outside->getQualifiedName().c_str()));
    });
}

// Their boxes are made anew when `types` is undone, after their content is back.
static void refreshOthers(const KV_LevelEntityPrefab* saved, KV_ChangePrefabTypeUndo& types) {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    // Gathered before any of them is refreshed, so that the iterator does not walk through a tree
    // that is changing. The types compared are those after saving, when the saved prefab may
    // already have a new one.
    std::vector<KV_LevelEntityPrefab*> others;
    for (KV_PreIterator i = document->accessLevel()->createIterator(); !i.end(); ++i)
        if (auto* const prefab = dynamic_cast<KV_LevelEntityPrefab*>(*i);
            prefab && prefab != saved && prefab->getPrefabType() == saved->getPrefabType())
            others.push_back(prefab);
    KV_PrefabRefresh refresh(document);
    // Stops at the first failure, and the instances after it keep their old content. This is only
    // reported in the output window and does not take back the saving.
    if (!std::ranges::all_of(others, [&](KV_LevelEntityPrefab* prefab) {
            types.add(prefab, prefab->getPrefabType());
            return refresh.refresh(prefab, false);
        }))
        KV_OutputWindowController::instance().error("Prefab refreshing failed.");
}

KV_CommandResult KV_StopPrefabEditingCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    KV_PrefabUpdater& updater = *document->getPrefabState();
    KV_UndoStack& undoStack = *document->getUndoStack();
    KV_Selection& selection = *document->accessSelection();
    KV_LevelEntityPrefab* const prefab = firstSelectedPrefab();
    // Everything that can still be declined comes before change(), so that leaving here has
    // altered nothing.
    if (const char* const obstacle = findObstacle(prefab->accessPrefabContent())) {
        AfxMessageBox(obstacle, MB_OK | MB_ICONSTOP);
        return KV_NOT_EXECUTED;
    }
    CString type = prefab->getPrefabType().c_str(), path;
    // A prefab that has no type yet has no file either, so it is asked for a name as with saving
    // under another one.
    if (m_saveAs || type.IsEmpty()) {
        if (type.IsEmpty()) type = prefab->getName();
        if (!askPrefabFileName(type)) return KV_NOT_EXECUTED;
        path = type;
    } else {
        // The folder is read again, since files may have come or gone since the last look.
        updater.accessFolder().lookAgain();
        path = updater.accessFolder().find(prefab->getPrefabType()).c_str();
        if (!KV_mayReplace(path, prefab->getSource().file)) return KV_NOT_EXECUTED;
    }
    float tolerance = 0;
    const bool weld = askWeldTolerance(tolerance);

    CString error;
    const KV_CommandResult result = updater.change(this, "Prefab saving failed.", [&] {
        // The order matters from here on: hidden parts are shown before the prefab is closed and
        // written, and its old type is recorded before the new one is set.
        selection.clear(); // it may name what welding removes
        undoStack.push(showAll(prefab));
        updater.closePrefab(prefab);
        KV_ChangePrefabTypeUndo* const types = KV_ChangePrefabTypeUndo::create();
        undoStack.push(types);
        types->add(prefab, prefab->getPrefabType());
        prefab->setPrefabType(type.GetString());
        try {
            updater.savePrefab(prefab, path, weld, tolerance);
            MFC_KavroDoc::stepBusyCursor();
            // Saving under another name leaves the other instances with their old type and file.
            if (!m_saveAs) refreshOthers(prefab, *types);
            return true;
        } catch (const R_Exception* thrown) {
            // Kept until change() is over, and shown to the user only then.
            error = thrown->getErrorMessage();
            return false;
        }
    });
    if (result == KV_NOT_EXECUTED) {
        AfxMessageBox(error, MB_OK | MB_ICONSTOP);
        return result;
    }
    selection.add(prefab);
    warnOfMessagesThatLeave(*prefab);
    return result;
}

// The path holds the suggested name on entry and the chosen one on success. When the user cancels,
// it stays as it was.
bool KV_StopPrefabEditingCommand::askPrefabFileName(CString& path) {
    KV_SystemPreferences& preferences = MFC_KavroApp::accessPreferences();
    // The dialog itself asks before an existing file is taken, and this way of saving makes no
    // call to KV_mayReplace.
    CFileDialog dialog(FALSE, "pre", path, OFN_HIDEREADONLY | OFN_OVERWRITEPROMPT,
                       "Kavro Prefab files (*.pre)|*.pre||");
    dialog.m_ofn.lpstrInitialDir = preferences.getPrefabDirectory();
    if (dialog.DoModal() != IDOK) return false;
    path = dialog.GetPathName();
    // Remembered as the folder where the next such dialog begins.
    if (const CString folder = getDirectoryFromPath(path); !folder.IsEmpty())
        preferences.setPrefabDirectory(folder);
    return true;
}
