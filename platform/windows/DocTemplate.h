#pragma once

#include "platform/windows/Accelerators.h"
#include "platform/windows/Document.h"
#include "platform/windows/Menu.h"

// Which document, frame and view belong together, under one number: a text of seven pieces (DocStringIndex),
// a menu and accelerators.
class CDocTemplate : public CCmdTarget {
    DECLARE_DYNAMIC(CDocTemplate)

public:
    enum DocStringIndex {
        windowTitle,
        docName,
        fileNewName,
        filterName,
        filterExt,
        regFileTypeId,
        regFileTypeName
    };

    CDocTemplate(UINT id, CRuntimeClass* document, CRuntimeClass* frame, CRuntimeClass* view);
    ~CDocTemplate() override;

    BOOL GetDocString(CString& text, DocStringIndex index) const;

    virtual CDocument* CreateNewDocument();
    virtual CFrameWnd* CreateNewFrame(CDocument* document, CFrameWnd* other);
    virtual void InitialUpdateFrame(CFrameWnd* frame, CDocument* document, BOOL visible = TRUE);
    // A new document when there is no path; null when it failed, which the user has been told.
    virtual CDocument* OpenDocumentFile(const char* path, BOOL visible = TRUE) = 0;
    virtual void SetDefaultTitle(CDocument* document) = 0;

    POSITION GetFirstDocPosition() const;
    CDocument* GetNextDoc(POSITION& position) const;
    CDocument* findOpen(const char* path) const;
    bool matches(const char* path) const; // whether the file has this template's ending
    BOOL SaveAllModified();
    void CloseAllDocuments();

    HMENU m_hMenuShared = nullptr; // the menu bar while one of its documents is in front
    HACCEL m_hAccelTable = nullptr;

protected:
    friend class CDocument;

    UINT m_nIDResource;
    std::vector<CDocument*> m_documents;

private:
    CRuntimeClass *m_documentClass, *m_frameClass, *m_viewClass;
    CMenu m_menu;
};

// Any number of documents at a time, each in a window of an MDI frame.
class CMultiDocTemplate : public CDocTemplate {
    DECLARE_DYNAMIC(CMultiDocTemplate)

public:
    using CDocTemplate::CDocTemplate;

    CDocument* OpenDocumentFile(const char* path, BOOL visible = TRUE) override;
    void SetDefaultTitle(CDocument* document) override;

private:
    int m_untitledCount = 0;
};
