/*
 * Implements a frame window on a QMainWindow: creation, the active view, closing, menus, command
 * routing, docked bars and status text. LoadFrame stores title, keys and menu before it creates
 * the window; OnCreate then builds on them and lets OnCreateClient make the view named in the
 * CCreateContext. InitialUpdateFrame comes after that and fills and activates the views. Commands
 * try the active view, then the frame, then the application. m_bars is shared by docking, the bar
 * menu, the saved layout and updateBars, while m_isMessageIdle links the message methods with
 * updateBars.
 */
#include "platform/windows/FrameWnd.h"

#include "platform/windows/App.h"
#include "platform/windows/CmdUI.h"
#include "platform/windows/ControlBar.h"
#include "platform/windows/Convert.h"
#include "platform/windows/Desktop.h"
#include "platform/windows/Document.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Resource.h"
#include "platform/windows/StatusBar.h"

#include <QCryptographicHash>
#include <QDockWidget>
#include <QLayout>
#include <QMainWindow>
#include <QMenuBar>
#include <QScreen>
#include <QTimer>
#include <QToolBar>
#include <algorithm>

IMPLEMENT_DYNCREATE(CFrameWnd, CWnd)

BEGIN_MESSAGE_MAP(CFrameWnd, CWnd)
ON_WM_CREATE()
ON_WM_CLOSE()
ON_WM_SETFOCUS()
ON_WM_SHOWWINDOW()
ON_WM_INITMENUPOPUP()
ON_WM_DROPFILES()
ON_MESSAGE(WM_MENUSELECT, &CFrameWnd::OnMenuSelect)
ON_UPDATE_COMMAND_UI_RANGE(AFX_IDW_TOOLBAR, AFX_IDW_TOOLBAR + 31, &CFrameWnd::OnUpdateControlBarMenu)
ON_COMMAND_RANGE(AFX_IDW_TOOLBAR, AFX_IDW_TOOLBAR + 31, &CFrameWnd::OnBarCheck)
END_MESSAGE_MAP()

// --------------------------------------------------------------------------------------------- creation

BOOL CFrameWnd::LoadFrame(UINT id, DWORD style, CWnd* parent, CCreateContext* context) {
    // These members are set before CreateEx because OnCreate needs them: m_nIDHelp for the icon
    // and m_menu for the menu bar.
    m_nIDHelp = id;
    AfxExtractSubString(m_strTitle, AfxLoadString(id), 0);
    m_hAccelTable = LoadAccelerators(id);
    if (m_defaultMenu.LoadMenu(id)) m_menu = m_defaultMenu.m_hMenu;
    return CreateEx(0, nullptr, m_strTitle, style, {CW_USEDEFAULT, CW_USEDEFAULT, 0, 0}, parent, 0, context);
}

QWidget* CFrameWnd::createWidget(QWidget* parent, const CREATESTRUCT&) {
    auto* const window = new QMainWindow(parent);
    window->setDockNestingEnabled(true);
    window->resize(window->screen()->availableSize() * 3 / 4);
    return window;
}

QMainWindow* CFrameWnd::mainWindow() const { return qobject_cast<QMainWindow*>(widget()); }

int CFrameWnd::OnCreate(CREATESTRUCT* create) {
    if (CWnd::OnCreate(create) == -1) return -1;
    SetIcon(m_nIDHelp);
    DrawMenuBar();
    return OnCreateClient(create, static_cast<CCreateContext*>(create->lpCreateParams)) ? 0 : -1;
}

BOOL CFrameWnd::OnCreateClient(CREATESTRUCT*, CCreateContext* context) {
    // A frame without a context or view class is allowed and counts as success; FALSE makes
    // OnCreate return -1.
    return !context || !context->m_pNewViewClass || CreateView(context) != nullptr;
}

CWnd* CFrameWnd::CreateView(CCreateContext* context, UINT id) {
    auto* const view = dynamic_cast<CWnd*>(context->m_pNewViewClass->CreateObject());
    if (!view || !view->Create(nullptr, nullptr, WS_CHILD | WS_VISIBLE, {}, this, id, context))
        return nullptr;
    setClientWidget(view->widget());
    return view;
}

// QMainWindow owns its central widget and deletes the one it replaces.
void CFrameWnd::setClientWidget(QWidget* client) { mainWindow()->setCentralWidget(client); }

void CFrameWnd::InitialUpdateFrame(CDocument* document, BOOL visible) {
    // The views are copied, so an OnInitialUpdate that changes the document's list does not upset
    // the loop, and views in other frames of the document are left out.
    std::vector<CView*> views;
    if (document)
        std::ranges::copy_if(document->m_views, std::back_inserter(views),
                             [this](const CView* view) { return view->GetParentFrame() == this; });
    else if (auto* view = dynamic_cast<CView*>(GetDlgItem(AFX_IDW_PANE_FIRST))) // a view of something else
        views = {view};
    // Not notified yet: for a visible frame OnActivateView follows below, once the views are
    // filled and the frame is shown.
    if (!GetActiveView() && !views.empty()) SetActiveView(views.front(), FALSE);
    for (CView* view : views) view->OnInitialUpdate();
    if (visible) {
        ActivateFrame();
        if (CView* view = GetActiveView()) view->OnActivateView(TRUE, view, view);
    }
    OnUpdateFrameTitle(TRUE);
}

void CFrameWnd::ActivateFrame(int show) {
    if (show == -1) show = IsIconic() ? SW_RESTORE : SW_SHOW;
    ShowWindow(show);
    SetForegroundWindow();
}

void CFrameWnd::OnClose() {
    CWinApp* const app = AfxGetApp();
    CDocument* const document = GetActiveDocument();
    if (app && app->m_pMainWnd == this) {
        if (!app->SaveAllModified()) return;
        // CloseAllDocuments may destroy this frame. The handle is kept in a local so that the test
        // afterwards reads no member of it.
        const HWND self = this;
        app->CloseAllDocuments();
        if (!IsWindow(self)) return; // it was the window of one of them
    } else if (document) {
        if (!document->CanCloseFrame(this)) return;
        // With two frames just this window is destroyed and the document lives on in the other;
        // with one, the document closes and destroys the frame itself.
        if (document->frames().size() <= 1) {
            document->OnCloseDocument(); // takes this window along
            return;
        }
    }
    DestroyWindow();
}

// -------------------------------------------------------------------------------------- views and documents

CDocument* CFrameWnd::GetActiveDocument() {
    const CView* const view = GetActiveView();
    return view ? view->GetDocument() : nullptr;
}

CView* CFrameWnd::GetActiveView() const { return dynamic_cast<CView*>(FromHandle(m_activeView)); }

void CFrameWnd::SetActiveView(CView* view, BOOL notify) {
    CView* const old = GetActiveView();
    if (view == old) return;
    // Cleared before the old view hears of it, so that a nested SetActiveView from its
    // OnActivateView can be told by m_activeView being set again. That choice wins over `view`.
    m_activeView = nullptr;
    if (old) old->OnActivateView(FALSE, view, old);
    if (m_activeView) return; // the old one chose another
    m_activeView = view;
    if (view && notify) view->OnActivateView(TRUE, view, old);
}

void CFrameWnd::OnSetFocus(CWnd* other) {
    if (CView* view = GetActiveView())
        view->SetFocus();
    else
        CWnd::OnSetFocus(other);
}

void CFrameWnd::OnUpdateFrameTitle(BOOL addToTitle) {
    if (!(GetStyle() & FWS_ADDTOTITLE)) return;
    const CDocument* const document = addToTitle ? GetActiveDocument() : nullptr;
    SetWindowText(document ? document->GetTitle() + " - " + m_strTitle : m_strTitle);
}

void CFrameWnd::OnDropFiles(HDROP files) {
    SetForegroundWindow();
    if (CWinApp* app = AfxGetApp())
        for (const CString& file : files->files) app->OpenDocumentFile(file);
}

// -------------------------------------------------------------------------------------- menus and commands

CMenu* CFrameWnd::GetMenu() const { return CMenu::FromHandle(m_menu); }

BOOL CFrameWnd::SetMenu(CMenu* menu) {
    m_menu = menu ? menu->m_hMenu : nullptr;
    DrawMenuBar();
    return TRUE;
}

void CFrameWnd::DrawMenuBar() {
    // menuBar() creates a bar when there is none, so a frame that has neither menu nor bar leaves
    // early. If a menu was taken away, the bar is still there and is filled from an empty menu.
    if (!mainWindow() || (!m_menu && !mainWindow()->menuWidget())) return;
    CMenu none;
    fillMenuBar(*mainWindow()->menuBar(), m_menu ? *GetMenu() : none, *this);
}

void CFrameWnd::OnInitMenuPopup(CMenu* popup, UINT, BOOL) {
    CCmdUI ui;
    ui.m_pMenu = popup;
    // The count is read again each round, since an update handler may insert or remove items.
    for (ui.m_nIndex = 0; static_cast<int>(ui.m_nIndex) < popup->GetMenuItemCount(); ++ui.m_nIndex) {
        ui.m_nIndexMax = static_cast<unsigned>(popup->GetMenuItemCount());
        ui.m_nID = popup->GetMenuItemID(static_cast<int>(ui.m_nIndex));
        // 0 is the id of a separator and ~0u that of a submenu; neither stands for a command.
        if (ui.m_nID && ui.m_nID != ~0u) ui.DoUpdate(this, m_bAutoMenuEnable);
    }
}

// The keys of a frame inside another stand for commands of the whole program too.
BOOL CFrameWnd::PreTranslateMessage(MSG* message) {
    return CWnd::PreTranslateMessage(message) ||
           TranslateAccelerator(GetTopLevelParent(), m_hAccelTable, message);
}

BOOL CFrameWnd::OnCmdMsg(UINT id, int code, void* extra, AFX_CMDHANDLERINFO* info) {
    CView* const view = GetActiveView();
    return (view && view->OnCmdMsg(id, code, extra, info)) || CWnd::OnCmdMsg(id, code, extra, info) ||
           (AfxGetApp() && AfxGetApp()->OnCmdMsg(id, code, extra, info));
}

// ------------------------------------------------------------------------------------------ bars and panes

static Qt::DockWidgetArea dockArea(DWORD sides) {
    // The first match counts: left, right, bottom, and top for what remains, so CBRS_ALIGN_LEFT
    // together with CBRS_ALIGN_TOP docks left.
    return sides & CBRS_ALIGN_LEFT     ? Qt::LeftDockWidgetArea
           : sides & CBRS_ALIGN_RIGHT  ? Qt::RightDockWidgetArea
           : sides & CBRS_ALIGN_BOTTOM ? Qt::BottomDockWidgetArea
                                       : Qt::TopDockWidgetArea;
}

void CFrameWnd::EnableDocking(DWORD sides) { m_dockingSides = sides; }

void CFrameWnd::DockControlBar(CControlBar* bar, UINT dockBar, const RECT*) {
    // The order is the index: AFX_IDW_DOCKBAR_TOP + 1 picks CBRS_ALIGN_LEFT. It must match the
    // order of the dock bar ids. Values outside their range fall back to the bar's own style.
    static constexpr DWORD sides[] = {CBRS_ALIGN_TOP, CBRS_ALIGN_LEFT, CBRS_ALIGN_RIGHT, CBRS_ALIGN_BOTTOM};
    const bool named = dockBar >= AFX_IDW_DOCKBAR_TOP && dockBar <= AFX_IDW_DOCKBAR_BOTTOM;
    const DWORD wanted = named ? sides[dockBar - AFX_IDW_DOCKBAR_TOP] : bar->GetBarStyle();
    const Qt::DockWidgetArea area = dockArea(wanted);
    if (auto* dock = qobject_cast<QDockWidget*>(bar->widget())) {
        // A pane in a frame that is not on the screen yet is not visible, though it may be meant
        // to show; isHidden() tells the two apart.
        const bool visible = !dock->isHidden();
        dock->setFloating(false);
        mainWindow()->addDockWidget(area, dock);
        dock->setVisible(visible);
    } else if (auto* toolBar = qobject_cast<QToolBar*>(bar->widget())) {
        // Qt gives both enumerations the same values for the four sides, so the cast keeps the
        // side.
        mainWindow()->addToolBar(static_cast<Qt::ToolBarArea>(area), toolBar);
    }
}

void CFrameWnd::FloatControlBar(CControlBar* bar, CPoint point, DWORD) {
    if (auto* dock = qobject_cast<QDockWidget*>(bar->widget())) {
        dock->setFloating(true);
        dock->move(toQt(point));
    }
}

void CFrameWnd::ShowControlBar(CControlBar* bar, BOOL show, BOOL) {
    bar->ShowWindow(show ? SW_SHOW : SW_HIDE);
    if (show) bar->BringWindowToTop(); // of panes that share a place
}

CControlBar* CFrameWnd::GetControlBar(UINT id) const {
    const auto found = std::ranges::find(m_bars, static_cast<int>(id), &CControlBar::GetDlgCtrlID);
    return found == m_bars.end() ? nullptr : *found;
}

void CFrameWnd::OnUpdateControlBarMenu(CCmdUI* ui) {
    if (const CControlBar* bar = GetControlBar(ui->m_nID))
        ui->SetCheck(bar->IsVisible());
    else
        ui->ContinueRouting();
}

BOOL CFrameWnd::OnBarCheck(UINT id) {
    CControlBar* const bar = GetControlBar(id);
    if (bar) ShowControlBar(bar, !bar->IsVisible(), FALSE);
    return bar != nullptr;
}

static constexpr const char* barState = "Bars";
static constexpr const char* statusBarState = "StatusBar"; // which Qt's state leaves out

// Qt crashes on a damaged state, and the program would at every start.
static QByteArray sealOf(const QByteArray& state) {
    return QCryptographicHash::hash(state, QCryptographicHash::Md5);
}

void CFrameWnd::SaveBarState(const char* section) const {
    if (!mainWindow()) return;
    const QByteArray state = mainWindow()->saveState();
    // The entry is the 16 bytes of the MD5 hash followed by the state, in Base64 because a profile
    // string holds text. LoadBarState relies on this order.
    AfxGetApp()->WriteProfileString(section, barState, (sealOf(state) + state).toBase64().constData());
    if (const CControlBar* const statusBar = GetControlBar(AFX_IDW_STATUS_BAR))
        AfxGetApp()->WriteProfileInt(section, statusBarState, statusBar->IsVisible());
}

void CFrameWnd::LoadBarState(const char* section) {
    CControlBar* const statusBar = GetControlBar(AFX_IDW_STATUS_BAR);
    if (statusBar && !AfxGetApp()->GetProfileInt(section, statusBarState, TRUE))
        ShowControlBar(statusBar, FALSE, FALSE);
    const CString stored = AfxGetApp()->GetProfileString(section, barState);
    const QByteArray sealed = QByteArray::fromBase64(stored.GetString());
    const QByteArray state = sealed.mid(QCryptographicHash::hashLength(QCryptographicHash::Md5));
    // An empty entry fails as well: its state is empty, but the seal of that still has 16 bytes.
    // The layout then stays as it was.
    if (!mainWindow() || sealed != sealOf(state) + state) return;
    // A desktop puts a pane that floats before its frame is there behind it, so such panes wait.
    const bool isEarly = !mainWindow()->isVisible();
    // Which panes float is known only after restoreState, so all bars get the attribute first and
    // those that turn out docked lose it again.
    for (const CControlBar* bar : m_bars) bar->widget()->setAttribute(Qt::WA_DontShowOnScreen, isEarly);
    mainWindow()->restoreState(state);
    for (const CControlBar* bar : m_bars)
        if (!bar->IsFloating()) bar->widget()->setAttribute(Qt::WA_DontShowOnScreen, false);
}

// Told right before the frame gets onto the screen.
void CFrameWnd::OnShowWindow(BOOL show, UINT status) {
    CWnd::OnShowWindow(show, status);
    // The delay of 0 runs this from the event loop, after the current show has been dealt with;
    // link() as context drops the call if that object goes first.
    if (show) QTimer::singleShot(0, link(), [this] { showWaitingPanes(); });
}

void CFrameWnd::showWaitingPanes() {
    for (const CControlBar* bar : m_bars) {
        QWidget& pane = *bar->widget();
        if (!pane.testAttribute(Qt::WA_DontShowOnScreen)) continue;
        // Read before hide() changes it. The pane has to be hidden and shown again because the
        // attribute takes effect when a widget is shown.
        const bool isVisible = bar->IsVisible();
        pane.hide();
        pane.setAttribute(Qt::WA_DontShowOnScreen, false);
        pane.setAttribute(Qt::WA_ShowWithoutActivating); // the frame keeps the keyboard
        pane.setVisible(isVisible);
        pane.setAttribute(Qt::WA_ShowWithoutActivating, false);
    }
}

void CFrameWnd::RecalcLayout(BOOL) {
    if (mainWindow()) mainWindow()->layout()->activate();
}

void CFrameWnd::updateBars() {
    // A copy keeps the loop's iterators valid if an update handler changes m_bars.
    const std::vector<CControlBar*> bars = m_bars;
    for (CControlBar* bar : bars)
        if (bar->IsVisible()) bar->OnUpdateCmdUI(this, TRUE);
    // The idle text is renewed only while it is up, so a message that the program set stays.
    if (m_isMessageIdle) SetMessageText(AFX_IDS_IDLEMESSAGE);
}

// ---------------------------------------------------------------------------------------------- messages

void CFrameWnd::GetMessageString(UINT id, CString& text) const {
    AfxExtractSubString(text, AfxLoadString(id), 0);
}

void CFrameWnd::SetMessageText(const char* text) {
    m_isMessageIdle = false;
    if (auto* bar = dynamic_cast<CStatusBar*>(GetControlBar(AFX_IDW_STATUS_BAR))) bar->SetPaneText(0, text);
}

void CFrameWnd::SetMessageText(UINT id) {
    CString text;
    GetMessageString(id, text);
    SetMessageText(text);
    // Must follow the call above, which clears the flag.
    m_isMessageIdle = id == AFX_IDS_IDLEMESSAGE;
}

LRESULT CFrameWnd::OnMenuSelect(WPARAM id, LPARAM) {
    // An id of 0 brings the idle text back, and with it the renewal in updateBars.
    SetMessageText(id ? static_cast<UINT>(id) : AFX_IDS_IDLEMESSAGE);
    return 0;
}
