/*
 * Keeps an open document's title, path, modified flag and list of views, and runs opening, saving
 * and closing around them. Contents pass through Serialize over a CArchive on a CFile, and a
 * CException on the way becomes a message box and FALSE. OnFileClose first asks SaveModified,
 * which can lead through DoFileSave and DoSave to OnSaveDocument, and goes on to OnCloseDocument
 * when the answer is TRUE. Views and document point at each other, so code that drops a view also
 * clears its m_pDocument.
 */
#include "platform/windows/Document.h"

#include "platform/mfc/Archive.h"
#include "platform/mfc/MessageBox.h"
#include "platform/services/DiskPath.h"
#include "platform/windows/DocTemplate.h"
#include "platform/windows/FileDialog.h"
#include "platform/windows/FrameWnd.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Resource.h"

#include <QScopedValueRollback>
#include <algorithm>
#include <filesystem>
#include <utility>

IMPLEMENT_DYNAMIC(CDocument, CCmdTarget)

BEGIN_MESSAGE_MAP(CDocument, CCmdTarget)
ON_COMMAND(ID_FILE_CLOSE, &CDocument::OnFileClose)
ON_COMMAND(ID_FILE_SAVE, &CDocument::OnFileSave)
ON_COMMAND(ID_FILE_SAVE_AS, &CDocument::OnFileSaveAs)
END_MESSAGE_MAP()

CDocument::~CDocument() {
    for (CView* view : std::exchange(m_views, {})) view->m_pDocument = nullptr;
    if (m_pDocTemplate) std::erase(m_pDocTemplate->m_documents, this);
}

// ------------------------------------------------------------------------------------------ title and path

void CDocument::SetTitle(const char* title) {
    m_strTitle = title;
    for (CFrameWnd* frame : frames()) frame->OnUpdateFrameTitle(TRUE);
}

void CDocument::SetPathName(const char* path, BOOL addToRecentFiles) {
    std::error_code none;
    const std::filesystem::path full = std::filesystem::absolute(platform::diskPath(path), none);
    // "link/../a" is not "a" when the link leads elsewhere.
    const std::filesystem::path tidy = full.lexically_normal();
    // Both spellings are compared on disk. "/work/link/../a" tidies to "/work/a"; if link is a
    // plain folder, the parents "/work/link/.." and "/work" are the same and the short form is
    // kept. When they differ, or a parent cannot be found, the answer is false and the full path
    // stays.
    const bool isSame = std::filesystem::equivalent(full.parent_path(), tidy.parent_path(), none);
    m_strPathName = platform::storedName((isSame ? tidy : full).string());
    SetTitle(platform::fileNameOf(m_strPathName).c_str());
    if (addToRecentFiles && AfxGetApp()) AfxGetApp()->AddToRecentFileList(m_strPathName);
}

void CDocument::SetModifiedFlag(BOOL modified) {
    m_bModified = modified;
    if (modified && AfxGetApp()) AfxGetApp()->m_hasAsked = false;
}

// ------------------------------------------------------------------------------------------------- views

void CDocument::AddView(CView* view) {
    m_views.push_back(view);
    view->m_pDocument = this;
}

void CDocument::RemoveView(CView* view) {
    std::erase(m_views, view);
    view->m_pDocument = nullptr;
    // OnCloseDocument ends in `delete this` here, so nothing may use the document after this line,
    // and a caller of RemoveView must expect it to be gone.
    if (m_views.empty() && m_bAutoDelete) OnCloseDocument();
}

POSITION CDocument::GetFirstViewPosition() const { return firstPosition(m_views); }

CView* CDocument::GetNextView(POSITION& position) const { return nextAt(m_views, position); }

void CDocument::UpdateAllViews(CView* sender, LPARAM hint, CObject* object) {
    POSITION position = GetFirstViewPosition();
    while (position)
        if (CView* view = GetNextView(position); view && view != sender) view->OnUpdate(sender, hint, object);
}

// A frame with two views of the document counts once, and views without a frame are left out.
// CanCloseFrame and CFrameWnd::OnClose rely on this count to recognise the last window.
std::vector<CFrameWnd*> CDocument::frames() const {
    std::vector<CFrameWnd*> found;
    for (const CView* view : m_views)
        if (CFrameWnd* frame = view->GetParentFrame();
            frame && std::ranges::find(found, frame) == found.end())
            found.push_back(frame);
    return found;
}

void CDocument::activate() {
    const std::vector<CFrameWnd*> all = frames();
    if (all.empty()) return;
    all.front()->ActivateFrame();
}

// --------------------------------------------------------------------------------------- contents and files

BOOL CDocument::OnNewDocument() {
    DeleteContents();
    m_strPathName.Empty();
    SetModifiedFlag(FALSE);
    return TRUE;
}

BOOL CDocument::OnOpenDocument(const char* path) {
    try {
        CFile file(path, CFile::modeRead);
        DeleteContents();
        SetModifiedFlag(TRUE); // until all of it is there
        CWaitCursor wait;
        CArchive archive(&file, CArchive::load);
        Serialize(archive);
        archive.Close();
        file.Close();
    } catch (CException* error) {
        DeleteContents();
        ReportSaveLoadException(path, error, FALSE, AFX_IDP_FAILED_TO_OPEN_DOC);
        error->Delete();
        return FALSE;
    }
    SetModifiedFlag(FALSE);
    return TRUE;
}

BOOL CDocument::OnSaveDocument(const char* path) {
    try {
        CFile file(path, CFile::modeCreate | CFile::modeWrite);
        CWaitCursor wait;
        CArchive archive(&file, CArchive::store);
        Serialize(archive);
        // Both closes belong inside the try: an exception while the last buffered data is written
        // must still reach the report, and the modified flag may be cleared only after both.
        archive.Close();
        file.Close();
    } catch (CException* error) {
        ReportSaveLoadException(path, error, TRUE, AFX_IDP_FAILED_TO_SAVE_DOC);
        error->Delete();
        return FALSE;
    }
    SetModifiedFlag(FALSE);
    return TRUE;
}

void CDocument::ReportSaveLoadException(const char* path, CException* error, BOOL saving, UINT what) {
    // A missing string resource falls back to a fixed sentence. A null error, or one without a
    // message, just leaves out the reason.
    CString text = AfxLoadString(what);
    if (text.IsEmpty()) text = saving ? "Failed to save document." : "Failed to open document.";
    char reason[1024];
    text += "\n\n" + platform::shownName(path);
    if (error && error->GetErrorMessage(reason, sizeof reason)) text += CString("\n") + reason;
    AfxMessageBox(text, MB_ICONEXCLAMATION);
}

void CDocument::OnCloseDocument() {
    const BOOL autoDelete = std::exchange(m_bAutoDelete, FALSE); // the last view would come back here
    // Destroying one frame can take several views away, so the list is read afresh each round.
    while (!m_views.empty()) {
        CView* const view = m_views.back();
        CFrameWnd* const frame = view->GetParentFrame();
        if (frame)
            frame->DestroyWindow();
        else
            view->DestroyWindow();
        // If the view has already left the list, erase finds nothing and the pointer, which may be
        // dangling by now, is not used. Otherwise erasing it here lets the loop end.
        if (std::erase(m_views, view)) view->m_pDocument = nullptr; // it is being destroyed already
    }
    m_bAutoDelete = autoDelete;
    DeleteContents();
    if (m_bAutoDelete) delete this;
}

// What the user did while the program was slow can arrive when a box has closed but its answer is not read
// yet. A second wish to close the document must not take it away from the first.
BOOL CDocument::SaveModified() {
    if (m_isAsking) return FALSE;
    if (!IsModified()) return TRUE;
    const QScopedValueRollback asking(m_isAsking, true);
    const CString text =
        "Save changes to " +
        (m_strPathName.IsEmpty() ? m_strTitle : CString(platform::shownName(m_strPathName))) + "?";
    // Cancel is the default button, and an answer other than Yes or No falls through to FALSE, so
    // the document stays.
    switch (AfxMessageBox(text, MB_YESNOCANCEL | MB_ICONEXCLAMATION | MB_DEFBUTTON3)) {
    case IDYES:
        // A cancelled name prompt or a failed save comes back as FALSE and keeps the document
        // open.
        return DoFileSave();
    case IDNO:
        return TRUE;
    }
    return FALSE;
}

BOOL CDocument::CanCloseFrame(CFrameWnd*) { return frames().size() > 1 || SaveModified(); }

BOOL CDocument::DoFileSave() {
    const auto file = m_strPathName.IsEmpty() ? std::nullopt : platform::fileInfo(m_strPathName);
    // A file that must not be written is saved under another name.
    return DoSave(m_strPathName.IsEmpty() || (file && file->readOnly) ? nullptr : m_strPathName.GetString());
}

BOOL CDocument::DoSave(const char* path, BOOL replace) {
    // Called from SaveModified the flag is already true, and the rollback then restores true, so
    // the outer question stays guarded.
    const QScopedValueRollback asking(m_isAsking, true);
    CString name = path;
    if (name.IsEmpty()) {
        name = m_strPathName;
        if (name.IsEmpty()) {
            // Cuts at the first character of the set, which begins with a space: "Cave #2" gives
            // "Cave".
            name = m_strTitle.SpanExcluding(" #%;/\\:*?\"<>|");
            CString ending;
            if (m_pDocTemplate && m_pDocTemplate->GetDocString(ending, CDocTemplate::filterExt))
                name += ending;
        }
        if (!AfxGetApp()->DoPromptFileName(name, replace ? "Save As" : "Save Copy As",
                                           OFN_HIDEREADONLY | OFN_OVERWRITEPROMPT, FALSE, m_pDocTemplate))
            return FALSE;
    }
    if (!OnSaveDocument(name)) return FALSE;
    // The document takes the new name only once the file is written; a failed save leaves path and
    // title alone.
    if (replace) SetPathName(name);
    return TRUE;
}

BOOL CDocument::OnCmdMsg(UINT id, int code, void* extra, AFX_CMDHANDLERINFO* info) {
    return CCmdTarget::OnCmdMsg(id, code, extra, info) ||
           (m_pDocTemplate && m_pDocTemplate->OnCmdMsg(id, code, extra, info));
}

void CDocument::OnFileClose() {
    if (SaveModified()) OnCloseDocument();
}

void CDocument::OnFileSave() { DoFileSave(); }

void CDocument::OnFileSaveAs() { DoSave(nullptr); }
