/*
 * Turns the number of a look into a Qt cursor and lays it over the whole program as Qt's override
 * cursor, with the last number kept to tell whether Qt's stack is pushed, changed or popped.
 */
#include "platform/windows/Cursor.h"

#include "platform/windows/CursorPicture.h"
#include "platform/windows/Resource.h"

#include <QCursor>
#include <QGuiApplication>
#include <QPixmap>
#include <utility>

static QCursor lookOf(HCURSOR cursor) {
    if (const CursorPicture* own = resources<CursorPicture>().find(cursor))
        return QCursor(QPixmap::fromImage(own->image), own->hotSpot.x, own->hotSpot.y);
    switch (cursor) {
    case hiddenPointer:
        return Qt::BlankCursor;
    case IDC_WAIT:
        return Qt::WaitCursor;
    case IDC_CROSS:
        return Qt::CrossCursor;
    case IDC_SIZENWSE:
        return Qt::SizeFDiagCursor;
    case IDC_SIZEALL:
        return Qt::SizeAllCursor;
    case IDC_NO:
        return Qt::ForbiddenCursor;
    case IDC_APPSTARTING:
        return Qt::BusyCursor;
    default:
        return Qt::ArrowCursor;
    }
}

HCURSOR SetCursor(HCURSOR cursor) {
    static HCURSOR current = 0;
    const HCURSOR old = std::exchange(current, cursor);
    if (cursor == old) return old;
    // Qt stacks these cursors: IDC_WAIT, IDC_NO, 0 is one push, one change and one pop, so that no
    // old look stays underneath.
    if (!cursor)
        QGuiApplication::restoreOverrideCursor();
    else if (old)
        QGuiApplication::changeOverrideCursor(lookOf(cursor));
    else
        QGuiApplication::setOverrideCursor(lookOf(cursor));
    return old;
}
