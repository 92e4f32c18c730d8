/*
 * Drives a whole editor on a sample level with keys, mouse and menus, and then looks at the
 * entities, the undo steps, the mode name and the status text. The commands are added once, while
 * the program starts, and the fixture puts each test into object mode. Tests aim by projecting
 * world positions to view coordinates, so a place has to be computed again once the camera or the
 * entity has moved. Settings kept in singletons outlive a test, and those changed here are
 * switched back at its end.
 */
#include "kavro/commands/selection/SelectionTools.h"
#include "kavro/commands/transform/TransformTools.h"
#include "kavro/commands/view/ViewTools.h"
#include "kavro/edits/EntityCopy.h"
#include "kavro/edits/tests/Level.h"
#include "kavro/framework/Contributions.h"
#include "kavro/framework/DisplayFilter.h"
#include "kavro/framework/EditSettings.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/framework/tests/Editor.h"
#include "kavro/panes/HierarchyView.h"
#include "kavro/panes/Panes.h"
#include "kavro/rendering/Grid.h"
#include "samples/levels/Levels.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/UISphereEntity.h"

#include <gmock/gmock.h>

#include <QClipboard>

using testing::HasSubstr;
using testing::Not;

namespace {

// The lambda runs when this file's statics are initialised, ahead of the test registrations
// further down, so the commands are there before any fixture is built. The value itself only gives
// the call a place to stand.
const bool added = [] {
    KV_Contributions& contributions = KV_Contributions::instance();
    KV_addPanes(contributions);
    KV_addViewTools(contributions);
    KV_addSelectionTools(contributions);
    KV_addTransformTools(contributions);
    return true;
}();

// The designer's hands on the sample level, in object mode.
class EditorCommandsTest : public EditorTest {
protected:
    // Without auto-selected children a click selects one entity alone, which the tests that ask
    // for the only selected one rely on.
    EditorCommandsTest() {
        document()->setAutoSelectChildren(false);
        gui::key(view(), Qt::Key_F5);
        (void)picture();
    }

    // Paths begin at the level, as in ::Hall::Lamp. The lookup gives a pointer to const, hence the
    // cast. Null means that no such entity is in the level, and the tests take that as the sign of
    // a deletion.
    static KV_LevelEntity* entity(const char* path) {
        return const_cast<KV_LevelEntity*>(document()->accessLevel()->mapNameToObject(path));
    }
    using EditorTest::placeOf;
    // A sphere is aimed at by its position, anything else by the middle of its bounding box, since
    // the pivot of a mesh may lie on a corner or away from it. A box from 1 to 2 is aimed at 1.5.
    // The using line above keeps the inherited overloads visible, which this one would hide.
    static CPoint placeOf(const KV_LevelEntity* shown) {
        if (dynamic_cast<const KV_UISphereEntity*>(shown)) return placeOf(shown->getWorldPosition());
        return placeOf((shown->getBBoxMin() + shown->getBBoxMax()) / 2);
    }
    // The place is worked out from where the entity stands now, so this can be called again after
    // a move or an undo.
    static void click(const KV_LevelEntity* shown) {
        gui::move(view(), {5, 5}); // the level is new, and has not heard of the mouse yet
        gui::move(view(), placeOf(shown));
        gui::click(view(), placeOf(shown));
    }
    // Keys or mouse moves that are merged count as one step here, which is how the tests tell
    // whether they were.
    static int steps() { return document()->getUndoStack()->getStepCount(); }
    static void undo() { gui::key(view(), Qt::Key_Z, Qt::ControlModifier); }
};

// Follows one object through moving, turning and deleting, with undo after each.
TEST_F(EditorCommandsTest, KeysMoveAndDelete) {
    KV_LevelEntity* const lamp = entity("::Hall::Lamp");
    const M_Vector3d before = lamp->getWorldPosition();
    click(lamp);
    // Each press moves by one grid unit. The five add up to five units in a single undo step.
    for (int i = 0; i < 5; ++i) gui::key(view(), Qt::Key_PageUp);
    EXPECT_NEAR((lamp->getWorldPosition() - before).length(), 5 * document()->getGrid()->getResolution(),
                1e-9);
    EXPECT_EQ(steps(), 1);
    undo();
    EXPECT_EQ(lamp->getWorldPosition(), before);

    click(lamp);
    // Unlike the moves, the two turns stay two steps. Together they make half a turn, so the x of
    // the first axis goes from 1 to -1.
    gui::key(view(), Qt::Key_5); // a quarter turn, twice without moving the mouse
    gui::key(view(), Qt::Key_5);
    EXPECT_EQ(steps(), 2);
    EXPECT_NEAR(lamp->getWorldRotation()[0].x, -1, 1e-6);
    // Half a turn about p takes x to 2p - x. With corners on multiples of 0.1 and a corner as
    // pivot the results are multiples too: p = 0.3 takes 0.5 to 0.1. A pivot off that raster would
    // show as a remainder.
    for (const KV_Vertex& corner : static_cast<KV_LevelEntityMesh*>(lamp)->m_vertices)
        EXPECT_NEAR(std::remainder(corner.m_world.x, 0.1), 0, 1e-6) << "it turns about a corner";
    undo();
    undo();

    // No click is needed before this: the lamp is still selected after the two undos.
    gui::key(view(), Qt::Key_Delete);
    EXPECT_EQ(entity("::Hall::Lamp"), nullptr);
    picture("deleted");
    undo();
    // The same object has to come back, not a copy, as other pointers to it may still be held.
    EXPECT_EQ(entity("::Hall::Lamp"), lamp);
}

// Seen from outside, where no other can be found.
TEST_F(EditorCommandsTest, RoomsStayHiddenWhenAnotherGoes) {
    // The level is built in a document of its own, written to a file and then opened in the
    // editor, so the editor gets it the way it gets any saved level.
    KV_Document level;
    level.createKavroLevelEntities();
    buildRooms(level, 4); // in two rows
    file = folder / "four.lv2";
    R_MemoryFile stream(0x80000, file.c_str());
    level.save(stream);
    // The stream is still in scope when the level is opened, so it is ended by hand first.
    stream.destruct();
    open(file);
    gui::key(view(), Qt::Key_F5);
    MFC_DisplayFilterDlg& filter = MFC_DisplayFilterDlg::instance();
    const KV_DisplayFilter before = filter.getFilter();
    // The filter belongs to a singleton, so the old one is kept and put back at the end for the
    // tests that follow.
    filter.accessFilter().RoomsCount = 0;
    // One picture is drawn from low down and one from a height of 50, in that order, and the count
    // is read after the second.
    for (const M_Vector3d& place : {M_Vector3d(3, 2, 3), M_Vector3d(3, 50, 3)}) {
        document()->accessCamera()->setPosition(place);
        (void)picture();
    }
    const KV_RoomTracker& rooms = document()->getRenderingContext()->accessRooms();
    // Three of four rooms are hidden, so one is shown.
    ASSERT_EQ(rooms.getHiddenCount(), 3);
    document()->accessSelection()->add(entity("::Room3"));
    gui::key(view(), Qt::Key_Delete);
    ASSERT_EQ(entity("::Room3"), nullptr);
    (void)picture();
    // One room fewer, and again one shown: two of three are hidden. If the tracker lost its place
    // with the deletion, the count would drop further.
    EXPECT_EQ(rooms.getHiddenCount(), 2);
    filter.accessFilter() = before;
}

// The mouse slips meanwhile, and lies over the hall, whose corners are metres away.
TEST_F(EditorCommandsTest, WhatHasTurnedAwayFromTheMouseTurnsOn) {
    KV_LevelEntity* const lamp = entity("::Hall::Lamp");
    const M_Vector3d before = lamp->getWorldPosition();
    const CPoint at = placeOf(lamp);
    click(lamp);
    bool wasBeside = false;
    // Four quarter turns make a full one, so the lamp ends where it began if each turn uses the
    // same pivot. The mouse goes one pixel to the side and back between them. Were the pivot
    // sought anew under the mouse, a corner of the hall could be taken and the lamp would end far
    // off.
    for (const int slip : {1, 0, 1, 0}) {
        // Noted before each key. It proves that the mouse really was beside the lamp at least
        // once; without that the test would pass without trying the case.
        wasBeside = wasBeside || document()->getActiveEntity() != lamp;
        gui::key(view(), Qt::Key_5);
        gui::move(view(), {at.x + slip, at.y});
    }
    EXPECT_TRUE(wasBeside);
    EXPECT_NEAR((lamp->getWorldPosition() - before).length(), 0, 1e-6);
}

TEST_F(EditorCommandsTest, WhatStandsBehindAPortalIsUnderTheMouse) {
    auto* const hall = static_cast<KV_LevelEntityMesh*>(entity("::Hall"));
    // The camera stands two units out along the normal of the hall's first exit and looks back at
    // its centre, so the middle of the portal is under the projected centre.
    const KV_Polygon& exit = *hall->getExitList().front();
    M_Vector3d centre;
    exit.getCenter(centre);
    document()->accessCamera()->setPosition(centre + exit.m_worldNormal * 2);
    document()->accessCamera()->setTarget(centre);
    entity("::Hall::DoorTrigger")->setVisible(false); // it stands before the portal
    (void)picture();
    gui::move(view(), {5, 5});
    gui::move(view(), placeOf(centre)); // where it stays
    KV_LevelEntity* const door = entity("::Store::Door");
    // The mouse rests while only the mode changes, so the active entity has to be found anew on
    // the key itself. In object mode it is the door beyond the portal, after F4 the hall. F5 comes
    // a second time to show that the way back works too.
    const std::pair<Qt::Key, KV_LevelEntity*> cases[] = {
        {Qt::Key_F5, door}, {Qt::Key_F4, hall}, {Qt::Key_F5, door}};
    for (const auto& [mode, expected] : cases) {
        gui::key(view(), mode);
        EXPECT_EQ(document()->getActiveEntity(), expected);
    }
    // With the store hidden nothing is left to be seen through the opening, so the hit falls back
    // to the hall.
    entity("::Store")->setVisible(false);
    (void)picture();
    gui::move(view(), {5, 5});
    gui::move(view(), placeOf(centre));
    EXPECT_EQ(document()->getActiveEntity(), hall) << "the portal is all that is seen there";
}

// Runs the drag through its endings: released, cancelled, brought back, and led to where it has no
// target. Then the same is asked of a turn with a held key.
TEST_F(EditorCommandsTest, TheMouseDragsTheSelection) {
    KV_LevelEntity* const guard = entity("::Hall::guard1");
    const M_Vector3d before = guard->getWorldPosition();
    click(guard);
    // The target differs from the start only in x and z, so it lies at the same height, and the
    // drag can be checked against the exact offset (-2, 0, 1).
    const CPoint from = placeOf(guard), to = placeOf(before + M_Vector3d(-2, 0, 1));
    // Two moves of one pixel come before the long one, as from a real hand. The button stays down
    // on return, so the caller chooses how the drag ends and has to release it.
    const auto drag = [&](CPoint end) {
        gui::press(view(), from);
        for (const CPoint at : {CPoint(from.x + 1, from.y), CPoint(from.x + 2, from.y), end})
            gui::move(view(), at);
        EXPECT_EQ(modeName(), "Move");
    };
    drag(to);
    picture("dragged");
    EXPECT_NEAR((guard->getWorldPosition() - before - M_Vector3d(-2, 0, 1)).length(), 0, 1e-9);
    // The release closes the mode and leaves the whole drag as one step.
    gui::release(view(), to);
    EXPECT_EQ(modeName(), "Object Mode");
    EXPECT_TRUE(document()->IsModified());
    EXPECT_EQ(steps(), 1);
    undo();
    EXPECT_EQ(guard->getWorldPosition(), before);

    // A second entity is selected so that a stray click would show: it would leave the selection
    // changed.
    document()->accessSelection()->add(entity("::Hall::wp2"));
    drag(to);
    // Escape ends the drag while the button is still down. It puts things back and leaves no step
    // behind.
    gui::key(view(), Qt::Key_Escape);
    EXPECT_EQ(steps(), 0) << "whoever presses Ctrl+Z now means what came before";
    EXPECT_EQ(modeName(), "Object Mode");
    EXPECT_EQ(guard->getWorldPosition(), before);
    gui::release(view(), to);
    EXPECT_TRUE(entity("::Hall::wp2")->selected()) << "the release is no click";

    // A drag that ends where it began changes nothing, so it must not leave an empty step either.
    drag(to);
    gui::move(view(), from); // and back
    gui::release(view(), from);
    EXPECT_EQ(guard->getWorldPosition(), before);
    EXPECT_EQ(steps(), 0);

    // Close to the upper edge the line of sight meets no point of the grid. The guard has to stay
    // at its start instead of flying off.
    drag({from.x, 20}); // over the horizon, where no point of the grid is
    EXPECT_EQ(guard->getWorldPosition(), before);
    gui::release(view(), {from.x, 20});

    // Keys that turn it, while the hand only slips.
    const int count = steps();
    // A slip of one or two pixels while the key is held is not yet a turn, so no step appears.
    QTest::keyPress(view().widget(), Qt::Key_3);
    for (const int slip : {1, 2}) gui::move(view(), CPoint(from.x + slip, from.y));
    QTest::keyRelease(view().widget(), Qt::Key_3);
    EXPECT_EQ(steps(), count);

    const M_Matrix3d upright = guard->getRotation();
    QTest::keyPress(view().widget(), Qt::Key_3);
    // The mouse goes 121 pixels out and comes back to one. The rotation is compared exactly, which
    // small turns piled upon each other would hardly survive: rounding would be left over.
    for (const int way : {1, 31, 61, 91, 121, 91, 61, 31, 1}) gui::move(view(), CPoint(from.x - way, from.y));
    QTest::keyRelease(view().widget(), Qt::Key_3);
    EXPECT_EQ(steps(), count) << "turned, and back";
    EXPECT_EQ(guard->getRotation(), upright);
}

TEST_F(EditorCommandsTest, APressDuringAFlightDragsNothingAfterIt) {
    KV_LevelEntity* const guard = entity("::Hall::guard1");
    click(guard);
    const CPoint from = placeOf(guard);
    // The button goes down while Space is held and is still down when Space is let go. The next
    // move is only two pixels on from the last, but 92 from the press, so measuring from the press
    // would start a drag here.
    QTest::keyPress(view().widget(), Qt::Key_Space);
    gui::press(view(), from);
    for (const int way : {60, 90}) gui::move(view(), CPoint(from.x + way, from.y));
    QTest::keyRelease(view().widget(), Qt::Key_Space);
    gui::move(view(), CPoint(from.x + 92, from.y));
    EXPECT_EQ(modeName(), "Object Mode");
    gui::release(view(), CPoint(from.x + 92, from.y));
    EXPECT_EQ(steps(), 0);
}

// The tool has taken the release of the drag.
TEST_F(EditorCommandsTest, AClickAfterADragSelects) {
    KV_LevelEntity *const guard = entity("::Hall::guard1"), *const point = entity("::Hall::wp2");
    // Nothing is selected at first, so the press has to pick the guard itself and drag it at once.
    document()->accessSelection()->clear();
    const CPoint from = placeOf(guard);
    gui::move(view(), {5, 5}); // as in click()
    gui::move(view(), from);
    gui::press(view(), from);
    for (const int way : {20, 30}) gui::move(view(), CPoint(from.x + way, from.y));
    gui::release(view(), CPoint(from.x + 30, from.y));
    EXPECT_EQ(steps(), 1);
    gui::move(view(), placeOf(point));
    // With Ctrl the click adds to the selection. The guard stays selected from the drag, and the
    // point joins it only if this click is heard at all.
    gui::click(view(), placeOf(point), Qt::LeftButton, Qt::ControlModifier);
    EXPECT_TRUE(guard->selected());
    EXPECT_TRUE(point->selected());
}

// A hand that slips on the press which only wakes the view moves nothing.
TEST_F(EditorCommandsTest, ThePressThatWakesTheViewDragsNothing) {
    KV_LevelEntity* const point = entity("::Hall::wp2");
    MFC_HierarchyTree& tree = MFC_HierarchyView::getInstance()->accessTree();
    // The row of the point can be clicked only when its parent is open.
    tree.Expand(tree.findItem(entity("::Hall")), TVE_EXPAND);
    gui::settle();
    const M_Vector3d before = point->getWorldPosition();
    // Gives back the mode seen while the button was down, because after the release it is Object
    // Mode in either case.
    const auto drag = [&](CPoint from) {
        gui::press(view(), from);
        for (const int way : {1, 2, 60}) gui::move(view(), CPoint(from.x + way, from.y));
        const std::string mode = modeName();
        gui::release(view(), CPoint(from.x + 60, from.y));
        EXPECT_EQ(modeName(), "Object Mode");
        return mode;
    };
    CRect row;
    tree.EnsureVisible(tree.findItem(point));
    ASSERT_TRUE(tree.GetItemRect(tree.findItem(point), &row, TRUE));
    // The click in the tree selects the point and takes the focus away from the view, which is
    // what makes the next press one that only wakes it.
    gui::click(tree, row.CenterPoint());
    gui::settle();
    ASSERT_EQ(document()->accessSelection()->getOnly(), point);
    // This is a spot on the hall's floor, away from the point. The point stays selected and may
    // not follow the hand.
    EXPECT_EQ(drag(placeOf(M_Vector3d(-1.3, 0, -3.3))), "Object Mode");
    EXPECT_EQ(point->getWorldPosition(), before);
    // The same gesture, now with the view awake and on the point itself, does drag. This shows
    // that the first one failed for want of focus and not because the gesture is too short.
    EXPECT_EQ(drag(placeOf(point)), "Move") << "the view is awake";
    EXPECT_NE(point->getWorldPosition(), before);
}

TEST_F(EditorCommandsTest, JoinedRoomsStayTogetherAndSayWhy) {
    KV_LevelEntity *const hall = entity("::Hall"), *const store = entity("::Store");
    const CPoint floor = placeOf(M_Vector3d(-1.3, 0, -3.3));
    // One picture of the whole level serves for each refusal, as none of them may change anything.
    const LevelState before = stateOf(*document());
    // Selects the hall afresh and makes sure that the refusal is not in the status text any more.
    // Otherwise the message of the last key could pass for that of the next.
    const auto select = [&] {
        gui::move(view(), {5, 5});
        gui::move(view(), floor);
        gui::click(view(), floor);
        EXPECT_EQ(document()->accessSelection()->getOnly(), hall);
        EXPECT_THAT(statusText(), Not(HasSubstr("Never Break Portals")));
    };
    const auto expectRefusal = [&] {
        EXPECT_THAT(statusText(), HasSubstr("Never Break Portals"));
        EXPECT_EQ(differences(stateOf(*document()), before), "");
    };
    // One key each for the kinds of change: Right moves, 4 and 1 turn, M mirrors and C scales.
    for (const Qt::Key key : {Qt::Key_Right, Qt::Key_4, Qt::Key_1, Qt::Key_M, Qt::Key_C}) {
        SCOPED_TRACE(QKeySequence(key).toString().toStdString());
        select();
        // A modal dialog runs its own event loop, and gui::key would not return until it is
        // closed. The timer still fires inside that loop, so a wrong command fails the test
        // instead of hanging it.
        QTimer::singleShot(1000, [] { // the dialog of a command that should not run
            if (QWidget* const dialog = QApplication::activeModalWidget()) dialog->close();
        });
        gui::key(view(), key);
        expectRefusal();
    }
    select();
    gui::press(view(), floor);
    for (const int way : {1, 60}) gui::move(view(), CPoint(floor.x + way, floor.y));
    // Checked while the button is down: the reason has to appear during the drag, not after it.
    expectRefusal();
    gui::release(view(), floor);

    // With both rooms selected the portal between them goes along, so the mirror is allowed. The
    // count of one also tells that none of the refusals above has left a step.
    document()->accessSelection()->add(store);
    gui::key(view(), Qt::Key_M);
    EXPECT_EQ(steps(), 1);
    EXPECT_THAT(statusText(), Not(HasSubstr("Never Break Portals")));
}

TEST_F(EditorCommandsTest, SayWhyNothingTurnsGrowsOrIsMirrored) {
    click(entity("::Hall::Lamp"));
    // The camera goes far up and the pointer into a corner, so the lamp is still selected but no
    // longer under the mouse. Turning and scaling need a point on it, moving does not.
    document()->accessCamera()->setAngles(-1.5, 0, 0);
    document()->accessCamera()->setPosition({0, 50, 0});
    (void)picture();
    gui::move(view(), {5, 5});
    for (const Qt::Key key : {Qt::Key_4, Qt::Key_1, Qt::Key_C}) {
        // The move also replaces the status text, so each of the three keys has to bring its
        // message itself.
        gui::key(view(), Qt::Key_Up); // which works anywhere
        EXPECT_THAT(statusText(), Not(HasSubstr("Point at the object")));
        gui::key(view(), key);
        EXPECT_THAT(statusText(), HasSubstr("Point at the object"));
    }
    document()->accessSelection()->clear();
    // An entity of this type can be neither mirrored nor scaled, and the text has to say so. It is
    // put into the selection directly, without the mouse.
    document()->accessSelection()->add(document()->accessLevel()->addNew(KV_TYPE_TRI_MESH, "Statue"));
    for (const auto& [key, reason] : {std::pair(Qt::Key_M, "not mirrored"), {Qt::Key_C, "can be scaled"}}) {
        gui::key(view(), key);
        EXPECT_THAT(statusText(), HasSubstr(reason));
    }
}

TEST_F(EditorCommandsTest, AHeldKeyTurnsTheSelection) {
    KV_LevelEntity* const lamp = entity("::Hall::Lamp");
    // Turns with a held key then go in steps of 15 degrees.
    document()->accessPreferences()->setAngleSnap(15);
    click(lamp);
    const CPoint at = placeOf(lamp);
    QTest::keyPress(view().widget(), Qt::Key_2);
    // Forty-one moves of one pixel make up a slow drag, which ends as a single step.
    for (int x = 0; x <= 40; ++x) gui::move(view(), CPoint(at.x + x, at.y));
    picture("turned");
    QTest::keyRelease(view().widget(), Qt::Key_2);
    EXPECT_EQ(modeName(), "Object Mode");
    // The x of the first axis is the cosine of the angle turned: 0.866 gives 30 degrees. More than
    // 10 and a multiple of 15 means at least one full snap.
    const double turned = std::acos(lamp->getWorldRotation()[0].x) * 180 / std::numbers::pi;
    EXPECT_GT(turned, 10);
    EXPECT_NEAR(std::remainder(turned, 15), 0, 1e-3);
    EXPECT_EQ(steps(), 1);
}

// The long arm of the marker lies along the axis about which the selection turns.
TEST_F(EditorCommandsTest, AMarkerShowsTheAxis) {
    KV_LevelEntity* const point = entity("::Hall::wp2");
    point->setPosition({0, 0.8, -3});
    // Turned about z, the point has first and second axes that differ from those of the grid, so
    // the two passes expect different pictures.
    point->setRotation(M_Matrix3d().makeRotation({0, 0, 1}, 0.5f));
    document()->accessCamera()->setPosition({-2.5, 2.6, -6});
    document()->accessCamera()->setAngles(0.4f, 0.7f, 0);
    (void)picture();
    const CPoint middle = placeOf(point); // the tool keeps the pointer in the view
    QCursor::setPos(view().clientWidget()->mapToGlobal(QPoint(middle.x, middle.y)));
    // The first pass uses the axes of the grid. W switches to the entity's own for the second.
    for (const bool own : {false, true}) {
        if (own) gui::key(view(), Qt::Key_W);
        for (const int axis : {0, 1, 2}) {
            SCOPED_TRACE(testing::Message() << "axis " << axis << (own ? " of its own" : " of the grid"));
            click(point);
            // Keys 1, 2 and 3 stand for axes 0, 1 and 2. The key stays down while the picture is
            // taken, as the marker belongs to the turn in progress.
            QTest::keyPress(view().widget(), Qt::Key(Qt::Key_1 + axis));
            const QImage image = picture("axis" + std::to_string(axis) + (own ? "own" : ""));
            for (const int other : {0, 1, 2}) {
                // For the grid the arm is a unit axis, with the third reversed to (0, 0, -1). For
                // the entity it is the matching row of its world rotation.
                M_Vector3d arm = own ? point->getWorldRotation()[other] : M_Matrix3d()[other];
                if (!own && other == 2) arm = -arm; // as the grid counts
                // Two units out only the long arm is to be found, so colour there tells which axis
                // is meant.
                const CPoint at = placeOf(point->getWorldPosition() + arm * 2);
                bool isDrawn = false;
                // The projected place may be a pixel off, so its neighbours are searched as well,
                // nine in all. The colours are pure: red for axis 0, green for 1, blue for 2.
                for (int x = -1; x <= 1; ++x)
                    for (int y = -1; y <= 1; ++y) {
                        const QColor colour = image.pixelColor(at.x + x, at.y + y);
                        isDrawn = isDrawn || colour == QColor(other == 0 ? 255 : 0, other == 1 ? 255 : 0,
                                                              other == 2 ? 255 : 0);
                    }
                // It has to be there for the axis of the key and absent for the other two.
                EXPECT_EQ(isDrawn, other == axis) << other;
            }
            QTest::keyRelease(view().widget(), Qt::Key(Qt::Key_1 + axis));
        }
    }
    // W is a toggle that was pressed once in the loop, so this second press restores the setting.
    gui::key(view(), Qt::Key_W);
}

TEST_F(EditorCommandsTest, TheNextClickTellsTheNewParent) {
    KV_LevelEntity* const point = entity("::Hall::wp2");
    click(point);
    // The tool keeps the pointer in the view; here it has not been there yet.
    const CPoint at = placeOf(point);
    QCursor::setPos(view().clientWidget()->mapToGlobal(QPoint(at.x, at.y)));
    // G opens a mode that waits for a click. The point becomes a child of whatever is clicked
    // next.
    gui::key(view(), Qt::Key_G);
    EXPECT_TRUE(modes().isSubModeActive());
    gui::move(view(), placeOf(point)); // not below itself
    // A click on the point itself is turned down and the mode goes on waiting, since an entity
    // cannot be its own parent.
    gui::click(view(), placeOf(point));
    EXPECT_TRUE(modes().isSubModeActive());
    click(entity("::Hall::guard1"));
    EXPECT_FALSE(modes().isSubModeActive());
    EXPECT_EQ(point->getParent(), entity("::Hall::guard1"));
    // The refused click has left no step, only the accepted one.
    EXPECT_EQ(steps(), 1);
    undo();
    EXPECT_EQ(point->getParent(), entity("::Hall"));
}

TEST_F(EditorCommandsTest, MeshesAreStretchedAndGetPivots) {
    auto* const lamp = dynamic_cast<KV_LevelEntityMesh*>(entity("::Hall::Lamp"));
    const auto size = [&] { return lamp->getBBoxMax() - lamp->getBBoxMin(); };
    const M_Vector3d before = size();
    click(lamp);
    // This has to be set up before the key is pressed: the dialog is modal, and gui::key does not
    // return until it is closed.
    gui::whenModal([](QWidget& widget) {
        CWnd& dialog = *CWnd::fromWidget(&widget);
        gui::enter(dialog, 1046, "200");
        gui::picture(dialog, "scale");
        gui::press(dialog, IDOK);
    });
    gui::key(view(), Qt::Key_C);
    gui::show(frame()); // without a display nobody else gives the focus back
    // An entry of 200 doubles each side of the box.
    EXPECT_NEAR((size() - before * 2).length(), 0, 1e-6);
    undo();
    EXPECT_NEAR((size() - before).length(), 0, 1e-9);

    // Answers Yes to questions until the end of the test and collects their texts, so no box waits
    // for a user.
    const testkit::Messages yes{platform::Answer::Yes};
    click(lamp);
    gui::key(view(), Qt::Key_P);
    EXPECT_EQ(yes.texts, std::vector<std::string>{"Set pivot to grid center?"});
    // The pivot goes to the origin of the grid while the box keeps its size: only the pivot was
    // set.
    EXPECT_NEAR((lamp->getWorldPosition() - document()->getGrid()->origin).length(), 0, 1e-9);
    EXPECT_NEAR((size() - before).length(), 0, 1e-6);
}

TEST_F(EditorCommandsTest, TheMenuSwitchesToPivotsAlone) {
    for (const bool pivotOnly : {true, false}) {
        // The choice is arranged first, as the click opens the menu and waits there. The two
        // passes switch the setting on and off again, so the test leaves it as it was.
        whenMenu("Edit Pivot Only toggle");
        gui::click(view(), {50, 50}, Qt::MiddleButton);
        gui::show(frame()); // without a display nobody else gives the focus back
        EXPECT_EQ(KV_EditSettings::instance().getEditPivotOnly(), pivotOnly);
    }
}

TEST_F(EditorCommandsTest, TheTreeShowsWhatIsSelected) {
    KV_LevelEntity* const lamp = entity("::Hall::Lamp");
    MFC_HierarchyTree& tree = MFC_HierarchyView::getInstance()->accessTree();
    tree.Expand(tree.findItem(entity("::Hall")), TVE_COLLAPSE);
    // GetItemRect gives false for a row inside a collapsed parent, so it tells whether the row is
    // open to view.
    const auto isShown = [&] {
        CRect place;
        return tree.GetItemRect(tree.findItem(lamp), &place, FALSE);
    };
    click(lamp);
    EXPECT_FALSE(isShown());
    // Z without Ctrl opens the tree down to the selected row. Selecting alone does not, as the
    // check before shows.
    gui::key(view(), Qt::Key_Z);
    EXPECT_TRUE(isShown());

    // The fixture has switched this off, so the first press turns it on and the second off. The
    // document and the tree view have to agree each time.
    for (const bool select : {true, false}) {
        gui::key(view(), Qt::Key_V);
        EXPECT_EQ(document()->getAutoSelectChildren(), select);
        EXPECT_EQ(MFC_HierarchyView::getInstance()->getAutoSelectState(), select);
    }
}

// What is copied or dragged without its children leaves them behind, and nobody sees how.
TEST_F(EditorCommandsTest, TheTreeKeepsTheChildrenThatStayBehind) {
    KV_LevelEntity* const lamp = entity("::Hall::Lamp");
    KV_LevelEntity* const child = lamp->addNew(KV_TYPE_WAYPOINT, "Child");
    // The child was added behind the editor's back, so the tree hears of it only through this
    // call.
    document()->notifyDocObservers(nullptr);
    const MFC_HierarchyTree& tree = MFC_HierarchyView::getInstance()->accessTree();
    // The handle is compared later on: if the row were removed and made again, its selection and
    // open state would be lost even though the name looks the same.
    const HTREEITEM row = tree.findItem(child);
    ASSERT_NE(row, nullptr);
    (void)picture();
    click(lamp);
    gui::key(view(), Qt::Key_C, Qt::ControlModifier);
    EXPECT_EQ(tree.findItem(child), row);

    const CPoint from = placeOf(lamp), to(from.x + 60, from.y);
    // The cancelled drag comes first. It puts the lamp back, so the second drag can start from the
    // same place.
    for (const bool isCancelled : {true, false}) {
        gui::press(view(), from);
        for (const CPoint at : {CPoint(from.x + 1, from.y), CPoint(from.x + 2, from.y), to})
            gui::move(view(), at);
        EXPECT_EQ(modeName(), "Move");
        EXPECT_EQ(tree.findItem(child), row) << "while it is dragged";
        if (isCancelled) gui::key(view(), Qt::Key_Escape);
        gui::release(view(), to);
        EXPECT_EQ(tree.findItem(child), row) << isCancelled;
        EXPECT_EQ(child->getParent(), lamp);
    }
}

TEST_F(EditorCommandsTest, CutAndPaste) {
    KV_LevelEntity* const lamp = entity("::Hall::Lamp");
    const M_Vector3d before = lamp->getWorldPosition();
    // Copies from within the hall and pastes at the top level, so the new one is ::Lamp, but at
    // the same place in the world.
    click(lamp);
    gui::key(view(), Qt::Key_C, Qt::ControlModifier);
    gui::key(view(), Qt::Key_V, Qt::ControlModifier);
    ASSERT_NE(entity("::Lamp"), nullptr);
    EXPECT_NEAR((entity("::Lamp")->getWorldPosition() - before).length(), 0, 1e-9);
    undo();
    EXPECT_EQ(entity("::Lamp"), nullptr);

    // A copy of something hidden is hidden as well. Without a word the user would take the paste
    // for a failure, so the output window has to tell.
    gui::key(view(), Qt::Key_H);
    gui::key(view(), Qt::Key_C, Qt::ControlModifier);
    gui::key(view(), Qt::Key_V, Qt::ControlModifier);
    ASSERT_NE(entity("::Lamp"), nullptr);
    // This puts the text of the window on the system clipboard, over the copied lamp. Nothing is
    // pasted after this until the lamp has been cut anew.
    KV_OutputWindowController::instance().copyToClipboard(true);
    EXPECT_THAT(QApplication::clipboard()->text().toStdString(), HasSubstr("What was pasted is hidden"));
    gui::key(view(), Qt::Key_H, Qt::ShiftModifier);
    EXPECT_TRUE(entity("::Lamp")->isVisible());
    // The three steps are the hiding, the paste and the showing. Copying leaves none.
    for (int i = 0; i < 3; ++i) undo();
    EXPECT_TRUE(lamp->isVisible());

    gui::key(view(), Qt::Key_F4);
    gui::key(view(), Qt::Key_C, Qt::ControlModifier);
    EXPECT_EQ(statusText(), "Things are copied in the object mode (F5).");
    gui::key(view(), Qt::Key_F5);
    EXPECT_THAT(statusText(), testing::HasSubstr("Click an object"));
    document()->accessSelection()->clear();
    // The level itself is selected, but it is nothing that can be copied, so the message is the
    // same as for an empty selection.
    document()->accessSelection()->add(document()->accessLevel());
    gui::key(view(), Qt::Key_C, Qt::ControlModifier);
    EXPECT_THAT(statusText(), testing::HasSubstr("Click an object"));
    document()->accessSelection()->add(entity("::Hall::Exit0"));
    gui::key(view(), Qt::Key_C, Qt::ControlModifier);
    EXPECT_EQ(statusText(), "A portal, a light or a polygroup is copied with its mesh.");

    click(lamp);
    gui::key(view(), Qt::Key_X, Qt::ControlModifier);
    EXPECT_EQ(entity("::Hall::Lamp"), nullptr);
    // The menu has to reach the same command as Ctrl+V.
    EXPECT_TRUE(gui::choose(frame(), {"&Edit", "&Paste"}));
    EXPECT_NE(entity("::Lamp"), nullptr);
}

TEST_F(EditorCommandsTest, APasteThatFailsLeavesTheSelectionAlone) {
    // A selection apart from the document's, so preparing the clipboard leaves the editor's own
    // untouched.
    KV_Selection door;
    door.add(entity("::Store::Door"));
    R_MemoryFile whole(8192u);
    ASSERT_TRUE(copyEntitiesToMemoryFile(whole, *document()->getDocument(), door));
    frame().writeToClipboard(frame().getEntityClipboardFormat(), 0, [&](R_MemoryFile& file) {
        // The last 10 bytes are held back, so the data carries the right format but breaks off
        // before its end.
        file.write(whole.getAddress(), whole.getSize() - 10);
        return true;
    });
    KV_LevelEntity* const lamp = entity("::Hall::Lamp");
    click(lamp);
    const testkit::Messages messages;
    gui::key(view(), Qt::Key_V, Qt::ControlModifier);
    // The failure is told once, no half-read door remains, and the lamp is still the one selected.
    EXPECT_EQ(messages.texts.size(), 1u);
    EXPECT_EQ(entity("::Door"), nullptr);
    EXPECT_EQ(document()->accessSelection()->getOnly(), lamp);
}

} // namespace
