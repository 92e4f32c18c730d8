#pragma once

#include <cstdint>

// The plain types that callers of windows and of the device pass. Widths are those of the records that
// callers keep: a LONG has 32 bits here, whatever the compiler's long has.
using BYTE = std::uint8_t;
using WORD = std::uint16_t;
using DWORD = std::uint32_t;
using UINT = std::uint32_t;
using INT = std::int32_t;
using LONG = std::int32_t;
using BOOL = int;
using HWND = void*; // names a window and is never followed

inline constexpr BOOL FALSE = 0, TRUE = 1;

struct RECT {
    LONG left, top, right, bottom;
};

struct POINT {
    LONG x, y;
};
