#pragma once

#include "platform/windows/Wnd.h"

class CDocTemplate;
class CDocument;
class CView;

// What a frame and its view are made for.
struct CCreateContext {
    CRuntimeClass* m_pNewViewClass = nullptr;
    CDocument* m_pCurrentDoc = nullptr;
    CDocTemplate* m_pNewDocTemplate = nullptr;
    CView* m_pLastView = nullptr;
    CFrameWnd* m_pCurrentFrame = nullptr;
};

// A window that shows a document. Made by its class, it deletes itself with its window.
class CView : public CWnd {
    DECLARE_DYNAMIC(CView)
    DECLARE_MESSAGE_MAP()

public:
    ~CView() override;

    CDocument* GetDocument() const { return m_pDocument; }

    BOOL OnCmdMsg(UINT id, int code, void* extra, AFX_CMDHANDLERINFO* info) override;

    virtual void OnInitialUpdate(); // the document is there, nothing is shown yet
    virtual void OnUpdate(CView* sender, LPARAM hint, CObject* object);

protected:
    CView() = default;

    virtual void OnDraw(CDC* dc) = 0;
    virtual void OnPrepareDC(CDC*, void* = nullptr) {}
    virtual void OnActivateView(BOOL activate, CView* activated, CView* deactivated); // takes the focus

    int OnCreate(CREATESTRUCT* create);
    void OnPaint();
    int OnMouseActivate(CWnd* topLevel, UINT hit, UINT message);

    void PostNcDestroy() override { delete this; }

private:
    friend class CDocument;
    friend class CFrameWnd;
    friend class CMDIFrameWnd;

    CDocument* m_pDocument = nullptr;
};
