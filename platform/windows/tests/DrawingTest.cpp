/*
 * Draws through a Windows-style device context that paints with Qt, then reads pixels back to see
 * where the colors landed. Some tests draw into a Canvas, a white bitmap selected into a context,
 * so that a pixel of another color has been drawn on. Others wrap a painter that was already in
 * use, or create windows, let them paint and look at a picture of the result. Image lists, a
 * window's font and the pointer's shape are checked too.
 */
#include "platform/windows/Cursor.h"
#include "platform/windows/DC.h"
#include "platform/windows/ImageList.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Resource.h"
#include "platform/windows/tests/Gui.h"

namespace {

constexpr QRgb white = 0xFFFFFFFF, black = 0xFF000000, red = 0xFFFF0000, green = 0xFF00FF00,
               blue = 0xFF0000FF;

struct Canvas {
    explicit Canvas(int width = 40, int height = 40) {
        bitmap.CreateCompatibleBitmap(&dc, width, height);
        bitmap.image.fill(white);
        dc.SelectObject(&bitmap);
    }
    QRgb at(int x, int y) const { return bitmap.image.pixel(x, y); }

    CBitmap bitmap; // goes after what draws on it
    CDC dc;
};

} // namespace

TEST(DrawingTest, ShapesFillThePixelsThatTheyName) {
    Canvas canvas;
    CPen pen(PS_SOLID, 1, RGB(255, 0, 0));
    CBrush brush(RGB(0, 255, 0));
    EXPECT_EQ(canvas.dc.SelectObject(&pen), nullptr);
    canvas.dc.SelectObject(&brush);

    canvas.dc.MoveTo(2, 1);
    canvas.dc.LineTo(10, 1);
    canvas.dc.LineTo(10, 5);
    // Right and bottom lie outside: {2, 10, 8, 16} covers columns 2 to 7 and rows 10 to 15, so (7,
    // 15) is border and (8, 16) stays white. The same holds for the ellipse, whose last column is
    // 30, and for the blue square, which ends at (33, 3).
    canvas.dc.Rectangle({2, 10, 8, 16});
    canvas.dc.Ellipse({20, 20, 31, 31});
    canvas.dc.FillSolidRect({30, 2, 34, 4}, RGB(0, 0, 255));

    const struct {
        int x, y;
        QRgb color;
    } pixels[] = {
        {2, 1, red},     {10, 1, red},  {10, 5, red},   {6, 0, white},   {6, 2, white},   // lines
        {2, 10, red},    {7, 15, red},  {8, 16, white}, {5, 13, green},  {1, 10, white},  // rectangle
        {25, 25, green}, {20, 25, red}, {30, 25, red},  {31, 25, white}, {21, 21, white}, // ellipse
        {30, 2, blue},   {33, 3, blue}, {34, 3, white}, {33, 4, white},                   // solid
    };
    for (const auto& [x, y, color] : pixels) { // an ellipse has soft edges
        const QRgb found = canvas.at(x, y);
        EXPECT_NEAR(qRed(found), qRed(color), 70) << x << ',' << y;
        EXPECT_NEAR(qGreen(found), qGreen(color), 70) << x << ',' << y;
        EXPECT_NEAR(qBlue(found), qBlue(color), 70) << x << ',' << y;
    }
    EXPECT_EQ(canvas.dc.SelectObject(static_cast<CPen*>(nullptr)), &pen);
}

// At 96 pixels to the inch, a millimetre has 3.78.
TEST(DrawingTest, MetricUnitsGrowUpwardsFromTheOrigin) {
    Canvas canvas(200, 100);
    canvas.dc.SetMapMode(MM_LOMETRIC);
    canvas.dc.SetViewportOrg(10, 90);
    // A unit is a tenth of a millimetre: 200 pixels are 52.9 mm or 529 units, and 100 pixels are
    // 265.
    EXPECT_NEAR(canvas.dc.GetWindowExt().cx, 529, 1);
    EXPECT_NEAR(canvas.dc.GetWindowExt().cy, 265, 1);

    POINT corner{100, 200};
    canvas.dc.LPtoDP(&corner);
    // 10 mm to the right are 37.8 pixels, and 10 + 37.8 rounds to 48; 20 mm up are 75.6 pixels,
    // and 90 - 75.6 rounds to 14. The way back is inexact, since one pixel spans 2.6 units.
    EXPECT_EQ(CPoint(corner), CPoint(48, 14));
    canvas.dc.DPtoLP(&corner);
    EXPECT_NEAR(corner.x, 100, 2);
    EXPECT_NEAR(corner.y, 200, 2);

    // With y growing upwards, the rectangle's top, 0, lands below its bottom, 200. It still fills
    // columns 10 to 47 and rows 14 to 89, so (48, 50) and (20, 90) are just outside.
    canvas.dc.FillSolidRect({0, 0, 100, 200}, 0);
    for (const auto& [x, y, color] :
         {std::tuple{10, 89, black}, {47, 14, black}, {48, 50, white}, {20, 90, white}})
        EXPECT_EQ(canvas.at(x, y), color) << x << ',' << y;
}

TEST(DrawingTest, TextsStandWhereTheyArePutAndHaveTheSizeThatIsMeasured) {
    Canvas canvas(200, 60);
    CFont font;
    font.CreatePointFont(100, "Courier New");
    canvas.dc.SelectObject(&font);
    canvas.dc.SetBkColor(RGB(0, 255, 0));
    // The first character is a single byte above 0x7F; the text has to count as five characters,
    // as wide as five times i in this font of fixed pitch.
    canvas.dc.TextOut(20, 10, "\xC4pfel");
    const CSize size = canvas.dc.GetTextExtent("\xC4pfel");
    TEXTMETRIC metrics;
    canvas.dc.GetTextMetrics(&metrics);
    EXPECT_EQ(size.cx, canvas.dc.GetTextExtent("iiiii").cx); // all as wide
    EXPECT_NEAR(size.cy, metrics.tmHeight, 1);
    EXPECT_NEAR(size.cx, 5 * metrics.tmAveCharWidth, 5);

    const CRect place(CPoint(20, 10), size);
    int inked = 0, outside = 0;
    for (int y = 0; y != 60; ++y)
        for (int x = 0; x != 200; ++x) {
            // The green background and the white canvas both have a full green channel, so a low
            // one means ink. The second count takes in the background too, which has to keep
            // within the measured size.
            inked += qGreen(canvas.at(x, y)) < 100;
            outside += canvas.at(x, y) != white && !place.PtInRect({x, y});
        }
    EXPECT_GT(inked, 20);
    EXPECT_EQ(outside, 0);
}

TEST(DrawingTest, ATextStaysInsideItsCell) {
    // An expected area narrower than the cell shows the side to which the text keeps; the long
    // texts need more room than there is and have to be cut off at the cell's edges.
    const CRect cell(50, 20, 110, 40);
    const struct {
        const char* text;
        UINT format;
        CRect expected; // holds all of the text
    } cases[] = {
        {"Left", DT_LEFT, {50, 20, 85, 40}},
        {"Right", DT_RIGHT | DT_VCENTER, {70, 20, 110, 40}},
        {"No", DT_CENTER, {65, 20, 95, 40}},
        {"An option with a long name", DT_LEFT | DT_VCENTER, cell},
        {"An option with a long name", DT_CENTER, cell},
    };
    for (const auto& [text, format, expected] : cases) {
        Canvas canvas(200, 60);
        CFont font;
        font.CreatePointFont(80, "MS Sans Serif");
        canvas.dc.SelectObject(&font);
        canvas.dc.DrawText(text, cell, format);
        int inside = 0, outside = 0;
        for (int y = 0; y != 60; ++y)
            for (int x = 0; x != 200; ++x)
                if (canvas.at(x, y) != white) ++(expected.PtInRect({x, y}) ? inside : outside);
        EXPECT_GT(inside, 10) << text;
        EXPECT_EQ(outside, 0) << text;
    }
}

// As the owner of a list's row does.
TEST(DrawingTest, WhatWasDrawnBeforeLeavesNoColors) {
    QImage image(20, 20, QImage::Format_RGB32);
    image.fill(white);
    QPainter painter(&image);
    painter.setPen(QColor(red));
    painter.setBrush(QColor(green));
    CDC dc(painter);
    dc.Rectangle({2, 2, 12, 12});
    EXPECT_EQ(image.pixel(2, 2), black);
    EXPECT_EQ(image.pixel(7, 7), white);
}

namespace {

class Painted : public CWnd {
    DECLARE_MESSAGE_MAP()

    BOOL OnEraseBkgnd(CDC* dc) {
        dc->FillSolidRect({0, 0, 100, 100}, RGB(0, 0, 255));
        return TRUE;
    }
    void OnPaint() {
        // This comes before the window's own CPaintDC, so the other window's redraw is requested
        // in the middle of a paint event.
        if (news) news->RedrawWindow();
        CPaintDC dc(this);
        CBitmap bitmap;
        bitmap.CreateCompatibleBitmap(&dc, 20, 20);
        CDC memory;
        memory.SelectObject(&bitmap);
        memory.FillSolidRect({10, 10, 20, 20}, RGB(255, 0, 0));
        // The copy starts two pixels before the red square: columns 8 and 9 of the bitmap, left
        // black, land on 30 and 31, and 10 to 15 land on 32 to 37. From 38 on the blue background
        // shows.
        dc.BitBlt(30, 30, 8, 8, memory, 8, 8);
    }

public:
    CWnd* news = nullptr; // a window that has to show something at once
};
BEGIN_MESSAGE_MAP(Painted, CWnd)
ON_WM_PAINT()
ON_WM_ERASEBKGND()
END_MESSAGE_MAP()

} // namespace

TEST(DrawingTest, AWindowShowsItsBackgroundAndWhatWasDrawnInMemory) {
    Painted window;
    ASSERT_TRUE(window.Create(nullptr, "", WS_POPUP | WS_VISIBLE, CRect(0, 0, 100, 100), nullptr, 0));
    const QImage picture = gui::picture(window);
    for (const auto& [x, y, color] :
         {std::tuple{5, 5, blue}, {30, 30, black}, {32, 32, red}, {37, 37, red}, {38, 38, blue}})
        EXPECT_EQ(picture.pixel(x, y), color) << x << ',' << y;
}

// Its turn comes afterwards.
TEST(DrawingTest, AWindowMayRedrawAnotherWhileItPaints) {
    CWnd around;
    Painted first, second;
    ASSERT_TRUE(around.Create(nullptr, "", WS_POPUP | WS_VISIBLE, CRect(0, 0, 200, 100), nullptr, 0));
    ASSERT_TRUE(first.Create(nullptr, "", WS_CHILD | WS_VISIBLE, CRect(0, 0, 100, 100), &around, 1));
    ASSERT_TRUE(second.Create(nullptr, "", WS_CHILD | WS_VISIBLE, CRect(100, 0, 200, 100), &around, 2));
    first.news = &second;
    gui::settle();
    first.RedrawWindow();
    gui::settle();
    const QImage picture = gui::picture(around);
    EXPECT_EQ(picture.pixel(32, 32), red);
    EXPECT_EQ(picture.pixel(132, 32), red);
}

TEST(DrawingTest, AWindowHasTheFontThatItWasGiven) {
    CWnd window;
    window.Create(nullptr, "", WS_POPUP, CRect(0, 0, 100, 100), nullptr, 0);
    TEXTMETRIC small, large;
    CFont font;
    font.CreatePointFont(80, "MS Sans Serif");
    window.SetFont(&font);
    CClientDC(&window).GetTextMetrics(&small);
    // The same CFont is made anew at 24 points after the window got it at 8. The window has to
    // keep 8 points, so the height measured first is a third of the one measured here.
    font.CreatePointFont(240, "MS Sans Serif");
    CClientDC dc(&window);
    dc.SelectObject(&font);
    dc.GetTextMetrics(&large);
    EXPECT_NEAR(large.tmHeight, 3 * small.tmHeight, 3);
    EXPECT_EQ(window.GetFont()->font().pointSizeF(), 8);
}

TEST(DrawingTest, ImageListsCutTheirPicturesOutOfOne) {
    QImage strip(16, 4, QImage::Format_RGB32);
    strip.fill(qRgb(255, 0, 255));
    // With pictures 8 pixels wide, column 9 is column 1 of the second picture, so drawn at (10,
    // 10) it appears at (11, 10). Its neighbor has the mask color and leaves the canvas white.
    strip.setPixel(9, 0, red);
    resources<QImage>().add(900, strip);

    CImageList list;
    EXPECT_FALSE(list.Create(901, 8, CLR_NONE));
    ASSERT_TRUE(list.Create(900, 8, RGB(255, 0, 255)));
    ASSERT_EQ(list.GetImageCount(), 2);
    Canvas canvas;
    EXPECT_TRUE(list.Draw(&canvas.dc, 1, {10, 10}));
    EXPECT_FALSE(list.Draw(&canvas.dc, 2, {0, 0}));
    EXPECT_EQ(canvas.at(11, 10), red);
    EXPECT_EQ(canvas.at(12, 10), white);
    EXPECT_TRUE(list.Remove(0));
    EXPECT_EQ(list.image(0).pixel(1, 0), red);

    CBitmap narrow;
    narrow.image = QImage(7, 4, QImage::Format_RGB32);
    EXPECT_EQ(list.Add(&narrow), -1);
}

TEST(DrawingTest, APointerKeepsItsLookUntilItMovesOverAWindow) {
    CWnd window;
    window.Create(nullptr, "", WS_POPUP, CRect(0, 0, 100, 100), nullptr, 0);
    gui::show(window);
    EXPECT_EQ(SetCursor(IDC_NO), 0u);
    EXPECT_EQ(SetCursor(IDC_SIZEALL), IDC_NO);
    ASSERT_TRUE(QGuiApplication::overrideCursor());
    EXPECT_EQ(QGuiApplication::overrideCursor()->shape(), Qt::SizeAllCursor);
    gui::move(window, {50, 50});
    EXPECT_FALSE(QGuiApplication::overrideCursor());
    // The move has also made SetCursor forget the last shape, or this would return IDC_SIZEALL.
    EXPECT_EQ(SetCursor(0), 0u);
}
