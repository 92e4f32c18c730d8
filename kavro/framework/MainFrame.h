#pragma once

#include "kavro/framework/KavroView.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/framework/StateBar.h"
#include "platform/windows/Clipboard.h"
#include "platform/windows/MDIFrameWnd.h"
#include "platform/windows/StatusBar.h"
#include "scenedoc/document/HostInterfaces.h"

#include <functional>
#include <memory>
#include <vector>

class MFC_KavroDoc;
class R_MemoryFile;

// The editor's main window: menus, bars and panes around the scene view.
class MFC_MainFrame : public CMDIFrameWnd, public KV_DocObserver {
    DECLARE_DYNCREATE(MFC_MainFrame)
    DECLARE_MESSAGE_MAP()

public:
    static constexpr UINT AutosaveTimer = 0xB016;

    static MFC_MainFrame* getInstance(); // null when the application has none

    // --- views and commands
    void setActiveView(KV_KavroView* view);
    KV_KavroView* getActiveView() const { return m_activeView; }
    MFC_KavroDoc* getActiveDocument() const { return m_document; }
    void attachDocument(MFC_KavroDoc* document);
    void OnEditorCommand(UINT id);
    BOOL PreTranslateMessage(MSG* message) override;
    void GetMessageString(UINT id, CString& text) const override;

    // --- document observer
    void documentChangedNotification(MFC_KavroDoc* editorDocument, KV_Document* document,
                                     KV_DocObserver* sender) override;
    void documentUpdatedNotification(KV_DocObserver*) override {}

    // --- what it shows
    void pushStatusText(const CString& text, bool push);
    void popStatusText();
    void showRefusal(const CString& reason); // why a key did nothing, until the next command runs
    void showGridResolution(double resolution) { m_stateBar.setGridStep(resolution); }
    void showCameraSpeed(double speed) { m_stateBar.setCameraSpeed(speed); }
    void setAngleSnapDisplay(float degrees) { m_stateBar.setAngleStep(degrees); }
    CSizingControlBar* getHierarchyPane() const { return m_hierarchyPane.get(); } // null when there is none
    CSizingControlBar* getMaterialPane() const { return m_materialPane.get(); }

    // --- switches, with their buttons
    void toggleRotateAroundVertex();
    void toggleGridCoordinateSpace();
    void toggleEditPivotOnly();
    void toggleSelectCulledPolygons();
    void toggleAnimate();

    bool isKeyHeld() const { return m_isKeyHeld; } // whose command runs again now

    // --- autosave
    void restartAutosaveTimer();
    void stopAutosaveTimer();
    bool isAutosaveDeferred() const { return m_autosaveDeferred; }
    void autosave(); // when the document has changed and no tool is at work

    // --- clipboard, in formats of the editor's own
    UINT getEntityClipboardFormat() const { return m_entityFormat; }
    UINT getMaterialClipboardFormat() const { return m_materialFormat; }
    // `write` puts the data into the stream, or answers false when there is none.
    bool writeToClipboard(UINT format, unsigned value, const std::function<bool(R_MemoryFile&)>& write);
    // Null when there is nothing of the format, or nothing sound.
    std::shared_ptr<R_MemoryFile> readFromClipboard(UINT format, unsigned& value, bool& sameProcess);

protected:
    int OnCreate(CREATESTRUCT* create);
    void OnTimer(UINT_PTR id);
    void OnDropFiles(HDROP files);
    BOOL DestroyWindow() override;

    BOOL OnCommand(WPARAM wParam, LPARAM lParam) override;
    void OnUpdateEditorCommand(CCmdUI* ui);
    void OnNamedCommand(UINT id);
    void OnUpdateNamedCommand(CCmdUI* ui);
    void OnUpdateWithoutDocument(CCmdUI* ui);
    void OnTogglePane(UINT id);
    void OnUpdateTogglePane(CCmdUI* ui);
    void OnToggleSetting(UINT id);
    void OnUpdateToggleSetting(CCmdUI* ui);
    void OnRenderingModeChanged();

private:
    CSizingControlBar* pane(UINT command) const;
    void createPanes();

    CStatusBar m_statusBar;
    MFC_StateBar m_stateBar;
    std::unique_ptr<CSizingControlBar> m_hierarchyPane, m_materialPane;
    MFC_OutputWindow m_outputWindow;
    KV_KavroView* m_activeView = nullptr;
    MFC_KavroDoc* m_document = nullptr;
    UINT m_entityFormat = 0, m_materialFormat = 0;
    std::vector<CString> m_statusTexts; // the one that shows is the last
    CString m_refusal;
    bool m_autosaveDeferred = false;
    bool m_isKeyHeld = false;
};
