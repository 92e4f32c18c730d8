/*
 * Runs the file dialog for the pages that read scripts. The chosen file and its folder are written
 * only after OK, so cancelling leaves both the caller's text and the remembered folder alone.
 */
#include "particles/sparkedit/pages/ScriptDialog.h"

#include "bedrock/File.h"
#include "particles/sparkedit/EditorDoc.h"
#include "platform/mfc/MessageBox.h"
#include "platform/services/DiskPath.h"
#include "platform/windows/App.h"
#include "platform/windows/FileDialog.h"

bool PSE_askForScript(const char* setting, const char* filter, const char* ending, CString& file) {
    CWinApp& app = *AfxGetApp();
    CFileDialog dialog(TRUE, ending, nullptr, OFN_HIDEREADONLY | OFN_FILEMUSTEXIST, filter, app.m_pMainWnd);
    // At first beside the effect, or where the user started the program.
    const CEditorDoc* const effect = CEditorDoc::getOpen();
    const CString path = effect ? effect->GetPathName() : CString();
    // An effect without a path counts like no effect: both begin in the startup directory.
    const CString usual = path.IsEmpty() ? R_File::getStartupDirectory() : platform::folderOf(path);
    // `usual` matters only while nothing is stored under `setting`.
    dialog.m_ofn.lpstrInitialDir = app.GetProfileString("Settings", setting, usual);
    if (dialog.DoModal() != IDOK) return false;
    file = dialog.GetPathName();
    app.WriteProfileString("Settings", setting, platform::folderOf(file).c_str());
    return true;
}
