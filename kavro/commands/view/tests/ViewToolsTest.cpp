/*
 * Drives the view's commands as a user would, with keys, clicks and menu entries, and then reads
 * the selection, the grid, the camera or the mode. The commands are registered once for the whole
 * file, and the fixture puts the view into the object mode and draws it before each test. Places
 * in the scene are turned into points of the view by placeOf, so the tests aim at what is drawn
 * there. Settings that outlive a test are put back by the test that changes them.
 */
#include "kavro/commands/view/ViewTools.h"

#include "kavro/framework/Contributions.h"
#include "kavro/framework/DisplayFilter.h"
#include "kavro/framework/tests/Editor.h"
#include "kavro/rendering/Grid.h"
#include "kavro/rendering/MeshRenderer.h"
#include "platform/windows/Desktop.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/entities/LevelEntityRadiosityLight.h"
#include "scenedoc/entities/LevelEntityVolLightingBox.h"
#include "scenedoc/geometry/Polygon.h"

#include <gmock/gmock.h>

#include <numbers>

using testing::UnorderedElementsAre;

// The comma operator makes an initialiser of a call without a result, so that the commands are
// registered while the file's statics are set up.
static const bool added = (KV_addViewTools(KV_Contributions::instance()), true);

class ViewToolsTest : public EditorTest {
protected:
    ViewToolsTest() {
        // ClicksSelect expects Hall alone in the selection although Lamp is named beneath it, so
        // selecting must not bring children along.
        document()->setAutoSelectChildren(false);
        // F5 leads to the object mode. Tests that need another one press its key themselves.
        gui::key(view(), Qt::Key_F5);
        (void)picture();
    }

    static KV_LevelEntity* entity(const char* path) {
        return const_cast<KV_LevelEntity*>(document()->accessLevel()->mapNameToObject(path));
    }
    static CPoint middleOf(const KV_LevelEntity* shown) {
        return placeOf((shown->getBBoxMin() + shown->getBBoxMax()) / 2);
    }
    static std::vector<std::string> selected() {
        std::vector<std::string> names;
        for (const KV_LevelEntity* one : document()->accessSelection()->getEntities())
            names.emplace_back(one->getName());
        return names;
    }
    static KV_Grid& grid() { return *document()->getGrid(); }
};

TEST_F(ViewToolsTest, ClicksSelect) {
    // The point on the floor belongs to Hall itself, so a click there is a click on Hall.
    const CPoint lamp = middleOf(entity("::Hall::Lamp")), floor = placeOf({-1, 0, -4});
    gui::move(view(), lamp);
    gui::press(view(), lamp);
    EXPECT_THAT(selected(), UnorderedElementsAre("Lamp")) << "at once";
    gui::release(view(), lamp);
    EXPECT_THAT(selected(), UnorderedElementsAre("Lamp"));

    gui::move(view(), floor);
    // Ctrl is down for the press alone. The command remembers that, and the release still adds
    // Hall instead of replacing Lamp.
    gui::press(view(), floor, Qt::LeftButton, Qt::ControlModifier);
    gui::release(view(), floor); // a moment after the key
    EXPECT_THAT(selected(), UnorderedElementsAre("Lamp", "Hall"));
    gui::press(view(), floor);
    EXPECT_THAT(selected(), UnorderedElementsAre("Lamp", "Hall")) << "the mouse may drag both";
    gui::release(view(), floor);
    EXPECT_THAT(selected(), UnorderedElementsAre("Hall"));
    // Hall is selected by now, so Ctrl takes it away and leaves nothing.
    gui::click(view(), floor, Qt::LeftButton, Qt::ControlModifier);
    EXPECT_THAT(selected(), UnorderedElementsAre());
    EXPECT_FALSE(document()->IsModified());
}

TEST_F(ViewToolsTest, KeysBelongToTheirModes) {
    // 400 quarter turns make 100 full ones, so the second axis has to be level again, with
    // rounding adding up to no more than 1e-12.
    for (int i = 0; i < 400; ++i) grid().rotateAroundX(90);
    EXPECT_NEAR(grid().basis[1].y, 0, 1e-12) << "what is drawn now has to meet what is there";
    grid().origin = {3, 0, 0};
    const auto press = [&](Qt::Key key) { gui::key(view(), key); };
    press(Qt::Key_R);
    EXPECT_EQ(grid().origin.x, 3) << "R is no key of the object mode";
    press(Qt::Key_F12);
    press(Qt::Key_R);
    EXPECT_EQ(grid().origin.x, 0);
    // Each of the three keys moves the origin by 1 along another axis, which gives (1, 1, 1) from
    // the origin that R has just reset.
    press(Qt::Key_Right);
    press(Qt::Key_Up);
    press(Qt::Key_PageUp);
    EXPECT_EQ(grid().origin, M_Vector3d(1, 1, 1));

    // Those of the number pad count in every mode.
    const double step = grid().getResolution();
    gui::key(view(), Qt::Key_Plus, Qt::KeypadModifier);
    EXPECT_GT(grid().getResolution(), step);
    gui::key(view(), Qt::Key_Minus, Qt::KeypadModifier);
    EXPECT_EQ(grid().getResolution(), step);
    gui::key(view(), Qt::Key_Plus, Qt::KeypadModifier | Qt::ControlModifier);
    EXPECT_EQ(document()->getCamera()->getSpeed(), 2);
    // The menu entry reaches the same setting as the key before it: the speed goes from 2 to 1.
    EXPECT_TRUE(gui::choose(frame(), {"View", "&Camera", "Decrease Movement Speed"}));
    EXPECT_EQ(document()->getCamera()->getSpeed(), 1);
    gui::key(view(), Qt::Key_Asterisk, Qt::KeypadModifier);
    EXPECT_FALSE(grid().isVisible());
    EXPECT_FALSE(document()->IsModified());
}

TEST_F(ViewToolsTest, KeysKnowWhereTheMouseIsAfterTheGridWasReset) {
    const KV_LevelEntity* const lamp = entity("::Hall::Lamp");
    gui::move(view(), middleOf(lamp));
    // The mouse does not move after these keys, so the lamp has to be found again from where the
    // pointer was left.
    for (const Qt::Key key : {Qt::Key_F12, Qt::Key_R, Qt::Key_F5}) gui::key(view(), key);
    EXPECT_EQ(document()->getActiveEntity(), lamp);
}

TEST_F(ViewToolsTest, TheMouseMovesTheGrid) {
    gui::key(view(), Qt::Key_F12);
    const CPoint from = placeOf({-1, 0, -4}), to = placeOf({1, 0, -4});
    CPoint pointer = from; // a tool keeps it inside of the view
    // SetCursorPos takes coordinates of the screen, while the gui helpers take those of the view.
    view().ClientToScreen(&pointer);
    SetCursorPos(pointer.x, pointer.y);
    gui::press(view(), from);
    // The detour of one pixel and back adds nothing. What counts is the way from x = -1 to x = 1,
    // which is 2.
    for (const CPoint at : {CPoint(from.x + 1, from.y), from, to}) gui::move(view(), at);
    gui::release(view(), to);
    EXPECT_NEAR(grid().origin.x, 2, 1e-9);
    EXPECT_FALSE(modes().isSubModeActive());

    const CPoint above(from.x, from.y - 22);
    gui::press(view(), from, Qt::RightButton);
    // Of the 22 pixels upwards the first 20 go into starting the drag, and the 2 after them raise
    // the grid by 2.
    for (const CPoint at : {CPoint(from.x, from.y - 20), above}) gui::move(view(), at);
    gui::release(view(), above, Qt::RightButton);
    EXPECT_EQ(grid().origin.y, 2) << "what makes it a drag does not count";
}

TEST_F(ViewToolsTest, TheGridMovesToTheMouseWithinWhatIsDrawnOfIt) {
    gui::key(view(), Qt::Key_F12);
    gui::key(view(), Qt::Key_4); // upright
    for (int i = 0; i < 5; ++i) gui::key(view(), Qt::Key_Minus, Qt::KeypadModifier | Qt::AltModifier);
    ASSERT_EQ(grid().getExtent(), 1);
    const auto moveTo = [](const M_Vector3d& place) {
        gui::move(view(), placeOf(place));
        gui::key(view(), Qt::Key_C);
        return grid().origin;
    };
    // With an extent of 1, places 3 and 2 away from the origin lie beyond the grid and leave it
    // where it is. The last place, 1 away, is just within reach. Since the first two calls move
    // nothing, all three start from the same origin.
    EXPECT_EQ(moveTo({0, 3, 0}), M_Vector3d());
    EXPECT_EQ(moveTo({-2, 0, 0}), M_Vector3d());
    EXPECT_NEAR((moveTo({0, 1, 0}) - M_Vector3d(0, 1, 0)).length(), 0, 1e-6);
}

TEST_F(ViewToolsTest, TheGridFollowsWhatLiesUnderTheMouse) {
    gui::key(view(), Qt::Key_F4);
    // Hidden first, to show that aligning the grid brings it back.
    grid().toggleVisible();
    gui::move(view(), placeOf({0, 2.5, 0})); // the wall above the door
    gui::key(view(), Qt::Key_A);
    EXPECT_TRUE(grid().isVisible());
    // The normal may point to either side of the wall, hence the absolute value.
    EXPECT_NEAR(std::abs(grid().normal.z), 1, 1e-9);
    EXPECT_NEAR(grid().origin.z, 0, 1e-9);
    gui::move(view(), placeOf({1, 0, -4}));
    gui::key(view(), Qt::Key_A, Qt::ShiftModifier); // along the axes of the world
    EXPECT_EQ(grid().basis[0], KV_Grid("new").basis[0]) << "the right arrow moves things as ever";

    KV_Camera& camera = *document()->accessCamera();
    camera.setPosition(0, 2.5, -3);
    for (int wall = 0; wall < 4; ++wall) {
        // The camera makes a quarter turn for each wall: 0, 90, 180 and 270 degrees.
        camera.setAngles(0, static_cast<float>(wall * std::numbers::pi / 2), 0);
        gui::picture(view(), ("wall" + std::to_string(wall)).c_str());
        // The point straight ahead falls on the same pixel for each wall. Going to the corner in
        // between makes the second move a real one.
        gui::move(view(), {5, 5});
        gui::move(view(), placeOf(camera.readPosition() + camera.getMatrix()[2]));
        gui::key(view(), Qt::Key_A, Qt::ShiftModifier);
        // Both are directions of length 1, so a product close to 1 means that the grid's first
        // axis points to the camera's right.
        EXPECT_GT(grid().basis[0].dot(camera.getMatrix()[0]), 0.99) << "the right arrow moves them right";
        EXPECT_LT(grid().basis[1].y, -0.99) << "and the upper one up";
    }
}

TEST_F(ViewToolsTest, GotoNodeBringsIntoView) {
    const auto go = [](KV_LevelEntity* node) {
        // The command works on the selection, so the node has to be the only one in it.
        document()->accessSelection()->clear();
        document()->accessSelection()->add(node);
        modes().executeCommand("KV_GotoNodeCommand");
        (void)picture();
    };
    // Portals and lights have no place of their own: what counts is their face.
    auto* const portal = dynamic_cast<KV_LevelEntityPortal*>(entity("::Hall::Exit0"));
    auto* const light = dynamic_cast<KV_LevelEntityRadiosityLight*>(entity("::Hall::Lamp::Light"));
    const std::pair<KV_LevelEntity*, const KV_Polygon*> cases[] = {{portal, portal->getPortalPolygon()},
                                                                   {light, light->getRadiosityPolygon()}};
    for (const auto& [node, face] : cases) {
        go(node);
        M_Vector3d middle;
        face->getCenter(middle);
        CRect area;
        view().GetClientRect(area);
        const CPoint place = placeOf(middle);
        // The face's middle may be 2 pixels off the middle of the view, across and down.
        EXPECT_NEAR(place.x, area.Width() / 2, 2) << node->getName();
        EXPECT_NEAR(place.y, area.Height() / 2, 2) << node->getName();
    }

    KV_LevelEntity* const door = entity("::Store::Door");
    // The door is moved far out along z, so the camera has to go by where it stands now.
    door->changeSpaceExplicit({M_Matrix3d(), {0, 0, 99}});
    go(door);
    EXPECT_LT((document()->accessCamera()->readPosition() - door->getBBoxMin()).length(), 20);

    // Its lines do not show from within.
    auto* const box =
        document()->accessLevel()->addNew<KV_LevelEntityVolLightingBox>(KV_TYPE_VOL_LIGHTING_BOX, "Box");
    go(box);
    // Being before the box's smallest z is enough to be outside of it.
    EXPECT_LT(document()->accessCamera()->readPosition().z, box->getBBoxMin().z);

    // Seen from outside, a room is not hidden for being far from the last one.
    KV_DisplayFilter& filter = MFC_DisplayFilterDlg::instance().accessFilter();
    // The filter outlives this test, so the old count is kept and put back below. The checks in
    // between are EXPECT, which carries on after a failure and so still reaches that line.
    const int usual = std::exchange(filter.RoomsCount, 0);
    for (const char* const room : {"::Store", "::Hall"}) {
        go(entity(room));
        EXPECT_FALSE(document()->getRenderingContext()->accessRooms().isHidden(entity(room))) << room;
    }
    filter.RoomsCount = usual;

    // Nor for being large.
    double& reach = MFC_KavroApp::accessPreferences().distanceHidingOffset;
    const double usualReach = std::exchange(reach, 9);
    go(entity("::Hall"));
    // The cast is to a reference, so a renderer of another type throws instead of giving null.
    EXPECT_TRUE(dynamic_cast<KV_MeshRenderer&>(*entity("::Hall")->getRenderer()).isNear());
    reach = usualReach;
}

TEST_F(ViewToolsTest, TheCameraFliesWhileSpaceIsHeld) {
    const auto position = [] { return document()->getCamera()->readPosition(); };
    const M_Vector3d before = position();
    gui::key(view(), Qt::Key_W);
    gui::settle();
    EXPECT_EQ(position(), before);

    // A press without its release keeps the key down. W alone, just above, did not move the
    // camera.
    QTest::keyPress(view().widget(), Qt::Key_Space);
    QTest::keyPress(view().widget(), Qt::Key_W);
    // The way covered, measured along the direction of view: positive is forwards.
    const auto way = [&] { return (position() - before).dot(document()->getCamera()->getMatrix()[2]); };
    // Flying takes time, so this waits, with events being handled, until the camera has come far
    // enough or the time is up.
    EXPECT_TRUE(QTest::qWaitFor([&] { return way() > 0.1; })) << "forwards";
    QTest::keyRelease(view().widget(), Qt::Key_W);
    const float yaw = document()->getCamera()->getAngles().y;
    gui::move(view(), {200, 200});
    gui::move(view(), {240, 200});
    EXPECT_GT(document()->getCamera()->getAngles().y, yaw);
    QTest::keyRelease(view().widget(), Qt::Key_Space);
    // Letting go of Space ends the flight and brings back the mode from before.
    EXPECT_EQ(modeName(), "Object Mode");
    EXPECT_FALSE(document()->IsModified());
}
