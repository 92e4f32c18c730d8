#pragma once

#include "platform/mfc/Exception.h"
#include "platform/windows/App.h"

#include <vector>

class CArchive;
class CFrameWnd;
class CView;

inline constexpr UINT AFX_IDP_FAILED_TO_OPEN_DOC = 0xF101, AFX_IDP_FAILED_TO_SAVE_DOC = 0xF102;

// What a file holds while it is edited, with the views that show it. It goes with its last view.
class CDocument : public CCmdTarget {
    DECLARE_DYNAMIC(CDocument)
    DECLARE_MESSAGE_MAP()

public:
    ~CDocument() override;

    const CString& GetTitle() const { return m_strTitle; }
    virtual void SetTitle(const char* title);
    const CString& GetPathName() const { return m_strPathName; }
    virtual void SetPathName(const char* path, BOOL addToRecentFiles = TRUE); // the title follows
    virtual BOOL IsModified() { return m_bModified; }
    virtual void SetModifiedFlag(BOOL modified = TRUE);

    void AddView(CView* view);
    void RemoveView(CView* view); // the last one takes the document along
    virtual POSITION GetFirstViewPosition() const;
    virtual CView* GetNextView(POSITION& position) const;
    void UpdateAllViews(CView* sender, LPARAM hint = 0, CObject* object = nullptr);

    virtual BOOL OnNewDocument();
    virtual BOOL OnOpenDocument(const char* path);
    virtual BOOL OnSaveDocument(const char* path);
    virtual void OnCloseDocument(); // closes the frames and deletes the document
    virtual void DeleteContents() {}
    // Says which file failed and why, after the text of the number `what`.
    virtual void ReportSaveLoadException(const char* path, CException* error, BOOL saving, UINT what);

    // Asks what is to become of changes; FALSE when the document must stay.
    virtual BOOL SaveModified();
    virtual BOOL CanCloseFrame(CFrameWnd* frame);
    // Asks for a name when `path` is null; with `replace` the document goes by it from then on.
    virtual BOOL DoSave(const char* path, BOOL replace = TRUE);
    virtual BOOL DoFileSave();

    BOOL OnCmdMsg(UINT id, int code, void* extra, AFX_CMDHANDLERINFO* info) override;

    void activate();                        // brings a window of the document to the front
    std::vector<CFrameWnd*> frames() const; // those with a view of it, each once

    void OnFileClose();
    void OnFileSave();
    void OnFileSaveAs();

protected:
    CDocument() = default;

    CString m_strTitle, m_strPathName;
    BOOL m_bModified = FALSE;
    BOOL m_bAutoDelete = TRUE;

private:
    friend class CDocTemplate;
    friend class CFrameWnd;
    friend class CMultiDocTemplate;

    CDocTemplate* m_pDocTemplate = nullptr;
    std::vector<CView*> m_views;
    bool m_isAsking = false; // the user, about its changes or its file
};
