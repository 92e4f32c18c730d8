/*
 * Holds the open effect and carries its life from file to file: loading, saving, export, edits,
 * undo and preview. Input travels in stages: a page takes over its fields into the effect, edit
 * notices a difference and marks it pending, and finishEdit turns what is pending into one undo
 * step and refreshes a running preview. Commands that need the whole effect first call
 * finishTyping or takeOverPages and stop when a page refuses its input. Undo replaces the effect's
 * objects, so open windows are tied to them again by identity.
 */
#include "particles/sparkedit/EditorDoc.h"

#include "particles/sparkedit/Commands.h"
#include "particles/sparkedit/EditorApp.h"
#include "particles/sparkedit/export/Export.h"
#include "particles/sparkedit/model/Records.h"
#include "particles/sparkedit/pages/BaseFormView.h"
#include "particles/sparkedit/pages/ConfigurationFormView.h"
#include "particles/sparkedit/preview/Preview.h"
#include "platform/mfc/MessageBox.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "platform/windows/CmdUI.h"
#include "platform/windows/DocTemplate.h"
#include "platform/windows/FileDialog.h"
#include "platform/windows/FrameWnd.h"
#include "platform/windows/MessageMap.h"

#include <algorithm>

IMPLEMENT_DYNCREATE(CEditorDoc, CDocument)

BEGIN_MESSAGE_MAP(CEditorDoc, CDocument)
ON_COMMAND(PSE_FILE_EXPORT, &CEditorDoc::OnExport)
ON_COMMAND(ID_EDIT_UNDO, &CEditorDoc::OnEditUndo)
ON_COMMAND(ID_EDIT_REDO, &CEditorDoc::OnEditRedo)
ON_UPDATE_COMMAND_UI(ID_EDIT_UNDO, &CEditorDoc::OnUpdateEditUndo)
ON_UPDATE_COMMAND_UI(ID_EDIT_REDO, &CEditorDoc::OnUpdateEditRedo)
ON_COMMAND(PSE_PREVIEW_RUN, &CEditorDoc::startPreview)
ON_COMMAND(PSE_PREVIEW_PAUSE, &CEditorDoc::togglePreviewPause)
ON_COMMAND(PSE_PREVIEW_STOP, &CEditorDoc::closePreview)
ON_UPDATE_COMMAND_UI(PSE_PREVIEW_PAUSE, &CEditorDoc::OnUpdatePreviewPause)
ON_UPDATE_COMMAND_UI(PSE_PREVIEW_STOP, &CEditorDoc::OnUpdatePreviewStop)
ON_COMMAND(PSE_BACKGROUND_COLOR, &CEditorDoc::OnBackgroundColor)
ON_COMMAND(PSE_AMBIENT_COLOR, &CEditorDoc::OnAmbientColor)
ON_COMMAND(PSE_OVERRIDE_AMBIENT, &CEditorDoc::OnOverrideAmbient)
ON_UPDATE_COMMAND_UI(PSE_AMBIENT_COLOR, &CEditorDoc::OnUpdateAmbientColor)
ON_UPDATE_COMMAND_UI(PSE_OVERRIDE_AMBIENT, &CEditorDoc::OnUpdateOverrideAmbient)
END_MESSAGE_MAP()

CEditorDoc::CEditorDoc() = default;
CEditorDoc::~CEditorDoc() = default;

// Goes through the registered templates to the first document there is; null without an
// application or an open effect.
CEditorDoc* CEditorDoc::getOpen() {
    const CWinApp* const app = AfxGetApp();
    POSITION position = app ? app->GetFirstDocTemplatePosition() : nullptr;
    while (position) {
        const CDocTemplate* const effects = app->GetNextDocTemplate(position);
        POSITION document = effects->GetFirstDocPosition();
        if (document) return dynamic_cast<CEditorDoc*>(effects->GetNextDoc(document));
    }
    return nullptr;
}

// ------------------------------------------------------------------------------------------------- the file

void CEditorDoc::DeleteContents() {
    // The preview closes before the effect under it is reset. The framework calls this before a
    // new or opened file is filled in, as well as on closing.
    closePreview();
    m_effect.setDefaults();
    m_hasPendingEdit = false;
}

BOOL CEditorDoc::OnNewDocument() {
    if (!CDocument::OnNewDocument()) return FALSE;
    // Only now, after the reset by the base class, so undo can't lead back into the effect that
    // was open before.
    m_history.start(m_effect);
    return TRUE;
}

BOOL CEditorDoc::OnOpenDocument(const char* path) {
    // Serialize collects into this text while the base class loads, so what an earlier file left
    // has to go first.
    m_bitmapErrors.Empty();
    if (!CDocument::OnOpenDocument(path)) return FALSE;
    m_history.start(m_effect);
    // Trouble with bitmaps does not fail the opening; it is told once, after loading.
    if (!m_bitmapErrors.IsEmpty()) AfxMessageBox(m_bitmapErrors, MB_ICONEXCLAMATION);
    return TRUE;
}

void CEditorDoc::Serialize(CArchive& archive) {
    if (archive.IsStoring())
        m_effect.store(archive);
    else
        m_effect.load(archive, true, &m_bitmapErrors);
}

// A page's fields may show what the effect does not hold yet. It must not be lost with the question or the
// file.
BOOL CEditorDoc::SaveModified() { return takeOverPages() && CDocument::SaveModified(); }

// Saving passes through here too, without the question of SaveModified, so the fields are taken
// over again. A refusal ends it before the file is touched.
BOOL CEditorDoc::DoSave(const char* path, BOOL replace) {
    return takeOverPages() && CDocument::DoSave(path, replace);
}

void CEditorDoc::OnCloseDocument() {
    closePreview();
    // The base class normally deletes the document here, so nothing below may use a member.
    CDocument::OnCloseDocument();
    // What to do next is something else now.
    if (auto* frame = dynamic_cast<CFrameWnd*>(AfxGetMainWnd())) frame->SetMessageText(AFX_IDS_IDLEMESSAGE);
}

// Asks until there is a target that may be written, or the user gives up.
void CEditorDoc::OnExport() {
    // The file gets what the fields show, and a page with input that can't be taken over stops the
    // export.
    if (!finishTyping()) return;
    finishEdit();
    CWinApp& app = *AfxGetApp();
    const CString path = GetPathName();
    CString folder =
        app.GetProfileString("Settings", "Last runtime data export path", platform::folderOf(path).c_str());
    if (!folder.IsEmpty()) folder += "\\";
    CString target = folder + PSE_getRuntimeSetName(path);
    for (;;) {
        CFileDialog dialog(FALSE, ".RPS", target, 0, "Runtime Particle Sets (*.rps)|*.rps||", app.m_pMainWnd);
        if (dialog.DoModal() != IDOK) return;
        // The refused name becomes the proposal for the next round.
        target = dialog.GetPathName();
        const auto existing = platform::fileInfo(target);
        if (!existing) break;
        const CString file = "File " + CString(platform::shownName(target));
        // A readonly target and the answer No both ask again; only Cancel leaves without writing.
        if (existing->readOnly)
            AfxMessageBox(file + "\nalready exists and it is readonly!");
        else if (AfxMessageBox(file + "\nalready exists. Do you want to replace the file?", MB_YESNO) ==
                 IDYES)
            break;
    }
    // Kept before the export, so the folder is remembered even if writing fails.
    app.WriteProfileString("Settings", "Last runtime data export path", platform::folderOf(target).c_str());
    PSE_exportRuntimeSet(m_effect, path, target);
}

// ---------------------------------------------------------------------------------------------------- edits

// Which node of a curve is selected is in the file too, but no edit. So an edit is what happens in here.
void CEditorDoc::edit(const std::function<void()>& change) {
    // Compares the stored form before and after, so a change from 5 to 5 leaves the file
    // unmodified and adds no undo step. An edit is only marked as pending here; several can follow
    // before finishEdit makes one step of them.
    const CEditorDocumentBackup before = PSE_store(m_effect);
    change();
    if (PSE_store(m_effect) == before) return;
    m_hasPendingEdit = m_isPreviewOld = true;
    SetModifiedFlag();
}

void CEditorDoc::apply() {
    CConfigurationFormView* const page = getMainPage();
    // Without a main page, or with input that it refuses, the edit stays pending.
    if (page && page->takeOver()) finishEdit();
}

bool CEditorDoc::checkpoint() {
    // The flag is cleared in any case; with nothing pending the history is not asked and the
    // result is false.
    return std::exchange(m_hasPendingEdit, false) && m_history.checkpoint(m_effect);
}

void CEditorDoc::finishEdit() {
    checkpoint();
    if (m_preview && m_isPreviewOld) updatePreview();
}

// For curves that have already been changed by the caller: there is no earlier state to compare,
// so each call counts as an edit and is finished at once.
void CEditorDoc::curveEdited() {
    m_hasPendingEdit = m_isPreviewOld = true;
    SetModifiedFlag();
    finishEdit();
}

// From then on undo takes it back, and no field by itself.
bool CEditorDoc::finishTyping() {
    if (!takeOverPages()) return false;
    // The views are refreshed only when a new step was made.
    if (checkpoint()) UpdateAllViews(nullptr);
    return true;
}

std::vector<PSE_Page*> CEditorDoc::getPages() const {
    std::vector<PSE_Page*> pages;
    POSITION position = GetFirstViewPosition();
    // GetNextView moves the position on, and views that are no pages are skipped.
    while (position)
        if (auto* page = dynamic_cast<PSE_Page*>(GetNextView(position))) pages.push_back(page);
    return pages;
}

bool CEditorDoc::holdsInput() const { return std::ranges::any_of(getPages(), &PSE_Page::holdsInput); }

bool CEditorDoc::takeOverPages() {
    for (PSE_Page* page : getPages()) {
        if (page->takeOver()) continue;
        // The first page that refuses comes to the front, so the user sees the field. Pages before
        // it have already handed over theirs.
        dynamic_cast<CView&>(*page).GetParentFrame()->ActivateFrame();
        return false;
    }
    return true;
}

void CEditorDoc::applyAll() {
    // Typed input becomes a step of its own before the pages commit.
    if (!finishTyping()) return;
    POSITION position = GetFirstViewPosition();
    while (position)
        if (auto* page = dynamic_cast<CBaseFormView*>(GetNextView(position)); page && !page->commit()) {
            // Stops at the first page that can't commit; what earlier pages committed stays in the
            // effect.
            page->GetParentFrame()->ActivateFrame();
            return;
        }
    apply();
}

// The pointers are borrowed from the effect and end with their object, by deletion or by undo.
std::vector<PSE_Base*> CEditorDoc::getObjects(bool emitters) const {
    std::vector<PSE_Base*> objects;
    if (emitters)
        for (const auto& emitter : m_effect.emitters) objects.push_back(emitter.get());
    else
        for (const auto& particle : m_effect.particles) objects.push_back(particle.get());
    return objects;
}

PSE_Base& CEditorDoc::add(std::unique_ptr<PSE_Base> object) {
    // The list needs a pointer of the derived type, so ownership is let go here and taken up again
    // by one of the two lists. What is no particle has to be an emitter.
    PSE_Base& added = *object.release();
    if (auto* particle = dynamic_cast<PSE_Particle*>(&added))
        m_effect.particles.emplace_back(particle);
    else
        m_effect.emitters.emplace_back(&dynamic_cast<PSE_ParticleEmitter&>(added));
    return added;
}

// Objects still in use are reported and skipped while the others are deleted; false tells that at
// least one was kept.
bool CEditorDoc::deleteObjects(const std::vector<PSE_Base*>& objects) {
    bool deletedAll = true;
    for (const PSE_Base* object : objects) {
        if (m_effect.countUses(*object)) {
            CString text;
            text.Format("\"%s\" can't be\ndeleted as long as it is used\nin the Emission Control Tree.",
                        object->name.GetString());
            AfxMessageBox(text);
            deletedAll = false;
            continue;
        }
        // The windows go first, since they refer to the object that is freed below.
        for (CFrameWnd* window : getWindowsOf(object)) window->DestroyWindow();
        const auto isIt = [object](const auto& other) { return other.get() == object; };
        // erase_if returns the number removed: 0 among the particles means that the object is an
        // emitter.
        if (!std::erase_if(m_effect.particles, isIt)) std::erase_if(m_effect.emitters, isIt);
    }
    return deletedAll;
}

void CEditorDoc::deleteEmission(const PSE_Emission& emission) {
    // Found by address, so an equal emission elsewhere in the list stays.
    std::erase_if(m_effect.system.emissions, [&](const auto& other) { return other.get() == &emission; });
}

// --------------------------------------------------------------------------------------------- undo and redo

void CEditorDoc::restore(void (PSE_History::*step)(PSE_Configuration&)) {
    if (!finishTyping()) return; // which is the latest edit
    // Counted only after finishTyping, which may just have added the step that undo is to take
    // back.
    if (!(step == &PSE_History::undo ? m_history.getUndoCount() : m_history.getRedoCount())) return;
    struct Shown {
        PSE_ObjectWindow* window;
        unsigned identity;
        bool isNew;
    };
    // Keeps identities instead of pointers, because the objects may be replaced by the step. isNew
    // is carried along, since it belongs to the open window rather than to the history.
    std::vector<Shown> windows;
    POSITION position = GetFirstViewPosition();
    while (position) {
        auto* const window = dynamic_cast<PSE_ObjectWindow*>(GetNextView(position));
        if (!window) continue;
        // Each window ends its work on the old object while that still exists.
        window->finish();
        windows.push_back({window, window->getObject()->identity, window->getObject()->isNew});
    }
    (m_history.*step)(m_effect);

    const std::vector<PSE_Base*> objects = m_effect.getObjects();
    std::vector<CFrameWnd*> lost;
    for (const auto& [window, identity, isNew] : windows) {
        const auto object = std::ranges::find(objects, identity, &PSE_Base::identity);
        if (object != objects.end()) {
            (*object)->isNew = isNew;
            window->setObject(**object);
        } else
            lost.push_back(dynamic_cast<CView*>(window)->GetParentFrame());
    }
    // Windows whose object is gone close only after the others have their new one, so no window is
    // left on an old object while messages of the closing run.
    for (CFrameWnd* window : lost) window->DestroyWindow();
    SetModifiedFlag();
    UpdateAllViews(nullptr);
    m_isPreviewOld = true;
    // finishTyping has already cleared the pending flag, so this refreshes the preview without
    // recording the undo as a new step.
    finishEdit();
}

void CEditorDoc::OnUpdateEditUndo(CCmdUI* ui) {
    // Input not yet taken over counts as well, because restore makes a step of it first and then
    // takes that back.
    ui->Enable(m_history.getUndoCount() || m_hasPendingEdit || holdsInput());
}

void CEditorDoc::OnUpdateEditRedo(CCmdUI* ui) { ui->Enable(m_history.getRedoCount() != 0); }
