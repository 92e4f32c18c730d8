/*
 * Keeps the documents' windows in a QMdiArea within the main window. The frame offers each command
 * to the child in front before handling it itself, and shows that child's menu, or its default
 * one, when another comes to the front. A child reaches back through its frame pointer, which must
 * be set before its widget is made, since the widget goes straight into the frame's area.
 */
#pragma once

#include "platform/windows/FrameWnd.h"

class CMDIChildWnd;
class QMdiArea;
class QMdiSubWindow;

// The main window of a program whose documents have windows inside it.
class CMDIFrameWnd : public CFrameWnd {
    DECLARE_DYNCREATE(CMDIFrameWnd)
    DECLARE_MESSAGE_MAP()

public:
    CMDIChildWnd* MDIGetActive(BOOL* maximized = nullptr) const;
    void MDIActivate(CWnd* child);
    void MDINext();
    void MDICascade();
    void MDITile();
    std::vector<CMDIChildWnd*> children() const; // in the order in which they were opened

    CFrameWnd* GetActiveFrame() override;
    CDocument* GetActiveDocument() override;
    void OnUpdateFrameTitle(BOOL addToTitle) override;
    BOOL OnCmdMsg(UINT id, int code, void* extra, AFX_CMDHANDLERINFO* info) override;
    BOOL PreTranslateMessage(MSG* message) override; // Ctrl+F4 closes a document's window, Ctrl+F6 goes on

protected:
    BOOL OnCreateClient(CREATESTRUCT* create, CCreateContext* context) override;
    void OnInitMenuPopup(CMenu* popup, UINT index, BOOL system);
    void OnWindowCommand(UINT id);
    void OnUpdateWindowCommand(CCmdUI* ui);
    void OnActivateChild(UINT id);

private:
    friend class CMDIChildWnd;

    // Returns early when the same child is still in front, so ActivateFrame may call it besides
    // Qt's signal.
    void childActivated();
    // With an area 400 high and a title bar of 25 there are 4 places, so index 4 is back in the
    // corner.
    void place(QWidget& window, std::size_t index);

    QMdiArea* m_area = nullptr;
    // Compared with the current child to notice a change; a child that is destroyed clears it.
    HWND m_lastActive = nullptr;
};

// A document's window inside an MDI frame.
class CMDIChildWnd : public CFrameWnd {
    DECLARE_DYNCREATE(CMDIChildWnd)
    DECLARE_MESSAGE_MAP()

public:
    BOOL LoadFrame(UINT id, DWORD style, CWnd* parent, CCreateContext* context = nullptr) override;
    virtual BOOL Create(const char* className, const char* text, DWORD style, const RECT& rect,
                        CMDIFrameWnd* parent, CCreateContext* context = nullptr);

    CMDIFrameWnd* GetMDIFrame() const;
    void MDIActivate();
    void MDIMaximize();
    void MDIRestore();

    void ActivateFrame(int show = -1) override;
    void OnUpdateFrameTitle(BOOL addToTitle) override;
    void RecalcLayout(BOOL notify = TRUE) override;
    BOOL IsZoomed() const override;

protected:
    QWidget* createWidget(QWidget* parent, const CREATESTRUCT& create) override;
    void attached() override;
    void setClientWidget(QWidget* client) override;
    QWidget* clientWidget() const override; // without caption and border
    LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override;
    void PostNcDestroy() override;

private:
    // Stays null if Create got no parent, hence the check in PostNcDestroy.
    CMDIFrameWnd* m_frame = nullptr;
};
