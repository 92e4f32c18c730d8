/*
 * Takes the frame that a walk draws, through a presenter that is set only for that time, and keeps
 * pictures where GUI_PICTURES names a folder.
 */
#pragma once

#include "platform/direct3d/Window.h"
#include "samples/walk/Walk.h"

#include <QImage>
#include <cstdlib>
#include <string>

inline constexpr int WIDTH = 640, HEIGHT = 480;

// What a window would show, at the size of the picture.
inline QImage pictureOf(Walk& walk, HWND window) {
    QImage shown;
    direct3d::setPresenter(window, [&](const direct3d::Picture& frame) {
        // The image only borrows the pixels of the frame, hence the copy.
        shown = QImage(reinterpret_cast<const uchar*>(frame.pixels), frame.width, frame.height,
                       QImage::Format_RGB32)
                    .copy();
    });
    walk.draw();
    direct3d::setPresenter(window, {});
    return shown;
}

inline void keep(const QImage& image, const char* name) {
    if (const char* folder = std::getenv("GUI_PICTURES"))
        image.save(QString::fromStdString(std::string(folder) + "/" + name + ".png"));
}
