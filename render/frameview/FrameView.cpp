#include "render/frameview/FrameView.h"

#include "platform/direct3d/Window.h"
#include "platform/windows/DC.h"
#include "platform/windows/Keys.h"

#include <QDeadlineTimer>
#include <QPainter>
#include <QScreen>
#include <QThread>
#include <QTimer>
#include <QWidget>
#include <QWindow>
#include <cstring>
#include <utility>

FrameView::FrameView(CWnd* window)
    : m_window(window->GetSafeHwnd()), m_picture(std::make_unique<QImage>()),
      m_place(std::make_unique<QRect>()), m_placing(std::make_unique<QTimer>()) {
    // Not at once: window systems answer late, and a change that comes before the answer to the last one can
    // get lost.
    m_placing->setSingleShot(true);
    m_placing->setInterval(50);
    QObject::connect(m_placing.get(), &QTimer::timeout, [this] { placeWindow(); });
    direct3d::setPresenter(m_window, [this](const direct3d::Picture& frame) {
        const bool isFirst = m_picture->isNull();
        if (m_picture->size() != QSize(frame.width, frame.height))
            *m_picture = QImage(frame.width, frame.height, QImage::Format_RGB32);
        std::memcpy(m_picture->bits(), frame.pixels,
                    std::size_t(frame.width) * std::size_t(frame.height) * 4);
        if (std::exchange(m_fillsScreen, frame.fillsScreen) != frame.fillsScreen) m_placing->start();
        if (m_placing->remainingTime() == 0) { // timers wait while a film plays or a level loads
            m_placing->stop();
            placeWindow();
        }
        if (m_painting) return;
        m_isNew = true;
        if (CWnd* const target = CWnd::FromHandle(m_window)) {
            target->InvalidateRect(nullptr, FALSE);
            // Who loads a level behind a progress bar lets no paint through before the end.
            if (isFirst && target->IsWindowVisible()) {
                waitUntilShown();
                placeWindow();
            }
            target->UpdateWindow();
        }
    });
    direct3d::setEventHandler(m_window, takeWaitingMessage);
}

FrameView::~FrameView() {
    direct3d::setPresenter(m_window, {});
    direct3d::setEventHandler(m_window, {});
}

void FrameView::waitUntilShown() const {
    const QWindow* const handle = CWnd::FromHandle(m_window)->widget()->window()->windowHandle();
    for (QDeadlineTimer end(500); !handle->isExposed() && !end.hasExpired(); QThread::msleep(1))
        wasPressedMeanwhile(0); // lets no timer through
}

void FrameView::placeWindow() {
    CWnd* const target = CWnd::FromHandle(m_window);
    if (!target || m_place->isNull() != m_fillsScreen) return; // gone, or there and back in the meantime
    QWidget* const window = target->widget()->window();
    // Its place is for where no window manager sees to that. Others take a window that is moved while it
    // fills the screen for one that no longer wants to, and show their bars above it.
    const bool isPlaced = !window->isMaximized();
    if (m_fillsScreen) {
        *m_place = window->geometry();
        if (isPlaced) window->setGeometry(window->screen()->geometry());
        window->setWindowState(window->windowState() | Qt::WindowFullScreen);
    } else {
        window->setWindowState(window->windowState() & ~Qt::WindowFullScreen);
        if (isPlaced) window->setGeometry(*m_place);
        *m_place = {};
    }
}

bool FrameView::takeNew() {
    m_painting = true;
    return std::exchange(m_isNew, false);
}

void FrameView::paint(CDC& dc, CSize area) {
    m_painting = false;
    QPainter* const painter = dc.painter();
    if (!painter) return;
    const CSize window = dc.GetWindowExt();
    if (m_picture->isNull()) area = {0, 0};
    // On a dense screen the picture has as many pixels as the area has there.
    if (area.cx > 0 && area.cy > 0) painter->drawImage(QRectF(0, 0, area.cx, area.cy), *m_picture);
    if (window.cx > area.cx) painter->fillRect(QRectF(area.cx, 0, window.cx - area.cx, window.cy), Qt::black);
    if (window.cy > area.cy) painter->fillRect(QRectF(0, area.cy, area.cx, window.cy - area.cy), Qt::black);
}

void FrameView::paint(CSize area) {
    CPaintDC dc(CWnd::FromHandle(m_window));
    const CSize window = dc.GetWindowExt();
    if (m_fillsScreen) {
        const QSize size = m_picture->size().scaled(window.cx, window.cy, Qt::KeepAspectRatio);
        area = {size.width(), size.height()};
    }
    dc.FillSolidRect(CRect({0, 0}, window), RGB(0, 0, 0));
    if (QPainter* const painter = dc.painter())
        painter->translate((window.cx - area.cx) / 2, (window.cy - area.cy) / 2);
    paint(dc, area);
}
