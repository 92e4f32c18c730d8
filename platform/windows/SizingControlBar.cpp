#include "platform/windows/SizingControlBar.h"

#include "platform/windows/App.h"
#include "platform/windows/Convert.h"
#include "platform/windows/MessageMap.h"

#include <QDockWidget>
#include <QMainWindow>
#include <QScreen>

IMPLEMENT_DYNAMIC(CSizingControlBar, CControlBar)

BEGIN_MESSAGE_MAP(CSizingControlBar, CControlBar)
ON_WM_CLOSE()
END_MESSAGE_MAP()

// What is inside the pane. It asks for the pane's size, which the user may change to anything.
struct PaneContent : QWidget {
    using QWidget::QWidget;
    QSize sizeHint() const override { return size; }
    QSize minimumSizeHint() const override { return {1, 1}; }

    QSize size;
};

BOOL CSizingControlBar::Create(const char* title, CWnd* frame, CSize size, BOOL, UINT id, DWORD style) {
    m_barStyle = style & 0xFFFF;
    if (!CreateEx(0, nullptr, title, style, {0, 0, size.cx, size.cy}, frame, id)) return FALSE;
    joinFrame(frame);
    return TRUE;
}

QWidget* CSizingControlBar::createWidget(QWidget* parent, const CREATESTRUCT& create) {
    auto* const pane = new QDockWidget(parent);
    auto* const content = new PaneContent(pane);
    content->size = {create.cx, create.cy};
    pane->setWidget(content);
    return pane;
}

QDockWidget* CSizingControlBar::dock() const { return static_cast<QDockWidget*>(widget()); }

QWidget* CSizingControlBar::clientWidget() const { return widget() ? dock()->widget() : nullptr; }

BOOL CSizingControlBar::IsFloating() const { return widget() && dock()->isFloating(); }

void CSizingControlBar::EnableDocking(DWORD sides) {
    dock()->setAllowedAreas(Qt::DockWidgetAreas(allowedSides(sides)));
}

void CSizingControlBar::SaveState(const char* section) {
    if (!widget()) return;
    CWinApp& app = *AfxGetApp();
    app.WriteProfileInt(section, "Width", clientWidget()->width());
    app.WriteProfileInt(section, "Height", clientWidget()->height());
}

void CSizingControlBar::LoadState(const char* section) {
    auto* const content = static_cast<PaneContent*>(clientWidget());
    if (!content) return;
    CWinApp& app = *AfxGetApp();
    const QSize size(app.GetProfileInt(section, "Width", 0), app.GetProfileInt(section, "Height", 0));
    if (size.isEmpty()) return;
    content->size = size.boundedTo(content->screen()->size());
    content->updateGeometry();
}

void CSizingControlBar::OnUpdateCmdUI(CFrameWnd* target, BOOL disableIfNoHandler) {
    UpdateDialogControls(target, disableIfNoHandler);
}
