#pragma once

#include "platform/windows/CmdUI.h"
#include "platform/windows/Rect.h"
#include "platform/windows/Wnd.h"

#include <type_traits>
#include <utility>

// Message maps: which member function answers which command, notification or message.
//
//     class CFrame : public CMDIFrameWnd {
//         DECLARE_MESSAGE_MAP()
//         void OnAbout();
//         void OnTimer(UINT_PTR id);
//     };
//
//     BEGIN_MESSAGE_MAP(CFrame, CMDIFrameWnd)
//         ON_COMMAND(ID_APP_ABOUT, &CFrame::OnAbout)
//         ON_WM_TIMER()
//     END_MESSAGE_MAP()
//
// The compiler checks a handler's signature against what its line delivers.

#define BEGIN_MESSAGE_MAP(Class, Base)                                                                       \
    const MessageMap* Class::GetMessageMap() const { return GetThisMessageMap(); }                           \
    const MessageMap* Class::GetThisMessageMap() {                                                           \
        using ThisClass [[maybe_unused]] = Class;                                                            \
        using BaseClass = Base;                                                                              \
        static const MessageMapEntry entries[] = {
#define END_MESSAGE_MAP()                                                                                    \
    {}                                                                                                       \
    }                                                                                                        \
    ;                                                                                                        \
    static const MessageMap map{&BaseClass::GetThisMessageMap, entries};                                     \
    return &map;                                                                                             \
    }

namespace messagemap {

// Marks the lines with which a control answers its own notifications.
inline constexpr UINT reflected = 0x10000;

template <class T, auto function, class... Arguments>
bool invoke(CCmdTarget& target, MessageCall& call, Arguments&&... arguments) {
    T& self = static_cast<T&>(target);
    if constexpr (std::is_void_v<decltype((self.*function)(std::forward<Arguments>(arguments)...))>)
        (self.*function)(std::forward<Arguments>(arguments)...);
    else
        call.result = static_cast<LRESULT>((self.*function)(std::forward<Arguments>(arguments)...));
    return true;
}

// void or BOOL (whether the command ends here), with or without the command's id.
template <class T, auto function> bool command(CCmdTarget& target, MessageCall& call) {
    call.result = TRUE;
    if constexpr (std::is_invocable_v<decltype(function), T&, UINT>)
        invoke<T, function>(target, call, call.id);
    else
        invoke<T, function>(target, call);
    return call.result != FALSE;
}

template <class T, auto function> bool update(CCmdTarget& target, MessageCall& call) {
    return invoke<T, function>(target, call, static_cast<CCmdUI*>(call.extra));
}

// void or BOOL (whether the notification ends here), with (NMHDR*, LRESULT*), before them the control's id
// for a range.
template <class T, auto function> bool notify(CCmdTarget& target, MessageCall& call) {
    NMHDR* const header = static_cast<NMHDR*>(call.extra);
    LRESULT answer = 0;
    call.result = TRUE;
    if constexpr (std::is_invocable_v<decltype(function), T&, UINT, NMHDR*, LRESULT*>)
        invoke<T, function>(target, call, call.id, header, &answer);
    else
        invoke<T, function>(target, call, header, &answer);
    const bool ends = call.result != FALSE;
    call.result = answer;
    return ends;
}

template <class T, auto function> bool plain(CCmdTarget& target, MessageCall& call) {
    return invoke<T, function>(target, call);
}
template <class T, auto function> bool raw(CCmdTarget& target, MessageCall& call) {
    return invoke<T, function>(target, call, call.wParam, call.lParam);
}
// One number or pointer, from wParam or lParam.
template <class T, auto function, class A> bool first(CCmdTarget& target, MessageCall& call) {
    return invoke<T, function>(target, call, (A)call.wParam);
}
template <class T, auto function, class A> bool second(CCmdTarget& target, MessageCall& call) {
    return invoke<T, function>(target, call, (A)call.lParam);
}
template <class T, auto function> bool firstWindow(CCmdTarget& target, MessageCall& call) {
    return invoke<T, function>(target, call, CWnd::FromHandle(reinterpret_cast<HWND>(call.wParam)));
}
template <class T, auto function> bool secondWindow(CCmdTarget& target, MessageCall& call) {
    return invoke<T, function>(target, call, CWnd::FromHandle(reinterpret_cast<HWND>(call.lParam)));
}
template <class T, auto function> bool both(CCmdTarget& target, MessageCall& call) {
    return invoke<T, function>(target, call, static_cast<UINT>(call.wParam), call.lParam);
}
template <class T, auto function> bool key(CCmdTarget& target, MessageCall& call) {
    return invoke<T, function>(target, call, static_cast<UINT>(call.wParam), UINT{LOWORD(call.lParam)},
                               UINT{HIWORD(call.lParam)});
}
template <class T, auto function> bool mouse(CCmdTarget& target, MessageCall& call) {
    return invoke<T, function>(target, call, static_cast<UINT>(call.wParam), CPoint(call.lParam));
}
template <class T, auto function> bool wheel(CCmdTarget& target, MessageCall& call) {
    return invoke<T, function>(target, call, UINT{LOWORD(call.wParam)},
                               static_cast<short>(HIWORD(call.wParam)), CPoint(call.lParam));
}
template <class T, auto function> bool pair(CCmdTarget& target, MessageCall& call) {
    const CPoint values(call.lParam);
    return invoke<T, function>(target, call, values.x, values.y);
}
template <class T, auto function> bool size(CCmdTarget& target, MessageCall& call) {
    const CPoint values(call.lParam);
    return invoke<T, function>(target, call, static_cast<UINT>(call.wParam), values.x, values.y);
}
// A window and, in lParam, a hit and the mouse message behind it.
template <class T, auto function> bool hit(CCmdTarget& target, MessageCall& call) {
    return invoke<T, function>(target, call, CWnd::FromHandle(reinterpret_cast<HWND>(call.wParam)),
                               UINT{LOWORD(call.lParam)}, UINT{HIWORD(call.lParam)});
}
template <class T, auto function> bool contextMenu(CCmdTarget& target, MessageCall& call) {
    return invoke<T, function>(target, call, CWnd::FromHandle(reinterpret_cast<HWND>(call.wParam)),
                               CPoint(call.lParam));
}
template <class T, auto function> bool scroll(CCmdTarget& target, MessageCall& call) {
    return invoke<T, function>(target, call, UINT{LOWORD(call.wParam)}, UINT{HIWORD(call.wParam)},
                               CWnd::FromHandle(reinterpret_cast<HWND>(call.lParam)));
}
template <class T, auto function> bool menuPopup(CCmdTarget& target, MessageCall& call) {
    return invoke<T, function>(target, call, reinterpret_cast<CMenu*>(call.wParam), UINT{LOWORD(call.lParam)},
                               BOOL{HIWORD(call.lParam) != 0});
}

} // namespace messagemap

// Commands.
#define ON_COMMAND(id, function) ON_COMMAND_RANGE(id, id, function)
#define ON_COMMAND_RANGE(first, last, function)                                                              \
    {WM_COMMAND, CN_COMMAND, first, last, &messagemap::command<ThisClass, function>},
#define ON_UPDATE_COMMAND_UI(id, function) ON_UPDATE_COMMAND_UI_RANGE(id, id, function)
#define ON_UPDATE_COMMAND_UI_RANGE(first, last, function)                                                    \
    {WM_COMMAND, CN_UPDATE_COMMAND_UI, first, last, &messagemap::update<ThisClass, function>},

// Notifications of child controls.
#define ON_CONTROL(code, id, function) ON_CONTROL_RANGE(code, id, id, function)
#define ON_CONTROL_RANGE(code, first, last, function)                                                        \
    {WM_COMMAND, code, first, last, &messagemap::command<ThisClass, function>},
#define ON_NOTIFY(code, id, function) ON_NOTIFY_RANGE(code, id, id, function)
#define ON_NOTIFY_RANGE(code, first, last, function)                                                         \
    {WM_NOTIFY, static_cast<int>(code), first, last, &messagemap::notify<ThisClass, function>},
// What a control hears of its own notifications, before its parent. A handler that returns FALSE lets the
// parent hear them too.
#define ON_CONTROL_REFLECT(code, function)                                                                   \
    {messagemap::reflected | WM_COMMAND, code, 0, 0xFFFF, &messagemap::command<ThisClass, function>},
#define ON_CONTROL_REFLECT_EX(code, function) ON_CONTROL_REFLECT(code, function)
#define ON_NOTIFY_REFLECT(code, function)                                                                    \
    {messagemap::reflected | WM_NOTIFY, static_cast<int>(code), 0, 0xFFFF,                                   \
     &messagemap::notify<ThisClass, function>},

#define ON_BN_CLICKED(id, function) ON_CONTROL(BN_CLICKED, id, function)
#define ON_EN_CHANGE(id, function) ON_CONTROL(EN_CHANGE, id, function)
#define ON_CBN_SELCHANGE(id, function) ON_CONTROL(CBN_SELCHANGE, id, function)
#define ON_LBN_SELCHANGE(id, function) ON_CONTROL(LBN_SELCHANGE, id, function)

// Any message: LRESULT (WPARAM, LPARAM). A registered one is named by the variable that holds its number.
#define ON_MESSAGE(message, function) {message, 0, 0, 0, &messagemap::raw<ThisClass, function>},
#define ON_REGISTERED_MESSAGE(variable, function)                                                            \
    {0, 0, 0, 0, &messagemap::raw<ThisClass, function>, &variable},

// Window messages, each with the one handler name that it always has. The comment gives its signature.
#define MESSAGE_ENTRY(message, kind, ...) {message, 0, 0, 0, &messagemap::kind<ThisClass, __VA_ARGS__>},
// int (CREATESTRUCT*), where -1 refuses the window
#define ON_WM_CREATE() MESSAGE_ENTRY(WM_CREATE, second, &ThisClass::OnCreate, CREATESTRUCT*)
// void ()
#define ON_WM_DESTROY() MESSAGE_ENTRY(WM_DESTROY, plain, &ThisClass::OnDestroy)
#define ON_WM_CLOSE() MESSAGE_ENTRY(WM_CLOSE, plain, &ThisClass::OnClose)
#define ON_WM_PAINT() MESSAGE_ENTRY(WM_PAINT, plain, &ThisClass::OnPaint)
#define ON_WM_ENTERSIZEMOVE() MESSAGE_ENTRY(WM_ENTERSIZEMOVE, plain, &ThisClass::OnEnterSizeMove)
#define ON_WM_EXITSIZEMOVE() MESSAGE_ENTRY(WM_EXITSIZEMOVE, plain, &ThisClass::OnExitSizeMove)
// BOOL (CDC*), where TRUE says that the background is done
#define ON_WM_ERASEBKGND() MESSAGE_ENTRY(WM_ERASEBKGND, first, &ThisClass::OnEraseBkgnd, CDC*)
// void (UINT type, int cx, int cy)
#define ON_WM_SIZE() MESSAGE_ENTRY(WM_SIZE, size, &ThisClass::OnSize)
// void (int x, int y)
#define ON_WM_MOVE() MESSAGE_ENTRY(WM_MOVE, pair, &ThisClass::OnMove)
// void (MINMAXINFO*)
#define ON_WM_GETMINMAXINFO()                                                                                \
    MESSAGE_ENTRY(WM_GETMINMAXINFO, second, &ThisClass::OnGetMinMaxInfo, MINMAXINFO*)
// void (UINT_PTR id)
#define ON_WM_TIMER() MESSAGE_ENTRY(WM_TIMER, first, &ThisClass::OnTimer, UINT_PTR)
// void (BOOL shown, UINT status)
#define ON_WM_SHOWWINDOW() MESSAGE_ENTRY(WM_SHOWWINDOW, both, &ThisClass::OnShowWindow)
// void (CWnd* other)
#define ON_WM_SETFOCUS() MESSAGE_ENTRY(WM_SETFOCUS, firstWindow, &ThisClass::OnSetFocus)
#define ON_WM_KILLFOCUS() MESSAGE_ENTRY(WM_KILLFOCUS, firstWindow, &ThisClass::OnKillFocus)
#define ON_WM_CAPTURECHANGED() MESSAGE_ENTRY(WM_CAPTURECHANGED, secondWindow, &ThisClass::OnCaptureChanged)
// void (BOOL active, DWORD thread)
#define ON_WM_ACTIVATEAPP() MESSAGE_ENTRY(WM_ACTIVATEAPP, both, &ThisClass::OnActivateApp)
// int (CWnd* topLevel, UINT hit, UINT message)
#define ON_WM_MOUSEACTIVATE() MESSAGE_ENTRY(WM_MOUSEACTIVATE, hit, &ThisClass::OnMouseActivate)
// BOOL (CWnd* window, UINT hit, UINT message)
#define ON_WM_SETCURSOR() MESSAGE_ENTRY(WM_SETCURSOR, hit, &ThisClass::OnSetCursor)
// void (UINT id, LPARAM position)
#define ON_WM_SYSCOMMAND() MESSAGE_ENTRY(WM_SYSCOMMAND, both, &ThisClass::OnSysCommand)
// void (CWnd* window, CPoint screen)
#define ON_WM_CONTEXTMENU() MESSAGE_ENTRY(WM_CONTEXTMENU, contextMenu, &ThisClass::OnContextMenu)
// void (CMenu* popup, UINT index, BOOL system)
#define ON_WM_INITMENUPOPUP() MESSAGE_ENTRY(WM_INITMENUPOPUP, menuPopup, &ThisClass::OnInitMenuPopup)
// void (HDROP files)
#define ON_WM_DROPFILES() MESSAGE_ENTRY(WM_DROPFILES, first, &ThisClass::OnDropFiles, HDROP)
// void (UINT code, UINT position, CWnd* scrollBar)
#define ON_WM_VSCROLL() MESSAGE_ENTRY(WM_VSCROLL, scroll, &ThisClass::OnVScroll)
// void (UINT key, UINT repeatCount, UINT flags)
#define ON_WM_KEYDOWN() MESSAGE_ENTRY(WM_KEYDOWN, key, &ThisClass::OnKeyDown)
#define ON_WM_KEYUP() MESSAGE_ENTRY(WM_KEYUP, key, &ThisClass::OnKeyUp)
#define ON_WM_CHAR() MESSAGE_ENTRY(WM_CHAR, key, &ThisClass::OnChar)
#define ON_WM_SYSKEYDOWN() MESSAGE_ENTRY(WM_SYSKEYDOWN, key, &ThisClass::OnSysKeyDown)
// void (UINT flags, CPoint point)
#define ON_WM_MOUSEMOVE() MESSAGE_ENTRY(WM_MOUSEMOVE, mouse, &ThisClass::OnMouseMove)
#define ON_WM_LBUTTONDOWN() MESSAGE_ENTRY(WM_LBUTTONDOWN, mouse, &ThisClass::OnLButtonDown)
#define ON_WM_LBUTTONUP() MESSAGE_ENTRY(WM_LBUTTONUP, mouse, &ThisClass::OnLButtonUp)
#define ON_WM_LBUTTONDBLCLK() MESSAGE_ENTRY(WM_LBUTTONDBLCLK, mouse, &ThisClass::OnLButtonDblClk)
#define ON_WM_RBUTTONDOWN() MESSAGE_ENTRY(WM_RBUTTONDOWN, mouse, &ThisClass::OnRButtonDown)
#define ON_WM_RBUTTONUP() MESSAGE_ENTRY(WM_RBUTTONUP, mouse, &ThisClass::OnRButtonUp)
#define ON_WM_MBUTTONDOWN() MESSAGE_ENTRY(WM_MBUTTONDOWN, mouse, &ThisClass::OnMButtonDown)
#define ON_WM_MBUTTONUP() MESSAGE_ENTRY(WM_MBUTTONUP, mouse, &ThisClass::OnMButtonUp)
// BOOL (UINT flags, short delta, CPoint screen)
#define ON_WM_MOUSEWHEEL() MESSAGE_ENTRY(WM_MOUSEWHEEL, wheel, &ThisClass::OnMouseWheel)
