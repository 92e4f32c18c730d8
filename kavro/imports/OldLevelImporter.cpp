/*
 * Asks for an old level and a new name, converts the one into the other and opens the result.
 * `run` leads through the two dialogs; `convert` works in memory, tries the result out and then
 * writes it. A `CException` on that way ends as a line in the output window and a false result, so
 * `run` opens nothing after a failure.
 */
#include "kavro/imports/OldLevelImporter.h"

#include "bedrock/MemoryFile.h"
#include "kavro/framework/KavroApp.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/imports/OldLevel.h"
#include "platform/mfc/MessageBox.h"
#include "platform/services/DiskPath.h"
#include "platform/services/MessageBox.h"
#include "platform/windows/FileDialog.h"
#include "scenedoc/fsm/FSMChangeManager.h"

#include <utility>

// Whether the converted level opens is found out before it replaces anything. What there is to say about it
// the user hears when it is opened for him.
static void checkLevel(const R_MemoryFile& level) {
    // Answers message boxes with their default while the trial runs. The destructor puts the outer
    // hook back, also when `load` throws.
    struct Silence {
        platform::MessageBoxHook outer = platform::setMessageBoxHook(
            [](const platform::Message& message) { return message.defaultAnswer; });
        ~Silence() { platform::setMessageBoxHook(std::move(outer)); }
    } const silence;
    R_MemoryFile copy(level.getAddress(), level.getSize(), false);
    // A `CException` from here passes on to `convert`, before the target path has been used.
    KV_Document().load(copy);
}

bool KV_OldLevelImporter::convert(const CString& from, const CString& to) {
    CString firstMesh;
    KV_OutputWindowController& output = KV_OutputWindowController::instance();
    try {
        R_MemoryFile level(8192u);
        KV_convertOldLevel(from, level, firstMesh);
        checkLevel(level);
        R_MemoryFile file(0x80000u, to);
        file.write(level.getAddress(), level.getSize());
        // Both calls stand inside the `try`, so that a `CException` from them still makes the
        // result false.
        file.waitForDisk();
        file.destruct();
    } catch (const CException* error) {
        char reason[512] = "";
        error->GetErrorMessage(reason, sizeof reason);
        output.error("Old level import failed from file " + platform::shownName(from) + ": " + reason);
        return false;
    }
    // A level cut short is no failure: it has been written, and `run` opens it.
    if (!firstMesh.IsEmpty())
        output.warning("The old level was read up to the mesh " + firstMesh +
                       ", which cannot be converted. That mesh and all behind it are missing.");
    return true;
}

bool KV_OldLevelImporter::run() {
    KV_SystemPreferences& preferences = MFC_KavroApp::accessPreferences();
    CFileDialog open(TRUE, "lvl", nullptr,
                     OFN_FILEMUSTEXIST | OFN_HIDEREADONLY | OFN_EXPLORER | OFN_ENABLESIZING,
                     "Old Kavro files (*.lvl)|*.lvl||");
    open.m_ofn.lpstrTitle = "Select file to import";
    // Who keeps old levels in a place of their own finds the new ones where they were.
    CString& start =
        (preferences.importDir.current.IsEmpty() ? preferences.levelDir : preferences.importDir).current;
    // The dialog gets a pointer into `start`, which is therefore changed after `DoModal` has
    // returned.
    open.m_ofn.lpstrInitialDir = start;
    if (open.DoModal() != IDOK) return false;
    if (const CString folder = getDirectoryFromPath(open.GetPathName()); !folder.IsEmpty()) start = folder;

    CFileDialog save(FALSE, "lv2", nullptr, OFN_OVERWRITEPROMPT | OFN_HIDEREADONLY,
                     "Kavro files (*.lv2)|*.lv2||");
    save.m_ofn.lpstrTitle = "Select name for converted file";
    save.m_ofn.lpstrInitialDir = preferences.getLevelDirectory();
    if (save.DoModal() != IDOK) return false;
    {
        // The block ends the wait cursor before the document opens, which may bring up messages.
        const CWaitCursor wait;
        if (!convert(open.GetPathName(), save.GetPathName())) return false;
    }
    return AfxGetApp()->OpenDocumentFile(save.GetPathName()) != nullptr;
}

KV_CommandResult KV_ImportOldLevelCommand::execute(KV_CommandParams*) {
    const bool imported = KV_OldLevelImporter().run();
    // Also runs when a dialog was cancelled or the conversion failed.
    KV_FSMChangeManager::instance()->updateMessages();
    return imported ? KV_DONE : KV_NOT_EXECUTED;
}
