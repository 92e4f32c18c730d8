#include "kavro/document/ExportCommand.h"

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
#include "scenedoc/document/Scenedoc.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"

namespace {

void onExportVerbose(const char* text) { KV_OutputWindowController::instance().print(text); }
bool isEscapePressed() { return wasPressedMeanwhile(VK_ESCAPE); }

// Scene views draw nothing, and the current folder is free to be changed, for the length of an export.
class ExportScope {
public:
    explicit ExportScope(KV_RenderingContext* context)
        : m_context(context), m_wasEnabled(context && context->isEnabled()) {
        if (context) context->setEnabled(false);
    }
    ~ExportScope() {
        platform::changeFolder(m_folder);
        if (m_context) m_context->setEnabled(m_wasEnabled);
    }
    ExportScope(const ExportScope&) = delete;
    ExportScope& operator=(const ExportScope&) = delete;

private:
    const std::string m_folder = platform::currentFolder();
    KV_RenderingContext* m_context;
    bool m_wasEnabled;
};

void calculateUVCoordinates(KV_KavroLevel& level) {
    level.visitTree([](KV_LevelEntity* entity) {
        if (auto* const mesh = dynamic_cast<KV_LevelEntityMesh*>(entity))
            for (KV_Polygon& polygon : mesh->m_polygons) polygon.calculateUVCoordinates();
    });
}

void updateKeyframes(KV_LevelEntity* entity) {
    const auto* const mesh = dynamic_cast<const KV_MeshInterface*>(entity);
    auto* const animated = mesh && mesh->isDynamic() ? dynamic_cast<KV_AnimationInterface*>(entity) : nullptr;
    if (animated && animated->accessAnimations()) animated->accessAnimations()->updateKeyframes();
}

} // namespace

KV_ExportLDBCommand::KV_ExportLDBCommand(bool selectionOnly, bool gameplayCritical)
    : KV_Command(!gameplayCritical ? selectionOnly ? "Export Selection as LDB" : "Export Level as LDB"
                 : selectionOnly   ? "Export Selection Gameplay Critical"
                                   : "Export Level Gameplay Critical"),
      m_selectionOnly(selectionOnly), m_gameplayCritical(gameplayCritical) {}

bool KV_ExportLDBCommand::canExecute() {
    MFC_KavroApp* const app = MFC_KavroApp::getInstance();
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    const char* const obstacle =
        !app || !document                                      ? "No active document!"
        : app->accessPreferences().getSharedDBPath().IsEmpty() ? "The Shared DB path has not been set!"
        : m_selectionOnly && document->accessSelection()->getCount() == 0 ? "Can't export an empty selection!"
                                                                          : nullptr;
    m_shortHelp = obstacle          ? obstacle
                  : m_selectionOnly ? "Exports the selected entites as LDB."
                                    : "Exports the level as LDB.";
    return !obstacle && exporter;
}

std::string KV_ExportLDBCommand::chooseFile() const {
    KV_SystemPreferences& preferences = MFC_KavroApp::getInstance()->accessPreferences();
    CFileDialog dialog(FALSE, "ldb", nullptr, OFN_HIDEREADONLY | OFN_EXPLORER | OFN_ENABLESIZING,
                       "LDB Level files (*.ldb)|*.ldb||", MFC_MainFrame::getInstance());
    dialog.m_ofn.lpstrTitle = "Select file name to export to";
    dialog.m_ofn.lpstrInitialDir = preferences.getExportDirectory();
    while (dialog.DoModal() == IDOK) {
        const CString path = dialog.GetPathName(), folder = getDirectoryFromPath(path);
        preferences.setExportDirectory(folder.IsEmpty() ? path : folder);
        const auto old = platform::fileInfo(std::string(path));
        if (!old || !old->readOnly) return std::string(path);
        AfxMessageBox("The file you selected is read-only! Please try again!");
    }
    return {};
}

void KV_ExportLDBCommand::updateDynamicMeshKeyframes(KV_Document& document) const {
    if (m_selectionOnly)
        for (KV_LevelEntity* entity : document.accessSelection()->getEntities()) updateKeyframes(entity);
    else
        document.accessLevel()->visitTree(updateKeyframes);
}

// What goes into the export is the command's to say, not the level's.
std::vector<std::string> KV_ExportLDBCommand::makeArguments(const KV_Document& document,
                                                            const std::string& file) const {
    std::vector<std::string> arguments = {file, "-v"};
    if (m_selectionOnly) arguments.emplace_back("-p");
    if (m_gameplayCritical) arguments.emplace_back("-c");
    for (const CString& parameter : document.getPreferences()->getExportParams())
        if (parameter.CompareNoCase("-p") != 0 && parameter.CompareNoCase("-c") != 0)
            arguments.emplace_back(parameter);
    return arguments;
}

KV_CommandResult KV_ExportLDBCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& editorDocument = *MFC_KavroDoc::getActive();
    KV_Document& document = *editorDocument.getDocument();
    const ExportScope scope(editorDocument.getRenderingContext());
    if (std::string obstacle;
        !KV_HierarchyUtils::canExportLevelOrSelection(&document, m_selectionOnly, obstacle)) {
        AfxMessageBox(obstacle.c_str());
        return KV_NOT_EXECUTED;
    }
    if (editorDocument.GetPathName().IsEmpty()) return KV_NOT_EXECUTED;
    const CString folder = MFC_KavroApp::getInstance()->accessPreferences().getExportDirectory();
    if (!folder.IsEmpty()) platform::changeFolder(std::string(folder));

    calculateUVCoordinates(*document.accessLevel());
    KV_Scenedoc::instance()->cacheTargetGroups(&document, m_selectionOnly);
    const std::string file = chooseFile();
    if (file.empty()) return KV_NOT_EXECUTED;

    const std::vector<std::string> arguments = makeArguments(document, file);
    std::vector<const char*> texts;
    for (const std::string& argument : arguments) texts.push_back(argument.c_str());
    const CWaitCursor wait;
    updateDynamicMeshKeyframes(document);
    exporter->setVerboseCallback(onExportVerbose);
    exporter->setAINetAbortCallback(isEscapePressed);
    isEscapePressed(); // what was pressed before does not count
    const int result =
        exporter->exportLevel(&document, static_cast<int>(texts.size()), texts.data(), nullptr);
    if (result != 0)
        KV_OutputWindowController::instance().error(
            R_STR("Level Export Failed! Error code = %x", static_cast<unsigned>(result)));
    return KV_DONE;
}
