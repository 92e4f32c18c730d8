/*
 * Holds one level with its undo stack, its observers and the state of its file, and takes it
 * through creation, loading, saving and closing. A new or opened level first gets its shared
 * database, then its entities, then the main frame; at last notifyDocumentChanged makes it the
 * active one and tells the observers. Later changes reach them through endStep and
 * notifyDocObservers. For saving, DoFileSave and DoSave settle the name, and OnSaveDocument checks
 * the file on disk and calls writeLevel, which autosaves use too. m_savedFile is the stamp of the
 * file as this document last read or wrote it.
 */
#include "kavro/framework/KavroDoc.h"

#include "bedrock/File.h"
#include "bedrock/MemoryFile.h"
#include "bedrock/System.h"
#include "kavro/framework/Autosaves.h"
#include "kavro/framework/BusyCursor.h"
#include "kavro/framework/CommandsMgr.h"
#include "kavro/framework/Contributions.h"
#include "kavro/framework/CursorTable.h"
#include "kavro/framework/EscapeManager.h"
#include "kavro/framework/KavroApp.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/framework/SharedFiles.h"
#include "kavro/framework/TextDialogs.h"
#include "kavro/rendering/Grid.h"
#include "kavro/rendering/RenderingContext.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "platform/windows/FileDialog.h"
#include "platform/windows/MessageMap.h"
#include "scenedoc/document/SharedDB.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/fsm/FSMChangeManager.h"

#include <algorithm>

IMPLEMENT_DYNCREATE(MFC_KavroDoc, CDocument)

BEGIN_MESSAGE_MAP(MFC_KavroDoc, CDocument)
ON_COMMAND(ID_FILE_SAVE, &MFC_KavroDoc::OnFileSave)
END_MESSAGE_MAP()

MFC_KavroDoc* MFC_KavroDoc::sm_active = nullptr;

namespace {

// Any other kind is dropped without a word.
void report(int kind, const CString& text) {
    KV_OutputWindowController& output = KV_OutputWindowController::instance();
    if (kind == 1) output.print(text);
    if (kind == 2) output.warning(text);
    if (kind == 3) output.error(text);
}

// A level without a path, or whose file is gone, does not count as read-only.
bool isReadOnly(const CString& path) {
    const auto file = path.IsEmpty() ? std::nullopt : platform::fileInfo(path);
    return file && file->readOnly;
}

void moveBusyCursor(int code) {
    if (code == 1) KV_WaitCursor::start();
    if (code == 2) KV_WaitCursor::stop();
    if (code == 3) KV_WaitCursor::step();
}

} // namespace

MFC_KavroDoc::MFC_KavroDoc()
    : m_level(std::make_unique<KV_Document>()), m_grid(std::make_unique<KV_Grid>("WorldGrid")) {
    m_level->setCursorCallback(moveBusyCursor);
    m_level->setErrorCallback(report);
    addDocObserver(KV_FSMChangeManager::instance()); // messages follow the entities that they name
    // Both parts are optional: where nobody has contributed a maker, the member stays empty.
    const KV_Contributions& contributions = KV_Contributions::instance();
    if (contributions.makeMaterialController)
        m_materialController = contributions.makeMaterialController(this);
    if (contributions.makePrefabState) m_prefabState = contributions.makePrefabState(this);
}

MFC_KavroDoc::~MFC_KavroDoc() {
    // OnCloseDocument has already cleared sm_active, so this is for a document that is destroyed
    // without being closed. The change manager outlives it and must not keep pointing at its
    // level.
    if (sm_active == this) {
        sm_active = nullptr;
        KV_FSMChangeManager::instance()->documentChangedNotification(nullptr, nullptr, nullptr);
    }
    // Records hold entities that refer to the level.
    m_undoStack.clear();
}

void MFC_KavroDoc::stepBusyCursor() { KV_WaitCursor::step(); }

BOOL MFC_KavroDoc::OnNewDocument() {
    if (!CDocument::OnNewDocument()) return FALSE;
    if (MFC_KavroApp* const app = MFC_KavroApp::getInstance()) {
        // The database is settled before the entities are created. Without a known folder none is
        // loaded here, so a new level does not begin with a question.
        app->chooseDatabaseFor(nullptr);
        if (!app->accessPreferences().getSharedDBPath().IsEmpty()) app->loadSharedDatabase();
    }
    m_level->createKavroLevelEntities();
    CString title = GetTitle();
    // A title such as Kavro1 becomes Untitled1.
    title.Replace("Kavro", "Untitled");
    SetTitle(title);
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance()) {
        frame->attachDocument(this);
        frame->restartAutosaveTimer();
    }
    notifyDocumentChanged(nullptr);
    return TRUE;
}

BOOL MFC_KavroDoc::OnOpenDocument(const char* path) {
    // Taken before reading: if somebody replaces the file meanwhile, the stamp is that of the
    // older one, and the next save notices the difference.
    const platform::FileStamp stamp = platform::fileStamp(path);
    try {
        const KV_BusyCursor busy;
        const KV_RenderingPause pause;
        // The file is opened before the old contents are deleted, so an exception here leaves them
        // as they were.
        R_MemoryFile file(path, R_MemoryFile::FileMethod);
        DeleteContents();
        if (MFC_KavroApp* const app = MFC_KavroApp::getInstance()) {
            // The database has to be there before the level is loaded, whose names are looked up
            // in it. Without one the level is not opened at all.
            app->chooseDatabaseFor(path);
            if (!app->loadSharedDatabase()) return FALSE;
        }
        m_level->load(file);
        // Reached only when the level has been read completely; after an exception or without a
        // database this document does not become the active one.
        sm_active = this;
    } catch (CException* error) {
        ReportSaveLoadException(path, error, FALSE, AFX_IDP_FAILED_TO_OPEN_DOC);
        error->Delete();
        return FALSE;
    }
    m_savedFile = stamp;
    SetModifiedFlag(FALSE);
    m_autosavePending = false;
    // This must follow SetModifiedFlag(FALSE), which would wipe out the mark. The rendering pause
    // has ended with the block above, so the names are complete by now.
    if (MFC_KavroApp* const app = MFC_KavroApp::getInstance(); app && app->reportRemaps()) markChanged();
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance()) {
        frame->attachDocument(this);
        frame->restartAutosaveTimer();
    }

    CString broken;
    for (const KV_LevelEntity* entity : m_level->getBrokenFSMDefaultStateEntityList())
        broken.AppendFormat("The FSM in %s has no default state!\r\n",
                            entity->generateQualifiedName().c_str());
    // All the entities concerned go into one report, a line for each, and no report appears when
    // there are none.
    if (!broken.IsEmpty()) KV_showReport(broken, "Invalid-FSM-DefaultState.txt");

    notifyDocumentChanged(nullptr);
    KV_CommandParams params;
    params.isLoading = true;
    KV_ModeMgr::instance().executeCommand("KV_LevelIntegrityTestCommand", &params);

    const CString folder = getDirectoryFromPath(path);
    if (!folder.IsEmpty()) MFC_KavroApp::accessPreferences().setLevelDirectory(folder);
    return TRUE;
}

// A level is written beside the old one, and its size is only known afterwards.
bool MFC_KavroDoc::hasDiskSpace(const char* path) const {
    const std::optional<std::uint64_t> free =
        platform::freeDiskSpace(std::string(getDirectoryFromPath(path)));
    const std::optional<platform::FileInfo> old = platform::fileInfo(path);
    // An old file of 10 MB asks for 40 MB of free space; without an old file 500,000,000 bytes are
    // wanted. If the free space cannot be found out, the save is tried anyway.
    const std::uint64_t needed = old ? old->size * 4 : 500'000'000;
    return !free || needed <= *free;
}

void MFC_KavroDoc::writeLevel(const char* path) {
    // Only a level without this note gets it, so later saves keep the build in which it was
    // created.
    if (m_level->getInfoDocumentCreatedWithBuild().empty())
        m_level->setInfoDocumentCreatedWithBuild(std::string(MFC_KavroApp::getBuildText()));
    R_MemoryFile file(0x80000, path);
    m_level->save(file);
    // Waiting comes first, so that the old level gives way only to one that has been written out.
    // The file is then closed by an explicit call, because a failure has to reach the caller as an
    // exception.
    file.waitForDisk();
    file.destruct(); // puts it in the old one's place, or throws
}

// Neither the modified flag nor m_savedFile is touched: the level's own file is as old as before,
// and closing must still ask about it. Errors go to the output window, since a message box would
// interrupt the user's work.
bool MFC_KavroDoc::writeAutosave(const CString& path) {
    try {
        const KV_BusyCursor busy;
        writeLevel(path);
        return true;
    } catch (const R_Exception* error) {
        KV_OutputWindowController::instance().error(error->getErrorMessage());
        return false;
    }
}

void MFC_KavroDoc::writeStatistics(const CString& folder) {
    R_MemoryFile statistics(8192);
    KV_CommandParams params;
    params.stream = &statistics;
    // When the command is not executed there is nothing to save and no warning; the warning is for
    // a file that could not be written.
    if (KV_ModeMgr::instance().executeCommand("KV_DocumentStatisticsCommand", &params) != KV_NOT_EXECUTED &&
        !statistics.save(folder + "\\map_statistics.txt"))
        KV_OutputWindowController::instance().warning("Couldn't write " + platform::shownName(folder) +
                                                      "/map_statistics.txt");
}

// The stamp is compared only when the target is the level's present file; both paths go through
// diskPath, so that two spellings of one file match. None of the early returns clears the modified
// flag, so after a failed save the level still counts as unsaved.
BOOL MFC_KavroDoc::OnSaveDocument(const char* path) {
    // A name that was chosen just now has been asked about.
    if (platform::diskPath(path) == platform::diskPath(m_strPathName) && !KV_mayReplace(path, m_savedFile)) {
        markChanged(); // no file holds this level any more
        return FALSE;
    }
    // Stopping the timer keeps an autosave from starting in the middle of this one. The unique_ptr
    // below owns nothing: its deleter restarts the timer at whichever return is taken, and does
    // not run when there is no frame.
    MFC_MainFrame* const frame = MFC_MainFrame::getInstance();
    if (frame) frame->stopAutosaveTimer();
    // However this ends, work goes on being saved.
    const std::unique_ptr<MFC_MainFrame, void (*)(MFC_MainFrame*)> restarted(
        frame, [](MFC_MainFrame* f) { f->restartAutosaveTimer(); });

    if (!hasDiskSpace(path)) {
        AfxMessageBox("Couldn't save; more disk space needed");
        return FALSE;
    }
    const CWaitCursor wait;
    const KV_BusyCursor busy;
    try {
        writeLevel(path);
    } catch (const R_Exception* error) {
        AfxMessageBox(error->getErrorMessage());
        return FALSE;
    } catch (CException* error) {
        ReportSaveLoadException(path, error, TRUE, AFX_IDP_FAILED_TO_SAVE_DOC);
        error->Delete();
        return FALSE;
    }
    // The new stamp is that of the file just written. With the old one, the next save would take
    // our own file for somebody else's change.
    m_savedFile = platform::fileStamp(path);
    // The file now holds only what this editor knows, so there is nothing left to lose and
    // DoFileSave need not ask for another name again.
    m_level->forgetNewerParts();
    SetModifiedFlag(FALSE);
    m_autosavePending = false;

    const CString folder = getDirectoryFromPath(path);
    if (MFC_KavroApp* const app = MFC_KavroApp::getInstance()) {
        app->keepSharedDatabase();
        if (app->accessPreferences().getDumpStatistics()) writeStatistics(folder);
        if (!folder.IsEmpty()) app->accessPreferences().setLevelDirectory(folder);
    }
    KV_OutputWindowController::instance().print("Saved " + platform::shownName(path));
    return TRUE;
}

// An empty path means that the user is asked; any other is used as it is. Cancel returns FALSE
// before anything is written.
BOOL MFC_KavroDoc::DoSave(const char* path, BOOL replace) {
    CString name = path;
    if (name.IsEmpty()) {
        const CString old = platform::fileNameOf(m_strPathName);
        CString proposed = old.IsEmpty() ? GetTitle() : old;
        // From a.lv2 this makes a_copy.lv2.
        if (isReadOnly(m_strPathName) || !m_level->getNewerParts().empty()) // Enter alone must not replace it
            proposed = proposed.Left(proposed.ReverseFind('.')) + "_copy.lv2";
        CFileDialog dialog(FALSE, "lv2", proposed,
                           OFN_HIDEREADONLY | OFN_OVERWRITEPROMPT | OFN_EXPLORER | OFN_ENABLESIZING,
                           "Kavro files|*.lv2||", MFC_MainFrame::getInstance());
        if (isReadOnly(m_strPathName))
            dialog.m_ofn.lpstrTitle = "Save As: " + CString(platform::shownName(old)) + " is read-only";
        dialog.m_ofn.lpstrInitialDir = MFC_KavroApp::accessPreferences().getLevelDirectory();
        if (dialog.DoModal() != IDOK) return FALSE;
        name = dialog.GetPathName();
    }
    return CDocument::DoSave(name, replace);
}

BOOL MFC_KavroDoc::DoFileSave() {
    // A level that has no path yet replaces nothing, so it takes the usual way, which asks for a
    // name.
    const bool wouldLose = !m_strPathName.IsEmpty() && !m_level->getNewerParts().empty();
    if (!wouldLose) return CDocument::DoFileSave();
    AfxMessageBox(
        CString(platform::shownName(m_strPathName)) +
            "\n\nA newer editor has saved this level. Saving it here would remove what that one has added "
            "to it: see the output window. Choose another name.",
        MB_ICONEXCLAMATION);
    // With no path DoSave shows its dialog, and it proposes a name ending in _copy for the same
    // reason.
    return DoSave(nullptr);
}

void MFC_KavroDoc::SetPathName(const char* path, BOOL addToRecentFiles) {
    if (const CString name = KV_nameBeforeAutosave(path); !name.IsEmpty()) {
        // Saving it asks where to: there, later autosaves would replace it.
        CDocument::SetPathName("", FALSE);
        SetTitle(name);
        // The framework sets the path after OnOpenDocument, which has cleared the flag. It is set
        // again here, because what came from an autosave is not yet in the level's own file.
        SetModifiedFlag(TRUE);
        // OnOpenDocument has just made the folder of the autosave the one where dialogs begin;
        // this leads back to that of the level.
        MFC_KavroApp::getInstance()->returnToFolderOf(name);
        return;
    }
    CDocument::SetPathName(path, addToRecentFiles);
    if (isReadOnly(m_strPathName)) SetTitle(GetTitle() + " (read-only)");
}

void MFC_KavroDoc::OnFileSave() { DoFileSave(); }

void MFC_KavroDoc::OnCloseDocument() {
    // The application keeps plain pointers to the view and the document that play, so it must let
    // go of them before they are destroyed.
    if (m_animationPlaying)
        if (MFC_KavroApp* const app = MFC_KavroApp::getInstance())
            app->startAnimation(nullptr, nullptr, nullptr, nullptr);
    // Tools end while their document is still there.
    while (KV_ModeMgr::instance().isSubModeActive()) KV_ModeMgr::instance().exitSubMode();
    KV_EscapeManager::instance().escape();
    // Cleared before the observers are told, so that getActive() gives them null and not a
    // document that is about to go.
    sm_active = nullptr;
    // The loop runs over a copy, as an observer may remove itself while it is being told, which
    // would upset a loop over m_observers. The two notifications below do the same.
    for (KV_DocObserver* observer : std::vector(m_observers))
        observer->documentChangedNotification(nullptr, nullptr, nullptr);
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance()) {
        frame->stopAutosaveTimer();
        frame->attachDocument(nullptr);
    }
    // This comes last: the framework's close normally deletes the document, so no member may be
    // used afterwards.
    CDocument::OnCloseDocument();
}

// Null is ignored. An observer added twice is told twice, and removeDocObserver takes out both
// entries at once.
void MFC_KavroDoc::addDocObserver(KV_DocObserver* observer) {
    if (observer) m_observers.push_back(observer);
}

void MFC_KavroDoc::removeDocObserver(KV_DocObserver* observer) { std::erase(m_observers, observer); }

void MFC_KavroDoc::notifyDocumentChanged(KV_DocObserver* sender) {
    // Set first, so that an observer that asks for the active document gets this one. The
    // selection is announced last, when the observers know the level to which it belongs.
    sm_active = this;
    for (KV_DocObserver* observer : std::vector(m_observers))
        observer->documentChangedNotification(this, m_level.get(), sender);
    accessSelection()->notifyObservers(nullptr);
}

void MFC_KavroDoc::notifyDocObservers(KV_DocObserver* sender) {
    // The pick may refer to something that the change has removed. With false the rooms are not
    // reset; they are asked below for a new test instead, provided there is a rendering context.
    clearActive(false);
    if (m_renderingContext) {
        m_renderingContext->accessRooms().requestTest();
        m_renderingContext->forgetDrawn();
    }
    for (KV_DocObserver* observer : std::vector(m_observers)) observer->documentUpdatedNotification(sender);
}

// The selection is told in either case: KV_runEdit passes false when a step has left the level
// unchanged, or while a tool drags, and the selection may have changed all the same.
void MFC_KavroDoc::endStep(bool isLevelChanged) {
    if (isLevelChanged) notifyDocObservers(nullptr);
    accessSelection()->notifyOfChanges();
}

void MFC_KavroDoc::setRenderingMode(e_RenderingMode mode) {
    // Without this, choosing the present mode again would throw away the mapping and draw
    // everything anew for nothing. Below, the mode is stored before the mapping is invalidated,
    // and drawing comes last, so that it already works with both.
    if (getPreferences()->getRenderingMode() == mode) return;
    const KV_BusyCursor busy;
    accessPreferences()->setRenderingMode(mode);
    accessLevel()->invalidateMapping();
    if (m_renderingContext) m_renderingContext->render();
}

void MFC_KavroDoc::clearActive(bool notify) {
    m_pick = {};
    if (notify && m_renderingContext) m_renderingContext->accessRooms().reset();
}

void MFC_KavroDoc::reportInvalidFSMs(const CString& text) { KV_showReport(text, "Invalid-FSM-Msgs.txt"); }
