#include "lighting/bounceworker/tests/PathTracer.h"

#include "lighting/bounceworker/RadiositySolver.h"
#include "lighting/bounceworker/tests/Room.h"

#include <gtest/gtest.h>

using namespace GI;

namespace {

// Lights a room, and compares each surface with what paths find among all cells of the scene.
void expectAgreement(Scene& scene, const Room& room, double tolerance) {
    testing::internal::CaptureStdout();
    const RadiositySolver::Lumigraphs incoming;
    RadiositySolver::Lumigraphs outgoing;
    RadiositySolver solver(scene, room.cell().energy, incoming, outgoing);
    while (solver.step()) {
    }
    solver.finishCell();
    testing::internal::GetCapturedStdout();

    std::vector<CellSurfaces> cells;
    for (const auto& [id, cell] : scene.cells) cells.emplace_back(scene, cell);
    const std::vector<float> traced = PathTracer(cells).light(cells[0]);
    for (std::uint32_t i = 0; i < traced.size(); ++i)
        EXPECT_NEAR(room.received(i) / room.area(i), traced[i], tolerance * traced[i]) << "surface " << i;
}

TEST(PathTracer, AgreesWithTheSolverOnEachSurfaceOfAHall) {
    Scene scene;
    Room room(scene);
    // As many shots as at the editor's default quality, but to the last of the light.
    scene.viewportSize = 256;
    scene.maxEnergyPerShoot = 20;
    Room::Surface wall;
    wall.colour = {128, 128, 128, 255};
    room.addBox({0, 0, 0}, {12, 4, 8}, true, wall);
    for (const float x : {2.5f, 5.6f, 8.7f})
        for (const float z : {2.0f, 5.2f}) room.addBox({x, 0, z}, {x + 0.5f, 4, z + 0.5f}, false, wall);
    wall.emission = 10000;
    for (const float x : {1.2f, 4.2f, 7.3f, 10.2f})
        room.add({x, 3.98f, 3.7f}, {0.7f, 0, 0}, {0, 0, 0.7f}, wall);
    expectAgreement(scene, room, 0.2);
}

// Each wall between two rooms has two faces in one place.
TEST(PathTracer, AgreesWithTheSolverInARoomBetweenTwoOthers) {
    Scene scene;
    Room room(scene);
    Room::Surface surface;
    room.addBox({0, 0, 0}, {3, 3, 3}, true, surface);
    for (const float x : {-3.0f, 3.0f}) Room(scene).addBox({x, 0, -1}, {x + 3, 4, 4}, true, surface);
    surface.emission = 10000;
    room.add({1.3f, 2.98f, 1.3f}, {0.4f, 0, 0}, {0, 0, 0.4f}, surface);
    expectAgreement(scene, room, 0.05);
}

} // namespace
