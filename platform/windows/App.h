#pragma once

#include "platform/mfc/Exception.h"
#include "platform/mfc/String.h"
#include "platform/windows/CmdTarget.h"
#include "platform/windows/Position.h"
#include "platform/windows/Session.h"

#include <memory>
#include <vector>

class CCmdUI;
class CDocTemplate;
class CDocument;
class CWnd;
namespace platform {
class Settings;
}

// What the arguments of a program ask for. A program may derive its own and override ParseParam.
class CCommandLineInfo : public CObject {
public:
    enum ShellCommand { FileNew, FileOpen, FileNothing };

    ShellCommand m_nShellCommand = FileNew;
    CString m_strFileName;

    // A flag comes without its "-" or "/".
    virtual void ParseParam(const char* text, BOOL isFlag, BOOL isLast);
};

// The one application object of a window program. Its main function makes one and runs it:
//
//     int main(int argc, char** argv) {
//         CEditorApp app;
//         return app.start(argc, argv);
//     }
class CWinApp : public CCmdTarget {
    DECLARE_DYNAMIC(CWinApp)
    DECLARE_MESSAGE_MAP()

public:
    explicit CWinApp(const char* name = nullptr);
    ~CWinApp() override;

    // Everything from the first line to the last: InitInstance, Run, ExitInstance.
    int start(int argc, char** argv);

    virtual BOOL InitInstance() { return TRUE; }
    virtual int Run();
    virtual int ExitInstance();
    // Called while nothing else is to be done, with a count that starts at 0 after each event; FALSE when
    // there is no more idle work. Does not run while a dialog or a menu is open.
    virtual BOOL OnIdle(LONG count);
    // An error that left a handler. `message` is what was being handled.
    virtual LRESULT ProcessWndProcException(CException* error, const MSG* message);

    CWnd* m_pMainWnd = nullptr; // its end is the program's
    int m_nCmdShow = 1;
    CString m_pszAppName;
    CString m_pszProfileName; // a program may set its own after SetRegistryKey
    CString m_pszHelpFilePath;

    // The settings that the program keeps between runs.
    void SetRegistryKey(const char* maker);
    int GetProfileInt(const char* section, const char* name, int defaultValue);
    CString GetProfileString(const char* section, const char* name, const char* defaultValue = nullptr);
    BOOL WriteProfileInt(const char* section, const char* name, int value);
    // Without a value the entry goes, without a name the section.
    BOOL WriteProfileString(const char* section, const char* name, const char* value);

    void ParseCommandLine(CCommandLineInfo& info);
    BOOL ProcessShellCommand(CCommandLineInfo& info);

    // Documents.
    void AddDocTemplate(CDocTemplate* documentTemplate); // takes it over
    POSITION GetFirstDocTemplatePosition() const;
    CDocTemplate* GetNextDocTemplate(POSITION& position) const;
    virtual CDocument* OpenDocumentFile(const char* path);
    // The file dialog for the documents of one template or, without, of all; FALSE when it was cancelled.
    virtual BOOL DoPromptFileName(CString& path, const char* title, DWORD flags, BOOL open,
                                  CDocTemplate* documentTemplate);
    BOOL SaveAllModified();
    void CloseAllDocuments();

    // Recent files.
    void LoadStdProfileSettings(UINT maxRecentFiles = 4);
    virtual void AddToRecentFileList(const char* path);

    void OnFileNew();
    virtual void OnFileOpen();
    void OnAppExit();
    void OnUpdateRecentFileMenu(CCmdUI* ui);
    BOOL OnOpenRecentFile(UINT id);

private:
    friend class CDocument;
    friend class CWnd;
    friend class WindowEvents;

    void mainWindowDestroyed(); // ends the run
    void sessionEnded();        // the desktop's
    platform::Settings& settings();
    void readRecentFiles();
    void saveRecentFiles();

    std::vector<std::unique_ptr<CDocTemplate>> m_templates;
    std::unique_ptr<platform::Settings> m_settings;
    CString m_settingsName;
    std::vector<CString> m_recentFiles;
    UINT m_maxRecentFiles = 0;
    std::vector<CString> m_arguments; // as they were given
    bool m_isRunning = false;
    bool m_waitsToAsk = false; // until the session allows it, in an event loop of Qt's
    bool m_hasAsked = false;   // what becomes of the changes, and there are no newer ones
};

CWinApp* AfxGetApp(); // null in a program without one, as tests can be
