/*
 * Times writeAINetwork on a single hall full of waypoints and, for comparison, the bare line tests
 * between the same points, so that their share of the cost can be seen. Each benchmark builds its
 * own Floor outside the timed loop, which sets up the simulation and takes the level through the
 * steps that come before the network.
 */
#include "bedrock/File.h"
#include "runtime/bodysim/CollisionLayers.h"
#include "runtime/bodysim/FatLineSegmentTest.h"
#include "runtime/bodysim/LineSegment.h"
#include "runtime/bodysim/LineSegmentTest.h"
#include "runtime/bodysim/PhysicalSimulation.h"
#include "samples/levels/Levels.h"
#include "samples/levels/RoomBuilder.h"
#include "scenedoc/document/SharedDB.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "testkit/Source.h"
#include "zoneforge/export/LevelExport.h"
#include "zoneforge/export/Zoneforge.h"
#include "zoneforge/gameplay/AINetwork.h"
#include "zoneforge/geometry/Rooms.h"

#include <benchmark/benchmark.h>

using namespace zoneforge;

namespace {

constexpr int Side = 45; // 2025 points on one floor

// Fills the floor row by row, half a unit away from the walls: point 46 has remainder 1 and
// quotient 1, so it lies at x = 1.5, z = 1.5.
M_Vector3 placeOf(int i) { return {0.5f + float(i % Side), 0, 0.5f + float(i / Side)}; }

// The level and the room's body, in which both are measured.
struct Floor {
    Floor() {
        R_File::setArchiveHandling(0);
        useSharedDB(testkit::source("samples/shareddb"));
        KV_SharedDB::createInstance();
        X_PhysicalSimulation::setup();
        // The world has to exist before writeRooms, as the bodies of rooms are added to it.
        X_PhysicalSimulation::getInstance()->createWorld(1000);
        document = std::make_unique<KV_Document>();
        document->createKavroLevelEntities();
        KV_LevelEntity* const room =
            RoomBuilder(*document).addRoom("Hall", {0, 0, 0}, {double(Side), 3, double(Side)}, {});
        for (int i = 0; i < Side * Side; ++i)
            room->addNew(KV_TYPE_WAYPOINT, ("wp" + std::to_string(i)).c_str())
                ->setPosition(M_Vector3d(placeOf(i)));
        prepareLevel(*document);
        level = std::make_unique<LevelExport>(*document, ExportOptions(), "");
        level->lightmaps.combine(*level);
        level->materials.collect(*level);
        writeRooms(*level);
    }
    // Undoes the constructor backwards. The members would go by themselves only after this body,
    // when the simulation and the shared database are gone already.
    ~Floor() {
        level.reset();
        document.reset();
        X_PhysicalSimulation::cleanup();
        KV_SharedDB::deleteInstance();
    }
    std::unique_ptr<KV_Document> document;
    std::unique_ptr<LevelExport> level;
};

void network(benchmark::State& state) {
    const Floor floor;
    for (auto _ : state) writeAINetwork(*floor.level);
}

void lineTestsAlone(benchmark::State& state) {
    const Floor floor;
    const M_Vector3 up(0, 0.5f, 0);
    // Takes each pair once, which makes 2025 * 2024 / 2 = 2049300 lines. The fat test is asked
    // only where the thin line is clear.
    for (auto _ : state)
        for (int i = 0; i < Side * Side; ++i)
            for (int j = i + 1; j < Side * Side; ++j) {
                const X_LineSegment line(placeOf(i) + up, placeOf(j) + up);
                constexpr unsigned mask = X_CollisionLayers::RoomEnemy;
                if (X_LineSegmentTest::getInstance()->hasLineOfSight(line, mask, 0, nullptr, nullptr))
                    benchmark::DoNotOptimize(
                        X_FatLineSegmentTest::getInstance()->hasFatLineOfSight(line, 0.3f, mask, 0, nullptr));
            }
}

// A fixed single iteration keeps the library from repeating so long a run.
BENCHMARK(lineTestsAlone)->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK(network)->Unit(benchmark::kMillisecond)->Iterations(1);

} // namespace
