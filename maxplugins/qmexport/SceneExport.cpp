/*
 * Drives one export from the host's call to the files on disk. DoExport clears what the last run
 * left, takes its options from the dialog or the stored settings, and has convertScene collect the
 * records in memory; save touches the disk only after that has gone well. Errors don't unwind the
 * run: addError notes a line and sets `m_bErrors`, which the later steps look at before they go
 * on. The notes are shown at the end, in a dialog or on stderr.
 */
#include "maxplugins/qmexport/SceneExport.h"

#include "bedrock/File.h"
#include "bedrock/System.h"
#include "maxplugins/qmexport/MessageDialogs.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Text.h"

#include <cstdio>

using namespace max;

void QMSceneExport::ShowAbout(HWND) {
    AFX_MANAGE_STATE(&qmExportModule);
    QMAboutDialog().DoModal();
}

namespace {

// The scene gets its frame rate back however an export ends.
class FrameRateGuard {
public:
    ~FrameRateGuard() { SetFrameRate(m_rate); }

private:
    // Read when the guard is made, so DoExport has to make it before it sets the sample rate.
    const int m_rate = GetFrameRate();
};

// Closes the progress bar on every way out of DoExport. Ending it early is allowed: the pointer is
// then null, and the destructor does nothing more.
class Progress {
public:
    explicit Progress(Interface* ip) : m_ip(ip) { m_ip->ProgressStart("Progress", true); }
    ~Progress() { end(); }
    void end() {
        if (m_ip) m_ip->ProgressEnd();
        m_ip = nullptr;
    }

private:
    Interface* m_ip;
};

} // namespace

// One exporter object can serve several exports, so whatever a run gathers has to be emptied here;
// a new member of that kind belongs in this list. The ticks are read while the scene's own frame
// rate still holds: at 30 frames a second, 160 of the 4800 ticks in a second.
void QMSceneExport::reset(const char* name, Interface* ip) {
    m_ip = ip;
    BMMSplitFilename(name, &m_exportPath, &m_fileName, nullptr);
    m_iTicksPerFrame = GetTicksPerFrame();
    m_bErrors = false;
    m_vecMessages.clear();
    m_iNodesDone = m_iNodeCount = 0;
    m_outputFile.construct(8192);
    m_names.clear();
    m_writtenObjects.clear();
    m_skinWeights.clear();
    m_notSkinned.clear();
    m_bones.clear();
    m_skin = {};
    m_materialIndices.clear();
    m_materials.clear();
    m_copiedTextures.clear();
}

int QMSceneExport::DoExport(const char* name, ExpInterface*, Interface* ip, BOOL suppressPrompts, DWORD) {
    AFX_MANAGE_STATE(&qmExportModule);
    m_suppressPrompts = suppressPrompts;
    reset(name, ip);
    Sys->ceaseVerbose(1);
    File->setArchiveHandling(0);
    const FrameRateGuard frameRate;
    Progress progress(ip);

    const Interval range = ip->GetAnimRange();
    // Widened first, because the difference of two extreme times doesn't fit an int. A range from
    // 0 to 16000 at 160 ticks gives 100, the number of its last frame when the first is 0.
    const int sceneFrames = int((std::int64_t(range.End()) - range.Start()) / m_iTicksPerFrame);
    const std::string configuration = ip->GetDir(APP_PLUGCFG_DIR);
    QMExportDialog dialog(configuration);
    dialog.endFrame = sceneFrames;
    // The dialog object is made either way, since it carries the settings; without prompts it is
    // just never shown. Cancelling returns 1, so the host doesn't take it for a failure.
    if (suppressPrompts)
        dialog.settings.sampleRate = dialog.lastSampleRate;
    else if (dialog.DoModal() != IDOK)
        return 1;
    m_options.take(dialog);
    if (suppressPrompts && m_options.m_fScale != 1)
        std::fprintf(stderr, "Re-scaled by %g, as in the last export with its dialog.\n",
                     double(m_options.m_fScale));
    if (const std::string problem =
            m_options.readScript(configuration + "\\QMExportAdditional.cfg", sceneFrames);
        !problem.empty()) {
        // Put in directly, as it is finished text and not a format. The conversion still starts,
        // but with the flag set it gets only as far as preparing and checking the nodes, so those
        // errors are listed too.
        m_vecMessages.push_back(problem);
        m_bErrors = true;
    }
    // Counted in the scene's frames, not in samples: frame 10 at 160 ticks is time 1600, whatever
    // rate is set next.
    m_startTime = m_options.m_iStartFrame * m_iTicksPerFrame;
    SetFrameRate(m_options.m_iSampleRate);

    try {
        convertScene();
    } catch (const R_Exception* error) {
        // From here on an exception is an error like others, so the bar is closed and the messages
        // are shown.
        addError("%s", error->getErrorMessage());
    }
    // Half a scene is worth nothing, and would replace a whole one.
    const bool isCancelled = ip->GetCancel();
    // An empty or cancelled export skips save and still counts as success unless there were
    // errors. When save fails it has told the user itself.
    if (!m_bErrors && !isCancelled && m_outputFile.getSize() && !save(name)) return 0;

    if (m_bErrors) addMessage("Export process canceled due to error(s) encountered.");
    progress.end();
    if (m_bErrors || m_options.m_bDumpInfo) showExportInfo();
    return !m_bErrors;
}

// Visits a node before its children, and the starting node too, so visitors of the whole tree must
// expect the root.
template <class Visit> static void forEachNode(INode* node, const Visit& visit) {
    visit(node);
    for (int i = 0; i < node->NumberOfChildren(); ++i) forEachNode(node->GetChildNode(i), visit);
}

// Walks the tree once to count nodes and look for a skin, and once to prepare them, before
// anything is written. The file then holds environment, materials, nodes and animations in that
// order. A false from a node ends the conversion without an error being added here.
void QMSceneExport::convertScene() {
    INode* const root = m_ip->GetRootNode();
    // A scene without skins can be exported with the option on: its bones are one.
    bool hasSkin = false;
    forEachNode(root, [&](INode* node) {
        ++m_iNodeCount;
        hasSkin |= !node->IsRootNode() && isNodeExported(node) && findPhysiqueModifier(node);
    });
    // With animations the nodes are gone through a second time, and the progress has to cover
    // both.
    if (m_options.m_bAnimation) m_iNodeCount *= 2;
    m_options.m_bSkinning &= m_options.m_bGeometry && hasSkin;
    forEachNode(root, [this](INode* node) { prepareNode(node); });
    checkNotSkinned();
    if (m_skin.boneNames.size() > QM2::MostBones)
        addError(
            "The skeleton has %d bones, and the game moves %d at most. Leave out those that hold no vertex.",
            int(m_skin.boneNames.size()), QM2::MostBones);

    if (!m_bErrors && m_options.m_bEnvironment) convertEnvironment();
    if (!m_bErrors && m_options.m_bMaterials) convertMaterials();
    for (int i = 0; i < root->NumberOfChildren(); ++i)
        if (m_bErrors || !convertNode(root->GetChildNode(i))) return;
    if (m_bErrors || !m_options.m_bAnimation) return;
    for (int i = 0; i < root->NumberOfChildren(); ++i)
        if (!exportAnimations(root->GetChildNode(i))) return;
}

// Both files or none: the second one takes its place only when both are complete.
bool QMSceneExport::save(const char* name) {
    R_MemoryFile skinFile(8192);
    if (!m_skin.names.empty()) skinFile << m_skin;
    platform::ReplacingFile model, skin;
    const auto write = [](platform::ReplacingFile& file, const std::string& path,
                          const R_MemoryFile& content) {
        return file.open(path) && file.write(content.getAddress(), content.getSize());
    };
    bool isSaved = write(model, name, m_outputFile);
    // Neither file is committed until both are written: a failed write of either one
    // short-circuits past both commits. Without skins the second file stays empty and none is
    // made.
    if (isSaved && skinFile.getSize())
        isSaved = write(skin, m_exportPath + m_fileName + ".skd", skinFile) && skin.commit();
    if (isSaved && model.commit()) return true;

    const std::string text =
        R_STR("Unable to write to %s.\n\nExport cancelled.", platform::shownName(name).c_str());
    if (m_suppressPrompts)
        std::fprintf(stderr, "%s\n", platform::readable(text).c_str());
    else
        AfxMessageBox(text.c_str(), MB_OK);
    return false;
}

void QMSceneExport::addMessage(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    CString text;
    text.FormatV(format, arguments);
    va_end(arguments);
    m_vecMessages.emplace_back(text);
}

// Repeats addMessage's formatting because variable arguments can't be handed on to another
// function that takes `...`. It returns normally, so a caller that must stop has to return itself.
void QMSceneExport::addError(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    CString text;
    text.FormatV(format, arguments);
    va_end(arguments);
    m_vecMessages.emplace_back("ERROR: " + text);
    m_bErrors = true;
}

void QMSceneExport::showExportInfo() {
    if (m_vecMessages.empty()) return;
    if (m_suppressPrompts) {
        for (const std::string& message : m_vecMessages)
            std::fprintf(stderr, "%s\n", platform::readable(message).c_str());
        return;
    }
    QMExportInfoDialog dialog;
    // A Windows edit control breaks lines only at both characters.
    for (const std::string& message : m_vecMessages) dialog.text += CString(message) + "\r\n";
    dialog.DoModal();
}
