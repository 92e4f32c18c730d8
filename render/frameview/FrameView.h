#pragma once

#include "platform/windows/Wnd.h"

#include <memory>

class CDC;
class QImage;
class QRect;
class QTimer;

// The pictures that a device presents to a window, painted there:
//
//     void View::OnDraw(CDC* dc) {
//         if (!m_frames.takeNew()) drawFrame(); // the device presents a picture
//         m_frames.paint(*dc);
//     }
//
// A frame that is drawn at another time repaints the window, which then finds the new picture and draws no
// second one: without that a view would never come to rest.
//
// While the device has the full screen the window fills that, and the picture the window.
class FrameView {
public:
    explicit FrameView(CWnd* window);
    ~FrameView();
    FrameView(const FrameView&) = delete;
    FrameView& operator=(const FrameView&) = delete;

    // A desktop shows a window when it finds the time, and what is painted before that is lost.
    void waitUntilShown() const;

    // Whether a picture has come that was not painted yet.
    bool takeNew();
    // From the top left corner in the window's own pixels, larger when `area` is; black around it.
    void paint(CDC& dc, CSize area);
    // For an OnPaint that draws nothing else: in the middle of the window.
    void paint(CSize area);
    const QImage& getPicture() const { return *m_picture; }

private:
    void placeWindow();

    HWND m_window;
    std::unique_ptr<QImage> m_picture;
    std::unique_ptr<QRect> m_place; // where the window was before it filled the screen
    std::unique_ptr<QTimer> m_placing;
    bool m_isNew = false, m_painting = false, m_fillsScreen = false;
};
