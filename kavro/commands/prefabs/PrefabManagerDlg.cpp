/*
 * Lists the prefab types of the level with their numbers and lets the user choose among them, add
 * files, delete the instances of a type or mark one type as located. m_prefabs owns the data, and
 * each row of the list control carries a pointer to its map entry. This works because the entries
 * of a std::map stay where they are when others come and go; an entry must outlive its row. Sort
 * order and last choice are static and outlive the dialog, while layout and sort order are also
 * kept in the profile.
 */
#include "kavro/commands/prefabs/PrefabManagerDlg.h"

#include "kavro/edits/EntityUndo.h"
#include "kavro/edits/PrefabReferences.h"
#include "kavro/edits/PrefabUpdater.h"
#include "kavro/framework/EditStep.h"
#include "kavro/framework/KavroApp.h"
#include "kavro/framework/KavroDoc.h"
#include "platform/windows/DialogTemplate.h"
#include "platform/windows/FileDialog.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Resource.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityPrefab.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>

// The same numbers stand in the template text below and must be changed together with it.
static constexpr UINT managerDialog = 220, prefabList = 2014, addButton = 2015, deleteButton = 2016,
                      locateButton = 2040;
static constexpr const char* profile = "Local preferences\\PrefabManagerDlg";

// The values are the column indices in the list control and also the indices into `columns`, so
// both must keep one order. addRow() relies on Path being the last.
enum Column {
    TypeName,
    Count,
    Collision,
    TotalCollision,
    Render,
    TotalRender,
    FileSize,
    TotalFileSize,
    Located,
    Path
};
// The setting names do not follow the order on screen: the third column is "Col5W". Renumbering
// them would give stored widths to the wrong columns.
static constexpr struct {
    const char* heading;
    const char* setting; // that keeps its width
    int width;
} columns[] = {{"Prefab Type", "Col1W", 100},
               {"Count", "Col2W", 48},
               {"Collision Triangles", "Col5W", 54},
               {"Total Collision Triangles", "Col6W", 54},
               {"Render Triangles", "Col9W", 54},
               {"Total Render Triangles", "Col10W", 54},
               {"Filesize(KB)", "Col7W", 54},
               {"Total Filesize(KB)", "Col8W", 54},
               {"Located", "Col4W", 54},
               {"Path", "Col3W", 180}};

// Column index plus one, negative for descending order; the one is added because 0 can't carry a
// sign. So 1 sorts by type name upwards and -3 by collision triangles downwards.
int MFC_PrefabManagerDlg::s_sortKey = 1;
// Replaced when the dialog is closed with OK; fillList() selects these again unless the caller
// named a path.
std::vector<std::string> MFC_PrefabManagerDlg::s_lastSelection;

BEGIN_MESSAGE_MAP(MFC_PrefabManagerDlg, CDialog)
ON_BN_CLICKED(addButton, &MFC_PrefabManagerDlg::OnAdd)
ON_BN_CLICKED(deleteButton, &MFC_PrefabManagerDlg::OnDelete)
ON_BN_CLICKED(locateButton, &MFC_PrefabManagerDlg::OnLocate)
ON_NOTIFY(LVN_COLUMNCLICK, prefabList, &MFC_PrefabManagerDlg::OnColumnClick)
ON_WM_SIZE()
ON_WM_DESTROY()
END_MESSAGE_MAP()

void KV_addPrefabManagerDialog() {
    // Must have run before a dialog is opened, since the class knows its template just by number.
    resources<DialogTemplate>().add(managerDialog, R"~(
        DIALOG "Prefabs", 333, 185, WS_THICKFRAME
        LISTVIEW 2014, 5, 4, 273, 177, LVS_REPORT | LVS_SHOWSELALWAYS
        DEFPUSHBUTTON "OK", 1, 280, 4, 48, 14
        PUSHBUTTON "&Close", 2, 280, 21, 48, 14
        PUSHBUTTON "&Add", 2015, 280, 38, 48, 14
        PUSHBUTTON "&Delete", 2016, 280, 55, 48, 14
        PUSHBUTTON "&Locate", 2040, 280, 72, 48, 14
    )~");
}

// The path is copied, so the caller's string need not live on. Null becomes an empty string, which
// fillList() takes as no wish.
MFC_PrefabManagerDlg::MFC_PrefabManagerDlg(bool multiSelect, const std::string* preselectedPath, CWnd* parent)
    : CDialog(managerDialog, parent), m_multiSelect(multiSelect),
      m_preselectPath(preselectedPath ? *preselectedPath : "") {}

void MFC_PrefabManagerDlg::DoDataExchange(CDataExchange* exchange) {
    CDialog::DoDataExchange(exchange);
    DDX_Control(exchange, prefabList, m_list);
}

// --- opening and closing

static int stored(const char* name, int usual) {
    // A stored -1 counts as not set and gives the usual value, as does running without an
    // application object. A stored 0 is passed on.
    const int value = AfxGetApp() ? AfxGetApp()->GetProfileInt(profile, name, usual) : usual;
    return value == -1 ? usual : value;
}

// The order matters: columns must exist before rows get their texts, single selection must be set
// before rows are selected, and scrolling comes after sorting, which moves the rows. FALSE tells
// Windows that the focus has been set here.
BOOL MFC_PrefabManagerDlg::OnInitDialog() {
    CDialog::OnInitDialog();
    for (const auto& column : columns) {
        const int index = static_cast<int>(&column - columns);
        m_list.InsertColumn(index, column.heading, index == Located ? LVCFMT_CENTER : LVCFMT_LEFT,
                            stored(column.setting, column.width));
    }
    // 0 is no valid key, so it serves as the sign that nothing is stored; the static value then
    // stays.
    if (const int key = stored("SortIndex", 0)) s_sortKey = key;
    MoveWindow(stored("Xpos", 250), stored("Ypos", 250), stored("Width", 500), stored("Height", 300));
    // The stored place may lie outside the screens of today.
    MoveOntoScreen();
    if (!m_multiSelect) m_list.ModifyStyle(0, LVS_SINGLESEL);
    fillList();
    m_list.SetFocus();
    sort();
    showFirst(LVNI_SELECTED);
    return FALSE;
}

// Runs for OK and Close alike, so the layout is kept even when the choice is not. The window and
// the list still exist here and can be measured.
void MFC_PrefabManagerDlg::OnDestroy() {
    if (CWinApp* const app = AfxGetApp()) {
        CRect place;
        GetWindowRect(place);
        app->WriteProfileInt(profile, "Xpos", place.left);
        app->WriteProfileInt(profile, "Ypos", place.top);
        app->WriteProfileInt(profile, "Width", place.Width());
        app->WriteProfileInt(profile, "Height", place.Height());
        for (const auto& column : columns)
            app->WriteProfileInt(profile, column.setting,
                                 m_list.GetColumnWidth(static_cast<int>(&column - columns)));
        app->WriteProfileInt(profile, "SortIndex", s_sortKey);
    }
    CDialog::OnDestroy();
}

void MFC_PrefabManagerDlg::OnSize(UINT type, int width, int height) {
    CDialog::OnSize(type, width, height);
    // The first size message can come before DoDataExchange() has attached the list.
    if (!m_list.GetSafeHwnd()) return;
    // With a client area of 500 by 300 the list spans 7 to 417 across and 7 to 293 down. The
    // buttons start at 420 and end at 493, which leaves the same margin of 7, and stand 27 apart.
    m_list.MoveWindow(7, 7, width - 90, height - 14);
    int y = 7;
    for (const UINT id : {UINT(IDOK), UINT(IDCANCEL), addButton, deleteButton, locateButton}) {
        GetDlgItem(int(id))->MoveWindow(width - 80, y, 73, 23);
        y += 27;
    }
}

// With nothing selected the dialog stays open, so after OK the caller finds at least one path.
void MFC_PrefabManagerDlg::OnOK() {
    collectSelectedPaths();
    if (m_selectedPaths.empty()) {
        AfxMessageBox("Select a prefab");
        return;
    }
    s_lastSelection = m_selectedPaths;
    CDialog::OnOK();
}

// --- rows

const KV_PrefabInfo& MFC_PrefabManagerDlg::infoOf(int row) const {
    // Valid for rows made by addRow(), which stores the pointer; the row must exist.
    return *reinterpret_cast<const KV_PrefabInfo*>(m_list.GetItemData(row));
}

static bool isLocated(const KV_PrefabInfo& info) {
    // Compared as R_StringI, the key type of the list, so that both agree on which paths are
    // equal.
    return R_StringI(info.path.c_str()) ==
           MFC_KavroDoc::getActive()->getPrefabState()->getLocatedPrefab().c_str();
}

// total() has already turned Unknown into 0, so the triangle totals of a newly added file show "0"
// beside "-". The file size is therefore tested before its total is taken, and a missing file
// shows "?" in both columns.
CString MFC_PrefabManagerDlg::textOf(const KV_PrefabInfo& info, int column) const {
    const auto number = [](std::int64_t value, const char* unknown) {
        return value == KV_PrefabInfo::Unknown ? CString(unknown) : CString(std::to_string(value).c_str());
    };
    switch (column) {
    case TypeName:
        return info.typeName.c_str();
    case Count:
        return number(info.count, "");
    case Collision:
        return number(info.collisionTriangles, "-");
    case TotalCollision:
        return number(info.total(info.collisionTriangles), "");
    case Render:
        return number(info.renderTriangles, "-");
    case TotalRender:
        return number(info.total(info.renderTriangles), "");
    case FileSize:
        return number(info.fileSizeKB, "?");
    case TotalFileSize:
        return info.fileSizeKB == KV_PrefabInfo::Unknown ? "?" : number(info.total(info.fileSizeKB), "");
    case Located:
        return isLocated(info) ? "YES" : "";
    default:
        return info.path.c_str();
    }
}

int MFC_PrefabManagerDlg::addRow(const KV_PrefabInfo& info) {
    // Goes in at the top and moves the other rows down by one, so row numbers from before the call
    // no longer fit.
    const int row = m_list.InsertItem(0, textOf(info, TypeName));
    for (int column = Count; column <= Path; ++column) m_list.SetItemText(row, column, textOf(info, column));
    m_list.SetItemData(row, reinterpret_cast<UINT_PTR>(&info));
    return row;
}

// Compares addresses, not texts. There is no test for the end, so the entry must have a row; it
// does as long as rows and entries are added and removed together.
int MFC_PrefabManagerDlg::rowOf(const PrefabInfo& info) const {
    int row = 0;
    while (&infoOf(row) != &info) ++row;
    return row;
}

static KV_PrefabFolder& prefabFolder() { return MFC_KavroDoc::getActive()->getPrefabState()->accessFolder(); }

// Meant for the empty list at the start: filling m_prefabs anew while rows exist would leave them
// pointing to entries that are gone.
void MFC_PrefabManagerDlg::fillList() {
    prefabFolder().lookAgain();
    m_prefabs = KV_listPrefabs(MFC_KavroDoc::getActive()->accessLevel(), prefabFolder());
    for (const auto& [path, info] : m_prefabs) {
        // A path given by the caller replaces the last choice, even if the level does not use it
        // and no row gets selected.
        const int row = addRow(info);
        if (m_preselectPath.empty() ? std::ranges::count(s_lastSelection, info.path) != 0
                                    : path == m_preselectPath.c_str())
            selectRow(row);
    }
}

// The focus goes along with the selection because OnAdd() later scrolls to the focused row. After
// several calls it is on the last one.
void MFC_PrefabManagerDlg::selectRow(int row) {
    m_list.SetItemState(row, LVIS_SELECTED | LVIS_FOCUSED, LVIS_SELECTED | LVIS_FOCUSED);
}

void MFC_PrefabManagerDlg::showFirst(int flags) {
    if (const int row = m_list.GetNextItem(-1, flags); row >= 0) m_list.EnsureVisible(row);
}

// Copies the paths, so they can still be used when the rows and entries are gone, as in
// OnDelete().
void MFC_PrefabManagerDlg::collectSelectedPaths() {
    m_selectedPaths.clear();
    for (int row = -1; (row = m_list.GetNextItem(row, LVNI_SELECTED)) >= 0;)
        m_selectedPaths.push_back(infoOf(row).path);
}

// --- order

static int compare(const KV_PrefabInfo& a, const KV_PrefabInfo& b, int column) {
    const auto compareTexts = [](const std::string& left, const std::string& right) {
        return R_StringI(left.c_str()).compare(right.c_str());
    };
    // Unlike total(), this multiplies Unknown as it is: a missing file with 4 instances gives -4
    // and sorts before those found. The default is the total file size.
    const auto value = [column](const KV_PrefabInfo& info) -> std::int64_t {
        switch (column) {
        case Count:
            return info.count;
        case Collision:
            return info.collisionTriangles;
        case TotalCollision:
            return std::int64_t(info.count) * info.collisionTriangles;
        case Render:
            return info.renderTriangles;
        case TotalRender:
            return std::int64_t(info.count) * info.renderTriangles;
        case FileSize:
            return info.fileSizeKB;
        default:
            return std::int64_t(info.count) * info.fileSizeKB;
        }
    };
    if (column == TypeName) return compareTexts(a.typeName, b.typeName);
    if (column == Path) return compareTexts(a.path, b.path);
    // Gives -1, 0 or 1 without forcing a 64-bit difference into an int: 3 against 5 is 0 - 1.
    return (value(a) > value(b)) - (value(a) < value(b));
}

// The list control passes the item data of two rows, here the pointers to their entries, and the
// key given to SortItems(). A key of -2 means column 1, the count, with the result turned round.
static int compareRows(LPARAM a, LPARAM b, LPARAM key) {
    const int order =
        compare(*reinterpret_cast<const KV_PrefabInfo*>(a), *reinterpret_cast<const KV_PrefabInfo*>(b),
                std::abs(static_cast<int>(key)) - 1);
    return key < 0 ? -order : order;
}

void MFC_PrefabManagerDlg::sort() { m_list.SortItems(compareRows, s_sortKey); }

void MFC_PrefabManagerDlg::OnColumnClick(NMHDR* header, LRESULT*) {
    const int column = reinterpret_cast<const NMLISTVIEW*>(header)->iSubItem;
    if (column == Located) return;
    // A click on a new column sorts upwards, a further one turns the order: from key 1, clicking
    // the count gives 2, then -2, then 2 again.
    s_sortKey = s_sortKey == column + 1 ? -s_sortKey : column + 1;
    sort();
    showFirst(LVNI_FOCUSED);
}

// --- what the buttons do

void MFC_PrefabManagerDlg::OnAdd() {
    KV_SystemPreferences& preferences = MFC_KavroApp::accessPreferences();
    CFileDialog dialog(TRUE, nullptr, nullptr,
                       OFN_HIDEREADONLY | OFN_FILEMUSTEXIST | OFN_EXPLORER | OFN_ENABLESIZING |
                           (m_multiSelect ? OFN_ALLOWMULTISELECT : 0),
                       "Kavro Prefab files (*.pre)|*.pre||", this);
    dialog.m_ofn.lpstrInitialDir = preferences.getPrefabDirectory();
    if (dialog.DoModal() != IDOK) return;
    // The old selection is dropped first, so that afterwards just the files picked here are
    // selected. A cancelled file dialog has returned by now and leaves it alone.
    for (int row = 0; row < m_list.GetItemCount(); ++row)
        m_list.SetItemState(row, 0, LVIS_SELECTED | LVIS_FOCUSED);
    for (const CString& path : dialog.GetPathNames()) {
        // A file that is already listed keeps its entry and numbers, and its row is selected
        // instead of a second one being made.
        const auto [place, isNew] = m_prefabs.try_emplace(path.GetString(), path.GetString(), prefabFolder());
        selectRow(isNew ? addRow(place->second) : rowOf(place->second));
    }
    m_list.SetFocus();
    sort();
    showFirst(LVNI_FOCUSED);
    if (const CString folder = getDirectoryFromPath(dialog.GetPathName()); !folder.IsEmpty())
        preferences.setPrefabDirectory(folder);
}

void MFC_PrefabManagerDlg::OnDelete() {
    collectSelectedPaths();
    // 0 when the chosen files were merely added to the list. They then leave it without a
    // question, and the level is not touched.
    int total = 0;
    for (const std::string& path : m_selectedPaths) total += m_prefabs.at(path.c_str()).count;
    if (total > 0 && AfxMessageBox("Delete all prefabs of this type, are you sure?", MB_YESNO) != IDYES)
        return;
    if (total > 0) deleteInstances();
    // From the end, since deleting a row moves up those behind it.
    for (int row = m_list.GetItemCount(); --row >= 0;)
        if (m_list.GetItemState(row, LVIS_SELECTED)) m_list.DeleteItem(row);
    // Last, because until they are deleted the rows point to these entries.
    for (const std::string& path : m_selectedPaths) m_prefabs.erase(path.c_str());
}

void MFC_PrefabManagerDlg::deleteInstances() {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    // Gathered first and deleted later, so the tree does not change under the iterator. The vector
    // keeps the order of the walk, parents first, while the set answers whether a parent is among
    // them.
    std::vector<KV_LevelEntity*> entities;
    KV_EntitySet deleted;
    for (KV_PreIterator i = document.accessLevel()->createIterator(); !i.end(); ++i) {
        const auto* const prefab = dynamic_cast<const KV_LevelEntityPrefab*>(*i);
        const bool isChosen = prefab && std::ranges::any_of(m_selectedPaths, [&](const std::string& path) {
                                  return prefab->getPrefabType() == path.c_str();
                              });
        // With all that hangs below it, which comes next.
        if (!isChosen && !deleted.count((*i)->getParent())) continue;
        entities.push_back(*i);
        deleted.insert(*i);
    }
    // Also when the dialog is closed without a choice.
    KV_runEdit(&document, true, [&] {
        KV_UndoStack& undoStack = *document.getUndoStack();
        const KV_UndoScope step(&undoStack, nullptr);
        // The selection is saved before it is cleared, and the messages are removed while their
        // targets are still in the level.
        undoStack.pushSelectionUndo();
        document.accessSelection()->clear();
        undoStack.push(KV_deleteMessagesTo(deleted, document.accessLevel()));
        auto* const undo = R_new<KV_DeleteEntitySelectionUndo>(false);
        undoStack.push(undo);
        for (KV_LevelEntity* entity : entities) undo->take(entity);
    });
    // The dialog stays open, so the views are told here and not after it closes.
    document.UpdateAllViews(nullptr);
}

void MFC_PrefabManagerDlg::OnLocate() {
    collectSelectedPaths();
    if (m_selectedPaths.empty()) return;
    if (m_selectedPaths.size() > 1) {
        AfxMessageBox("Only one prefab type at a time can be located.");
        return;
    }
    KV_PrefabUpdater& updater = *MFC_KavroDoc::getActive()->getPrefabState();
    // The button works as a switch: pressed on the located type, it takes the mark away.
    const bool wasLocated = isLocated(m_prefabs.at(m_selectedPaths.front().c_str()));
    updater.setLocatedPrefab(wasLocated ? "" : m_selectedPaths.front());
    // All rows are written again, because the one located before has to lose its "YES".
    for (int row = 0; row < m_list.GetItemCount(); ++row)
        m_list.SetItemText(row, Located, textOf(infoOf(row), Located));
    MFC_KavroDoc::getActive()->UpdateAllViews(nullptr);
}
