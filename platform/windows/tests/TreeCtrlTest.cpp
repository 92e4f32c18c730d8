/*
 * Checks the tree control by clicking and typing as a user would and comparing the rows, the
 * selection and the notifications its parent received. Owner is that parent: it writes selections,
 * foldings and finished edits to a log, and its flags make it refuse things. After its own
 * handlers it calls meddle, with which a test can delete items or the control in the middle of a
 * notification. The fixture builds a small folded tree for each test, and its helpers list the
 * unfolded rows and find points to click.
 */
#include "platform/windows/TreeCtrl.h"

#include "platform/windows/ImageList.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/tests/Gui.h"

#include <gmock/gmock.h>

#include <QAbstractScrollArea>
#include <QScrollBar>
#include <functional>
#include <set>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

enum { treeId = 103 };

class Owner : public CWnd {
    DECLARE_MESSAGE_MAP()

public:
    CTreeCtrl tree;
    // Shows for which items the tree wanted a text, and so how much work it did.
    std::set<HTREEITEM> askedFor;
    std::vector<std::string> log;
    // The first forbids unfolding and editing until it is reset. The second turns down one edited
    // label and clears itself.
    bool refuses = false, editsAgain = false;

    std::function<void(const NMHDR&)> meddle = [](const NMHDR&) {}; // in the middle of each notification

    BOOL OnNotify(WPARAM wParam, LPARAM lParam, LRESULT* result) override {
        // The map's handlers come first, so the log is already written when meddle changes the
        // tree.
        const BOOL handled = CWnd::OnNotify(wParam, lParam, result);
        meddle(*reinterpret_cast<NMHDR*>(lParam));
        return handled;
    }

    std::string name(const TVITEM& item) {
        return item.hItem ? tree.GetItemText(item.hItem).GetString() : "none";
    }

    void OnGetText(NMHDR* header, LRESULT*) {
        auto* const info = reinterpret_cast<NMTVDISPINFO*>(header);
        askedFor.insert(info->item.hItem);
        // The text is kept in the notification's own structure, because pszText must still point
        // to it after the handler has returned. Item data 205 gives "entity 205".
        info->text.Format("entity %d", static_cast<int>(info->item.lParam));
        info->item.pszText = info->text;
    }
    void OnSelect(NMHDR* header, LRESULT*) {
        auto* const change = reinterpret_cast<NMTREEVIEW*>(header);
        log.push_back(name(change->itemOld) + " > " + name(change->itemNew));
    }
    // A result other than 0 forbids the change.
    void OnExpanding(NMHDR*, LRESULT* result) { *result = refuses; }
    void OnExpanded(NMHDR* header, LRESULT*) {
        auto* const change = reinterpret_cast<NMTREEVIEW*>(header);
        log.push_back((change->action == TVE_EXPAND ? "open " : "close ") + name(change->itemNew));
    }
    void OnBeginEdit(NMHDR*, LRESULT* result) {
        // The field exists by now, so the handler can replace the text that the user starts with.
        if (!refuses) tree.GetEditControl()->SetWindowText("bare");
        *result = refuses;
    }
    void OnEndEdit(NMHDR* header, LRESULT* result) {
        auto* const info = reinterpret_cast<NMTVDISPINFO*>(header);
        // No text means that the user cancelled the edit.
        log.push_back(info->item.pszText ? info->item.pszText : "gave up");
        *result = !editsAgain;
        // The flag is cleared before editing starts again, so the next label is accepted. The new
        // edit begins while the notification of the old one is still being handled.
        if (std::exchange(editsAgain, false)) tree.EditLabel(info->item.hItem);
    }
};
BEGIN_MESSAGE_MAP(Owner, CWnd)
ON_NOTIFY(TVN_GETDISPINFO, treeId, &Owner::OnGetText)
ON_NOTIFY(TVN_SELCHANGED, treeId, &Owner::OnSelect)
ON_NOTIFY(TVN_ITEMEXPANDING, treeId, &Owner::OnExpanding)
ON_NOTIFY(TVN_ITEMEXPANDED, treeId, &Owner::OnExpanded)
ON_NOTIFY(TVN_BEGINLABELEDIT, treeId, &Owner::OnBeginEdit)
ON_NOTIFY(TVN_ENDLABELEDIT, treeId, &Owner::OnEndEdit)
END_MESSAGE_MAP()

struct TreeCtrlTest : testing::Test {
    TreeCtrlTest() {
        owner.Create(nullptr, "Tree", WS_OVERLAPPEDWINDOW, {0, 0, 260, 300}, nullptr, 0);
        tree.Create(WS_CHILD | WS_VISIBLE | TVS_HASBUTTONS | TVS_EDITLABELS, {5, 5, 255, 295}, &owner,
                    treeId);
        level = tree.InsertItem("Level");
        room = tree.InsertItem("Room", level);
        table = tree.InsertItem("table", room);
        // TVI_FIRST puts it before "table", although it is inserted later.
        chair = tree.InsertItem("Chair", room, TVI_FIRST);
        portal = tree.InsertItem("Portal", level);
        gui::show(owner);
        // Whatever was reported during the setup must not show up in the tests' expectations.
        owner.log.clear();
    }
    std::vector<std::string> visible() {
        std::vector<std::string> texts;
        for (HTREEITEM item = tree.GetRootItem(); item; item = tree.GetNextVisibleItem(item))
            texts.push_back(tree.GetItemText(item).GetString());
        return texts;
    }
    // Tries the middle of the row pixel by pixel from the left until the hit test names the part.
    // The point returned lies 3 pixels further in, away from the edge. The item must be unfolded,
    // or it has no row.
    CPoint at(HTREEITEM item, UINT part) {
        CRect row;
        EXPECT_TRUE(tree.GetItemRect(item, row, FALSE));
        for (CPoint point(0, row.CenterPoint().y); point.x < row.right; ++point.x) {
            UINT flags = 0;
            if (tree.HitTest(point, &flags) == item && flags & part) return {point.x + 3, point.y};
        }
        ADD_FAILURE() << "no such part " << part;
        return {};
    }

    Owner owner;
    CTreeCtrl& tree = owner.tree;
    HTREEITEM level, room, table, chair, portal;
};

TEST_F(TreeCtrlTest, UnfoldsForTheUser) {
    EXPECT_THAT(visible(), ElementsAre("Level"));
    // The button unfolds without selecting, so the first selection logged below starts from
    // "none".
    gui::click(tree, at(level, TVHT_ONITEMBUTTON));
    EXPECT_THAT(visible(), ElementsAre("Level", "Room", "Portal"));
    gui::doubleClick(tree, at(room, TVHT_ONITEMLABEL));
    // The room is open already, so the key moves on to its first child.
    gui::key(tree, Qt::Key_Right);
    EXPECT_EQ(tree.GetSelectedItem(), chair);
    gui::key(tree, Qt::Key_Down);
    EXPECT_THAT(visible(), ElementsAre("Level", "Room", "Chair", "table", "Portal"));
    EXPECT_THAT(owner.log,
                ElementsAre("open Level", "none > Room", "open Room", "Room > Chair", "Chair > table"));
    EXPECT_EQ(tree.GetPrevVisibleItem(portal), table);

    owner.log.clear();
    // A selected item may not vanish in a folded branch, so the selection moves up to the level.
    // Folding by code is not logged as "close", unlike folding by the user.
    tree.Expand(level, TVE_COLLAPSE); // with the selection inside
    EXPECT_EQ(tree.GetSelectedItem(), level);
    EXPECT_THAT(owner.log, ElementsAre("table > Level"));
    // The refusal stops the key, yet SelectItem below still unfolds the parents.
    owner.refuses = true;
    gui::key(tree, Qt::Key_Right);
    EXPECT_THAT(visible(), ElementsAre("Level"));
    tree.SelectItem(chair); // unfolds what it is in
    EXPECT_THAT(visible(), ElementsAre("Level", "Room", "Chair", "table", "Portal"));
}

TEST_F(TreeCtrlTest, ItemsComeAndGo) {
    tree.SelectItem(table);
    owner.log.clear();
    tree.InsertItem("lamp", room, chair);
    tree.SortChildren(room);
    EXPECT_THAT(visible(), ElementsAre("Level", "Room", "Chair", "lamp", "table", "Portal"));
    EXPECT_EQ(tree.GetSelectedItem(), table);
    // The last child is gone, so the selection falls back to the sibling before it.
    tree.DeleteItem(table);
    EXPECT_THAT(owner.log, ElementsAre("table > lamp"));
    // Takes the lamp and the chair along, and with them the selection, which goes to the next
    // sibling. Level and Portal remain.
    tree.DeleteItem(room);
    EXPECT_EQ(tree.GetSelectedItem(), portal);
    EXPECT_EQ(tree.GetCount(), 2);
    // Drawing after a deletion would show up rows that still refer to deleted items. It is done
    // again below with an empty tree.
    gui::picture(owner);
    tree.DeleteAllItems();
    EXPECT_EQ(tree.GetRootItem(), nullptr);
    gui::picture(owner);
}

TEST_F(TreeCtrlTest, HandlersMayDeleteWhatTheyHearOf) {
    // Pairs a notification with something that causes it. In each case the handler empties the
    // tree while the control is still busy with the item.
    const std::pair<UINT, std::function<void()>> cases[] = {
        {TVN_SELCHANGED, [&] { tree.DeleteItem(level); }},
        {TVN_ITEMEXPANDING, [&] { gui::key(tree, Qt::Key_Left); }},
        {TVN_ITEMEXPANDED, [&] { gui::key(tree, Qt::Key_Left); }},
        {NM_DBLCLK, [&] { gui::doubleClick(tree, at(level, TVHT_ONITEMLABEL)); }},
        {TVN_ENDLABELEDIT,
         [&] {
             tree.EditLabel(level);
             gui::type(*tree.GetEditControl(), "renamed");
             gui::key(*tree.GetEditControl(), Qt::Key_Return);
         }},
    };
    for (const auto& [code, act] : cases) {
        // The last round's function refers to a variable that ended with that round, so it has to
        // go before the tree sends anything again.
        owner.meddle = [](const NMHDR&) {};
        tree.DeleteAllItems();
        level = tree.InsertItem("Level");
        tree.InsertItem("Room", level);
        tree.Expand(level, TVE_EXPAND);
        tree.SelectItem(level);
        gui::settle();
        bool done = false;
        owner.meddle = [&](const NMHDR& header) {
            // Marked as done before deleting, as the deletion may send the same notification
            // again.
            if (header.code != code || std::exchange(done, true)) return;
            tree.DeleteAllItems();
            tree.InsertItem("new"); // often where the old one was
        };
        act();
        gui::settle();
        EXPECT_TRUE(done) << int(code);
        EXPECT_THAT(visible(), ElementsAre("new")) << int(code);
    }

    // One that selects again what is being deleted does not keep it.
    const HTREEITEM item = tree.GetRootItem();
    tree.InsertItem("other");
    tree.SelectItem(item);
    // Deleting the selected item moves the selection to "other", and this moves it straight back.
    // The tree must end with no selection rather than with a handle to a deleted item.
    owner.meddle = [&](const NMHDR& header) {
        if (header.code == TVN_SELCHANGED && tree.GetSelectedItem() != item) tree.SelectItem(item);
    };
    tree.DeleteItem(item);
    owner.meddle = [](const NMHDR&) {};
    EXPECT_EQ(tree.GetSelectedItem(), nullptr);

    // Deletes itself with its window, so it must come from new. Destroying it in the notification
    // ends the object while its EditLabel is still running, which must then return null.
    struct Brief : CTreeCtrl {
        void PostNcDestroy() override { delete this; }
    };
    auto* const brief = new Brief;
    // Another id than the fixture's tree, so Owner's mapped handlers ignore it. Only meddle hears
    // of it.
    brief->Create(WS_CHILD | WS_VISIBLE, {5, 5, 255, 295}, &owner, treeId + 1);
    owner.meddle = [&](const NMHDR& header) {
        if (header.code == TVN_BEGINLABELEDIT) brief->DestroyWindow();
    };
    EXPECT_EQ(brief->EditLabel(brief->InsertItem("Level")), nullptr);
}

TEST_F(TreeCtrlTest, ManyItemsAreNoBurden) {
    for (int i = 0; i != 1000; ++i) {
        const HTREEITEM group = tree.InsertItem(LPSTR_TEXTCALLBACK, level);
        tree.Expand(group, TVE_EXPAND);
        // Entry 5 of group 2 gets 205, a number of its own from which its text is made.
        for (int j = 0; j != 100; ++j)
            tree.SetItemData(tree.InsertItem(LPSTR_TEXTCALLBACK, group), 100u * i + j);
    }
    tree.Expand(level, TVE_EXPAND);
    gui::picture(owner);
    // Over 100,000 items exist, but only those near the visible rows may be asked for their text.
    EXPECT_LT(owner.askedFor.size(), 60u);
    owner.askedFor.clear();
    const HTREEITEM last = tree.GetPrevSiblingItem(tree.GetNextSiblingItem(portal));
    EXPECT_EQ(last, portal);
    HTREEITEM item = portal;
    // The groups were added after Portal, so 900 steps from there lead to the last but one
    // hundred, which is far out of view.
    for (int i = 0; i != 900; ++i) item = tree.GetNextSiblingItem(item);
    tree.EnsureVisible(tree.GetChildItem(item));
    gui::picture(owner);
    EXPECT_TRUE(owner.askedFor.contains(tree.GetChildItem(item)));
    EXPECT_LT(owner.askedFor.size(), 120u);
}

// It brings a horizontal bar, which may cover it.
TEST_F(TreeCtrlTest, OneLongNameAmongShortOnesIsLaidOutAtEveryPlace) {
    const std::string longName(100, 'x');
    for (int i = 0; i != 40; ++i) tree.InsertItem(i == 20 ? longName.c_str() : "short", level);
    tree.Expand(level, TVE_EXPAND);
    gui::settle();
    QScrollBar& bar = *qobject_cast<QAbstractScrollArea*>(tree.widget())->verticalScrollBar();
    // Makes sure that the loop has more than 40 places to try.
    ASSERT_GT(bar.maximum(), 200);
    for (int place = 0; place <= bar.maximum(); place += 5) {
        bar.setValue(place);
        gui::settle();
        // Folds the room at one place and unfolds it at the next, so the rows are laid out anew
        // everywhere.
        tree.Expand(room, TVE_TOGGLE);
        gui::settle();
    }
}

TEST_F(TreeCtrlTest, LabelsAreEditedInPlace) {
    tree.SelectItem(room);
    owner.log.clear();
    gui::key(tree, Qt::Key_F2);
    CEdit* field = tree.GetEditControl();
    ASSERT_NE(field, nullptr);
    gui::settle();
    gui::picture(owner, "treeedit");
    CString text;
    field->GetWindowText(text);
    EXPECT_EQ(text, "bare");
    // The first Return is turned down: the item stays "Room" and the handler opens a field again.
    owner.editsAgain = true;
    gui::type(*field, "bad name");
    gui::key(*field, Qt::Key_Return);
    gui::settle();
    EXPECT_THAT(owner.log, ElementsAre("bad name"));
    EXPECT_EQ(tree.GetItemText(room), "Room");
    // Asked for anew, since the first edit is over and its pointer may no longer be used.
    field = tree.GetEditControl();
    ASSERT_NE(field, nullptr); // opened again by the handler
    gui::type(*field, "Hall");
    // Losing the focus accepts the text, just as Return does.
    tree.GetParent()->SetFocus();
    EXPECT_EQ(tree.GetItemText(room), "Hall");

    ASSERT_NE(tree.EditLabel(room), nullptr);
    gui::key(*tree.GetEditControl(), Qt::Key_Escape);
    EXPECT_EQ(owner.log.back(), "gave up");
    ASSERT_NE(tree.EditLabel(room), nullptr);
    // An edit cannot outlast its item, so the field goes with it.
    tree.DeleteItem(room);
    EXPECT_EQ(tree.GetEditControl(), nullptr);
    owner.refuses = true;
    EXPECT_EQ(tree.EditLabel(level), nullptr);
}

TEST_F(TreeCtrlTest, ShowsStateImagesAndMarks) {
    const auto make = [](CImageList& list, int width, QColor color) {
        CBitmap bitmap;
        // Twice the width of one image, so that one bitmap fills two places of the list.
        bitmap.image = QImage(width * 2, 16, QImage::Format_RGB32);
        bitmap.image.fill(color);
        list.Create(width, 16);
        list.Add(&bitmap);
    };
    CImageList images, states;
    make(images, 16, Qt::blue);
    make(states, 8, Qt::green);
    tree.SetImageList(&images, TVSIL_NORMAL);
    tree.SetImageList(&states, TVSIL_STATE);
    tree.Expand(level, TVE_EXPAND);
    tree.Expand(room, TVE_EXPAND);
    tree.SetItemImage(room, 0, 0);
    // State images count from 1, as 0 stands for none. The mask limits the change to the image and
    // bold, so the room stays unfolded.
    tree.SetItemState(room, INDEXTOSTATEIMAGEMASK(1) | TVIS_BOLD, TVIS_STATEIMAGEMASK | TVIS_BOLD);
    tree.SelectItem(level);
    tree.SelectDropTarget(portal);
    const QImage shown = gui::picture(tree, "tree");
    // The picture shows the whole widget while hit tests count from the client area, so points are
    // converted first.
    const auto pixel = [&](CPoint point) {
        return shown.pixelColor(tree.clientWidget()->mapTo(tree.widget(), toQt(point)));
    };
    EXPECT_EQ(pixel(at(room, TVHT_ONITEMSTATEICON)), QColor(Qt::green));
    EXPECT_EQ(pixel(at(room, TVHT_ONITEMICON)), QColor(Qt::blue));
    EXPECT_EQ(tree.GetItemState(room, TVIS_STATEIMAGEMASK | TVIS_BOLD), INDEXTOSTATEIMAGEMASK(1) | TVIS_BOLD);
}

} // namespace
