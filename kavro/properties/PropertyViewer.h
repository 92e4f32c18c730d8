#pragma once

#include "kavro/edits/NodePropertiesUndo.h"
#include "kavro/properties/Preferences.h"
#include "kavro/properties/PropertyDlg.h"
#include "scenedoc/document/HostInterfaces.h"

class MFC_KavroDoc;

// Shows property sheets in a window of its own and makes undo steps of what they change. Each command that
// opens sheets has one.
class KV_PropertyViewer : public KV_DocObserver {
public:
    KV_PropertyViewer() : m_dialog(*this) {}
    KV_PropertyViewer(const KV_PropertyViewer&) = delete;
    KV_PropertyViewer& operator=(const KV_PropertyViewer&) = delete;
    ~KV_PropertyViewer() override;

    // With `undoOnCancel`, Cancel takes back the step that was the newest one now, or the sheet's own.
    void show(KV_Preferences& sheet, bool undoOnCancel);
    bool apply(); // false when something could not be taken over
    // Applies what was typed into the sheet that is open, before another one takes its place. A command asks
    // for it before it changes anything, so that each is a step of its own, but after it has looked what the
    // mouse points at. When it is false, the user has to mend a value first.
    bool finish() { return !m_sheet || !accessList().isEdited() || apply(); }
    void close();
    void cancel();

    // What the sheet fills as it is applied. The viewer owns it until the undo stack does.
    void setUndoRecord(KV_PropertiesUndo* record);
    KV_PropertiesUndo* getUndoRecord() const { return m_record; }
    bool isRecordPushed() const { return m_pushed != 0; }
    // A sheet whose record is a part of a larger step does it itself. All others leave it to `apply`.
    void pushRecord();
    // New entities get the values that were given to the last one of their kind.
    void setApplyDefaults(bool apply) { m_applyDefaults = apply; }
    bool getApplyDefaults() const { return m_applyDefaults; }
    void setClearSelectionOnClose(bool clear) { m_clearSelectionOnClose = clear; }

    MFC_PropertyDlg& accessDialog() { return m_dialog; }
    MFC_PropertyCtrl& accessList() { return m_dialog.accessList(); }

    void documentChangedNotification(MFC_KavroDoc* editorDocument, KV_Document* document,
                                     KV_DocObserver* sender) override;
    void documentUpdatedNotification(KV_DocObserver*) override {}

private:
    void leaveSheet(); // before its window goes
    void hide();
    void observe(MFC_KavroDoc* document);
    void prepareRecord();

    MFC_PropertyDlg m_dialog;
    KV_Preferences* m_sheet = nullptr;
    MFC_KavroDoc* m_document = nullptr; // while a sheet of it is open
    KV_PropertiesUndo* m_record = nullptr;
    KV_PropertiesUndo* m_next = nullptr;      // an empty one, once the stack has the other
    std::uint64_t m_pushed = 0, m_before = 0; // numbers of steps
    unsigned m_changesBefore = 0;             // of the level
    bool m_applyDefaults = false, m_clearSelectionOnClose = false, m_undoOnCancel = false;
    bool m_wasModified = true;
    KV_EntityList m_selectedForSheet;
};
