#include "particles/sparkedit/pages/ScriptDialog.h"

#include "platform/mfc/MessageBox.h"
#include "platform/windows/App.h"
#include "platform/windows/FileDialog.h"

bool PSE_askForScript(const char* setting, const char* filter, const char* ending, CString& file) {
    CWinApp& app = *AfxGetApp();
    CFileDialog dialog(TRUE, ending, nullptr, OFN_HIDEREADONLY | OFN_FILEMUSTEXIST, filter, app.m_pMainWnd);
    dialog.m_ofn.lpstrInitialDir = app.GetProfileString("Settings", setting);
    if (dialog.DoModal() != IDOK) return false;
    file = dialog.GetPathName();
    app.WriteProfileString("Settings", setting, file.Left(file.ReverseFind('\\')));
    return true;
}
