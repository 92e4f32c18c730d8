#include "platform/windows/SizingControlBar.h"

#include "platform/windows/App.h"
#include "platform/windows/Convert.h"
#include "platform/windows/MessageMap.h"

#include <QDockWidget>
#include <QGuiApplication>
#include <QLayout>
#include <QMainWindow>
#include <QResizeEvent>
#include <QScreen>
#include <QTimer>

IMPLEMENT_DYNAMIC(CSizingControlBar, CControlBar)

BEGIN_MESSAGE_MAP(CSizingControlBar, CControlBar)
ON_WM_CLOSE()
END_MESSAGE_MAP()

// What is inside the pane. It asks for the pane's size, which the user may change to anything. A frame that
// is small for a while leaves its panes less; they take it back when there is room again.
struct PaneContent : QWidget {
    explicit PaneContent(QDockWidget* pane) : QWidget(pane), pane(pane) {
        frame()->installEventFilter(this);
        // Elsewhere it needs another size.
        const auto settle = [this] { isShort = isShort && !frame()->isVisible(); };
        connect(pane, &QDockWidget::dockLocationChanged, this, settle);
        connect(pane, &QDockWidget::topLevelChanged, this, settle);
    }
    QWidget* frame() const { return pane->parentWidget(); }
    QSize sizeHint() const override { return size; }
    QSize minimumSizeHint() const override { return {1, 1}; }

    void ask(QSize wanted) {
        size = wanted;
        isShort = true;
    }
    void resizeEvent(QResizeEvent* event) override {
        if (frame()->size() != frameSize) {
            if (!isShort) ask(event->oldSize());
        } else if (QGuiApplication::mouseButtons()) { // which drag the pane's edge
            size = event->size();
            isShort = false;
        }
    }
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() == QEvent::Resize) QTimer::singleShot(0, this, [this] { growBack(); });
        return false;
    }
    void growBack() {
        QTimer::singleShot(0, this, [this] { frameSize = frame()->size(); }); // when all panes have done so
        auto* const window = qobject_cast<QMainWindow*>(frame());
        // One that is closed or lies behind another's tab would pull at those that are seen.
        if (!isShort || !window || pane->isFloating() || !isVisible() ||
            !window->rect().intersects(pane->geometry()))
            return;
        const bool isBeside =
            window->dockWidgetArea(pane) & (Qt::LeftDockWidgetArea | Qt::RightDockWidgetArea);
        const auto missing = [&] { return isBeside ? size.width() - width() : size.height() - height(); };
        // What the frame gives is for the tabs as well.
        int given = isBeside ? pane->width() : pane->height();
        for (int i = 0; i < 2 && missing() > 0; ++i) {
            window->resizeDocks({pane}, {given += missing()}, isBeside ? Qt::Horizontal : Qt::Vertical);
            window->layout()->activate();
        }
        isShort = missing() > 0;
    }

    QDockWidget* const pane;
    QSize size;
    bool isShort = true; // of this size
    QSize frameSize;     // in which the panes have found their places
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
    content->ask({create.cx, create.cy});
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
    const auto* const content = static_cast<PaneContent*>(clientWidget());
    const QSize now = content->QWidget::size(), size = content->isShort ? now.expandedTo(content->size) : now;
    CWinApp& app = *AfxGetApp();
    app.WriteProfileInt(section, "Width", size.width());
    app.WriteProfileInt(section, "Height", size.height());
}

void CSizingControlBar::LoadState(const char* section) {
    auto* const content = static_cast<PaneContent*>(clientWidget());
    if (!content) return;
    CWinApp& app = *AfxGetApp();
    const QSize size(app.GetProfileInt(section, "Width", 0), app.GetProfileInt(section, "Height", 0));
    if (size.isEmpty()) return;
    content->ask(size.boundedTo(content->screen()->size()));
    content->updateGeometry();
}

void CSizingControlBar::OnUpdateCmdUI(CFrameWnd* target, BOOL disableIfNoHandler) {
    UpdateDialogControls(target, disableIfNoHandler);
}
