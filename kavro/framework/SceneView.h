#pragma once

#include "kavro/framework/KavroView.h"
#include "platform/windows/MDIFrameWnd.h"
#include "scenedoc/document/HostInterfaces.h"

#include <memory>

class KV_RenderingContext;
class MFC_KavroDoc;
class MFC_MainFrame;
class MFC_SceneView;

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
    void OnSize(UINT type, int width, int height);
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
    // When the mouse comes to an edge of the view, takes it to the other side. True with the new place when
    // it did.
    bool wrapCursor(POINT& clientPoint);
    void setInSizeMove(bool moving);
    void setActivationClick() { m_activationClick = true; }

protected:
    void OnDraw(CDC* dc) override;
    LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override;

    int OnCreate(CREATESTRUCT* create);
    void OnDestroy();
    void OnTimer(UINT_PTR id);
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
    void followMouse();
    void runKey(UINT key, UINT repeatCount, UINT flags);
    void onButton(UINT message, unsigned eventId, UINT flags, CPoint point);
    void playPreview();

    KV_SceneController m_controller;
    std::unique_ptr<KV_RenderingContext> m_renderingContext;
    // Buttons, as MK_. What is still held when a tool ends begins no other, and letting it go is no click.
    UINT m_dragging = 0, m_heldInTool = 0;
    int m_width = 0, m_height = 0;
    bool m_inSizeMove = false, m_activationClick = false;
    CPoint m_mouse, m_pressedAt; // where it was last seen, and where a button went down
    bool m_missedMove = false;   // while the view did not follow it
    bool m_leftProgram = false;  // for another one
};
