/*
 * Brings another level file, or only its materials, into the active level. The file is read once
 * from front to back: materials, lightmaps, preferences, root, entities. Each part must be read in
 * this order, even one that is not wanted, to reach the next. A KV_EntityTransfer accompanies the
 * loading and is committed as the last step under the command. The command itself adds the file
 * dialog and tells why an insertion failed.
 */
#include "kavro/document/InsertDocumentCommand.h"

#include "bedrock/MemoryFile.h"
#include "kavro/document/PlayerMerge.h"
#include "kavro/edits/EntityTransfer.h"
#include "kavro/framework/KavroApp.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/framework/SelectionUndo.h"
#include "platform/mfc/MessageBox.h"
#include "platform/services/DiskPath.h"
#include "platform/windows/Dialog.h"
#include "platform/windows/FileDialog.h"
#include "scenedoc/document/LoadScope.h"
#include "scenedoc/document/RecordVersion.h"
#include "scenedoc/entities/EntityFactory.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/fsm/FSMChangeManager.h"

// Of the other level's root only what hangs below it comes in. Messages that name it mean this one.
static void skipRoot(R_MemoryFile& file, KV_Document& document) {
    // Each entity starts with its type, and the first one after the preferences must be the level.
    int type;
    file >> type;
    if (type != KV_TYPE_LEVEL) R_throw<KV_Document_Exception_InvalidFileFormat>(type);
    // Made only to read past its data, and gone when the function returns.
    const std::unique_ptr<KV_LevelEntity> root(KV_EntityFactory::instance()->createEntity(type, &document));
    root->loadCommonEntityData(file);
    root->loadEntitySpecificData(file);
    // The identity is known only once the root is loaded, and must be in the map before the
    // entities that refer to it are read.
    KV_FSMChangeManager::g_mapLevelEntityDeSerialisationMap[root->getSavedIdentity()] =
        document.accessLevel();
}

// Three categories with ten materials count 13, so a new category without materials still makes a
// difference.
static int countMaterials(const KV_MaterialWrapper& materials) { // empty categories among them
    int count = materials.categories().count();
    for (const KV_MaterialsCategory& category : materials.categories()) count += category.numMaterials();
    return count;
}

KV_CommandResult insertDocument(const char* path, bool materialsOnly, KV_Command* command) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    // Counted before loading, to tell afterwards whether the file has brought anything new.
    const int known = countMaterials(*document.accessMaterials());
    R_MemoryFile file(path, R_MemoryFile::FileMethod);
    const int newer = KV_countNewerRecords();
    const KV_LoadScope scope(KV_LoadScope::PartOfLevel);
    KV_EntityTransfer transfer;
    if (!loadMaterialsFromMemoryFile(file, transfer, false)) return KV_NOT_EXECUTED;
    if (materialsOnly && countMaterials(*document.accessMaterials()) == known) {
        KV_OutputWindowController::instance().print("This level has all materials of " +
                                                    platform::shownName(path) + " already.");
        return KV_DONE;
    }
    if (!materialsOnly) {
        loadLightmapsFromMemoryFile(file, transfer);
        // Read to get past them and then dropped; this level keeps its own.
        KV_DocumentPreferences ofTheOther;
        ofTheOther.loadDocumentPreferences(file);
        skipRoot(file, *document.getDocument());
        // Recorded before the selection changes to what was inserted, so that undo can bring the
        // old one back.
        transfer.addRecord(createSelectionUndo());
        const std::optional<KV_Selection> inserted = loadEntitiesFromMemoryFile(file, transfer, {});
        if (!inserted) return KV_NOT_EXECUTED;
        selectOnly(*inserted);
        mergePlayers(*document.accessLevel(), transfer);
    }
    // The count has grown only if this file held newer records; earlier ones are in the first
    // number.
    if (KV_countNewerRecords() > newer)
        KV_OutputWindowController::instance().warning(
            "A newer editor has saved " + platform::shownName(path) +
            ". What that one has added to it is missing in this level.");
    transfer.commit(command);
    return KV_DOCUMENT_CHANGED;
}

bool KV_InsertDocumentCommand::canExecute() { return MFC_KavroDoc::getActive(); }

KV_CommandResult KV_InsertDocumentCommand::execute(KV_CommandParams*) {
    CFileDialog dialog(TRUE, nullptr, nullptr,
                       OFN_HIDEREADONLY | OFN_FILEMUSTEXIST | OFN_EXPLORER | OFN_ENABLESIZING,
                       "Kavro files|*.lv2|All Files (*.*)|*.*||", MFC_MainFrame::getInstance());
    KV_SystemPreferences& preferences = MFC_KavroApp::accessPreferences();
    dialog.m_ofn.lpstrInitialDir = preferences.getLevelDirectory();
    if (dialog.DoModal() != IDOK) return KV_NOT_EXECUTED;
    const CString path = dialog.GetPathName(), folder = getDirectoryFromPath(path);
    // Remembered even if the insertion fails afterwards.
    if (!folder.IsEmpty()) preferences.setLevelDirectory(folder);

    const CWaitCursor wait;
    // Stands for failures that return without an exception; an exception replaces it with its own
    // message.
    CString reason = "A part of it cannot be made.";
    try {
        const KV_CommandResult result = insertDocument(path, m_materialsOnly, this);
        if (result != KV_NOT_EXECUTED) return result;
    } catch (const R_Exception* error) {
        reason = error->getErrorMessage();
    }
    AfxMessageBox("Couldn't insert " + platform::shownName(path) + "\n\n" + reason);
    return KV_NOT_EXECUTED;
}
