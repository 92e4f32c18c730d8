#include "kavro/edits/SavedTransform.h"

#include "kavro/edits/tests/Level.h"

namespace {

// What moves in a room is lit by it, wherever the room has gone.
TEST_F(LevelTest, MeasuredLightGoesAlongWithItsRoom) {
    KV_LevelEntityMesh* const room = addBox(document.accessLevel(), "Room", {1, 0, 0}, {5, 2, 2});
    auto measured = std::make_unique<KV_VolumeLighting>();
    measured->addGrid({1.1f, 0, 0}, {5, 2, 2}, 1, 1, 1, {{}});
    measured->addGrid({1, 0, 0}, {2, 1, 1}, 1, 1, 1, {{}});
    room->replaceVolumeLighting(std::move(measured));
    const std::vector<KV_VolumeLighting::Grid>& grids = room->getVolumeLighting()->getGrids();
    const KV_SavedTransform before(room);
    for (const double x : {0.1, 300.7, -40.0}) before.place({{}, {x, 0, 3}}, false); // as a mouse drags it
    EXPECT_EQ(grids[0].max, M_Vector3(-35, 2, 5));
    EXPECT_EQ(grids[1].min, M_Vector3(-39, 0, 3));
    before.restore();
    EXPECT_EQ(grids[0].min, M_Vector3(1.1f, 0, 0));
}

} // namespace
