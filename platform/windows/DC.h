#pragma once

#include "platform/windows/GdiObjects.h"
#include "platform/windows/Rect.h"

#include <QFont>
#include <QPainter>
#include <optional>

class CWnd;

inline constexpr int MM_TEXT = 1, MM_LOMETRIC = 2, MM_HIMETRIC = 3; // pixels, 0.1 and 0.01 millimetres

inline constexpr int TRANSPARENT = 1, OPAQUE = 2;

inline constexpr UINT DT_LEFT = 0, DT_CENTER = 1, DT_RIGHT = 2, DT_VCENTER = 4;

struct TEXTMETRIC {
    LONG tmHeight, tmAscent, tmExternalLeading, tmAveCharWidth;
};

// Draws on a window or a picture. A point names the middle of a pixel, counted from the top left corner
// unless SetMapMode and the origins say otherwise; lines between the pixels are smoothed.
class CDC {
public:
    CDC() = default;                                    // draws on the bitmap that is selected into it
    explicit CDC(QPainter& painter) { begin(painter); } // goes on with what Qt has begun
    CDC(const CDC&) = delete;
    CDC& operator=(const CDC&) = delete;

    // What was selected before; null stands for what there is at the start: a thin black pen, no brush and
    // the window's font.
    CPen* SelectObject(CPen* pen);
    CBrush* SelectObject(CBrush* brush);
    CFont* SelectObject(CFont* font);
    CBitmap* SelectObject(CBitmap* bitmap);

    COLORREF SetTextColor(COLORREF color);
    COLORREF SetBkColor(COLORREF color); // behind texts, when the mode is OPAQUE
    int SetBkMode(int mode);

    // In the metric modes y grows upwards. The point of the window's origin lies at the pixel of the
    // viewport's.
    int SetMapMode(int mode);
    void SetWindowOrg(int x, int y) { m_windowOrigin = {x, y}; }
    void SetViewportOrg(int x, int y) { m_viewportOrigin = {x, y}; }
    CSize GetWindowExt() const; // of all that is drawn on
    void LPtoDP(POINT* points, int count = 1) const;
    void DPtoLP(POINT* points, int count = 1) const;

    void MoveTo(int x, int y) { m_position = {x, y}; }
    void LineTo(int x, int y);
    void Polyline(const POINT* points, int count);
    void Rectangle(const RECT& rect);
    void Ellipse(const RECT& rect);
    void FillSolidRect(const RECT& rect, COLORREF color);
    // From the place of the bitmap that is selected into `source`.
    void BitBlt(int x, int y, int width, int height, const CDC& source, int sourceX, int sourceY);

    void TextOut(int x, int y, const char* text);                   // its top left corner
    void DrawText(const char* text, const RECT& rect, UINT format); // one line, cut off at the edges
    CSize GetTextExtent(const char* text) const;
    void GetTextMetrics(TEXTMETRIC* metrics) const;

    // In the look of the desktop.
    void DrawFocusRect(const RECT& rect);

    QPainter* painter() const { return m_painter; } // null where nothing can be drawn
    const QPaintDevice* device() const { return m_device; }

protected:
    void begin(QPainter& painter);
    void measureOn(const QPaintDevice& device, const QFont& font);

private:
    double pixelsPerUnit() const;
    QPointF toDevice(const POINT& point) const;
    QRectF toDevice(const RECT& rect) const;
    void applyPen();
    QFontMetricsF fontMetrics() const;
    void drawText(const QPointF& corner, const QString& text);

    QPainter* m_painter = nullptr;
    const QPaintDevice* m_device = nullptr;
    std::optional<QPainter> m_onBitmap;

    CPen* m_pen = nullptr;
    CBrush* m_brush = nullptr;
    CFont* m_font = nullptr;
    CBitmap* m_bitmap = nullptr;
    QImage m_ellipse; // the last one, with this pen and brush
    QFont m_windowFont;
    COLORREF m_textColor = 0, m_backColor = 0xFFFFFF;
    int m_backMode = OPAQUE;

    int m_mapMode = MM_TEXT;
    CPoint m_windowOrigin, m_viewportOrigin, m_position;
};

// Draws on a window, during its OnPaint.
class CPaintDC : public CDC {
public:
    explicit CPaintDC(CWnd* window);

private:
    QPainter m_onWindow;
};

// Measures texts for a window at any time. It cannot draw: a window shows what its OnPaint draws.
class CClientDC : public CDC {
public:
    explicit CClientDC(const CWnd* window);
};

inline constexpr int COLOR_WINDOW = 5, COLOR_WINDOWTEXT = 8, COLOR_HIGHLIGHT = 13, COLOR_HIGHLIGHTTEXT = 14,
                     COLOR_3DFACE = 15, COLOR_GRAYTEXT = 17;
COLORREF GetSysColor(int index); // of the desktop
