#pragma once

#include "platform/mfc/MessageBox.h"
#include "platform/windows/DataExchange.h"
#include "platform/windows/Wnd.h"

// A window made from a DialogTemplate. Modal with DoModal, which keeps the rest of the program waiting, or
// modeless with Create, after which ShowWindow shows it.
//
// Enter presses the button with the focus or the default one, and is IDOK without either. Escape and the
// close box are IDCANCEL, whether or not the dialog has such a button.
class CDialog : public CWnd {
    DECLARE_DYNAMIC(CDialog)
    DECLARE_MESSAGE_MAP()

public:
    CDialog() = default; // for Create
    explicit CDialog(UINT templateId, CWnd* parent = nullptr) : m_templateId(templateId), m_parent(parent) {}

    // What EndDialog was given, -1 when there is no such template. An error in OnInitDialog reaches the
    // caller, of Create too, and nothing is shown.
    virtual int DoModal();
    BOOL Create(UINT templateId, CWnd* parent = nullptr);
    void EndDialog(int result); // a modeless dialog is hidden and lives on

    // Everything is there, nothing is shown yet. FALSE when it has set the focus itself.
    virtual BOOL OnInitDialog();

    BOOL OnCmdMsg(UINT id, int code, void* extra, AFX_CMDHANDLERINFO* info) override;

protected:
    virtual void OnOK(); // takes the data over, if it is right, and ends the dialog
    virtual void OnCancel() { EndDialog(IDCANCEL); }
    void OnClose();

    QWidget* createWidget(QWidget* parent, const CREATESTRUCT& create) override;

private:
    UINT m_templateId = 0;
    CWnd* m_parent = nullptr;
    int m_result = -1;
    bool m_hasEnded = false;
};
