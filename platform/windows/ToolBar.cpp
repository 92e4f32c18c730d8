/*
 * Puts command buttons into a QToolBar and keeps an item in m_items for each of its actions, in
 * the same order. A click, a hover or a leave goes to the docking frame as a command or a message
 * text, while OnUpdateCmdUI lets the target enable and check the buttons. SetButtonInfo can turn a
 * separator into a room of fixed width, into which adoptControls later moves the control that the
 * program has placed over it.
 */
#include "platform/windows/ToolBar.h"

#include "platform/windows/Convert.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Resource.h"
#include "platform/windows/ToolBarTemplate.h"
#include "platform/windows/WindowEvents.h"

#include <QAction>
#include <QEvent>
#include <QHBoxLayout>
#include <QToolBar>
#include <functional>
#include <utility>

IMPLEMENT_DYNAMIC(CToolBar, CControlBar)

// Tells when the mouse leaves a button. Of the bar Qt does not say so when a list has opened over it.
class ButtonLeave : public QObject {
public:
    ButtonLeave(QWidget* button, QObject* link, std::function<void()> tell)
        : QObject(link), m_tell(std::move(tell)) {
        // The link owns this filter, so it ends with the link, and Qt then takes it off the button
        // by itself.
        button->installEventFilter(this);
    }

protected:
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() == QEvent::Leave) m_tell();
        return false;
    }

private:
    std::function<void()> m_tell;
};

BOOL CToolBar::Create(CWnd* parent, DWORD style, UINT id) {
    m_barStyle = style & 0xFFFF;
    if (!CControlBar::Create(nullptr, nullptr, style, {}, parent, id)) return FALSE;
    joinFrame(parent);
    // A bar that has found no frame is created all the same, only not docked.
    if (GetDockingFrame()) GetDockingFrame()->DockControlBar(this);
    return TRUE;
}

BOOL CToolBar::CreateEx(CWnd* parent, DWORD, DWORD style, CRect, UINT id) {
    return Create(parent, style, id);
}

QWidget* CToolBar::createWidget(QWidget* parent, const CREATESTRUCT&) { return new QToolBar(parent); }

QToolBar* CToolBar::toolBar() const { return static_cast<QToolBar*>(widget()); }

void CToolBar::EnableDocking(DWORD sides) {
    toolBar()->setAllowedAreas(Qt::ToolBarAreas(allowedSides(sides)));
}

BOOL CToolBar::LoadToolBar(UINT id) {
    const ToolBarTemplate* const buttons = resources<ToolBarTemplate>().find(id);
    // Checked before anything is cleared, so the old buttons stay when there is no such template.
    if (!buttons || !widget()) return FALSE;
    toolBar()->clear();
    m_items.clear();
    for (const ToolBarTemplate::Button& button : buttons->buttons) addItem(button.id, button.icon);
    return TRUE;
}

// A command's text has what the status bar says of it, and after a line end what its button does.
CToolBar::Item& CToolBar::addItem(UINT id, const QIcon& icon) {
    auto* const action = new QAction(icon, QString(), toolBar());
    const CString full = AfxLoadString(id);
    CString text;
    // From a string with two lines the second is taken; a string of one line is used whole.
    action->setText(toQt(AfxExtractSubString(text, full, 1) ? text : full));
    action->setSeparator(!id);
    toolBar()->addAction(action);
    const std::size_t index = m_items.size();
    // The index is captured and not the item, because m_items may move its elements as it grows.
    // The id is read at the click, so one changed by SetButtonInfo counts.
    QObject::connect(action, &QAction::triggered, link(), [this, index] {
        requestIdle(); // no window has got the click, which would ask for it
        if (CFrameWnd* frame = GetDockingFrame()) frame->SendMessage(WM_COMMAND, m_items[index].id);
    });
    QObject::connect(action, &QAction::hovered, link(), [this, index] {
        if (CFrameWnd* frame = GetDockingFrame()) frame->SetMessageText(m_items[index].id);
    });
    if (id)
        new ButtonLeave(toolBar()->widgetForAction(action), link(), [this] {
            if (CFrameWnd* frame = GetDockingFrame()) frame->SetMessageText(AFX_IDS_IDLEMESSAGE);
        });
    // The reference holds only until the next item is added.
    return m_items.emplace_back(id, id ? TBBS_BUTTON : TBBS_SEPARATOR, action);
}

int CToolBar::CommandToIndex(UINT id) const {
    // The first match counts, so 0 finds the first separator without an id.
    for (std::size_t i = 0; i != m_items.size(); ++i)
        if (m_items[i].id == id) return static_cast<int>(i);
    return -1;
}

void CToolBar::SetButtonStyle(int index, UINT style) {
    // The index must be that of an existing item: a -1 from CommandToIndex has to be caught
    // before.
    Item& item = m_items[static_cast<std::size_t>(index)];
    item.style = style;
    // TBBS_CHECKED alone makes the button checkable too, since Qt shows no check on others.
    item.action->setCheckable(style & (TBBS_CHECKBOX | TBBS_CHECKED));
    item.action->setChecked(style & TBBS_CHECKED);
    item.action->setEnabled(!(style & TBBS_DISABLED));
}

void CToolBar::SetButtonText(int index, const char* text) {
    m_items[static_cast<std::size_t>(index)].action->setText(toQt(text));
}

void CToolBar::SetButtonInfo(int index, UINT id, UINT style, int width) {
    Item& item = m_items[static_cast<std::size_t>(index)];
    item.id = id;
    if (!(style & TBBS_SEPARATOR)) {
        SetButtonStyle(index, style);
        return;
    }
    item.style = style;
    // Only the first call swaps the action for one that holds a widget. It is inserted before the
    // old one is taken off, which keeps the place in the bar; later calls find the room and just
    // set its width.
    if (!item.room) {
        item.room = new QWidget(toolBar());
        item.room->setLayout(new QHBoxLayout);
        item.room->layout()->setContentsMargins(0, 0, 0, 0);
        QAction* const place = toolBar()->insertWidget(item.action, item.room);
        toolBar()->removeAction(item.action);
        item.action = place;
    }
    item.room->setFixedWidth(width);
    // The program is about to place a control there.
    QMetaObject::invokeMethod(
        link(), [this] { adoptControls(); }, Qt::QueuedConnection);
}

// From then on controls go where the bar's layout takes their room.
void CToolBar::adoptControls() {
    // Runs from the event loop, when the code that called SetButtonInfo has had time to place its
    // control.
    for (QWidget* control : toolBar()->findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) {
        // Only the horizontal middle decides: a control from 100 to 199 has it at 149 and goes
        // into a room from 90 to 210. The layout makes it a child of the room, so a later run does
        // not meet it here again.
        const int middle = control->geometry().center().x();
        for (const Item& item : m_items)
            if (item.room && fromWidget(control) && middle >= item.room->x() &&
                middle <= item.room->geometry().right())
                item.room->layout()->addWidget(control);
    }
}

void CToolBar::GetItemRect(int index, RECT* rect) const {
    const Item& item = m_items[static_cast<std::size_t>(index)];
    // A hidden bar may not have been laid out yet. It gets the size it wants and its layout runs
    // at once, or the rectangle would be out of date.
    if (!toolBar()->isVisible()) toolBar()->resize(toolBar()->sizeHint());
    toolBar()->layout()->activate();
    const QWidget* const button = toolBar()->widgetForAction(item.action);
    *rect = button ? fromQt(button->geometry()) : CRect();
}

void CToolBar::OnUpdateCmdUI(CFrameWnd* target, BOOL disableIfNoHandler) {
    struct ButtonUI : CCmdUI {
        void Enable(BOOL on) override {
            // As in MFC, this records that a handler has decided about the command.
            m_bEnableChanged = TRUE;
            action->setEnabled(on);
        }
        void SetCheck(int state) override {
            action->setCheckable(true);
            // Only 1 shows a check; 0 and 2 look the same.
            action->setChecked(state == 1);
        }
        void SetText(const char*) override {} // belongs to the menu
        QAction* action;
    } ui;
    ui.m_pOther = this;
    for (ui.m_nIndex = 0; ui.m_nIndex != m_items.size(); ++ui.m_nIndex) {
        const Item& item = m_items[ui.m_nIndex];
        // Rooms for controls are separators as well, so their ids are not updated as buttons.
        if (item.style & TBBS_SEPARATOR) continue;
        ui.m_nID = item.id;
        ui.action = item.action;
        ui.DoUpdate(target, disableIfNoHandler);
    }
    UpdateDialogControls(target, disableIfNoHandler);
}
