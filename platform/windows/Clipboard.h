#pragma once

#include "platform/services/GlobalMemory.h"
#include "platform/windows/Types.h"

// The clipboard of the desktop. It is opened for a window (CWnd::OpenClipboard, which fails while another one
// has it), read or filled, and closed again:
//
//     if (!OpenClipboard()) return;
//     EmptyClipboard();
//     SetClipboardData(CF_TEXT, memory);
//     CloseClipboard();

// Texts end with a zero byte. Pictures are a BITMAPINFOHEADER and its pixels, of 24 or 32 bits.
inline constexpr UINT CF_TEXT = 1, CF_DIB = 8;
// A program's own format. One name is one number, and the same format for every program that asks for it.
UINT RegisterClipboardFormat(const char* name);

BOOL IsClipboardFormatAvailable(UINT format);
// Another number whenever there is something else on the clipboard, never 0. For who looks into it often.
DWORD GetClipboardSequenceNumber();

// What other formats there are stays unless the clipboard is emptied first. Other programs see all of it when
// it is closed.
BOOL EmptyClipboard();
BOOL SetClipboardData(UINT format,
                      platform::GlobalMemory memory); // takes the memory over, even when it fails
// The memory belongs to the clipboard and lasts until it is closed; null without the format.
platform::GlobalMemory GetClipboardData(UINT format);
BOOL CloseClipboard();

struct BITMAPINFOHEADER {
    DWORD biSize;
    LONG biWidth, biHeight; // a negative height is that of rows from the top
    WORD biPlanes, biBitCount;
    DWORD biCompression, biSizeImage;
    LONG biXPelsPerMeter, biYPelsPerMeter;
    DWORD biClrUsed, biClrImportant;
};
static_assert(sizeof(BITMAPINFOHEADER) == 40);
