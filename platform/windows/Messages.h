#pragma once

#include "platform/windows/Types.h"

// The numbers of messages, notifications, styles and standard commands. Their values are the usual ones,
// because programs compute with some of them and store others.

// Messages.
inline constexpr UINT WM_CREATE = 0x0001;
inline constexpr UINT WM_DESTROY = 0x0002;
inline constexpr UINT WM_MOVE = 0x0003;
inline constexpr UINT WM_SIZE = 0x0005;
inline constexpr UINT WM_ACTIVATE = 0x0006;
inline constexpr UINT WM_SETFOCUS = 0x0007;
inline constexpr UINT WM_KILLFOCUS = 0x0008;
inline constexpr UINT WM_ENABLE = 0x000A;
inline constexpr UINT WM_SETTEXT = 0x000C; // lParam: const char*
inline constexpr UINT WM_GETTEXT = 0x000D; // wParam: size of the buffer, lParam: char*
inline constexpr UINT WM_GETTEXTLENGTH = 0x000E;
inline constexpr UINT WM_PAINT = 0x000F;
inline constexpr UINT WM_CLOSE = 0x0010;
inline constexpr UINT WM_QUIT = 0x0012;       // from takeWaitingMessage only
inline constexpr UINT WM_ERASEBKGND = 0x0014; // wParam: CDC*
inline constexpr UINT WM_SHOWWINDOW = 0x0018;
inline constexpr UINT WM_ACTIVATEAPP = 0x001C;
inline constexpr UINT WM_SETCURSOR = 0x0020;     // wParam: HWND, lParam: hit and mouse message
inline constexpr UINT WM_MOUSEACTIVATE = 0x0021; // wParam: HWND, lParam: hit and mouse message
inline constexpr UINT WM_GETMINMAXINFO = 0x0024; // lParam: MINMAXINFO*
inline constexpr UINT WM_MEASUREITEM = 0x002C;
inline constexpr UINT WM_NOTIFY = 0x004E;
inline constexpr UINT WM_CONTEXTMENU = 0x007B; // wParam: HWND, lParam: screen position
inline constexpr UINT WM_NCDESTROY = 0x0082;
inline constexpr UINT BM_GETCHECK = 0x00F0;
inline constexpr UINT BM_SETCHECK = 0x00F1; // wParam: 0, 1 or 2
inline constexpr UINT WM_KEYFIRST = 0x0100;
inline constexpr UINT WM_KEYDOWN = 0x0100; // wParam: VK_ code, lParam: see KeyFlags in Keys.h
inline constexpr UINT WM_KEYUP = 0x0101;
inline constexpr UINT WM_CHAR = 0x0102;
inline constexpr UINT WM_SYSKEYDOWN = 0x0104; // while Alt is held
inline constexpr UINT WM_SYSKEYUP = 0x0105;
inline constexpr UINT WM_SYSCHAR = 0x0106;
inline constexpr UINT WM_KEYLAST = 0x0108;
inline constexpr UINT WM_COMMAND = 0x0111; // wParam: id and notification, lParam: HWND of the control
inline constexpr UINT WM_SYSCOMMAND = 0x0112;
inline constexpr UINT WM_TIMER = 0x0113; // wParam: id of the timer
inline constexpr UINT WM_VSCROLL = 0x0115;
inline constexpr UINT WM_INITMENUPOPUP = 0x0117; // wParam: CMenu*, lParam: its position
inline constexpr UINT WM_MENUSELECT = 0x011F;    // wParam: the command under the pointer, or 0
inline constexpr UINT WM_MOUSEMOVE = 0x0200;
inline constexpr UINT WM_LBUTTONDOWN = 0x0201;
inline constexpr UINT WM_LBUTTONUP = 0x0202;
inline constexpr UINT WM_LBUTTONDBLCLK = 0x0203;
inline constexpr UINT WM_RBUTTONDOWN = 0x0204;
inline constexpr UINT WM_RBUTTONUP = 0x0205;
inline constexpr UINT WM_RBUTTONDBLCLK = 0x0206;
inline constexpr UINT WM_MBUTTONDOWN = 0x0207;
inline constexpr UINT WM_MBUTTONUP = 0x0208;
inline constexpr UINT WM_MBUTTONDBLCLK = 0x0209;
inline constexpr UINT WM_MOUSEWHEEL = 0x020A;
inline constexpr UINT WM_CAPTURECHANGED = 0x0215; // lParam: HWND that has it now
inline constexpr UINT WM_ENTERSIZEMOVE = 0x0231;
inline constexpr UINT WM_EXITSIZEMOVE = 0x0232;
inline constexpr UINT WM_DROPFILES = 0x0233; // wParam: HDROP
inline constexpr UINT WM_USER = 0x0400;

// WM_SIZE, WM_ACTIVATE, WM_MOUSEACTIVATE, hits and WM_SYSCOMMAND.
inline constexpr UINT SIZE_RESTORED = 0, SIZE_MINIMIZED = 1, SIZE_MAXIMIZED = 2;
inline constexpr UINT WA_INACTIVE = 0, WA_ACTIVE = 1;
inline constexpr int MA_ACTIVATE = 1, MA_ACTIVATEANDEAT = 2, MA_NOACTIVATE = 3;
inline constexpr int HTCLIENT = 1, HTCAPTION = 2;
inline constexpr UINT SC_MINIMIZE = 0xF020, SC_MAXIMIZE = 0xF030, SC_RESTORE = 0xF120;

// WM_VSCROLL.
inline constexpr UINT SB_THUMBPOSITION = 4;

// What controls tell their parent in WM_COMMAND. WM_NOTIFY's codes stand with their controls.
inline constexpr int BN_CLICKED = 0;
inline constexpr int EN_SETFOCUS = 0x0100, EN_KILLFOCUS = 0x0200, EN_CHANGE = 0x0300;
inline constexpr int CBN_SELCHANGE = 1, CBN_EDITCHANGE = 5, CBN_SELENDOK = 9;
inline constexpr int LBN_SELCHANGE = 1, LBN_DBLCLK = 2;

// What OnCmdMsg is called with beside the notifications.
inline constexpr int CN_COMMAND = 0, CN_UPDATE_COMMAND_UI = -1;

// Window styles. A control's own styles (the low word) stand with the control.
inline constexpr DWORD WS_OVERLAPPED = 0x00000000, WS_TABSTOP = 0x00010000, WS_MAXIMIZEBOX = 0x00010000,
                       WS_MINIMIZEBOX = 0x00020000, WS_THICKFRAME = 0x00040000, WS_SYSMENU = 0x00080000,
                       WS_VSCROLL = 0x00200000, WS_BORDER = 0x00800000, WS_CAPTION = 0x00C00000,
                       WS_MAXIMIZE = 0x01000000, WS_DISABLED = 0x08000000, WS_VISIBLE = 0x10000000,
                       WS_CHILD = 0x40000000, WS_POPUP = 0x80000000;
inline constexpr DWORD WS_OVERLAPPEDWINDOW =
    WS_OVERLAPPED | WS_CAPTION | WS_SYSMENU | WS_THICKFRAME | WS_MINIMIZEBOX | WS_MAXIMIZEBOX;
inline constexpr DWORD WS_EX_TOPMOST = 0x00000008, WS_EX_ACCEPTFILES = 0x00000010,
                       WS_EX_CLIENTEDGE = 0x00000200;
inline constexpr DWORD FWS_ADDTOTITLE = 0x00008000;

// ShowWindow.
inline constexpr int SW_HIDE = 0, SW_SHOWNORMAL = 1, SW_SHOWMINIMIZED = 2, SW_SHOWMAXIMIZED = 3,
                     SW_SHOWNOACTIVATE = 4, SW_SHOW = 5, SW_MINIMIZE = 6, SW_RESTORE = 9;

// SetWindowPos.
inline constexpr UINT SWP_NOSIZE = 0x0001, SWP_NOMOVE = 0x0002, SWP_NOZORDER = 0x0004,
                      SWP_NOACTIVATE = 0x0010, SWP_SHOWWINDOW = 0x0040, SWP_HIDEWINDOW = 0x0080;

// Standard commands and strings.
inline constexpr UINT ID_FILE_NEW = 0xE100, ID_FILE_OPEN = 0xE101, ID_FILE_CLOSE = 0xE102,
                      ID_FILE_SAVE = 0xE103, ID_FILE_SAVE_AS = 0xE104, ID_FILE_MRU_FILE1 = 0xE110,
                      ID_FILE_MRU_LAST = 0xE11F, ID_EDIT_CLEAR = 0xE120, ID_EDIT_COPY = 0xE122,
                      ID_EDIT_CUT = 0xE123, ID_EDIT_PASTE = 0xE125, ID_EDIT_UNDO = 0xE12B,
                      ID_EDIT_REDO = 0xE12C, ID_WINDOW_ARRANGE = 0xE131, ID_WINDOW_CASCADE = 0xE132,
                      ID_WINDOW_TILE_HORZ = 0xE133, ID_WINDOW_TILE_VERT = 0xE134, ID_APP_ABOUT = 0xE140,
                      ID_APP_EXIT = 0xE141;
inline constexpr UINT ID_SEPARATOR = 0, ID_INDICATOR_CAPS = 0xE701, ID_INDICATOR_NUM = 0xE702,
                      ID_INDICATOR_SCRL = 0xE703;
inline constexpr UINT AFX_IDS_IDLEMESSAGE = 0xE001;
inline constexpr UINT AFX_IDW_TOOLBAR = 0xE800, AFX_IDW_STATUS_BAR = 0xE801, AFX_IDW_DOCKBAR_TOP = 0xE81B,
                      AFX_IDW_DOCKBAR_LEFT = 0xE81C, AFX_IDW_DOCKBAR_RIGHT = 0xE81D,
                      AFX_IDW_DOCKBAR_BOTTOM = 0xE81E, AFX_IDW_PANE_FIRST = 0xE900;
inline constexpr UINT IDC_STATIC = 0xFFFF;
