// Where light is measured, and which grids a level gets from it.

#include "lighting/gridbake/GridOutput.h"
#include "samples/levels/RoomBuilder.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityVolLightingBox.h"
#include "testkit/Errors.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstring>
#include <numbers>

using namespace gridbake;

namespace {

struct Grids : testing::Test {
    Grids() { document.createKavroLevelEntities(); }

    // Eight metres wide in all directions.
    KV_LevelEntityMesh& addRoom(const char* name, double x) {
        KV_LevelEntityMesh& mesh = *builder.addRoom(name, {x, 0, 0}, {x + 8, 8, 8}, {});
        builder.addLamp(mesh, {x + 4, 8, 4});
        return mesh;
    }
    // The larger the resolution, the coarser the box: 0 keeps all lines of the grid, 2 every
    // second and 8 every eighth. Tests add their boxes before prepare() makes a Room of the mesh.
    void addBox(KV_LevelEntityMesh& room, const M_Vector3d& middle, double width, int resolution) {
        auto* const box = room.addNew<KV_LevelEntityVolLightingBox>(KV_TYPE_VOL_LIGHTING_BOX, "Box");
        box->setPosition(middle);
        box->setSize({width, width, width});
        box->setResolution(resolution);
    }
    // Makes a new Room at each call, also for a mesh that had one before, so it starts without
    // voxels from an earlier grid.
    Room& prepare(KV_LevelEntityMesh& mesh) {
        document.accessLevel()->handleParenting(true);
        rooms.push_back(std::make_unique<Room>(mesh));
        rooms.back()->buildScene();
        return *rooms.back();
    }
    // Passes the rooms in the order in which they were prepared, which decides who gets a voxel
    // that two of them accept.
    void place(float size) {
        std::vector<Room*> all;
        for (const auto& room : rooms) all.push_back(room.get());
        grid.placeVoxels(all, size);
    }
    // All light of a room has one strength, by which it is known again.
    void light(const Room& room, float strength) {
        // Needs place() first: the voxels listed in a room are those for which the grid has a
        // cell, so find() does not return null here.
        for (const Room::Voxel& voxel : room.voxels)
            grid.find(voxel.x, voxel.y, voxel.z)->light.intensity = strength;
    }

    KV_Document document;
    RoomBuilder builder{document};
    // Held by pointer, so the references that prepare() returned stay valid when the list grows.
    // The cells of the grid point to these rooms, and the rooms refer to meshes of the document,
    // hence the order of the members.
    std::vector<std::unique_ptr<Room>> rooms;
    VoxelGrid grid;
};

// Returns a copy, to which the test macros can bind their references in place of the field itself.
float strengthOf(const LightingData& light) { return light.intensity; } // which lies at any address

TEST_F(Grids, CoverRoomsFromWallToWall) {
    const Room &first = prepare(addRoom("First", 0)), &second = prepare(addRoom("Second", 20));
    place(1);
    EXPECT_EQ(grid.getCount(0), 28);
    EXPECT_EQ(grid.gridPosition(27, 7, 0), M_Vector3(28, 8, 0));
    EXPECT_EQ(first.voxels.size(), 8u * 8 * 8);
    EXPECT_EQ(second.voxels.size(), 8u * 8 * 8);
    EXPECT_EQ(grid.getTotalCells(), 2 * 8 * 8 * 8);
    EXPECT_EQ(grid.find(0, 0, 0)->room, &first);
    EXPECT_EQ(grid.find(14, 0, 0), nullptr) << "between the rooms";
}

TEST_F(Grids, FollowARoomThatWasTurnedAndMoved) {
    KV_LevelEntityMesh& mesh = addRoom("Room", 0);
    mesh.setRotation(M_Matrix3d().makeRotation(M_Vector3d::unitY(), 0.5));
    mesh.setPosition({100, -20, 50});
    const Room& room = prepare(mesh);
    place(1);
    const M_Vector3 spacing = grid.getSpacing();
    const float volume = float(room.voxels.size()) * spacing.x * spacing.y * spacing.z;
    EXPECT_NEAR(volume, 8 * 8 * (8 + spacing.y), 50);
    for (const Room::Voxel& voxel : room.voxels)
        ASSERT_TRUE(mesh.getBoundingBSP()->inside(M_Vector3d(grid.gridPosition(voxel.x, voxel.y, voxel.z))));
}

TEST_F(Grids, HaveOneCellWhereARoomIsFlat) {
    Room& room = prepare(addRoom("Room", 0));
    // A spacing of 9 does not fit into 8 metres, so there is a single line along each axis, and it
    // lies at the room's lower corner.
    place(9);
    ASSERT_EQ(room.voxels.size(), 1u);
    EXPECT_EQ(grid.gridPosition(0, 0, 0), M_Vector3(0, 0, 0));
    storeVolumeLighting(room, grid, 9);
    EXPECT_EQ(room.mesh.getVolumeLighting()->getGrids().at(0).cells.size(), 1u);
}

TEST_F(Grids, ReachIntoFlatBoxesWhateverTheyAsk) {
    // The grid has lines on floor and ceiling alone; its spacing is rounded up, down and down.
    for (const double height : {2.5, 4.0, 4.15, 7.0}) {
        KV_LevelEntityMesh& mesh = *builder.addRoom("Hall", {0, 0, 0}, {12, height, 12}, {});
        builder.addLamp(mesh, {6, height, 6});
        auto* const box = mesh.addNew<KV_LevelEntityVolLightingBox>(KV_TYPE_VOL_LIGHTING_BOX, "Box");
        box->setPosition({6, height / 2, 6});
        box->setSize({12, height, 12});
        box->setResolution(8);
        const Room& room = prepare(mesh);
        // Rooms of earlier turns are still in the list, so the grid is emptied and gets the newest
        // room alone instead of going through place().
        grid = {};
        grid.placeVoxels({rooms.back().get()}, 1);
        // None of these heights has more than eight lines, so every eighth line would be the one
        // on the floor and nothing else.
        EXPECT_TRUE(std::ranges::any_of(room.voxels, [](const Room::Voxel& voxel) { return voxel.y > 0; }))
            << height;
    }
}

TEST_F(Grids, ReachIntoBoxesThatStandOutOfTheirRooms) {
    KV_LevelEntityMesh& ground = addRoom("Ground", 0);
    // Every eighth line goes through some of these rooms only.
    for (const double floor : {8, 10, 12, 14, 16}) {
        KV_LevelEntityMesh& mesh = *builder.addRoom("Upstairs", {0, floor, 0}, {8, floor + 4, 8}, {});
        builder.addLamp(mesh, {4, floor + 4, 4});
        addBox(mesh, {4, floor + 2, 4}, 12, 8);
        Room &below = prepare(ground), &room = prepare(mesh);
        grid = {};
        grid.placeVoxels({&below, &room}, 1);
        EXPECT_FALSE(room.voxels.empty()) << floor;
    }
}

TEST_F(Grids, ReachIntoBoxesThatAreTurned) {
    KV_LevelEntityMesh& mesh = *builder.addRoom("Hall", {0, 0, 0}, {12, 12, 12}, {});
    builder.addLamp(mesh, {6, 12, 6});
    addBox(mesh, {4.9, 4.9, 4.9}, 4.2, 8);
    KV_LevelEntity& box = *mesh.getChildren().back();
    box.setRotation(M_Matrix3d().makeRotation(M_Vector3d::unitY(), std::numbers::pi / 4));
    const Room& room = prepare(mesh);
    place(1);
    EXPECT_TRUE(std::ranges::any_of(room.voxels, [&](const Room::Voxel& voxel) {
        return room.boxes.front()->inside(M_Vector3d(grid.gridPosition(voxel.x, voxel.y, voxel.z)));
    }));
}

TEST_F(Grids, AreAsDenseAsBoxesAsk) {
    KV_LevelEntityMesh& mesh = addRoom("Room", 0);
    addBox(mesh, {2, 2, 2}, 2, 0); // as dense as can be
    addBox(mesh, {6, 6, 6}, 2, 2);
    addBox(mesh, {6, 2, 6}, 0.1, 8); // between the cells
    Room& room = prepare(mesh);
    // 16 lines have 15 gaps, hence 8 / 15. The first box, from 1 to 3, holds the lines at 1.07 to
    // 2.67; the smallest, from 5.95 to 6.05, falls between those at 5.87 and 6.4.
    place(0.5f); // 16 cells along each axis, 0.53 apart
    // Within the first box 2 to 5, within the second 10 and 12, and everywhere 0 and 8.
    EXPECT_EQ(room.voxels.size(), 4u * 4 * 4 + 2 * 2 * 2 + 2 * 2 * 2);
    light(room, 3);

    storeVolumeLighting(room, grid, 0.5f);
    const std::vector<KV_VolumeLighting::Grid>& grids = room.mesh.getVolumeLighting()->getGrids();
    ASSERT_EQ(grids.size(), 2u);
    EXPECT_THAT(grids[0].count, testing::Each(5)); // one more on each side
    EXPECT_THAT(grids[1].count, testing::Each(6));
    // All light in the room has strength 3, so a stored cell with anything else was left empty or
    // mixed with emptiness, also among those that were added around the box.
    for (const KV_VolumeLighting::Grid& stored : grids)
        for (const LightingData& cell : stored.cells) ASSERT_FLOAT_EQ(strengthOf(cell), 3);
}

TEST_F(Grids, HaveCellsInEveryBoxThatIsLargerThanTheyAre) {
    KV_LevelEntityMesh& mesh = addRoom("Room", 0);
    addBox(mesh, {4, 4, 4}, 2, 8);
    const Room& room = prepare(mesh);
    place(1); // 1.14 apart
    EXPECT_EQ(room.voxels.size(), 2u * 2 * 2 + 1) << "and the corner of the room";
}

TEST_F(Grids, TakeTheNextRoomsLightBeyondADoorwayOnly) {
    KV_LevelEntityMesh &a = addRoom("First", 0), &b = addRoom("Second", 8);
    Room &first = prepare(a), &second = prepare(b);
    place(1);
    light(first, 1);
    light(second, 2);
    // Stores the first room's grid anew each time, so that a link added in between counts, and
    // reads its last column along x, which lies beyond the wall at 8.
    const auto strengthBeyond = [&](int z) {
        storeVolumeLighting(first, grid, 1);
        const KV_VolumeLighting::Grid& stored = first.mesh.getVolumeLighting()->getGrids().at(0);
        const CellBox box{stored.count[0], stored.count[1], stored.count[2]};
        return strengthOf(stored.cells.at(box.indexOf(box.dx - 1, 0, z)));
    };
    // The neighbour has light there, but without a link the cell is filled from the room's own.
    EXPECT_FLOAT_EQ(strengthBeyond(0), 1);
    first.links.push_back({&second, {{8, 0, 0.5f}, {8, 2, 0.5f}, {8, 2, 1.5f}, {8, 0, 1.5f}}});
    EXPECT_FLOAT_EQ(strengthBeyond(0), 2);
    EXPECT_FLOAT_EQ(strengthBeyond(2), 2) << "up to there it counts for what stands in the doorway";
    EXPECT_FLOAT_EQ(strengthBeyond(3), 1) << "behind the wall";
}

TEST_F(Grids, GiveAPassageBetweenTheirCellsTheLightOfItsRooms) {
    KV_LevelEntityMesh &a = addRoom("First", 0), &b = addRoom("Second", 8.6),
                       &between = *builder.addRoom("Passage", {8, 0, 3}, {8.6, 8, 5}, {});
    builder.addLamp(between, {8.3, 8, 4});
    Room &first = prepare(a), &second = prepare(b), &passage = prepare(between);
    place(2);
    ASSERT_TRUE(passage.voxels.empty());
    light(first, 100);
    light(second, 200);
    storeVolumeLighting(passage, grid, 2);
    EXPECT_FALSE(between.getVolumeLighting()->isConstructed()) << "it leads nowhere";

    passage.links = {{&first, {{8, 0, 3}, {8, 2, 5}}}, {&second, {{8.6f, 0, 3}, {8.6f, 2, 5}}}};
    storeVolumeLighting(passage, grid, 2);
    M_Vector3 ambient, light, direction;
    between.getVolumeLighting()->sample({8.3f, 1, 4}, ambient, light, direction);
    // The place is in the middle between the two lines and so between both rooms, whose strengths
    // 100 and 200 average to 150.
    EXPECT_NEAR(light.x, 150, 20);
}

// Else what goes through a doorway would turn brighter or darker from one step to the next.
TEST_F(Grids, OfTwoRoomsAgreeInTheDoorwayHoweverDenseTheyAre) {
    KV_LevelEntityMesh &a = addRoom("First", 0), &b = addRoom("Second", 8);
    // Slightly wider than the rooms, so that the boxes take in the walls and the doorway too.
    addBox(a, {4, 4, 4}, 8.1, 3);
    addBox(b, {12, 4, 4}, 8.1, 1);
    Room &first = prepare(a), &second = prepare(b);
    const std::vector<M_Vector3> doorway = {{8, 0, 3}, {8, 2, 3}, {8, 2, 5}, {8, 0, 5}};
    first.links.push_back({&second, doorway});
    second.links.push_back({&first, doorway});
    place(0.7f);
    // Every third line along three axes leaves about one voxel in 27, so the first room is far
    // coarser than the second.
    EXPECT_LT(first.voxels.size(), second.voxels.size() / 5);
    light(first, 1);
    light(second, 200);
    // Both rooms have their light before either is stored, because each takes some of the other's
    // at the doorway.
    for (Room* const room : {&first, &second}) storeVolumeLighting(*room, grid, 0.7f);
    // Steps over the opening in the plane x = 8, which both rooms share, within its outline of 0
    // to 2 in height and 3 to 5 in depth.
    for (float y = 0.1f; y < 2; y += 0.3f)
        for (float z = 3.1f; z < 5; z += 0.3f) {
            M_Vector3 ambient, direction, light[2];
            a.getVolumeLighting()->sample({8, y, z}, ambient, light[0], direction);
            b.getVolumeLighting()->sample({8, y, z}, ambient, light[1], direction);
            EXPECT_NEAR(light[0].x, light[1].x, 0.001f);
        }
}

TEST_F(Grids, ThatAreTooLargeAreRefusedWithTheirSize) {
    prepare(addRoom("Here", 0));
    prepare(addRoom("Astray", 1e10));
    EXPECT_THAT(testkit::errorOf([&] { place(0.1f); }), testing::HasSubstr("x 80 x 80 cells"));
    // Even at 4 apart some 2.5 billion lines are needed along x, more than a 32-bit int can count,
    // and the message still has to name the other two sizes.
    EXPECT_THAT(testkit::errorOf([&] { place(4); }), testing::HasSubstr("x 2 x 2 cells"));
}

// Twelve cells in a row of which only the first is valid: cells 1 to 8 take over its light, and
// cell 9 is the first out of reach.
TEST(EmptyCells, AreFilledUpToEightCellsFar) {
    const CellBox box{12, 1, 1};
    std::vector<LightingData> records(box.size(), {.direction = {}});
    std::vector<bool> valid(box.size());
    encodeLighting(records[0], {200, 100, 100}, {0, -1, 0});
    records[0].intensity = 2;
    valid[0] = true;
    fillEmptyCells(records, valid, box);
    for (std::size_t i = 1; i <= 8; ++i) {
        EXPECT_EQ(strengthOf(records[i]), 2);
        // A direction of -1 is stored as 0, 0 as 127 and 1 as 254.
        EXPECT_EQ(records[i].direction[1], 0);
        // The weaker channels have half of the strongest, 100 of 200, which is 127 of 255.
        EXPECT_EQ(records[i].saturation, 127);
    }
    const LightingData none = {.direction = {}};
    // Compares all bytes, so no field of the cell may have been touched.
    EXPECT_EQ(std::memcmp(&records[9], &none, sizeof none), 0);
}

TEST(EmptyCells, WeighDirectionsByTheirStrength) {
    const CellBox box{3, 1, 1};
    std::vector<LightingData> records(box.size());
    encodeLighting(records[0], {}, {}); // darkness comes from nowhere
    encodeLighting(records[2], {100, 0, 0}, {0, 0, 1});
    records[2].intensity = 1;
    std::vector<bool> valid = {true, false, true};
    fillEmptyCells(records, valid, box);
    // A plain mean would give the dark neighbour a say in the direction. Weighed by strength, 0
    // against 1, the lit one alone decides it, while strength and colour are halved: 1 to 0.5 and
    // 100 to 50.
    EXPECT_THAT(records[1].direction, testing::ElementsAre(127, 127, 254));
    EXPECT_EQ(strengthOf(records[1]), 0.5f);
    EXPECT_EQ(records[1].ambient[0] + 0, 50);
}

} // namespace
