/*
 * Value types for sizes, points and rectangles, built on the plain SIZE, POINT and RECT structs,
 * from which they convert implicitly and to which they add no data. Points and sizes combine by
 * kind: a point moved by a size stays a point, while the difference of two points is a size.
 * Rectangles keep four edges and derive the rest, and nothing forces the edges into order, so
 * arithmetic can leave a rectangle inverted, which counts as empty.
 */
#pragma once

#include "platform/windows/Types.h"

#include <algorithm>

struct CSize : SIZE {
    constexpr CSize() : SIZE{} {}
    constexpr CSize(int x, int y) : SIZE{x, y} {}
    constexpr CSize(const SIZE& size) : SIZE(size) {}

    friend constexpr bool operator==(const CSize& a, const CSize& b) { return a.cx == b.cx && a.cy == b.cy; }
    friend constexpr CSize operator+(const CSize& a, const CSize& b) { return {a.cx + b.cx, a.cy + b.cy}; }
    friend constexpr CSize operator-(const CSize& a, const CSize& b) { return {a.cx - b.cx, a.cy - b.cy}; }
};

struct CPoint : POINT {
    constexpr CPoint() : POINT{} {}
    constexpr CPoint(int x, int y) : POINT{x, y} {}
    constexpr CPoint(const POINT& point) : POINT(point) {}
    // The position that a mouse message carries.
    constexpr explicit CPoint(LPARAM lParam)
        : POINT{static_cast<std::int16_t>(LOWORD(lParam)), static_cast<std::int16_t>(HIWORD(lParam))} {}

    void Offset(int dx, int dy) { x += dx, y += dy; }
    // Keeps 16 bits per coordinate, which the LPARAM constructor sign-extends: (-1, 5) packs to
    // 0x0005FFFF and comes back intact, but an x of 70000 returns as 4464.
    constexpr LPARAM toParam() const { return MAKELPARAM(x, y); }

    friend constexpr bool operator==(const CPoint& a, const CPoint& b) { return a.x == b.x && a.y == b.y; }
    friend constexpr CPoint operator+(const CPoint& a, const CSize& b) { return {a.x + b.cx, a.y + b.cy}; }
    friend constexpr CPoint operator-(const CPoint& a, const CSize& b) { return {a.x - b.cx, a.y - b.cy}; }
    friend constexpr CSize operator-(const CPoint& a, const CPoint& b) { return {a.x - b.x, a.y - b.y}; }
};

// `right` and `bottom` lie just outside.
struct CRect : RECT {
    constexpr CRect() : RECT{} {}
    constexpr CRect(int left, int top, int right, int bottom) : RECT{left, top, right, bottom} {}
    constexpr CRect(const RECT& rect) : RECT(rect) {}
    constexpr CRect(const POINT& corner, const SIZE& size)
        : RECT{corner.x, corner.y, corner.x + size.cx, corner.y + size.cy} {}
    // The second argument's type decides its meaning: from corner (10, 10), a size of (20, 20)
    // puts `right` at 30, a point (20, 20) puts it at 20.
    constexpr CRect(const POINT& topLeft, const POINT& bottomRight)
        : RECT{topLeft.x, topLeft.y, bottomRight.x, bottomRight.y} {}

    // Functions that take a RECT* get one from a CRect.
    operator RECT*() { return this; }
    operator const RECT*() const { return this; }

    constexpr int Width() const { return right - left; }
    constexpr int Height() const { return bottom - top; }
    constexpr CSize Size() const { return {Width(), Height()}; }
    constexpr CPoint TopLeft() const { return {left, top}; }
    constexpr CPoint BottomRight() const { return {right, bottom}; }
    // Division truncates toward zero, so edges 0 and 5 give 2, and -5 and 0 give -2.
    constexpr CPoint CenterPoint() const { return {(left + right) / 2, (top + bottom) / 2}; }
    constexpr bool IsRectEmpty() const { return left >= right || top >= bottom; }
    constexpr bool PtInRect(const POINT& point) const {
        return point.x >= left && point.x < right && point.y >= top && point.y < bottom;
    }

    void SetRectEmpty() { *this = {}; }
    void InflateRect(int x, int y) { InflateRect(x, y, x, y); }
    void InflateRect(int l, int t, int r, int b) { left -= l, top -= t, right += r, bottom += b; }
    // Nothing stops at zero: taking 6 from each side of 0..10 leaves left 6 and right 4, a width
    // of -2.
    void DeflateRect(int x, int y) { InflateRect(-x, -y); }
    void DeflateRect(int l, int t, int r, int b) { InflateRect(-l, -t, -r, -b); }
    void OffsetRect(int x, int y) { left += x, top += y, right += x, bottom += y; }
    void OffsetRect(const POINT& by) { OffsetRect(by.x, by.y); }

    // False, and an empty rectangle, when they do not overlap.
    bool IntersectRect(const RECT& a, const RECT& b) {
        *this = {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
                 std::min(a.bottom, b.bottom)};
        // Disjoint spans such as 0..10 and 20..30 give left 20 and right 10; spans that merely
        // touch give equal edges. Both end up zeroed.
        if (!IsRectEmpty()) return true;
        SetRectEmpty();
        return false;
    }

    // Compares edges, not area, so two empty rectangles at different places are unequal.
    friend constexpr bool operator==(const CRect& a, const CRect& b) {
        return a.left == b.left && a.top == b.top && a.right == b.right && a.bottom == b.bottom;
    }
    friend constexpr CRect operator+(const CRect& a, const POINT& b) {
        return {a.left + b.x, a.top + b.y, a.right + b.x, a.bottom + b.y};
    }
    friend constexpr CRect operator-(const CRect& a, const POINT& b) { return a + POINT{-b.x, -b.y}; }
};
