/*
 * Shows the editor's own settings as rows of the property list and writes them back when the sheet
 * is applied. The command points the sheet at the application's preferences and hands it to its
 * viewer, which calls createOptions to add and fill the rows and later applyOptions to read them.
 * Both go through exchangeAll, where the mode of the exchange object decides the direction.
 * Applying then restarts the autosave timer if its interval has changed, switches the shared
 * database if need be and saves the profile, in that order.
 */
#include "kavro/properties/SystemPreferencesDlg.h"

#include "kavro/framework/KavroApp.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/properties/OptionExchange.h"
#include "scenedoc/document/SharedDB.h"
#include "scenedoc/entities/KavroLevel.h"

namespace {

enum : int {
    NeverBreakPortals = 300,
    AutosaveInterval,
    HidingOffset,
    EdgeThickness,
    ExportFolder,
    OutsideTexels,
    LevelFolder,
    DatabaseFolder,
    SplitTolerance,
    TextureFolder,
    TextureIncrement,
    FontScale,
    FlipFaces,
    MajorColor,
    MinorColor,
    // 315 is skipped: the names above run from 300 to 314 and these from 316 to 320. One more name
    // before this line would get 315, a second one 316 as well, and two rows would share an id.
    PrefabFolder = 316,
    SaveStatistics,
    ImportFolder,
    TriMeshFolder,
    MinimumEdge
};

constexpr struct {
    const char* label;
    int id;
} rows[] = {{"Never Break Portals", NeverBreakPortals},
            {"Autosave Interval", AutosaveInterval},
            {"Distance Hiding Offset", HidingOffset},
            {"Edge Thickness", EdgeThickness},
            {"Indicate Outside Lightmap Texels", OutsideTexels},
            {"Level Directory", LevelFolder},
            {"Export Directory", ExportFolder},
            {"Import Directory", ImportFolder},
            {"Texture Directory", TextureFolder},
            {"Prefab Directory", PrefabFolder},
            {"Triangle Mesh Directory", TriMeshFolder},
            {"Shared DB Path", DatabaseFolder},
            {"Split Tolerance", SplitTolerance},
            {"Texture Increment", TextureIncrement},
            {"Font Scale", FontScale},
            {"Flip Faces After Mesh Creation", FlipFaces},
            {"Save Map Statistics", SaveStatistics},
            {"Minimum Edge Length", MinimumEdge}};

void exchangeFlag(KV_OptionExchange& rows, int id, int& flag) {
    bool isOn = flag == 1;
    rows.exchange(id, isOn);
    // A flag of 2 shows as off and stays 2 until its row is edited, which then stores 0 or 1.
    if (rows.isEdited(id)) flag = isOn;
}

// Dialogs begin in a folder that has been chosen here, and else go on from where the user last was.
void exchangeFolder(KV_OptionExchange& rows, int id, KV_DirectoryPreference& folder) {
    CString path = folder.setting;
    rows.exchangeFolder(id, path);
    if (path != folder.setting) folder.set(path);
}

// With one list for both directions, a row cannot be filled from one setting and applied to
// another.
void exchangeAll(KV_OptionExchange& rows, KV_SystemPreferences& p) {
    exchangeFlag(rows, NeverBreakPortals, p.neverBreakPortals);
    rows.exchange(AutosaveInterval, p.autoSaveInterval, 0, 10000);
    rows.exchange(HidingOffset, p.distanceHidingOffset, 0, 1000);
    rows.exchange(EdgeThickness, p.edgeThickness, 0.0001, 1);
    exchangeFlag(rows, OutsideTexels, p.indicateOutsideLightmapTexels);
    exchangeFolder(rows, LevelFolder, p.levelDir);
    exchangeFolder(rows, ExportFolder, p.exportDir);
    exchangeFolder(rows, ImportFolder, p.importDir);
    exchangeFolder(rows, TextureFolder, p.textureDir);
    exchangeFolder(rows, PrefabFolder, p.prefabDir);
    exchangeFolder(rows, TriMeshFolder, p.triMeshDir);
    exchangeFolder(rows, DatabaseFolder, p.sharedDBPath);
    rows.exchange(SplitTolerance, p.splitTolerance, 0.0001, 1);
    rows.exchange(TextureIncrement, p.textureIncrement, 0.0001, 100);
    rows.exchange(FontScale, p.fontScale, 0.1, 5);
    rows.exchange(FlipFaces, p.flipMeshFaces);
    rows.exchange(SaveStatistics, p.dumpStatistics);
    rows.exchange(MinimumEdge, p.minEdgeLength, 0.001, 0.1);
    rows.exchangeColor(MajorColor, p.gridMajorColor);
    rows.exchangeColor(MinorColor, p.gridMinorColor);
}

} // namespace

bool KV_SystemPreferencesDlg::createOptions(KV_PropertyViewer& viewer) {
    MFC_PropertyCtrl& list = viewer.accessList();
    for (const auto& row : rows) list.addRow(row.label, row.id);
    list.addSeparator();
    list.addRow("Grid Color Major", MajorColor);
    list.addRow("Grid Color Minor", MinorColor);
    // Filling comes after the rows exist, as the exchange finds them by their ids.
    KV_OptionExchange exchange(list, KV_OptionExchange::Fill);
    exchangeAll(exchange, *m_preferences);
    viewer.accessDialog().SetWindowText("System Preferences");
    readLayout("System");
    return true;
}

// With the names of the former one, the next level to come in would be asked to give up its own.
static bool openChosenDatabase(const CString& former, const CString& chosen) {
    // An empty path counts as done and leaves the open database alone.
    if (!KV_SharedDB::instance() || chosen.IsEmpty() || chosen == former) return true;
    return MFC_KavroApp::replaceSharedDatabase();
}

bool KV_SystemPreferencesDlg::applyOptions(KV_PropertyViewer& viewer) {
    const int interval = m_preferences->autoSaveInterval;
    // A copy, since the exchange overwrites the preference and a database that cannot be opened
    // brings the old one back.
    const KV_DirectoryPreference database = m_preferences->sharedDBPath;
    KV_OptionExchange exchange(viewer.accessList(), KV_OptionExchange::Apply);
    exchangeAll(exchange, *m_preferences);
    MFC_MainFrame* const frame = MFC_MainFrame::getInstance();
    if (frame && interval != m_preferences->autoSaveInterval) frame->restartAutosaveTimer();
    const bool isOpen = openChosenDatabase(database.current, m_preferences->getSharedDBPath());
    if (!isOpen) m_preferences->sharedDBPath = database; // the next start would find none
    m_preferences->writeProfile(AfxGetApp());            // a crash must not take them along
    // False keeps the window open after OK, although the other settings have been taken over by
    // then.
    return isOpen;
}

KV_CommandResult KV_SystemPreferencesCommand::execute(KV_CommandParams*) {
    // What was typed into this viewer's open sheet is applied first; if it is refused, that sheet
    // stays.
    if (!m_viewer.finish()) return KV_NOT_EXECUTED;
    // Has to come before show, which calls createOptions, where the pointer is dereferenced.
    m_sheet.setPreferences(&MFC_KavroApp::accessPreferences());
    m_viewer.show(m_sheet, false);
    return KV_DONE;
}
