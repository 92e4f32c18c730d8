/*
 * Keeps a status bar as a row of labels, one for each indicator id. SetIndicators fills m_panes,
 * whose order gives the index that the other methods take. OnUpdateCmdUI then goes through the
 * same list and lets the target's handlers set each pane's text and state.
 */
#include "platform/windows/StatusBar.h"

#include "platform/windows/Convert.h"
#include "platform/windows/Keys.h"
#include "platform/windows/Resource.h"
#include "platform/windows/WindowEvents.h"

#include <QLabel>
#include <QMainWindow>
#include <QStatusBar>

IMPLEMENT_DYNAMIC(CStatusBar, CControlBar)

BOOL CStatusBar::Create(CWnd* parent, DWORD style, UINT id) {
    if (!CControlBar::Create(nullptr, nullptr, style, {}, parent, id)) return FALSE;
    joinFrame(parent);
    return TRUE;
}

QWidget* CStatusBar::createWidget(QWidget* parent, const CREATESTRUCT&) {
    auto* const bar = new QStatusBar(parent);
    // Only a main window has a place for a status bar in its layout; under another parent it is a
    // plain child.
    if (auto* window = qobject_cast<QMainWindow*>(parent)) window->setStatusBar(bar);
    return bar;
}

// The lock keys, whose panes need neither a text nor a handler of the program's.
static constexpr struct {
    UINT id;
    int key;
    const char* text;
} lockKeys[] = {{ID_INDICATOR_CAPS, VK_CAPITAL, "CAP"},
                {ID_INDICATOR_NUM, VK_NUMLOCK, "NUM"},
                {ID_INDICATOR_SCRL, VK_SCROLL, "SCRL"}};

BOOL CStatusBar::SetIndicators(const UINT* ids, int count) {
    auto* const bar = static_cast<QStatusBar*>(widget());
    if (!bar) return FALSE;
    // A second call replaces the panes, so the old labels must go before the list forgets them.
    for (const Pane& pane : m_panes) delete pane.label;
    m_panes.clear();
    for (int i = 0; i != count; ++i) {
        auto* const label = new QLabel(bar);
        CString text = AfxLoadString(ids[i]);
        // The built-in text steps in only where the program's resources have none for this id.
        for (const auto& lock : lockKeys)
            if (ids[i] == lock.id && text.IsEmpty()) text = lock.text;
        label->setText(toQt(text));
        label->setTextFormat(Qt::PlainText);
        // The first pane takes the spare width at the left; the others are permanent, stay at the
        // right and are not covered by temporary messages.
        if (i > 0) {
            bar->addPermanentWidget(label);
        } else {
            label->setMinimumWidth(1); // a long text is cut, and does not widen the window
            bar->addWidget(label, 1);
        }
        m_panes.push_back({ids[i], label});
    }
    if (GetDockingFrame()) GetDockingFrame()->SetMessageText(AFX_IDS_IDLEMESSAGE);
    return TRUE;
}

// Of several panes with the same id the first is found. SetPaneText refuses the -1 of an unknown
// id with FALSE.
int CStatusBar::CommandToIndex(UINT id) const {
    for (std::size_t i = 0; i != m_panes.size(); ++i)
        if (m_panes[i].id == id) return static_cast<int>(i);
    return -1;
}

CString CStatusBar::GetPaneText(int index) const {
    return fromQt(m_panes[static_cast<std::size_t>(index)].label->text());
}

BOOL CStatusBar::SetPaneText(int index, const char* text, BOOL) {
    if (index < 0 || static_cast<std::size_t>(index) >= m_panes.size()) return FALSE;
    m_panes[static_cast<std::size_t>(index)].label->setText(toShown(text ? text : ""));
    return TRUE;
}

void CStatusBar::SetPaneTip(int index, const char* text) {
    m_panes[static_cast<std::size_t>(index)].label->setToolTip(toShown(text));
}

void CStatusBar::OnUpdateCmdUI(CFrameWnd* target, BOOL) {
    struct PaneUI : CCmdUI {
        void Enable(BOOL on) override {
            m_bEnableChanged = TRUE;
            label->setEnabled(on);
        }
        // A pane has no check mark, so a handler that sets one changes nothing here.
        void SetCheck(int) override {}
        void SetText(const char* text) override { label->setText(toQt(text)); }
        QLabel* label;
    } ui;
    ui.m_pOther = this;
    // The counter is the command's own index, so a handler can see which pane it is asked about.
    for (ui.m_nIndex = 0; ui.m_nIndex != m_panes.size(); ++ui.m_nIndex) {
        ui.m_nID = m_panes[ui.m_nIndex].id;
        ui.label = m_panes[ui.m_nIndex].label;
        // Done before DoUpdate, so that a handler of the program's for the same id has the last
        // word.
        for (const auto& lock : lockKeys)
            if (ui.m_nID == lock.id) ui.Enable(WindowEvents::instance().keyboard.isOn(lock.key));
        // With false, a pane that has no handler is not disabled for it, and a lock pane keeps the
        // state just set.
        ui.DoUpdate(target, false);
    }
}
