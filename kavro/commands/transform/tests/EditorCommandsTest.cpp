#include "kavro/commands/selection/SelectionTools.h"
#include "kavro/commands/transform/TransformTools.h"
#include "kavro/commands/view/ViewTools.h"
#include "kavro/framework/Contributions.h"
#include "kavro/framework/tests/Editor.h"
#include "kavro/rendering/Grid.h"
#include "scenedoc/entities/KavroLevel.h"

#include <gmock/gmock.h>

namespace {

const bool added = [] {
    KV_Contributions& contributions = KV_Contributions::instance();
    KV_addViewTools(contributions);
    KV_addSelectionTools(contributions);
    KV_addTransformTools(contributions);
    return true;
}();

// The designer's hands on the sample level, in object mode.
class EditorCommandsTest : public EditorTest {
protected:
    EditorCommandsTest() {
        document()->setAutoSelectChildren(false);
        gui::key(view(), Qt::Key_F5);
        (void)picture();
    }

    static KV_LevelEntity* entity(const char* path) {
        return const_cast<KV_LevelEntity*>(document()->accessLevel()->mapNameToObject(path));
    }
    static CPoint placeOf(const M_Vector3d& point) {
        KV_RenderingContext& context = *document()->getRenderingContext();
        const M_Vector2 at = context.getCamera()->getViewportCoordinate(M_Vector3(point));
        return {static_cast<int>(at.x * static_cast<float>(context.getWidth())),
                static_cast<int>(at.y * static_cast<float>(context.getHeight()))};
    }
    static CPoint placeOf(const KV_LevelEntity* shown) {
        return placeOf((shown->getBBoxMin() + shown->getBBoxMax()) / 2);
    }
    static void click(const KV_LevelEntity* shown) {
        gui::move(view(), {5, 5}); // the level is new, and has not heard of the mouse yet
        gui::move(view(), placeOf(shown));
        gui::click(view(), placeOf(shown));
    }
    static int steps() { return document()->getUndoStack()->getStepCount(); }
    static void undo() { gui::key(view(), Qt::Key_Z, Qt::ControlModifier); }
};

TEST_F(EditorCommandsTest, KeysMoveAndDelete) {
    KV_LevelEntity* const lamp = entity("::Hall::Lamp");
    const M_Vector3d before = lamp->getWorldPosition();
    click(lamp);
    for (int i = 0; i < 5; ++i) gui::key(view(), Qt::Key_PageUp);
    EXPECT_NEAR((lamp->getWorldPosition() - before).length(), 5 * document()->getGrid()->getResolution(),
                1e-9);
    EXPECT_EQ(steps(), 1);
    undo();
    EXPECT_EQ(lamp->getWorldPosition(), before);

    click(lamp);
    gui::key(view(), Qt::Key_5); // a quarter turn, twice without moving the mouse
    gui::key(view(), Qt::Key_5);
    EXPECT_EQ(steps(), 2);
    EXPECT_NEAR(lamp->getWorldRotation()[0].x, -1, 1e-6);
    undo();
    undo();

    gui::key(view(), Qt::Key_Delete);
    EXPECT_EQ(entity("::Hall::Lamp"), nullptr);
    picture("deleted");
    undo();
    EXPECT_EQ(entity("::Hall::Lamp"), lamp);
}

TEST_F(EditorCommandsTest, TheMouseDragsTheSelection) {
    KV_LevelEntity* const lamp = entity("::Hall::Lamp");
    const M_Vector3d before = lamp->getWorldPosition();
    click(lamp);
    const CPoint from = placeOf(lamp), to(from.x + 60, from.y + 20);
    const auto drag = [&] {
        gui::press(view(), from);
        for (const CPoint at : {CPoint(from.x + 1, from.y), CPoint(from.x + 2, from.y), to})
            gui::move(view(), at);
        EXPECT_EQ(modeName(), "Move");
        EXPECT_NE(lamp->getWorldPosition(), before);
    };
    drag();
    picture("dragged");
    gui::release(view(), to);
    EXPECT_EQ(modeName(), "Object Mode");
    EXPECT_TRUE(document()->IsModified());
    EXPECT_EQ(steps(), 1);
    undo();
    EXPECT_EQ(lamp->getWorldPosition(), before);

    drag();
    gui::key(view(), Qt::Key_Escape);
    EXPECT_EQ(modeName(), "Object Mode");
    EXPECT_EQ(lamp->getWorldPosition(), before);
    gui::release(view(), to);
}

TEST_F(EditorCommandsTest, AHeldKeyTurnsTheSelection) {
    KV_LevelEntity* const lamp = entity("::Hall::Lamp");
    document()->accessPreferences()->setAngleSnap(15);
    click(lamp);
    const CPoint at = placeOf(lamp);
    QTest::keyPress(view().widget(), Qt::Key_2);
    for (int x = 0; x <= 40; ++x) gui::move(view(), CPoint(at.x + x, at.y));
    picture("turned");
    QTest::keyRelease(view().widget(), Qt::Key_2);
    EXPECT_EQ(modeName(), "Object Mode");
    const double turned = std::acos(lamp->getWorldRotation()[0].x) * 180 / std::numbers::pi;
    EXPECT_GT(turned, 10);
    EXPECT_NEAR(std::remainder(turned, 15), 0, 1e-3);
    EXPECT_EQ(steps(), 1);
}

TEST_F(EditorCommandsTest, CutAndPaste) {
    KV_LevelEntity* const lamp = entity("::Hall::Lamp");
    const M_Vector3d before = lamp->getWorldPosition();
    click(lamp);
    gui::key(view(), Qt::Key_C, Qt::ControlModifier);
    gui::key(view(), Qt::Key_V, Qt::ControlModifier);
    ASSERT_NE(entity("::Lamp"), nullptr);
    EXPECT_NEAR((entity("::Lamp")->getWorldPosition() - before).length(), 0, 1e-9);
    undo();
    EXPECT_EQ(entity("::Lamp"), nullptr);

    click(lamp);
    gui::key(view(), Qt::Key_X, Qt::ControlModifier);
    EXPECT_EQ(entity("::Hall::Lamp"), nullptr);
    EXPECT_TRUE(gui::choose(frame(), {"&Edit", "&Paste"}));
    EXPECT_NE(entity("::Lamp"), nullptr);
}

} // namespace
