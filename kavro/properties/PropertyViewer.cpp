#include "kavro/properties/PropertyViewer.h"

#include "kavro/framework/EditStep.h"
#include "kavro/framework/KavroDoc.h"

#include <utility>

static std::uint64_t newestStep() {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document ? document->getUndoStack()->getLastNumber() : 0;
}

KV_PropertyViewer::~KV_PropertyViewer() {
    observe(nullptr);
    setUndoRecord(nullptr);
}

void KV_PropertyViewer::show(KV_Preferences& sheet, bool undoOnCancel) {
    leaveSheet();
    m_dialog.DestroyWindow(); // a hidden one would come back higher by its title
    m_dialog.ensureCreated();
    m_sheet = &sheet;
    m_undoOnCancel = undoOnCancel;
    m_before = newestStep();
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    m_wasModified = !document || document->IsModified();
    m_changesBefore = document ? document->getChangeCount() : 0;
    m_selectedForSheet = document ? document->accessSelection()->getEntities() : KV_EntityList();
    sheet.createOptions(*this);
    CString title;
    m_dialog.GetWindowText(title);
    const CString ofEntities = "Entity Properties"; // which are as high as their rows
    sheet.restoreLayout(*this, title.Left(ofEntities.GetLength()) == ofEntities);
    observe(sheet.belongsToDocument() ? MFC_KavroDoc::getActive() : nullptr);
    m_dialog.ShowWindow(SW_SHOW);
    m_dialog.SetActiveWindow();
}

bool KV_PropertyViewer::apply() {
    if (!m_sheet || !accessList().finish()) return false;
    m_sheet->storeLayout(*this);
    prepareRecord();
    const bool changesDocument = m_sheet->belongsToDocument() && accessList().isEdited();
    // Also when a part was refused, or an error has ended it: the rest has changed.
    const auto finish = [&] {
        pushRecord();
        if (m_pushed) m_pushed = newestStep(); // which may be a macro that holds the record
        if (MFC_KavroDoc* const document = MFC_KavroDoc::getActive()) {
            if (changesDocument) document->markChanged();
            document->endStep(changesDocument);
            document->UpdateAllViews(nullptr);
        }
    };
    bool applied = false;
    try {
        applied = m_sheet->applyOptions(*this);
    } catch (...) {
        finish();
        throw;
    }
    finish();
    return applied;
}

void KV_PropertyViewer::close() {
    const bool clearSelection = m_clearSelectionOnClose && m_document;
    hide();
    if (!clearSelection) return;
    KV_Selection& selection = *MFC_KavroDoc::getActive()->accessSelection();
    if (selection.getEntities() != m_selectedForSheet) return; // the user has selected others since
    selection.clear();
    selection.notifyOfChanges();
}

void KV_PropertyViewer::cancel() {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    const std::uint64_t newest = newestStep();
    const bool undo = m_undoOnCancel && newest && (newest == m_before || newest == m_pushed);
    // The command that opened the sheet has made one change since. If that has been saved, the file has it.
    const bool undoesAll = newest == m_before && document && document->IsModified() &&
                           document->getChangeCount() <= m_changesBefore + 1;
    close();
    if (!undo) return;
    // Not by the command, which takes back a corner while an outline is drawn.
    KV_runEdit(document, true, [&] {
        if (KV_UndoOperation* const step = document->getUndoStack()->popLast()) step->undo();
    });
    document->UpdateAllViews(nullptr);
    if (undoesAll && !m_wasModified && document == MFC_KavroDoc::getActive())
        document->SetModifiedFlag(FALSE);
}

void KV_PropertyViewer::leaveSheet() {
    if (!m_sheet || !m_dialog.IsWindowVisible()) return;
    m_sheet->storeLayout(*this); // which is no change that Cancel would take back
    accessList().forgetTyped();
}

void KV_PropertyViewer::hide() {
    leaveSheet();
    observe(nullptr);
    setUndoRecord(nullptr);
    m_sheet = nullptr;
    if (m_dialog.GetSafeHwnd()) m_dialog.ShowWindow(SW_HIDE);
}

// -------------------------------------------------------------------------------------------------- document

void KV_PropertyViewer::observe(MFC_KavroDoc* document) {
    // One that is closing is not the active one any more, and about to forget its observers.
    if (m_document && m_document == MFC_KavroDoc::getActive()) m_document->removeDocObserver(this);
    m_document = document;
    if (document) document->addDocObserver(this);
}

// The objects of the sheet are gone.
void KV_PropertyViewer::documentChangedNotification(MFC_KavroDoc*, KV_Document*, KV_DocObserver*) { hide(); }

// ------------------------------------------------------------------------------------------------------ undo

void KV_PropertyViewer::setUndoRecord(KV_PropertiesUndo* record) {
    if (m_record && !m_pushed) m_record->destroy();
    if (m_next) m_next->destroy();
    m_record = record;
    m_next = nullptr;
    m_pushed = 0;
}

// What is applied several times is one step, as long as nothing else has happened. After that, or when the
// step has been undone, another one begins.
void KV_PropertyViewer::prepareRecord() {
    if (!m_pushed || m_pushed == newestStep()) return;
    m_record = std::exchange(m_next, nullptr);
    m_pushed = 0;
}

void KV_PropertyViewer::pushRecord() {
    if (!m_record || m_pushed || !m_record->isModified()) return;
    m_next = m_record->createNext();
    MFC_KavroDoc::getActive()->getUndoStack()->push(m_record);
    m_pushed = newestStep();
}
