#include "kavro/framework/Resources.h"

#include "kavro/framework/Pictures.h"
#include "kavro/framework/TextDialogs.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "platform/windows/Accelerators.h"
#include "platform/windows/DialogTemplate.h"
#include "platform/windows/Keys.h"
#include "platform/windows/Menu.h"
#include "platform/windows/Messages.h"
#include "platform/windows/Resource.h"

// The frame's own numbers; MainFrame.cpp answers them.
enum : UINT {
    aboutDialog = 100,
    mainFrame = 128, // without a level
    levelWindow = 129,
    toolBar = 149,
    importOldLevel = 199,
    exportLevel = 218,
    exportSelection = 221,
    aboutText = 1089,
    hierarchyPane = 0x8004,
    materialPane = 0x8005,
    renderingMode = 0x8006,
    pivotOnly = 0x8008,
    selectCulled = 0x800F,
    outputPane = 0x8011,
    animate = 0x8012,
    displayFilter = 0x8013
};

static void addMenus() {
    auto& menus = resources<MenuTemplate>();
    const MenuTemplate::Line line, recent("Recent File", ID_FILE_MRU_FILE1), exit("E&xit", ID_APP_EXIT),
        help("&Help", {{"&About Kavro...", ID_APP_ABOUT}});
    menus.add(
        mainFrame,
        {{"&File",
          {{"&New\tCtrl+N", ID_FILE_NEW},
           {"&Open...\tCtrl+O", ID_FILE_OPEN},
           {"&Import Old Level...", importOldLevel},
           line,
           recent,
           line,
           exit}},
         {"&View",
          {{"&Output Window\tF10", outputPane}, {"&Status Bar", AFX_IDW_STATUS_BAR}, {"&Toolbar", toolBar}}},
         help});
    // The command table knows the places of the entries that it binds, and replaces the four popups with
    // "Dummy".
    const std::vector<MenuTemplate::Line> dummy = {{"Dummy", ID_SEPARATOR}};
    menus.add(levelWindow, {{"&File",
                             {{"&New\tCtrl+N", ID_FILE_NEW},
                              {"&Open...\tCtrl+O", ID_FILE_OPEN},
                              {"&Close", ID_FILE_CLOSE},
                              {"&Save\tCtrl+S", ID_FILE_SAVE},
                              {"Save &As...", ID_FILE_SAVE_AS},
                              line,
                              {"&Export...", exportLevel},
                              {"Ex&port Selection...", exportSelection},
                              {"Exp&ort Selection Gameplay Critical...", ID_SEPARATOR},
                              {"Insert Document...", ID_SEPARATOR},
                              line,
                              recent,
                              line,
                              exit}},
                            {"&Edit",
                             {{"&Undo\tCtrl+Z", ID_EDIT_UNDO},
                              line,
                              {"Cu&t\tCtrl+X", ID_EDIT_CUT},
                              {"&Copy\tCtrl+C", ID_EDIT_COPY},
                              {"&Paste\tCtrl+V", ID_EDIT_PASTE}}},
                            {"View", dummy},
                            {"Modes", dummy},
                            {"BNC", dummy},
                            {"Tools", dummy},
                            {"&Window", {{"&Cascade", ID_WINDOW_CASCADE}, {"&Tile", ID_WINDOW_TILE_HORZ}}},
                            help});
}

static void addKeys() {
    constexpr BYTE key = FVIRTKEY, control = FVIRTKEY | FCONTROL, shift = FVIRTKEY | FSHIFT;
    resources<AcceleratorTable>().add(mainFrame, {{control, 'N', ID_FILE_NEW},
                                                  {control, 'O', ID_FILE_OPEN},
                                                  {control, 'S', ID_FILE_SAVE},
                                                  {key, VK_F9, hierarchyPane},
                                                  {shift, VK_F9, materialPane},
                                                  {key, VK_F10, outputPane},
                                                  {key, VK_F1, displayFilter}});
}

static void addTexts() {
    auto& texts = resources<CString>();
    texts.add(mainFrame, "Kavro");
    texts.add(levelWindow, "\nKavro\nKavro\nKavro Files (*.lv2)\n.lv2\nKavro.Document\nKavro Document");
    texts.add(AFX_IDS_IDLEMESSAGE, "Ready");

    // What the status bar says, and after the line end what the button of the toolbar does.
    texts.add(ID_FILE_NEW, "Begin an empty level");
    texts.add(ID_FILE_OPEN, "Open a level");
    texts.add(ID_FILE_CLOSE, "Close the level");
    texts.add(ID_FILE_SAVE, "Save the level");
    texts.add(ID_FILE_SAVE_AS, "Save the level under another name");
    texts.add(importOldLevel, "Convert a level of the older editor");
    texts.add(ID_APP_EXIT, "End the editor; it asks about a changed level");
    texts.add(ID_APP_ABOUT, "Show the version of the editor");
    for (UINT id = ID_FILE_MRU_FILE1; id <= ID_FILE_MRU_LAST; ++id) texts.add(id, "Open this level");
    texts.add(ID_WINDOW_CASCADE, "Arrange the windows so that they overlap");
    texts.add(ID_WINDOW_TILE_HORZ, "Arrange the windows side by side");
    texts.add(hierarchyPane, "Show or hide the tree of the level");
    texts.add(materialPane, "Show or hide the materials");
    texts.add(outputPane, "Show or hide the messages of the editor");
    texts.add(displayFilter, "Choose what the view shows");
    texts.add(AFX_IDW_STATUS_BAR, "Show or hide the status bar");
    texts.add(toolBar, "Show or hide the toolbar");
    texts.add(renderingMode, "Choose how surfaces are drawn");
    texts.add(pivotOnly, "Move and rotate the pivot alone, not the object\nEdit pivot only");
    texts.add(selectCulled, "Let the mouse reach surfaces that face away\nSelect culled polygons");
    texts.add(animate, "Show animations while objects are edited\nAnimate");
}

void KV_addResources() {
    addMenus();
    addKeys();
    addTexts();
    KV_addPictures();
    KV_addTextDialogs();
    resources<DialogTemplate>().add(aboutDialog, R"~(
        DIALOG "About Kavro"
        LTEXT "", 1089
        DEFPUSHBUTTON "OK", 1
    )~");
}

// --- the sample

static CString besideProgram(const char* name) {
    const CString program = platform::storedName(platform::programPath());
    const CString path = program.Left(program.ReverseFind('\\') + 1) + name;
    return platform::fileInfo(path) ? path : CString();
}

CString KV_sampleLevel() { return besideProgram("samples\\tworooms.lv2"); }
CString KV_sampleDatabase() { return besideProgram("samples\\shareddb"); }
