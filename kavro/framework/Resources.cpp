/*
 * Fills the resource tables of the program from code: menus, shortcut keys, texts and the about
 * dialog, with the pictures and text dialogs added by their own functions. KV_addResources runs
 * these parts and belongs at the start, before a window looks something up. The parts hang
 * together by their numbers, as one id can name a menu entry, its key and its text in the status
 * bar, so a new command may need a line in several functions. At the end, the paths of the sample
 * level and its database are worked out from the folder of the program.
 */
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

static void addMenus() {
    auto& menus = resources<MenuTemplate>();
    // Pieces that both menus contain, made once so that they stay alike. MFC puts the list of
    // recent files in the place of the entry with ID_FILE_MRU_FILE1.
    const MenuTemplate::Line line, recent("Recent File", ID_FILE_MRU_FILE1), exit("E&xit", ID_APP_EXIT),
        help("&Help", {{"&About Kavro...", ID_APP_ABOUT}});
    // What follows the tab is text to read and binds nothing. F10 works because addKeys ties it to
    // the same id, so a change of key has to be made in both places.
    menus.add(KV_ID_MAIN_FRAME, {{"&File",
                                  {{"&New\tCtrl+N", ID_FILE_NEW},
                                   {"&Open...\tCtrl+O", ID_FILE_OPEN},
                                   {"&Import Old Level...", KV_ID_IMPORT_OLD_LEVEL},
                                   line,
                                   recent,
                                   line,
                                   exit}},
                                 {"&View",
                                  {{"&Output Window\tF10", KV_ID_OUTPUT_PANE},
                                   {"&Status Bar", AFX_IDW_STATUS_BAR},
                                   {"&Toolbar", KV_ID_TOOLBAR}}},
                                 help});
    // The command table binds entries by their texts, and replaces the four popups with "Dummy".
    const std::vector<MenuTemplate::Line> dummy = {{"Dummy", ID_SEPARATOR}};
    // Entries with ID_SEPARATOR bring no command number of their own. Their text is what the
    // command table has to find them by, so rewording one here needs the same change there.
    menus.add(KV_ID_LEVEL_WINDOW,
              {{"&File",
                {{"&New\tCtrl+N", ID_FILE_NEW},
                 {"&Open...\tCtrl+O", ID_FILE_OPEN},
                 {"&Close", ID_FILE_CLOSE},
                 {"&Save\tCtrl+S", ID_FILE_SAVE},
                 {"Save &As...", ID_FILE_SAVE_AS},
                 line,
                 {"&Export...", KV_ID_EXPORT_LEVEL},
                 {"Ex&port Selection...", KV_ID_EXPORT_SELECTION},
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
    // With FVIRTKEY the second value is the code of a key and not a character; for letters that
    // code equals the capital. The modifier is part of the match, which lets F9 and Shift+F9 open
    // different panes.
    constexpr BYTE key = FVIRTKEY, control = FVIRTKEY | FCONTROL, shift = FVIRTKEY | FSHIFT;
    resources<AcceleratorTable>().add(KV_ID_MAIN_FRAME, {{control, 'N', ID_FILE_NEW},
                                                         {control, 'O', ID_FILE_OPEN},
                                                         {control, 'S', ID_FILE_SAVE},
                                                         {key, VK_F9, KV_ID_HIERARCHY_PANE},
                                                         {shift, VK_F9, KV_ID_MATERIAL_PANE},
                                                         {key, VK_F10, KV_ID_OUTPUT_PANE},
                                                         {key, VK_F1, KV_ID_DISPLAY_FILTER}});
}

static void addTexts() {
    auto& texts = resources<CString>();
    texts.add(KV_ID_MAIN_FRAME, "Kavro");
    // MFC cuts this text at the line ends and knows the parts by their position: window title,
    // document name, name for new files, filter, file suffix, registered type and its readable
    // name. The title is empty here, but its line end must stay, or the other parts move up by
    // one.
    texts.add(KV_ID_LEVEL_WINDOW,
              "\nKavro\nKavro\nKavro Files (*.lv2)\n.lv2\nKavro.Document\nKavro Document");

    // What the status bar says, and after the line end what the button of the toolbar does.
    texts.add(ID_FILE_NEW, "Begin an empty level");
    texts.add(ID_FILE_OPEN, "Open a level");
    texts.add(ID_FILE_CLOSE, "Close the level");
    texts.add(ID_FILE_SAVE, "Save the level");
    texts.add(ID_FILE_SAVE_AS, "Save the level under another name");
    texts.add(KV_ID_IMPORT_OLD_LEVEL, "Convert a level of the older editor");
    texts.add(ID_APP_EXIT, "End the editor; it asks about a changed level");
    texts.add(ID_APP_ABOUT, "Show the version of the editor");
    // Each place in the list of recent files has an id of its own, and the last one belongs to the
    // range.
    for (UINT id = ID_FILE_MRU_FILE1; id <= ID_FILE_MRU_LAST; ++id) texts.add(id, "Open this level");
    texts.add(ID_WINDOW_CASCADE, "Arrange the windows so that they overlap");
    texts.add(ID_WINDOW_TILE_HORZ, "Arrange the windows side by side");
    texts.add(KV_ID_HIERARCHY_PANE, "Show or hide the tree of the level");
    texts.add(KV_ID_MATERIAL_PANE, "Show or hide the materials");
    texts.add(KV_ID_OUTPUT_PANE, "Show or hide the messages of the editor");
    texts.add(KV_ID_DISPLAY_FILTER, "Choose what the view shows");
    texts.add(AFX_IDW_STATUS_BAR, "Show or hide the status bar");
    texts.add(KV_ID_TOOLBAR, "Show or hide the toolbar");
    texts.add(KV_ID_RENDERING_MODE, "Choose how surfaces are drawn");
    texts.add(KV_ID_PIVOT_ONLY, "Move and rotate the pivot alone, not the object\nEdit pivot only");
    texts.add(KV_ID_SELECT_CULLED, "Let the mouse reach surfaces that face away\nSelect culled polygons");
    texts.add(KV_ID_ANIMATE, "Show animations while objects are edited\nAnimate");
}

void KV_addResources() {
    addMenus();
    addKeys();
    addTexts();
    KV_addPictures();
    KV_addTextDialogs();
    // The numbers are written out because the template is plain text: 1089 must stay equal to
    // KV_ID_ABOUT_TEXT, and 1 is IDOK, the standard number for closing a dialog with OK.
    resources<DialogTemplate>().add(KV_ID_ABOUT_DIALOG, R"~(
        DIALOG "About Kavro"
        LTEXT "", 1089
        DEFPUSHBUTTON "OK", 1
    )~");
}

// --- the sample

static CString besideProgram(const char* name) {
    const CString path = platform::storedName(platform::programFolder() + "/" + name);
    // The empty text stands for a missing sample, so callers have to test for it before they open
    // the path.
    return platform::fileInfo(path) ? path : CString();
}

CString KV_sampleLevel() { return besideProgram("samples\\tworooms.lv2"); }
CString KV_sampleDatabase() { return besideProgram("samples\\shareddb"); }
