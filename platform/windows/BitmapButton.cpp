/*
 * Swaps a button's text for a picture, and only once the picture has loaded.
 */
#include "platform/windows/BitmapButton.h"

#include "platform/windows/GdiObjects.h"

#include <QAbstractButton>
#include <QPixmap>

IMPLEMENT_DYNAMIC(CBitmapButton, CButton)

BOOL CBitmapButton::LoadBitmaps(UINT id) {
    CBitmap bitmap;
    if (!widget() || !bitmap.LoadBitmap(id)) return FALSE;
    button()->setIcon(QPixmap::fromImage(bitmap.image));
    button()->setIconSize(bitmap.image.size());
    // Has to come before the text is cleared, as the name is read from it.
    button()->setAccessibleName(button()->text());
    button()->setText({});
    return TRUE;
}
