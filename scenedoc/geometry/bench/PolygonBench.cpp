/*
 * Times the triangulation of generated outlines, the Triangle library alone on the same outlines,
 * and the building and querying of BSP trees. Fixed seeds repeat the input from run to run, which
 * is what lets triangulation and libraryAlone be compared. The trees are built from Hall, a closed
 * room with a stepped floor, or from a ring of bare walls. Input is made ahead of the timed loops,
 * and the two benchmarks that time building report an error when a tree fails.
 */
#include "scenedoc/geometry/BSPTree.h"
#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/geometry/VertexIndex.h"

#include <benchmark/benchmark.h>
#include <triangle.h>

#include <cmath>
#include <numbers>
#include <random>

namespace {

using Vector = M_Vector3d;

// As levels are: mostly quads, many triangles, some outlines with corners that go in.
void addOutlines(KV_Mesh& mesh, int count) {
    // Must stay alive while faces are added; otherwise each new corner is compared with all
    // vertices so far.
    const KV_VertexIndex index(mesh);
    std::mt19937 random(1);
    for (int i = 0; i < count; ++i) {
        // Of ten kinds, six are quads, two are triangles and two have 6 to 17 corners. The second
        // random number is drawn just for the last two.
        const int kind = random() % 10, corners = kind < 6 ? 4 : kind < 8 ? 3 : 6 + random() % 12;
        std::vector<Vector> ring;
        for (int k = 0; k < corners; ++k) {
            // In the larger outlines every third corner is drawn in to radius 1. With six corners
            // it lands on the line between its neighbours, as 2 * cos(60°) = 1, so outlines with
            // straight corners occur too.
            const double angle = 2 * std::numbers::pi * k / corners,
                         radius = corners > 4 && k % 3 == 0 ? 1 : 2;
            ring.push_back({radius * std::sin(angle), 0, radius * std::cos(angle)});
        }
        mesh.addFace(ring);
    }
}

// One polygon with that many corners, which go in and out by about the length of a side.
void addLargeOutline(KV_Mesh& mesh, int corners) {
    const KV_VertexIndex index(mesh);
    std::mt19937 random(1);
    std::vector<Vector> ring;
    for (int i = 0; i < corners; ++i) {
        // A side is about 628 / corners long and a corner moves out by less than 600 / corners.
        // With 100 corners that is 6.28 against 5.99, so the outline stays equally jagged at any
        // size.
        const double angle = 2 * std::numbers::pi * i / corners,
                     radius = 100 + random() % 1000 * 0.6 / corners;
        ring.push_back({radius * std::sin(angle), 0, radius * std::cos(angle)});
    }
    mesh.addFace(ring);
}

using Fill = void (*)(KV_Mesh& mesh, int size);

// The mesh is filled once and triangulated again in each round, so triangulizeAll must do its full
// work also on polygons that have triangles already.
void triangulation(benchmark::State& state, Fill fill, bool convexify) {
    KV_Mesh mesh(nullptr);
    fill(mesh, static_cast<int>(state.range(0)));
    for (auto _ : state) mesh.triangulizeAll(convexify);
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK_CAPTURE(triangulation, triangles, addOutlines, false)->RangeMultiplier(10)->Range(1000, 100000);
BENCHMARK_CAPTURE(triangulation, convexPieces, addOutlines, true)->RangeMultiplier(10)->Range(1000, 100000);
// Here the size is the number of corners of one polygon, so the items per second are corners, not
// polygons.
BENCHMARK_CAPTURE(triangulation, largeOutline, addLargeOutline, false)
    ->RangeMultiplier(10)
    ->Range(100, 100000);

// What the library alone takes for the same outlines: triangles should stay within one and a half times of
// it.
void libraryAlone(benchmark::State& state, Fill fill) {
    // The mesh serves just to give the same outlines; its own triangulation is outside the timed
    // loop.
    KV_Mesh mesh(nullptr);
    fill(mesh, static_cast<int>(state.range(0)));
    struct Input {
        std::vector<double> points;
        std::vector<int> segments;
    };
    std::vector<Input> inputs;
    for (const KV_Polygon& polygon : mesh.m_polygons) {
        Input& input = inputs.emplace_back();
        const int count = static_cast<int>(polygon.m_edges.size());
        for (int i = 0; i < count; ++i) {
            const Vector& corner = polygon.m_edges[i].getLocal(0);
            // The outlines lie in the plane y = 0, so x and z are enough.
            input.points.insert(input.points.end(), {corner.x, corner.z});
            // The last side leads back to the first corner: with four corners, 3 to 0.
            input.segments.insert(input.segments.end(), {i, (i + 1) % count});
        }
    }
    for (auto _ : state)
        for (Input& input : inputs) {
            // Cleared in each round, because Triangle allocates those output arrays whose pointers
            // are null.
            triangulateio in = {}, out = {};
            in.pointlist = input.points.data();
            // A segment takes two numbers, and a ring has as many corners as sides.
            in.numberofpoints = in.numberofsegments = static_cast<int>(input.segments.size()) / 2;
            in.segmentlist = input.segments.data();
            // p triangulates an outline given by segments, z counts points from 0 as the segments
            // above do, and Q keeps the library quiet. It is an array because triangulate takes a
            // char* that is not const.
            char switches[] = "pzQ";
            triangulate(switches, &in, &out, nullptr);
            // These arrays belong to the caller and are given back by trifree. That happens within
            // the timed loop, so it counts towards the result.
            for (void* array : {static_cast<void*>(out.pointlist), static_cast<void*>(out.pointmarkerlist),
                                static_cast<void*>(out.trianglelist), static_cast<void*>(out.segmentlist),
                                static_cast<void*>(out.segmentmarkerlist)})
                trifree(array);
        }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK_CAPTURE(libraryAlone, triangles, addOutlines)->RangeMultiplier(10)->Range(1000, 100000);
BENCHMARK_CAPTURE(libraryAlone, largeOutline, addLargeOutline)->RangeMultiplier(10)->Range(100, 100000);

// A hall whose floor is a field of blocks of different heights, about as many polygons as asked for.
struct Hall {
    // The side is cut to a whole number: 1000 / 2.75 is 363.6, which gives 19. The true number of
    // polygons differs from the one asked for, so buildBSP counts them.
    explicit Hall(int polygons) : mesh(nullptr), size(static_cast<int>(std::sqrt(polygons / 2.75))) {
        std::mt19937 random(2);
        std::vector<int> heights(static_cast<std::size_t>(size * size));
        for (int& height : heights) height = 1 + random() % 4;
        // Beyond the rim everything is as high as the ceiling, so the cells there get walls up to
        // it and the hall is closed.
        const auto heightAt = [&](int x, int z) {
            return x < 0 || z < 0 || x >= size || z >= size ? Ceiling : heights[x * size + z];
        };
        const KV_VertexIndex index(mesh);
        for (double x = 0; x < size; ++x)
            for (double z = 0; z < size; ++z) {
                // Each cell adds walls just towards higher neighbours, so a step is walled once:
                // between heights 2 and 4, the cell of 2 adds a wall from 2 to 4 and the other
                // adds none.
                const double y = heightAt(x, z), left = heightAt(x - 1, z), right = heightAt(x + 1, z),
                             front = heightAt(x, z - 1), back = heightAt(x, z + 1);
                mesh.addFace({{x, y, z}, {x, y, z + 1}, {x + 1, y, z + 1}, {x + 1, y, z}});
                // Where the neighbour is higher, its wall looks in here.
                if (left > y) mesh.addFace({{x, y, z}, {x, left, z}, {x, left, z + 1}, {x, y, z + 1}});
                if (right > y)
                    mesh.addFace(
                        {{x + 1, y, z + 1}, {x + 1, right, z + 1}, {x + 1, right, z}, {x + 1, y, z}});
                if (front > y) mesh.addFace({{x + 1, y, z}, {x + 1, front, z}, {x, front, z}, {x, y, z}});
                if (back > y)
                    mesh.addFace({{x, y, z + 1}, {x, back, z + 1}, {x + 1, back, z + 1}, {x + 1, y, z + 1}});
            }
        const double s = size, y = Ceiling;
        // Runs the other way round than the floors, so that it looks down into the hall.
        mesh.addFace({{0, y, 0}, {s, y, 0}, {s, y, s}, {0, y, s}});
        mesh.transform();
    }

    static constexpr int Ceiling = 6;
    KV_Mesh mesh;
    int size;
};

void buildBSP(benchmark::State& state) {
    const Hall hall(static_cast<int>(state.range(0)));
    bool built = true;
    for (auto _ : state) {
        KV_BSPTree tree;
        // After a failure the remaining rounds build nothing, so their times mean nothing and the
        // error below replaces them.
        built = built && tree.build(hall.mesh);
    }
    if (!built) state.SkipWithError("The tree was not built.");
    state.SetItemsProcessed(state.iterations() * hall.mesh.m_polygons.count());
}
BENCHMARK(buildBSP)->RangeMultiplier(10)->Range(1000, 100000)->Unit(benchmark::kMillisecond);

// Walls that bulge the same way: each lies in front of all others.
void buildRoundBSP(benchmark::State& state) {
    const int count = static_cast<int>(state.range(0));
    KV_BSPTree::Ngons walls;
    for (int i = 0; i < count; ++i) {
        const auto corner = [&](int at, double height) {
            const double angle = 2 * std::numbers::pi * at / count;
            return Vector(1000 * std::cos(angle), height, 1000 * std::sin(angle));
        };
        KV_Ngon& wall = walls.emplace_back();
        for (const Vector& position : {corner(i, 0), corner(i + 1, 0), corner(i + 1, 9), corner(i, 9)})
            wall.addVertex(position);
        // For the first wall this is +z crossed with up, which gives -x: towards the middle of the
        // ring.
        wall.m_plane = {(wall.m_vertices[1] - wall.m_vertices[0]) ^ Vector(0, 1, 0), wall.m_vertices[0]};
    }
    for (auto _ : state) {
        KV_BSPTree tree;
        // build empties the list it is given, so each round needs a copy, and the time includes
        // making it.
        KV_BSPTree::Ngons copy = walls;
        // With 100 walls the middle of a wall is 999.5 from the centre, so 999 is within the ring
        // and 1001 outside for all sizes. There is neither floor nor ceiling, so the height does
        // not matter.
        if (!tree.build(copy) || !tree.inside({0, 0, 999}) || tree.inside({0, 0, 1001}))
            state.SkipWithError("The tree is wrong.");
    }
    state.SetItemsProcessed(state.iterations() * count);
}
BENCHMARK(buildRoundBSP)->RangeMultiplier(10)->Range(100, 10000)->Unit(benchmark::kMillisecond);

void pointInBSP(benchmark::State& state) {
    const Hall hall(static_cast<int>(state.range(0)));
    KV_BSPTree tree;
    tree.build(hall.mesh);
    std::mt19937 random(3);
    // Blocks end at 1 to 4 and the ceiling is at 6, so heights up to 7 give points within blocks,
    // in the hall and above it.
    std::uniform_real_distribution<> place(0, hall.size), height(0, 7);
    for (auto _ : state)
        benchmark::DoNotOptimize(tree.inside({place(random), height(random), place(random)}));
}
BENCHMARK(pointInBSP)->RangeMultiplier(10)->Range(1000, 100000);

} // namespace
