#include "platform/windows/Dialog.h"

#include "platform/windows/App.h"
#include "platform/windows/Convert.h"
#include "platform/windows/DialogTemplate.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Resource.h"

#include <QApplication>
#include <QDialog>
#include <QKeyEvent>
#include <QLayout>
#include <QLineEdit>
#include <QScreen>
#include <QStyle>

IMPLEMENT_DYNAMIC(CDialog, CWnd)

BEGIN_MESSAGE_MAP(CDialog, CWnd)
ON_COMMAND(IDOK, &CDialog::OnOK)
ON_COMMAND(IDCANCEL, &CDialog::OnCancel)
ON_WM_CLOSE()
END_MESSAGE_MAP()

// Enter and Escape go the way of every command.
class DialogWidget : public QDialog {
public:
    using QDialog::QDialog;

    void reject() override { command(IDCANCEL); }

    // Sized before it gets its window: for one sized later, Qt forgets that the frame counts for its place.
    void setVisible(bool visible) override {
        if (visible && !testAttribute(Qt::WA_WState_Created) && !testAttribute(Qt::WA_Resized)) {
            adjustSize();
            setAttribute(Qt::WA_Resized, false);
        }
        QDialog::setVisible(visible);
    }

protected:
    void keyPressEvent(QKeyEvent* event) override {
        if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter)
            QDialog::keyPressEvent(event);
        else if (!DialogTemplate::pressEnterButton(*this))
            command(IDOK);
    }

private:
    void command(int id) {
        if (CWnd* owner = CWnd::fromWidget(this)) owner->SendMessage(WM_COMMAND, static_cast<WPARAM>(id));
    }
};

QWidget* CDialog::createWidget(QWidget* parent, const CREATESTRUCT& create) {
    const DialogTemplate& contents = *resources<DialogTemplate>().find(m_templateId);
    QWidget* const window = create.style & WS_CHILD ? new QWidget(parent) : new DialogWidget(parent);
    contents.build(window);
    // A dialog of fixed places has a fixed size, unless it arranges them itself.
    if (!window->layout() && !(create.style & WS_THICKFRAME)) window->setFixedSize(window->size());
    return window;
}

BOOL CDialog::Create(UINT templateId, CWnd* parent) {
    const DialogTemplate* const contents = resources<DialogTemplate>().find(templateId);
    if (!contents) return FALSE;
    m_templateId = templateId;
    m_hasEnded = false;
    if (!parent) parent = fromWidget(QApplication::activeModalWidget()); // or it could open behind that
    if (!parent) parent = AfxGetMainWnd();
    if (!CreateEx(0, nullptr, contents->caption(), contents->style(), {CW_USEDEFAULT, CW_USEDEFAULT, 0, 0},
                  parent, 0))
        return FALSE;

    const HWND self = this; // which may be gone with its window
    BOOL wantsFocus = FALSE;
    try {
        wantsFocus = OnInitDialog();
    } catch (...) {
        if (IsWindow(self)) DestroyWindow();
        throw;
    }
    if (!IsWindow(self)) return FALSE;
    if (!wantsFocus) return TRUE;
    for (QWidget* next = widget()->nextInFocusChain(); next != widget(); next = next->nextInFocusChain()) {
        if (!(next->focusPolicy() & Qt::TabFocus) || !next->isEnabled()) continue;
        next->setFocus(Qt::TabFocusReason);
        if (auto* edit = qobject_cast<QLineEdit*>(next)) edit->selectAll();
        break;
    }
    return TRUE;
}

int CDialog::DoModal() {
    m_result = -1;
    auto* const dialog = Create(m_templateId, m_parent) ? qobject_cast<QDialog*>(widget()) : nullptr;
    if (dialog && !m_hasEnded) {
        // Not every desktop makes a window fit that would have its buttons below the screen.
        const int room = dialog->screen()->availableSize().height() -
                         dialog->style()->pixelMetric(QStyle::PM_TitleBarHeight);
        if (dialog->height() > room) dialog->resize(dialog->width(), room);
        // Shown first: a handler may end it while it appears, and exec would wait for that forever.
        dialog->setModal(true);
        dialog->show();
        if (widget() && dialog->isVisible()) dialog->exec(); // until it is hidden
    }
    DestroyWindow();
    return m_result;
}

void CDialog::EndDialog(int result) {
    m_result = result;
    m_hasEnded = true;
    ShowWindow(SW_HIDE);
}

BOOL CDialog::OnInitDialog() {
    UpdateData(FALSE);
    return TRUE;
}

void CDialog::OnOK() {
    if (UpdateData()) EndDialog(IDOK);
}

void CDialog::OnClose() { SendMessage(WM_COMMAND, IDCANCEL); }

// Commands of the whole program, from keys of the dialog, go on to the window that it belongs to.
BOOL CDialog::OnCmdMsg(UINT id, int code, void* extra, AFX_CMDHANDLERINFO* info) {
    if (CWnd::OnCmdMsg(id, code, extra, info)) return TRUE;
    if ((code != CN_COMMAND && code != CN_UPDATE_COMMAND_UI) || id < 0x8000 || id >= 0xF000) return FALSE;
    if (CWnd* parent = GetParent()) return parent->OnCmdMsg(id, code, extra, info);
    return AfxGetApp() && AfxGetApp()->OnCmdMsg(id, code, extra, info);
}
