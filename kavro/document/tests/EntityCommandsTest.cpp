/*
 * Tests the commands that step the angle snap, place an entity by the numbers of its matrix and
 * tell a portal's polygon. Each test builds its own small level or settings, and place() fills in
 * the matrix dialog as a user would. In the dialog, the fields from 1100 to 1108 hold the
 * rotation, 1109 is x and 1110 is y. Refused numbers must leave the level and the undo history as
 * they were; accepted ones must be undone without a trace.
 */
#include "kavro/document/AngleSnapCommand.h"
#include "kavro/document/MatrixViewCommand.h"
#include "kavro/document/PortalDebugCommand.h"
#include "kavro/edits/tests/Level.h"
#include "platform/windows/tests/Modal.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityFSM.h"

#include <gmock/gmock.h>

#include <numbers>

using testing::ElementsAre;

namespace {

class EntityCommandsTest : public LevelTest {
protected:
    EntityCommandsTest() { MFC_Matrix4x3ViewerDlg::addTemplate(); }
    // Enters numbers into the fields of the dialog, and agrees.
    KV_CommandResult place(std::vector<std::pair<int, const char*>> entries) {
        // Prepared before execute(), which opens the dialog and returns only when it is closed.
        // Fields not among the entries keep what the dialog put there, so place({}) just agrees.
        gui::whenModal([=](QWidget& widget) {
            CWnd& dialog = *CWnd::fromWidget(&widget);
            for (const auto& [field, text] : entries) gui::enter(dialog, field, text);
            gui::picture(dialog, "matrix");
            gui::press(dialog, IDOK);
        });
        return matrixView.execute(nullptr);
    }
    KV_MatrixViewCommand matrixView;
};

TEST_F(EntityCommandsTest, TheAngleSnapTakesTheNextStep) {
    KV_AlterAngleSnapCommand increase(true), decrease(false);
    KV_DocumentPreferences& preferences = *document.accessPreferences();
    preferences.setAngleSnapSteps("0.5;1;5;45");
    // A value between two steps goes to its neighbours: 3 becomes 5 or 1. At the ends, 45 and 0.5
    // stay where they are.
    const struct { double from, up, down; } cases[] = {{1, 5, 0.5}, {3, 5, 1}, {45, 45, 5}, {0.5, 1, 0.5}};
    for (const auto& [from, up, down] : cases) {
        preferences.setAngleSnap(from);
        EXPECT_EQ(increase.execute(nullptr), KV_DONE);
        EXPECT_EQ(preferences.getAngleSnap(), up);
        // The increase has moved the snap, so the starting value is set again for the decrease.
        preferences.setAngleSnap(from);
        EXPECT_EQ(decrease.execute(nullptr), KV_DONE);
        EXPECT_EQ(preferences.getAngleSnap(), down);
    }
}

TEST_F(EntityCommandsTest, PlacesTheFirstSelectedEntityByNumbers) {
    EXPECT_FALSE(matrixView.canExecute());
    select({document.accessLevel()});
    EXPECT_FALSE(matrixView.canExecute());
    // A third cannot be written out in decimals. Agreeing without an entry must therefore not read
    // the shown text back as a new position.
    auto* const first = add<KV_LevelEntityFSM>(document.accessLevel(), "first", {1. / 3, 2, 3});
    auto* const second = add<KV_LevelEntityFSM>(document.accessLevel(), "second", {4, 5, 6});
    first->setRotation(M_Matrix3d().makeRotation(M_Vector3d::unitY(), 0.3f));
    add<KV_LevelEntityFSM>(first, "child", {7, 8, 9}); // goes along
    select({second, first});                           // the one that was selected last stands first
    const LevelState before = level();
    const testkit::Messages messages;
    EXPECT_EQ(place({}), KV_DONE);
    // A 2 makes the axis too long for a rotation. The turn about y left 1 in field 1104, so the -1
    // there changes the determinant from 1 to -1.
    EXPECT_EQ(place({{1100, "2"}}), KV_DONE);
    EXPECT_EQ(place({{1104, "-1"}}), KV_DONE); // a mirror
    EXPECT_THAT(messages.texts, ElementsAre("Invalid rotation matrix.", "Invalid rotation matrix."));
    EXPECT_EQ(differences(level(), before), "");
    EXPECT_TRUE(document.getUndoStack()->isEmpty());

    EXPECT_EQ(place({{1110, "-7.25"}}), KV_DOCUMENT_CHANGED);
    // Only y has changed: x is still exactly a third, and the second entity stays although it is
    // selected too.
    EXPECT_EQ(first->getPosition(), M_Vector3d(1. / 3, -7.25, 3));
    EXPECT_EQ(second->getPosition(), M_Vector3d(4, 5, 6));
    undo();
    EXPECT_EQ(differences(level(), before), "");

    // 0.707 twice gives a length of about 0.99985, slightly under 1. Such rounded input is
    // accepted, and the axes are brought back to full length: the test wants 0.70710678..., not
    // 0.707.
    EXPECT_EQ(place({{1100, "0.707"}, {1102, "-0.707"}, {1106, "0.707"}, {1108, "0.707"}}),
              KV_DOCUMENT_CHANGED);
    EXPECT_NEAR(first->getRotation()[0].x, std::numbers::sqrt2 / 2, 1e-12) << "and no smaller";
}

TEST_F(EntityCommandsTest, NumbersMoveWhatTheArrowKeysMove) {
    KV_LevelEntityMesh* const door = addBox(document.accessLevel(), "Door", {1, 0, 0}, {2, 2, 1});
    door->makeDynamic(false);
    door->addKeyframe("Open");
    door->accessKeyframes()->find("Open")->setMatrix({{}, {1, 0, 5}});
    select({door});
    const LevelState before = level();
    // A quarter turn, and a step along x.
    EXPECT_EQ(place({{1100, "0"}, {1102, "1"}, {1106, "-1"}, {1108, "0"}, {1109, "3"}}), KV_DOCUMENT_CHANGED);
    // The keyframe has to turn and move along with the door. Seen from the door it must still lie
    // 5 along z, although its place in the world is another.
    const M_Vector3d beside =
        door->worldToObject(door->accessKeyframes()->find("Open")->getMatrix().translation);
    EXPECT_NEAR((beside - M_Vector3d(0, 0, 5)).length(), 0, 1e-9);
    // The position entered is that of the default keyframe, so the door goes there before it is
    // compared.
    door->gotoKeyframe(door->getDefaultKeyframe());
    EXPECT_EQ(door->getPosition(), M_Vector3d(3, 0, 0));
    undo();
    EXPECT_EQ(differences(level(), before), "");

    KV_LevelEntityMesh* const left = addBox(document.accessLevel(), "Left", {0, 0, 0}, {4, 4, 4});
    join(left, addBox(document.accessLevel(), "Right", {4, 0, 0}, {8, 4, 4}));
    // Follows the join from the fourth wall of the left room to the mesh behind it. The left room
    // is selected last and so is the one to be placed; as its neighbour would stay behind, the
    // command refuses with a message.
    select({static_cast<KV_LevelEntity*>(left->m_polygons[3].getExitDestinationMesh()), left});
    const testkit::Messages messages;
    EXPECT_EQ(place({{1110, "1"}}), KV_DONE); // it alone would move
    EXPECT_EQ(messages.texts.size(), 1u);
    EXPECT_EQ(left->getPosition(), M_Vector3d(0, 0, 0));
}

TEST_F(EntityCommandsTest, TellsWhichPolygonAPortalStandsFor) {
    KV_LevelEntityMesh* const left = addBox(document.accessLevel(), "Left", {0, 0, 0}, {4, 4, 4});
    KV_LevelEntityMesh* const right = addBox(document.accessLevel(), "Right", {4, 0, 0}, {8, 4, 4});
    join(left, right); // the fourth wall of one with the third of the other
    auto* const glow = add<KV_LevelEntityRadiosityLight>(left, "Glow");
    glow->setRadiosityPolygon(&left->m_polygons[0]);
    const auto describe = [&](KV_LevelEntity* entity) {
        return std::string(describePolygonOf(entity, *document.getDocument()));
    };
    KV_LevelEntity* const portal = left->hasChildNamed("ToRight");
    // Numbers run on through the level: the left box has 1 to 6, so its fourth wall is 4, and the
    // third wall of the right box is 6 + 3 = 9.
    EXPECT_EQ(describe(portal), "ToRight: polygon 0x00000004, exit polygon 0x00000009");
    // A portal that was never joined has no polygons, and both numbers are 0.
    EXPECT_EQ(describe(add<KV_LevelEntityPortal>(left, "Lost")),
              "Lost: polygon 0x00000000, exit polygon 0x00000000");
    EXPECT_EQ(describe(glow), "Glow: polygon 0x00000001");
    EXPECT_EQ(describe(left), "");

    KV_PortalDebugCommand command;
    // The light can be described but does not enable the command, nor does a portal selected
    // together with something else. It takes a portal alone.
    select({glow});
    EXPECT_FALSE(command.canExecute());
    select({portal, left});
    EXPECT_FALSE(command.canExecute());
    select({portal});
    EXPECT_TRUE(command.canExecute());
}

} // namespace
