/*
 * Drives a CListCtrl inside a real parent window with simulated mouse and keys, and checks what it
 * shows, reports and keeps, as a report and as icons. Owner is the parent: the list's
 * notifications reach it through its message map, where it supplies texts and colours, answers
 * label edits and records what happened for the tests to compare. In most tests open() must come
 * first, since it creates both windows and the two columns; texts(), selected() and at() then read
 * the fixture's list back. The tests of a single column and of icons create their windows
 * themselves. PropertyList replaces the plain list where rows are drawn by the program.
 */
#include "platform/windows/ListCtrl.h"

#include "platform/windows/DC.h"
#include "platform/windows/ImageList.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/tests/Modal.h"

#include <gmock/gmock.h>

#include <QHeaderView>
#include <QHelpEvent>
#include <QToolTip>
#include <QTreeView>
#include <climits>
#include <functional>
#include <set>

using testing::ElementsAre;

namespace {

// The list is created with this id and the message map filters by it, so both must use the same
// one or Owner hears nothing.
enum { listId = 107 };

class Owner : public CWnd {
    DECLARE_MESSAGE_MAP()

public:
    // Rows whose text was requested. As a set it counts a row once, however often it is painted.
    std::set<int> askedFor;
    // What happened, in order: "+3" for a row that became selected, "-3" for one that no longer
    // is, "double 3", and the text of a finished label edit.
    std::vector<std::string> log;
    int column = -1;
    // The answer to a finished label edit: false makes the list keep the old text.
    bool takesEdits = true;
    // Starts as a function that does nothing, because calling an empty std::function would throw.
    std::function<void()> meddle = [] {}; // when a row is selected or not, or its label was edited

    // The text is made from the item's data and not from its index, so rows with callback text
    // need SetItemData first. It is formatted into the notification's own buffer, which is still
    // there when the handler has returned and the list reads pszText.
    void OnGetText(NMHDR* header, LRESULT*) {
        auto* const info = reinterpret_cast<NMLVDISPINFO*>(header);
        if (info->item.mask & LVIF_TEXT) askedFor.insert(info->item.iItem);
        info->text.Format("row %d", static_cast<int>(info->item.lParam));
        info->item.pszText = info->text;
        info->item.iImage = static_cast<int>(info->item.lParam) % 2;
    }
    // Colours need two steps: the answer to CDDS_PREPAINT asks for a call for each item, and only
    // then does CDDS_ITEMPREPAINT arrive. The row is picked by its data, 2, wherever it stands.
    void OnDraw(NMHDR* header, LRESULT* result) {
        auto* const draw = reinterpret_cast<NMLVCUSTOMDRAW*>(header);
        if (draw->nmcd.dwDrawStage == CDDS_PREPAINT) *result = CDRF_NOTIFYITEMDRAW;
        if (draw->nmcd.dwDrawStage == CDDS_ITEMPREPAINT && draw->nmcd.lItemlParam == 2) {
            draw->clrText = RGB(255, 0, 0);
            draw->clrTextBk = RGB(255, 255, 0);
        }
    }
    void OnColumn(NMHDR* header, LRESULT*) { column = reinterpret_cast<NMLISTVIEW*>(header)->iSubItem; }
    // The entry is written before meddle() runs, so the log is complete even if meddle() deletes
    // the row.
    void OnChanged(NMHDR* header, LRESULT*) {
        auto* const change = reinterpret_cast<NMLISTVIEW*>(header);
        log.push_back((change->uNewState ? "+" : "-") + std::to_string(change->iItem));
        meddle();
    }
    void OnDoubleClick(NMHDR* header, LRESULT*) {
        log.push_back("double " + std::to_string(reinterpret_cast<NMLISTVIEW*>(header)->iItem));
    }
    // A null text means that the edit was cancelled, which is logged as "gave up".
    void OnEdited(NMHDR* header, LRESULT* result) {
        auto* const info = reinterpret_cast<NMLVDISPINFO*>(header);
        log.push_back(info->item.pszText ? info->item.pszText : "gave up");
        *result = takesEdits;
        // Runs while the list is still waiting for the answer, so a test can remove rows in the
        // middle of an edit.
        meddle();
    }
};
BEGIN_MESSAGE_MAP(Owner, CWnd)
ON_NOTIFY(LVN_GETDISPINFO, listId, &Owner::OnGetText)
ON_NOTIFY(NM_CUSTOMDRAW, listId, &Owner::OnDraw)
ON_NOTIFY(LVN_COLUMNCLICK, listId, &Owner::OnColumn)
ON_NOTIFY(LVN_ITEMCHANGED, listId, &Owner::OnChanged)
ON_NOTIFY(NM_DBLCLK, listId, &Owner::OnDoubleClick)
ON_NOTIFY(LVN_ENDLABELEDIT, listId, &Owner::OnEdited)
END_MESSAGE_MAP()

struct ListCtrlTest : testing::Test {
    // The parameter hides the member of the same name, so that a test can pass a control of its
    // own. The columns span x 0 to 120 and 120 to 200, and the tests choose their points by these
    // numbers.
    void open(DWORD style, CListCtrl& list) {
        owner.Create(nullptr, "List", WS_OVERLAPPEDWINDOW, {0, 0, 420, 300}, nullptr, 0);
        ASSERT_TRUE(
            list.Create(WS_CHILD | WS_VISIBLE | LVS_REPORT | style, {10, 10, 410, 290}, &owner, listId));
        list.InsertColumn(0, "Name", LVCFMT_LEFT, 120);
        list.InsertColumn(1, "Count", LVCFMT_RIGHT, 80);
        gui::show(owner);
    }
    std::vector<std::string> texts() {
        std::vector<std::string> all;
        for (int row = 0; row != list.GetItemCount(); ++row)
            all.push_back(list.GetItemText(row, 0).GetString());
        return all;
    }
    std::vector<int> selected() {
        std::vector<int> rows;
        // The search begins after the row it is given, so -1 includes row 0, and the rows come out
        // in ascending order.
        for (int row = -1; (row = list.GetNextItem(row, LVNI_SELECTED)) != -1;) rows.push_back(row);
        return rows;
    }
    // A point in client coordinates, 5 pixels into the row and halfway down, which is on the
    // picture if the row has one. The row must be scrolled into view before it can be clicked
    // there.
    CPoint at(int row) {
        CRect place;
        list.GetItemRect(row, place);
        return {place.left + 5, place.CenterPoint().y};
    }

    Owner owner;
    CListCtrl list;
};

TEST_F(ListCtrlTest, AsksOnlyForWhatCanBeSeen) {
    open(0, list);
    // The data has to be set for each row, as Owner builds "row 70000" from it.
    for (int row = 0; row != 100000; ++row)
        list.SetItemData(list.InsertItem(row, LPSTR_TEXTCALLBACK), static_cast<UINT_PTR>(row));
    gui::picture(owner);
    // More than 5 shows that painting did ask, and fewer than 60 that the rows out of sight were
    // left alone.
    EXPECT_GT(owner.askedFor.size(), 5u);
    EXPECT_LT(owner.askedFor.size(), 60u);

    owner.askedFor.clear();
    list.EnsureVisible(70000);
    gui::picture(owner);
    EXPECT_TRUE(owner.askedFor.contains(70000));
    EXPECT_LT(owner.askedFor.size(), 60u);
    // Reading a text asks the owner too, even for a row that is not in view.
    EXPECT_EQ(list.GetItemText(99999, 0), "row 99999");
    EXPECT_LE(list.GetTopIndex(), 70000);
    EXPECT_GE(list.GetTopIndex() + list.GetCountPerPage(), 70000);
    const int top = list.GetTopIndex();
    list.SendMessage(WM_VSCROLL, SB_LINEUP);
    EXPECT_EQ(list.GetTopIndex(), top - 1);
}

TEST_F(ListCtrlTest, KeepsItsOrderAndSelection) {
    open(LVS_SORTASCENDING, list);
    for (const char* name : {"walk", "Run", "idle", "jump"}) {
        // In a sorted list the 0 is not where the row ends up, so the calls below must use the
        // returned index.
        const int row = list.InsertItem(0, name);
        list.SetItemText(row, 1, name);
        // A sort key unlike the names: walk is 400 + 119 = 519, jump 506, idle 505 and Run 300 +
        // 82 = 382.
        list.SetItemData(row, static_cast<UINT_PTR>(CString(name).GetLength() * 100 + name[0]));
    }
    // Case does not count: by bytes "Run" would come first.
    EXPECT_THAT(texts(), ElementsAre("idle", "jump", "Run", "walk"));

    gui::click(list, at(1));
    gui::click(list, at(3), Qt::LeftButton, Qt::ControlModifier);
    EXPECT_THAT(selected(), ElementsAre(1, 3));
    EXPECT_THAT(owner.log, ElementsAre("+1", "+3"));
    // The sign of -1 turns the order round, so the largest key comes first: 519, 506, 505, 382.
    // The selection belongs to the rows and not to their places: jump stays at 1 and walk goes
    // from 3 to 0.
    list.SortItems([](LPARAM a, LPARAM b, LPARAM sign) { return static_cast<int>((a - b) * sign); }, -1);
    EXPECT_THAT(texts(), ElementsAre("walk", "jump", "idle", "Run"));
    EXPECT_THAT(selected(), ElementsAre(0, 1));
    EXPECT_EQ(list.GetItemText(3, 1), "Run");

    list.ModifyStyle(0, LVS_SINGLESEL);
    gui::click(list, at(0), Qt::LeftButton, Qt::ControlModifier);
    list.ModifyStyle(LVS_SINGLESEL, 0);
    // One row or none will do, as the Ctrl click falls on a row that is already selected.
    EXPECT_THAT(selected(), testing::SizeIs(testing::Le(1)));
    // Index -1 stands for all rows; this gives the deletion below a known start.
    list.SetItemState(-1, 0, LVIS_SELECTED);
    list.SetItemState(1, LVIS_SELECTED, LVIS_SELECTED);

    // The selected row moves up from 1 to 0 and stays selected.
    list.DeleteItem(0);
    EXPECT_THAT(selected(), ElementsAre(0));
    list.SetItemState(-1, 0, LVIS_SELECTED);
    list.SetItemState(2, LVIS_SELECTED | LVIS_FOCUSED, LVIS_SELECTED | LVIS_FOCUSED);
    EXPECT_THAT(selected(), ElementsAre(2));
    EXPECT_EQ(list.GetNextItem(-1, LVNI_FOCUSED), 2);
    list.DeleteAllItems();
    // Deleting the rows leaves the columns and their widths.
    EXPECT_EQ(list.GetColumnWidth(0), 120);
    EXPECT_EQ(list.GetItemCount(), 0);
}

TEST_F(ListCtrlTest, TellsWhatTheUserDoes) {
    open(LVS_SINGLESEL | LVS_EDITLABELS, list);
    for (int row = 0; row != 3; ++row) list.InsertItem(row, ("row " + std::to_string(row)).c_str());

    auto* const header = static_cast<QTreeView*>(list.widget())->header();
    // x 150 lies in the second column, which begins at 120.
    QTest::mouseClick(header->viewport(), Qt::LeftButton, {}, {150, 5});
    EXPECT_EQ(owner.column, 1);
    gui::click(list, at(2));
    gui::doubleClick(list, at(2));
    gui::click(list, at(1), Qt::RightButton); // selects what its menu will be about
    // With a single selection the old row is reported as lost before the new one is reported as
    // gained.
    EXPECT_THAT(owner.log, ElementsAre("+2", "double 2", "-2", "+1"));

    const auto edit = [&](const char* text, Qt::Key end) {
        // Cleared so that the last entry can only come from this edit.
        owner.log.clear();
        CEdit* const field = list.EditLabel(1);
        ASSERT_NE(field, nullptr);
        // Selects the old label, so that the typed text replaces it.
        gui::key(*field, Qt::Key_A, Qt::ControlModifier);
        gui::type(*field, text);
        gui::key(*field, end);
        gui::settle();
        EXPECT_EQ(list.GetEditControl(), nullptr);
    };
    edit("new", Qt::Key_Return);
    EXPECT_EQ(list.GetItemText(1, 0), "new");
    edit("newer", Qt::Key_Escape);
    EXPECT_EQ(owner.log.back(), "gave up");
    owner.takesEdits = false;
    // The owner is told the new text, but its refusal leaves "new" in the row.
    edit("newest", Qt::Key_Return);
    EXPECT_EQ(owner.log.back(), "newest");
    EXPECT_EQ(list.GetItemText(1, 0), "new");
}

TEST_F(ListCtrlTest, NamesFromTheDiskAreReadableAndSurviveEditing) {
    open(LVS_EDITLABELS, list);
    // The d is written as \x64 because a plain d after \xB3 would be read as one more hexadecimal
    // digit.
    const char* const name = "\xC5\x82\xC3\xB3\x64\xC5\xBA";
    list.InsertItem(0, name);
    const QAbstractItemModel* const rows = static_cast<QTreeView*>(list.widget())->model();
    // The model holds real characters, while GetItemText below must give back the same bytes after
    // an edit that changed nothing.
    EXPECT_EQ(rows->index(0, 0).data().toString(), QString::fromUtf8("łódź"));
    CEdit* const field = list.EditLabel(0);
    ASSERT_NE(field, nullptr);
    gui::key(*field, Qt::Key_Return);
    gui::settle();
    EXPECT_EQ(list.GetItemText(0, 0), name);
}

TEST_F(ListCtrlTest, AClickOnTheSelectionLeavesOneRow) {
    open(LVS_EDITLABELS, list);
    // An index beyond the end appends, so the rows keep the order of the names.
    for (const char* name : {"a", "b", "c"}) list.InsertItem(INT_MAX, name);
    list.SetItemState(-1, LVIS_SELECTED, LVIS_SELECTED);
    gui::click(list, at(1));
    EXPECT_THAT(selected(), ElementsAre(1));
    EXPECT_EQ(list.GetEditControl(), nullptr);
}

// The keys of who only points at a row would go into the field.
TEST_F(ListCtrlTest, ASecondClickOnTheNameAloneEditsIt) {
    CImageList pictures;
    pictures.Create(16, 16);
    CBitmap bitmap;
    bitmap.image = QImage(16, 16, QImage::Format_RGB32);
    pictures.Add(&bitmap);
    open(LVS_SINGLESEL | LVS_EDITLABELS, list);
    list.SetImageList(&pictures, LVSIL_SMALL);
    list.InsertItem(0, "brick", 0);
    CWnd other;
    other.Create(nullptr, nullptr, WS_CHILD | WS_VISIBLE, {0, 0, 5, 5}, &owner, 2);
    // With an interval of 1 ms the wait of 50 ms below is long enough to tell that no field will
    // open.
    QApplication::setDoubleClickInterval(1); // after which the field opens

    // at(0) is 5 pixels in, on the 16 pixel picture; 20 further is on the name, and 100 further is
    // past its end but still in the column.
    const CPoint picture = at(0), name = picture + CSize(20, 0), beside = picture + CSize(100, 0);
    const struct {
        CPoint point;
        bool hasFocus, edits;
    } clicks[] = {{name, true, true}, {picture, true, false}, {beside, true, false}, {name, false, false}};
    for (const auto& test : clicks) {
        list.SetFocus();
        // The row is selected beforehand, so each click is a second one; the cases differ only in
        // the point and in who has the focus.
        list.SetItemState(0, LVIS_SELECTED, LVIS_SELECTED);
        if (!test.hasFocus) other.SetFocus();
        gui::click(list, test.point);
        EXPECT_EQ(QTest::qWaitFor([&] { return list.GetEditControl() != nullptr; }, 50), test.edits)
            << test.point.x;
        // Closes the field, so that the next case starts without one.
        if (list.GetEditControl()) gui::key(*list.GetEditControl(), Qt::Key_Escape);
        gui::settle();
    }
}

TEST_F(ListCtrlTest, RowsGoInTheMiddleOfThings) {
    open(LVS_SINGLESEL | LVS_EDITLABELS, list);
    const auto fill = [&] {
        list.DeleteAllItems();
        for (const char* name : {"a", "b", "c", "d"}) list.InsertItem(INT_MAX, name);
        // Last, because emptying the list may itself write to the log.
        owner.log.clear();
    };
    fill();
    list.SetItemState(1, LVIS_SELECTED | LVIS_FOCUSED, LVIS_SELECTED | LVIS_FOCUSED);
    // Index -1 names no row here, unlike in SetItemState, so "b" is still row 1 for the next call.
    list.DeleteItem(-1);
    list.DeleteItem(1);
    EXPECT_THAT(selected(), ElementsAre()); // not the next one
    // The focus stays at index 1, which is now "c".
    EXPECT_EQ(list.GetNextItem(-1, LVNI_FOCUSED), 1);
    EXPECT_THAT(owner.log, ElementsAre("+1", "-1"));

    // A new name goes to the row that it was typed for.
    const auto rename = [&] { gui::type(*list.EditLabel(2), "new"); };
    fill();
    rename();
    // "c" moves from row 2 to row 1 while its field is open, and the name must follow it.
    list.DeleteItem(0);
    gui::key(*list.GetEditControl(), Qt::Key_Return);
    gui::settle();
    EXPECT_THAT(texts(), ElementsAre("b", "new", "d"));
    fill();
    rename();
    // The field goes away together with its row.
    list.DeleteItem(2);
    EXPECT_EQ(list.GetEditControl(), nullptr);
    rename();
    // The row disappears while its new name is being reported, so the accepted text has nowhere to
    // go and must not land on another row.
    owner.meddle = [&] { list.DeleteItem(2); };
    gui::key(*list.GetEditControl(), Qt::Key_Return);
    gui::settle();
    EXPECT_THAT(texts(), ElementsAre("a", "b"));

    // The earlier meddle() still runs here, but only two rows are left and it finds no row 2 to
    // delete.
    list.SetItemState(1, LVIS_SELECTED, LVIS_SELECTED);
    owner.meddle = [&] { list.DeleteAllItems(); };
    // The deleted row is selected, so its loss is reported, and in that report Owner empties the
    // list. DeleteItem has to bear that its row is gone when the call returns.
    list.DeleteItem(1);
    EXPECT_EQ(list.GetItemCount(), 0);
}

TEST_F(ListCtrlTest, DrawsColoursAndPictures) {
    open(0, list);
    // Twice as wide as a picture in the list, so it is cut into two of 16 by 16.
    QImage pictures(32, 16, QImage::Format_RGB32);
    pictures.fill(Qt::blue);
    CBitmap bitmap;
    bitmap.image = pictures;
    CImageList images;
    images.Create(16, 16);
    images.Add(&bitmap);
    list.SetImageList(&images, LVSIL_SMALL);
    list.SetExtendedStyle(LVS_EX_GRIDLINES);
    for (int row = 0; row != 4; ++row) {
        list.InsertItem(row, "Some text");
        list.SetItemText(row, 1, "12");
        list.SetItemData(row, static_cast<UINT_PTR>(row));
    }
    list.SetItemState(1, LVIS_SELECTED, LVIS_SELECTED);
    const QImage shown = gui::picture(list, "list");
    const auto pixel = [&](int row, int x) {
        // The picture is of the whole widget with its header, while rows are measured in client
        // coordinates.
        const QPoint place = list.clientWidget()->mapTo(list.widget(), toQt(CPoint(x, at(row).y)));
        return shown.pixelColor(place);
    };
    EXPECT_EQ(pixel(0, 10), QColor(Qt::blue));
    // x 118 is in the first column but past the text, so the pixel shows the ground: yellow for
    // the row with data 2, white for its neighbour.
    EXPECT_EQ(pixel(2, 118), QColor(255, 255, 0));
    EXPECT_EQ(pixel(3, 118), QColor(Qt::white));
    EXPECT_NE(pixel(1, 190), QColor(Qt::white));
}

// Paints its rows itself, with an edit field in each.
struct PropertyList : CListCtrl {
    DECLARE_MESSAGE_MAP()
public:
    // Keyed by the item's data, not its index. A map does not move its elements when it grows,
    // which matters as each field is a live window.
    std::map<int, CEdit> fields;

    LRESULT OnMeasure(WPARAM, LPARAM measure) {
        reinterpret_cast<MEASUREITEMSTRUCT*>(measure)->itemHeight = 24;
        return TRUE;
    }
    // A field is created when its row is first painted, and is put in place again at every
    // painting, which is how it follows the row when the list scrolls.
    void DrawItem(DRAWITEMSTRUCT* row) override {
        row->hDC->TextOut(row->rcItem.left + 2, row->rcItem.top + 3,
                          GetItemText(static_cast<int>(row->itemID), 0));
        CRect place;
        GetSubItemRect(static_cast<int>(row->itemID), 1, place);
        CEdit& field = fields[static_cast<int>(row->itemData)];
        if (!field.GetSafeHwnd()) field.Create(WS_CHILD | WS_VISIBLE, place, this, 1);
        field.MoveWindow(place);
    }
};
BEGIN_MESSAGE_MAP(PropertyList, CListCtrl)
ON_MESSAGE(WM_MEASUREITEM, &PropertyList::OnMeasure)
END_MESSAGE_MAP()

TEST_F(ListCtrlTest, RowsHoldControls) {
    // The fixture's own list has no window in this test, so at(), texts() and selected() are of no
    // use here.
    PropertyList properties;
    open(LVS_OWNERDRAWFIXED, properties);
    for (int row = 0; row != 30; ++row) {
        properties.InsertItem(row, ("Option " + std::to_string(row)).c_str());
        properties.SetItemData(row, static_cast<UINT_PTR>(row));
    }
    // Painting creates the fields; before it, fields[2] would be an object without a window to
    // type into.
    gui::settle();
    gui::type(properties.fields[2], "typed");
    gui::picture(owner, "properties");
    CRect row, field;
    properties.GetItemRect(2, row);
    EXPECT_EQ(row.Height(), 24);

    properties.Scroll({0, 30});
    gui::settle();
    properties.GetSubItemRect(2, 1, row);
    // The field is measured on the screen and the row in the list, so one must be converted before
    // they compare.
    properties.fields[2].GetWindowRect(field);
    properties.ScreenToClient(field);
    EXPECT_EQ(field, row);
    // Of the 30 rows only those that were painted have a field.
    EXPECT_LT(properties.fields.size(), 20u);

    // The list's ground is not that of its fields.
    properties.SetBkColor(RGB(200, 210, 220));
    properties.SetTextColor(RGB(255, 0, 0));
    const QImage shown = gui::picture(properties);
    const auto pixel = [&](CPoint point) {
        return shown.pixelColor(properties.clientWidget()->mapTo(properties.widget(), toQt(point)));
    };
    // "row" is now the second cell of row 2: 20 to its right is past the last column, and 10 to
    // its left is inside the field.
    EXPECT_EQ(pixel({row.right + 20, row.top}), QColor(200, 210, 220));
    EXPECT_EQ(pixel({row.right - 10, row.CenterPoint().y}), QColor(Qt::white));
    EXPECT_EQ(properties.GetTextColor(), RGB(255, 0, 0));
    EXPECT_EQ(properties.fields[2].widget()->palette().color(QPalette::Text), QColor(Qt::black));
}

// As in a window of messages, which sets the width before there is a scroll bar.
TEST_F(ListCtrlTest, TheNewestRowIsSeenInASingleColumn) {
    owner.Create(nullptr, "Log", WS_OVERLAPPEDWINDOW, {0, 0, 300, 120}, nullptr, 0);
    list.Create(WS_CHILD | WS_VISIBLE | LVS_REPORT | LVS_NOCOLUMNHEADER, {0, 0, 300, 120}, &owner, listId);
    list.InsertColumn(0, "Message");
    list.SetColumnWidth(0, 300);
    gui::show(owner);
    CRect client, newest;
    for (int row = 0; row != 20; ++row) {
        list.InsertItem(row, "A message that is much longer than the window is wide, as they often are");
        // Far more than there is to scroll, so it stops at the end.
        list.Scroll({0, 100000});
        list.GetClientRect(client);
        list.GetItemRect(row, newest);
        EXPECT_LE(newest.bottom, client.bottom) << row;
        // The client area narrows once the rows need a scroll bar, and the only column has to
        // narrow with it, although its width was set to 300.
        EXPECT_EQ(newest.right, client.right) << row;
    }
    gui::settle();
    gui::picture(owner, "log");
    list.GetItemRect(19, newest);
    EXPECT_LE(newest.bottom, client.bottom);
    const QPoint middle = toQt(newest.CenterPoint());
    // The event is sent by hand in place of a mouse that rests on the row.
    QHelpEvent rest(QEvent::ToolTip, middle, list.clientWidget()->mapToGlobal(middle));
    QApplication::sendEvent(list.clientWidget(), &rest);
    EXPECT_TRUE(QToolTip::text().endsWith("as they often are")) << "what is cut off can be read";
    QToolTip::hideText();
    list.InsertColumn(1, "Source", LVCFMT_LEFT, 80);
    // With a second column beside it, the first is back at the width that was set.
    EXPECT_EQ(list.GetColumnWidth(0), 300);
}

TEST_F(ListCtrlTest, ShowsPicturesWithTheirNames) {
    CImageList thumbnails;
    thumbnails.Create(64, 64);
    for (const Qt::GlobalColor color : {Qt::red, Qt::green}) {
        CBitmap bitmap;
        bitmap.image = QImage(64, 64, QImage::Format_RGB32);
        bitmap.image.fill(color);
        thumbnails.Add(&bitmap);
    }
    owner.Create(nullptr, "Materials", WS_OVERLAPPEDWINDOW, {0, 0, 420, 300}, nullptr, 0);
    list.Create(WS_CHILD | WS_VISIBLE | LVS_ICON | LVS_EDITLABELS, {10, 10, 410, 290}, &owner, listId);
    list.SetImageList(&thumbnails, LVSIL_NORMAL);
    for (int item = 0; item != 40; ++item)
        list.InsertItem(item, ("floor_tiles_worn_" + std::to_string(item)).c_str(), item % 2);
    gui::show(owner);

    CRect first, second, below;
    list.GetItemRect(0, first);
    list.GetItemRect(1, second);
    EXPECT_EQ(second.left, first.right);
    // Counts the items in the first line. The loop ends on the first item of the second line,
    // whose rectangle stays in "below" and gives the height of an item further down.
    int across = 1;
    while (list.GetItemRect(across, below) && below.top == first.top) ++across;
    EXPECT_GT(across, 2);
    // A page is made of whole lines.
    EXPECT_EQ(list.GetCountPerPage() % across, 0);
    const auto middle = [&](int item) {
        CRect place;
        list.GetItemRect(item, place);
        return place.CenterPoint();
    };
    const QImage shown = gui::picture(list, "icons");
    EXPECT_EQ(shown.pixelColor(list.clientWidget()->mapTo(list.widget(), toQt(middle(1)))),
              QColor(Qt::green));

    gui::click(list, middle(1));
    gui::key(list, Qt::Key_Down);
    gui::key(list, Qt::Key_Right);
    // Down goes from 1 to across + 1, and Right one further.
    EXPECT_THAT(selected(), ElementsAre(across + 2));
    gui::click(list, middle(0), Qt::LeftButton, Qt::ControlModifier);
    EXPECT_THAT(selected(), ElementsAre(0, across + 2));
    owner.log.clear();
    gui::doubleClick(list, middle(across));
    EXPECT_EQ(owner.log.back(), "double " + std::to_string(across));
    // The frame spans two items across and two down: with 5 in a line that is 0, 1, 5 and 6.
    gui::drag(list, middle(0), middle(across + 1)); // all in between
    EXPECT_THAT(selected(), ElementsAre(0, 1, across, across + 1));
    gui::picture(list, "icons-selected");

    // Must come before the hit tests, which look at the visible area.
    EXPECT_TRUE(list.EnsureVisible(39));
    EXPECT_EQ(list.HitTest(middle(39)), 39);
    // One item's height below the last item there is nothing, hence -1.
    EXPECT_EQ(list.HitTest(middle(39) + CSize(0, below.Height())), -1);
    CEdit* const field = list.EditLabel(39);
    ASSERT_TRUE(field);
    gui::picture(list, "icons-edited");
    gui::type(*field, "wall");
    gui::key(*field, Qt::Key_Return);
    gui::settle();
    EXPECT_EQ(list.GetItemText(39, 0), "wall");

    // LVS_ICON is zero, so there is no style to take away.
    list.ModifyStyle(0, LVS_REPORT); // as a list, with its selection
    gui::settle();
    gui::picture(list, "icons-as-list");
    EXPECT_EQ(list.GetSelectedCount(), 4);
    list.GetItemRect(1, below);
    // Lower than the 64 pixel thumbnails, so the list no longer makes room for them.
    EXPECT_LT(below.Height(), 40);
}

} // namespace
