#pragma once

#include "platform/mfc/String.h"
#include "platform/windows/CmdTarget.h"
#include "platform/windows/Rect.h"

#include <map>
#include <memory>
#include <optional>
#include <vector>

class CCmdUI;
class CDC;
class CDataExchange;
class CFont;
class CFrameWnd;
class CMenu;
class QObject;
class QString;
class QTimer;
class QWidget;
using HDROP = const struct DroppedFiles*; // Desktop.h

// A window: an object over a QWidget, which turns its events into messages and asks its message map for their
// handlers.
//
// Either of the two may die first. DestroyWindow, or the end of the parent, takes the widget away and the
// object stays, without a window, unless it deletes itself in PostNcDestroy; the end of the object destroys
// the window. A destroyed window gets no more messages, posted ones and timers included.
//
// A handler that calls its base (`CWnd::OnLButtonDown(flags, point)`), or a message without a handler, gets
// what the widget itself does with the event, at that moment. A handler that does not call it keeps the event
// from the widget.
class CWnd : public CCmdTarget {
    DECLARE_DYNAMIC(CWnd)

public:
    CWnd();
    ~CWnd() override;

    // Handles. A handle names a window and may outlive it: FromHandle then answers null.
    HWND GetSafeHwnd() const { return m_widget ? const_cast<CWnd*>(this) : nullptr; }
    static CWnd* FromHandle(HWND window);

    // Creation. `className` is not used; a child needs a parent and an id.
    BOOL Create(const char* className, const char* text, DWORD style, const RECT& rect, CWnd* parent, UINT id,
                void* createParams = nullptr);
    BOOL CreateEx(DWORD exStyle, const char* className, const char* text, DWORD style, const RECT& rect,
                  CWnd* parent, UINT id, void* createParams = nullptr);
    virtual BOOL DestroyWindow();
    // Takes over the control that a dialog's template made, with its id, place and state.
    BOOL SubclassDlgItem(UINT id, CWnd* parent);

    // Family. Child ids are unique within a parent as far as GetDlgItem is to find them.
    CWnd* GetParent() const;
    CWnd* GetTopLevelParent() const;
    CFrameWnd* GetParentFrame() const;
    CFrameWnd* GetTopLevelFrame() const;
    CWnd* GetDlgItem(int id) const;
    int GetDlgCtrlID() const { return static_cast<int>(m_id); }
    bool IsChild(const CWnd* window) const;

    // Text.
    void SetWindowText(const char* text);
    int GetWindowText(char* buffer, int size) const; // the length; cut to the buffer, which ends with a zero
    void GetWindowText(CString& text) const;
    int GetWindowTextLength() const;
    void SetDlgItemText(int id, const char* text);
    int GetDlgItemText(int id, CString& text) const;
    UINT GetDlgItemInt(int id, BOOL* valid = nullptr, BOOL isSigned = TRUE) const;
    void SetFont(CFont* font, BOOL redraw = TRUE);
    CFont* GetFont() const;

    // State.
    BOOL EnableWindow(BOOL enable = TRUE); // whether it was disabled before
    BOOL IsWindowEnabled() const;
    BOOL ShowWindow(int show); // whether it was visible before
    BOOL IsWindowVisible() const;
    BOOL IsIconic() const;
    virtual BOOL IsZoomed() const;
    DWORD GetStyle() const;
    BOOL ModifyStyle(DWORD remove, DWORD add, UINT flags = 0);
    void DragAcceptFiles(BOOL accept = TRUE);
    void SetIcon(UINT id); // one of resources<QIcon>()

    // Place. Rectangles of the window are in screen coordinates, MoveWindow takes those of the parent's
    // client area, or the screen's for a window of its own.
    void GetWindowRect(RECT* rect) const;
    void GetClientRect(RECT* rect) const;
    void MoveWindow(const RECT& rect, BOOL repaint = TRUE);
    void MoveWindow(int x, int y, int width, int height, BOOL repaint = TRUE);
    BOOL SetWindowPos(const CWnd* insertAfter, int x, int y, int cx, int cy, UINT flags);
    void CenterWindow(CWnd* over = nullptr);
    void MoveOntoScreen(); // from a place that was kept since there was another screen
    void BringWindowToTop();
    void ClientToScreen(POINT* point) const;
    void ClientToScreen(RECT* rect) const;
    void ScreenToClient(POINT* point) const;
    void ScreenToClient(RECT* rect) const;
    void MapWindowPoints(const CWnd* to, POINT* points, UINT count = 1) const;
    void MapWindowPoints(const CWnd* to, RECT* rect) const;

    // Painting.
    void Invalidate(BOOL erase = TRUE);
    void InvalidateRect(const RECT* rect, BOOL erase = TRUE);
    void UpdateWindow(); // paints now what is invalid
    void RedrawWindow() { Invalidate(), UpdateWindow(); }
    void SetRedraw(BOOL redraw = TRUE);

    // Input.
    CWnd* SetFocus(); // who had it
    static CWnd* GetFocus();
    CWnd* SetActiveWindow();
    static CWnd* GetActiveWindow();
    void SetForegroundWindow();
    CWnd* SetCapture(); // who had it
    static CWnd* GetCapture();
    static void ReleaseCapture();

    // Messages.
    LRESULT SendMessage(UINT message, WPARAM wParam = 0, LPARAM lParam = 0);
    BOOL PostMessage(UINT message, WPARAM wParam = 0, LPARAM lParam = 0);
    // A timer with a used id replaces the old one. Returns the id, 0 on failure.
    UINT_PTR SetTimer(UINT_PTR id, UINT milliseconds, void* unused = nullptr);
    BOOL KillTimer(UINT_PTR id);

    // Dialog data: DoDataExchange moves values between members and controls.
    BOOL UpdateData(BOOL save = TRUE);
    virtual void DoDataExchange(CDataExchange*) {}
    // Runs the update handlers of all child controls with ids: this window's own, then the target's. With
    // `disableIfNoHandler` a push button whose command neither of them handles is greyed.
    void UpdateDialogControls(CCmdTarget* target, BOOL disableIfNoHandler);

    BOOL OpenClipboard();

    // Sees input for this window and those inside it before it is dispatched, from the inside out; TRUE ends
    // it there. What goes to a dialog is not for the windows around it.
    virtual BOOL PreTranslateMessage(MSG* message);

    // Standard handlers. Each is what the class does without one of its own.
    int OnCreate(CREATESTRUCT*) { return static_cast<int>(Default()); }
    void OnDestroy() { Default(); }
    virtual void OnNcDestroy();
    void OnClose() { Default(); }
    void OnPaint() { Default(); }
    void OnEnterSizeMove() { Default(); }
    void OnExitSizeMove() { Default(); }
    BOOL OnEraseBkgnd(CDC*) { return Default() != 0; }
    void OnSize(UINT, int, int) { Default(); }
    void OnMove(int, int) { Default(); }
    void OnGetMinMaxInfo(MINMAXINFO*) { Default(); }
    void OnTimer(UINT_PTR) { Default(); }
    void OnShowWindow(BOOL, UINT) { Default(); }
    void OnSetFocus(CWnd*) { Default(); }
    void OnKillFocus(CWnd*) { Default(); }
    void OnCaptureChanged(CWnd*) { Default(); }
    void OnActivateApp(BOOL, DWORD) { Default(); }
    int OnMouseActivate(CWnd*, UINT, UINT) { return static_cast<int>(Default()); }
    BOOL OnSetCursor(CWnd*, UINT, UINT) { return Default() != 0; }
    void OnSysCommand(UINT, LPARAM) { Default(); }
    void OnContextMenu(CWnd*, CPoint) { Default(); }
    void OnInitMenuPopup(CMenu*, UINT, BOOL) { Default(); }
    void OnDropFiles(HDROP) { Default(); }
    void OnVScroll(UINT, UINT, CWnd*) { Default(); }
    void OnKeyDown(UINT, UINT, UINT) { Default(); }
    void OnKeyUp(UINT, UINT, UINT) { Default(); }
    void OnChar(UINT, UINT, UINT) { Default(); }
    void OnSysKeyDown(UINT, UINT, UINT) { Default(); }
    void OnMouseMove(UINT, CPoint) { Default(); }
    void OnLButtonDown(UINT, CPoint) { Default(); }
    void OnLButtonUp(UINT, CPoint) { Default(); }
    void OnLButtonDblClk(UINT, CPoint) { Default(); }
    void OnRButtonDown(UINT, CPoint) { Default(); }
    void OnRButtonUp(UINT, CPoint) { Default(); }
    void OnMButtonDown(UINT, CPoint) { Default(); }
    void OnMButtonUp(UINT, CPoint) { Default(); }
    BOOL OnMouseWheel(UINT, short, CPoint) { return Default() != 0; }

    // For the classes of this layer.
    QWidget* widget() const { return m_widget; }
    // Where the client area is: the viewport of a widget that scrolls, else the widget itself.
    virtual QWidget* clientWidget() const;
    static CWnd* fromWidget(const QWidget* widget); // the object of exactly this widget, or null
    static CWnd* enclosing(const QWidget* widget);  // the object of this widget or the nearest one around it

protected:
    virtual BOOL PreCreateWindow(CREATESTRUCT&) { return TRUE; }
    virtual void PreSubclassWindow() {}
    virtual void PostNcDestroy();
    virtual LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam);
    virtual BOOL OnWndMsg(UINT message, WPARAM wParam, LPARAM lParam, LRESULT* result);
    virtual LRESULT DefWindowProc(UINT message, WPARAM wParam, LPARAM lParam);
    virtual BOOL OnCommand(WPARAM wParam, LPARAM lParam);
    virtual BOOL OnNotify(WPARAM wParam, LPARAM lParam, LRESULT* result);
    LRESULT Default(); // DefWindowProc with the message in hand

    // What a control class provides. createWidget makes its widget, without place or text; attached connects
    // its signals, with link() as context so that the connections end with the window:
    //     QObject::connect(button, &QPushButton::clicked, link(), [this] { sendCommand(BN_CLICKED); });
    virtual QWidget* createWidget(QWidget* parent, const CREATESTRUCT& create);
    virtual void attached() {}
    virtual QString widgetText() const;
    virtual void setWidgetText(const QString& text);
    virtual void styleChanged(DWORD /*old*/) {} // after ModifyStyle
    // Where the menu key opens a menu, on the screen, when the control knows better than Qt.
    virtual std::optional<CPoint> menuPlace() { return {}; }
    QObject* link() const;

    // Tells the parent, after the control's own reflected handlers.
    LRESULT sendCommand(int code);
    LRESULT sendNotify(NMHDR& header, int code); // fills the header in

    // Puts an object over a widget that exists; it lives as long as the widget. A dialog's template wraps the
    // controls that it makes so, and SubclassDlgItem hands them on.
    void attach(QWidget* widget, UINT id, DWORD style, DWORD exStyle = 0);
    void deleteWithWindow() { m_deleteWithWindow = true; }

private:
    friend class WindowEvents;
    friend class DialogTemplate; // makes controls

    void detach();                         // the object lives on without a window
    void released();                       // tells it so
    std::vector<HWND> descendants() const; // parents before their children
    bool reflected(UINT message, int code, Notification* notification);

    QWidget* m_widget = nullptr;
    const QObject* m_known[2] = {}; // by which WindowEvents finds this object
    std::unique_ptr<QObject> m_link;
    std::map<UINT_PTR, QTimer*> m_timers;  // end with the link
    mutable std::shared_ptr<CFont> m_font; // what GetFont hands out
    UINT m_id = 0;
    DWORD m_style = 0, m_exStyle = 0;
    bool m_deleteWithWindow = false;
    bool m_destroying = false;
    bool m_exchangesData = false; // and hears no control meanwhile
};

CWnd* AfxGetMainWnd();
BOOL IsWindow(HWND window);
// One number for one name, for all that ask.
UINT RegisterWindowMessage(const char* name);
