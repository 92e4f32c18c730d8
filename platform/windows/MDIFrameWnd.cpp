#include "platform/windows/MDIFrameWnd.h"

#include "platform/windows/App.h"
#include "platform/windows/CmdUI.h"
#include "platform/windows/DocTemplate.h"
#include "platform/windows/Keys.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Resource.h"
#include "platform/windows/WindowEvents.h"

#include <QAction>
#include <QBoxLayout>
#include <QMainWindow>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QMenu>
#include <QMouseEvent>
#include <QStyle>
#include <algorithm>
#include <utility>

IMPLEMENT_DYNCREATE(CMDIFrameWnd, CFrameWnd)
IMPLEMENT_DYNCREATE(CMDIChildWnd, CFrameWnd)

// The windows inside the frame, which its Window menu lists below these commands.
static constexpr UINT firstChildId = 0xFF00, lastChildId = 0xFF1F;

BEGIN_MESSAGE_MAP(CMDIFrameWnd, CFrameWnd)
ON_WM_INITMENUPOPUP()
ON_COMMAND_RANGE(ID_WINDOW_ARRANGE, ID_WINDOW_TILE_VERT, &CMDIFrameWnd::OnWindowCommand)
ON_UPDATE_COMMAND_UI_RANGE(ID_WINDOW_ARRANGE, ID_WINDOW_TILE_VERT, &CMDIFrameWnd::OnUpdateWindowCommand)
ON_COMMAND_RANGE(firstChildId, lastChildId, &CMDIFrameWnd::OnActivateChild)
END_MESSAGE_MAP()

BEGIN_MESSAGE_MAP(CMDIChildWnd, CFrameWnd)
END_MESSAGE_MAP()

// ------------------------------------------------------------------------------------------------- frame

// What the windows of the documents stand in. It is their parent, so that they measure their places from its
// corner and not from the frame's.
class MDIClient : public CWnd {
    QWidget* createWidget(QWidget* parent, const CREATESTRUCT&) override {
        auto* const area = new QMdiArea(parent);
        // Who closes a window is back in the one before.
        area->setActivationOrder(QMdiArea::ActivationHistoryOrder);
        return area;
    }
    void PostNcDestroy() override { delete this; }
};

BOOL CMDIFrameWnd::OnCreateClient(CREATESTRUCT*, CCreateContext*) {
    auto* const client = new MDIClient;
    if (!client->Create(nullptr, nullptr, WS_CHILD | WS_VISIBLE, {}, this, AFX_IDW_PANE_FIRST)) return FALSE;
    m_area = static_cast<QMdiArea*>(client->widget());
    m_area->setHorizontalScrollBarPolicy(Qt::ScrollBarAsNeeded);
    m_area->setVerticalScrollBarPolicy(Qt::ScrollBarAsNeeded);
    setClientWidget(m_area);
    QObject::connect(m_area, &QMdiArea::subWindowActivated, link(),
                     [this] { guarded([this] { childActivated(); }); });
    return TRUE;
}

std::vector<CMDIChildWnd*> CMDIFrameWnd::children() const {
    std::vector<CMDIChildWnd*> found;
    if (!widget()) return found;
    for (const QMdiSubWindow* window : m_area->subWindowList())
        if (auto* child = dynamic_cast<CMDIChildWnd*>(fromWidget(window))) found.push_back(child);
    return found;
}

CMDIChildWnd* CMDIFrameWnd::MDIGetActive(BOOL* maximized) const {
    // The current one stays so while another program is in front.
    auto* const child =
        widget() ? dynamic_cast<CMDIChildWnd*>(fromWidget(m_area->currentSubWindow())) : nullptr;
    if (maximized) *maximized = child && child->IsZoomed();
    return child;
}

void CMDIFrameWnd::MDIActivate(CWnd* child) {
    m_area->setActiveSubWindow(qobject_cast<QMdiSubWindow*>(child->widget()));
}

void CMDIFrameWnd::MDINext() { m_area->activateNextSubWindow(); }

// Windows that the user cannot size are only moved.
template <class Arrange>
static void keepFixedSizes(const std::vector<CMDIChildWnd*>& windows, Arrange arrange) {
    std::vector<std::pair<QWidget*, QSize>> fixed;
    for (const CMDIChildWnd* child : windows)
        if (!(child->GetStyle() & WS_THICKFRAME) && !child->IsIconic())
            fixed.emplace_back(child->widget(), child->widget()->size());
    arrange();
    for (const auto& [widget, size] : fixed) widget->resize(size);
}

void CMDIFrameWnd::MDICascade() {
    std::vector<CMDIChildWnd*> windows = children();
    std::ranges::stable_partition(windows, [this](const CWnd* child) { return child != MDIGetActive(); });
    keepFixedSizes(windows, [&] {
        std::size_t index = 0;
        for (CMDIChildWnd* child : windows) {
            if (child->IsIconic()) continue;
            if (child->IsZoomed()) child->MDIRestore();
            place(*child->widget(), index++);
            child->BringWindowToTop();
        }
    });
}

// Each a little below the one before, and none beyond the edge.
void CMDIFrameWnd::place(QWidget& window, std::size_t index) {
    RecalcLayout(); // the frame may not have been seen yet
    const QSize room = m_area->size();
    const int step = window.style()->pixelMetric(QStyle::PM_TitleBarHeight);
    const int places = std::max(room.height() / 4 / step, 1);
    const int offset = static_cast<int>(index) % places * step;
    window.move(offset, offset);
    window.resize(room * 3 / 4);
}

void CMDIFrameWnd::MDITile() {
    keepFixedSizes(children(), [this] { m_area->tileSubWindows(); });
}

// The window in front brings its menu along, and its view gets the focus.
void CMDIFrameWnd::childActivated() {
    CMDIChildWnd* const child = MDIGetActive();
    if (child && child == m_lastActive) return;
    auto* const last = dynamic_cast<CMDIChildWnd*>(FromHandle(m_lastActive));
    m_lastActive = child;

    CView* const oldView = last ? last->GetActiveView() : nullptr;
    CView* const view = child ? child->GetActiveView() : nullptr;
    if (oldView) oldView->OnActivateView(FALSE, view, oldView);
    CMenu* const own = child ? child->GetMenu() : nullptr;
    CMenu& menu = own ? *own : m_defaultMenu;
    if (m_menu != menu.m_hMenu) SetMenu(&menu);
    OnUpdateFrameTitle(TRUE);
    if (view) view->OnActivateView(TRUE, view, oldView);
}

CFrameWnd* CMDIFrameWnd::GetActiveFrame() {
    CMDIChildWnd* const child = MDIGetActive();
    return child ? static_cast<CFrameWnd*>(child) : this;
}

CDocument* CMDIFrameWnd::GetActiveDocument() {
    CMDIChildWnd* const child = MDIGetActive();
    return child ? child->GetActiveDocument() : nullptr;
}

void CMDIFrameWnd::OnUpdateFrameTitle(BOOL addToTitle) {
    BOOL maximized = FALSE;
    const CMDIChildWnd* const child = MDIGetActive(&maximized);
    CFrameWnd::OnUpdateFrameTitle(addToTitle && !maximized);
    if (!addToTitle || !maximized || !(GetStyle() & FWS_ADDTOTITLE)) return;
    // Qt adds the title of a maximized window itself, in these words, but not before the frame is seen.
    CString title;
    child->GetWindowText(title);
    if (!title.IsEmpty()) SetWindowText(m_strTitle + " - [" + title + "]");
}

BOOL CMDIFrameWnd::OnCmdMsg(UINT id, int code, void* extra, AFX_CMDHANDLERINFO* info) {
    CMDIChildWnd* const child = MDIGetActive();
    return (child && child->OnCmdMsg(id, code, extra, info)) || CFrameWnd::OnCmdMsg(id, code, extra, info);
}

BOOL CMDIFrameWnd::PreTranslateMessage(MSG* message) {
    if (CFrameWnd::PreTranslateMessage(message)) return TRUE;
    CMDIChildWnd* const child = message->message == WM_KEYDOWN ? MDIGetActive() : nullptr;
    if (!child || GetKeyState(VK_CONTROL) >= 0) return FALSE;
    const bool isRepeated = HIWORD(static_cast<DWORD>(message->lParam)) & KF_REPEAT;
    if (message->wParam == VK_F4 && !isRepeated) // one window for each press
        child->SendMessage(WM_CLOSE);
    else if (message->wParam == VK_F6 && GetKeyState(VK_SHIFT) < 0)
        m_area->activatePreviousSubWindow();
    else if (message->wParam == VK_F6)
        MDINext();
    else
        return FALSE;
    return TRUE;
}

void CMDIFrameWnd::OnWindowCommand(UINT id) {
    if (id == ID_WINDOW_CASCADE)
        MDICascade();
    else
        MDITile();
}

void CMDIFrameWnd::OnUpdateWindowCommand(CCmdUI* ui) { ui->Enable(MDIGetActive() != nullptr); }

void CMDIFrameWnd::OnInitMenuPopup(CMenu* popup, UINT index, BOOL system) {
    bool isWindowMenu = false;
    for (int i = 0; i != popup->GetMenuItemCount(); ++i) {
        const UINT id = popup->GetMenuItemID(i);
        isWindowMenu |= id >= ID_WINDOW_ARRANGE && id <= ID_WINDOW_TILE_VERT;
    }
    if (isWindowMenu) {
        if (popup->RemoveMenu(firstChildId, MF_BYCOMMAND)) {
            for (UINT id = firstChildId + 1; popup->RemoveMenu(id, MF_BYCOMMAND);) ++id;
            popup->RemoveMenu(static_cast<UINT>(popup->GetMenuItemCount() - 1), MF_BYPOSITION);
        }
        UINT id = firstChildId;
        for (const CMDIChildWnd* child : children()) {
            if (id == firstChildId) popup->AppendMenu(MF_SEPARATOR);
            CString title, text;
            child->GetWindowText(title);
            title.Replace("&", "&&");
            text.Format("&%u %s", id - firstChildId + 1, title.GetString());
            popup->AppendMenu(MF_STRING | (child == MDIGetActive() ? MF_CHECKED : 0), id, text);
            if (++id > lastChildId) break;
        }
    }
    CFrameWnd::OnInitMenuPopup(popup, index, system);
}

void CMDIFrameWnd::OnActivateChild(UINT id) {
    const std::vector<CMDIChildWnd*> windows = children();
    if (id - firstChildId < windows.size()) windows[id - firstChildId]->ActivateFrame();
}

// ------------------------------------------------------------------------------------------------- child

// Caption and border of a document's window, with which the user moves and sizes it.
class ChildWindow : public QMdiSubWindow {
public:
    explicit ChildWindow(DWORD style) : m_style(style) {}
    bool isZoomed() const { return m_isZoomed; }

protected:
    void mousePressEvent(QMouseEvent* event) override {
        requestIdle();
        const HWND window = send(WM_MOUSEACTIVATE, MAKELPARAM(HTCAPTION, WM_LBUTTONDOWN));
        if (IsWindow(window) && !isFixedBorder(*event)) QMdiSubWindow::mousePressEvent(event);
    }
    void mouseMoveEvent(QMouseEvent* event) override {
        if (event->buttons() & Qt::LeftButton && !std::exchange(m_isMoving, true)) send(WM_ENTERSIZEMOVE);
        if (event->buttons() || !isFixedBorder(*event)) QMdiSubWindow::mouseMoveEvent(event);
    }
    void mouseReleaseEvent(QMouseEvent* event) override {
        requestIdle();
        QMdiSubWindow::mouseReleaseEvent(event);
        if (std::exchange(m_isMoving, false)) send(WM_EXITSIZEMOVE);
    }

    // While a window is maximized, Qt maximizes each that comes to the front. One without the button for it
    // would have none to go back either.
    void changeEvent(QEvent* event) override {
        if (event->type() == QEvent::WindowStateChange) m_isZoomed = isMaximized();
        if (event->type() == QEvent::WindowStateChange && isMaximized() && !(m_style & WS_MAXIMIZEBOX))
            overrideWindowState(windowState() & ~Qt::WindowMaximized);
        else
            QMdiSubWindow::changeEvent(event);
    }

private:
    HWND send(UINT message, LPARAM lParam = 0) {
        CWnd* const window = CWnd::fromWidget(this);
        if (window)
            window->SendMessage(message, reinterpret_cast<WPARAM>(window->GetTopLevelParent()), lParam);
        return window;
    }

    // Qt knows no window that only the program may size.
    bool isFixedBorder(const QMouseEvent& event) const {
        const int border = contentsRect().left();
        return !(m_style & WS_THICKFRAME) &&
               !rect().adjusted(border, border, -border, -border).contains(event.position().toPoint());
    }

    DWORD m_style;
    bool m_isMoving = false;
    bool m_isZoomed = false; // also while it is sized, when Qt forgets it for a moment
};

BOOL CMDIChildWnd::LoadFrame(UINT id, DWORD style, CWnd* parent, CCreateContext* context) {
    m_nIDHelp = id;
    AfxExtractSubString(m_strTitle, AfxLoadString(id), 0);
    if (const CDocTemplate* source = context ? context->m_pNewDocTemplate : nullptr) {
        m_menu = source->m_hMenuShared;
        m_hAccelTable = source->m_hAccelTable;
    }
    auto* const frame = dynamic_cast<CMDIFrameWnd*>(parent ? parent : AfxGetMainWnd());
    return Create(nullptr, m_strTitle, (style & ~WS_POPUP) | WS_CHILD, {CW_USEDEFAULT, CW_USEDEFAULT, 0, 0},
                  frame, context);
}

BOOL CMDIChildWnd::Create(const char* className, const char* text, DWORD style, const RECT& rect,
                          CMDIFrameWnd* parent, CCreateContext* context) {
    m_frame = parent;
    if (!parent) {
        PostNcDestroy();
        return FALSE;
    }
    return CreateEx(0, className, text, style, rect, parent, 0, context);
}

QWidget* CMDIChildWnd::createWidget(QWidget*, const CREATESTRUCT& create) {
    auto* const window = new ChildWindow(create.style);
    auto* const client = new QWidget;
    auto* const layout = new QVBoxLayout(client);
    layout->setContentsMargins({});
    window->setWidget(client);
    m_frame->m_area->addSubWindow(window);
    // Keys are the frame's, which may refuse them. Qt's own would go past it, and Ctrl+W with them.
    for (QAction* entry : window->systemMenu()->actions()) {
        if (!entry->shortcut().isEmpty()) entry->setText(entry->text() + "\tCtrl+F4");
        entry->setShortcuts(QList<QKeySequence>());
    }
    window->setWindowFlag(Qt::WindowMaximizeButtonHint, create.style & WS_MAXIMIZEBOX);
    window->setWindowFlag(Qt::WindowMinimizeButtonHint, create.style & WS_MINIMIZEBOX);
    window->setWindowFlag(Qt::WindowStaysOnTopHint, create.dwExStyle & WS_EX_TOPMOST);
    m_frame->place(*window, m_frame->children().size());
    window->setFocusPolicy(Qt::NoFocus);                                       // see WindowProc
    window->setWindowIcon(window->style()->standardIcon(QStyle::SP_FileIcon)); // until it has its own
    return window;
}

// Qt writes the title of a maximized window into the frame's caption, and puts back what it found there.
// When another program comes to the front, no window is the current one for a moment.
void CMDIChildWnd::attached() {
    QObject::connect(static_cast<QMdiSubWindow*>(widget()), &QMdiSubWindow::windowStateChanged, link(),
                     [this](Qt::WindowStates before, Qt::WindowStates now) {
                         if ((before ^ now) & Qt::WindowMaximized)
                             guarded([this] { m_frame->OnUpdateFrameTitle(TRUE); });
                     });
}

QWidget* CMDIChildWnd::clientWidget() const {
    return widget() ? static_cast<QMdiSubWindow*>(widget())->widget() : nullptr;
}

// Before it is seen nobody else does.
void CMDIChildWnd::RecalcLayout(BOOL) {
    widget()->ensurePolished();
    for (QWidget* part : {widget(), clientWidget()}) part->layout()->activate();
}

void CMDIChildWnd::setClientWidget(QWidget* client) { clientWidget()->layout()->addWidget(client); }

// A click brings the window to the front when its handlers have heard of it, not before: they may ask which
// one had the focus.
LRESULT CMDIChildWnd::WindowProc(UINT message, WPARAM wParam, LPARAM lParam) {
    const HWND self = this;
    const LRESULT result = CFrameWnd::WindowProc(message, wParam, lParam);
    if (message == WM_MOUSEACTIVATE && result != MA_NOACTIVATE && IsWindow(self) &&
        m_frame->MDIGetActive() != this)
        MDIActivate();
    return result;
}

void CMDIChildWnd::PostNcDestroy() {
    if (m_frame && m_frame->m_lastActive == this) m_frame->m_lastActive = nullptr;
    CFrameWnd::PostNcDestroy();
}

CMDIFrameWnd* CMDIChildWnd::GetMDIFrame() const { return m_frame; }

void CMDIChildWnd::MDIActivate() { m_frame->MDIActivate(this); }

void CMDIChildWnd::MDIMaximize() { ShowWindow(SW_SHOWMAXIMIZED); }

BOOL CMDIChildWnd::IsZoomed() const {
    return widget() && static_cast<const ChildWindow*>(widget())->isZoomed();
}

void CMDIChildWnd::MDIRestore() { ShowWindow(SW_RESTORE); }

void CMDIChildWnd::ActivateFrame(int show) {
    if (show == -1) show = IsIconic() ? SW_RESTORE : SW_SHOW;
    ShowWindow(show);
    MDIActivate();
    m_frame->childActivated(); // Qt says so only while the main window is in front
}

void CMDIChildWnd::OnUpdateFrameTitle(BOOL addToTitle) {
    if (!(GetStyle() & FWS_ADDTOTITLE)) return;
    const CDocument* const document = addToTitle ? GetActiveDocument() : nullptr;
    SetWindowText(document ? document->GetTitle() : m_strTitle);
    if (m_frame->MDIGetActive() == this) m_frame->OnUpdateFrameTitle(addToTitle);
}
