#pragma once

#include "platform/mfc/String.h"
#include "platform/windows/Rect.h"

#include <vector>

// What a program asks of the desktop around its windows.

inline constexpr int SM_CXSCREEN = 0, SM_CYSCREEN = 1, SM_CXDRAG = 68, SM_CYDRAG = 69;
int GetSystemMetrics(int what);

// The mouse pointer, in coordinates of the screen.
void GetCursorPos(POINT* point);
void SetCursorPos(int x, int y); // on Wayland it must be hidden (hiddenPointer), and the program run on X
// Keeps the pointer inside a rectangle, or frees it with null. A pointer that gets out is put back.
BOOL ClipCursor(const RECT* rect);
BOOL GetClipCursor(RECT* rect); // the whole screen when it is free

// Shows a file, such as a report, in the program that the desktop has for its kind. FALSE when there is none.
BOOL openWithDesktop(const char* file);

// Files dropped on a window that accepts them (DragAcceptFiles), for as long as the handler of WM_DROPFILES.
struct DroppedFiles {
    std::vector<CString> files;
    CPoint point; // in client coordinates
};
