#pragma once

#include "platform/windows/Dialog.h"
#include "platform/windows/ListBox.h"

#include <string>
#include <vector>

// Asks for a lighting server. Every name that was ever confirmed is offered again, the last one first.
class MFC_ServerSelectionDlg : public CDialog {
    DECLARE_MESSAGE_MAP()

public:
    // Empty when the user cancels or names none.
    static std::string selectServer();

    static void addTemplate(); // for the start of the program

protected:
    BOOL OnInitDialog() override;
    void DoDataExchange(CDataExchange* dx) override;
    void onSelect();
    void onClear();

private:
    explicit MFC_ServerSelectionDlg(CWnd* parent = nullptr);
    void loadServers();
    void storeServer();
    static void clearStoredServers();

    CListBox m_serverList;
    CString m_serverName, m_defaultServer;
    std::vector<CString> m_servers; // as stored
};
