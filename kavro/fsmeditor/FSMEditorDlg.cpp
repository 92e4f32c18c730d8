/*
 * Shows a modal window in which the tree picks a handler and the text beside it edits that
 * handler's messages. Leaving a handler by OK, by another selection or by a command for the tree
 * first goes through storeText() of the message editor, and a beep refuses it while the text is
 * wrong; giving up skips that check. Both ways of closing end in end(), which saves the window's
 * place for the next OnInitDialog(). KV_addFSMEditorDialog() has to run before a dialog is made,
 * since template and keys are looked up by number.
 */
#include "kavro/fsmeditor/FSMEditorDlg.h"

#include "platform/windows/Accelerators.h"
#include "platform/windows/App.h"
#include "platform/windows/DialogTemplate.h"
#include "platform/windows/Keys.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Messages.h"
#include "platform/windows/Resource.h"
#include "platform/windows/Sound.h"
#include "scenedoc/entities/HierarchyUtils.h"

static constexpr UINT editorDialog = 217, editorKeys = 2042, treeKeys = 2043;
static constexpr UINT messageEditor = 2000, okButton = 2001, cancelButton = 2002, statusBar = 2003,
                      handlerTree = 2004, completionList = 2005;
static constexpr UINT mainFrameIcon = 128;
static constexpr const char* profile = "Local preferences\\FsmEditorDlg";

BEGIN_MESSAGE_MAP(MFC_FSMEditorDlg, CDialog)
ON_BN_CLICKED(okButton, &MFC_FSMEditorDlg::OnStoreAndClose)
ON_BN_CLICKED(cancelButton, &MFC_FSMEditorDlg::OnGiveUp)
ON_WM_CLOSE()
ON_WM_SIZE()
ON_WM_GETMINMAXINFO()
ON_COMMAND_RANGE(MFC_FSMTreeCtrl::AddState, MFC_FSMTreeCtrl::AddTimer, &MFC_FSMEditorDlg::OnTreeCommand)
ON_NOTIFY(TVN_SELCHANGED, handlerTree, &MFC_FSMEditorDlg::OnHandlerSelected)
ON_NOTIFY(NM_DBLCLK, completionList, &MFC_FSMEditorDlg::OnCompletionChosen)
END_MESSAGE_MAP()

void KV_addFSMEditorDialog() {
    resources<DialogTemplate>().add(editorDialog, "DIALOG \"FSM\", 400, 300, WS_THICKFRAME");
    constexpr BYTE key = FVIRTKEY, alt = FVIRTKEY | FALT;
    resources<AcceleratorTable>().add(editorKeys, {{alt, 'S', MFC_FSMTreeCtrl::AddState},
                                                   {alt, 'E', MFC_FSMTreeCtrl::AddCustomEvent},
                                                   {alt, 'T', MFC_FSMTreeCtrl::AddTimer}});
    // Plain letters need a table of their own: in editorKeys, which PreTranslateMessage() applies
    // to the whole dialog, they would swallow each T and L typed into the text.
    resources<AcceleratorTable>().add(treeKeys, {{key, 'T', MFC_FSMTreeCtrl::ToggleTimerType},
                                                 {key, 'L', MFC_FSMTreeCtrl::ChangeTimerLength}});
}

// The editor keeps a reference to m_status and the tree gets one to m_editor, so the members have
// to stay declared in this order.
MFC_FSMEditorDlg::MFC_FSMEditorDlg(KV_FSMEditSession& session, CWnd* parent)
    : CDialog(editorDialog, parent), m_session(session), m_editor(session, m_status),
      m_tree(session, m_editor) {}

BOOL MFC_FSMEditorDlg::OnInitDialog() {
    CDialog::OnInitDialog();
    SetIcon(mainFrameIcon);
    SetWindowText(KV_HierarchyUtils::getFullyQualifiedName(m_session.accessFSM().getParent()));
    m_status.Create(WS_CHILD | WS_VISIBLE, {}, this, statusBar);
    constexpr int parts[] = {150, -1};
    m_status.SetParts(2, parts);
    m_tree.Create(this, handlerTree);
    m_editor.Create(this, messageEditor, completionList);
    m_ok.Create("OK", WS_CHILD | WS_VISIBLE | WS_TABSTOP, {}, this, okButton);
    m_cancel.Create("Cancel", WS_CHILD | WS_VISIBLE | WS_TABSTOP, {}, this, cancelButton);
    m_editor.showHandler({});

    // A stored -1 counts as no value, so a window left at Xpos -1 opens at 100 again.
    const auto stored = [](const char* name, int usual) {
        const int value = AfxGetApp() ? AfxGetApp()->GetProfileInt(profile, name, usual) : usual;
        return value == -1 ? usual : value;
    };
    MoveWindow(stored("Xpos", 100), stored("Ypos", 100), stored("Width", 900), stored("Height", 700));
    // The stored place may lie on a monitor that is gone by now.
    MoveOntoScreen();
    m_tree.SetFocus();
    // FALSE tells Windows that the focus is set already; TRUE would move it to the first control.
    return FALSE;
}

void MFC_FSMEditorDlg::end(int result) {
    CRect place;
    GetWindowRect(place);
    if (CWinApp* const app = AfxGetApp()) {
        app->WriteProfileInt(profile, "Xpos", place.left);
        app->WriteProfileInt(profile, "Ypos", place.top);
        app->WriteProfileInt(profile, "Width", place.Width());
        app->WriteProfileInt(profile, "Height", place.Height());
    }
    EndDialog(result);
}

void MFC_FSMEditorDlg::OnStoreAndClose() {
    if (m_editor.storeText())
        end(IDOK);
    else
        MessageBeep();
}

// --- handlers

void MFC_FSMEditorDlg::OnHandlerSelected(NMHDR*, LRESULT*) {
    const E_FSM::Name handler = m_tree.getSelectedHandler();
    // selectHandler() below brings the same notification again, and m_isReturning keeps that one
    // from storing the wrong text and beeping a second time.
    if (m_isReturning || handler == m_editor.getHandler()) return;
    if (m_editor.storeText()) return m_editor.showHandler(handler);
    MessageBeep();
    m_isReturning = true;
    m_tree.selectHandler(m_editor.getHandler());
    m_isReturning = false;
}

void MFC_FSMEditorDlg::OnTreeCommand(UINT command) {
    if (!m_editor.storeText()) return MessageBeep();
    m_tree.SetFocus();
    // Posted, so that the tree acts only after this command has returned, with the text stored and
    // the focus on the tree.
    m_tree.PostMessage(WM_COMMAND, command);
}

BOOL MFC_FSMEditorDlg::PreTranslateMessage(MSG* message) {
    // The keys go first, since the dialog's own handling would take Alt with a letter for a
    // mnemonic.
    return TranslateAccelerator(this, LoadAccelerators(editorKeys), message) ||
           CDialog::PreTranslateMessage(message);
}

// --- places

void MFC_FSMEditorDlg::OnSize(UINT type, int width, int height) {
    CDialog::OnSize(type, width, height);
    // The first sizes arrive before the controls exist. Cancel is created last, so its handle
    // proves that the others are there too.
    if (!m_cancel.GetSafeHwnd()) return;
    constexpr int statusHeight = 22;
    // In a client area of 900 by 700 the bottom is 678: the tree reaches from 8 down to 670, the
    // text to 630, and the buttons fill 638 to 670.
    const int bottom = height - statusHeight;
    m_status.MoveWindow(0, bottom, width, statusHeight);
    m_tree.MoveWindow(CRect(8, 8, 250, bottom - 8));
    m_editor.MoveWindow(CRect(258, 8, width - 8, bottom - 48));
    m_ok.MoveWindow(CRect(width - 216, bottom - 40, width - 116, bottom - 8));
    m_cancel.MoveWindow(CRect(width - 108, bottom - 40, width - 8, bottom - 8));
}

// In a much narrower window the text's right edge, width - 8, would come left of its left edge at
// 258.
void MFC_FSMEditorDlg::OnGetMinMaxInfo(MINMAXINFO* info) { info->ptMinTrackSize = {400, 300}; }
