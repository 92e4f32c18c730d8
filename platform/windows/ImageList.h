#pragma once

#include "platform/windows/GdiObjects.h"

#include <vector>

class CDC;

inline constexpr COLORREF CLR_NONE = 0xFFFFFFFF;

// Pictures of one size, by number: what lists and trees show before their texts.
class CImageList {
public:
    BOOL Create(int width, int height);
    // The pictures that stand side by side in one of the program's own; `mask` is the colour of what is not
    // there.
    BOOL Create(UINT bitmapId, int width, COLORREF mask);
    void DeleteImageList() { *this = {}; }

    int Add(const CBitmap* bitmap, COLORREF mask = CLR_NONE); // returns the first one's number, or -1
    BOOL Replace(int index, const CBitmap* bitmap);
    BOOL Remove(int index); // those behind it move up; -1 removes all
    int GetImageCount() const { return static_cast<int>(m_images.size()); }
    BOOL Draw(CDC* dc, int index, POINT corner) const;

    QSize size() const { return m_size; }
    QImage image(int index) const; // null when there is none

private:
    QSize m_size;
    std::vector<QImage> m_images;
};
