#pragma once

#include "particles/sparkedit/model/Configuration.h"
#include "particles/sparkedit/model/History.h"
#include "platform/windows/Document.h"

#include <functional>
#include <memory>

class CConfigurationFormView;
class PSE_Page;
class PSE_Preview;

// One particle effect while it is open. Its windows change the effect in `edit` and call `apply` when an edit
// is complete, which makes it an undo step and shows it in the preview.
//
//     EditorDoc.cpp           the file, edits, undo and redo
//     EditorDocWindows.cpp    pages and curves
//     EditorDocPreview.cpp    the preview and its commands
class CEditorDoc : public CDocument {
    DECLARE_DYNCREATE(CEditorDoc)
    DECLARE_MESSAGE_MAP()

public:
    CEditorDoc();
    ~CEditorDoc() override;
    static CEditorDoc* getOpen(); // there is one at a time, or none

    PSE_Configuration& getEffect() { return m_effect; }
    const PSE_History& getHistory() const { return m_history; }

    // --- edits
    void edit(const std::function<void()>& change);
    void apply();    // with what the main page shows; when one of its fields refuses, the edit stays pending
    void applyAll(); // with what all pages show
    void finishEdit(); // as it stands
    // Before another edit: what was typed and not applied is one of its own. False when a field refuses.
    bool finishTyping();
    bool holdsInput() const; // was anything typed that is not applied
    void curveEdited();

    // The effect's particles or emitters.
    std::vector<PSE_Base*> getObjects(bool emitters) const;
    PSE_Base& add(std::unique_ptr<PSE_Base> object);
    // Their windows go with them. What emissions use stays, which the user is told; then the answer is false.
    bool deleteObjects(const std::vector<PSE_Base*>& objects);
    void deleteEmission(const PSE_Emission& emission);

    // --- windows. Each object has one page, each curve one window: a second call brings it to the front.
    CConfigurationFormView* getMainPage() const;
    void openPage(PSE_Base& object);
    void openGraph(PSE_Base& object, std::size_t index);
    void showObject(const PSE_Base* object);                            // in the lists of the main page
    std::vector<CFrameWnd*> getWindowsOf(const PSE_Base* object) const; // all for null

    // --- preview
    void startPreview();
    void closePreview();
    void endPreview();  // its window goes
    bool stepPreview(); // while there is nothing else to do; false when it was too early for a frame
    bool isPreviewRunning() const { return m_preview != nullptr; }
    bool isPreviewMoving() const;
    void togglePreviewPause();
    void toggleCameraFollows();
    enum PauseReason { NO_FOCUS = 1, MOVING = 2, OTHER_PROGRAM = 4 };
    void pausePreviewClock(PauseReason reason, bool pause);
    void drawPreview();

    BOOL SaveModified() override;
    BOOL DoSave(const char* path, BOOL replace = TRUE) override;
    void OnCloseDocument() override;

private:
    BOOL OnNewDocument() override;
    BOOL OnOpenDocument(const char* path) override;
    void DeleteContents() override;
    void Serialize(CArchive& archive) override;

    std::vector<PSE_Page*> getPages() const;
    bool takeOverPages();
    bool checkpoint(); // after an edit; true when there is one more to undo
    void OnExport();
    void OnEditUndo() { restore(&PSE_History::undo); }
    void OnEditRedo() { restore(&PSE_History::redo); }
    void restore(void (PSE_History::*step)(PSE_Configuration&));
    void OnUpdateEditUndo(CCmdUI* ui);
    void OnUpdateEditRedo(CCmdUI* ui);

    void updatePreview();
    void playPreview(bool (PSE_Preview::*play)());
    void chooseColor(G_Color& color);
    void OnBackgroundColor() { chooseColor(m_effect.preview.background); }
    void OnAmbientColor() { chooseColor(m_effect.preview.ambient); }
    void OnOverrideAmbient();
    void OnUpdateAmbientColor(CCmdUI* ui);
    void OnUpdateOverrideAmbient(CCmdUI* ui);
    void OnUpdatePreviewPause(CCmdUI* ui);
    void OnUpdatePreviewStop(CCmdUI* ui);

    PSE_Configuration m_effect;
    PSE_History m_history;
    CString m_bitmapErrors; // of the file that is being opened
    bool m_hasPendingEdit = false;

    HWND m_previewFrame = nullptr;
    std::unique_ptr<PSE_Preview> m_preview;
    bool m_isPreviewOld = false; // the effect has changed since
    bool m_overridesAmbient = false;
    int m_pauseReasons = 0;
};
