/*
 * Builds the property window on demand from a template registered here, ties the list control to
 * it, and passes OK, Cancel and Apply on to the viewer that owns it, which decides when the window
 * goes.
 */
#include "kavro/properties/PropertyDlg.h"

#include "kavro/properties/PropertyViewer.h"
#include "platform/windows/DialogTemplate.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Resource.h"

enum : UINT { propertyDialog = 148, applyButton = 3, optionList = 1000, applicationIcon = 128 };

BEGIN_MESSAGE_MAP(MFC_PropertyDlg, CDialog)
ON_COMMAND(applyButton, &MFC_PropertyDlg::OnApply)
END_MESSAGE_MAP()

void MFC_PropertyDlg::ensureCreated() {
    if (GetSafeHwnd()) return;
    auto& dialogs = resources<DialogTemplate>();
    // The template outlives the window, so a window made again after DestroyWindow finds it
    // already added.
    if (!dialogs.find(propertyDialog))
        dialogs.add(propertyDialog, R"~(
        DIALOG "Properties"
        LISTVIEW 1000, LVS_REPORT | LVS_OWNERDRAWFIXED | LVS_SINGLESEL
        DEFPUSHBUTTON "OK", 1; PUSHBUTTON "Cancel", 2; PUSHBUTTON "&Apply", 3
    )~");
    Create(propertyDialog);
}

void MFC_PropertyDlg::DoDataExchange(CDataExchange* exchange) {
    CDialog::DoDataExchange(exchange);
    DDX_Control(exchange, optionList, m_list);
}

BOOL MFC_PropertyDlg::OnInitDialog() {
    CDialog::OnInitDialog();
    SetIcon(applicationIcon);
    return TRUE;
}

void MFC_PropertyDlg::OnApply() { m_owner.apply(); }

void MFC_PropertyDlg::OnOK() {
    // A refused value leaves the window open to be corrected.
    if (m_owner.apply()) m_owner.close();
}

void MFC_PropertyDlg::OnCancel() { m_owner.cancel(); }
