/*
 * Pens, brushes, fonts and bitmaps are filled here with the Qt values that drawing uses. Bitmaps
 * come from the program's resources or are made to match a device. Fonts travel between a CFont
 * and a window's widget through CWnd::SetFont and CWnd::GetFont.
 */
#include "platform/windows/GdiObjects.h"

#include "platform/windows/Convert.h"
#include "platform/windows/DC.h"
#include "platform/windows/Resource.h"
#include "platform/windows/Wnd.h"

#include <QFont>
#include <QFontDatabase>
#include <QWidget>

BOOL CPen::CreatePen(int style, int width, COLORREF color) {
    pen = QPen(toQtColor(color), width,
               style == PS_DASH  ? Qt::DashLine
               : style == PS_DOT ? Qt::DotLine
                                 : Qt::SolidLine);
    return TRUE;
}

BOOL CBrush::CreateSolidBrush(COLORREF color) {
    brush = toQtColor(color);
    return TRUE;
}

CFont::CFont(const QFont& font) : m_font(std::make_shared<QFont>(font)) {}

BOOL CFont::CreatePointFont(int size, const char* face) {
    const QString name = toQt(face);
    QFont font(name);
    // Only a family that is not installed is replaced, by a system font of the same kind.
    if (!QFontDatabase::hasFamily(name)) {
        if (name == "Fixedsys" || name == "Courier New")
            font = QFontDatabase::systemFont(QFontDatabase::FixedFont);
        else if (name.startsWith("MS "))
            font = QFontDatabase::systemFont(QFontDatabase::GeneralFont);
    }
    // Sizes are tenths of a point: 85 gives 8.5. This comes after the system font is chosen, whose
    // own size would otherwise win.
    font.setPointSizeF(size / 10.0);
    *this = CFont(font);
    return TRUE;
}

const QFont& CFont::font() const {
    static const QFont usual;
    return m_font ? *m_font : usual;
}

BOOL CBitmap::LoadBitmap(UINT id) {
    const QImage* const found = resources<QImage>().find(id);
    image = found ? *found : QImage();
    return found != nullptr;
}

BOOL CBitmap::CreateCompatibleBitmap(const CDC* dc, int width, int height) {
    // With a ratio of 2, a bitmap of 100 by 50 gets 200 by 100 pixels but still counts as 100 by
    // 50 when drawn.
    const double density = dc->device() ? dc->device()->devicePixelRatio() : 1;
    image = QImage(toQt(CSize(width, height)) * density, QImage::Format_RGB32);
    image.setDevicePixelRatio(density);
    image.fill(Qt::black);
    return !image.isNull();
}

// --------------------------------------------------------------------------------------- fonts of windows

void CWnd::SetFont(CFont* font, BOOL) {
    if (m_widget) m_widget->setFont(font ? font->font() : QFont());
}

CFont* CWnd::GetFont() const {
    if (!m_widget) return nullptr;
    // Each window keeps one CFont, which every call overwrites, so a pointer from an earlier call
    // shows the new font too.
    if (!m_font) m_font = std::make_shared<CFont>();
    *m_font = CFont(m_widget->font());
    return m_font.get();
}
