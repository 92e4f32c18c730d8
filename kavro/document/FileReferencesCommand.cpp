/*
 * Lists the prefabs and textures that a level uses, then moves these references to other folders
 * and saves the level under its own moved path. The list comes first and changes nothing in the
 * level; the rest waits for a yes. The rules for the moves are the objects for moved folders, one
 * for prefabs and one for levels, and KV_moveTextures.
 */
#include "kavro/document/FileReferencesCommand.h"

#include "kavro/document/MovedFolders.h"
#include "kavro/framework/BusyCursor.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/framework/SharedFiles.h"
#include "kavro/framework/SystemPreferences.h"
#include "kavro/framework/TextDialogs.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "platform/services/Process.h"
#include "platform/services/Text.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityPrefab.h"

CString listFileReferences(const KV_Document& document) {
    CString text;
    // Gives one line for each prefab in the tree, so a type that is used five times is listed five
    // times. An empty line parts the prefabs from the textures.
    document.getLevel()->visitTree([&](const KV_LevelEntity* entity) {
        if (const auto* const prefab = dynamic_cast<const KV_LevelEntityPrefab*>(entity))
            text += platform::shownName(prefab->getPrefabType().c_str()) + "\r\n";
    });
    text += "\r\n";
    for (const KV_Texture& texture : document.getTextures()->list())
        text += platform::shownName(texture.name()) + "\r\n";
    return text;
}

// Beside the level, for as long as people need the list.
static void showList(const MFC_KavroDoc& document) {
    const CString text = listFileReferences(*document.getDocument());
    const CString folder = getDirectoryFromPath(document.GetPathName());
    const char* const name = "prefab_and_texture_files.txt";
    const std::string path = std::string(folder + "\\" + name);
    const std::string content = platform::readable(text);
    platform::ReplacingFile file;
    // A level that was never saved has no folder. Then, as after any failed step of writing, the
    // list is shown without a file; otherwise OK opens the file.
    if (folder.IsEmpty() || !file.open(path) || !file.write(content.data(), content.size()) || !file.commit())
        KV_showReport(text, name);
    else if (ErrorDialog(text).DoModal() == IDOK && !platform::openWithDesktop(path))
        AfxMessageBox(("Couldn't open " + platform::shownName(path) + ": " + platform::lastError()).c_str());
}

static void moveReferences(KV_Document& document) {
    const KV_BusyCursor busy;
    document.accessLevel()->visitTree([](KV_LevelEntity* entity) {
        auto* const prefab = dynamic_cast<KV_LevelEntityPrefab*>(entity);
        if (!prefab) return;
        // The copy is changed in place, and the prefab gets it only when the rule applied to it.
        if (CString type = prefab->getPrefabType().c_str(); KV_movedPrefabs.apply(type))
            prefab->setPrefabType(type.GetString());
    });
    KV_moveTextures(*document.accessTextures());
}

KV_CommandResult KV_ChangeFileReferencesCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!document) return KV_NOT_EXECUTED;
    showList(*document);
    if (AfxMessageBox("Replace the file names in the level and save the level?\n\nNew paths are:\n"
                      "X:\\Art\\PS2\\Levels\nX:\\Art\\PS2\\Levels\\Prefabs\nX:\\Art\\PS2\\Textures",
                      MB_YESNO) != IDYES)
        return KV_NOT_EXECUTED;

    // The references are moved without undo records, so the earlier ones are dropped before the
    // first change.
    document->getUndoStack()->clear();
    moveReferences(*document->getDocument());
    document->SetModifiedFlag(TRUE); // until it is saved
    CString path = document->GetPathName();
    // The references have been moved by now. If the path does not fit the rule, or the file there
    // may not be replaced, the level stays open, changed and unsaved.
    if (!KV_movedLevels.apply(path))
        KV_OutputWindowController::instance().warning("Document not saved; path doesn't begin with " +
                                                      platform::shownName(KV_movedLevels.from));
    else if (KV_mayReplace(path, {})) { // nobody has chosen this name, and the level there may be another one
        // The new folder may not exist yet, and saving needs it.
        platform::createFolders(platform::folderOf(std::string(path)));
        document->DoSave(path);
    }
    return KV_DONE;
}
