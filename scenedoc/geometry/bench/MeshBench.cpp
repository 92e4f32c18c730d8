/*
 * Times the heavier operations of a mesh, from welding to pushing a plane, on generated ground of
 * up to 100000 tiles or on a floor with pillars. Operations that change the mesh for good go
 * through runOnTiles, which builds a new one for each round while the clock stands still. The
 * others build theirs once, as they read it, load the same content again or take their step back
 * in the next round.
 */
#include "bedrock/MemoryFile.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/geometry/VertexIndex.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <cstdint>
#include <memory>

namespace {

using Vector = M_Vector3d;

// A square of tiles on rolling ground, like an imported landscape: every tile has corners of its own.
KV_Mesh* makeTiles(KV_Document& document, int polygons, double height = 0.25) {
    document.createKavroLevelEntities();
    auto* mesh = static_cast<KV_Mesh*>(document.accessLevel()->getNewMesh());
    // The root is rounded, so the square may be incomplete: 1000 tiles give a side of 32, with 31
    // full rows and 8 tiles in the last.
    const int side = static_cast<int>(std::lround(std::sqrt(polygons)));
    // Heights run through 0 to 4 times the given height as x grows: x = 1 gives 7 % 5 = 2, thus
    // 0.5 by default. Along z they change just every 16 rows, as z / 16 is a whole number, and
    // there the edges of neighbouring tiles do not meet.
    const auto corner = [=](int x, int z) { return Vector(x, height * ((x * 7 + z / 16 * 3) % 5), z); };
    for (int i = 0; i < polygons; ++i) {
        const int x = i % side, z = i / side;
        KV_Polygon* tile = mesh->addPolygon();
        // The far corners take their height from z, not from z + 1. So both ends of a side along z
        // are level and the tile is flat.
        const Vector ring[] = {corner(x, z), corner(x, z) + Vector(0, 0, 1),
                               corner(x + 1, z) + Vector(0, 0, 1), corner(x + 1, z)};
        for (const Vector& position : ring) tile->addVertex(position);
        // The first side runs along z and the second towards +x, so the product points up.
        tile->m_normal = tile->m_referenceNormal = ((ring[1] - ring[0]) ^ (ring[2] - ring[1])).normalize();
        tile->m_pointOnPlane = ring[0];
        tile->triangulize(true);
    }
    return mesh;
}

// Times an operation on a fresh mesh.
template <class Operation> void runOnTiles(benchmark::State& state, const Operation& operation) {
    // Lives outside the loop so that the old document is destroyed by the assignment below, while
    // the clock is stopped.
    std::unique_ptr<KV_Document> document;
    for (auto _ : state) {
        state.PauseTiming();
        document = std::make_unique<KV_Document>();
        KV_Mesh* mesh = makeTiles(*document, static_cast<int>(state.range(0)));
        state.ResumeTiming();
        operation(*mesh);
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

void weld(benchmark::State& state) {
    runOnTiles(state, [](KV_Mesh& mesh) {
        CString report;
        mesh.temporaryCreateWeldGroupsAndWeldVertices(0.0005, 0.0005, report);
    });
}

void mendTJunctions(benchmark::State& state) {
    runOnTiles(state, [](KV_Mesh& mesh) { mesh.createVerticesInTJunctions(0.0005); });
}

// Every tile along its middle.
void cut(benchmark::State& state) {
    runOnTiles(state, [](KV_Mesh& mesh) {
        // Has to outlive the cuts, which add vertices to the mesh.
        const KV_VertexIndex index(mesh);
        std::vector<KV_Polygon*> tiles, front, back;
        // The tiles are gathered before the first cut, so that the loop below does not walk
        // m_polygons while split works on the mesh.
        for (KV_Polygon& tile : mesh.m_polygons) tiles.push_back(&tile);
        for (KV_Polygon* tile : tiles)
            tile->split({{1, 0, 0}, tile->m_pointOnPlane + Vector(0.5, 0, 0)}, &mesh, &front, &back, true);
    });
}

void checkConnection(benchmark::State& state) {
    KV_Document document;
    KV_Mesh* mesh = makeTiles(document, static_cast<int>(state.range(0)));
    for (auto _ : state) {
        // New lists for each round, so that separated does not add to the results of the round
        // before.
        std::vector<KV_Polygon*> reached, rest;
        benchmark::DoNotOptimize(mesh->connected(nullptr));
        benchmark::DoNotOptimize(mesh->separated(&mesh->m_polygons.front(), reached, rest));
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

void save(benchmark::State& state) {
    KV_Document document;
    const KV_Mesh* mesh = makeTiles(document, static_cast<int>(state.range(0)));
    std::int64_t bytes = 0;
    for (auto _ : state) {
        // A new file for each round keeps getSize to the bytes of one save.
        R_MemoryFile file(1 << 20);
        mesh->saveEntitySpecificData(file);
        bytes += file.getSize();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
    state.SetBytesProcessed(bytes);
}

void load(benchmark::State& state) {
    KV_Document document;
    KV_Mesh* mesh = makeTiles(document, static_cast<int>(state.range(0)));
    R_MemoryFile file(1 << 20);
    mesh->saveEntitySpecificData(file);
    for (auto _ : state) {
        // The file is written once, so it must be set to reading again before each load.
        file.toRead();
        mesh->loadEntitySpecificData(file);
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
    state.SetBytesProcessed(state.iterations() * file.getSize());
}

void pick(benchmark::State& state) {
    KV_Document document;
    KV_Mesh* mesh = makeTiles(document, static_cast<int>(state.range(0)));
    // The ray starts 50 up over the middle of the square and goes straight down. With heights of
    // at most 1 it meets the ground after 49 to 50, well within the distance of 1000.
    const double middle = std::sqrt(state.range(0)) / 2;
    for (auto _ : state) {
        Vector hit;
        // Set anew in each round, since intersectRay gets it as a variable along with the hit.
        double distance = 1000;
        benchmark::DoNotOptimize(
            mesh->intersectRay(hit, distance, {middle, 50, middle}, {0, -1, 0}, true, false, nullptr));
    }
}

// One step of the mouse while a designer pushes a wall.
void movePlane(benchmark::State& state) {
    KV_Document document;
    KV_Mesh* mesh = makeTiles(document, static_cast<int>(state.range(0)));
    // The lid floats at height 9, clear of the ground, which reaches 1 at most. Its normal and
    // plane are set by hand before it is lofted.
    KV_Polygon* lid = mesh->addPolygon();
    for (const Vector& corner : {Vector(0, 9, 0), Vector(0, 9, 1), Vector(1, 9, 1), Vector(1, 9, 0)})
        lid->addVertex(corner);
    lid->m_normal = lid->m_referenceNormal = {0, 1, 0};
    lid->m_pointOnPlane = {0, 9, 0};
    mesh->loftPolygon(lid, 1);
    // The sign changes after each round, so the wall goes to and fro and does not drift away,
    // however many rounds are run.
    double step = 0.25;
    for (auto _ : state) {
        if (!mesh->movePolygonPlaneWorker(lid, step, 0.25, false, {}, {})) state.SkipWithError("refused");
        step = -step;
    }
}

// The same for a floor whose tiles all move with the one that is pushed.
void moveFloor(benchmark::State& state) {
    KV_Document document;
    // Height 0 puts all tiles into the plane y = 0, which is what makes them move together.
    KV_Mesh* mesh = makeTiles(document, static_cast<int>(state.range(0)), 0);
    double step = 0.25;
    for (auto _ : state) {
        if (!mesh->movePolygonPlaneWorker(&mesh->m_polygons.front(), step, 0.25, false, {}, {}))
            state.SkipWithError("refused");
        step = -step;
    }
}

// The same for one floor on which that many pillars stand.
void moveFloorWithPillars(benchmark::State& state) {
    KV_Document document;
    document.createKavroLevelEntities();
    auto* const mesh = static_cast<KV_Mesh*>(document.accessLevel()->getNewMesh());
    // The sizes registered below are squares, so the number of pillars is exact: 400 gives 20 by
    // 20.
    const int side = static_cast<int>(std::lround(std::sqrt(state.range(0))));
    const Vector up(0, 2, 0);
    const auto square = [](double at, double along, double size) {
        const Vector corner(at, 0, along);
        return std::vector{corner, corner + Vector(0, 0, size), corner + Vector(size, 0, size),
                           corner + Vector(size, 0, 0)};
    };
    KV_Polygon* const floor = mesh->addFace(square(0, 0, 3 * side));
    for (int pillar = 0; pillar < side * side; ++pillar) {
        // Each pillar stands in the middle of a cell of 3 by 3: with a side of 10, pillar 11 is in
        // row 1 and column 1 and covers 4 to 5 both ways. So no two feet touch, nor does one touch
        // the rim.
        const std::vector<Vector> foot = square(3 * (pillar / side) + 1, 3 * (pillar % side) + 1, 1);
        for (std::size_t i = 0; i < foot.size(); ++i) {
            const Vector &a = foot[i], &b = foot[(i + 1) % foot.size()];
            mesh->addFace({b, b + up, a + up, a});
            // The foot runs the same way round as the floor's outline, so its sides are added from
            // b to a: against the outline they bound a hole.
            floor->addEdge(b, a);
        }
        mesh->addFace({foot[0] + up, foot[1] + up, foot[2] + up, foot[3] + up});
    }
    // The holes came after addFace, so the floor needs new triangles that leave them out.
    floor->triangulize(true);
    double step = 0.25;
    for (auto _ : state) {
        if (!mesh->movePolygonPlaneWorker(floor, step, 0.25, false, {}, {})) state.SkipWithError("refused");
        step = -step;
    }
}

// Ends a registration: the number of tiles arrives as state.range(0), and times are shown in
// milliseconds.
#define SIZES Arg(1000)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond)
BENCHMARK(weld)->SIZES;
BENCHMARK(mendTJunctions)->SIZES;
BENCHMARK(cut)->SIZES;
BENCHMARK(checkConnection)->SIZES;
BENCHMARK(save)->SIZES;
BENCHMARK(load)->SIZES;
BENCHMARK(pick)->SIZES;
BENCHMARK(movePlane)->SIZES;
BENCHMARK(moveFloor)->Arg(100)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);
BENCHMARK(moveFloorWithPillars)->Arg(100)->Arg(400)->Arg(900)->Unit(benchmark::kMillisecond);

} // namespace
