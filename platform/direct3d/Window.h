#pragma once

#include "platform/direct3d/Types.h"

#include <functional>

namespace direct3d {

// A finished frame: rows from the top down without gaps, 0xffRRGGBB. Valid during the call only.
struct Picture {
    const DWORD* pixels;
    int width, height;
    bool fillsScreen = false; // else its place in the window
};

// A device draws without a display and hands what it presents to whoever answers for its window, which scales
// the picture to the window's size. The window layer sets this before the first frame and clears it, with an
// empty function, before the window goes. Pictures of other windows are not read back at all.
using Presenter = std::function<void(const Picture&)>;
void setPresenter(HWND window, Presenter presenter);

// A device that keeps its thread busy for long, as a film does, has to let the window live. Whoever answers
// for it handles one waiting event and says what it was: the number of a window's message, 0 when none waits.
using EventHandler = std::function<UINT()>;
void setEventHandler(HWND window, EventHandler handler);
UINT handleEvent(HWND window); // 0 when nobody answers for it

} // namespace direct3d
