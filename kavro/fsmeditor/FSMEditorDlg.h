#pragma once

#include "kavro/fsmeditor/FSMTreeCtrl.h"
#include "platform/windows/Button.h"
#include "platform/windows/Dialog.h"

// The state machine editor: handlers on the left, the messages of one of them on the right.
class MFC_FSMEditorDlg : public CDialog {
    DECLARE_MESSAGE_MAP()

public:
    explicit MFC_FSMEditorDlg(KV_FSMEditSession& session, CWnd* parent = nullptr);

protected:
    BOOL OnInitDialog() override;
    BOOL PreTranslateMessage(MSG* message) override;
    void OnOK() override {} // Enter and Escape end no work of hours
    void OnCancel() override {}
    void OnStoreAndClose();
    void OnGiveUp() { end(IDCANCEL); }
    void OnClose() { end(IDCANCEL); }
    void OnTreeCommand(UINT command);
    void OnHandlerSelected(NMHDR* header, LRESULT* result);
    void OnCompletionChosen(NMHDR*, LRESULT*) { m_editor.complete(); }
    void OnSize(UINT type, int width, int height);
    void OnGetMinMaxInfo(MINMAXINFO* info);

private:
    void end(int result);

    KV_FSMEditSession& m_session;
    CStatusBarCtrl m_status;
    MFC_FSMMessageEditor m_editor;
    MFC_FSMTreeCtrl m_tree;
    CButton m_ok, m_cancel;
    bool m_isReturning = false;
};

// Its template and keys, for the start of the program.
void KV_addFSMEditorDialog();
