/*
 * Runs the editor from start to end: InitInstance reads the settings, builds the main frame and
 * the document templates and opens the first level, and ExitInstance writes the settings back. In
 * between, OnIdle drives a playing animation and reports replaced names. Much of the rest decides
 * which shared database goes with a level. There, the setting of a folder preference is what the
 * user has chosen, and its current value is what this run works with. chooseDatabaseFor has to
 * come before loadSharedDatabase, since the first picks the folder that the second reads.
 */
#include "kavro/framework/KavroApp.h"

#include "bedrock/File.h"
#include "bedrock/System.h"
#include "kavro/framework/CommandTable.h"
#include "kavro/framework/Contributions.h"
#include "kavro/framework/DisplayFilter.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/framework/Resources.h"
#include "kavro/framework/SceneView.h"
#include "kavro/framework/TextDialogs.h"
#include "kavro/framework/ViewEvents.h"
#include "kavro/rendering/EntityRenderer.h"
#include "kavro/rendering/RenderingContext.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "platform/windows/Dialog.h"
#include "platform/windows/DocTemplate.h"
#include "platform/windows/FileDialog.h"
#include "platform/windows/FolderDialog.h"
#include "platform/windows/MessageMap.h"
#include "scenedoc/animation/MeshAnimation.h"
#include "scenedoc/document/Scenedoc.h"
#include "scenedoc/document/SharedDB.h"
#include "scenedoc/entities/KavroLevel.h"

#include <algorithm>
#include <filesystem>

BEGIN_MESSAGE_MAP(MFC_KavroApp, CWinApp)
ON_COMMAND(ID_APP_ABOUT, &MFC_KavroApp::OnAppAbout)
ON_COMMAND(ID_FILE_NEW, &CWinApp::OnFileNew)
ON_COMMAND(ID_FILE_OPEN, &MFC_KavroApp::OnFileOpen)
ON_UPDATE_COMMAND_UI(ID_FILE_MRU_FILE1, &MFC_KavroApp::OnUpdateRecentFiles)
END_MESSAGE_MAP()

MFC_KavroApp::MFC_KavroApp() : CWinApp("Kavro") {}
// Defined here, where CMultiDocTemplate is a complete type: the header only declares it, and the
// unique_ptr must be able to delete it.
MFC_KavroApp::~MFC_KavroApp() = default;

MFC_KavroApp* MFC_KavroApp::getInstance() { return dynamic_cast<MFC_KavroApp*>(AfxGetApp()); }

KV_SystemPreferences& MFC_KavroApp::accessPreferences() {
    static KV_SystemPreferences ofNewUser;
    MFC_KavroApp* const app = getInstance();
    return app ? app->m_preferences : ofNewUser;
}

CString MFC_KavroApp::getBuildText() {
    // The leading space parts it from the window title, to which InitInstance appends it.
    // MFC_KavroDoc::writeLevel stores the same text in a level that has none yet.
    CString text;
    text.Format(" 2.0 build %d", BuildNumber);
    return text;
}

// Else the user is told why not.
static bool holdsSharedDatabase(const CString& folder) {
    // Opening it is the test. The temporary is gone again at the end of the statement, and an
    // exception is the one sign of failure.
    try {
        X_SharedDB(folder.GetString(), true);
        return true;
    } catch (const R_Exception* error) {
        AfxMessageBox(error->getErrorMessage());
        return false;
    }
}

// Hands out a reference to the path, which is still empty when the user cancels the dialog, so a
// caller has to check it. The document library gets this function as its callback, so the question
// may come up wherever that needs the folder.
static CString& sharedDatabasePath() {
    KV_SystemPreferences& preferences = MFC_KavroApp::accessPreferences();
    if (preferences.getSharedDBPath().IsEmpty()) {
        AfxMessageBox("Shared DB directory is not set!");
        const CString& last = preferences.sharedDBPath.setting;
        CFolderDialog dialog("Browse for shared database", last.IsEmpty() ? KV_sampleDatabase() : last);
        // A folder that cannot be opened as a database brings the dialog up again. The loop ends
        // with a good folder, which is written to the profile at once, or with Cancel, which
        // changes nothing.
        while (dialog.DoModal() == IDOK)
            if (holdsSharedDatabase(dialog.GetPathName())) {
                preferences.sharedDBPath.set(dialog.GetPathName());
                preferences.writeProfile(MFC_KavroApp::getInstance());
                break;
            }
    }
    return preferences.accessSharedDBPath();
}

// No name is proposed: one key too many would make something else of all that had the old one.
static std::string remapName(const char* kind, const std::string& name,
                             const KV_SharedDB::Names& candidates) {
    CString prompt;
    prompt.Format("Remap %s '%s' to:", kind, name.c_str());
    std::vector<CString> choices;
    for (const R_StringI& candidate : candidates) choices.push_back(candidate.c_str());
    // The answer is empty in two cases: there is nothing to choose from, and then no dialog
    // appears, or the user cancels.
    if (choices.empty()) return "";
    MFC_TextSelDlg dialog("Shared database mismatch", prompt);
    dialog.setChoices(choices, "");
    return dialog.DoModal() == IDOK ? std::string(dialog.getSelection()) : "";
}

BOOL MFC_KavroApp::InitInstance() {
    R_File::setArchiveHandling(0); // levels are plain files
    Sys->clearVerbose();           // the log is that of this run
    // The registry key and the profile name say where the profile is kept, so both must be set
    // before the recent files and the preferences are read. The 4 is the number of recent files,
    // the same four that returnToFolderOf looks through.
    SetRegistryKey("Zorvel Tools");
    m_pszProfileName = "Kavro2.0";
    LoadStdProfileSettings(4);
    m_preferences.readProfile(this);
    KV_addResources();

    // Static, because the document library keeps the pointer after this method has returned.
    // ExitInstance takes it back.
    static KV_RendererFactory renderers;
    KV_Scenedoc::setRendererFactory(&renderers);
    KV_Scenedoc::instance()->setSharedDBPathCallback(sharedDatabasePath);

    auto* const scenes = new CMultiDocTemplate(KV_ID_LEVEL_WINDOW, RUNTIME_CLASS(MFC_KavroDoc),
                                               RUNTIME_CLASS(MFC_SceneFrame), RUNTIME_CLASS(MFC_SceneView));
    AddDocTemplate(scenes);
    KV_Contributions& contributions = KV_Contributions::instance();
    // This template belongs to m_graphTemplate and is not given to AddDocTemplate. In the
    // application's list it would be a second kind of document, and File New would have to ask
    // which one is meant.
    if (contributions.graphFrame)
        m_graphTemplate =
            std::make_unique<CMultiDocTemplate>(KV_ID_LEVEL_WINDOW, RUNTIME_CLASS(MFC_KavroDoc),
                                                contributions.graphFrame, contributions.graphView);
    m_driverSettings.load(this);

    auto* const frame = new MFC_MainFrame;
    m_pMainWnd = frame;
    if (!frame->LoadFrame(KV_ID_MAIN_FRAME, WS_OVERLAPPEDWINDOW | FWS_ADDTOTITLE)) return FALSE;
    // Otherwise the framework greys each menu item for which it finds no command handler.
    frame->m_bAutoMenuEnable = FALSE;
    frame->SetTitle(frame->GetTitle() + getBuildText());
    frame->OnUpdateFrameTitle(FALSE);

    KV_registerCommands(contributions, scenes);
    MFC_DisplayFilterDlg::instance().readProfile();
    // Before anything is opened, or the first level is not checked.
    KV_ModeMgr::instance().start();
    // Without a folder, loadSharedDatabase would ask for one, so a new user would meet that
    // question before the main window is even shown.
    if (!m_preferences.getSharedDBPath().IsEmpty()) loadSharedDatabase();

    m_nCmdShow = GetProfileInt("Application", "AppMaximized", 0) ? SW_SHOWMAXIMIZED : SW_SHOWNORMAL;
    frame->ShowWindow(m_nCmdShow);
    frame->UpdateWindow();
    // Set before the first document is opened, so isReady() already answers true while that one
    // loads.
    m_ready = true;
    return openFirstDocument();
}

// What the command line names, or for somebody who has never opened a level a copy of the sample.
BOOL MFC_KavroApp::openFirstDocument() {
    CCommandLineInfo info;
    ParseCommandLine(info);
    // Started in C:\work, the name maps\a.lv2 becomes C:\work\maps\a.lv2. A name that begins with
    // a slash or a backslash, or has a colon as its second character, as in D:\a.lv2, stays as it
    // is.
    if (info.m_nShellCommand == CCommandLineInfo::FileOpen) {
        // Names count from where the user stands, not from the program's folder.
        if (const char first = info.m_strFileName[0];
            first != '/' && first != '\\' && info.m_strFileName[1] != ':')
            info.m_strFileName = CString(R_File::getStartupDirectory()) + "\\" + info.m_strFileName;
        return ProcessShellCommand(info);
    }
    const CString sample = KV_sampleLevel();
    // File1 is the newest entry. AddToRecentFileList leaves the sample out, so somebody who has
    // opened nothing else still counts as new here and gets the sample again.
    const bool hasOpenedAnother = !GetProfileString("Recent File List", "File1").IsEmpty();
    if (hasOpenedAnother || sample.IsEmpty()) return ProcessShellCommand(info);
    CDocument* const document = OpenDocumentFile(sample);
    if (!document) return ProcessShellCommand(info);
    // A copy: saving it asks for a name.
    document->SetPathName("", FALSE);
    document->SetTitle("Sample");
    // Opening the sample has made its folder the one where dialogs begin. This undoes that, so the
    // first save does not start among the samples.
    m_preferences.setLevelDirectory("");
    return TRUE;
}

int MFC_KavroApp::ExitInstance() {
    m_ready = false;
    m_driverSettings.save(this);
    m_preferences.writeProfile(this);
    MFC_DisplayFilterDlg::instance().writeProfile();
    KV_SharedDB::deleteInstance();
    m_graphTemplate.reset();
    // The counterpart of the call in InitInstance: nothing may ask for renderers from here on.
    KV_Scenedoc::setRendererFactory(nullptr);
    return CWinApp::ExitInstance();
}

BOOL MFC_KavroApp::OnIdle(LONG count) {
    auto* const frame = dynamic_cast<MFC_MainFrame*>(m_pMainWnd);
    auto* const scene = frame ? dynamic_cast<MFC_SceneFrame*>(frame->MDIGetActive()) : nullptr;
    // Flying counts as work still to do: the result is passed on at the end, so that idle calls
    // keep coming.
    const bool flying = scene && scene->onIdle();
    // Of what came into the level meanwhile. What is still being read may need the same answers again.
    if (!KV_RenderingPause::isActive()) reportRemaps();
    if (m_animationView && !(m_animation && m_animatedEntity))
        startAnimation(nullptr, nullptr, nullptr, nullptr); // it was deleted
    // One preview message goes out for each idle call, and TRUE asks the framework for another
    // such call. Thus the animation goes on without any input from the user. With FALSE it would
    // stand still until the next message arrives.
    if (m_animationView) {
        m_animationView->PostMessage(KV_EVENT_PREVIEW);
        CWinApp::OnIdle(count);
        return TRUE;
    }
    // The base class comes first in the expression. The other way round, its idle work would be
    // skipped for as long as the user is flying.
    return CWinApp::OnIdle(count) || flying;
}

// The document that played before is told first, while m_animationDocument still names it. If the
// same one is passed again, its flag goes off and then on. View and document are plain pointers,
// so playing has to end before they go; MFC_KavroDoc::OnCloseDocument sees to that.
void MFC_KavroApp::startAnimation(KV_MeshAnimation* animation, KV_LevelEntity* entity, MFC_SceneView* view,
                                  MFC_KavroDoc* document) {
    if (m_animationDocument) m_animationDocument->setAnimationPlaying(false);
    m_animation = animation;
    m_animatedEntity = entity;
    m_animationView = view;
    m_animationDocument = document;
    if (document) document->setAnimationPlaying(true);
    if (animation) animation->accessTimer().reset();
}

void MFC_KavroApp::OnFileOpen() {
    CFileDialog dialog(TRUE, nullptr, nullptr,
                       OFN_HIDEREADONLY | OFN_FILEMUSTEXIST | OFN_EXPLORER | OFN_ENABLESIZING,
                       "Kavro files|*.lv2|All Files (*.*)|*.*||", m_pMainWnd);
    dialog.m_ofn.lpstrInitialDir = m_preferences.getLevelDirectory();
    if (dialog.DoModal() == IDOK) OpenDocumentFile(dialog.GetPathName());
}

// A link may lead to it.
static bool isSample(const char* level) {
    // With an error code, equivalent() does not throw: when there is no sample, or one of the
    // files is missing, the answer is simply false.
    std::error_code none;
    return std::filesystem::equivalent(platform::diskPath(KV_sampleLevel().GetString()),
                                       platform::diskPath(level), none);
}

// Who follows the guide has copied the samples, with their database, and a checkout holds them twice.
static bool isCopyOfSample(const char* level) {
    // For C:\maps\a.lv2 there must also be C:\maps\shareddb. The sizes are compared first, and the
    // stamps only when these agree and the folder is there.
    const CString sample = KV_sampleLevel(), database = getDirectoryFromPath(level) + "\\shareddb";
    const auto own = platform::fileInfo(sample.GetString()), other = platform::fileInfo(level);
    return own && other && own->size == other->size && platform::fileInfo(database.GetString()) &&
           platform::fileStamp(sample.GetString()) == platform::fileStamp(level);
}

// The sample stays as it is: who wants to go on with it saves a copy.
void MFC_KavroApp::AddToRecentFileList(const char* path) {
    if (!isSample(path)) CWinApp::AddToRecentFileList(path);
}

// For a level that comes from an autosave: its name is known, but not the folder it belongs to.
// Only file names are compared. If File3 is C:\x\a.lv2 and File1 is D:\y\a.lv2, then a.lv2 leads
// to D:\y, as the newest entry is looked at last. Without a match the folder of the settings
// stays.
void MFC_KavroApp::returnToFolderOf(const CString& level) {
    KV_DirectoryPreference& folder = m_preferences.levelDir;
    folder.current = folder.setting;
    for (const char* const entry : {"File4", "File3", "File2", "File1"}) // the last one counts
        if (const CString path = GetProfileString("Recent File List", entry);
            level == platform::fileNameOf(path).c_str())
            folder.current = getDirectoryFromPath(path);
}

// The update of the first item handles all of them. The base class fills in the names, and only
// then are the items enabled or greyed, since filling them in may set their state anew. They can
// be picked only while no level is open. The loop covers sixteen identifiers, and those without an
// item in the menu are passed over.
void MFC_KavroApp::OnUpdateRecentFiles(CCmdUI* ui) {
    OnUpdateRecentFileMenu(ui);
    if (!ui->m_pMenu) return;
    const auto* const frame = dynamic_cast<MFC_MainFrame*>(m_pMainWnd);
    const bool closed = frame && !frame->getActiveDocument();
    for (UINT id = ID_FILE_MRU_FILE1; id < ID_FILE_MRU_FILE1 + 16; ++id)
        ui->m_pMenu->EnableMenuItem(id, MF_BYCOMMAND | (closed ? MF_ENABLED : MF_GRAYED));
}

// Whether the sample finds all there that its things are, as in that of a course which began with the
// sample's.
static bool extendsSampleDatabase(const CString& folder) {
    // Records are matched by name alone, and in one direction: what the user's database has beyond
    // the sample's does no harm. A single missing name in any of the five containers is enough for
    // a no, and so is a database that cannot be opened.
    const auto hasAll = [](const auto* records, const auto* wanted) {
        return std::ranges::all_of(
            *wanted, [&](const auto& record) { return records->find(record.getName().c_str()); });
    };
    try {
        const X_SharedDB own(folder.GetString(), true), sample(KV_sampleDatabase().GetString(), true);
        return hasAll(own.getSkinContainer(), sample.getSkinContainer()) &&
               hasAll(own.getLevelItemContainer(), sample.getLevelItemContainer()) &&
               hasAll(own.getSoundEnvironmentContainer(), sample.getSoundEnvironmentContainer()) &&
               hasAll(own.getPhysicalMaterialContainer(), sample.getPhysicalMaterialContainer()) &&
               hasAll(own.getSurfaceMaterialContainer(), sample.getSurfaceMaterialContainer());
    } catch (const R_Exception*) {
        return false;
    }
}

// The sample has its own, where the user's is that of another game. Another level would lose the names that
// the sample's lacks, so who has none is asked for the right one. New levels begin with whatever there is.
void MFC_KavroApp::chooseDatabaseFor(const char* level) {
    KV_DirectoryPreference& folder = m_preferences.sharedDBPath;
    const CString ofSample = KV_sampleDatabase();
    CString wanted = folder.current;
    // Three cases. The sample or a copy of it takes the user's database if that has all the names,
    // else the sample's. Any other level goes back from the sample's database to the user's, and
    // if that setting is empty, loadSharedDatabase asks for a folder. A new level, with no path,
    // keeps the sample's database when the user has none.
    if (level && (isSample(level) || isCopyOfSample(level))) {
        KV_SharedDB::deleteInstance(); // there is one at a time
        wanted = folder.hasSetting() && extendsSampleDatabase(folder.setting) ? folder.setting : ofSample;
    } else if (folder.current == ofSample && (level || folder.hasSetting()))
        wanted = folder.setting;
    if (wanted == folder.current) return;
    // The loaded database must go together with the old path, or loadSharedDatabase would find an
    // instance and return that of the other folder.
    KV_SharedDB::deleteInstance();
    folder.current = wanted;
}

// Who has saved a level with the sample's database, and has no other, finds it again, however this run ends.
void MFC_KavroApp::keepSharedDatabase() {
    KV_DirectoryPreference& folder = m_preferences.sharedDBPath;
    if (folder.hasSetting() || folder.current.IsEmpty()) return;
    folder.setting = folder.current;
    m_preferences.writeProfile(this);
}

KV_SharedDB* MFC_KavroApp::loadSharedDatabase() {
    // A database that is already loaded is first brought up to date. If reading it again fails,
    // the one from before is still there and is returned.
    updateSharedDatabase();
    if (KV_SharedDB* const database = KV_SharedDB::instance()) return database;
    KV_OutputWindowController& output = KV_OutputWindowController::instance();
    output.print("Loading database...");
    const CWaitCursor wait;
    const bool isKnown = !sharedDatabasePath().IsEmpty(); // or the user has just chosen none
    KV_SharedDB* const database = isKnown ? KV_SharedDB::createInstance() : nullptr;
    if (database) {
        // Set once the database exists and before it is returned, so that a level loaded with it
        // can ask the user about names it does not find.
        KV_SharedDB::setRemapNameCallback(remapName);
        output.print("Database loaded.");
    } else {
        output.error("Database loading failed.");
        m_preferences.setSharedDBPath(""); // whoever needs it next is asked for the folder
    }
    return database;
}

void MFC_KavroApp::updateSharedDatabase() {
    KV_SharedDB* const database = KV_SharedDB::instance();
    if (!database || !database->takeChange()) return;
    KV_OutputWindowController& output = KV_OutputWindowController::instance();
    output.print("The shared database has changed. Loading it again...");
    if (!replaceSharedDatabase()) output.warning("The editor goes on with the database as it was.");
}

bool MFC_KavroApp::replaceSharedDatabase() {
    const CWaitCursor wait;
    if (!KV_SharedDB::createInstance()) return false;
    // It says which materials are drawn.
    if (MFC_KavroDoc* const document = MFC_KavroDoc::getActive())
        document->accessLevel()->invalidateMapping();
    KV_OutputWindowController::instance().print("Database loaded.");
    return true;
}

// MFC_KavroDoc::OnOpenDocument uses the answer to mark a level as changed, since it then differs
// from its file. OnIdle needs only the lines in the output window.
bool MFC_KavroApp::reportRemaps() {
    KV_SharedDB* const database = KV_SharedDB::instance();
    if (!database) return false;
    const std::vector<KV_SharedDB::Remap> remaps = database->takeRemaps();
    for (const KV_SharedDB::Remap& remap : remaps)
        KV_OutputWindowController::instance().print(R_STR("Replaced the %s '%s' by '%s' (%d of them).",
                                                          remap.kind, remap.from.c_str(), remap.to.c_str(),
                                                          remap.count));
    return !remaps.empty();
}

void MFC_KavroApp::OnAppAbout() {
    class AboutDialog : public CDialog {
    public:
        using CDialog::CDialog;
        BOOL OnInitDialog() override {
            // The base class goes first, as it prepares the controls into which the text is put.
            // Returning TRUE leaves it to the dialog to set the focus.
            CDialog::OnInitDialog();
            CString text;
            text.Format("Kavro v2.0 - level editor.\r\nBuild %d\r\nZorvel Tools", BuildNumber);
            SetDlgItemText(KV_ID_ABOUT_TEXT, text);
            return TRUE;
        }
    };
    AboutDialog(KV_ID_ABOUT_DIALOG, m_pMainWnd).DoModal();
}
