/*
 * Drives the hierarchy pane with simulated mouse and keys and compares what the tree shows with
 * the level of the open document. Helpers add entities straight to the level, and the observers
 * are then notified so that the tree takes them in. Places of rows come from placeOf(), which
 * scrolls and settles first. The random tests repeat drags, renames and undo, and check after a
 * step that tree and level agree or that messages still reach their receivers. The last test
 * bounds the time for ten thousand entities.
 */
#include "kavro/framework/Contributions.h"
#include "kavro/framework/tests/Editor.h"
#include "kavro/panes/HierarchyView.h"
#include "kavro/panes/Panes.h"
#include "kavro/properties/PropertySheets.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityTrigger.h"
#include "scenedoc/entities/LevelEntityWaypoint.h"
#include "scenedoc/fsm/FSM.h"
#include "testkit/Random.h"

#include <gmock/gmock.h>

#include <ctime>

using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

// The comma expression runs both registrations while globals are initialised, before a test asks
// the frame for its pane; the variable itself is only there to hold that call.
const bool added =
    (KV_addPanes(KV_Contributions::instance()), KV_addPropertySheets(KV_Contributions::instance()), true);

class HierarchyTest : public EditorTest {
protected:
    // A click then selects one entity without its children. SelectsWithMouseAndKeys turns the mode
    // on for the folded Shelf.
    HierarchyTest() { document()->setAutoSelectChildren(false); }

    static MFC_HierarchyView& pane() { return dynamic_cast<MFC_HierarchyView&>(*frame().getHierarchyPane()); }
    static MFC_HierarchyTree& tree() { return pane().accessTree(); }
    static KV_LevelEntity* entity(const char* path) {
        return const_cast<KV_LevelEntity*>(document()->accessLevel()->mapNameToObject(path));
    }
    // Leaves the observers alone, so that several entities can be added before the tree is told;
    // the caller has to call notifyDocObservers() before looking at the new rows.
    static KV_LevelEntityWaypoint* add(const char* name, KV_LevelEntity* parent) {
        auto* const made = R_new<KV_LevelEntityWaypoint>();
        made->setDocument(document()->getDocument());
        made->setName(name, true);
        parent->add(made, false);
        return made;
    }
    // Makes the prefab and then its content, below which the prefab's entities hang, and notifies
    // the observers itself, unlike add().
    static KV_LevelEntity* addPrefab(const char* name, KV_LevelEntity* parent) { // its content
        auto* const made = R_new<KV_LevelEntityPrefab>();
        made->setDocument(document()->getDocument());
        made->setName(name, true);
        parent->add(made, false);
        KV_LevelEntity* const content = made->createPrefabContent();
        document()->notifyDocObservers(nullptr);
        return content;
    }
    static std::vector<std::string> below(KV_LevelEntity* parent) {
        std::vector<std::string> names;
        for (HTREEITEM item = tree().GetChildItem(tree().findItem(parent)); item;
             item = tree().GetNextSiblingItem(item))
            names.emplace_back(tree().GetItemText(item));
        return names;
    }
    static std::vector<std::string> selected() {
        std::vector<std::string> names;
        for (const KV_LevelEntity* one : document()->accessSelection()->getEntities())
            names.emplace_back(one->getName());
        return names;
    }
    // Settling lets the scrolling finish before the rectangle is read. The point lies 4 to the
    // right of the label's left edge, halfway down, so a label from x 40 gives 44. It holds only
    // until the tree scrolls or unfolds again.
    static CPoint placeOf(KV_LevelEntity* one) {
        pane().revealEntity(one);
        gui::settle();
        CRect label;
        tree().GetItemRect(tree().findItem(one), label, TRUE);
        return {label.left + 4, label.CenterPoint().y};
    }
    static void click(const char* path, Qt::KeyboardModifiers modifiers = {}) {
        gui::click(tree(), placeOf(entity(path)), Qt::LeftButton, modifiers);
    }
    // What F2 would rename.
    static std::string caret() { return tree().GetItemText(tree().GetSelectedItem()).GetString(); }
    static void undo() { modes().executeCommand("KV_UndoCommand"); }
};

TEST_F(HierarchyTest, FollowsTheLevel) {
    KV_LevelEntity* const hall = entity("::Hall");
    const std::vector<std::string> before = below(hall);
    EXPECT_EQ(before.size(), hall->getChildren().size());
    pane().revealEntity(entity("::Store::Door"));
    document()->accessSelection()->add(entity("::Store::Door"));
    gui::settle();
    gui::picture(frame(), "editor with tree");
    gui::picture(pane(), "tree");

    KV_LevelEntity* const first = add("Zebra", hall);
    add("Inside", first);
    KV_LevelEntity* const brief = add("Brief", first);
    // Brief is made and deleted without a notification in between, so the tree must not keep it or
    // touch it afterwards: the hall gains one row for Zebra, and Inside stands alone below that.
    first->remove(brief);
    R_delete(brief);
    document()->notifyDocObservers(nullptr);
    EXPECT_EQ(below(hall).size(), before.size() + 1);
    EXPECT_THAT(below(first), ElementsAre("Inside"));

    entity("::Store")->add(first, true); // it moves with all that it holds
    // No notification has come yet, and still the row has to be gone from the hall.
    EXPECT_EQ(below(hall), before);
    document()->notifyDocObservers(nullptr);
    EXPECT_THAT(below(first), ElementsAre("Inside"));
    first->getParent()->remove(first);
    R_delete(first); // before anybody looks at the tree again
    gui::settle();
    EXPECT_EQ(below(hall), before);
    close();
    EXPECT_EQ(tree().GetCount(), 0);
}

TEST_F(HierarchyTest, SortsByKindOrByName) {
    KV_LevelEntity* const parent = add("Shelf", document()->accessLevel());
    auto* const trigger = R_new<KV_LevelEntityTrigger>(); // a kind that stands before waypoints
    trigger->setName("Z", true);
    parent->add(trigger, false);
    for (const char* const name : {"b", "C", "a"}) add(name, parent);
    document()->notifyDocObservers(nullptr);
    // By kind the trigger Z comes first, and the waypoints follow by name without regard to case.
    // In plain byte order C would stand before a.
    EXPECT_THAT(below(parent), ElementsAre("Z", "a", "b", "C"));
    tree().sortByName(true);
    EXPECT_THAT(below(parent), ElementsAre("a", "b", "C", "Z"));
    tree().sortByName(false);
}

TEST_F(HierarchyTest, SelectsWithMouseAndKeys) {
    click("::Store::Door");
    EXPECT_THAT(selected(), ElementsAre("Door"));
    click("::Hall::DoorTrigger", Qt::ControlModifier);
    EXPECT_THAT(selected(), UnorderedElementsAre("Door", "DoorTrigger"));
    const CPoint door = placeOf(entity("::Store::Door"));
    // Control is down at the press and up at the release. The press decides, so Door leaves the
    // selection instead of becoming the only one.
    gui::press(tree(), door, Qt::LeftButton, Qt::ControlModifier);
    gui::release(tree(), door); // a moment after the key
    EXPECT_THAT(selected(), ElementsAre("DoorTrigger"));
    click("::player");
    EXPECT_THAT(selected(), ElementsAre());
    CRect rows;
    tree().GetClientRect(rows);
    gui::click(tree(), {rows.right - 4, placeOf(entity("::Store::Door")).y});
    EXPECT_THAT(selected(), ElementsAre("Door")) << "a click beside its name";

    KV_LevelEntity* const parent = add("Shelf", document()->accessLevel());
    for (const char* const name : {"a", "b", "c", "d"}) add(name, parent);
    document()->notifyDocObservers(nullptr);
    click("::Shelf::a");
    // The range runs from a, clicked last, to c. Down then leaves c for d alone, and Up with Shift
    // starts a new range at d, giving c and d.
    click("::Shelf::c", Qt::ShiftModifier);
    EXPECT_THAT(selected(), UnorderedElementsAre("a", "b", "c"));
    gui::key(tree(), Qt::Key_Down);
    EXPECT_THAT(selected(), ElementsAre("d"));
    gui::key(tree(), Qt::Key_Up, Qt::ShiftModifier);
    EXPECT_THAT(selected(), UnorderedElementsAre("c", "d"));
    click("::Shelf::c");
    EXPECT_THAT(selected(), ElementsAre("c")) << "a click on the selection leaves one";

    document()->setAutoSelectChildren(true);
    tree().Expand(tree().findItem(parent), TVE_COLLAPSE);
    click("::Shelf");
    // The children are selected although the folded item hides them, and this second click with
    // Shift, on the same row, must not drop them.
    click("::Shelf", Qt::ShiftModifier);
    EXPECT_THAT(selected(), UnorderedElementsAre("Shelf", "a", "b", "c", "d"));

    // An entity named 7 is there for a search by typed letters to find. The keypad's 7 is a
    // shortcut, so the caret has to stay on Shelf, also when the key repeats.
    add("7", document()->accessLevel());
    document()->notifyDocObservers(nullptr);
    QTest::keyPress(tree().widget(), Qt::Key_7, Qt::KeypadModifier); // shows or hides something
    gui::key(tree(), Qt::Key_7, Qt::KeypadModifier);                 // still the same press
    EXPECT_EQ(caret(), "Shelf");
}

TEST_F(HierarchyTest, OpensTheSheetOfWhatIsClickedTwice) {
    // Finds the sheet by its title among the visible windows, so one that is closed or hidden
    // counts as absent.
    const auto openSheet = [] {
        for (QWidget* window : QApplication::topLevelWidgets())
            if (window->isVisible() && window->windowTitle().startsWith("Entity Properties")) return window;
        return static_cast<QWidget*>(nullptr);
    };
    const CPoint door = placeOf(entity("::Store::Door"));
    gui::click(tree(), door);
    gui::doubleClick(tree(), door);
    gui::settle();
    ASSERT_NE(openSheet(), nullptr);
    openSheet()->close();
    ASSERT_EQ(openSheet(), nullptr);
    frame().SetActiveWindow();
    tree().SetFocus();
    gui::settle();
    gui::key(tree(), Qt::Key_Return);
    gui::settle();
    EXPECT_NE(openSheet(), nullptr);
    openSheet()->close();

    // The player cannot be selected. What the mouse was over last is nobody's business here.
    const CPoint player = placeOf(entity("::player"));
    frame().SetActiveWindow();
    view().SetFocus();
    (void)picture();
    // Puts the mouse over the lamp so that the document has an active entity. A double click or
    // Return on the player must not open the sheet of that one instead.
    gui::move(view(), EditorTest::placeOf(M_Vector3d(0, 2.95, -4))); // the lamp
    ASSERT_NE(document()->getActiveEntity(), nullptr);
    gui::click(tree(), player);
    gui::doubleClick(tree(), player);
    gui::key(tree(), Qt::Key_Return);
    gui::settle();
    EXPECT_EQ(openSheet(), nullptr);

    click("::Store::Door");
    gui::key(tree(), Qt::Key_Return);
    gui::settle();
    EXPECT_NE(openSheet(), nullptr);
    close();
    EXPECT_EQ(openSheet(), nullptr);
}

TEST_F(HierarchyTest, RenamesInPlace) {
    KV_LevelEntity* const door = entity("::Store::Door");
    document()->SetModifiedFlag(FALSE);
    // Expects the field to be open or about to open, and waits for it. Control and A select the
    // old name, so that typing replaces it.
    const auto rename = [](const char* name) {
        gui::settle();
        CEdit* const field = tree().GetEditControl();
        ASSERT_NE(field, nullptr);
        gui::key(*field, Qt::Key_A, Qt::ControlModifier);
        gui::type(*field, name);
        gui::key(*field, Qt::Key_Return);
        gui::settle();
    };
    click("::Store::Door");
    gui::key(tree(), Qt::Key_F2);
    const testkit::Messages messages;
    rename("no blanks");
    EXPECT_EQ(messages.texts.size(), 1u);
    EXPECT_EQ(door->getName(), "Door");
    rename("Gate"); // the field is open again
    EXPECT_EQ(door->getName(), "Gate");
    EXPECT_TRUE(document()->IsModified());
    undo();
    EXPECT_EQ(door->getName(), "Door");

    // From the menu it is the one under the mouse, also of several that are selected.
    click("::Store::Door");
    click("::Hall::DoorTrigger", Qt::ControlModifier);
    // Has to be set before the click, which is what opens the menu.
    whenMenu("Rename");
    gui::click(tree(), placeOf(door), Qt::RightButton);
    rename("Gate");
    EXPECT_EQ(door->getName(), "Gate");
    undo();

    // By key it is the one with the keyboard, wherever the mouse is.
    gui::show(frame()); // without a display nobody else gives the focus back
    click("::Store::Door");
    whenMenu("Rename");
    gui::key(tree(), Qt::Key_F10, Qt::ShiftModifier);
    rename("Gate");
    EXPECT_EQ(door->getName(), "Gate");
    undo();
    EXPECT_FALSE(tree().canEditLabel(tree().GetRootItem()));

    KV_LevelEntity* const part = add("Part", addPrefab("Prefab", document()->accessLevel()));
    auto* const prefab = static_cast<KV_LevelEntityPrefab*>(entity("::Prefab"));
    document()->notifyDocObservers(nullptr);
    // What lies inside a prefab can be renamed only while the prefab is editable; the prefab
    // itself can be renamed either way.
    for (const bool isOpen : {true, false}) {
        prefab->setEditable(isOpen);
        EXPECT_EQ(tree().canEditLabel(tree().findItem(part)), isOpen);
        EXPECT_TRUE(tree().canEditLabel(tree().findItem(prefab)));
    }
}

TEST_F(HierarchyTest, DragsTheSelectionBelowAnotherEntity) {
    KV_LevelEntity* const one = add("One", document()->accessLevel());
    KV_LevelEntity* const two = add("Two", document()->accessLevel());
    KV_LevelEntity* const target = entity("::Hall::DoorTrigger");
    document()->notifyDocObservers(nullptr);
    // Taken before from, since unfolding the hall may shift the rows of One and Two.
    const CPoint to = placeOf(target); // unfolds what it is in
    click("::One");
    click("::Two", Qt::ControlModifier);
    const CPoint from = placeOf(one);
    // Two is in the selection and is also the target, so the drag is refused as a whole: One does
    // not move either, and both stay selected.
    gui::drag(tree(), from, placeOf(two)); // nothing hangs below itself
    EXPECT_EQ(one->getParent(), document()->accessLevel());
    EXPECT_THAT(selected(), UnorderedElementsAre("One", "Two"));
    gui::drag(tree(), from, to);
    EXPECT_THAT(below(target), ElementsAre("One", "Two"));
    EXPECT_THAT(selected(), UnorderedElementsAre("One", "Two"));
    // Both entities moved in one step, and the refused drag left none.
    EXPECT_EQ(document()->getUndoStack()->getStepCount(), 1);
    EXPECT_EQ(caret(), "Two");
    undo();
    EXPECT_EQ(one->getParent(), document()->accessLevel());
    EXPECT_THAT(below(target), ElementsAre());
    EXPECT_EQ(caret(), "Two");

    // What is deleted gives the keyboard to its neighbour, until it comes back or the user moves on.
    for (const bool moves : {false, true}) {
        click("::Two");
        // Only unhooked, not deleted, so the same entity can come back and be recognised.
        document()->accessLevel()->remove(two);
        document()->notifyDocObservers(nullptr);
        EXPECT_NE(caret(), "Two");
        if (moves) click("::One");
        document()->accessLevel()->add(two, false);
        document()->notifyDocObservers(nullptr);
        EXPECT_EQ(caret(), moves ? "One" : "Two");
    }
}

// A prefab may be placed anywhere.
TEST_F(HierarchyTest, MessagesFollowIntoAPrefabAndBack) {
    KV_LevelEntity* const content = addPrefab("Gate", entity("::Hall"));
    KV_LevelEntity* const trigger = entity("::Hall::DoorTrigger");
    // A set, so repeated receivers count once and the names come in byte order: the colons of
    // ::Store::Door stand before the t of this.
    const auto receivers = [&] {
        std::set<std::string> names;
        trigger->accessFSM()->forEachMessage(
            [&](E_FSM::Message& message) { names.insert(message.getReceiver().c_str()); });
        return names;
    };
    EXPECT_THAT(receivers(), ElementsAre("::Store::Door", "this"));
    click("::Store::Door");
    click("::Hall::DoorTrigger", Qt::ControlModifier);
    const CPoint to = placeOf(content);
    // Door and its trigger move together. Both then hang below the prefab's content, so the
    // receiver is written from their common parent as parent::Door, while this needs no change.
    gui::drag(tree(), placeOf(trigger), to);
    EXPECT_EQ(trigger->getParent(), content);
    EXPECT_THAT(receivers(), ElementsAre("parent::Door", "this"));
    undo();
    EXPECT_THAT(receivers(), ElementsAre("::Store::Door", "this"));
}

class RandomHierarchyTest : public HierarchyTest, protected testkit::Random {};

TEST_F(RandomHierarchyTest, TheTreeShowsTheLevel) {
    CRect area;
    tree().GetClientRect(area);
    const auto place = [&] { return CPoint(upTo(150), upTo(area.bottom)); };
    constexpr Qt::Key keys[] = {Qt::Key_Up, Qt::Key_Down,  Qt::Key_Left,   Qt::Key_Right,    Qt::Key_F2,
                                Qt::Key_V,  Qt::Key_Space, Qt::Key_Return, Qt::Key_PageDown, Qt::Key_Escape};
    constexpr Qt::Key ends[] = {Qt::Key_Return, Qt::Key_Escape}; // of a new name
    constexpr const char* names[] = {"x", "Hall", " "};
    constexpr Qt::KeyboardModifiers modifiers[] = {Qt::NoModifier, Qt::ShiftModifier, Qt::ControlModifier};
    const testkit::Messages messages;
    for (int step = commands(150); step > 0 && !HasFailure(); --step) {
        switch (upTo(6)) {
        case 0:
            gui::click(tree(), place(), Qt::LeftButton, anyOf(modifiers));
            break;
        case 1:
            gui::doubleClick(tree(), place());
            break;
        case 2:
        case 3:
            gui::drag(tree(), place(), place());
            break;
        case 4:
            undo();
            break;
        default:
            gui::key(tree(), anyOf(keys), anyOf(modifiers));
            // A key may have opened the name field; it then gets a name and Return or Escape, so
            // that accepted, refused and abandoned names can come up.
            if (CEdit* const field = tree().GetEditControl()) {
                gui::type(*field, anyOf(names));
                gui::key(*field, anyOf(ends));
            }
        }
        gui::settle();
        // Each entity must have an item below the item of its parent. The equal totals then rule
        // out items left over from entities that are gone.
        int count = 0;
        document()->accessLevel()->visitTree([&](KV_LevelEntity* one) {
            ++count;
            const HTREEITEM item = tree().findItem(one);
            ASSERT_NE(item, nullptr) << step;
            EXPECT_EQ(tree().GetParentItem(item), tree().findItem(one->getParent())) << step;
            EXPECT_FALSE(one->selected() && one->getEntityId() == KV_TYPE_PLAYER) << step;
        });
        EXPECT_EQ(tree().GetCount(), count) << step;
    }
}

TEST_F(RandomHierarchyTest, MessagesFollowWhereverThingsGo) {
    KV_LevelEntity *const hall = entity("::Hall"), *const content = addPrefab("Gate", hall);
    KV_LevelEntity* const things[] = {entity("::Store::Door"), entity("::Hall::DoorTrigger"),
                                      entity("::Hall::guard1"), entity("::Hall::wp1")};
    KV_LevelEntity* const places[] = {hall, entity("::Store"), content, document()->accessLevel()};
    constexpr const char* names[] = {"x", "Hall", "wp2", "Door"};
    // Collects the message texts by the qualified name of their owner, and on the way checks that
    // a receiver's or argument's text still leads to the entity the message points to. Calling it
    // is therefore a check even when the result is dropped.
    const auto lines = [] {
        std::map<std::string, std::vector<std::string>> all;
        document()->accessLevel()->visitTree([&](KV_LevelEntity* owner) {
            if (!owner->hasFSM()) return;
            const E_FSM& machine = *owner->getFSM();
            machine.forEachMessage([&](const E_FSM::Message& message) {
                const char* const text = message.m_text.c_str();
                all[owner->generateQualifiedName().c_str()].emplace_back(text);
                EXPECT_EQ(machine.findReceiver(message.getReceiver()), message.m_pTarget) << text;
                for (std::size_t i = 0; i < message.m_argumentEntities.size(); ++i)
                    if (const KV_LevelEntity* const named = message.m_argumentEntities[i]) {
                        EXPECT_EQ(machine.findArgument(message.m_arguments[i]), named) << text;
                    }
            });
        });
        return all;
    };
    const testkit::Messages messages;
    for (int step = commands(60); step > 0 && !HasFailure(); --step) {
        const auto before = lines();
        // Emptied after the lines are taken, so that undoing until the stack is empty leads back
        // to exactly this state.
        document()->getUndoStack()->clear();
        KV_LevelEntity* const thing = upTo(5) ? anyOf(things) : anyOf(places);
        if (upTo(3)) {
            const CPoint to = placeOf(anyOf(places));
            gui::click(tree(), placeOf(thing));
            gui::drag(tree(), placeOf(thing), to);
        } else if (tree().EditLabel(tree().findItem(thing))) {
            CEdit& field = *tree().GetEditControl();
            gui::key(field, Qt::Key_A, Qt::ControlModifier);
            gui::type(field, anyOf(names));
            gui::key(field, Qt::Key_Return);
        }
        gui::settle();
        (void)lines();
        // Some steps are left standing, so later ones start from an already changed level; the
        // others are undone and must give the same owners and texts as before.
        if (upTo(2)) continue;
        while (!document()->getUndoStack()->isEmpty()) undo();
        EXPECT_EQ(lines(), before) << step;
    }
}

// In a second where nothing slows the program down. A walk over all siblings for each of them would take
// minutes.
TEST_F(HierarchyTest, TenThousandEntitiesAreNoBurden) {
    // 7919 shares no factor with 10000, so each number from 0 to 9999 comes once but out of order:
    // e0, e7919, e5838. The largest product, 79182081, fits an int.
    for (int i = 0; i < 10000; ++i)
        add(("e" + std::to_string(i * 7919 % 10000)).c_str(), document()->accessLevel());
    const std::clock_t start = std::clock();
    document()->notifyDocObservers(nullptr); // all are new
    gui::settle();
    document()->notifyDocumentChanged(nullptr); // and the whole tree
    gui::settle();
    const double taken = double(std::clock() - start) / CLOCKS_PER_SEC;
    std::printf("shown in %.2f s\n", taken);
    // The level has entities of its own besides the new ones.
    EXPECT_GT(tree().GetCount(), 10000);
    EXPECT_LT(taken, 5);
}

} // namespace
