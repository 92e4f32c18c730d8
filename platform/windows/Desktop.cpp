/*
 * Answers questions about screen and pointer through Qt, and shares the pointer's place and its
 * clip with WindowEvents, where an empty clip stands for a free pointer.
 */
#include "platform/windows/Desktop.h"

#include "platform/services/DiskPath.h"
#include "platform/windows/Convert.h"
#include "platform/windows/WindowEvents.h"

#include <QApplication>
#include <QCursor>
#include <QDesktopServices>
#include <QScreen>
#include <QUrl>

int GetSystemMetrics(int what) {
    switch (what) {
    case SM_CXSCREEN:
        return QApplication::primaryScreen()->size().width();
    case SM_CYSCREEN:
        return QApplication::primaryScreen()->size().height();
    case SM_CXDRAG:
    case SM_CYDRAG:
        return QApplication::startDragDistance();
    }
    // An unknown index gives 0.
    return 0;
}

void GetCursorPos(POINT* point) { *point = fromQt(QCursor::pos()); }

void SetCursorPos(int x, int y) {
    WindowEvents::instance().pointer = {x, y};
    QCursor::setPos(x, y);
}

static QRect wholeDesktop() { return QApplication::primaryScreen()->virtualGeometry(); }

BOOL ClipCursor(const RECT* rect) {
    WindowEvents& events = WindowEvents::instance();
    // Cut to the desktop: on a single screen 1920 wide, 1800 to 2000 becomes 1800 to 1920.
    events.clip = rect ? toQt(*rect) & wholeDesktop() : QRect();
    // A clip as large as the desktop holds nothing back, so it counts as free.
    if (events.clip == wholeDesktop()) events.clip = {};
    // Brought up to date before keepInClip is called.
    events.pointer = QCursor::pos();
    events.keepInClip();
    return TRUE;
}

BOOL GetClipCursor(RECT* rect) {
    const QRect clip = WindowEvents::instance().clip;
    *rect = fromQt(clip.isEmpty() ? wholeDesktop() : clip);
    return TRUE;
}

BOOL openWithDesktop(const char* file) {
    return QDesktopServices::openUrl(QUrl::fromLocalFile(QString::fromStdString(platform::diskPath(file))));
}
