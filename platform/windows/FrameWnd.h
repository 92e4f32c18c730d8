#pragma once

#include "platform/windows/Accelerators.h"
#include "platform/windows/Menu.h"
#include "platform/windows/View.h"

#include <vector>

class CControlBar;
class QMainWindow;

inline constexpr DWORD CBRS_ALIGN_LEFT = 0x1000, CBRS_ALIGN_TOP = 0x2000, CBRS_ALIGN_RIGHT = 0x4000,
                       CBRS_ALIGN_BOTTOM = 0x8000, CBRS_ALIGN_ANY = 0xF000;

// A window around a document or a program: menu, bars, panes, and a view in the middle.
class CFrameWnd : public CWnd {
    DECLARE_DYNCREATE(CFrameWnd)
    DECLARE_MESSAGE_MAP()

public:
    // The title, menu and accelerators are those of the number.
    virtual BOOL LoadFrame(UINT id, DWORD style = WS_OVERLAPPEDWINDOW | FWS_ADDTOTITLE,
                           CWnd* parent = nullptr, CCreateContext* context = nullptr);

    BOOL m_bAutoMenuEnable = TRUE; // greys the commands that nobody handles

    // Documents and views.
    virtual CFrameWnd* GetActiveFrame() { return this; }
    virtual CDocument* GetActiveDocument();
    CView* GetActiveView() const; // null when it is gone
    void SetActiveView(CView* view, BOOL notify = TRUE);
    CWnd* CreateView(CCreateContext* context, UINT id = AFX_IDW_PANE_FIRST);
    void InitialUpdateFrame(CDocument* document, BOOL visible);
    virtual void ActivateFrame(int show = -1);

    const CString& GetTitle() const { return m_strTitle; }
    void SetTitle(const char* title) { m_strTitle = title; }
    virtual void OnUpdateFrameTitle(BOOL addToTitle); // writes the caption

    // Menus.
    CMenu* GetMenu() const;
    BOOL SetMenu(CMenu* menu);
    void DrawMenuBar(); // after changes to the menu's top level

    // Bars and panes. Their ids tell them apart in stored states.
    void EnableDocking(DWORD sides);
    void DockControlBar(CControlBar* bar, UINT dockBar = 0, const RECT* place = nullptr);
    void FloatControlBar(CControlBar* bar, CPoint point, DWORD sides = CBRS_ALIGN_TOP);
    void ShowControlBar(CControlBar* bar, BOOL show, BOOL delay);
    CControlBar* GetControlBar(UINT id) const;
    void SaveBarState(const char* section) const;
    void LoadBarState(const char* section);
    virtual void RecalcLayout(BOOL notify = TRUE);
    void updateBars(); // what they show of commands; the application does it while it is idle

    // The line at the bottom: what the command under the pointer does, or AFX_IDS_IDLEMESSAGE, which is asked
    // for again whenever the bars are updated.
    virtual void GetMessageString(UINT id, CString& text) const;
    void SetMessageText(const char* text);
    void SetMessageText(UINT id);

    BOOL OnCmdMsg(UINT id, int code, void* extra, AFX_CMDHANDLERINFO* info) override;
    BOOL PreTranslateMessage(MSG* message) override;

    void OnUpdateControlBarMenu(CCmdUI* ui);
    BOOL OnBarCheck(UINT id); // shows or hides the bar of this id

protected:
    virtual BOOL OnCreateClient(CREATESTRUCT* create, CCreateContext* context);
    int OnCreate(CREATESTRUCT* create);
    void OnClose();
    void OnInitMenuPopup(CMenu* popup, UINT index, BOOL system);
    void OnDropFiles(HDROP files);
    void OnSetFocus(CWnd* other);
    void OnShowWindow(BOOL show, UINT status);
    LRESULT OnMenuSelect(WPARAM id, LPARAM);
    void PostNcDestroy() override { delete this; }
    QWidget* createWidget(QWidget* parent, const CREATESTRUCT& create) override;

    virtual void setClientWidget(QWidget* client);
    QMainWindow* mainWindow() const;

    CString m_strTitle;
    UINT m_nIDHelp = 0; // the number that it was loaded by
    HACCEL m_hAccelTable = nullptr;
    CMenu m_defaultMenu;
    HMENU m_menu = nullptr; // what is shown

private:
    friend class CControlBar;
    friend class CView;

    void showWaitingPanes();

    HWND m_activeView = nullptr;
    std::vector<CControlBar*> m_bars;
    bool m_isMessageIdle = false;
    DWORD m_dockingSides = CBRS_ALIGN_ANY;
};
