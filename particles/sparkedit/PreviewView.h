#pragma once

#include "platform/windows/MDIFrameWnd.h"
#include "platform/windows/View.h"
#include "render/frameview/FrameView.h"

#include <memory>

class CEditorDoc;
class P_Driver;

// Shows the running effect: starts the engine's drivers for its window and stops them with it. F4 and Escape
// end the preview, C lets the camera follow the effect or stand.
class CPreviewView : public CView {
    DECLARE_DYNCREATE(CPreviewView)
    DECLARE_MESSAGE_MAP()

public:
    // The largest area of a window that is as wide as the picture of the game, 4:3.
    static CSize getPictureSize(CSize window);

private:
    CEditorDoc& document() const;

    void OnInitialUpdate() override;
    void OnDraw(CDC* dc) override;
    void OnSize(UINT type, int width, int height);
    void OnDestroy();
    void OnSetFocus(CWnd* other);
    void OnKillFocus(CWnd* other);
    BOOL PreTranslateMessage(MSG* message) override;

    P_Driver* m_driver = nullptr; // null until it runs
    std::unique_ptr<FrameView> m_frames;
};

// The window of the preview, which opens where the last one was closed. It stays in front of the pages unless
// it is maximized.
class CRenderFrame : public CMDIChildWnd {
    DECLARE_DYNCREATE(CRenderFrame)
    DECLARE_MESSAGE_MAP()

public:
    void OnUpdateFrameTitle(BOOL addToTitle) override;
    void usePlace();
    void storePlace() const;

private:
    BOOL PreCreateWindow(CREATESTRUCT& create) override;
    CEditorDoc* document();
    void notePlace();
    void OnSize(UINT type, int width, int height);
    void OnMove(int x, int y);
    void OnClose();
    void OnEnterSizeMove();
    void OnExitSizeMove();

    CRect m_place;  // while it is neither minimized nor maximized
    CSize m_border; // what it is larger than its picture then
};
