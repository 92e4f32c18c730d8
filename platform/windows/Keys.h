#pragma once

#include "platform/windows/Types.h"

// Virtual keys. Letters and digits are their upper-case characters: 'A', '7'.
inline constexpr int VK_BACK = 0x08, VK_TAB = 0x09, VK_CLEAR = 0x0C, VK_RETURN = 0x0D, VK_SHIFT = 0x10,
                     VK_CONTROL = 0x11, VK_MENU = 0x12, VK_PAUSE = 0x13, VK_CAPITAL = 0x14, VK_ESCAPE = 0x1B,
                     VK_SPACE = 0x20, VK_PRIOR = 0x21, VK_NEXT = 0x22, VK_END = 0x23, VK_HOME = 0x24,
                     VK_LEFT = 0x25, VK_UP = 0x26, VK_RIGHT = 0x27, VK_DOWN = 0x28, VK_SNAPSHOT = 0x2C,
                     VK_INSERT = 0x2D, VK_DELETE = 0x2E, VK_HELP = 0x2F, VK_LWIN = 0x5B, VK_APPS = 0x5D;
inline constexpr int VK_NUMPAD0 = 0x60, VK_NUMPAD1 = 0x61, VK_NUMPAD2 = 0x62, VK_NUMPAD3 = 0x63,
                     VK_NUMPAD4 = 0x64, VK_NUMPAD5 = 0x65, VK_NUMPAD6 = 0x66, VK_NUMPAD7 = 0x67,
                     VK_NUMPAD8 = 0x68, VK_NUMPAD9 = 0x69, VK_MULTIPLY = 0x6A, VK_ADD = 0x6B,
                     VK_SUBTRACT = 0x6D, VK_DECIMAL = 0x6E, VK_DIVIDE = 0x6F;
inline constexpr int VK_F1 = 0x70, VK_F2 = 0x71, VK_F3 = 0x72, VK_F4 = 0x73, VK_F5 = 0x74, VK_F6 = 0x75,
                     VK_F7 = 0x76, VK_F8 = 0x77, VK_F9 = 0x78, VK_F10 = 0x79, VK_F11 = 0x7A, VK_F12 = 0x7B,
                     VK_F24 = 0x87, VK_NUMLOCK = 0x90, VK_SCROLL = 0x91;
// Only as a state: the messages of both Alt keys have VK_MENU.
inline constexpr int VK_LMENU = 0xA4;
// Named after the keys of an American keyboard: ;: =+ ,< -_ .> /? `~ [{ \| ]} '"
inline constexpr int VK_OEM_1 = 0xBA, VK_OEM_PLUS = 0xBB, VK_OEM_COMMA = 0xBC, VK_OEM_MINUS = 0xBD,
                     VK_OEM_PERIOD = 0xBE, VK_OEM_2 = 0xBF, VK_OEM_3 = 0xC0, VK_OEM_4 = 0xDB, VK_OEM_5 = 0xDC,
                     VK_OEM_6 = 0xDD, VK_OEM_7 = 0xDE;
inline constexpr int VK_PACKET = 0xE7; // a character that has no key here

// wParam of mouse messages: what is held down.
inline constexpr UINT MK_LBUTTON = 0x0001, MK_RBUTTON = 0x0002, MK_SHIFT = 0x0004, MK_CONTROL = 0x0008,
                      MK_MBUTTON = 0x0010;
inline constexpr int WHEEL_DELTA = 120;

// lParam of key messages: the repeat count in the low word and these bits in the high word, which is what
// handlers get as their flags. A repeated WM_KEYDOWN has KF_REPEAT, and a WM_KEYUP has KF_REPEAT and KF_UP.
inline constexpr UINT KF_EXTENDED = 0x0100, KF_ALTDOWN = 0x2000, KF_REPEAT = 0x4000, KF_UP = 0x8000;

// Negative while the key is down.
short GetKeyState(int virtualKey);
short GetAsyncKeyState(int virtualKey);

// For long work that a key may end: whether the key was pressed since the last call. Whatever else the user
// has done meanwhile is dropped, so that no window that seemed dead answers it later. Windows are painted,
// but timers and posted messages wait until the work is done.
bool wasPressedMeanwhile(int virtualKey);

// The same for work that shows itself while it lasts, such as a film: the message of the next key or button
// that was pressed, WM_KILLFOCUS, or 0 when there was nothing. WM_QUIT stands for a window that is to close:
// the work ends then, and the window closes after it.
UINT takeWaitingMessage();
