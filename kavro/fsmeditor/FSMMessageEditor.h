#pragma once

#include "kavro/fsmeditor/ACListCtrl.h"
#include "kavro/fsmeditor/FSMEditSession.h"
#include "platform/windows/RichEditCtrl.h"
#include "platform/windows/StatusBarCtrl.h"

// The messages of one handler as text, read and coloured while they are written.
class MFC_FSMMessageEditor : public CRichEditCtrl {
    DECLARE_MESSAGE_MAP()

public:
    MFC_FSMMessageEditor(KV_FSMEditSession& session, CStatusBarCtrl& status)
        : m_session(session), m_status(status) {}
    BOOL Create(CWnd* parent, UINT id, UINT listId);

    const E_FSM::Name& getHandler() const { return m_handler; } // empty: none
    void showHandler(const E_FSM::Name& handler);
    void showAgain() { showHandler(E_FSM::Name(m_handler)); } // after names have changed
    // Makes the text the handler's messages. When something in it is wrong nothing changes, and the caret
    // goes there.
    bool storeText();
    void complete(); // puts in what is selected in the list

protected:
    BOOL PreTranslateMessage(MSG* message) override;
    void OnChange();
    void OnCaretMoved(NMHDR* header, LRESULT* result);
    LRESULT OnCheckChanges(WPARAM, LPARAM);
    void OnKillFocus(CWnd* other);

private:
    int caretLine() const;
    int caretColumn() const;
    bool checkLine(int line); // whether it is right
    void checkChangedLines();
    void showPosition();
    void offerCompletions();

    KV_FSMEditSession& m_session;
    CStatusBarCtrl& m_status;
    MFC_ACListCtrl m_list;
    E_FSM::Name m_handler;
    KV_HandlerText m_text;
    CString m_shown;    // as it was when it was shown or stored
    KV_LineHelp m_help; // for the line with the caret
    int m_line = 0;     // the one with the caret, when it was last seen
    int m_checkedRevision = 0;
    bool m_isColoring = false, m_isCheckPending = false;
};
