#pragma once

#include "platform/windows/Font.h"

#include <QBrush>
#include <QImage>
#include <QPen>

class CDC;

// What a CDC draws with. A selected object stays where it is until another one, or none, is selected.
//
// A pen or brush without a colour draws nothing.

inline constexpr int PS_SOLID = 0, PS_DASH = 1, PS_DOT = 2;

class CPen {
public:
    CPen() = default;
    CPen(int style, int width, COLORREF color) { CreatePen(style, width, color); }
    BOOL CreatePen(int style, int width, COLORREF color); // a width of 0 is one pixel, however it is drawn

    QPen pen = Qt::NoPen;
};

class CBrush {
public:
    CBrush() = default;
    explicit CBrush(COLORREF color) { CreateSolidBrush(color); }
    BOOL CreateSolidBrush(COLORREF color);

    QBrush brush;
};

// A picture. The program's own are resources<QImage>().
class CBitmap {
public:
    BOOL LoadBitmap(UINT id);
    BOOL CreateCompatibleBitmap(const CDC* dc, int width, int height); // black
    void DeleteObject() { image = {}; }

    QImage image;
};
