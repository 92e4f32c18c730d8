/*
 * Creates, finds and destroys windows, each a CWnd paired with a QWidget. CreateEx makes the
 * widget, attach enters the pair in the registries of WindowEvents, and only then does WM_CREATE
 * go out. The end begins in DestroyWindow or when Qt deletes the widget; both reach released,
 * whose WM_NCDESTROY leads through OnNcDestroy to detach and PostNcDestroy, where the object may
 * delete itself. Handlers that run on the way can destroy windows, so handles are looked up again
 * after them.
 */
#include "platform/windows/Wnd.h"

#include "platform/windows/App.h"
#include "platform/windows/Convert.h"
#include "platform/windows/FrameWnd.h"
#include "platform/windows/WindowEvents.h"

#include <QAbstractScrollArea>
#include <QApplication>
#include <QWidget>
#include <utility>

IMPLEMENT_DYNAMIC(CWnd, CCmdTarget)

CWnd::CWnd() = default;

CWnd::~CWnd() {
    // Otherwise PostNcDestroy would delete the object a second time from within its own
    // destructor.
    m_deleteWithWindow = false;
    CWnd::DestroyWindow();
    // DestroyWindow returns at once when m_destroying is set, so a widget left here means that an
    // outer DestroyWindow is still running. That one finds the handle gone from the registry and
    // touches no member afterwards.
    if (QWidget* widget = m_widget) { // deleted by one of its own last handlers
        detach();
        WindowEvents::instance().discard(widget);
    }
}

// ------------------------------------------------------------------------------------------------ handles

CWnd* CWnd::FromHandle(HWND window) {
    // A handle is the address of its object. It is only compared here, not followed, so one that
    // has outlived its window can be asked about.
    return WindowEvents::instance().windows.contains(window) ? static_cast<CWnd*>(window) : nullptr;
}

BOOL IsWindow(HWND window) { return CWnd::FromHandle(window) != nullptr; }

CWnd* CWnd::fromWidget(const QWidget* widget) {
    const auto& byWidget = WindowEvents::instance().byWidget;
    const auto found = byWidget.find(widget);
    return found == byWidget.end() ? nullptr : found->second;
}

CWnd* CWnd::enclosing(const QWidget* widget) {
    for (; widget; widget = widget->parentWidget())
        if (CWnd* window = fromWidget(widget)) return window;
    return nullptr;
}

QWidget* CWnd::clientWidget() const {
    const auto* const area = qobject_cast<QAbstractScrollArea*>(m_widget);
    return area ? area->viewport() : m_widget;
}

QObject* CWnd::link() const { return m_link.get(); }

// ----------------------------------------------------------------------------------------------- creation

BOOL CWnd::Create(const char* className, const char* text, DWORD style, const RECT& rect, CWnd* parent,
                  UINT id, void* createParams) {
    return CreateEx(0, className, text, style, rect, parent, id, createParams);
}

BOOL CWnd::CreateEx(DWORD exStyle, const char* className, const char* text, DWORD style, const RECT& rect,
                    CWnd* parent, UINT id, void* createParams) {
    // A rect {10, 20, 110, 70} becomes place 10, 20 and size 100 by 50. With CW_USEDEFAULT on the
    // left the whole rect is ignored: the size stays 0 and neither resize nor move is called
    // below.
    CREATESTRUCT create{createParams, 0, 0, CW_USEDEFAULT, CW_USEDEFAULT, style, exStyle, text, className};
    if (rect.left != CW_USEDEFAULT) {
        create.x = rect.left, create.y = rect.top;
        create.cx = rect.right - rect.left, create.cy = rect.bottom - rect.top;
    }
    // No widget exists yet, but an object that deletes itself does so here, so the caller must not
    // count on it after FALSE.
    if (!PreCreateWindow(create)) {
        PostNcDestroy();
        return FALSE;
    }

    // Styles are read from `create` from here on, because PreCreateWindow may have changed them.
    const bool isChild = create.style & WS_CHILD;
    QWidget* const parentWidget = !parent ? nullptr : isChild ? parent->clientWidget() : parent->widget();
    QWidget* const widget = createWidget(parentWidget, create);
    if (!isChild && !widget->isWindow()) {
        // A popup without a caption, such as a list of completions, leaves the focus where it is. Desktops
        // let programs place only such windows.
        const bool bare = (create.style & WS_POPUP) && (create.style & WS_CAPTION) != WS_CAPTION;
        widget->setWindowFlags(bare ? Qt::ToolTip : parent ? Qt::Dialog : Qt::Window);
    }
    // Qt shows children along with their parent unless they were hidden explicitly. A child
    // without WS_VISIBLE would appear otherwise.
    if (isChild) widget->setVisible(false);
    if (create.style & WS_DISABLED) widget->setEnabled(false);
    attach(widget, id, create.style, create.dwExStyle);
    if (create.lpszName) setWidgetText(toQt(create.lpszName));
    if (create.cx > 0 || create.cy > 0) widget->resize(create.cx, create.cy);
    if (create.x != CW_USEDEFAULT) widget->move(create.x, create.y);

    // The handler of WM_CREATE may destroy the window and, with it, this object. The copy lets the
    // check below do without members.
    const HWND self = GetSafeHwnd();
    const LRESULT refused = SendMessage(WM_CREATE, 0, reinterpret_cast<LPARAM>(&create));
    if (!IsWindow(self)) return FALSE;
    if (refused == -1) {
        CWnd::DestroyWindow(); // a class that stores its state there has none yet
        return FALSE;
    }
    // Without a handler the widget keeps its own minimum. A handler that leaves ptMinTrackSize
    // alone gives 0, which is no limit.
    if (findHandler(WM_GETMINMAXINFO, 0, 0)) {
        MINMAXINFO info{};
        SendMessage(WM_GETMINMAXINFO, 0, reinterpret_cast<LPARAM>(&info));
        m_widget->setMinimumSize(info.ptMinTrackSize.x, info.ptMinTrackSize.y);
    }
    if (create.style & WS_VISIBLE) ShowWindow(create.style & WS_MAXIMIZE ? SW_SHOWMAXIMIZED : SW_SHOW);
    return TRUE;
}

QWidget* CWnd::createWidget(QWidget* parent, const CREATESTRUCT&) { return new QWidget(parent); }

// The addresses in m_known are kept because detach must erase the same keys when the widget, and
// so its viewport, can no longer be asked. For a widget that does not scroll both are the same.
void CWnd::attach(QWidget* widget, UINT id, DWORD style, DWORD exStyle) {
    WindowEvents& events = WindowEvents::instance();
    m_widget = widget;
    m_id = id;
    m_style = style;
    m_exStyle = exStyle;
    m_link = std::make_unique<QObject>();
    events.windows.insert(this);
    m_known[0] = widget;
    m_known[1] = clientWidget();
    for (const QObject* known : m_known) events.byWidget[known] = this;
    // Qt reports moves without a pressed button only to widgets that track the mouse.
    clientWidget()->setMouseTracking(true);
    // Qt takes a widget away on its own when something around it goes.
    QObject::connect(widget, &QObject::destroyed, link(), [this] {
        // The widget is already being destroyed, so handlers of WM_NCDESTROY must find none.
        // Nothing may follow released, which can delete this object.
        m_widget = nullptr;
        released();
    });
    if (exStyle & WS_EX_ACCEPTFILES) DragAcceptFiles();
    attached();
    PreSubclassWindow();
}

BOOL CWnd::SubclassDlgItem(UINT id, CWnd* parent) {
    CWnd* const control = parent ? parent->GetDlgItem(static_cast<int>(id)) : nullptr;
    if (!control || m_widget) return FALSE;
    QWidget* const widget = control->m_widget;
    const DWORD style = control->m_style, exStyle = control->m_exStyle;
    // Must come before attach: detach erases the registry entries under the widget's address and
    // would take the new object's with them. It also cuts the old object's link to the widget's
    // end.
    control->detach();
    if (control->m_deleteWithWindow) delete control;
    attach(widget, id, style, exStyle);
    return TRUE;
}

void CWnd::detach() {
    WindowEvents& events = WindowEvents::instance();
    events.windows.erase(this);
    if (events.capture == this) events.capture = nullptr; // the next window may get this address
    // The widget may be gone by now; its address serves as a key only.
    for (const QObject*& known : m_known) events.byWidget.erase(std::exchange(known, nullptr));
    m_widget = nullptr;
    m_destroying = false;
    m_timers.clear();
    m_link.reset();
}

// Names the object directly, since GetSafeHwnd is already null when Qt has deleted the widget.
void CWnd::released() { WindowEvents::instance().send(*this, {this, WM_NCDESTROY, 0, 0}); }

// An override has to call this, or the object stays registered. PostNcDestroy comes last because
// the object may not exist after it.
void CWnd::OnNcDestroy() {
    CWinApp* const app = AfxGetApp();
    const bool wasMainWindow = app && app->m_pMainWnd == this;
    detach();
    if (wasMainWindow) app->mainWindowDestroyed();
    PostNcDestroy();
}

void CWnd::PostNcDestroy() {
    if (m_deleteWithWindow) delete this;
}

// Goes depth first, so parents precede their children. A viewport leads to the object of its
// scroll area, and the comparison with widget() keeps that from being listed twice.
static void collect(const QWidget* widget, std::vector<HWND>& windows) {
    for (QObject* child : widget->children()) {
        auto* const childWidget = qobject_cast<QWidget*>(child);
        if (!childWidget) continue;
        CWnd* const window = CWnd::fromWidget(childWidget);
        if (window && window->widget() == childWidget) windows.push_back(window);
        collect(childWidget, windows);
    }
}

std::vector<HWND> CWnd::descendants() const {
    std::vector<HWND> windows;
    if (m_widget) collect(m_widget, windows);
    return windows;
}

// For a frame F with a view V that holds a button B, WM_DESTROY goes to F, V, B and WM_NCDESTROY
// to B, V, F. A second call from one of the handlers returns FALSE through m_destroying.
BOOL CWnd::DestroyWindow() {
    if (!m_widget || m_destroying) return FALSE;
    m_destroying = true;
    WindowEvents& events = WindowEvents::instance();
    const HWND self = this;
    m_widget->hide();

    // Parents hear it before their children, and are gone after them. Any of these handlers may take another
    // window away.
    std::vector<HWND> handles = descendants();
    handles.insert(handles.begin(), self);
    for (HWND window : handles) // dialogs that belong to it, too, which would wait for ever
        if (const CWnd* living = FromHandle(window); living && living->m_widget->isWindow())
            living->m_widget->hide();
    for (HWND window : handles)
        if (CWnd* living = FromHandle(window)) living->SendMessage(WM_DESTROY);
    if (!events.windows.contains(self)) return TRUE;

    // Kept because released clears m_widget and may delete this object. The widgets of the
    // descendants go with this one, as its Qt children.
    QWidget* const widget = m_widget;
    for (auto window = handles.rbegin(); window != handles.rend(); ++window)
        if (CWnd* living = FromHandle(*window)) living->released();
    events.discard(widget);
    return TRUE;
}

// ------------------------------------------------------------------------------------------------- family

CWnd* CWnd::GetParent() const { return m_widget ? enclosing(m_widget->parentWidget()) : nullptr; }

CWnd* CWnd::GetTopLevelParent() const { return m_widget ? enclosing(m_widget->window()) : nullptr; }

CFrameWnd* CWnd::GetParentFrame() const {
    for (CWnd* window = GetParent(); window; window = window->GetParent())
        if (auto* frame = dynamic_cast<CFrameWnd*>(window)) return frame;
    return nullptr;
}

// Starts with the window itself if it is a frame. The search passes from a dialog to the window
// that owns it, as GetParent follows Qt's parents.
CFrameWnd* CWnd::GetTopLevelFrame() const {
    CFrameWnd* frame = dynamic_cast<CFrameWnd*>(const_cast<CWnd*>(this));
    if (!frame) frame = GetParentFrame();
    while (frame)
        if (CFrameWnd* outer = frame->GetParentFrame())
            frame = outer;
        else
            break;
    return frame;
}

// Looks inside only those widgets that have no object of their own, so the controls of a nested
// window are not found, nor are owned dialogs. With duplicate ids the first child wins. Ids
// compare as unsigned, so -1 matches -1.
static CWnd* findChild(const QWidget* widget, UINT id) {
    for (QObject* child : widget->children()) {
        auto* const childWidget = qobject_cast<QWidget*>(child);
        if (!childWidget || childWidget->isWindow()) continue;
        CWnd* const window = CWnd::fromWidget(childWidget);
        if (window && window->widget() == childWidget) {
            if (static_cast<UINT>(window->GetDlgCtrlID()) == id) return window;
        } else if (CWnd* inside = findChild(childWidget, id)) { // a viewport or another part of Qt's
            return inside;
        }
    }
    return nullptr;
}

CWnd* CWnd::GetDlgItem(int id) const {
    return m_widget ? findChild(m_widget, static_cast<UINT>(id)) : nullptr;
}

// False for the window itself and, as isAncestorOf stays within one top-level window, for a dialog
// that it owns.
bool CWnd::IsChild(const CWnd* window) const {
    return m_widget && window && window->m_widget && m_widget->isAncestorOf(window->m_widget);
}
