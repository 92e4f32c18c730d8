/*
 * Puts new prefab instances into the level, from files that come with the call or are chosen in
 * the dialog. The place, the files and the shared database are settled first, so a cancelled
 * dialog changes nothing in the level. Then one undoable change sends the files one by one through
 * placePrefab(), which creates the instance, hangs it in its room and fills it. The first file
 * that fails ends the change with false; otherwise the new instances become the selection.
 */
#include "kavro/commands/prefabs/PlacePrefabCommand.h"

#include "kavro/commands/prefabs/PrefabManagerDlg.h"
#include "kavro/edits/EntityUndo.h"
#include "kavro/edits/PrefabRefresh.h"
#include "kavro/edits/PrefabUpdater.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/rendering/Grid.h"
#include "platform/mfc/MessageBox.h"
#include "scenedoc/document/SharedDB.h"
#include "scenedoc/entities/EntityFactory.h"
#include "scenedoc/entities/LevelEntityPrefab.h"

#include <algorithm>

bool KV_PlacePrefabCommand::canExecute() { return MFC_KavroDoc::getActive() != nullptr; }

KV_CommandResult KV_PlacePrefabCommand::execute(KV_CommandParams* params) {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    const bool isGiven = params->files;
    // On its way to the dialog the mouse moves on.
    const M_Vector3d place = params->position ? *params->position : document->getGrid()->getCursorPoint();
    std::vector<CString> files;
    if (isGiven) {
        files = *params->files;
    } else {
        MFC_PrefabManagerDlg dialog(true);
        if (dialog.DoModal() != IDOK) return KV_NOT_EXECUTED;
        for (int i = 0; i < dialog.getSelectedCount(); ++i) {
            std::string path;
            dialog.getSelectedPath(i, path);
            files.emplace_back(path.c_str());
        }
    }
    if (files.empty()) return KV_NOT_EXECUTED;
    if (!KV_SharedDB::instance() && !KV_SharedDB::createInstance()) {
        AfxMessageBox("Can't place prefab, because shared database is not set!");
        return KV_NOT_EXECUTED;
    }

    return document->getPrefabState()->change(this, "Prefab placing failed.", [&] {
        // Pushed while still empty and filled through the pointer, so the stack already knows the
        // instances made before a later file fails.
        KV_CreateEntityUndo* const undo = createCreateEntityUndo();
        undo->reserve(static_cast<int>(files.size()));
        document->getUndoStack()->push(undo);
        {
            // One refresh serves all files. The block ends its life before the selection is
            // changed. Files that came with the call are not aligned, even if the command aligns.
            KV_PrefabRefresh refresh(document);
            if (!std::ranges::all_of(files, [&](const CString& file) {
                    return placePrefab(file, undo, refresh, place, m_aligned && !isGiven);
                }))
                return false;
        }
        KV_Selection& selection = *document->accessSelection();
        selection.clear();
        for (KV_LevelEntity* prefab : undo->getEntities()) selection.addSubTrees(true, prefab);
        return true;
    });
}

bool KV_PlacePrefabCommand::placePrefab(const CString& path, KV_CreateEntityUndo* undo,
                                        KV_PrefabRefresh& refresh, const M_Vector3d& place, bool aligned) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    std::unique_ptr<KV_LevelEntityPrefab> made(static_cast<KV_LevelEntityPrefab*>(
        KV_EntityFactory::instance()->createEntity(KV_TYPE_PREFAB, document.getDocument())));
    if (!made) return false;
    made->accessGeneralProperties()->gameplayCritical = false;
    made->setPrefabType(path.GetString());
    // Until the file has passed the check, the unique_ptr owns the instance and deletes it on
    // return. After release() it belongs to the undo and the room.
    if (CString message; !document.getPrefabState()->checkPrefabFile(made.get(), message)) {
        AfxMessageBox(message, MB_OK | MB_ICONSTOP);
        return false;
    }

    KV_LevelEntityPrefab* const prefab = made.release();
    undo->addEntity(prefab);
    // Set twice on purpose: findParentRoom() needs the place in the world, while a child's
    // position is relative to its parent. In a room that is just moved by (100, 0, 0), the place
    // (130, 0, 50) becomes (30, 0, 50).
    prefab->setPosition(place);
    KV_LevelEntity* const parent = findParentRoom(prefab);
    parent->add(prefab, true);
    prefab->setPosition(parent->worldToObject(place));
    if (aligned) { // it stands on the plane, and the room may be turned
        // The grid's third axis becomes the prefab's second. Swapping two axes alone would mirror
        // it, so the other one is negated: the unit basis gives (1, 0, 0), (0, 0, 1), (0, -1, 0).
        // The inverse rotation of the room then cancels its turn.
        const M_Matrix3d& basis = document.getGrid()->basis;
        prefab->setRotation(M_Matrix3d(basis[0], basis[2], -basis[1]) * parent->getInverseWorldRotation());
    }
    prefab->createPrefabContent();
    prefab->setEditable(false);
    return refresh.refresh(prefab, true);
}
