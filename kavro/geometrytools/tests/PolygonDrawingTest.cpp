/*
 * Feeds corners on the grid plane to a polygon drawing and checks which are refused, whether the
 * outline may close, and what mesh comes of it. Corners are given as pairs in the plane and
 * unprojected by the current grid, so moving the grid moves them too. The drawing leaves the level
 * alone until it is finished, and one undo then removes the mesh and restores the selection.
 */
#include "kavro/geometrytools/PolygonDrawing.h"

#include "kavro/edits/MaterialController.h"
#include "kavro/geometrytools/MeshCommands.h"
#include "kavro/geometrytools/tests/Soundness.h"
#include "kavro/rendering/Grid.h"

namespace {

class PolygonDrawingTest : public LevelTest {
protected:
    using Corners = std::vector<std::pair<double, double>>;

    Vector at(const std::pair<double, double>& corner) {
        return document.getGrid()->unproject({corner.first, corner.second});
    }
    // How many corners are refused.
    int draw(KV_PolygonDrawing& drawing, const Corners& corners) {
        int refused = 0;
        // A refused corner stays out of the outline and the next one is tried from the last
        // accepted corner, so a case may have a refusal and still close.
        for (const auto& corner : corners) refused += !drawing.addCorner(at(corner));
        return refused;
    }

    KV_FixCommand label;
};

TEST_F(PolygonDrawingTest, RefusesWhatCannotBeFilled) {
    // Corners are judged as they come, the closing side only by canClose. In "closes through a
    // corner" nothing is refused, but the side from (0, 1) to (3, 4) runs through (1, 2), so it
    // cannot close.
    const struct {
        const char* what;
        Corners corners;
        int refused;
        bool closes;
    } cases[] = {
        {"two corners", {{0, 0}, {2, 0}}, 0, false},
        {"triangle", {{0, 0}, {2, 0}, {0, 1}}, 0, true},
        {"the other way around", {{0, 0}, {0, 1}, {2, 0}}, 0, true},
        {"one straight line", {{0, 0}, {1, 0}, {2, 0}}, 0, false},
        {"a corner on a straight side", {{0, 0}, {1, 0}, {2, 0}, {0, 1}}, 0, true},
        {"the last corner again", {{0, 0}, {2, 0}, {2, 0}, {0, 1}}, 1, true},
        {"the first corner again", {{0, 0}, {2, 0}, {0, 1}, {0, 0}}, 1, true},
        {"back over the first side", {{0, 0}, {2, 1}, {-2, -1}, {0, 1}}, 1, true},
        {"back on a later side", {{0, 0}, {3, 0}, {3, 3}, {3, 1}}, 1, true},
        {"onto another side", {{0, 0}, {3, 0}, {3, 3}, {1, 0}}, 1, true},
        {"across another side", {{0, 0}, {3, 0}, {3, 3}, {1, -1}}, 1, true},
        {"closes across a side", {{0, 0}, {3, 0}, {3, 3}, {1, 1}, {4, 3}}, 1, true},
        {"closes through a corner", {{3, 4}, {3, 2}, {1, 2}, {2, 4}, {0, 1}}, 0, false},
        {"closes back over a side", {{0, 0}, {2, 0}, {2, 2}, {3, 2}, {3, 0}}, 0, false},
    };
    for (const auto& [what, corners, refused, closes] : cases) {
        KV_PolygonDrawing drawing(document);
        EXPECT_EQ(draw(drawing, corners), refused) << what;
        EXPECT_EQ(drawing.canClose(), closes) << what;
    }
    KV_PolygonDrawing drawing(document);
    draw(drawing, {{0, 0}, {2, 0}, {1, 5}});
    // Had the corner stayed, giving (1, 5) again would be refused as a repetition of the last one.
    drawing.removeLastCorner();
    EXPECT_EQ(draw(drawing, {{1, 5}, {0, 1}}), 0) << "a corner that was taken back is free";
    document.getGrid()->moveAlongNormal(1);
    EXPECT_EQ(draw(drawing, {{-1, 0}}), 1) << "the grid has left the outline";
}

TEST_F(PolygonDrawingTest, MakesASolidInTheRoomWhereItStands) {
    KV_LevelEntityMesh* const room = addBox(document.accessLevel(), "Room", {0, 0, 0}, {8, 8, 8});
    // The portal makes the level more than a lone box, and the selected room becomes the parent of
    // what is drawn.
    join(room, addBox(document.accessLevel(), "Next", {8, 0, 0}, {9, 8, 8}));
    select({room});
    document.getGrid()->origin = {2, 2, 4};
    // The resolution is also the height of the solid: from the grid at y 2 it reaches 2.5.
    document.getGrid()->setResolution(0.5);
    KV_MaterialController& materials = *document.getMaterialController();
    (void)materials.getDefaultCategory();
    KV_Material* const paint = materials.getDefaultMaterial();
    ASSERT_TRUE(paint);
    // Different numbers for the two directions show up as texture axes of length 2 and 3 below, so
    // swapped axes would be noticed.
    paint->setTiles(2, 3, true);
    const LevelState before = level();
    for (const bool flat : {false, true})
        for (const bool clockwise : {false, true}) {
            // An L with six corners has an inward one. The solid gets six sides, a floor and a
            // top, eight polygons in all. Both directions must give the same mesh.
            Corners corners{{0, 0}, {0, 2}, {1, 2}, {1, 1}, {2, 1}, {2, 0}};
            if (!clockwise) std::reverse(corners.begin(), corners.end());
            materials.clearSelectedMaterials(); // the default one takes its place
            if (clockwise) materials.selectMaterial(paint);
            KV_LevelEntityMesh* mesh;
            {
                // The drawing is gone at the end of this block, so the checks after it see only
                // what finish left in the level.
                KV_PolygonDrawing drawing(document);
                draw(drawing, corners);
                ASSERT_EQ(differences(level(), before), "") << "half a polygon is in the level";
                mesh = drawing.finish(flat, &label);
            }
            EXPECT_EQ(mesh->getParent(), room);
            EXPECT_EQ(faultsOf(document), "");
            EXPECT_EQ(mesh->m_polygons.size(), flat ? 1 : 8);
            EXPECT_EQ(mesh->getBBoxMin(), Vector(2, 2, 2));
            EXPECT_EQ(mesh->getBBoxMax(), Vector(4, flat ? 2 : 2.5, 4));
            EXPECT_TRUE(mesh->selected());
            // Seen from above, the floor of the solid faces into it, as a room's does.
            EXPECT_EQ(mesh->m_polygons.front().m_worldNormal, Vector(0, 1, 0));
            std::set<KV_Polygon*> loose;
            // A flat polygon has open edges with no neighbour, so only the solid counts as
            // connected.
            EXPECT_EQ(mesh->connected(&loose), !flat);
            for (const KV_Polygon& polygon : mesh->m_polygons) {
                EXPECT_EQ(polygon.getMaterial(), paint);
                EXPECT_NEAR(polygon.getUVSpace(0).basis[0].length(), 2, 1e-9);
                EXPECT_NEAR(polygon.getUVSpace(0).basis[1].length(), 3, 1e-9);
            }
            ASSERT_EQ(document.getUndoStack()->getStepCount(), 1);
            undo();
            EXPECT_EQ(differences(level(), before), "");
            EXPECT_TRUE(room->selected());
        }
}

} // namespace
