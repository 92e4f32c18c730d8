#pragma once

#include "kavro/framework/KavroView.h"
#include "platform/windows/MDIFrameWnd.h"
#include "scenedoc/document/HostInterfaces.h"

#include <memory>

class KV_RenderingContext;
class MFC_KavroDoc;
class MFC_MainFrame;
class MFC_SceneView;

// The numbers of what happens in the views, to which modes bind commands. Ctrl adds 0x400 to a button, Shift
// 0x800.
enum KV_ViewEvent : unsigned {
    KV_EVENT_RIGHT_DOWN = 0xB002,
    KV_EVENT_RIGHT_UP = 0xB003,
    KV_EVENT_LEFT_DOWN = 0xB004,
    KV_EVENT_LEFT_UP = 0xB005,
    KV_EVENT_MIDDLE_DOWN = 0xB00B,
    KV_EVENT_MIDDLE_UP = 0xB00C,
    KV_EVENT_LEFT_DRAG = 0xB00D,
    KV_EVENT_MIDDLE_DRAG = 0xB00E,
    KV_EVENT_RIGHT_DRAG = 0xB00F,
    KV_EVENT_PREVIEW = 0xB015, // a message: moves the entity whose animation plays
    KV_EVENT_OUTPUT_MENU = 0xB017,
    KV_EVENT_KEY = 0xB200, // with the virtual key
    KV_EVENT_CONTROL = 0x400,
    KV_EVENT_SHIFT = 0x800
};

// The window of a scene view.
class MFC_SceneFrame : public CMDIChildWnd {
    DECLARE_DYNCREATE(MFC_SceneFrame)
    DECLARE_MESSAGE_MAP()

public:
    BOOL Create(const char* className, const char* text, DWORD style, const RECT& rect, CMDIFrameWnd* parent,
                CCreateContext* context = nullptr) override;
    BOOL DestroyWindow() override;
    bool onIdle(); // moves the camera while it flies; true when more idle time is wanted

protected:
    void OnEnterSizeMove();
    void OnExitSizeMove();
    int OnMouseActivate(CWnd* topLevel, UINT hit, UINT message);

private:
    MFC_SceneView* view() const;
};

// Turns what happens in the view into the numbers above and hands them to the mode manager.
class KV_SceneController : public KV_SelectionObserver {
public:
    ~KV_SceneController() override;

    void selectionChangedNotification(KV_SelectionObserver* sender) override;
    virtual void onKey(unsigned eventId, int virtualKey, int repeatCount, unsigned keyFlags);
    virtual void onMouse(unsigned eventId, unsigned mouseFlags, const POINT& screenPoint);
    virtual void onCommand(unsigned id);

    void init(MFC_SceneView* view, MFC_KavroDoc* document);
    void onSetFocus();
    void onKillFocus();

private:
    MFC_MainFrame* m_mainFrame = nullptr;
    MFC_SceneView* m_view = nullptr;
    MFC_KavroDoc* m_document = nullptr;
};

// The level in three dimensions.
class MFC_SceneView : public CView, public KV_KavroView {
    DECLARE_DYNCREATE(MFC_SceneView)
    DECLARE_MESSAGE_MAP()

public:
    MFC_SceneView();
    ~MFC_SceneView() override;

    int getViewKind() const override { return KV_SCENE_VIEW; }
    void executeViewCommand(unsigned id) override;

    MFC_KavroDoc* getKavroDoc() const;
    KV_RenderingContext* getRenderingContext() const { return m_renderingContext.get(); }
    // When the mouse leaves the view, brings it back in on the other side. True with the new place when it
    // did.
    bool wrapCursor(POINT& clientPoint);
    void setInSizeMove(bool moving);
    void setActivationClick() { m_activationClick = true; }

protected:
    void OnDraw(CDC* dc) override;
    LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override;

    int OnCreate(CREATESTRUCT* create);
    void OnDestroy();
    void OnTimer(UINT id);
    BOOL OnEraseBkgnd(CDC* dc);
    void OnSize(UINT type, int width, int height);
    void OnSetFocus(CWnd* other);
    void OnKillFocus(CWnd* other);
    BOOL OnSetCursor(CWnd* window, UINT hitTest, UINT message);
    void OnKeyDown(UINT key, UINT repeatCount, UINT flags);
    void OnKeyUp(UINT key, UINT repeatCount, UINT flags);
    void OnMouseMove(UINT flags, CPoint point);
    void OnLButtonDown(UINT flags, CPoint point);
    void OnLButtonUp(UINT flags, CPoint point);
    void OnMButtonDown(UINT flags, CPoint point);
    void OnMButtonUp(UINT flags, CPoint point);
    void OnRButtonDown(UINT flags, CPoint point);
    void OnRButtonUp(UINT flags, CPoint point);

private:
    bool takesInput() const; // the editor is ready and this is its active pane
    void onButton(UINT message, unsigned eventId, UINT flags, CPoint point);
    void playPreview(WPARAM entity, LPARAM animation);

    KV_SceneController m_controller;
    std::unique_ptr<KV_RenderingContext> m_renderingContext;
    bool m_leftDrag = false, m_middleDrag = false, m_rightDrag = false;
    int m_width = 0, m_height = 0;
    bool m_inSizeMove = false, m_cursorWarped = false, m_activationClick = false;
};
