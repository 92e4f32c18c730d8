/*
 * Draws a square room in an empty document, mirrors the edge under the mouse by key, and presses
 * two more keys without moving the mouse. What the editor has picked by then must be alive.
 */
#include "kavro/commands/selection/SelectionTools.h"
#include "kavro/commands/transform/TransformTools.h"
#include "kavro/geometrytools/tests/GeometryEditor.h"

class MirrorTest : public GeometryEditorTest {
protected:
    static void SetUpTestSuite() {
        // Both tool sets are registered ahead of the base set-up, so that whatever it builds can
        // already find them.
        KV_addSelectionTools(KV_Contributions::instance());
        KV_addTransformTools(KV_Contributions::instance());
        EditorTest::SetUpTestSuite();
    }
};
// Mirroring makes the edges anew; the next key must not use the one that was under the mouse.
TEST_F(MirrorTest, KeysAfterwardsFindNewEdges) {
    close();
    frame().SendMessage(WM_COMMAND, ID_FILE_NEW);
    gui::settle();
    activate();
    lookAt({2, 0, 2}, {2, 9, 6});
    for (const auto& [x, z] : {std::pair(0, 0), {4, 0}, {4, 4}, {0, 4}}) {
        pointAt({double(x), 0, double(z)});
        gui::click(view(), placeOf({double(x), 0, double(z)}));
    }
    gui::click(view(), placeOf({0, 0, 4}), Qt::RightButton);
    gui::settle();
    activate();
    gui::key(view(), Qt::Key_F5);
    (void)picture();
    pointAt({2, 0, 2.5});
    // Without an edge picked before the mirroring, the last check would prove nothing.
    ASSERT_TRUE(document()->getActiveEdge());
    gui::key(view(), Qt::Key_M);
    gui::key(view(), Qt::Key_F4);
    gui::key(view(), Qt::Key_A);
    EXPECT_TRUE(document()->getActivePick().isAlive());
}
