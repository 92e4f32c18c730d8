#pragma once

#include "platform/windows/Types.h"

// What the mouse pointer looks like. A look is a number: one of these, or of the program's own
// (CursorPicture.h).
using HCURSOR = UINT;
inline constexpr HCURSOR IDC_ARROW = 32512, IDC_WAIT = 32514, IDC_CROSS = 32515, IDC_SIZENWSE = 32642,
                         IDC_SIZEALL = 32646, IDC_NO = 32648, IDC_APPSTARTING = 32650;
inline constexpr HCURSOR hiddenPointer = 1;

// For the whole program, until the pointer moves over a window that does not answer WM_SETCURSOR; 0 gives
// every window its own back. Returns the look before.
HCURSOR SetCursor(HCURSOR cursor);
