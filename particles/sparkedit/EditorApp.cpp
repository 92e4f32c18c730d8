/*
 * Starts the particle editor, keeps its preview moving in idle time, and opens and closes effects
 * and the windows that belong to them. InitInstance sets up the profile, the document templates
 * and the main frame, then asks for the drivers; ExitInstance saves and takes the device down. New
 * and opened effects pass through closeEffect first, which is how at most one stays open. Only the
 * main page's template is registered with the application; the other windows are created on demand
 * by openWindow.
 */
#include "particles/sparkedit/EditorApp.h"

#include "bedrock/File.h"
#include "bedrock/System.h"
#include "outside/enginecore/driver/Device.h"
#include "particles/sparkedit/Commands.h"
#include "particles/sparkedit/DriverDialog.h"
#include "particles/sparkedit/EditorDoc.h"
#include "particles/sparkedit/Frames.h"
#include "particles/sparkedit/PreviewView.h"
#include "particles/sparkedit/Resources.h"
#include "particles/sparkedit/pages/ConfigurationFormView.h"
#include "particles/sparkedit/pages/GraphView.h"
#include "particles/sparkedit/pages/ParticleEmitterFormView.h"
#include "particles/sparkedit/pages/ParticleFormView.h"
#include "platform/mfc/MessageBox.h"
#include "platform/services/DiskPath.h"
#include "platform/windows/Desktop.h"
#include "platform/windows/DocTemplate.h"
#include "platform/windows/FileDialog.h"
#include "platform/windows/MessageMap.h"

#include <chrono>
#include <thread>

BEGIN_MESSAGE_MAP(CEditorApp, CWinApp)
ON_COMMAND(ID_FILE_NEW, &CEditorApp::OnFileNew)
ON_COMMAND(ID_FILE_OPEN, &CEditorApp::OnFileOpen)
ON_COMMAND(PSE_HELP, &CEditorApp::OnHelp)
ON_COMMAND(ID_APP_ABOUT, &CEditorApp::OnAppAbout)
END_MESSAGE_MAP()

CEditorApp::CEditorApp() : CWinApp("Particle Editor") {}
// Defined here because the templates and the device are only declared in the header, and their
// unique pointers need the full types to delete them.
CEditorApp::~CEditorApp() = default;

CEditorApp& CEditorApp::getInstance() { return dynamic_cast<CEditorApp&>(*AfxGetApp()); }

// ----------------------------------------------------------------------------------------- start and end

void CEditorApp::addTemplates() {
    const auto make = [](UINT id, CRuntimeClass* frame, CRuntimeClass* view) {
        return std::make_unique<CMultiDocTemplate>(id, RUNTIME_CLASS(CEditorDoc), frame, view);
    };
    // The application takes over a registered template and deletes it itself, hence the release.
    AddDocTemplate(
        make(MAIN_PAGE_ID, RUNTIME_CLASS(CConfigurationFrame), RUNTIME_CLASS(CConfigurationFormView))
            .release());
    // The order is that of the enum Window, which openWindow uses as the index. These stay out of
    // the application's list, so a new file does not offer them as kinds of document.
    m_windows = {
        make(PARTICLE_PAGE_ID, RUNTIME_CLASS(CParticleFrame), RUNTIME_CLASS(CParticleFormView)),
        make(EMITTER_PAGE_ID, RUNTIME_CLASS(CParticleEmitterFrame), RUNTIME_CLASS(CParticleEmitterFormView)),
        make(GRAPH_ID, RUNTIME_CLASS(CGraphFrame), RUNTIME_CLASS(CGraphView)),
        make(GRAPH_ID, RUNTIME_CLASS(CRenderFrame), RUNTIME_CLASS(CPreviewView))};
}

BOOL CEditorApp::InitInstance() {
    Sys->clearVerbose();           // the log is that of this run
    R_File::setArchiveHandling(0); // effects are plain files
    // The profile functions need the registry key, so it comes before the list of recent files and
    // before settings.load.
    SetRegistryKey("Zorvel Tools");
    LoadStdProfileSettings(4);
    PSE_addResources();
    addTemplates();

    auto* const frame = new CEditorFrame;
    m_pMainWnd = frame;
    if (!frame->LoadFrame(MAIN_FRAME, WS_OVERLAPPEDWINDOW | FWS_ADDTOTITLE)) {
        // The main window must not keep pointing to a frame that was not created.
        m_pMainWnd = nullptr;
        return FALSE;
    }
    frame->SetTitle(frame->GetTitle() + " [" __DATE__ "]");
    frame->OnUpdateFrameTitle(FALSE);
    frame->ShowWindow(SW_SHOWMAXIMIZED);
    frame->updateBars();
    frame->UpdateWindow();

    settings.load(*this);
    m_device = std::make_unique<P_Device>();
    // An exception from the drivers leaves this TRUE, so the editor starts anyway; only leaving
    // the dialog without Run ends the program.
    BOOL goesOn = TRUE;
    try {
        goesOn = CQ7TestDlg(settings, frame).DoModal() == IDOK;
    } catch (R_Exception* error) { // effects can be edited without a picture of them
        AfxMessageBox(error->getErrorMessage());
    }
    // Also after Exit, since the dialog has written its choice into the settings either way.
    settings.save(*this);
    return goesOn;
}

int CEditorApp::ExitInstance() {
    // Without a device InitInstance stopped before settings.load, and saving would replace the
    // stored values by defaults.
    if (m_device) settings.save(*this);
    m_device.reset();
    m_windows = {};
    return CWinApp::ExitInstance();
}

// The preview goes on while nothing else happens, and sleeps between its frames.
BOOL CEditorApp::OnIdle(LONG count) {
    const BOOL more = CWinApp::OnIdle(count);
    CEditorDoc* const document = CEditorDoc::getOpen();
    // Without an effect no other window would take the keys, and the menu bar would keep them after a menu.
    if (!document && m_pMainWnd && !CWnd::GetFocus()) m_pMainWnd->SetFocus();
    if (!document || !document->isPreviewMoving()) return more;
    // Without a new frame, a pause of a millisecond keeps the loop from taking a whole processor.
    // TRUE below asks for another idle call even when no message comes.
    if (!document->stepPreview()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    return TRUE;
}

// The effect stays as it is: what failed has changed nothing, and the user's work is in it.
LRESULT CEditorApp::ProcessWndProcException(CException* error, const MSG* message) {
    // Other errors take the usual way. So does one from WM_PAINT, because a message box can
    // uncover the window and cause the same painting, and the same error, again.
    if (!dynamic_cast<R_Exception*>(error) || message->message == WM_PAINT)
        return CWinApp::ProcessWndProcException(error, message);
    error->ReportError();
    error->Delete();
    return 0;
}

// ------------------------------------------------------------------------------------------------ effects

bool CEditorApp::closeEffect() {
    CEditorDoc* const document = CEditorDoc::getOpen();
    if (!document) return true;
    // False means that the user cancelled, or that a page holds input it can't take over; the
    // effect then stays open.
    if (!document->SaveModified()) return false;
    document->OnCloseDocument();
    return true;
}

// With an effect open this only closes it, and a second call starts a new one.
void CEditorApp::OnFileNew() {
    if (CEditorDoc::getOpen())
        closeEffect();
    else
        CWinApp::OnFileNew();
}

CDocument* CEditorApp::OpenDocumentFile(const char* path) {
    // Null when the user keeps the open effect; the new path is then not touched.
    return closeEffect() ? CWinApp::OpenDocumentFile(path) : nullptr;
}

void CEditorApp::OnFileOpen() {
    CFileDialog dialog(TRUE, ".PSE", nullptr, OFN_HIDEREADONLY | OFN_FILEMUSTEXIST,
                       "Particle Effects (*.pse)|*.pse|All Files (*.*)|*.*||", m_pMainWnd);
    constexpr const char *section = "Settings", *folder = "Last file open location";
    dialog.m_ofn.lpstrInitialDir = GetProfileString(section, folder);
    if (dialog.DoModal() != IDOK) return;
    const CString path = dialog.GetPathName();
    // The folder is remembered even if the file then fails to open.
    WriteProfileString(section, folder, platform::folderOf(path).c_str());
    OpenDocumentFile(path); // which closes the open effect only now that there is another one
}

// ------------------------------------------------------------------------------------------------ windows

void CEditorApp::openWindow(Window kind, CDocument& document, const std::function<void(CView&)>& prepare) {
    CFrameWnd* const frame = m_windows[kind]->CreateNewFrame(&document, nullptr);
    if (!frame) R_throw<R_MemoryException_Allocation>();
    // A frame deletes its object along with its window, so after a failure only the handle can
    // tell whether the frame is still there.
    const HWND window = frame;
    try {
        // The view must have its object before InitialUpdateFrame, which sends it its first update
        // and shows it.
        prepare(dynamic_cast<CView&>(*frame->GetDlgItem(AFX_IDW_PANE_FIRST)));
        frame->InitialUpdateFrame(&document, TRUE);
    } catch (...) {
        // A half-prepared window is taken away again, and the caller still gets the error.
        if (IsWindow(window)) frame->DestroyWindow();
        throw;
    }
}

void CEditorApp::tell(const char* text) const {
    // Does nothing while there is no main frame.
    if (auto* frame = dynamic_cast<CFrameWnd*>(m_pMainWnd)) frame->SetMessageText(text);
}

void CEditorApp::OnHelp() {
    const CString folder = platform::folderOf(m_pszHelpFilePath);
    if (!openWithDesktop(folder + "\\help\\sparkedit.htm"))
        AfxMessageBox(("The desktop has no program to show the help:\n" + platform::shownName(folder) +
                       "/help/sparkedit.htm")
                          .c_str());
}

void CEditorApp::OnAppAbout() {
    struct AboutDialog : CDialog {
        using CDialog::CDialog;
        BOOL OnInitDialog() override {
            constexpr int text = 1089;
            // The text can be set before the base call because the controls exist by the time
            // OnInitDialog runs.
            SetDlgItemText(text, "Particle Editor\nEffects of particles for the game\n\nBuilt " __DATE__);
            return CDialog::OnInitDialog();
        }
    };
    AboutDialog(ABOUT_DIALOG, m_pMainWnd).DoModal();
}
