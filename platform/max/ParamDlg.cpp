/*
 * Carries maps between the map buttons of a dialog, and stacks dialog pages in a scrolled column,
 * each under a title button that folds it. A dragged map is found and put down by the number that
 * the dialog gives for a button's window. The panel keeps a table from page windows to title
 * buttons: adding a page fills it, the open state is read from the button, and removing a page
 * takes out both.
 */
#include "platform/max/ParamDlg.h"

#include "platform/windows/Convert.h"

#include <QScrollArea>
#include <QScrollBar>
#include <QToolButton>
#include <QVBoxLayout>

namespace max {

// ------------------------------------------------------------------------------------------ maps on the move

ISubMap* TexDADMgr::maps() const { return dynamic_cast<ISubMap*>(m_dialog->GetThing()); }

// Null for a window that is no map button, for which the dialog gives a negative number.
ReferenceTarget* TexDADMgr::GetInstance(HWND from) {
    const int map = m_dialog->FindSubTexFromHWND(from);
    return map < 0 ? nullptr : maps()->GetSubTexmap(map);
}

bool TexDADMgr::OkToDrop(ReferenceTarget* thing, HWND to) {
    // The first test is also what allows Drop to cast the thing to a Texmap.
    return thing->SuperClassID() == TEXMAP_CLASS_ID && m_dialog->FindSubTexFromHWND(to) >= 0;
}

void TexDADMgr::Drop(ReferenceTarget* thing, HWND to) {
    if (OkToDrop(thing, to))
        maps()->SetSubTexmap(m_dialog->FindSubTexFromHWND(to), static_cast<Texmap*>(thing));
}

DADBitmapCarrier* GetDADBitmapCarrier() {
    static DADBitmapCarrier carrier;
    return &carrier;
}

// --------------------------------------------------------------------------------------------------- rollups

static QScrollArea* area(const RollupPanel* panel) { return static_cast<QScrollArea*>(panel->widget()); }

QWidget* RollupPanel::createWidget(QWidget* parent, const CREATESTRUCT&) {
    auto* const pages = new QWidget;
    auto* const layout = new QVBoxLayout(pages);
    layout->setSpacing(0);
    // The stretch stays the last item and takes the spare height, so that a few pages stand
    // together at the top.
    layout->addStretch();
    auto* const scrolled = new QScrollArea(parent);
    scrolled->setWidgetResizable(true);
    scrolled->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    scrolled->setWidget(pages);
    return scrolled;
}

QWidget* RollupPanel::clientWidget() const { return widget() ? area(this)->widget() : nullptr; }

HWND RollupPanel::AddRollupPage(CDialog& page, UINT dialogTemplate, const char* title, DWORD, int) {
    if (!widget() || !page.Create(dialogTemplate, this)) return nullptr;
    auto* const header = new QToolButton;
    header->setText(toQt(CString(title)));
    header->setCheckable(true);
    header->setChecked(true);
    header->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    header->setArrowType(Qt::DownArrow);
    header->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    // The page's widget is the context, so the connection ends with it and a late click can't
    // reach a deleted body.
    QObject::connect(header, &QToolButton::toggled, page.widget(), [header, body = page.widget()](bool open) {
        header->setArrowType(open ? Qt::DownArrow : Qt::RightArrow);
        body->setVisible(open);
    });
    auto* const layout = static_cast<QVBoxLayout*>(clientWidget()->layout());
    // Both go in before the stretch: in an empty panel the count is 1 and the title goes to 0,
    // then the count is 2 and the page goes to 1.
    layout->insertWidget(layout->count() - 1, header);
    layout->insertWidget(layout->count() - 1, page.widget());
    page.widget()->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Maximum);
    page.ShowWindow(SW_SHOW);
    // Without a horizontal scroll bar the panel must stay wide enough for its pages and the
    // vertical bar.
    area(this)->setMinimumWidth(clientWidget()->sizeHint().width() +
                                area(this)->verticalScrollBar()->width());
    m_titles[page.GetSafeHwnd()] = header;
    return page.GetSafeHwnd();
}

void RollupPanel::DeleteRollupPage(HWND page) {
    const auto title = m_titles.find(page);
    if (title == m_titles.end()) return;
    if (widget()) title->second->deleteLater(); // else it is gone with the panel
    m_titles.erase(title);
    if (CWnd* window = CWnd::FromHandle(page)) window->DestroyWindow();
}

bool RollupPanel::IsRollupPanelOpen(HWND page) {
    const auto title = m_titles.find(page);
    return widget() && title != m_titles.end() && static_cast<QToolButton*>(title->second)->isChecked();
}

int RollupPanel::GetRollupScrollPos() { return widget() ? area(this)->verticalScrollBar()->value() : 0; }
void RollupPanel::SetRollupScrollPos(int position) {
    if (widget()) area(this)->verticalScrollBar()->setValue(position);
}

} // namespace max
