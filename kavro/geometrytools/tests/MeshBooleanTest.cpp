/*
 * Combines closed, open, tilted and nearly coinciding meshes and checks volumes, surfaces, gaps
 * and the origin of each part. Helpers build the operands, and combine() returns the new mesh
 * while keeping the details of the operation in `last`, where partsOf() finds the pieces of a
 * source polygon. fits() and splits() hold the general laws that random boxes are put through; the
 * other tests each pin down one delicate arrangement. Meshes here are rooms with faces that look
 * inwards, and volumeOf() counts those as positive.
 */
#include "kavro/geometrytools/MeshBoolean.h"

#include "kavro/geometrytools/MeshRim.h"
#include "scenedoc/geometry/VertexIndex.h"
#include "scenedoc/geometry/tests/MeshFixture.h"

#include <cmath>
#include <cstdlib>
#include <functional>
#include <memory>
#include <numbers>
#include <random>

namespace {

using Mesh = std::unique_ptr<KV_LevelEntityMesh>;
// The order of the operands matters for two of these: Difference takes the first mesh away from
// the second, and Cut takes from the second what lies on one side of the first, closing it with
// parts of the first.
constexpr auto Union = KV_BooleanKind::Union, Difference = KV_BooleanKind::Difference,
               Intersection = KV_BooleanKind::Intersection, Cut = KV_BooleanKind::Cut;

// Adds up pyramids from the origin of the mesh to each polygon. In a room of 4 by 2 by 2 at the
// origin, the three faces through the origin give 0 and the others 16 / 3 each, together 16. For
// an open mesh the sum also depends on where the origin lies.
double volumeOf(const KV_Mesh& mesh) {
    double volume = 0;
    for (const KV_Polygon& polygon : mesh.m_polygons) {
        const Vector origin = polygon.m_edges.front().getLocal(0);
        Vector area;
        // The cross products from one corner add up to twice the area as a vector, also for a
        // polygon that is not convex; hence the division by 6 instead of 3.
        for (const KV_Edge& edge : polygon.m_edges)
            area += (edge.getLocal(0) - origin) ^ (edge.getLocal(1) - origin);
        volume -= area.dot(origin) / 6;
    }
    return volume;
}

double surfaceOf(const KV_Mesh& mesh) {
    double surface = 0;
    for (const KV_Polygon& polygon : mesh.m_polygons) surface += polygon.calcArea();
    return surface;
}

// The farthest that a point of an edge lies from an edge that runs the other way.
double widestGap(const KV_Mesh& mesh) {
    // In a closed mesh each stretch of an edge is met by one that runs back along it, so the
    // result is close to 0. Distances rather than shared vertices are compared, so one long edge
    // may face several short ones.
    double widest = 0;
    for (const KV_Polygon& polygon : mesh.m_polygons)
        for (const KV_Edge& edge : polygon.m_edges)
            for (const double at : {0.1, 0.5, 0.9}) {
                // The ends are left out, as other edges of the same corner meet there and would
                // hide a gap.
                const Vector point = edge.getLocal(0) + edge.dir() * at;
                double nearest = 1e9;
                for (const KV_Polygon& other : mesh.m_polygons)
                    for (const KV_Edge& back : other.m_edges) {
                        const Vector along = back.dir();
                        // Edges at a right angle still count as candidates. Without any candidate,
                        // `nearest` keeps its huge start value and the mesh is reported as gaping.
                        if (&back == &edge || along.dot(edge.dir()) > 0) continue;
                        // The foot of the perpendicular is kept within the edge, so the line
                        // beyond its ends does not count as near.
                        const double t =
                            std::clamp((point - back.getLocal(0)).dot(along) / along.dot(along), 0.0, 1.0);
                        nearest = std::min(nearest, (back.getLocal(0) + along * t - point).length());
                    }
                widest = std::max(widest, nearest);
            }
    return widest;
}

// For long runs by hand.
int numberFrom(const char* variable, int otherwise) {
    // Text that is no number is read as 0, which for a number of rounds means that none is run.
    const char* const text = std::getenv(variable);
    return text ? std::atoi(text) : otherwise;
}

class MeshBooleanTest : public MeshFixture {
protected:
    Mesh make() {
        auto made = std::make_unique<KV_LevelEntityMesh>();
        made->setDocument(&document);
        return made;
    }
    Mesh box(const Vector& a, const Vector& b, const Placement& at = {}) {
        Mesh made = make();
        addRoom(*made, a, b);
        made->setRotation(at.rotation);
        made->setPosition(at.translation);
        made->changeSpaceExplicit({}); // turned within the space that all share
        return made;
    }
    // Rings run from the top pole to the bottom one and slices go around. The corners lie on the
    // sphere, so the solid is slightly smaller than the ball it stands for.
    Mesh ball(const Vector& centre, double radius, int rings, int slices) {
        Mesh made = make();
        const KV_VertexIndex index(*made);
        const auto at = [&](int ring, int slice) {
            const double down = std::numbers::pi * ring / rings,
                         around = 2 * std::numbers::pi * slice / slices;
            return centre + Vector(std::sin(down) * std::cos(around), std::cos(down),
                                   std::sin(down) * std::sin(around)) *
                                radius;
        };
        for (int slice = 0; slice < slices; ++slice)
            for (int ring = 0; ring < rings; ++ring) {
                const Vector a = at(ring, slice), b = at(ring + 1, slice), c = at(ring + 1, slice + 1);
                // At either pole the corners of a ring fall together and one triangle of the pair
                // would have no area, so it is left out. With 15 rings and 30 slices, 2 * 14 * 30
                // = 840 triangles remain.
                if (ring + 1 < rings) made->addFace({a, b, c});
                if (ring > 0) made->addFace({a, c, at(ring, slice + 1)});
            }
        return made;
    }
    // `last` describes the latest call only, and its parts are polygons of the mesh returned here.
    // Ask partsOf() before the next combination and read the parts while that mesh is alive.
    Mesh combine(const Mesh& first, const Mesh& second, KV_BooleanKind kind) {
        Mesh result = make();
        last = KV_combineMeshes({*first, {}}, {*second, {}}, kind, *result);
        return result;
    }
    // Vertices are first added where a corner meets the middle of another edge, so that the weld,
    // with a tolerance of half a millimetre, finds a partner for them. Triangulating comes last,
    // on the corners that are left.
    static void weld(KV_Mesh& mesh) {
        CString report;
        mesh.createVerticesInTJunctions(0.0005);
        mesh.temporaryCreateWeldGroupsAndWeldVertices(0.0005, 0.0005, report);
        mesh.triangulizeAll(false);
        EXPECT_NE(report, CString());
    }
    std::vector<KV_Polygon*> partsOf(const KV_Polygon& polygon) const {
        std::vector<KV_Polygon*> parts;
        for (const auto& [source, part] : last.parts)
            if (source == &polygon) parts.push_back(part);
        return parts;
    }
    // What must hold for any two solids, to a millimetre over the whole surface.
    ::testing::AssertionResult fits(const Mesh& a, const Mesh& b, Mesh* keep = nullptr) {
        // The slack is the volume of a layer one millimetre thick over both surfaces. For two
        // cubes with sides of 1 it is 0.001 * 12 = 0.012.
        const double va = volumeOf(*a), vb = volumeOf(*b), slack = 0.001 * (surfaceOf(*a) + surfaceOf(*b));
        Mesh all = combine(a, b, Union), rest = combine(a, b, Difference),
             common = combine(a, b, Intersection);
        const double both = volumeOf(*common);
        std::string problem;
        // Union and intersection together hold as much as both solids, because the shared part is
        // counted twice on either side.
        if (std::abs(volumeOf(*all) + both - va - vb) > slack) problem += " union";
        // What is taken away from b is just the shared part, so the difference and the
        // intersection add up to b.
        if (std::abs(volumeOf(*rest) + both - vb) > slack) problem += " difference";
        for (const Mesh* mesh : {&all, &rest, &common}) {
            const double gap = widestGap(**mesh);
            if (gap > 0.001) problem += " gap " + std::to_string(gap);
            // KV_gapes() has to agree with the slow measurement, for closed results as well as for
            // those that gape.
            if (KV_gapes(**mesh) != (gap > 0.001)) problem += " told wrongly";
        }
        if (!shown.texts.empty()) problem += " message " + shown.texts[0];
        // Messages are cleared once they are noted, so that they do not count against the next
        // pair.
        shown.texts.clear();
        const ::testing::AssertionResult outcome = ::testing::AssertionResult(problem.empty())
                                                   << problem << ": volumes " << va << " " << vb << " union "
                                                   << volumeOf(*all) << " difference " << volumeOf(*rest)
                                                   << " intersection " << both << " slack " << slack;
        // Hands on a solid for the next combination: the intersection if it is more than a sliver,
        // otherwise the difference unless it is empty, otherwise the union. The move comes last
        // because the text above still reads the volumes.
        if (keep) *keep = std::move(both > 0.1 ? common : rest->m_polygons.size() ? rest : all);
        return outcome;
    }
    // The same for the halves that a square, wide enough to be a plane, makes of a solid.
    ::testing::AssertionResult splits(const Mesh& whole, const Vector& normal, const Vector& at) {
        // Swapping the components round gives a second direction to build the square from. It
        // needs a normal of length 1 whose components are not all equal, since otherwise the
        // product would vanish. The square is 200 wide.
        const Vector x = (Vector(normal.y, normal.z, normal.x) ^ normal).normalize() * 100, y = normal ^ x;
        std::vector<Vector> corners{at - x + y, at + x + y, at + x - y, at - x - y};
        double volume = 0, gap = 0;
        for (int side = 0; side < 2; ++side) {
            const Mesh square = make();
            square->addFace(corners);
            // Turned round, the same square keeps the other half in the second pass, so the two
            // volumes must add up to the whole.
            std::reverse(corners.begin(), corners.end());
            const Mesh half = combine(square, whole, Cut);
            volume += volumeOf(*half);
            gap = std::max(gap, widestGap(*half));
        }
        const double off = volume - volumeOf(*whole);
        return ::testing::AssertionResult(std::abs(off) <= 0.001 * surfaceOf(*whole) && gap <= 0.001)
               << "halves have " << off << " too much, gap " << gap << ", plane " << normal.toString("%.9f")
               << " at " << at.toString("%.9f");
    }

    KV_BooleanResult last;
};

TEST_F(MeshBooleanTest, RoundSolidsStayClosed) {
    const int rings = numberFrom("RINGS", 15);
    const Mesh a = ball({}, 4, rings, 2 * rings), b = ball({3.1, 1.7, 0.9}, 4, rings, 2 * rings);
    // The facets lie inside the sphere of about 268, which the generous tolerance allows for.
    EXPECT_NEAR(volumeOf(*a), 4 * std::numbers::pi / 3 * 64, 8);
    for (const KV_BooleanKind kind : {Union, Difference, Intersection}) {
        const Mesh result = combine(a, b, kind);
        // Every edge adds one for its direction and takes one from the opposite direction. A sum
        // of zero for each pair of vertices means that the edges match by index, which is stricter
        // than lying close together.
        std::map<std::pair<int, int>, int> sides;
        for (const KV_Polygon& polygon : result->m_polygons)
            for (const KV_Edge& edge : polygon.m_edges) {
                ++sides[{edge.index(0), edge.index(1)}];
                --sides[{edge.index(1), edge.index(0)}];
            }
        for (const auto& [ends, count] : sides)
            EXPECT_EQ(count, 0) << result->m_vertices[ends.first].m_local.toString("%.9f").GetString()
                                << " to "
                                << result->m_vertices[ends.second].m_local.toString("%.9f").GetString();
    }
}

// The room is a cube whose six sides each consist of tiles of half a metre: 600 polygons for 10
// tiles. The time of a long run grows with TILES, while the expected share stays the same.
TEST_F(MeshBooleanTest, ASquareCutsARoomOfManyTiles) {
    const int tiles = numberFrom("TILES", 10);
    Mesh room = make(), half = make();
    {
        const KV_VertexIndex index(*room);
        for (int axis = 0; axis < 3; ++axis)
            for (const int end : {0, tiles})
                for (int u = 0; u < tiles; ++u)
                    for (int v = 0; v < tiles; ++v) {
                        std::vector<Vector> ring(4);
                        const int corners[4][2] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
                        for (int i = 0; i < 4; ++i) {
                            ring[i][axis] = end / 2.0;
                            ring[i][(axis + 1) % 3] = (u + corners[i][0]) / 2.0;
                            ring[i][(axis + 2) % 3] = (v + corners[i][1]) / 2.0;
                        }
                        // The ring as listed looks towards lower coordinates, which is inwards for
                        // the far side only, so the near side needs it reversed.
                        if (end == 0) std::reverse(ring.begin(), ring.end());
                        room->addFace(ring);
                    }
    }
    // The plane passes through the point a quarter of the way along each axis of the cube, and the
    // square is far larger than the room.
    const Vector normal = Vector(1, 0.2, 0.1).normalize(), x = (Vector(0, 1, 0) ^ normal).normalize() * 100,
                 y = normal ^ x, at(tiles / 8.0, tiles / 8.0, tiles / 8.0);
    half->addFace({at - x + y, at + x + y, at + x - y, at - x - y});
    const Mesh rest = combine(half, room, Cut);
    EXPECT_EQ(std::string(last.error), "");
    EXPECT_TRUE(rest->connected(nullptr));
    // In a cube of side 1 the plane is x + 0.2y + 0.1z = 0.325. It meets only the four walls along
    // x, at an average of 0.325 - 0.1 - 0.05 = 0.175, so 0.825 remains on the side that the normal
    // points to.
    EXPECT_NEAR(volumeOf(*rest), 0.825 * volumeOf(*room), 1e-6);
}

// Crates without a bottom, rooms without a ceiling: cut anywhere, they get the same cap as closed ones.
TEST_F(MeshBooleanTest, ACutEndsWhereAnOpenMeshIsOpen) {
    // The seed is fixed, so a round that fails comes back when the test is run again.
    std::mt19937 random(1);
    const auto between = [&](double from, double to) {
        // The divisor is 2 to the power of 32, just above the largest number that the generator
        // yields, so `to` itself is never reached.
        return from + (to - from) * (random() / 4294967296.0);
    };
    for (int round = 0; round < numberFrom("ROUNDS", 60); ++round) {
        const Vector low(0, 0, 0), high(between(1, 5), between(1, 5), between(1, 5));
        const Vector at(between(0.1, 0.9) * high.x, between(0.1, 0.9) * high.y, between(0.1, 0.9) * high.z);
        Vector normal(between(-1, 1), between(-1, 1), between(-1, 1));
        // Odd rounds cut square to an axis, y, x and z in turn, where the cap runs parallel to
        // faces of the box. Even rounds keep the slanting normal.
        if (round % 2) normal = Vector(round % 3 == 0, round % 3 == 1, round % 3 == 2);
        normal.normalize();
        const Vector x = (Vector(normal.y, normal.z, normal.x) ^ normal).normalize() * 50, y = normal ^ x;
        const Mesh square = make(), closed = box(low, high), open = box(low, high);
        square->addFace({at - x + y, at + x + y, at + x - y, at - x - y});
        // The missing face changes from round to round, so each side of the box gets its turn.
        open->deletePolygon(&open->m_polygons[round % 6]);
        // Every fourth round turns all three meshes inside out, which makes crates of the rooms.
        if (round % 4 == 3) {
            closed->flipFaces();
            open->flipFaces();
            square->flipFaces();
        }
        // Returns the area of the pieces that the square contributes. The bounds are checked as
        // well, since a cap that ran out through the missing side would leave the box.
        const auto cap = [&](const Mesh& mesh) {
            const Mesh half = combine(square, mesh, Cut);
            EXPECT_EQ(std::string(last.error), "") << round;
            for (int axis = 0; axis < 3; ++axis) {
                EXPECT_GE(half->getObjectBBoxMin()[axis], -1e-6) << round;
                EXPECT_LE(half->getObjectBBoxMax()[axis], high[axis] + 1e-6) << round;
            }
            double area = 0;
            for (const KV_Polygon* part : partsOf(square->m_polygons.front())) area += part->calcArea();
            return area;
        };
        EXPECT_NEAR(cap(open), cap(closed), 1e-6) << round << " " << normal.toString("%.9f");
    }
    // What has no depth gets none.
    const Mesh square = make(), floor = make();
    square->addFace({{2, -50, -50}, {2, -50, 50}, {2, 50, 50}, {2, 50, -50}});
    floor->addFace({{0, 0, 0}, {0, 0, 4}, {4, 0, 4}, {4, 0, 0}});
    // The single polygon is the rest of the floor; a cap would add to the count.
    EXPECT_EQ(combine(square, floor, Cut)->m_polygons.size(), 1);
    // Nor does one that is not met, however much of it can be seen.
    const Mesh above = make(), tray = box({0, 0, 0}, {4, 1, 4});
    tray->deletePolygon(&tray->m_polygons[1]);
    above->addFace({{-50, 2, -50}, {-50, 2, 50}, {50, 2, 50}, {50, 2, -50}});
    // The tray is 1 high and the plane lies at 2, so its bottom and four walls come through whole
    // and nothing is added.
    EXPECT_EQ(combine(above, tray, Cut)->m_polygons.size(), 5);
    // Nor one that only touches a corner, where the grid has its origin.
    const Vector corner(0.1, 0.2, 1.3), out(-1, -1, 1), x = (Vector(0, 1, 0) ^ out).normalize() * 50,
                                                        y = (out ^ x).normalize() * 50;
    // The corner has the lowest x and y and the highest z of the crate, so it lies farthest out
    // along `out` and the plane meets no other point of the crate.
    const Mesh beside = make(), crate = box({0.1, 0.2, 0.3}, {1.1, 1.2, 1.3});
    beside->addFace({corner - x + y, corner + x + y, corner + x - y, corner - x - y});
    combine(beside, crate, Cut);
    EXPECT_TRUE(partsOf(beside->m_polygons.front()).empty());
}

// As much as the closed mesh gets, or nothing.
TEST_F(MeshBooleanTest, ACutClosesWhatAFlatLidWouldClose) {
    const auto hall = [&] { return box({0, 0, 0}, {8, 3, 6}); };
    // The first operand is taken away, so the pillar becomes a hole that runs through the hall
    // from floor to ceiling.
    const auto hallWithPillar = [&] { return combine(box({3, 0, 2}, {5, 3, 4}), hall(), Difference); };
    const auto hallWithTower = [&] { return combine(box({0, 0, 0}, {4, 5, 6}), hall(), Union); };
    // Deletes, for each place, the first polygon that lies in its plane and contains it. The loop
    // has to be left right after the deletion because it runs over the list that was just changed.
    const auto without = [](Mesh mesh, std::initializer_list<Vector> places) {
        for (const Vector& place : places)
            for (KV_Polygon& polygon : mesh->m_polygons)
                if (polygon.distLocal(place) < 0.01 && polygon.vertexIsInPolygon(place)) {
                    mesh->deletePolygon(&polygon);
                    break;
                }
        return mesh;
    };
    // A surface of 8 by 6 cells with two triangles each, all seen from above. It has no sides and
    // no bottom, so a cut finds only a line and nothing that a flat lid would close.
    const auto ground = [&](double (*height)(int x, int z)) {
        Mesh made = make();
        const auto at = [&](int x, int z) { return Vector(x, height(x, z), z); };
        for (int x = 0; x < 8; ++x)
            for (int z = 0; z < 6; ++z) {
                made->addFace({at(x, z), at(x, z + 1), at(x + 1, z + 1)});
                made->addFace({at(x, z), at(x + 1, z + 1), at(x + 1, z)});
            }
        return made;
    };
    Mesh hallWithCurtain = hall();
    hallWithCurtain->addFace({{4, 0, 1}, {4, 2, 1}, {6, 2, 5}, {6, 0, 5}});
    Mesh twoFloors = hall();
    twoFloors->join(box({0, 3, 0}, {8, 6, 6}).get());

    const Vector ceiling(6, 3, 1), wall(6, 1, 6), wallAbove(6, 4, 6);
    // `closed` is the mesh whose cap the open one has to match; null means that no new wall may
    // appear. The curtain is a loose wall within a whole hall, so there the extra polygon must
    // make no difference.
    const struct {
        const char* what;
        Mesh open, closed;
    } cases[] = {
        {"no ceiling", without(hall(), {ceiling}), hall()},
        {"no ceiling around a pillar", without(hallWithPillar(), {ceiling}), hallWithPillar()},
        {"no ceiling beside a tower", without(hallWithTower(), {ceiling}), hallWithTower()},
        {"a curtain", std::move(hallWithCurtain), hall()},
        {"no ceiling and no wall", without(hall(), {ceiling, wall}), nullptr},
        {"two floors without the same wall", without(std::move(twoFloors), {wall, wallAbove}), nullptr},
        {"a hill", ground([](int x, int z) { return x % 8 && z % 6 ? 1.0 : 0; }), nullptr},
        {"a hollow", ground([](int x, int z) { return x % 7 > 1 && z % 5 > 1 ? -1.0 : 0; }), nullptr},
        {"both", ground([](int x, int z) { return x % 8 && z % 6 ? (x < 4 ? 1.0 : -2) : 0; }), nullptr},
        {"waves", ground([](int x, int z) { return std::sin(x) + std::cos(z); }), nullptr},
    };
    for (const auto& [what, open, closed] : cases)
        for (const Vector& direction : {Vector(1, 0, 0), Vector(1, 0.2, 0.4)}) {
            // The point lies within the pillar's range of x and just past the tower, so the cuts
            // pass through the parts in question.
            const Vector at(4.25, 1, 3), normal = Vector(direction).normalize(),
                                         x = (Vector(0, 1, 0) ^ normal).normalize() * 50, y = normal ^ x;
            const Mesh square = make();
            square->addFace({at - x + y, at + x + y, at + x - y, at - x - y});
            const auto newWallOf = [&](const Mesh& mesh) {
                const Mesh half = combine(square, mesh, Cut);
                EXPECT_EQ(std::string(last.error), "") << what;
                double area = 0;
                for (const KV_Polygon* part : partsOf(square->m_polygons.front())) area += part->calcArea();
                return area;
            };
            const double wanted = closed ? newWallOf(closed) : 0;
            // Guards the comparison below against two empty results. Cut straight across, the hall
            // gives 3 * 6 = 18, and 12 where the pillar takes 2 * 3 away, both well above 8.
            EXPECT_EQ(wanted > 8, closed != nullptr) << what;
            EXPECT_NEAR(newWallOf(open), wanted, 1e-6) << what << ' ' << direction.y;
        }
}

TEST_F(MeshBooleanTest, APolygonWithoutAnOutlineIsLeftOut) {
    const Mesh a = box({0, 0, 0}, {2, 2, 2}), b = box({1, 0, 0}, {3, 2, 2});
    // The polygon has a plane and a triangle but no edges. It must add nothing to the result, or
    // to the list of parts.
    KV_Polygon* const broken = a->addPolygon();
    broken->copyPropertiesLocal(&a->m_polygons.front());
    broken->m_triangles.emplace_back(broken, 0, 1, 2);
    // The boxes overlap from x = 1 to x = 2, so the union reaches from 0 to 3 and holds 3 * 2 * 2
    // = 12.
    EXPECT_NEAR(volumeOf(*combine(a, b, Union)), 12, 1e-6);
    EXPECT_TRUE(partsOf(*broken).empty());
}

// A corner that the other box only just cuts lies on planes that meet at a degree or two.
TEST_F(MeshBooleanTest, WeldingAResultMovesNoWall) {
    Placement turn;
    turn.rotation.makeRotation(Vector(0, 1, 1).normalize(), static_cast<float>(1.637973 * 3.14159265 / 180));
    const Mesh rest = combine(box({0, 1, 2}, {3, 4, 3}), box({0, 0, 3}, {1, 1, 5}, turn), Difference);
    // Measured before the weld, which may bring corners together but not drag a wall along with
    // them.
    const double volume = volumeOf(*rest);
    weld(*rest);
    EXPECT_NEAR(volumeOf(*rest), volume, 0.001);
}

// One dome cuts a corner of the other off, less than a millimetre wide.
TEST_F(MeshBooleanTest, DomesOnACeilingStayWholeWhenWelded) {
    // The centres lie in the ceiling, so only the upper halves of the balls add space. They are 3
    // apart with radii of 2 and 4, which makes the domes cross.
    const Mesh one = combine(ball({8, 4, 10}, 2, 10, 16), box({0, 0, 0}, {20, 4, 20}), Union),
               both = combine(ball({11, 4, 10}, 4, 10, 16), one, Union);
    const double surface = surfaceOf(*both);
    weld(*both);
    EXPECT_TRUE(messages.empty()) << messages.front();
    EXPECT_NEAR(surfaceOf(*both), surface, 0.001);
}

// Also where the two walls run so close together that welding would take them for one.
TEST_F(MeshBooleanTest, AWallAtAFractionOfADegreeKeepsItsAngle) {
    const Vector corner(4, 0, 0);
    Placement turn;
    turn.rotation.makeRotation({0, 1, 0}, static_cast<float>(0.9 * std::numbers::pi / 180));
    // Chosen so that the corner is mapped onto itself. The end walls of both boxes thus share the
    // edge at x = 4 and part by only about 31 millimetres over 2 metres.
    turn.translation = corner - corner * turn.rotation;
    const Mesh still = box({0, 0, 0}, corner + Vector(0, 2, 2)), turned = box({1, 0, 0}, {4, 2, 3}, turn);
    for (const KV_BooleanKind kind : {Union, Difference, Intersection})
        for (const bool swapped : {false, true}) {
            const Mesh result = combine(swapped ? turned : still, swapped ? still : turned, kind);
            int walls = 0;
            for (const KV_Polygon& wall : turned->m_polygons)
                for (const KV_Polygon* part : partsOf(wall)) {
                    ++walls;
                    // The absolute value is needed because a difference turns the faces of the
                    // mesh that is taken away.
                    EXPECT_NEAR(std::abs(part->m_normal.dot(wall.m_normal)), 1, 1e-12);
                    for (const KV_Edge& edge : part->m_edges)
                        EXPECT_NEAR(wall.distLocal(edge.getLocal(0)), 0, 1e-6);
                }
            // Without parts the checks above would pass unasked, so at least two have to come from
            // the turned box.
            EXPECT_GE(walls, 2);
        }
}

// A corner of the wall between two rooms, in the middle of a floor's edge, lies on the floor and on a side
// wall.
TEST_F(MeshBooleanTest, AWallMovesAlongASlopingFloor) {
    for (const bool swapped : {false, true})
        for (const double distance : {1.0, -1.0}) {
            // A slope of 15 degrees over 2 metres falls by about 0.536, so the floor of b rises
            // from 0.464 at x = 20 to 1 at x = 22.
            const double fall = 2 * std::tan(std::numbers::pi / 12);
            // The rooms only touch, in the plane x = 20. Their union opens the stretch from z = 1
            // to z = 2 and leaves wall around it, and that wall is what gets moved.
            const Mesh a = box({18, 0, 0}, {20, 3, 2}), b = make();
            b->addFace({{20, 1 - fall, 1}, {20, 1 - fall, 4}, {22, 1, 4}, {22, 1, 1}});
            b->addFace({{20, 4, 1}, {22, 4, 1}, {22, 4, 4}, {20, 4, 4}});
            b->addFace({{20, 1 - fall, 1}, {20, 4, 1}, {20, 4, 4}, {20, 1 - fall, 4}});
            b->addFace({{22, 1, 1}, {22, 1, 4}, {22, 4, 4}, {22, 4, 1}});
            b->addFace({{20, 1 - fall, 1}, {22, 1, 1}, {22, 4, 1}, {20, 4, 1}});
            b->addFace({{20, 1 - fall, 4}, {20, 4, 4}, {22, 4, 4}, {22, 1, 4}});
            const Mesh both = combine(swapped ? b : a, swapped ? a : b, Union);
            int moved = 0;
            for (KV_Polygon& wall : both->m_polygons)
                if (std::abs(wall.m_normal.x) > 0.999 && std::abs(wall.m_pointOnPlane.x - 20) < 0.001) {
                    // The search ends with the first wall moved, since the move may change the
                    // polygons that the loop runs over.
                    moved += both->movePolygonPlaneWorker(&wall, distance, 0.1, false, {}, {});
                    break;
                }
            EXPECT_EQ(moved, 1) << swapped << distance;
            EXPECT_LT(widestGap(*both), 0.001) << swapped << distance;
            for (const KV_Polygon& polygon : both->m_polygons)
                for (const KV_Edge& edge : polygon.m_edges)
                    EXPECT_LT(polygon.getPlane().distance(edge.getLocal(0)), 0.001) << swapped << distance;
        }
}

// Planes that were brought onto the grid may lie there by a hundredth of a millimetre.
TEST_F(MeshBooleanTest, APlaneBesideItsCornersOpensNoGap) {
    Placement turn;
    turn.rotation.makeRotation(Vector(0, 1, 1).normalize(), 0.0047678f);
    const Mesh still = box({1, 0, 1}, {4, 2, 3}), turned = box({3, 1, 2}, {4, 2, 3}, turn);
    // Only the plane's point is shifted, by a hundredth of a millimetre. The corners stay, so
    // plane and corners disagree slightly on purpose.
    for (KV_Polygon& wall : turned->m_polygons) wall.m_pointOnPlane += wall.m_normal * 0.00001;
    EXPECT_TRUE(fits(still, turned));
}

// The floor of this room has a step of a hair's breadth, far from where the box meets it.
TEST_F(MeshBooleanTest, CornersThatFallTogetherLeaveNoSideWithoutLength) {
    constexpr double step = 0.000002;
    const Mesh room = make();
    // Each triple gives the beginning, the end and the height of a strip of floor. Only the first
    // strip is raised, and no face fills the step at x = 1.
    for (const auto& [from, to, y] : {Vector(0, 1, step), Vector(1, 2, 0), Vector(2, 3, 0), Vector(3, 6, 0)})
        room->addFace({{from, y, 0}, {from, y, 2}, {to, y, 2}, {to, y, 0}});
    room->addFace({{0, step, 0}, {1, step, 0}, {1, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}});
    room->addFace({{2, 0, 0}, {3, 0, 0}, {6, 0, 0}, {6, 2, 0}, {2, 2, 0}});
    room->addFace(
        {{0, step, 2}, {0, 2, 2}, {6, 2, 2}, {6, 0, 2}, {3, 0, 2}, {2, 0, 2}, {1, 0, 2}, {1, step, 2}});
    room->addFace({{0, 2, 0}, {2, 2, 0}, {6, 2, 0}, {6, 2, 2}, {0, 2, 2}});
    room->addFace({{0, step, 0}, {0, 2, 0}, {0, 2, 2}, {0, step, 2}});
    room->addFace({{6, 0, 0}, {6, 0, 2}, {6, 2, 2}, {6, 2, 0}});
    const Mesh both = combine(box({5, 0, 0.5}, {8, 1, 1.5}), room, Union);
    // The room holds 6 * 2 * 2 = 24 and the box 3, of which the stretch from x = 5 to x = 6 is
    // shared, so 24 + 3 - 1 = 26.
    EXPECT_NEAR(volumeOf(*both), 26, 0.001);
    // Corners two thousandths of a millimetre apart may merge or stay, but an edge whose ends
    // became one must be gone.
    for (const KV_Polygon& polygon : both->m_polygons)
        for (const KV_Edge& edge : polygon.m_edges) EXPECT_GT(edge.dir().length(), step / 4);
}

// Boxes on the grid touch, lie in one plane and meet edge to edge; the others stand at any angle, or at one
// that is hardly one.
TEST_F(MeshBooleanTest, VolumesAddUpAndNothingGapes) {
    // Each round seeds its own generator with its number, so a failure in round 17 can be repeated
    // alone with FROM=17 and ROUNDS=1.
    for (int round = numberFrom("FROM", 0), end = round + numberFrom("ROUNDS", 40); round < end; ++round) {
        std::mt19937 random(round);
        const auto upTo = [&](double most) { return most * (random() / 4294967296.0); };
        const auto step = [&](int most) { return static_cast<double>(random() % most); };
        const auto onGrid = [&](const Placement& at = {}) {
            const Vector low(step(4), step(4), step(4));
            return box(low, low + Vector(1 + step(3), 1 + step(3), 1 + step(3)), at);
        };
        // Kind 0 leaves both boxes on the grid, kind 1 turns by any angle and shifts, and kinds 2
        // and 3 turn by a quarter of a degree to two degrees about a simple axis. There z is fixed
        // at 1, so the axis cannot be zero.
        const int kind = round % 4;
        Placement turn;
        if (kind > 0) {
            const Vector axis = kind == 1 ? Vector(upTo(2) - 1, upTo(2) - 1, upTo(2) - 1)
                                          : Vector(random() % 2, random() % 2, 1);
            turn.rotation.makeRotation(
                Vector(axis).normalize(),
                static_cast<float>((kind == 1 ? upTo(360) : 0.25 + upTo(1.75)) * 3.14159265 / 180));
            if (kind == 1) turn.translation = {upTo(2), upTo(2), upTo(2)};
        }
        // The planes draw from a generator of their own, so a change to the number of splits
        // leaves the boxes of a round as they were.
        std::mt19937 planes(round);
        const auto split = [&](const Mesh& mesh) {
            Vector normal, at;
            normal[planes() % 3] = 1;
            for (int axis = 0; axis < 3; ++axis) at[axis] = planes() % 5;
            // The plane turns with the tilted boxes, so it often runs parallel to their faces or
            // lies in one of them.
            return splits(mesh, normal * turn.rotation, at);
        };
        Mesh a = onGrid(), b = onGrid(turn), next;
        EXPECT_TRUE(fits(a, b, &next)) << "round " << round;
        // Later boxes meet the outcome of earlier combinations, alternating between straight and
        // tilted ones, so that small errors can add up and edges left by one step are cut again by
        // the next.
        for (int more = 0; more < 3; ++more) {
            Mesh c = onGrid(more % 2 ? turn : Placement()), result;
            EXPECT_TRUE(fits(c, next, &result)) << "round " << round << " with result " << more;
            next = std::move(result);
            // An empty mesh has nothing left to split or combine.
            if (next->m_polygons.size() == 0) break;
            EXPECT_TRUE(split(next)) << "round " << round << " with result " << more;
        }
    }
}

} // namespace
