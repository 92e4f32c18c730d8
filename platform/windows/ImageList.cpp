/*
 * Cuts bitmaps into pictures of one size and draws them by number. Create sets the size, which Add
 * needs before it can cut anything. Replace cuts to that size too, so the pictures never differ in
 * it.
 */
#include "platform/windows/ImageList.h"

#include "platform/windows/Convert.h"
#include "platform/windows/DC.h"

BOOL CImageList::Create(int width, int height) {
    m_images.clear();
    m_size = {width, height};
    return !m_size.isEmpty();
}

BOOL CImageList::Create(UINT bitmapId, int width, COLORREF mask) {
    CBitmap bitmap;
    // The list was just emptied, so success means that the first picture got number 0; a bitmap
    // narrower than one picture gives -1.
    return bitmap.LoadBitmap(bitmapId) && Create(width, bitmap.image.height()) && Add(&bitmap, mask) == 0;
}

int CImageList::Add(const CBitmap* bitmap, COLORREF mask) {
    // This format has an alpha channel for the mask and stores each pixel as one QRgb, which the
    // loop below relies on.
    QImage all = bitmap->image.convertToFormat(QImage::Format_ARGB32);
    if (m_size.isEmpty() || all.width() < m_size.width() || all.height() < m_size.height()) return -1;
    if (mask != CLR_NONE) {
        const QRgb background = toQtColor(mask).rgb();
        for (int y = 0; y != all.height(); ++y) {
            auto* const row = reinterpret_cast<QRgb*>(all.scanLine(y));
            // Zero is fully transparent.
            std::replace(row, row + all.width(), background, QRgb{0});
        }
    }
    const int first = GetImageCount();
    // A rest narrower than a picture is left out: 70 pixels at a width of 16 give four pictures,
    // from 0, 16, 32 and 48.
    for (int x = 0; x + m_size.width() <= all.width(); x += m_size.width())
        m_images.push_back(all.copy(QRect(QPoint(x, 0), m_size)));
    return first;
}

BOOL CImageList::Replace(int index, const CBitmap* bitmap) {
    if (index < 0 || index >= GetImageCount() || bitmap->image.isNull()) return FALSE;
    // A larger bitmap loses what lies beyond the size, and a smaller one is filled up with zero
    // pixels.
    m_images[static_cast<std::size_t>(index)] = bitmap->image.copy(QRect(QPoint(), m_size));
    return TRUE;
}

BOOL CImageList::Remove(int index) {
    if (index < -1 || index >= GetImageCount()) return FALSE;
    if (index == -1)
        m_images.clear();
    else
        m_images.erase(m_images.begin() + index);
    return TRUE;
}

BOOL CImageList::Draw(CDC* dc, int index, POINT corner) const {
    const QImage picture = image(index);
    if (picture.isNull() || !dc->painter()) return FALSE;
    dc->LPtoDP(&corner);
    dc->painter()->drawImage(toQt(corner), picture);
    return TRUE;
}

QImage CImageList::image(int index) const {
    return index < 0 || index >= GetImageCount() ? QImage() : m_images[static_cast<std::size_t>(index)];
}
