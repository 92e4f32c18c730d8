/*
 * Runs a window program on top of Qt, from its arguments to its exit code, and keeps its settings,
 * document templates and recent files. start prepares names and session, then calls InitInstance
 * and Run, whose event loop lasts until the main window is destroyed. When the desktop's session
 * ends, the documents are asked about first, and sessionEnded then winds down whatever is still
 * open. Idle work comes from one shared timer that requestIdle starts again. The recent files live
 * both in memory and in the settings, and are merged before a change is written back.
 */
#include "platform/windows/App.h"

#include "platform/mfc/MessageBox.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "platform/services/Settings.h"
#include "platform/services/Text.h"
#include "platform/windows/CmdUI.h"
#include "platform/windows/Convert.h"
#include "platform/windows/DocTemplate.h"
#include "platform/windows/FileDialog.h"
#include "platform/windows/MDIFrameWnd.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/WindowEvents.h"

#include <QApplication>
#include <QSessionManager>
#include <QThread>
#include <QTimer>
#include <QWidget>
#include <algorithm>

IMPLEMENT_DYNAMIC(CWinApp, CCmdTarget)

BEGIN_MESSAGE_MAP(CWinApp, CCmdTarget)
ON_COMMAND(ID_APP_EXIT, &CWinApp::OnAppExit)
ON_UPDATE_COMMAND_UI(ID_FILE_MRU_FILE1, &CWinApp::OnUpdateRecentFileMenu)
ON_COMMAND_RANGE(ID_FILE_MRU_FILE1, ID_FILE_MRU_LAST, &CWinApp::OnOpenRecentFile)
END_MESSAGE_MAP()

static CWinApp* theApplication = nullptr;

CWinApp* AfxGetApp() { return theApplication; }

CWnd* AfxGetMainWnd() { return theApplication ? theApplication->m_pMainWnd : nullptr; }

CWinApp::CWinApp(const char* name) : m_pszAppName(name) { theApplication = this; }

// A later application object may have taken the place, and then it stays registered.
CWinApp::~CWinApp() {
    if (theApplication == this) theApplication = nullptr;
}

// ---------------------------------------------------------------------------------------------- the run

int CWinApp::start(int argc, char** argv) {
    // Skips the program's own name. With argc 0 the range is empty instead of starting behind its
    // end.
    m_arguments.assign(argv + std::min(argc, 1), argv + argc);
    const CString program = platform::storedName(platform::programPath());
    const CString name = platform::fileNameOf(program);
    // Names that the program set before start are kept; these are only defaults.
    if (m_pszAppName.IsEmpty()) m_pszAppName = name;
    if (m_pszProfileName.IsEmpty()) m_pszProfileName = name;
    m_pszHelpFilePath = program + ".hlp";

    // Lives until start returns, so ExitInstance still runs within it.
    WindowSession session(argc, argv);
    QApplication::setApplicationName(toQt(m_pszAppName));
    // The end of the desktop's session asks what the end of the program does.
    QObject::connect(
        qApp, &QGuiApplication::commitDataRequest, qApp,
        [this](QSessionManager& manager) {
            // Events can be handled while allowsInteraction waits for its answer. The flag lets
            // sessionEnded count that extra loop.
            m_waitsToAsk = true;
            const bool mayAsk = manager.allowsInteraction();
            m_waitsToAsk = false;
            // Stays FALSE when the question breaks off, which cancels the end of the session. If
            // asking is not allowed, the session goes on without a question.
            BOOL mayEnd = FALSE;
            guarded([&] { mayEnd = !mayAsk || SaveAllModified(); });
            if (!mayEnd) manager.cancel();
        },
        Qt::DirectConnection);
    BOOL started = FALSE;
    guarded([&] { started = InitInstance(); });
    int result = 0;
    if (started) {
        guarded([&] { result = Run(); });
    } else {
        // InitInstance may have made the window before it gave up. Run is skipped on this path, so
        // ExitInstance has to be called here.
        if (m_pMainWnd) m_pMainWnd->DestroyWindow();
        guarded([&] { result = ExitInstance(); });
    }
    return result;
}

int CWinApp::Run() {
    // Brings the bars up to date once before the first event. Without a main window no loop
    // starts, since nothing could end it.
    requestIdle();
    if (m_pMainWnd) {
        m_isRunning = true;
        QApplication::exec();
        m_isRunning = false;
    }
    return ExitInstance();
}

// Not `quit`, which another window could refuse.
void CWinApp::mainWindowDestroyed() {
    // Cleared first, so that idle work and AfxGetMainWnd no longer reach the window.
    m_pMainWnd = nullptr;
    if (m_isRunning) QCoreApplication::exit();
}

// Closes what is open, as Qt would, but lets the command below it end before its windows go.
void CWinApp::sessionEnded() {
    // A menu or dialog can hold a command in an event loop of its own; closing it lets that
    // command return.
    for (QWidget* const open : {QApplication::activePopupWidget(), QApplication::activeModalWidget()})
        if (open) open->close();
    // The main loop counts as one, the wait in allowsInteraction as a second. A dialog opened from
    // a command makes the level 2 where 1 is our own, so the command below it is still at work.
    const int ownLoops = m_waitsToAsk ? 2 : 1;
    const bool isWorking =
        QThread::currentThread()->loopLevel() > ownLoops || WindowEvents::instance().isTakingInput();
    if (m_isRunning && !isWorking) {
        // The changes have been settled already, so the documents can go before WM_CLOSE reaches
        // the main window.
        if (m_hasAsked) guarded([&] { CloseAllDocuments(); });
        OnAppExit();
        return;
    }
    if (m_waitsToAsk) { // for ever now, and so do the commands below: their windows have to stay
        guarded([&] { SaveAllModified(); });
        return;
    }
    constexpr int soon = 100; // milliseconds
    // Tries again every 100 milliseconds until the command has returned, and closes on each turn
    // what it has opened since. The application object may be gone by then, hence the test.
    QTimer::singleShot(soon, qApp, [] {
        if (theApplication) theApplication->sessionEnded();
    });
}

int CWinApp::ExitInstance() {
    // Frees the templates while the session in start still stands. The application object itself
    // outlives that session, so leaving them to its destructor would be too late.
    m_templates.clear();
    return 0;
}

// A timer without a delay runs out when nothing else is to be done.
void requestIdle() {
    // Qt deletes the timer together with qApp. The QPointer then turns null, and the next call
    // makes a new one.
    static QPointer<QTimer> timer;
    static LONG count;
    // Starts over even when the timer is already active, so each event gives OnIdle a new series
    // 0, 1, 2 and so on.
    count = 0;
    if (!theApplication) return;
    if (!timer) {
        timer = new QTimer(qApp);
        QObject::connect(timer, &QTimer::timeout, timer, [] {
            // Stays FALSE while a dialog or menu is open. The timer stops then, and idle work
            // waits for the next requestIdle.
            BOOL more = FALSE;
            if (theApplication && !QApplication::activeModalWidget() && !QApplication::activePopupWidget())
                guarded([&] { more = theApplication->OnIdle(count++); });
            if (!more) timer->stop();
        });
    }
    if (!timer->isActive()) timer->start(0);
}

BOOL CWinApp::OnIdle(LONG count) {
    // The bars need one update for each series. An override with longer work returns TRUE to be
    // called again with the next count.
    if (count > 0) return FALSE;
    if (auto* frame = dynamic_cast<CFrameWnd*>(m_pMainWnd)) frame->updateBars();
    return FALSE;
}

LRESULT CWinApp::ProcessWndProcException(CException* error, const MSG* message) {
    if (message->message == WM_PAINT) { // a box over the window would only bring the next one
        char text[1024];
        error->GetErrorMessage(text, sizeof text);
        std::fprintf(stderr, "Painting failed: %s\n", platform::readable(text).c_str());
    } else {
        error->ReportError(MB_ICONEXCLAMATION);
    }
    // The error is ours to delete, and only after both branches have taken their text from it.
    error->Delete();
    return 0;
}

void CWinApp::OnAppExit() {
    // Asks the window instead of destroying it, so that it can still refuse. The loop ends only
    // when mainWindowDestroyed is called.
    if (m_pMainWnd) m_pMainWnd->SendMessage(WM_CLOSE);
}

// --------------------------------------------------------------------------------------------- settings

void CWinApp::SetRegistryKey(const char*) {
    // All programs of the maker keep their settings in one folder, which platform::Settings knows.
    m_settings.reset();
}

platform::Settings& CWinApp::settings() {
    // Made at the first use, and again once the program has changed m_pszProfileName, as
    // InitInstance may. A reference from an earlier call is dead after that.
    if (!m_settings || m_settingsName != m_pszProfileName) {
        m_settingsName = m_pszProfileName;
        m_settings = std::make_unique<platform::Settings>(std::string_view(m_settingsName));
    }
    return *m_settings;
}

int CWinApp::GetProfileInt(const char* section, const char* name, int defaultValue) {
    return settings().integer(section, name).value_or(defaultValue);
}

CString CWinApp::GetProfileString(const char* section, const char* name, const char* defaultValue) {
    const auto value = settings().string(section, name);
    return value ? CString(*value) : CString(defaultValue);
}

BOOL CWinApp::WriteProfileInt(const char* section, const char* name, int value) {
    return settings().setInteger(section, name, value);
}

BOOL CWinApp::WriteProfileString(const char* section, const char* name, const char* value) {
    // Tested before the value, since a null name means the whole section whatever the value is.
    if (!name) return settings().removeSection(section);
    return value ? settings().setString(section, name, value) : settings().remove(section, name);
}

// ----------------------------------------------------------------------------------------- command line

void CCommandLineInfo::ParseParam(const char* text, BOOL isFlag, BOOL isLast) {
    // Only the first file counts: of "a.txt b.txt" it is a.txt.
    if (!isFlag && m_strFileName.IsEmpty()) m_strFileName = text;
    // Decided at the last argument, even if that is a flag, so an override has to pass that one
    // on. A command that a flag has set to something other than FileNew is kept.
    if (isLast && m_nShellCommand == FileNew && !m_strFileName.IsEmpty()) m_nShellCommand = FileOpen;
}

void CWinApp::ParseCommandLine(CCommandLineInfo& info) {
    for (std::size_t i = 0; i != m_arguments.size(); ++i) {
        const CString& argument = m_arguments[i];
        // "/x" is a flag, "/home/me/x" and whatever else exists is a file.
        const bool isFlag = argument[0] == '-' || (argument[0] == '/' && argument.Find('/', 1) < 0 &&
                                                   !platform::fileInfo(argument));
        const std::string text = isFlag ? platform::fromUtf8(argument.Mid(1).GetString())
                                        : platform::storedName(argument.GetString());
        info.ParseParam(text.c_str(), isFlag, i + 1 == m_arguments.size());
    }
}

BOOL CWinApp::ProcessShellCommand(CCommandLineInfo& info) {
    switch (info.m_nShellCommand) {
    case CCommandLineInfo::FileNew:
        // A handler in the message map goes first, and OnFileNew steps in only when there is none.
        // Success is judged by the main window, not by whether a document was made.
        if (!OnCmdMsg(ID_FILE_NEW, CN_COMMAND, nullptr, nullptr)) OnFileNew();
        return m_pMainWnd != nullptr;
    case CCommandLineInfo::FileOpen:
        return OpenDocumentFile(info.m_strFileName) != nullptr;
    case CCommandLineInfo::FileNothing:
        break;
    }
    return TRUE;
}

// -------------------------------------------------------------------------------------------- documents

void CWinApp::AddDocTemplate(CDocTemplate* documentTemplate) { m_templates.emplace_back(documentTemplate); }

POSITION CWinApp::GetFirstDocTemplatePosition() const { return firstPosition(m_templates); }

CDocTemplate* CWinApp::GetNextDocTemplate(POSITION& position) const { return nextAt(m_templates, position); }

CDocument* CWinApp::OpenDocumentFile(const char* path) {
    if (m_templates.empty()) return nullptr;
    // The template whose ending the file has, else the first.
    CDocTemplate* suitable = m_templates.front().get();
    // Goes through all templates even after a match, because a later one may have the file open
    // already, and it must not be opened twice. If several match, the last one is taken.
    for (const auto& candidate : m_templates) {
        if (CDocument* open = candidate->findOpen(path)) {
            open->activate();
            return open;
        }
        if (candidate->matches(path)) suitable = candidate.get();
    }
    return suitable->OpenDocumentFile(path);
}

void CWinApp::OnFileNew() {
    if (!m_templates.empty()) m_templates.front()->OpenDocumentFile(nullptr);
}

BOOL CWinApp::DoPromptFileName(CString& path, const char* title, DWORD flags, BOOL open,
                               CDocTemplate* documentTemplate) {
    // A template named "Text" with the ending ".txt" gives "Text|*.txt|All Files (*.*)|*.*||" and
    // the default ending "txt". The first template with an ending decides that default.
    CString filter, ending;
    for (const auto& candidate : m_templates) {
        if (documentTemplate && candidate.get() != documentTemplate) continue;
        CString name, extension;
        if (!candidate->GetDocString(extension, CDocTemplate::filterExt) || extension.IsEmpty()) continue;
        candidate->GetDocString(name, CDocTemplate::filterName);
        filter += name + "|*" + extension + "|";
        if (ending.IsEmpty()) ending = extension.Mid(1);
    }
    filter += "All Files (*.*)|*.*||";
    CFileDialog dialog(open, ending, path, flags, filter, m_pMainWnd);
    if (title) dialog.m_ofn.lpstrTitle = title;
    if (dialog.DoModal() != IDOK) return FALSE;
    // The caller's path is touched only after OK; until then it serves as the name that the dialog
    // proposes.
    path = dialog.GetPathName();
    return TRUE;
}

void CWinApp::OnFileOpen() {
    CString path;
    if (DoPromptFileName(path, nullptr, OFN_HIDEREADONLY | OFN_FILEMUSTEXIST, TRUE, nullptr))
        OpenDocumentFile(path);
}

BOOL CWinApp::SaveAllModified() {
    // Stops at the first template that refuses, so the later ones are not asked. Without templates
    // the answer is TRUE.
    m_hasAsked = std::all_of(m_templates.begin(), m_templates.end(),
                             [](const auto& candidate) { return candidate->SaveAllModified(); });
    return m_hasAsked;
}

void CWinApp::CloseAllDocuments() {
    for (const auto& candidate : m_templates) candidate->CloseAllDocuments();
}

// ------------------------------------------------------------------------------------------ recent files

static constexpr const char* recentSection = "Recent File List";

static CString recentEntry(UINT number) {
    CString name;
    name.Format("File%u", number);
    return name;
}

// The same program may run twice, and have opened others there.
void CWinApp::readRecentFiles() {
    std::vector<CString> files;
    const platform::Settings settings{std::string_view(m_pszProfileName)};
    for (UINT i = 1; i <= m_maxRecentFiles; ++i)
        files.push_back(settings.string(recentSection, recentEntry(i)).value_or("").c_str());
    // The stored files come first and the first of two equal names wins: a, b in the settings and
    // B, c in memory give a, b, c. The list may be longer than the maximum until saveRecentFiles
    // cuts it.
    files.insert(files.end(), m_recentFiles.begin(), m_recentFiles.end());
    m_recentFiles.clear();
    for (const CString& file : files) {
        const bool isKnown = std::ranges::any_of(
            m_recentFiles, [&](const CString& known) { return known.CompareNoCase(file) == 0; });
        if (!file.IsEmpty() && !isKnown) m_recentFiles.push_back(file);
    }
}

void CWinApp::LoadStdProfileSettings(UINT maxRecentFiles) {
    // No more files than there are command ids for them, the first and the last id included.
    m_maxRecentFiles = std::min(maxRecentFiles, ID_FILE_MRU_LAST - ID_FILE_MRU_FILE1 + 1);
    m_recentFiles.clear();
    readRecentFiles();
}

void CWinApp::AddToRecentFileList(const char* path) {
    if (!m_maxRecentFiles) return;
    if (!m_recentFiles.empty() && m_recentFiles.front() == path) return; // as with every save
    // The order matters: a file put in front before the reading would end up behind the stored
    // ones. With a, b, c, d in the list, adding C gives C, a, b, d.
    readRecentFiles();
    std::erase_if(m_recentFiles, [&](const CString& file) { return file.CompareNoCase(path) == 0; });
    m_recentFiles.insert(m_recentFiles.begin(), path);
    saveRecentFiles();
}

void CWinApp::saveRecentFiles() {
    if (m_recentFiles.size() > m_maxRecentFiles) m_recentFiles.resize(m_maxRecentFiles);
    // Goes through all the places, not just the used ones. With two files and a maximum of 4, the
    // null value removes File3 and File4, which would otherwise come back at the next reading.
    for (UINT i = 0; i != m_maxRecentFiles; ++i)
        WriteProfileString(recentSection, recentEntry(i + 1),
                           i < m_recentFiles.size() ? m_recentFiles[i].GetString() : nullptr);
}

void CWinApp::OnUpdateRecentFileMenu(CCmdUI* ui) {
    CMenu* const menu = ui->m_pMenu;
    if (!menu) return;
    if (m_recentFiles.empty()) {
        ui->Enable(FALSE);
        return;
    }
    // The first entry stands where the program's menu has it, the others follow.
    for (UINT id = ID_FILE_MRU_FILE1; id <= ID_FILE_MRU_LAST; ++id) menu->RemoveMenu(id, MF_BYCOMMAND);
    // The old entries were removed above, else each update would add them once more. m_nIndex
    // still fits, as it is the place of the first of them.
    for (UINT i = 0; i != m_recentFiles.size(); ++i) {
        CString name = platform::shownName(m_recentFiles[i]), text;
        // A single "&" would underline the next letter: "R&D.txt" in the first place becomes "&1
        // R&&D.txt". From the tenth entry on the number has no access key, as one digit is no
        // longer enough.
        name.Replace("&", "&&");
        text.Format(i < 9 ? "&%u %s" : "%u %s", i + 1, name.GetString());
        menu->InsertMenu(ui->m_nIndex + i, MF_BYPOSITION | MF_STRING, ID_FILE_MRU_FILE1 + i, text);
    }
    ui->m_bEnableChanged = TRUE;
}

BOOL CWinApp::OnOpenRecentFile(UINT id) {
    // An id below the first one wraps to a huge index and is turned away by the same test.
    const std::size_t index = id - ID_FILE_MRU_FILE1;
    if (index >= m_recentFiles.size()) return FALSE;
    // A copy, because opening the file can rearrange the list.
    const CString path = m_recentFiles[index];
    // A file that exists but was not opened stays in the list. The reading comes before the
    // erasing, since it would bring the stored entry back.
    if (!OpenDocumentFile(path) && !platform::fileInfo(path)) { // no use in offering it again
        readRecentFiles();
        std::erase(m_recentFiles, path);
        saveRecentFiles();
    }
    return TRUE;
}
