#pragma once

#include "platform/services/PlainTypes.h"

#include <cstdint>

// The types of windows, messages and drawing.
using WPARAM = std::uintptr_t; // both carry pointers
using LPARAM = std::intptr_t;
using LRESULT = std::intptr_t;
using UINT_PTR = std::uintptr_t;
using LONG_PTR = std::intptr_t;
using COLORREF = DWORD; // 0x00BBGGRR

constexpr COLORREF RGB(int red, int green, int blue) {
    return static_cast<COLORREF>(red & 0xFF) | static_cast<COLORREF>(green & 0xFF) << 8 |
           static_cast<COLORREF>(blue & 0xFF) << 16;
}
constexpr BYTE GetRValue(COLORREF color) { return static_cast<BYTE>(color); }
constexpr BYTE GetGValue(COLORREF color) { return static_cast<BYTE>(color >> 8); }
constexpr BYTE GetBValue(COLORREF color) { return static_cast<BYTE>(color >> 16); }

constexpr WORD LOWORD(std::uint64_t value) { return static_cast<WORD>(value); }
constexpr WORD HIWORD(std::uint64_t value) { return static_cast<WORD>(value >> 16); }
constexpr DWORD MAKELONG(int low, int high) {
    return static_cast<DWORD>(low & 0xFFFF) | static_cast<DWORD>(high & 0xFFFF) << 16;
}
constexpr WPARAM MAKEWPARAM(int low, int high) { return MAKELONG(low, high); }
constexpr LPARAM MAKELPARAM(int low, int high) { return MAKELONG(low, high); }

struct SIZE {
    LONG cx, cy;
};

// A message on its way. `hwnd` names the window, CWnd::FromHandle finds it.
struct MSG {
    HWND hwnd;
    UINT message;
    WPARAM wParam;
    LPARAM lParam;
};

// What a window is made from; PreCreateWindow may change it.
struct CREATESTRUCT {
    void* lpCreateParams; // a CCreateContext* for views and frames
    int cy, cx, y, x;     // outside coordinates; CW_USEDEFAULT leaves them to the desktop
    DWORD style, dwExStyle;
    const char* lpszName;
    const char* lpszClass;
};

inline constexpr int CW_USEDEFAULT = INT32_MIN;

struct MINMAXINFO {
    POINT ptMaxSize, ptMaxPosition, ptMinTrackSize, ptMaxTrackSize;
};

// The head of every notification that a control sends (WM_NOTIFY).
struct NMHDR {
    HWND hwndFrom;
    UINT_PTR idFrom;
    UINT code;
};
