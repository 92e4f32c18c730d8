#pragma once

#include "platform/windows/Dialog.h"

#include <vector>

// Asks for one of several texts.
class CDlgSelectString : public CDialog {
public:
    // The strings must live as long as the dialog.
    CDlgSelectString(const char* title, const std::vector<CString>& strings, CWnd* parent = nullptr);

    // After OK; empty and -1 before it, and when there was nothing to choose from.
    CString selected;
    int selectedIndex = -1;

private:
    BOOL OnInitDialog() override;
    void OnOK() override;

    CString m_title;
    const std::vector<CString>& m_strings;
};
