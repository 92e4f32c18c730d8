/*
 * Makes a document, its frame and its view from three runtime classes and one resource number, and
 * keeps a list of the documents made. OpenDocumentFile sets the order: first the document, then
 * the frame, then the contents, and the first update of the views last, when there is something to
 * show. Searching, saving and closing go through the list.
 */
#include "platform/windows/DocTemplate.h"

#include "platform/mfc/MessageBox.h"
#include "platform/services/DiskPath.h"
#include "platform/windows/FrameWnd.h"
#include "platform/windows/Resource.h"

#include <algorithm>
#include <filesystem>

IMPLEMENT_DYNAMIC(CDocTemplate, CCmdTarget)
IMPLEMENT_DYNAMIC(CMultiDocTemplate, CDocTemplate)

CDocTemplate::CDocTemplate(UINT id, CRuntimeClass* document, CRuntimeClass* frame, CRuntimeClass* view)
    : m_nIDResource(id), m_documentClass(document), m_frameClass(frame), m_viewClass(view) {
    // The shared handle is that of m_menu, so it is good only as long as this template. Without
    // such a menu it stays null.
    if (m_menu.LoadMenu(id)) m_hMenuShared = m_menu.m_hMenu;
    m_hAccelTable = LoadAccelerators(id);
}

CDocTemplate::~CDocTemplate() {
    // Documents may outlive their template and must not point to it afterwards.
    for (CDocument* document : m_documents) document->m_pDocTemplate = nullptr;
}

BOOL CDocTemplate::GetDocString(CString& text, DocStringIndex index) const {
    return AfxExtractSubString(text, AfxLoadString(m_nIDResource), index);
}

CDocument* CDocTemplate::CreateNewDocument() {
    auto* const document = dynamic_cast<CDocument*>(m_documentClass->CreateObject());
    if (!document) return nullptr;
    m_documents.push_back(document);
    document->m_pDocTemplate = this;
    return document;
}

CFrameWnd* CDocTemplate::CreateNewFrame(CDocument* document, CFrameWnd* other) {
    // Tells the frame what to create inside itself. Without another frame to start from, the last
    // two are null.
    CCreateContext context{m_viewClass, document, this, other ? other->GetActiveView() : nullptr, other};
    auto* const frame = dynamic_cast<CFrameWnd*>(m_frameClass->CreateObject());
    // A frame that cannot be loaded deletes itself.
    return frame && frame->LoadFrame(m_nIDResource, WS_OVERLAPPEDWINDOW | FWS_ADDTOTITLE, nullptr, &context)
               ? frame
               : nullptr;
}

void CDocTemplate::InitialUpdateFrame(CFrameWnd* frame, CDocument* document, BOOL visible) {
    frame->InitialUpdateFrame(document, visible);
}

POSITION CDocTemplate::GetFirstDocPosition() const { return firstPosition(m_documents); }

CDocument* CDocTemplate::GetNextDoc(POSITION& position) const { return nextAt(m_documents, position); }

// Compares the files and not the spelling, so a relative path or a link finds the document too. An
// error, as for a file that does not exist, counts as no match, and documents without a path are
// passed over.
CDocument* CDocTemplate::findOpen(const char* path) const {
    std::error_code none;
    for (CDocument* document : m_documents)
        if (!document->GetPathName().IsEmpty() &&
            std::filesystem::equivalent(platform::diskPath(document->GetPathName()), platform::diskPath(path),
                                        none))
            return document;
    return nullptr;
}

bool CDocTemplate::matches(const char* path) const {
    CString ending;
    // A template without an ending matches nothing. With .txt, Notes.TXT matches.
    return GetDocString(ending, filterExt) && !ending.IsEmpty() &&
           CString(path).Right(ending.GetLength()).CompareNoCase(ending) == 0;
}

// Stops at the first document that refuses. Those before it have been dealt with by then.
BOOL CDocTemplate::SaveAllModified() {
    POSITION position = GetFirstDocPosition();
    while (position)
        if (CDocument* document = GetNextDoc(position); document && !document->SaveModified()) return FALSE;
    return TRUE;
}

void CDocTemplate::CloseAllDocuments() {
    POSITION position = GetFirstDocPosition();
    while (position)
        if (CDocument* document = GetNextDoc(position)) document->OnCloseDocument();
}

CDocument* CMultiDocTemplate::OpenDocumentFile(const char* path, BOOL visible) {
    CDocument* const document = CreateNewDocument();
    if (!document) return nullptr;
    const BOOL autoDelete = std::exchange(document->m_bAutoDelete, FALSE); // not by a frame that fails
    CFrameWnd* const frame = CreateNewFrame(document, nullptr);
    document->m_bAutoDelete = autoDelete;
    if (!frame) {
        AfxMessageBox("Failed to create empty document.");
        // Nothing else deletes it, as the flag was off while the frame failed.
        delete document;
        return nullptr;
    }

    if (!path) SetDefaultTitle(document);
    CWaitCursor wait;
    // Kept apart from the frame, which may be gone when an error arrives, so that IsWindow can be
    // asked first.
    const HWND window = frame;
    try {
        if (path ? !document->OnOpenDocument(path) : !document->OnNewDocument()) { // which has said why
            frame->DestroyWindow();
            return nullptr;
        }
        // The document takes the path only after it was read from there.
        if (path)
            document->SetPathName(path);
        else
            ++m_untitledCount;
        InitialUpdateFrame(frame, document, visible);
    } catch (...) { // nobody could see, save or close what there is of it
        if (IsWindow(window)) frame->DestroyWindow();
        throw;
    }
    return document;
}

void CMultiDocTemplate::SetDefaultTitle(CDocument* document) {
    CString name;
    if (!GetDocString(name, docName) || name.IsEmpty()) name = "Untitled";
    // The count rises only after OnNewDocument succeeds, so the first is Untitled1, and a failed
    // attempt leaves its number to the next.
    name.AppendFormat("%d", m_untitledCount + 1);
    document->SetTitle(name);
}
