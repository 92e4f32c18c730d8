/*
 * Runs the main window of the editor: its bars and panes, the routing of commands and keys, the
 * status line, the autosave timer, the clipboard and dropped files. Commands from menus and keys
 * arrive through the message map and go to the active view if there is one with a document,
 * otherwise straight to the mode manager. The attached document and the active view are the state
 * that most of this depends on, and both are cleared when a null document is attached. The status
 * line is never set directly: its sources change their own state, and GetMessageString then
 * chooses the one that counts.
 */
#include "kavro/framework/MainFrame.h"

#include "bedrock/MemoryFile.h"
#include "kavro/framework/Autosaves.h"
#include "kavro/framework/CommandsMgr.h"
#include "kavro/framework/Contributions.h"
#include "kavro/framework/DisplayFilter.h"
#include "kavro/framework/EditSettings.h"
#include "kavro/framework/KavroApp.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/framework/Resources.h"
#include "kavro/framework/SceneView.h"
#include "kavro/framework/ViewEvents.h"
#include "kavro/rendering/Grid.h"
#include "kavro/rendering/RenderingContext.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "platform/services/Mutex.h"
#include "platform/windows/Desktop.h"
#include "platform/windows/Keys.h"
#include "platform/windows/MessageMap.h"

#include <cstring>
#include <mutex>
#include <random>

IMPLEMENT_DYNCREATE(MFC_MainFrame, CMDIFrameWnd)

// Numbers that commands have of their own, and those of the events to which they are bound.
static constexpr UINT firstCommand = 0xA000, lastCommand = KV_EVENT_LAST_KEY;
enum : UINT { indicatorVertex = 59200, indicatorGrid = 59201 };

// Commands with numbers in the range need no entry of their own here. The ids listed singly are
// those of fixed menu items, and their handlers tell them apart by id, so a new one needs its
// entry here as well as a case in the handler.
BEGIN_MESSAGE_MAP(MFC_MainFrame, CMDIFrameWnd)
ON_WM_CREATE()
ON_WM_TIMER()
ON_WM_DROPFILES()
ON_COMMAND_RANGE(firstCommand, lastCommand, &MFC_MainFrame::OnEditorCommand)
ON_COMMAND(ID_EDIT_UNDO, &MFC_MainFrame::OnEditorCommand)
ON_COMMAND(KV_ID_IMPORT_OLD_LEVEL, &MFC_MainFrame::OnNamedCommand)
ON_COMMAND(KV_ID_EXPORT_LEVEL, &MFC_MainFrame::OnNamedCommand)
ON_COMMAND(KV_ID_EXPORT_SELECTION, &MFC_MainFrame::OnNamedCommand)
ON_UPDATE_COMMAND_UI_RANGE(firstCommand, lastCommand, &MFC_MainFrame::OnUpdateEditorCommand)
ON_UPDATE_COMMAND_UI(KV_ID_EXPORT_LEVEL, &MFC_MainFrame::OnUpdateNamedCommand)
ON_UPDATE_COMMAND_UI(KV_ID_EXPORT_SELECTION, &MFC_MainFrame::OnUpdateNamedCommand)
ON_UPDATE_COMMAND_UI(ID_FILE_NEW, &MFC_MainFrame::OnUpdateWithoutDocument)
ON_UPDATE_COMMAND_UI(ID_FILE_OPEN, &MFC_MainFrame::OnUpdateWithoutDocument)
ON_UPDATE_COMMAND_UI(KV_ID_IMPORT_OLD_LEVEL, &MFC_MainFrame::OnUpdateNamedCommand)
ON_COMMAND(KV_ID_HIERARCHY_PANE, &MFC_MainFrame::OnTogglePane)
ON_COMMAND(KV_ID_MATERIAL_PANE, &MFC_MainFrame::OnTogglePane)
ON_COMMAND(KV_ID_OUTPUT_PANE, &MFC_MainFrame::OnTogglePane)
ON_COMMAND(KV_ID_DISPLAY_FILTER, &MFC_MainFrame::OnTogglePane)
ON_COMMAND(KV_ID_TOOLBAR, &MFC_MainFrame::OnTogglePane)
ON_UPDATE_COMMAND_UI(KV_ID_HIERARCHY_PANE, &MFC_MainFrame::OnUpdateTogglePane)
ON_UPDATE_COMMAND_UI(KV_ID_MATERIAL_PANE, &MFC_MainFrame::OnUpdateTogglePane)
ON_UPDATE_COMMAND_UI(KV_ID_OUTPUT_PANE, &MFC_MainFrame::OnUpdateTogglePane)
ON_UPDATE_COMMAND_UI(KV_ID_DISPLAY_FILTER, &MFC_MainFrame::OnUpdateTogglePane)
ON_UPDATE_COMMAND_UI(KV_ID_TOOLBAR, &MFC_MainFrame::OnUpdateTogglePane)
ON_COMMAND(KV_ID_PIVOT_ONLY, &MFC_MainFrame::OnToggleSetting)
ON_COMMAND(KV_ID_SELECT_CULLED, &MFC_MainFrame::OnToggleSetting)
ON_COMMAND(KV_ID_ANIMATE, &MFC_MainFrame::OnToggleSetting)
ON_UPDATE_COMMAND_UI(KV_ID_PIVOT_ONLY, &MFC_MainFrame::OnUpdateToggleSetting)
ON_UPDATE_COMMAND_UI(KV_ID_SELECT_CULLED, &MFC_MainFrame::OnUpdateToggleSetting)
ON_UPDATE_COMMAND_UI(KV_ID_ANIMATE, &MFC_MainFrame::OnUpdateToggleSetting)
ON_CBN_SELCHANGE(KV_ID_RENDERING_MODE, &MFC_MainFrame::OnRenderingModeChanged)
END_MESSAGE_MAP()

MFC_MainFrame* MFC_MainFrame::getInstance() {
    // Gives null until the application has its main window, and also when that window is of
    // another class.
    const CWinApp* const app = AfxGetApp();
    return app ? dynamic_cast<MFC_MainFrame*>(app->m_pMainWnd) : nullptr;
}

// Returning -1 makes Windows give up the window. The bars have to exist before their saved layout
// is loaded at the end.
int MFC_MainFrame::OnCreate(CREATESTRUCT* create) {
    if (CMDIFrameWnd::OnCreate(create) == -1) return -1;
    // Windows gives the same number to the same name in every process, which lets two running
    // editors exchange data.
    m_entityFormat = RegisterClipboardFormat("KV_LevelEntity");
    m_materialFormat = RegisterClipboardFormat("KV_Material");

    if (!m_stateBar.Create(this)) return -1;
    m_stateBar.SetWindowText("State");
    m_stateBar.EnableDocking(CBRS_ALIGN_TOP | CBRS_ALIGN_BOTTOM);
    // Pane 0 is the separator, where messages appear; the two others are addressed as 1 and 2 from
    // here on.
    const UINT indicators[] = {ID_SEPARATOR, indicatorVertex, indicatorGrid};
    if (!m_statusBar.Create(this) || !m_statusBar.SetIndicators(indicators, 3)) return -1;
    m_statusBar.SetPaneText(1, "VTX");
    m_statusBar.SetPaneText(2, "GRD");
    m_statusBar.SetPaneTip(1, "VTX: what is selected turns around the corner under the mouse\n"
                              "PVT: it turns around its pivot\n"
                              "A changes this in Object mode");
    m_statusBar.SetPaneTip(2, "GRD: what is selected turns along the axes of the grid\n"
                              "LCL: it turns along its own axes\n"
                              "W changes this in Object mode");

    EnableDocking(CBRS_ALIGN_ANY);
    DockControlBar(&m_stateBar);
    createPanes();
    if (!m_outputWindow.Create("Output", this, {400, 120}, TRUE, 108)) return -1;
    // The controller holds a plain pointer to the window, which DestroyWindow takes back.
    KV_OutputWindowController::instance().setWindow(&m_outputWindow);
    m_outputWindow.EnableDocking(CBRS_ALIGN_ANY);
    DockControlBar(&m_outputWindow, AFX_IDW_DOCKBAR_BOTTOM);
    m_outputWindow.LoadState("Dockingbars\\Status");
    // MFC places bars that already exist, so this has to follow the creation of the state bar, the
    // panes and the output window.
    LoadBarState("Dockingbars\\Status");
    DragAcceptFiles();
    return 0;
}

// The table refers to the members themselves, so a pane made in the loop is owned by the frame at
// once. A pane without a maker, or whose maker returns null, stays null, and the code that uses
// panes has to check for that.
void MFC_MainFrame::createPanes() {
    const KV_Contributions& contributions = KV_Contributions::instance();
    const struct {
        const std::function<CSizingControlBar*(MFC_MainFrame*)>& make;
        std::unique_ptr<CSizingControlBar>& pane;
        UINT side;
        const char* section;
    } panes[] = {
        {contributions.makeHierarchyPane, m_hierarchyPane, AFX_IDW_DOCKBAR_LEFT, "Dockingbars\\Hierarchy"},
        {contributions.makeMaterialPane, m_materialPane, AFX_IDW_DOCKBAR_RIGHT, "Dockingbars\\Material"}};
    for (const auto& place : panes) {
        if (!place.make) continue;
        place.pane.reset(place.make(this));
        if (!place.pane) continue;
        place.pane->EnableDocking(CBRS_ALIGN_ANY);
        DockControlBar(place.pane.get(), place.side);
        place.pane->LoadState(place.section);
    }
}

// The layout is saved before the base class destroys the window, since the bars and the zoomed
// state can be asked only while their windows exist. The section names must match those in
// OnCreate and createPanes, or the layout would not be found at the next start.
BOOL MFC_MainFrame::DestroyWindow() {
    if (m_hierarchyPane) m_hierarchyPane->SaveState("Dockingbars\\Hierarchy");
    if (m_materialPane) m_materialPane->SaveState("Dockingbars\\Material");
    m_outputWindow.SaveState("Dockingbars\\Status");
    SaveBarState("Dockingbars\\Status");
    if (CWinApp* const app = AfxGetApp()) app->WriteProfileInt("Application", "AppMaximized", IsZoomed());
    KV_OutputWindowController::instance().setWindow(nullptr);
    return CMDIFrameWnd::DestroyWindow();
}

// --- documents and views

void MFC_MainFrame::attachDocument(MFC_KavroDoc* document) {
    // Null means that no level is open: the view is forgotten and the rest is skipped, because it
    // needs a document. A refusal shown for the former level goes in either case.
    m_document = document;
    m_refusal.Empty();
    m_stateBar.enableRenderingModeCombo(document != nullptr);
    if (!document) {
        m_activeView = nullptr;
        return m_stateBar.clearStateText();
    }
    // Taking each observer off before adding it keeps it registered once if the same document is
    // attached again.
    document->removeDocObserver(this);
    document->addDocObserver(this);
    document->accessSelection()->unregisterObserver(&m_stateBar);
    document->accessSelection()->registerObserver(&m_stateBar);
    // The cast gives null both for a missing pane and for one that is not a view of the editor, so
    // either is passed over.
    for (CSizingControlBar* pane : {m_hierarchyPane.get(), m_materialPane.get()})
        if (auto* const view = dynamic_cast<KV_KavroView*>(pane)) view->attachDocument(document);
    showGridResolution(document->getGrid()->getResolution());
    showCameraSpeed(document->getCamera()->getSpeed());
    setAngleSnapDisplay(static_cast<float>(document->getPreferences()->getAngleSnap()));
}

// Ordinary changes of the attached document arrive here too and are ignored; only a different
// document is attached.
void MFC_MainFrame::documentChangedNotification(MFC_KavroDoc* editorDocument, KV_Document*, KV_DocObserver*) {
    if (editorDocument != m_document) attachDocument(editorDocument);
}

void MFC_MainFrame::setActiveView(KV_KavroView* view) {
    m_activeView = view;
    if (view) view->onActivate();
}

// The standard id of Undo lies outside the numbers of the commands, so it is exchanged for the one
// registered under the command's name. Without a view or a document the command runs with null
// parameters.
void MFC_MainFrame::OnEditorCommand(UINT id) {
    if (id == ID_EDIT_UNDO) id = KV_CommandsMgr::instance().findIdByName("KV_UndoCommand");
    if (m_activeView && m_document)
        m_activeView->executeViewCommand(id);
    else
        KV_ModeMgr::instance().executeCommand(id, nullptr);
}

// A menu greys what cannot run; who presses its key hears why.
BOOL MFC_MainFrame::OnCommand(WPARAM wParam, LPARAM lParam) {
    // A nonzero `lParam` means that a control sent the message, and then the low word is the id of
    // the control and not of a command.
    KV_CommandItem* const item = lParam ? nullptr : KV_ModeMgr::instance().findItem(LOWORD(wParam));
    // The text is empty when there is no item, so canExecute is asked only of a command that has a
    // reason to show. The message goes on to the base class in either case.
    if (const char* const reason = item ? item->getCommand()->getRefusal() : ""; *reason)
        if (!item->getCommand()->canExecute()) showRefusal(reason);
    return CMDIFrameWnd::OnCommand(wParam, lParam);
}

// MFC sets `m_pMenu` only for menu items. For a button of a toolbar it is null, and there the
// state is limited to enabled or not; an id without an item is disabled.
void MFC_MainFrame::OnUpdateEditorCommand(CCmdUI* ui) {
    KV_CommandItem* const item = KV_ModeMgr::instance().findItem(ui->m_nID);
    if (item && ui->m_pMenu)
        item->updateMenuItem(ui->m_pMenu, static_cast<int>(ui->m_nIndex));
    else
        ui->Enable(item && item->getCommand()->canExecute());
}

// Any id but the first two yields the export of the selection, so a further named command needs a
// case here.
static const char* commandClass(UINT id) {
    return id == KV_ID_IMPORT_OLD_LEVEL ? "KV_ImportOldLevelCommand"
           : id == KV_ID_EXPORT_LEVEL   ? "KV_ExportLevelAsLDBCommand"
                                        : "KV_ExportSelectionAsLDBCommand";
}

// An id of 0 stands for a name that is not registered, and then nothing happens.
void MFC_MainFrame::OnNamedCommand(UINT id) {
    if (const unsigned command = KV_CommandsMgr::instance().findIdByName(commandClass(id)))
        OnEditorCommand(command);
}

// Importing needs more than canExecute: it is greyed as long as a level is open.
void MFC_MainFrame::OnUpdateNamedCommand(CCmdUI* ui) {
    KV_Command* const command = KV_CommandsMgr::instance().findCommandByName(commandClass(ui->m_nID));
    const bool isOnlyWithoutLevel = ui->m_nID == KV_ID_IMPORT_OLD_LEVEL;
    ui->Enable(command && command->canExecute() && !(isOnlyWithoutLevel && m_document));
}

void MFC_MainFrame::OnUpdateWithoutDocument(CCmdUI* ui) { ui->Enable(!m_document); }

// A key is offered first to the accelerators of the frame and then to those of the current mode,
// which depend on the kind of the active view. TRUE means that the message is used up and must not
// be dispatched.
BOOL MFC_MainFrame::PreTranslateMessage(MSG* message) {
    const KV_Mode* const mode = KV_ModeMgr::instance().getCurrentMode();
    // While a tool is held, Ctrl belongs to it. The frame's keys with Ctrl save and close the level, which
    // would be in the middle of a change.
    const bool isToolHeld =
        m_activeView && m_activeView->getViewKind() == KV_SCENE_VIEW && mode && !mode->isInterruptible();
    // GetKeyState is negative while the key is down. With a tool held and Ctrl down, the base
    // class is not asked at all and the key goes on to the table of the mode.
    if (!(isToolHeld && GetKeyState(VK_CONTROL) < 0) && CMDIFrameWnd::PreTranslateMessage(message))
        return TRUE;
    // Bit 30 of `lParam` tells that the key was down before this message, which is how Windows
    // marks automatic repeats.
    constexpr UINT lastKeyMessage = 0x0108, wasDown = 1u << 30;
    if (message->message < WM_KEYDOWN || message->message > lastKeyMessage || !mode || !m_activeView)
        return FALSE;
    // Whether a key counts depends on what the mouse is over, which a change of the level forgets.
    if (message->message == WM_KEYDOWN && m_document && !m_document->getActiveEntity())
        m_document->pickActiveElement();
    // TranslateAccelerator sends the command before it returns, so the flag holds for exactly as
    // long as that command runs and is cleared right after. It is true only for repeats of a key
    // held down.
    m_isKeyHeld = message->message == WM_KEYDOWN && message->lParam & wasDown;
    const BOOL isCommand =
        TranslateAccelerator(this, mode->getAccelerators(m_activeView->getViewKind()), message);
    m_isKeyHeld = false;
    return isCommand;
}

// For the idle message the first source in the chain that has something to say wins. With a level
// open, a pushed text hides a refusal, and a refusal hides the hint of another window; the next
// step of the mode comes last.
void MFC_MainFrame::GetMessageString(UINT id, CString& text) const {
    if (id == AFX_IDS_IDLEMESSAGE) {
        const KV_Mode* const mode = KV_ModeMgr::instance().getCurrentMode();
        const bool isInView = m_activeView && m_activeView->getViewKind() == KV_SCENE_VIEW;
        CString other; // another window of the level may say what its mouse does
        if (const CFrameWnd* const child = isInView ? nullptr : MDIGetActive())
            child->GetMessageString(id, other);
        text = !m_document              ? "Press Ctrl+N to begin a level, or Ctrl+O to open one."
               : !m_statusTexts.empty() ? m_statusTexts.back()
               : !m_refusal.IsEmpty()   ? m_refusal
               : !other.IsEmpty()       ? other
               : !isInView              ? "Click once into the view to work there."
               : mode                   ? mode->getNextStep()
                                        : CString();
    } else if (id >= firstCommand && id <= lastCommand) {
        KV_CommandItem* const item = KV_ModeMgr::instance().findItem(id);
        text = item ? item->getCommand()->getShortHelp() : CString();
    } else {
        CMDIFrameWnd::GetMessageString(id, text);
    }
}

// Without `push` the top text is replaced. On an empty stack the text is pushed all the same, so
// that a later popStatusText finds something to remove.
void MFC_MainFrame::pushStatusText(const CString& text, bool push) {
    if (push || m_statusTexts.empty())
        m_statusTexts.push_back(text);
    else
        m_statusTexts.back() = text;
    // Setting the idle message makes the frame call GetMessageString again, so what appears is
    // chosen there and need not be this text.
    SetMessageText(AFX_IDS_IDLEMESSAGE);
}

void MFC_MainFrame::popStatusText() {
    if (!m_statusTexts.empty()) m_statusTexts.pop_back();
    SetMessageText(AFX_IDS_IDLEMESSAGE);
}

// The refusal stays until another one replaces it or a document is attached; an empty reason
// clears it. The early return avoids redrawing when a held key repeats the same refusal.
void MFC_MainFrame::showRefusal(const CString& reason) {
    if (reason == m_refusal) return;
    m_refusal = reason;
    SetMessageText(AFX_IDS_IDLEMESSAGE);
}

// --- panes and switches

CSizingControlBar* MFC_MainFrame::pane(UINT command) const {
    // Every id but the first two yields the output window, so callers must deal with the toolbar
    // and the display filter before they ask.
    return command == KV_ID_HIERARCHY_PANE  ? m_hierarchyPane.get()
           : command == KV_ID_MATERIAL_PANE ? m_materialPane.get()
                                            : const_cast<MFC_OutputWindow*>(&m_outputWindow);
}

void MFC_MainFrame::OnTogglePane(UINT id) {
    if (id == KV_ID_DISPLAY_FILTER) {
        KV_ViewDisplayFiltersCommand().execute(nullptr);
    } else {
        // The state bar and the panes have only CControlBar in common here, hence the cast. A pane
        // that was never made gives null, and nothing is shown or hidden.
        CControlBar* const bar = id == KV_ID_TOOLBAR ? static_cast<CControlBar*>(&m_stateBar) : pane(id);
        if (bar) ShowControlBar(bar, !bar->IsVisible(), FALSE);
    }
}

void MFC_MainFrame::OnUpdateTogglePane(CCmdUI* ui) {
    if (ui->m_nID == KV_ID_DISPLAY_FILTER) {
        const MFC_DisplayFilterDlg& filter = MFC_DisplayFilterDlg::instance();
        // The filter may not have a window yet, and its visibility can be asked only once there is
        // one.
        return ui->SetCheck(filter.GetSafeHwnd() && filter.IsWindowVisible());
    }
    const CControlBar* const bar =
        ui->m_nID == KV_ID_TOOLBAR ? static_cast<const CControlBar*>(&m_stateBar) : pane(ui->m_nID);
    ui->Enable(bar != nullptr);
    ui->SetCheck(bar && bar->IsVisible());
}

void MFC_MainFrame::toggleRotateAroundVertex() {
    // The toggle returns the new state, which keeps the text of the pane in step with the setting.
    m_statusBar.SetPaneText(1, KV_EditSettings::instance().toggleRotateAroundVertex() ? "VTX" : "PVT");
}
void MFC_MainFrame::toggleGridCoordinateSpace() {
    m_statusBar.SetPaneText(2, KV_EditSettings::instance().toggleGridCoordinateSpace() ? "GRD" : "LCL");
}
void MFC_MainFrame::toggleEditPivotOnly() { KV_EditSettings::instance().toggleEditPivotOnly(); }
void MFC_MainFrame::toggleSelectCulledPolygons() { KV_EditSettings::instance().toggleSelectCulledPolygons(); }
void MFC_MainFrame::toggleAnimate() {
    KV_EditSettings::instance().toggleAnimate();
    // The view is drawn at once so that the change shows; there is no rendering context without a
    // view.
    if (m_document && m_document->getRenderingContext()) m_document->getRenderingContext()->render();
}

void MFC_MainFrame::OnToggleSetting(UINT id) {
    if (id == KV_ID_PIVOT_ONLY) toggleEditPivotOnly();
    if (id == KV_ID_SELECT_CULLED) toggleSelectCulledPolygons();
    if (id == KV_ID_ANIMATE) toggleAnimate();
}

void MFC_MainFrame::OnUpdateToggleSetting(CCmdUI* ui) {
    const KV_EditSettings& settings = KV_EditSettings::instance();
    ui->SetCheck(ui->m_nID == KV_ID_PIVOT_ONLY      ? settings.getEditPivotOnly()
                 : ui->m_nID == KV_ID_SELECT_CULLED ? settings.getSelectCulledPolygons()
                                                    : settings.getAnimate());
}

void MFC_MainFrame::OnRenderingModeChanged() { m_stateBar.onRenderingModeChanged(); }

// --- autosave

void MFC_MainFrame::stopAutosaveTimer() { KillTimer(AutosaveTimer); }

// Stopping first means that a changed interval replaces the old one, and an interval of 0 or less
// leaves autosaving off. The timer counts milliseconds, so 5 minutes become 300,000.
void MFC_MainFrame::restartAutosaveTimer() {
    stopAutosaveTimer();
    const int minutes = MFC_KavroApp::accessPreferences().getAutoSaveInterval();
    if (minutes > 0 && !SetTimer(AutosaveTimer, static_cast<UINT>(minutes) * 60'000))
        AfxMessageBox("Couldn't set autosave timer.");
}

void MFC_MainFrame::OnTimer(UINT_PTR id) {
    if (id == AutosaveTimer)
        autosave();
    else
        CMDIFrameWnd::OnTimer(id);
}

// The pending flag is cleared only after the file has been written. When the save is put off or
// fails, the flag stays and the next tick of the timer tries again.
void MFC_MainFrame::autosave() {
    if (!m_document || !m_document->isAutosavePending()) return;
    // A flight of the camera changes nothing; any other tool may be in the middle of a change.
    const KV_ModeMgr& modes = KV_ModeMgr::instance();
    // The count must be exactly 1, because another tool may be active beneath the flight.
    const bool isOnlyFlying = modes.getSubModeCount() == 1 && modes.isFlying();
    // Remembers only a delay caused by a tool; an open macro or paused rendering returns below
    // without setting it.
    m_autosaveDeferred = modes.isSubModeActive() && !isOnlyFlying;
    // A command may be asking something in the middle of a change, or while a part of a level comes in: the
    // next time will do.
    if (m_autosaveDeferred || m_document->getUndoStack()->getMacroDepth() > 0 ||
        KV_RenderingPause::isActive())
        return;

    // Another editor that saves at the same moment would choose the same place.
    platform::Mutex places("Kavro autosave");
    // The lock lasts until the function returns, so it spans both the choice of the place and the
    // writing of the file. The wait is limited so that another editor that hangs cannot stop this
    // one for good.
    const std::unique_lock lock(places, std::chrono::seconds(5));
    // With no path, a title such as "cave.lv2" is kept, while "Level1" becomes "Untitled.lv2". The
    // ending is compared with regard to case.
    const CString path = m_document->GetPathName(), title = m_document->GetTitle();
    // What came from an autosave has only its title.
    const CString name = !path.IsEmpty()            ? CString(platform::fileNameOf(path))
                         : title.Right(4) == ".lv2" ? title
                                                    : "Untitled.lv2";
    const CString file = KV_placeForAutosave(name);
    KV_OutputWindowController::instance().print("Autosaving to " + platform::shownName(file) + ".");
    if (!m_document->writeAutosave(file)) return;
    m_document->setAutosavePending(false);
}

// --- clipboard

namespace {

// Before the data, so that a program recognises what it has written itself. Ids are random: process numbers
// come back.
struct ClipboardHeader {
    // Editors exchange this layout as raw bytes, so its fields and order must stay the same for
    // writer and reader. `size` counts the data behind the header, without the header itself.
    std::uint64_t writer;
    std::uint32_t value, size;
    std::uint8_t unused[16];
};
static_assert(sizeof(ClipboardHeader) == 32);

// Made at the first call and then kept for the life of the process; two draws of 32 bits fill the
// number.
std::uint64_t ownId() {
    static const std::uint64_t id = std::uint64_t(std::random_device()()) << 32 | std::random_device()();
    return id;
}

} // namespace

// A whole level takes hundreds of megabytes, so they are written where they stay: behind the header, which
// has its place from the start.
bool MFC_MainFrame::writeToClipboard(UINT format, unsigned value,
                                     const std::function<bool(R_MemoryFile&)>& write) {
    KV_OutputWindowController& output = KV_OutputWindowController::instance();
    // The size is not known yet, so the header goes in with 0 to take up its 32 bytes and is
    // written again once the data is there. A file of 1032 bytes in the end gives a size of 1000.
    ClipboardHeader header{ownId(), value, 0, {}};
    const auto file = std::make_shared<R_MemoryFile>(8192u);
    file->write(&header, sizeof header);
    if (!write(*file)) return false;
    header.size = file->getSize() - static_cast<unsigned>(sizeof header);
    if (header.size == 0) {
        output.error("Couldn't write to clipboard: size of data is 0.");
        return false;
    }
    file->seek(0, R_MemoryFile::SeekAbsolute);
    file->write(&header, sizeof header);
    // The clipboard is opened only when the data is complete, so a failure up to here leaves what
    // was on it untouched.
    if (!OpenClipboard()) {
        output.error("Couldn't write to clipboard: clipboard opening failed.");
        return false;
    }
    // Besides clearing, this makes the window the owner of the clipboard, which has to happen
    // before data is set.
    EmptyClipboard();
    // This pointer leads to the bytes but shares ownership of the whole memory file, so the file
    // lives for as long as the bytes are referred to.
    const std::shared_ptr<void> bytes(file, const_cast<std::uint8_t*>(file->getAddress()));
    const bool written = SetClipboardData(format, platform::wrapGlobal(bytes, file->getSize()));
    CloseClipboard();
    CString text;
    text.Format("%.1f kB written to clipboard", header.size / 1024.0);
    if (written)
        output.print(text);
    else
        output.error("Couldn't write to clipboard.");
    return written;
}

std::shared_ptr<R_MemoryFile> MFC_MainFrame::readFromClipboard(UINT format, unsigned& value,
                                                               bool& sameProcess) {
    if (!OpenClipboard()) {
        KV_OutputWindowController::instance().error(
            "Couldn't read from clipboard: clipboard opening failed.");
        return nullptr;
    }
    // The block and its length are fetched while the clipboard is open, since another program may
    // replace the contents once it is closed.
    const platform::GlobalMemory memory = GetClipboardData(format);
    const std::shared_ptr<void> bytes = platform::shareGlobal(memory);
    const std::size_t length = platform::globalSize(memory);
    CloseClipboard();

    // Any program may have put something there. The block may be longer than what was written into it.
    ClipboardHeader header;
    // This also protects the subtraction two lines on: the lengths are unsigned, and a block
    // shorter than the header would wrap round to a huge number.
    if (length <= sizeof header) return nullptr;
    std::memcpy(&header, bytes.get(), sizeof header);
    // A block of 64 bytes leaves room for at most 32 bytes of data, so a header that claims 33 is
    // turned down. `value` and `sameProcess` are set only after this check, so callers may read
    // them only when the result is not null.
    if (header.size == 0 || header.size > length - sizeof header) return nullptr;
    value = header.value;
    sameProcess = header.writer == ownId();

    // Keeps the block together with the file that reads from it. `bytes` comes first so that it is
    // destroyed last, after the file.
    struct Data {
        std::shared_ptr<void> bytes;
        R_MemoryFile file;
    };
    const auto data = std::make_shared<Data>(bytes);
    data->file.construct(static_cast<const char*>(bytes.get()) + sizeof header, header.size, false);
    data->file.setFilename("clipboard");
    // The caller gets a pointer to the file that owns the whole of Data, so the block stays for as
    // long as the file is in use.
    return {data, &data->file};
}

// --- files dropped on the window

void MFC_MainFrame::OnDropFiles(HDROP drop) {
    // Without a level a single file is opened as one, and several at once are ignored. With a
    // level open, only prefabs count.
    if (!m_document) {
        if (drop->files.size() == 1) AfxGetApp()->OpenDocumentFile(drop->files.front());
        return;
    }
    std::vector<CString> prefabs;
    for (const CString& file : drop->files)
        if (file.Right(4).CompareNoCase(".pre") == 0) prefabs.push_back(file);
    // Files of other kinds have been left out by now without a message; nothing is placed outside
    // the main build mode either.
    if (prefabs.empty() || !KV_ModeMgr::instance().isMainBuildMode()) return;

    POSITION position = m_document->GetFirstViewPosition();
    const CView* const view = position ? m_document->GetNextView(position) : nullptr;
    if (!view) return;
    CPoint point = drop->point;
    // The drop point is relative to the frame, while the test against the area and the grid's pick
    // need it relative to the view.
    MapWindowPoints(view, &point);
    CRect area;
    view->GetClientRect(&area);
    M_Vector3d place;
    // A drop beside the view, or where the grid yields no point, places nothing.
    if (!area.PtInRect(point) || !m_document->getGrid()->pickPoint(point, place)) return;
    // The parameters point to local variables, so they are valid only until this function returns.
    KV_CommandParams params;
    params.files = &prefabs;
    params.position = &place;
    KV_ModeMgr::instance().executeCommand("KV_PlacePrefabCommand", &params);
}
