/*
 * Plays the "G" key and a mouse click in the editor's view, and checks that the click makes the
 * selected guard a child of the trigger. The commands have to be registered before the editor is
 * used, which a static initializer takes care of.
 */
#include "kavro/commands/selection/SelectionTools.h"
#include "kavro/commands/transform/TransformTools.h"
#include "kavro/commands/view/ViewTools.h"
#include "kavro/framework/Contributions.h"
#include "kavro/framework/tests/Editor.h"
#include "platform/windows/Desktop.h"
#include "scenedoc/entities/KavroLevel.h"

// Exists for its side effect: the lambda runs while the statics of the program are initialized,
// before the first test starts.
static const bool added = [] {
    KV_Contributions& contributions = KV_Contributions::instance();
    KV_addViewTools(contributions);
    KV_addSelectionTools(contributions);
    KV_addTransformTools(contributions);
    return true;
}();

class GroupingByMouseTest : public EditorTest {
protected:
    static KV_LevelEntity* entity(const char* path) {
        return const_cast<KV_LevelEntity*>(document()->accessLevel()->mapNameToObject(path));
    }
};

TEST_F(GroupingByMouseTest, TakesTheFirstClickAndNoMore) {
    document()->setAutoSelectChildren(false);
    gui::key(view(), Qt::Key_F5);
    (void)picture();
    KV_LevelEntity *const guard = entity("::Hall::guard1"), *const trigger = entity("::Hall::DoorTrigger");
    const M_Vector3d before = guard->getWorldPosition();
    document()->accessSelection()->add(guard);
    const CPoint at = placeOf(trigger->getWorldPosition());
    CPoint pointer = at; // a tool keeps it inside of the view
    view().ClientToScreen(&pointer);
    // The real cursor goes to the same point as the simulated events, so that code which asks
    // Windows for the position agrees with them.
    SetCursorPos(pointer.x, pointer.y);
    gui::move(view(), at);
    gui::key(view(), Qt::Key_G);
    gui::press(view(), at);
    EXPECT_EQ(guard->getParent(), trigger) << "without a movement after the key";
    // The button is still down during these moves; the position compared below shows that they do
    // not drag the guard along.
    for (const int way : {20, 40}) gui::move(view(), CPoint(at.x + way, at.y)); // a hand in a hurry
    gui::release(view(), CPoint(at.x + 40, at.y));
    EXPECT_EQ(modeName(), "Object Mode");
    EXPECT_EQ(guard->getWorldPosition(), before);
    EXPECT_TRUE(guard->selected());
    // Key, click and movements together make one step.
    EXPECT_EQ(document()->getUndoStack()->getStepCount(), 1);
}
