#include "kavro/edits/EntityUndo.h"
#include "kavro/framework/Contributions.h"
#include "kavro/framework/tests/Editor.h"
#include "kavro/geometrytools/GeometryTools.h"
#include "kavro/rendering/Grid.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/geometry/Edge.h"
#include "scenedoc/geometry/Polygon.h"

#include <algorithm>
#include <cmath>

static const bool added = (KV_addGeometryTools(KV_Contributions::instance()), true);

class PortalModeTest : public EditorTest {
protected:
    PortalModeTest() {
        hall = const_cast<KV_LevelEntity*>(document()->accessLevel()->mapNameToObject("::Hall"));
        KV_Grid& grid = *document()->getGrid();
        grid.rotateAroundX(90);
        grid.origin = (hall->getBBoxMin() + hall->getBBoxMax()) / 2;
        activate();
        gui::key(view(), Qt::Key_F7);
    }
    ~PortalModeTest() override { gui::key(view(), Qt::Key_F3); }

    static void activate() { // without a display nobody else does after a dialog
        frame().SetActiveWindow();
        view().SetFocus();
        gui::settle();
    }
    static int rooms() {
        int count = 0;
        for (KV_LevelEntity* entity : document()->accessLevel()->getTopLevelChildren())
            count += dynamic_cast<KV_LevelEntityMesh*>(entity) != nullptr;
        return count;
    }

    // Clicks where the edges of the hall cross the grid, around the room.
    void outline() {
        KV_Grid& grid = *document()->getGrid();
        const M_Vector3d middle = (hall->getBBoxMin() + hall->getBBoxMax()) / 2;
        std::vector<std::pair<double, M_Vector3d>> corners;
        for (const KV_Polygon& polygon : dynamic_cast<KV_LevelEntityMesh*>(hall)->m_polygons)
            for (const KV_Edge& edge : polygon.m_edges) {
                const M_Vector3d a = edge.getWorld(0), b = edge.getWorld(1);
                const double from = grid.normal.dot(a - grid.origin), to = grid.normal.dot(b - grid.origin);
                if (from >= 0 || to <= 0) continue; // each edge once
                const M_Vector3d at = a + (b - a) * (from / (from - to));
                corners.push_back(
                    {std::atan2((at - middle).dot(grid.basis[1]), (at - middle).dot(grid.basis[0])), at});
            }
        std::sort(corners.begin(), corners.end(),
                  [](const auto& a, const auto& b) { return a.first < b.first; });
        for (const auto& [angle, corner] : corners) {
            document()->accessCamera()->setPosition(middle + M_Vector3d(0.1, 0.2, 0.3));
            document()->accessCamera()->setTarget(corner);
            (void)picture();
            const CPoint beside = placeOf(corner) + CSize(3, 0);
            gui::move(view(), {10, 10});
            gui::move(view(), beside);
            gui::click(view(), beside);
        }
    }

    KV_LevelEntity* hall;
};

TEST_F(PortalModeTest, AnOutlineSplitsARoomInOneStep) {
    const int before = rooms();
    outline();
    document()->getGrid()->moveAlongNormal(1);
    gui::click(view(), {50, 50}, Qt::RightButton);
    EXPECT_EQ(rooms(), before) << "the grid has left the outline";
    document()->getGrid()->moveAlongNormal(-1);
    gui::whenModal([](QWidget& dialog) { QTest::keyClick(&dialog, Qt::Key_Return); }); // and weld
    gui::click(view(), {50, 50}, Qt::RightButton);
    EXPECT_EQ(rooms(), before + 1);
    EXPECT_TRUE(document()->IsModified());
    activate();
    gui::key(view(), Qt::Key_Z, Qt::ControlModifier);
    EXPECT_EQ(rooms(), before);
    EXPECT_TRUE(document()->getUndoStack()->isEmpty());
}

// An undo may take away the room that is being cut, and what was selected before the first click.
TEST_F(PortalModeTest, AnOutlineEndsWithItsRoom) {
    KV_CreateEntityUndo* const made = createCreateEntityUndo();
    made->addEntity(hall);
    document()->getUndoStack()->push(made);
    document()->accessSelection()->add(hall);
    outline();
    EXPECT_EQ(document()->accessSelection()->getCount(), 0);
    gui::key(view(), Qt::Key_Z, Qt::ControlModifier);
    (void)picture();
    gui::key(view(), Qt::Key_Escape);
    EXPECT_EQ(document()->accessSelection()->getCount(), 0);
    const int left = rooms();
    gui::click(view(), {50, 50}, Qt::RightButton);
    EXPECT_EQ(rooms(), left);
}

TEST_F(PortalModeTest, TheMiddleButtonOpensTheContextMenu) {
    bool opened = false;
    QTimer::singleShot(0, qApp, [&] {
        if (QWidget* const menu = QApplication::activePopupWidget()) opened = menu->close();
    });
    gui::click(view(), {50, 50}, Qt::MiddleButton);
    EXPECT_TRUE(opened);
}
