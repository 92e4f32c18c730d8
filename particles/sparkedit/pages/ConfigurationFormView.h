#pragma once

#include "particles/sparkedit/model/Configuration.h"
#include "particles/sparkedit/pages/ObjectWindow.h"
#include "platform/windows/FormView.h"
#include "platform/windows/ListCtrl.h"
#include "platform/windows/TreeCtrl.h"

class CEditorDoc;

// The main page of an effect: its emissions, its particles and emitters, what the game and the preview are
// told about the whole, and the buttons that run the preview.
//
//     ConfigurationFormView.cpp    the fields
//     ConfigurationLists.cpp       the tree of emissions and the list of objects
class CConfigurationFormView : public CFormView, public PSE_Page {
    DECLARE_DYNCREATE(CConfigurationFormView)
    DECLARE_MESSAGE_MAP()

public:
    enum Control { // the lists and their buttons
        emissionTree = 1000,
        objectList = 1005,
        newEmission = 1024,
        deleteEmission,
        newObject,
        deleteObjects,
        cloneObjects = 1037,
        toggleEmission = 1041,
        kind = 1044
    };

    CConfigurationFormView();
    static void addTemplate();

    CEditorDoc& document() const;
    bool takeOver() override;
    bool holdsInput() override;

    // Anew, with what was selected. Once undo has read the effect, that is the emission in the same place.
    void showLists(bool afterUndo = false);
    void showCameraFollows();
    void showModelFiles();
    void select(const PSE_Base* object); // where it is emitted, and in the list

    // Of the list; the first of its kind in the order of the effect.
    std::vector<PSE_Base*> getSelectedObjects() const;
    PSE_Emission* getSelectedEmission() const; // null for the container above them

private:
    void DoDataExchange(CDataExchange* dx) override;
    void OnInitialUpdate() override;
    void OnUpdate(CView* sender, LPARAM hint, CObject* object) override;

    void OnRun();
    void OnPause();
    void OnStop();
    void OnApplyAll();
    void OnModelFile(UINT button);
    void OnClearModel(UINT button);

    void OnEmissionsFocused(NMHDR*, LRESULT*) { m_emissionsAreInUse = true; }
    void OnObjectsFocused(NMHDR*, LRESULT*) { m_emissionsAreInUse = false; }
    void OnEmissionSelected(NMHDR*, LRESULT*);
    void OnNewEmission();
    void OnDeleteEmission();
    void OnToggleEmission();
    void OnKindChosen();
    void OnNewObject();
    void OnCloneObjects();
    void OnDeleteObjects();
    void OnOpenObjects();
    void OnDoubleClick(NMHDR*, LRESULT*) { OnOpenObjects(); }
    void OnEditCopy();
    void OnEditPaste();
    void OnUpdateEditPaste(CCmdUI* ui);
    void OnUpdateForSelection(CCmdUI* ui);

    bool showsEmitters() const;
    std::vector<PSE_Base*> getObjects(bool emitters) const;
    HTREEITEM findItem(const PSE_Emission* emission) const;
    void enableEmissionButtons();
    template <class Edit> void edit(Edit edit); // with the page's own values, and shown everywhere
    CTreeCtrl& tree() const;
    CListCtrl& list() const;

    // What DoDataExchange works on, so that a refused field leaves the effect whole.
    PSE_RuntimeSettings m_runtime;
    PSE_PreviewSettings m_preview;

    std::vector<unsigned> m_rows;     // the identities of the objects in the list
    bool m_emissionsAreInUse = false; // of the two lists, which the user went to last
};
