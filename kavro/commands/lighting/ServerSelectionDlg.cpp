/*
 * Lets the user pick or type a lighting server and keeps the known ones in the application's
 * profile. The list is loaded on construction, shown with the last used server on top, and
 * extended only after OK with a name that is not empty. Clearing is different: it changes the
 * profile at once, so a later Cancel does not bring the servers back.
 */
#include "kavro/commands/lighting/ServerSelectionDlg.h"

#include "platform/windows/App.h"
#include "platform/windows/DialogTemplate.h"
#include "platform/windows/Edit.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Resource.h"

#include <algorithm>

enum : UINT { serverDialog = 200, serverList = 1096, serverField = 1097, clearButton = 1098 };

// The profile holds a count, one numbered value for each server, and the name used last.
static constexpr const char *section = "BNC Servers", *countValue = "NumberOfServers",
                            *defaultValue = "DefaultServer";

// Numbers start at 0, so a count of 3 means Server0 to Server2.
static CString serverValue(int index) {
    CString name;
    name.Format("Server%d", index);
    return name;
}

BEGIN_MESSAGE_MAP(MFC_ServerSelectionDlg, CDialog)
ON_LBN_SELCHANGE(serverList, &MFC_ServerSelectionDlg::onSelect)
ON_BN_CLICKED(clearButton, &MFC_ServerSelectionDlg::onClear)
END_MESSAGE_MAP()

void MFC_ServerSelectionDlg::addTemplate() {
    resources<DialogTemplate>().add(serverDialog, R"~(
        DIALOG "Select BNC server IP"
        LISTBOX 1096
        EDITTEXT 1097
        DEFPUSHBUTTON "OK", 1; PUSHBUTTON "Cancel", 2; PUSHBUTTON "Clear", 1098
    )~");
}

// An empty result stands for a cancelled dialog and for an empty name alike; neither is stored.
std::string MFC_ServerSelectionDlg::selectServer() {
    MFC_ServerSelectionDlg dialog;
    if (dialog.DoModal() != IDOK || dialog.m_serverName.IsEmpty()) return {};
    dialog.storeServer();
    return dialog.m_serverName.GetString();
}

MFC_ServerSelectionDlg::MFC_ServerSelectionDlg(CWnd* parent) : CDialog(serverDialog, parent) {
    loadServers();
}

BOOL MFC_ServerSelectionDlg::OnInitDialog() {
    // Attaches the list box to its member, so it has to run before the list is filled.
    CDialog::OnInitDialog();
    m_serverName = m_defaultServer;
    // The last used server is left out here, whatever its case, because it is put at the top
    // afterwards and would otherwise appear twice.
    for (const CString& server : m_servers)
        if (server.CompareNoCase(m_defaultServer) != 0) m_serverList.AddString(server);
    m_serverList.InsertString(0, m_defaultServer);
    m_serverList.SetCurSel(0);
    UpdateData(FALSE);
    // Enter takes the last server, and a name that is typed replaces it.
    auto& field = dynamic_cast<CEdit&>(*GetDlgItem(serverField));
    field.SetFocus();
    field.SetSel(0, -1);
    return FALSE;
}

void MFC_ServerSelectionDlg::DoDataExchange(CDataExchange* dx) {
    CDialog::DoDataExchange(dx);
    DDX_Control(dx, serverList, m_serverList);
    DDX_Text(dx, serverField, m_serverName);
}

void MFC_ServerSelectionDlg::onSelect() {
    m_serverList.GetText(m_serverList.GetCurSel(), m_serverName);
    // Copies the selected name into the text field, which is what OK reads.
    UpdateData(FALSE);
}

void MFC_ServerSelectionDlg::onClear() {
    // The list in memory has to go too, since its length decides the number under which the next
    // server is stored.
    m_servers.clear();
    m_serverList.ResetContent();
    m_defaultServer = m_serverName = "";
    clearStoredServers();
    UpdateData(FALSE);
    GetDlgItem(serverField)->SetFocus();
}

// --- the settings

void MFC_ServerSelectionDlg::loadServers() {
    CWinApp& app = *AfxGetApp();
    const int count = app.GetProfileInt(section, countValue, 0);
    for (int i = 0; i < count; ++i) m_servers.push_back(app.GetProfileString(section, serverValue(i)));
    // Clearing leaves this value in the profile, so it counts only while there are servers.
    if (count > 0) m_defaultServer = app.GetProfileString(section, defaultValue);
}

void MFC_ServerSelectionDlg::storeServer() {
    CWinApp& app = *AfxGetApp();
    // Written even for a known server, as it may not have been the last one used. If Alpha is
    // known and alpha is typed, this takes the new spelling but the list does not grow.
    app.WriteProfileString(section, defaultValue, m_serverName);
    if (std::ranges::any_of(m_servers,
                            [&](const CString& server) { return server.CompareNoCase(m_serverName) == 0; }))
        return;
    // The new server goes behind the others: with two known it becomes Server2 and the count 3.
    const int count = static_cast<int>(m_servers.size());
    app.WriteProfileString(section, serverValue(count), m_serverName);
    app.WriteProfileInt(section, countValue, count + 1);
}

void MFC_ServerSelectionDlg::clearStoredServers() {
    CWinApp& app = *AfxGetApp();
    // The count is read before it is reset, as it tells which values exist. A null text deletes a
    // value.
    for (int i = app.GetProfileInt(section, countValue, 0); i-- > 0;)
        app.WriteProfileString(section, serverValue(i), nullptr);
    app.WriteProfileInt(section, countValue, 0);
}
