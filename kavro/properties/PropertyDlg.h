#pragma once

#include "kavro/properties/PropertyCtrl.h"
#include "platform/windows/Dialog.h"

class KV_PropertyViewer;

// The window of a property sheet. It stays open beside the editor.
class MFC_PropertyDlg : public CDialog {
    DECLARE_MESSAGE_MAP()

public:
    explicit MFC_PropertyDlg(KV_PropertyViewer& owner) : m_owner(owner) {}

    void ensureCreated(); // hidden
    MFC_PropertyCtrl& accessList() { return m_list; }

protected:
    void DoDataExchange(CDataExchange* exchange) override;
    BOOL OnInitDialog() override;
    void OnApply();
    void OnOK() override;
    void OnCancel() override;

private:
    KV_PropertyViewer& m_owner;
    MFC_PropertyCtrl m_list;
};
