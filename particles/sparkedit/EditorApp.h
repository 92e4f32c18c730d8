#pragma once

#include "particles/sparkedit/DisplaySettings.h"
#include "platform/windows/App.h"
#include "platform/windows/Rect.h"

#include <array>
#include <functional>
#include <memory>
#include <optional>

class CMultiDocTemplate;
class CView;
class P_Device;

// Where the next preview opens in the main window, and how large its picture is.
struct PreviewPlace {
    std::optional<CPoint> corner; // at first beside the lists, at the lower right
    int width = 640, height = 480;
};

// The particle editor. One effect is open at a time; its windows belong to CEditorDoc.
class CEditorApp : public CWinApp {
    DECLARE_MESSAGE_MAP()

public:
    // The numbers of its resources.
    enum : UINT {
        ABOUT_DIALOG = 100,
        MAIN_FRAME = 128,
        MAIN_PAGE_ID = 129,
        PARTICLE_PAGE_ID = 135,
        EMITTER_PAGE_ID = 136,
        GRAPH_ID = 146
    };

    CEditorApp();
    ~CEditorApp() override;
    static CEditorApp& getInstance();

    BOOL InitInstance() override;
    int ExitInstance() override;
    BOOL OnIdle(LONG count) override;
    LRESULT ProcessWndProcException(CException* error, const MSG* message) override;
    CDocument* OpenDocumentFile(const char* path) override;

    // The windows that an effect opens beside its main page. `prepare` gets the view before it is shown.
    enum Window { PARTICLE_PAGE, EMITTER_PAGE, GRAPH, PREVIEW };
    void openWindow(Window kind, CDocument& document, const std::function<void(CView&)>& prepare);
    void tell(const char* text) const; // in the status bar

    Q7T::Settings settings;
    PreviewPlace previewPlace;

private:
    void addTemplates();
    bool closeEffect(); // false when the user wants to keep it open
    void OnFileNew();
    void OnFileOpen() override;
    void OnHelp();
    void OnAppAbout();

    std::array<std::unique_ptr<CMultiDocTemplate>, 4> m_windows;
    std::unique_ptr<P_Device> m_device;
};
