/*
 * Fills the tables from which windows and dialogs load their menus, keys, texts and templates by
 * number. PSE_addResources is the entry and has each group added in turn. A command is tied
 * together by its ID alone: the same ID stands in a menu line, in an accelerator and in a status
 * bar text. A new command therefore usually touches addMenus, addKeys and addTexts together.
 */
#include "particles/sparkedit/Resources.h"

#include "particles/sparkedit/Commands.h"
#include "particles/sparkedit/DriverDialog.h"
#include "particles/sparkedit/EditorApp.h"
#include "particles/sparkedit/pages/ConfigurationFormView.h"
#include "particles/sparkedit/pages/NumericNodeEdit.h"
#include "particles/sparkedit/pages/ParticleEmitterFormView.h"
#include "particles/sparkedit/pages/ParticleFormView.h"
#include "particles/sparkedit/pages/SelectEmission.h"
#include "platform/windows/Accelerators.h"
#include "platform/windows/DialogTemplate.h"
#include "platform/windows/Keys.h"
#include "platform/windows/Menu.h"
#include "platform/windows/Messages.h"
#include "platform/windows/Resource.h"

#include <vector>

// Builds the shared menus once and puts them together for each kind of window. The letter behind &
// is the one to press and differs within each menu, which is why Properties uses its i: P already
// belongs to Paste. What follows a tab is only shown; addKeys makes the key work.
static void addMenus() {
    using Line = MenuTemplate::Line;
    // An empty Line separates groups. The line for recent files carries only the first of their
    // IDs, which by MFC's convention marks the spot where the list of files goes.
    const Line line, recent("Recent File", ID_FILE_MRU_FILE1), exit("E&xit", ID_APP_EXIT),
        view("&View", {{"&Toolbar", AFX_IDW_TOOLBAR}, {"&Status Bar", AFX_IDW_STATUS_BAR}}),
        help("&Help", {{"&Help\tF1", PSE_HELP}, {"&About Particle Editor...", ID_APP_ABOUT}});
    const Line file("&File", {{"&New\tCtrl+N", ID_FILE_NEW},
                              {"&Open...\tCtrl+O", ID_FILE_OPEN},
                              {"&Close", ID_FILE_CLOSE},
                              {"&Save\tCtrl+S", ID_FILE_SAVE},
                              {"Save &As...", ID_FILE_SAVE_AS},
                              line,
                              {"&Export...", PSE_FILE_EXPORT},
                              line,
                              recent,
                              line,
                              exit});
    const std::vector<Line> edit = {{"&Undo\tCtrl+Z", ID_EDIT_UNDO},
                                    {"&Redo\tCtrl+Y", ID_EDIT_REDO},
                                    line,
                                    {"&Copy\tCtrl+C", ID_EDIT_COPY},
                                    {"&Paste\tCtrl+V", ID_EDIT_PASTE}};
    // Two copies, so that each can grow by its own command while Undo to Paste stay the same in
    // both. Pages get Properties, the graph gets Delete Node.
    std::vector<Line> pageEdit = edit, graphEdit = edit;
    pageEdit.insert(pageEdit.end(), {line, {"Propert&ies", PSE_EDIT_PROPERTIES}});
    graphEdit.emplace_back("&Delete Node\tDel", ID_EDIT_CLEAR);
    // Pause has no key in either accelerator table, so its line names none.
    const Line preview("&Preview", {{"&Run\tF5", PSE_PREVIEW_RUN},
                                    {"(Un-) &Pause", PSE_PREVIEW_PAUSE},
                                    {"&Stop\tF4", PSE_PREVIEW_STOP},
                                    line,
                                    {"&Background Color", PSE_BACKGROUND_COLOR},
                                    {"&Ambient Light Color", PSE_AMBIENT_COLOR},
                                    {"&Override QM Scene Ambient", PSE_OVERRIDE_AMBIENT}}),
        graph("&Graph", {{"Zoom &in\tNumpad +", PSE_GRAPH_ZOOM_IN},
                         {"Zoom &out\tNumpad -", PSE_GRAPH_ZOOM_OUT},
                         line,
                         {"Node &Texts\tCtrl+T", PSE_GRAPH_NODE_TEXTS},
                         {"Node &Filling\tCtrl+F", PSE_GRAPH_NODE_FILLING},
                         {"&Grid Resolution\tCtrl+G", PSE_GRAPH_GRID_RESOLUTION},
                         {"&Curve Representation\tCtrl+Q", PSE_GRAPH_CURVE},
                         line,
                         {"F&ewer Samples\tCtrl+-", PSE_GRAPH_FEWER_SAMPLES},
                         {"&More Samples\tCtrl++", PSE_GRAPH_MORE_SAMPLES},
                         {"Node Co&lor...", PSE_GRAPH_NODE_COLOR},
                         line,
                         {"&Reset\tCtrl+R", PSE_GRAPH_RESET}}),
        window("&Window", {{"&Cascade", ID_WINDOW_CASCADE}, {"&Tile", ID_WINDOW_TILE_HORZ}});

    auto& menus = resources<MenuTemplate>();
    // By MFC's rule the frame's own menu shows while no child window is open. It therefore leaves
    // out Save, Export, Edit and Preview, which need an effect.
    menus.add(
        CEditorApp::MAIN_FRAME,
        {{"&File",
          {{"&New\tCtrl+N", ID_FILE_NEW}, {"&Open...\tCtrl+O", ID_FILE_OPEN}, line, recent, line, exit}},
         view,
         help});
    // The three kinds of pages share one menu, so a change to it reaches all of them.
    for (const UINT page :
         {CEditorApp::MAIN_PAGE_ID, CEditorApp::PARTICLE_PAGE_ID, CEditorApp::EMITTER_PAGE_ID})
        menus.add(page, {file, {"&Edit", pageEdit}, preview, view, window, help});
    // The same menus as on the pages, with Graph inserted before Preview and the Edit menu of the
    // graph.
    menus.add(CEditorApp::GRAPH_ID, {file, {"&Edit", graphEdit}, graph, preview, view, window, help});
}

static void addKeys() {
    // With FVIRTKEY the code means a key and not a character. The codes of letter keys equal the
    // capital letters, so 'N' works whether Caps Lock is on or not.
    constexpr BYTE key = FVIRTKEY, control = FVIRTKEY | FCONTROL;
    auto& tables = resources<AcceleratorTable>();
    // The keys for the whole editor. F4 is listed without FCONTROL and so does not match Ctrl+F4,
    // which stays free to close a child window.
    tables.add(CEditorApp::MAIN_FRAME, {{control, 'N', ID_FILE_NEW},
                                        {control, 'O', ID_FILE_OPEN},
                                        {control, 'S', ID_FILE_SAVE},
                                        {control, 'Z', ID_EDIT_UNDO},
                                        {control, 'Y', ID_EDIT_REDO},
                                        {control, 'C', ID_EDIT_COPY},
                                        {control, 'V', ID_EDIT_PASTE},
                                        {key, VK_F1, PSE_HELP},
                                        {key, VK_F4, PSE_PREVIEW_STOP},
                                        {key, VK_F5, PSE_PREVIEW_RUN}});
    // Only the keys that the graph has in addition; MFC tries the table of the child window and
    // then that of the frame. VK_ADD and VK_SUBTRACT are on the number pad, the OEM codes in the
    // main block, so zooming and sampling do not collide. Ctrl++ is listed with and without Shift
    // because modifiers must match exactly and many keyboards need Shift for a plus.
    tables.add(CEditorApp::GRAPH_ID, {{key, VK_ADD, PSE_GRAPH_ZOOM_IN},
                                      {key, VK_SUBTRACT, PSE_GRAPH_ZOOM_OUT},
                                      {key, VK_DELETE, ID_EDIT_CLEAR},
                                      {control, 'T', PSE_GRAPH_NODE_TEXTS},
                                      {control, 'F', PSE_GRAPH_NODE_FILLING},
                                      {control, 'G', PSE_GRAPH_GRID_RESOLUTION},
                                      {control, 'Q', PSE_GRAPH_CURVE},
                                      {control, VK_OEM_MINUS, PSE_GRAPH_FEWER_SAMPLES},
                                      {control, VK_OEM_PLUS, PSE_GRAPH_MORE_SAMPLES},
                                      {control | FSHIFT, VK_OEM_PLUS, PSE_GRAPH_MORE_SAMPLES},
                                      {control, 'R', PSE_GRAPH_RESET}});
}

static void addTexts() {
    auto& texts = resources<CString>();
    texts.add(CEditorApp::MAIN_FRAME, "Particle Editor");
    // MFC splits this text at the line ends and knows the parts by position: window title,
    // document name, name for New, file filter, extension, registry ID and registry name. The
    // leading line end leaves the title empty, as usual for MDI. A part left out would shift all
    // that follow.
    texts.add(CEditorApp::MAIN_PAGE_ID,
              "\nEffect\nEffect\nParticle Effects (*.pse)\n.pse\nSparkEdit.Document\nParticle Effect");
    texts.add(
        AFX_IDS_IDLEMESSAGE,
        "\"New\" in the menu \"File\" begins an effect, \"Open...\" opens one. F1 shows how it goes on.");
    // MFC shows these in the status bar while the lock key is on, and measures them for the width
    // of their panes.
    texts.add(ID_INDICATOR_CAPS, "CAP");
    texts.add(ID_INDICATOR_NUM, "NUM");
    texts.add(ID_INDICATOR_SCRL, "SCRL");

    // What the status bar says, and after the line end what the button of the toolbar does.
    texts.add(ID_FILE_NEW, "Begin an effect, or close the one that is open\nNew (Ctrl+N)");
    texts.add(ID_FILE_OPEN, "Open an effect; one that is open is closed first\nOpen (Ctrl+O)");
    // A text without a line end has no part for a toolbar button.
    texts.add(ID_FILE_CLOSE, "Close the effect");
    texts.add(ID_FILE_SAVE, "Save the effect\nSave (Ctrl+S)");
    texts.add(ID_FILE_SAVE_AS, "Save the effect under another name");
    texts.add(PSE_FILE_EXPORT, "Write the effect as the game reads it");
    // Each place in the list of recent files is a command with its own ID. The last one is
    // included, otherwise its line would have no text.
    for (UINT id = ID_FILE_MRU_FILE1; id <= ID_FILE_MRU_LAST; ++id) texts.add(id, "Open this effect");
    texts.add(ID_APP_EXIT, "End the editor; it asks about a changed effect");
    // Keys in brackets are plain words, as in the menus, and must be changed along with addKeys.
    texts.add(ID_EDIT_UNDO, "Take back the latest edit\nUndo (Ctrl+Z)");
    texts.add(ID_EDIT_REDO, "Make the edit again that was taken back\nRedo (Ctrl+Y)");
    texts.add(ID_EDIT_COPY, "Copy the selected particle or emitter, or the curve\nCopy (Ctrl+C)");
    texts.add(ID_EDIT_PASTE, "Add what was copied, or take over the copied curve\nPaste (Ctrl+V)");
    texts.add(ID_EDIT_CLEAR, "Delete the selected node");
    texts.add(PSE_EDIT_PROPERTIES, "Open the pages of the selected particles or emitters");
    texts.add(PSE_PREVIEW_RUN, "Show the effect from its start\nRun (F5)");
    texts.add(PSE_PREVIEW_PAUSE, "Hold the effect, or let it go on\nPause");
    texts.add(PSE_PREVIEW_STOP, "Close the preview\nStop (F4)");
    texts.add(PSE_BACKGROUND_COLOR, "Choose the color behind the effect");
    texts.add(PSE_AMBIENT_COLOR, "Choose the color of the light that comes from everywhere");
    texts.add(PSE_OVERRIDE_AMBIENT, "Use the effect's ambient light in place of that of the QM scene");
    texts.add(AFX_IDW_TOOLBAR, "Show or hide the toolbar");
    texts.add(AFX_IDW_STATUS_BAR, "Show or hide the status bar");
    texts.add(ID_WINDOW_CASCADE, "Arrange the windows so that they overlap");
    texts.add(ID_WINDOW_TILE_HORZ, "Arrange the windows side by side");
    texts.add(PSE_HELP, "Show how effects are made\nHelp (F1)");
    texts.add(ID_APP_ABOUT, "Show the version of the editor");
    texts.add(PSE_GRAPH_ZOOM_IN, "Zoom into the graph by factor 2\nZoom In (Num +)");
    texts.add(PSE_GRAPH_ZOOM_OUT, "Zoom out of the graph by factor 2\nZoom Out (Num -)");
    texts.add(PSE_GRAPH_NODE_TEXTS, "Toggle text describing exact node positions\nNode texts (Ctrl+T)");
    texts.add(PSE_GRAPH_NODE_FILLING, "Toggle the filling of graph nodes\nNode filling (Ctrl+F)");
    texts.add(PSE_GRAPH_GRID_RESOLUTION,
              "Cycle through different grid resolutions\nGrid resolution (Ctrl+G)");
    texts.add(PSE_GRAPH_CURVE, "Switch curve representation that connects the nodes\nCurve (Ctrl+Q)");
    // These two have no button text, but they do have keys in the table of the graph.
    texts.add(PSE_GRAPH_FEWER_SAMPLES, "Export the curve with half as many values");
    texts.add(PSE_GRAPH_MORE_SAMPLES, "Export the curve with twice as many values, for short peaks");
    texts.add(PSE_GRAPH_NODE_COLOR, "Choose the color of the selected node");
    texts.add(PSE_GRAPH_RESET, "Give the curve its first form again");
}

// Has to run before the first window or dialog that looks something up by these IDs. Menus, keys
// and texts go into separate tables, so the order of those three calls does not matter.
void PSE_addResources() {
    addMenus();
    addKeys();
    addTexts();
    PSE_addPictures();
    // Each control line gives text, ID, left, top, width and height in dialog units. The button
    // ends at 133 + 50 = 183 of 190, which leaves a margin of 7. Its ID 1 is IDOK, which CDialog
    // handles by closing.
    resources<DialogTemplate>().add(CEditorApp::ABOUT_DIALOG, R"~(
        DIALOG "About Particle Editor", 190, 74
        LTEXT "", 1089, 7, 7, 176, 40
        DEFPUSHBUTTON "OK", 1, 133, 54, 50, 14
    )~");
    // These classes keep their templates next to the code that uses the controls. CDlgSelectString
    // is not among them because its constructor adds its template at first use.
    CQ7TestDlg::addTemplate();
    CConfigurationFormView::addTemplate();
    CParticleFormView::addTemplate();
    CParticleEmitterFormView::addTemplate();
    CCfgSelectEmission::addTemplate();
    CNumericNodeEdit::addTemplate();
}
