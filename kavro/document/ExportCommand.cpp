/*
 * Exports the active level, or its selection, to an LDB file with zoneforge. canExecute finds what
 * stands in the way, and execute relies on it for an active document. It then checks the rooms,
 * asks for a file, builds arguments like those of a command line and runs the export. Meanwhile
 * zoneforge reports through callbacks to the output window and asks through another whether Escape
 * was pressed.
 */
#include "kavro/document/ExportCommand.h"

#include "bedrock/File.h"
#include "bedrock/System.h"
#include "kavro/framework/KavroApp.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/rendering/RenderingContext.h"
#include "platform/services/Files.h"
#include "platform/windows/Dialog.h"
#include "platform/windows/FileDialog.h"
#include "platform/windows/Keys.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "zoneforge/errordialog/ErrorDialog.h"
#include "zoneforge/export/Zoneforge.h"

namespace {

void onExportVerbose(const char* text) { KV_OutputWindowController::instance().print(text); }
bool isEscapePressed() {
    KV_OutputWindowController::instance().showLastRows(); // which tell of the key
    return wasPressedMeanwhile(VK_ESCAPE);
}

} // namespace

// The name is picked from the parameters, since the base class is built before the members are
// set. Without gameplayCritical it is one of the two LDB names; with both flags it is "Export
// Selection Gameplay Critical".
KV_ExportLDBCommand::KV_ExportLDBCommand(bool selectionOnly, bool gameplayCritical)
    : KV_Command(!gameplayCritical ? selectionOnly ? "Export Selection as LDB" : "Export Level as LDB"
                 : selectionOnly   ? "Export Selection Gameplay Critical"
                                   : "Export Level Gameplay Critical"),
      m_selectionOnly(selectionOnly), m_gameplayCritical(gameplayCritical) {}

bool KV_ExportLDBCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    const CString& database = MFC_KavroApp::accessPreferences().getSharedDBPath();
    // The first obstacle found wins. The document is tested before its selection, which could not
    // be asked for without one.
    const char* const obstacle = !document            ? "No active document!"
                                 : database.IsEmpty() ? "The Shared DB path has not been set!"
                                 : m_selectionOnly && document->accessSelection()->getCount() == 0
                                     ? "Can't export an empty selection!"
                                     : nullptr;
    m_shortHelp = obstacle          ? obstacle
                  : m_selectionOnly ? "Exports the selected entities as LDB."
                                    : "Exports the level as LDB.";
    return !obstacle;
}

std::string KV_ExportLDBCommand::chooseFile() const {
    KV_SystemPreferences& preferences = MFC_KavroApp::accessPreferences();
    CFileDialog dialog(FALSE, "ldb", nullptr, OFN_HIDEREADONLY | OFN_EXPLORER | OFN_ENABLESIZING,
                       "LDB Level files (*.ldb)|*.ldb||", MFC_MainFrame::getInstance());
    dialog.m_ofn.lpstrTitle = "Select file name to export to";
    dialog.m_ofn.lpstrInitialDir = preferences.getExportDirectory();
    // Comes back after a read-only choice until the user picks another file or gives up.
    while (dialog.DoModal() == IDOK) {
        const CString path = dialog.GetPathName(), folder = getDirectoryFromPath(path);
        // Remembered before the file is checked, so the folder of a refused choice is kept too. A
        // path without a folder is stored whole.
        preferences.setExportDirectory(folder.IsEmpty() ? path : folder);
        const auto old = platform::fileInfo(std::string(path));
        // A file that does not exist yet has no information and is accepted.
        if (!old || !old->readOnly) return std::string(path);
        AfxMessageBox("The file you selected is read-only! Please try again!");
    }
    return {};
}

std::vector<std::string> KV_ExportLDBCommand::makeArguments(const KV_Document& document,
                                                            const std::string& file) const {
    // The file comes first, then the switches, then the level's own parameters. A gameplay
    // critical export of a selection gives the file, -v, -p, -c and whatever the level adds.
    std::vector<std::string> arguments = {file, "-v"};
    if (m_selectionOnly) arguments.emplace_back("-p");
    if (m_gameplayCritical) arguments.emplace_back("-c");
    for (const std::string& parameter : zoneforge::getLevelParameters(document))
        arguments.push_back(parameter);
    return arguments;
}

KV_CommandResult KV_ExportLDBCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& editorDocument = *MFC_KavroDoc::getActive();
    KV_Document& document = *editorDocument.getDocument();
    // Lives until the function returns, so it covers the dialogs and the export on every way out.
    const KV_RenderingPause pause;
    if (std::string obstacle;
        !KV_HierarchyUtils::canExportLevelOrSelection(&document, m_selectionOnly, obstacle)) {
        // The message box names the obstacle; the output window lists the entities behind it, one
        // warning each.
        for (const std::string& line :
             KV_HierarchyUtils::describeEntitiesWithoutRoom(&document, m_selectionOnly))
            KV_OutputWindowController::instance().warning(line.c_str());
        AfxMessageBox(obstacle.c_str());
        return KV_NOT_EXECUTED;
    }
    if (editorDocument.GetPathName().IsEmpty()) {
        AfxMessageBox("The level was never saved. Save it first, then export it.");
        return KV_NOT_EXECUTED;
    }
    const std::string file = chooseFile();
    if (file.empty()) return KV_NOT_EXECUTED;
    // Levels name materials by their places in it.
    if (MFC_KavroApp* const app = MFC_KavroApp::getInstance()) app->updateSharedDatabase();
    // The level's own parameters may ask for lightmaps and a report, which have no folder in their names.
    const std::string folder = platform::folderOf(file);
    platform::createFolder(folder); // somebody may have typed a new one
    // Has to follow the creation of the folder, which must exist before it can become the current
    // one.
    const R_FileDirectoryChange besideTheLevel(folder.c_str());

    const std::vector<std::string> arguments = makeArguments(document, file);
    // These point into the strings of arguments, which must therefore stay unchanged until
    // exportLevel has returned.
    std::vector<const char*> texts;
    for (const std::string& argument : arguments) texts.push_back(argument.c_str());
    const CWaitCursor wait;
    zoneforge::prepareLevel(document);
    // The callbacks are set before the export starts, so that its first messages arrive as well.
    zoneforge::setVerboseCallback(onExportVerbose);
    zoneforge::setAINetAbortCallback(isEscapePressed);
    zoneforge::setErrorDialogCallback(zoneforge::ErrorDialog::show);
    isEscapePressed(); // what was pressed before does not count
    const int result =
        zoneforge::exportLevel(&document, static_cast<int>(texts.size()), texts.data(), nullptr);
    // The code is printed in hexadecimal, so 16 appears as 10. A failed export still counts as a
    // command that was carried out.
    if (result != 0)
        KV_OutputWindowController::instance().error(
            R_STR("Level Export Failed! Error code = %x", static_cast<unsigned>(result)));
    return KV_DONE;
}
