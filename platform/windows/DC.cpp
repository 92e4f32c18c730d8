/*
 * Draws shapes, pictures and texts through a QPainter, after turning logical coordinates into
 * pixels with the map mode and the two origins. The painter comes from a window, from Qt or from a
 * selected bitmap, and begin hands it the pen, brush and font chosen so far. Without a painter the
 * drawing calls paint nothing, while measuring and converting still work. Selected objects are
 * kept as bare pointers, so they must outlive their selection.
 */
#include "platform/windows/DC.h"

#include "platform/windows/Convert.h"
#include "platform/windows/Wnd.h"

#include <QApplication>
#include <QStyle>
#include <QStyleOption>
#include <QWidget>
#include <cmath>

static constexpr QPointF middle(0.5, 0.5); // of a pixel, from its corner

void CDC::begin(QPainter& painter) {
    m_painter = &painter;
    painter.setRenderHint(QPainter::Antialiasing);
    // Has to come before the rest: applyPen takes the resolution from m_device, and a null font
    // falls back to m_windowFont.
    measureOn(*painter.device(), painter.font());
    applyPen(); // the painter comes with the colours of its window, or of what was drawn before
    SelectObject(m_brush);
    SelectObject(m_font);
}

// Keeps the address of the device but a copy of the font, so the device has to live as long as it
// is measured on.
void CDC::measureOn(const QPaintDevice& device, const QFont& font) {
    m_device = &device;
    m_windowFont = font;
}

// ------------------------------------------------------------------------------------------------ objects

CPen* CDC::SelectObject(CPen* pen) {
    CPen* const old = std::exchange(m_pen, pen);
    applyPen();
    return old;
}

// The painter works in pixels, whatever the mapping is, so that texts stand upright.
void CDC::applyPen() {
    // The pen is then only remembered, and begin applies it later.
    if (!m_painter) return;
    QPen pen = m_pen ? m_pen->pen : QPen(Qt::black);
    // Pen widths are in logical units, but never thinner than a pixel: at 96 dots per inch in
    // MM_LOMETRIC a width of 5 becomes 1.89 pixels, and a width of 2, which would be 0.76, becomes
    // 1.
    pen.setWidthF(std::max(pen.widthF() * pixelsPerUnit(), 1.0));
    m_painter->setPen(pen);
    // Ellipse compares its stored picture by size alone, so a change of pen or brush must empty
    // it.
    m_ellipse = {};
}

CBrush* CDC::SelectObject(CBrush* brush) {
    if (m_painter) m_painter->setBrush(brush ? brush->brush : QBrush());
    m_ellipse = {};
    return std::exchange(m_brush, brush);
}

CFont* CDC::SelectObject(CFont* font) {
    if (m_painter) m_painter->setFont(font ? font->font() : m_windowFont);
    return std::exchange(m_font, font);
}

CBitmap* CDC::SelectObject(CBitmap* bitmap) {
    // Ends the painting on the old image before another painter starts. With a null bitmap or an
    // empty image the DC is left without painter and device.
    m_onBitmap.reset();
    m_painter = nullptr;
    m_device = nullptr;
    if (bitmap && !bitmap->image.isNull()) begin(m_onBitmap.emplace(&bitmap->image));
    return std::exchange(m_bitmap, bitmap);
}

COLORREF CDC::SetTextColor(COLORREF color) { return std::exchange(m_textColor, color); }
COLORREF CDC::SetBkColor(COLORREF color) { return std::exchange(m_backColor, color); }
int CDC::SetBkMode(int mode) { return std::exchange(m_backMode, mode); }

// -------------------------------------------------------------------------------------------- coordinates

double CDC::pixelsPerUnit() const {
    if (m_mapMode == MM_TEXT) return 1;
    // At 96 dots per inch a millimetre is 3.78 pixels, so a unit is 0.378 pixels in MM_LOMETRIC
    // and 0.0378 in MM_HIMETRIC. The horizontal resolution serves both directions.
    const double perMillimetre = (m_device ? m_device->logicalDpiX() : 96) / 25.4;
    return perMillimetre / (m_mapMode == MM_LOMETRIC ? 10 : 100);
}

int CDC::SetMapMode(int mode) {
    const int old = std::exchange(m_mapMode, mode);
    // The width of the pen in pixels depends on the mode.
    applyPen();
    return old;
}

// With MM_LOMETRIC at 96 dots per inch, the window's origin at (0, 0) and the viewport's at (10,
// 300), the point (100, 200) lands at about (47.8, 224.4).
QPointF CDC::toDevice(const POINT& point) const {
    const double unit = pixelsPerUnit();
    return {(point.x - m_windowOrigin.x) * unit + m_viewportOrigin.x,
            (point.y - m_windowOrigin.y) * (m_mapMode == MM_TEXT ? unit : -unit) + m_viewportOrigin.y};
}

// Where y grows upwards, a top of 0 and a bottom of 100 would give a negative height; normalized
// swaps such edges.
QRectF CDC::toDevice(const RECT& rect) const {
    return QRectF(toDevice(POINT{rect.left, rect.top}), toDevice(POINT{rect.right, rect.bottom}))
        .normalized();
}

CSize CDC::GetWindowExt() const {
    if (!m_device) return {};
    // A bitmap counts by its device pixel ratio: 200 pixels at a ratio of 2 are a width of 100.
    const QSizeF size =
        m_bitmap ? m_bitmap->image.deviceIndependentSize() : QSizeF(m_device->width(), m_device->height());
    return fromQt((size / pixelsPerUnit()).toSize());
}

void CDC::LPtoDP(POINT* points, int count) const {
    for (POINT* point = points; point != points + count; ++point) *point = fromQt(toDevice(*point).toPoint());
}

// The way back from toDevice, rounded to whole units: in MM_LOMETRIC at 96 dots per inch, 10
// pixels right of and below the viewport's origin are 26 and -26 units from the window's.
void CDC::DPtoLP(POINT* points, int count) const {
    const double unit = pixelsPerUnit();
    for (POINT* point = points; point != points + count; ++point) {
        const CSize distance = CPoint(*point) - m_viewportOrigin;
        *point = m_windowOrigin +
                 CSize(static_cast<int>(std::lround(distance.cx / unit)),
                       static_cast<int>(std::lround(distance.cy / (m_mapMode == MM_TEXT ? unit : -unit))));
    }
}

// ------------------------------------------------------------------------------------------------- shapes

void CDC::LineTo(int x, int y) {
    // The position moves on without a painter, too, so that a later line starts where this one
    // ends.
    const CPoint start = std::exchange(m_position, {x, y});
    QPointF from = toDevice(start), to = toDevice(m_position);
    // Along the pixels a line stays sharp.
    if (start.x == x || start.y == y) from = from.toPoint(), to = to.toPoint();
    // A line one pixel wide around y = 76.5 fills just row 76; around 76.1 it would be smeared
    // over two rows.
    if (m_painter) m_painter->drawLine(from + middle, to + middle);
}

void CDC::Polyline(const POINT* points, int count) {
    if (!m_painter) return;
    QPolygonF line;
    line.reserve(count);
    for (const POINT* point = points; point != points + count; ++point) line << toDevice(*point) + middle;
    // The time for a broad line grows with the square of its points, so it is drawn in pieces.
    const int piece = m_painter->pen().style() == Qt::SolidLine ? 256 : count;
    // Neighbouring pieces share a point, so the line has no gaps: 600 points are drawn from 0, 255
    // and 510, with 256, 256 and 90 points. Other pen styles go in one piece, as their pattern
    // would start again at each joint. Fewer than two points draw nothing.
    for (int first = 0; first < count - 1; first += piece - 1)
        m_painter->drawPolyline(line.constData() + first, std::min(piece, count - first));
}

void CDC::Rectangle(const RECT& rect) {
    if (!m_painter) return;
    m_painter->setRenderHint(QPainter::Antialiasing, false); // which would let the brush show through the pen
    // Without smoothing, Qt's one-pixel outline reaches a pixel further right and down than the
    // rectangle given to it. Taking one off lets 10 to 20 cover the pixels 10 to 19.
    m_painter->drawRect(toDevice(rect).toRect().adjusted(0, 0, -1, -1));
    m_painter->setRenderHint(QPainter::Antialiasing);
}

static void drawEllipse(QPainter& painter, const QRectF& place) {
    // Qt centres the outline on the curve, so half a pixel inwards keeps a one-pixel pen inside
    // the place.
    painter.drawEllipse(place.adjusted(0.5, 0.5, -0.5, -0.5));
}

// Small ones, as the nodes of a curve, come in thousands: they are drawn once and then copied.
void CDC::Ellipse(const RECT& rect) {
    if (!m_painter) return;
    const QRectF place = toDevice(rect);
    const QSize size = place.size().toSize();
    if (std::max(size.width(), size.height()) > 32) {
        drawEllipse(*m_painter, place);
        return;
    }
    const double density = m_device->devicePixelRatio();
    // The picture is kept in device pixels: a size of 8 by 8 at a density of 2 is 16 by 16. An
    // emptied picture differs in size and is drawn anew.
    if (m_ellipse.size() != size * density) {
        m_ellipse = QImage(size * density, QImage::Format_ARGB32_Premultiplied);
        m_ellipse.setDevicePixelRatio(density);
        m_ellipse.fill(Qt::transparent);
        QPainter painter(&m_ellipse);
        // A new painter knows nothing of the other's settings, so smoothing, pen and brush are
        // carried over.
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(m_painter->pen());
        painter.setBrush(m_painter->brush());
        drawEllipse(painter, QRect(QPoint(), size));
    }
    // Centre is laid on centre, since the size was rounded: a place from 10 to 17.6 gets a picture
    // 8 wide, whose corner at 9.8 goes to pixel 10.
    const QPointF corner = place.center() - QRectF(QPointF(), size).center();
    m_painter->drawImage(corner.toPoint(), m_ellipse);
}

void CDC::FillSolidRect(const RECT& rect, COLORREF color) {
    if (m_painter) m_painter->fillRect(toDevice(rect).toRect(), toQtColor(color));
}

void CDC::BitBlt(int x, int y, int width, int height, const CDC& source, int sourceX, int sourceY) {
    if (!m_painter || !source.m_bitmap) return;
    const QImage& image = source.m_bitmap->image;
    const QRectF target = toDevice(CRect(x, y, x + width, y + height));
    // Qt wants the source in pixels of the image. At a ratio of 2, in MM_TEXT with no origins set,
    // a corner at (10, 5) and a size of 20 by 20 become (20, 10) and 40 by 40.
    const QPointF corner = source.toDevice(POINT{sourceX, sourceY}) * image.devicePixelRatio();
    m_painter->drawImage(target, image, QRectF(corner, target.size() * image.devicePixelRatio()));
}

// -------------------------------------------------------------------------------------------------- texts

QFontMetricsF CDC::fontMetrics() const {
    const QFont& font = m_font ? m_font->font() : m_windowFont;
    return m_device ? QFontMetricsF(font, m_device) : QFontMetricsF(font);
}

// Takes a corner already in pixels, and callers must have checked m_painter.
void CDC::drawText(const QPointF& corner, const QString& text) {
    const QFontMetricsF metrics = fontMetrics();
    if (m_backMode == OPAQUE)
        m_painter->fillRect(QRectF(corner, QSizeF(metrics.horizontalAdvance(text), metrics.height())),
                            toQtColor(m_backColor));
    // The painter's pen is the selected one and also colours texts, so it is put back for the next
    // line or shape.
    const QPen pen = m_painter->pen();
    m_painter->setPen(toQtColor(m_textColor));
    // Qt places a text by its baseline, which lies the ascent below the top.
    m_painter->drawText(corner + QPointF(0, metrics.ascent()), text);
    m_painter->setPen(pen);
}

void CDC::TextOut(int x, int y, const char* text) {
    if (m_painter) drawText(toDevice(POINT{x, y}), toQt(text));
}

void CDC::DrawText(const char* text, const RECT& rect, UINT format) {
    if (!m_painter) return;
    // DT_CENTER goes before DT_RIGHT; without flags the text stands at the top left.
    const int alignment = (format & DT_CENTER  ? Qt::AlignHCenter
                           : format & DT_RIGHT ? Qt::AlignRight
                                               : Qt::AlignLeft) |
                          (format & DT_VCENTER ? Qt::AlignVCenter : Qt::AlignTop);
    const QString line = toQt(text);
    const QFontMetricsF metrics = fontMetrics();
    const QSizeF size(metrics.horizontalAdvance(line), metrics.height());
    const QRect place = toDevice(rect).toRect();
    m_painter->save();
    // Narrows a clip that is already set instead of replacing it; restore brings the old one back.
    m_painter->setClipRect(place, Qt::IntersectClip);
    drawText(QStyle::alignedRect(Qt::LeftToRight, Qt::Alignment(alignment), size.toSize(), place).topLeft(),
             line);
    m_painter->restore();
}

CSize CDC::GetTextExtent(const char* text) const {
    const QFontMetricsF metrics = fontMetrics();
    const double unit = pixelsPerUnit();
    // Rounded up, so that a space of this size holds the text: 40.2 pixels give 41 in MM_TEXT.
    return {static_cast<int>(std::ceil(metrics.horizontalAdvance(toQt(text)) / unit)),
            static_cast<int>(std::ceil(metrics.height() / unit))};
}

void CDC::GetTextMetrics(TEXTMETRIC* metrics) const {
    const QFontMetricsF font = fontMetrics();
    const auto units = [this](double pixels) {
        return static_cast<LONG>(std::lround(pixels / pixelsPerUnit()));
    };
    *metrics = {units(font.height()), units(font.ascent()), units(font.leading()),
                units(font.averageCharWidth())};
}

// ------------------------------------------------------------------------------------ look of the desktop

void CDC::DrawFocusRect(const RECT& rect) {
    if (!m_painter) return;
    QStyleOptionFocusRect option;
    option.rect = toDevice(rect).toRect();
    // Some styles draw the frame only when the focus is marked as moved by the keyboard.
    option.state = QStyle::State_KeyboardFocusChange;
    QApplication::style()->drawPrimitive(QStyle::PE_FrameFocusRect, &option, m_painter);
}

COLORREF GetSysColor(int index) {
    const QPalette palette = QApplication::palette();
    switch (index) {
    case COLOR_WINDOW:
        return fromQt(palette.color(QPalette::Base));
    case COLOR_WINDOWTEXT:
        return fromQt(palette.color(QPalette::Text));
    case COLOR_HIGHLIGHT:
        return fromQt(palette.color(QPalette::Highlight));
    case COLOR_HIGHLIGHTTEXT:
        return fromQt(palette.color(QPalette::HighlightedText));
    case COLOR_GRAYTEXT:
        return fromQt(palette.color(QPalette::Disabled, QPalette::Text));
    default:
        // COLOR_3DFACE and any index not named above.
        return fromQt(palette.color(QPalette::Window));
    }
}

// ------------------------------------------------------------------------------------------------ windows

CPaintDC::CPaintDC(CWnd* window) : m_onWindow(window->clientWidget()) {
    // The base class is built before m_onWindow, so begin has to wait for this body.
    begin(m_onWindow);
    // Sent once the painter is ready and before the caller draws, so the background lies beneath.
    // The pointer is made a CDC first, as a number carries no type to convert it by later.
    window->SendMessage(WM_ERASEBKGND, reinterpret_cast<WPARAM>(static_cast<CDC*>(this)));
}

CClientDC::CClientDC(const CWnd* window) {
    // Without a widget there is no device, and 96 dots per inch are assumed.
    if (const QWidget* widget = window->clientWidget()) measureOn(*widget, widget->font());
}
