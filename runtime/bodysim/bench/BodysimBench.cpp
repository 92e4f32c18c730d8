/*
 * Times the building and reading of collision trees, the merging of vertices, line tests and whole
 * simulation steps. Tree building, line tests and steps have a counterpart in plain Bullet,
 * registered just before them. Meshes shared with those counterparts become geometries through
 * makeGeometry, and the line tests and steps then put them into a World as rooms. What is prepared
 * before the loop over the state is not timed.
 */
#include "bedrock/MemoryFile.h"
#include "platform/physics/bench/PlainBullet.h"
#include "runtime/bodysim/FatLineSegmentTest.h"
#include "runtime/bodysim/LineSegment.h"
#include "runtime/bodysim/LineSegmentTest.h"
#include "runtime/bodysim/tests/Fixtures.h"

// Each thing beside plain Bullet doing the same.

namespace {

using namespace physicsbench;
using bodysimtest::AnyObject;
using bodysimtest::AnyRoom;

// The arrays must be allocated and handed over before the loops can fill them. The caller gets the
// geometry and has to free it, or pass it on to a world.
X_HavokGeometry* makeGeometry(const Mesh& mesh) {
    X_HavokGeometry* const geometry = X_HavokGeometry::allocateGeometry();
    const hkMesh source = mesh.get();
    geometry->setVertices(X_HavokGeometry::allocateVertices(source.vertexCount), source.vertexCount);
    geometry->setTriangles(X_HavokGeometry::allocateTriangleIndices(source.triangleCount),
                           source.triangleCount);
    for (int i = 0; i < source.vertexCount; ++i) {
        const float* v = source.vertices + 3 * i;
        geometry->setVertex(i, {v[0], v[1], v[2]});
    }
    for (int i = 0; i < source.triangleCount; ++i) {
        const std::uint16_t* corners = source.indices + 3 * i;
        geometry->setTriangleIndices(i, corners[0], corners[1], corners[2]);
    }
    geometry->setCollisionMask(AnyRoom);
    return geometry;
}

BENCHMARK(buildTree_Bullet)->Unit(benchmark::kMillisecond);

void buildTree(benchmark::State& state) {
    X_HavokGeometry* const geometry = makeGeometry(largestMesh());
    // The same geometry is built again in each pass, so whatever a rebuild does about the tree
    // before it is timed too.
    for (auto _ : state) geometry->calculateMoppAndBuildBVTree();
    X_HavokGeometry::freeGeometryAndArrays(geometry);
}
BENCHMARK(buildTree)->Unit(benchmark::kMillisecond);

void readTree(benchmark::State& state) {
    X_HavokGeometry* const geometry = makeGeometry(largestMesh());
    R_MemoryFile file(1000000);
    geometry->writeMopp(file);
    for (auto _ : state) {
        // Without going back to the start, the second pass would read past the only tree in the
        // file.
        file.toRead();
        geometry->readMoppAndBuildBVTree(file);
    }
    X_HavokGeometry::freeGeometryAndArrays(geometry);
}
BENCHMARK(readTree)->Unit(benchmark::kMillisecond);

void removeDuplicates(benchmark::State& state) {
    const int count = static_cast<int>(state.range(0));
    const std::unique_ptr<M_Vector3[]> source(new M_Vector3[count]);
    // Points share an x in threes, but none occurs twice: 3, 4 and 5 give (1, 3), (1, 4) and (1,
    // 5).
    for (int i = 0; i < count; ++i) source[i] = {static_cast<float>(i / 3), static_cast<float>(i % 100), 0};
    X_HavokGeometry* const geometry = X_HavokGeometry::allocateGeometry();
    M_Vector3* const vertices = X_HavokGeometry::allocateVertices(count);
    for (auto _ : state) {
        // The removal works on this array, so each pass needs the points afresh. The copying is
        // part of the measured time.
        std::copy_n(source.get(), count, vertices);
        geometry->setVertices(vertices, count);
        benchmark::DoNotOptimize(geometry->removeDuplicateVertices());
    }
    X_HavokGeometry::freeGeometryAndArrays(geometry);
    state.SetComplexityN(count);
}
// Doubles the count from 2048 to 16384 and fits the times to a straight line.
BENCHMARK(removeDuplicates)->RangeMultiplier(2)->Range(1 << 11, 1 << 14)->Complexity(benchmark::oN);

BENCHMARK(lineTests_Bullet)->Unit(benchmark::kMillisecond);

void lineTests(benchmark::State& state) {
    bodysimtest::World world(1000);
    for (const Mesh& room : lineLevel().rooms) world.addRoom(makeGeometry(room));
    int hits = 0;
    for (auto _ : state) {
        // Starts anew in each pass, so the counter shows the hits of one pass whatever the number
        // of passes.
        hits = 0;
        // The points lie in pairs, the start of a line and then its end.
        for (std::size_t i = 0; i < lineLevel().lines.size(); i += 2) {
            const hkVector4 &from = lineLevel().lines[i], &to = lineLevel().lines[i + 1];
            X_LineSegmentTestResult result;
            X_LineSegmentTest::getInstance()->findClosestPointOfCollision(
                &result, {{from.x, from.y, from.z}, {to.x, to.y, to.z}}, AnyRoom, 0, nullptr, nullptr);
            hits += result.hasCollided();
        }
    }
    state.counters["hits"] = hits;
}
BENCHMARK(lineTests)->Unit(benchmark::kMillisecond);

// What tells the exporter which places see each other.
void fatLineTests(benchmark::State& state) {
    bodysimtest::World world(1000);
    for (const Mesh& room : lineLevel().rooms) world.addRoom(makeGeometry(room));
    for (auto _ : state)
        for (std::size_t i = 0; i < 1000; i += 2) {
            // Only the first 1000 points are used, which makes 500 lines, and both ends are raised
            // by 2.
            const hkVector4 &from = lineLevel().lines[i], &to = lineLevel().lines[i + 1];
            benchmark::DoNotOptimize(X_FatLineSegmentTest::getInstance()->hasFatLineOfSight(
                {{from.x, from.y + 2, from.z}, {to.x, to.y + 2, to.z}}, 0.3f, AnyRoom, 0, nullptr));
        }
}
BENCHMARK(fatLineTests)->Unit(benchmark::kMillisecond);

BENCHMARK(step_Bullet)->Unit(benchmark::kMicrosecond);

void step(benchmark::State& state) {
    bodysimtest::World world(1000);
    Mesh floor;
    floor.addFloor(200, 50);
    world.addRoom(makeGeometry(floor));
    std::vector<X_RigidBodyDynamicObject*> bodies;
    for (int i = 0; i < Resting + Moving; ++i) {
        const M_Matrix4x3 place{{}, {placeOf(i).x, placeOf(i).y, placeOf(i).z}};
        bodies.push_back(i == 0 ? &world.addCrate(place, 1, 10) : &world.addCopy(*bodies.front(), place));
    }
    int time = 0;
    const auto step = [&] {
        // The moving bodies get a new kick every 60 steps, which is once per simulated second. As
        // the time is counted up first, kick() sees 1, 61, 121 and so on.
        if (time++ % 60 == 0)
            for (int i = Resting; i < Resting + Moving; ++i) bodies[i]->setLinearVelocity(kick(i, time));
        world.simulation().stepSimulation(1 / 60.0f);
    };
    // Five simulated seconds pass untimed, so that the timed steps do not begin with bodies just
    // put into the world.
    for (int i = 0; i < 300; ++i) step();
    for (auto _ : state) step();
    // Sleeping bodies cost less, so a time means little without the number of those still awake at
    // the end.
    int active = 0;
    for (const X_RigidBodyDynamicObject* body : bodies) active += body->isActive();
    state.counters["active"] = active;
}
BENCHMARK(step)->Unit(benchmark::kMicrosecond);

} // namespace
