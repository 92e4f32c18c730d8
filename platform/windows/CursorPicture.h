#pragma once

#include "platform/windows/Cursor.h"
#include "platform/windows/Rect.h"

#include <QImage>

// A mouse pointer of the program's own: one of resources<CursorPicture>().
struct CursorPicture {
    QImage image;
    CPoint hotSpot;
};
