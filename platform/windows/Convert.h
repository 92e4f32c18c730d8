#pragma once

#include "platform/mfc/String.h"
#include "platform/services/Text.h"
#include "platform/windows/Rect.h"

#include <QColor>
#include <QRect>
#include <QString>

// Between the system's texts and measures and Qt's. Text becomes Unicode here and nowhere else.

inline QString toQt(std::string_view text) { return QString::fromStdString(platform::toUtf8(text)); }
inline CString fromQt(const QString& text) { return platform::fromUtf8(text.toStdString()); }
// For what is only read: names that the system's text cannot spell stand in it as disks spell them.
inline QString toShown(std::string_view text) { return QString::fromStdString(platform::readable(text)); }
// For what is edited.
inline QString toField(std::string_view text) { return QString::fromStdString(platform::toField(text)); }
inline CString fromField(const QString& text) { return platform::fromField(text.toStdString()); }

inline QPoint toQt(const POINT& point) { return {point.x, point.y}; }
inline CPoint fromQt(const QPoint& point) { return {point.x(), point.y()}; }
inline QSize toQt(const SIZE& size) { return {size.cx, size.cy}; }
inline CSize fromQt(const QSize& size) { return {size.width(), size.height()}; }
inline QRect toQt(const RECT& rect) {
    return {rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top};
}
inline CRect fromQt(const QRect& rect) {
    return {rect.x(), rect.y(), rect.x() + rect.width(), rect.y() + rect.height()};
}

inline QColor toQtColor(COLORREF color) { return {GetRValue(color), GetGValue(color), GetBValue(color)}; }
inline COLORREF fromQt(const QColor& color) { return RGB(color.red(), color.green(), color.blue()); }
