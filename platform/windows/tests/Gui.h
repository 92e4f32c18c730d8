#pragma once

#include "platform/windows/Convert.h"
#include "platform/windows/Session.h"
#include "platform/windows/Wnd.h"
#include "testkit/Messages.h"
#include "testkit/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QCursor>
#include <QMenu>
#include <QMenuBar>
#include <QTest>
#include <QWidget>
#include <chrono>
#include <filesystem>
#include <iterator>
#include <string>
#include <thread>
#include <vector>

// For tests with windows: without a display, with settings of their own, and with hands for the user.
//
// Pictures of windows go to the folder that GUI_PICTURES names, if any, for a person to look at.

namespace gui {

inline std::ptrdiff_t countThreads() {
    return std::distance(std::filesystem::directory_iterator("/proc/self/task"), {});
}

class Environment : public testing::Environment {
public:
    void SetUp() override {
        ::setenv("QT_QPA_PLATFORM", "offscreen", 0);
        ::setenv("XDG_CONFIG_HOME", m_settings.path().c_str(), 1);
        // This thread draws alone: tests run beside each other anyway.
        ::setenv("LP_NUM_THREADS", "0", 0);
        ::setenv("MESA_SHADER_CACHE_DISABLE", "true", 0);
        m_session.emplace(m_argc, m_argv);
        // While Qt knows no place of the mouse, it may take a click in a menu for the one that opened it.
        QCursor::setPos(1, 1);
        QCoreApplication::processEvents();
    }
    void TearDown() override {
        m_session.reset();
        for (int i = 0; i < 100 && countThreads() > 1; ++i)
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }

private:
    testkit::TemporaryFolder m_settings;
    int m_argc = 1;
    char m_name[5] = "test";
    char* m_argv[2] = {m_name, nullptr};
    std::optional<WindowSession> m_session;
};
inline testing::Environment* const environment = testing::AddGlobalTestEnvironment(new Environment);

// Lets everything happen that is waiting to: posted messages, painting, idle work.
inline void settle() {
    for (int i = 0; i != 10; ++i) QCoreApplication::processEvents();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

inline void show(CWnd& window) {
    window.ShowWindow(SW_SHOW);
    window.SetActiveWindow();
    (void)QTest::qWaitForWindowActive(window.widget(), 1000);
    settle();
}

inline QImage picture(CWnd& window, const std::string& name = {}) {
    const QImage image = window.widget()->grab().toImage();
    if (const char* folder = std::getenv("GUI_PICTURES"); folder && !name.empty())
        image.save(QString::fromStdString(std::string(folder) + "/" + name + ".png"));
    return image;
}

// The mouse goes the whole way through the top-level window, which finds out what is under it. The points are
// in client coordinates of `window`.
inline void press(CWnd& window, CPoint point, Qt::MouseButton button = Qt::LeftButton,
                  Qt::KeyboardModifiers modifiers = {}) {
    QWidget* const widget = window.clientWidget();
    QTest::mousePress(widget->window()->windowHandle(), button, modifiers,
                      widget->mapTo(widget->window(), toQt(point)));
}
inline void release(CWnd& window, CPoint point, Qt::MouseButton button = Qt::LeftButton,
                    Qt::KeyboardModifiers modifiers = {}) {
    QWidget* const widget = window.clientWidget();
    QTest::mouseRelease(widget->window()->windowHandle(), button, modifiers,
                        widget->mapTo(widget->window(), toQt(point)));
}
inline void click(CWnd& window, CPoint point, Qt::MouseButton button = Qt::LeftButton,
                  Qt::KeyboardModifiers modifiers = {}) {
    const HWND handle = &window;
    press(window, point, button, modifiers);
    if (IsWindow(handle)) release(window, point, button, modifiers);
}
inline void doubleClick(CWnd& window, CPoint point) {
    QWidget* const widget = window.clientWidget();
    QTest::mouseDClick(widget->window()->windowHandle(), Qt::LeftButton, {},
                       widget->mapTo(widget->window(), toQt(point)));
}
inline void move(CWnd& window, CPoint point) { // with the buttons that are pressed
    QWidget* const widget = window.clientWidget();
    QTest::mouseMove(widget->window()->windowHandle(), widget->mapTo(widget->window(), toQt(point)));
}
inline void drag(CWnd& window, CPoint from, CPoint to) {
    press(window, from);
    move(window, CPoint((from.x + to.x) / 2, (from.y + to.y) / 2));
    move(window, to);
    release(window, to);
}

// Keys go to the window itself, whether or not it has the focus.
inline void key(CWnd& window, Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
    QTest::keyClick(window.widget(), key, modifiers);
}
inline void type(CWnd& window, const char* text) {
    for (const QChar character : toQt(text)) {
        const int code = character.toUpper().unicode();
        for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
            QKeyEvent event(type, code, character.isUpper() ? Qt::ShiftModifier : Qt::NoModifier, character);
            QApplication::sendEvent(window.widget(), &event);
        }
    }
}

// Opens the menus of a window one after the other, as in {"&File", "&Open..."}, and clicks the last entry.
// The texts are those of the program, without their keys. False when an entry is missing or greyed.
inline bool choose(CWnd& window, std::initializer_list<const char*> path) {
    QWidget* menu = window.widget()->findChild<QMenuBar*>();
    for (const char* text : path) {
        const QAction* entry = nullptr;
        for (const QAction* action : menu ? menu->actions() : QList<QAction*>())
            if (action->text().section('\t', 0, 0) == toQt(text)) entry = action;
        if (!entry || !entry->isEnabled()) {
            while (QWidget* popup = QApplication::activePopupWidget()) popup->close();
            window.SetActiveWindow();
            return false;
        }
        const auto* const bar = qobject_cast<QMenuBar*>(menu);
        const QRect place = bar ? bar->actionGeometry(const_cast<QAction*>(entry))
                                : static_cast<QMenu*>(menu)->actionGeometry(const_cast<QAction*>(entry));
        QTest::mouseClick(menu, Qt::LeftButton, {}, place.center());
        menu = entry->menu();
        if (menu)
            (void)QTest::qWaitFor([&] { return menu->isVisible(); },
                                  1000); // one inside another takes a while
    }
    settle();
    if (!QApplication::activeWindow()) { // without a display nobody else gives the focus back
        window.SetActiveWindow();
        settle();
    }
    return true;
}

} // namespace gui

// The leak checker falls over threads that are just ending, so it leaves out the few runs that end with some.
extern "C" __attribute__((used)) inline int __lsan_is_turned_off() { return gui::countThreads() > 1; }
