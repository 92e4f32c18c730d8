/*
 * Checks that leaving out what cannot be seen changes no picture. compare saves a level, exports
 * it and draws each view twice with one Walk, first as a walking player sees it and then flying,
 * where everything is drawn; the pixels must agree but for a few. Levels come from the hall and
 * the store of the fixture, which some tests rebuild, from equal rooms in rows, or from
 * LeaningRooms, whose walls and openings are slanted by chance.
 */
#include "outside/enginecore/driver/Statistics.h"
#include "outside/mathgfx/PlanarSpace3.h"
#include "outside/maths/Plane3.h"
#include "samples/levels/Levels.h"
#include "samples/levels/RoomBuilder.h"
#include "samples/walk/Export.h"
#include "samples/walk/tests/Pictures.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "testkit/Random.h"
#include "testkit/TemporaryFolder.h"
#include "zoneforge/export/tests/ExportFixture.h"

#include <algorithm>
#include <map>
#include <numbers>
#include <optional>

namespace {

using Vector = M_Vector3d;
using Ring = std::vector<Vector>;
using Cell = std::array<int, 3>;

// A block of rooms with openings in many of their walls, floors and ceilings. The planes between them lean.
class LeaningRooms {
public:
    static constexpr int Count = 3; // along each axis

    LeaningRooms(KV_Document& document, testkit::Random& random, double lean)
        : m_random(random), m_builder(document) {
        // All planes must stand before the first room is made, since each corner needs three of
        // them, and all rooms before the first two are connected.
        for (int axis = 0; axis < 3; ++axis)
            for (int i = 0; i <= Count; ++i) {
                // With a lean of 0.12 a plane is off by up to 0.12 * 18, about 2.2, at 9 from the
                // middle along both other axes. Neighbours are 6 apart there, so they keep their
                // order.
                Vector normal(part(-lean, lean), part(-lean, lean), part(-lean, lean));
                Vector origin(Count * 3, Count * 3, Count * 3); // about the middle, so that none cross
                normal[axis] = 1;
                origin[axis] = i * 6;
                m_planes[std::size_t(axis)][std::size_t(i)] = {normal, origin};
            }
        visit([&](const Cell& cell) {
            auto* const room = document.accessLevel()->addNew<KV_LevelEntityMesh>(
                KV_TYPE_MESH, ("Room" + name(cell)).c_str());
            m_rooms[cell] = room;
            for (int axis = 0; axis < 3; ++axis)
                for (const int side : {0, 1}) addWall(*room, cell, axis, side);
        });
        // The key is the room behind the wall, so the other room is a step back along the axis.
        // Outer walls and those left whole have an empty entry.
        for (const auto& [place, opening] : m_openings) {
            const auto& [cell, axis] = place;
            if (!opening.empty()) m_builder.connect(*m_rooms[before(cell, axis)], *m_rooms[cell], opening);
        }
    }

    Vector anyPlace() {
        const Cell cell = {m_random.upTo(Count), m_random.upTo(Count), m_random.upTo(Count)};
        Vector sum;
        double weights = 0;
        // A mean of the eight corners with weights above zero lies inside the room, as its walls
        // are plane, and the least weight keeps it off them. The bits of i choose the corner: 5 is
        // the far one in x and z and the near one in y.
        for (int i = 0; i < 8; ++i) {
            const double weight = part(0.02, 1);
            sum += corner({cell[0] + i % 2, cell[1] + i / 2 % 2, cell[2] + i / 4}) * weight;
            weights += weight;
        }
        return sum / weights;
    }
    double part(double from, double to) { return from + (to - from) * m_random.upTo(1001) / 1000; }

private:
    static std::string name(const Cell& cell) {
        return std::to_string(cell[0]) + std::to_string(cell[1]) + std::to_string(cell[2]);
    }
    static Cell before(Cell cell, int axis) {
        --cell[std::size_t(axis)];
        return cell;
    }
    template <class Function> static void visit(Function function) {
        for (int i = 0; i < Count * Count * Count; ++i)
            function(Cell{i % Count, i / Count % Count, i / Count / Count});
    }

    // Where three planes meet.
    Vector corner(const Cell& at) const {
        const M_Plane3d &a = m_planes[0][std::size_t(at[0])], &b = m_planes[1][std::size_t(at[1])],
                        &c = m_planes[2][std::size_t(at[2])];
        const Vector ab = a.normal ^ b.normal, bc = b.normal ^ c.normal, ca = c.normal ^ a.normal;
        // Cramer's rule. For upright planes at x = 6, y = 0 and z = 12 the divisor is 1 and the
        // result (6, 0, 12). The lean is too small for the divisor to come near zero.
        return (bc * a.normal.dot(a.origin) + ca * b.normal.dot(b.origin) + ab * c.normal.dot(c.origin)) /
               a.normal.dot(bc);
    }

    void addWall(KV_LevelEntityMesh& room, const Cell& cell, int axis, int side) {
        // The far wall of a room is the near one of the next, so both get the same cell here, and
        // with it the same corners and the same opening.
        Cell first = cell;
        first[std::size_t(axis)] += side;
        Ring ring;
        for (const auto& [across, along] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 1}}) {
            Cell at = first;
            at[std::size_t((axis + 1) % 3)] += across;
            at[std::size_t((axis + 2) % 3)] += along;
            ring.push_back(corner(at));
        }
        const auto addFace = [&](Ring face) {
            // Walls at both ends look into the room, so the one at the far end goes round the
            // other way.
            if (side) std::reverse(face.begin(), face.end());
            KV_Material* const materials[] = {m_builder.bricks, m_builder.tiles, m_builder.planks,
                                              m_builder.plaster};
            room.addFace(face, m_random.anyOf(materials));
        };
        const bool isOutside = first[std::size_t(axis)] % Count == 0;
        // Whichever room comes first decides; the second one finds the entry, even an empty one,
        // and does not draw again.
        const auto [entry, isNew] = m_openings.try_emplace({first, axis});
        Ring& opening = entry->second;
        if (isNew && !isOutside && (axis == 0 || m_random.upTo(2))) // a room without any is refused
            for (const auto& [across, along] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 1}}) {
                // The ranges do not overlap, so the opening keeps its corners in the order of the
                // ring, with a rim of at least a tenth on each side.
                const double u = across ? part(0.6, 0.9) : part(0.1, 0.3),
                             v = along ? part(0.6, 0.9) : part(0.1, 0.3);
                opening.push_back(lerp(lerp(ring[0], ring[1], u), lerp(ring[3], ring[2], u), v));
            }
        if (opening.empty()) return addFace(ring);
        // A frame of four faces, each between a side of the wall and the same side of the opening.
        for (std::size_t i = 0; i < 4; ++i)
            addFace({ring[i], ring[(i + 1) % 4], opening[(i + 1) % 4], opening[i]});
    }

    testkit::Random& m_random;
    RoomBuilder m_builder;
    std::array<std::array<M_Plane3d, Count + 1>, 3> m_planes;
    std::map<Cell, KV_LevelEntityMesh*> m_rooms;
    std::map<std::pair<Cell, int>, Ring>
        m_openings; // in the wall before a room along an axis; empty for none
};

struct SightTest : ExportFixture {
    SightTest() { builder.connect(hall, store, doorway); }

    // Draws what is seen from there, and then everything, as for those who fly. Both pictures are alike.
    // Returns how much of all polygons was enough.
    double compare(KV_Document& level, const std::vector<Walk::Eye>& views) {
        const std::string file = folder / "level.lv2", database = testkit::source("samples/shareddb");
        R_MemoryFile stream(0x80000, file.c_str());
        level.save(stream);
        // The file must be finished before the exporter reads it.
        stream.destruct();
        // Its address serves as a window handle that belongs to no real window.
        int window = 0;
        Walk walk(exportLevel(file, database), database, &window, WIDTH, HEIGHT);
        std::vector<QImage> pictures[2];
        std::int64_t drawn[2];
        for (const bool flies : {false, true}) {
            if (flies) walk.fly();
            // The counter runs on, so its value before is taken off and the one after added: from
            // 1000 to 1500 gives 500.
            drawn[flies] = -P_Statistics::m_polygonsRendered;
            for (const Walk::Eye& eye : views) {
                walk.eye = eye;
                pictures[flies].push_back(pictureOf(walk, &window));
            }
            drawn[flies] += P_Statistics::m_polygonsRendered;
        }
        for (std::size_t i = 0; i < views.size(); ++i) {
            keep(pictures[0][i], ("sight" + std::to_string(i)).c_str());
            int differing = 0;
            for (int y = 0; y < HEIGHT; ++y)
                for (int x = 0; x < WIDTH; ++x)
                    differing += pictures[0][i].pixel(x, y) != pictures[1][i].pixel(x, y);
            constexpr int inCracks = 8; // where faces meet, what lies behind them may shine through
            if (differing <= inCracks) continue;
            ADD_FAILURE() << "view " << i << ": " << differing;
            keep(pictures[1][i], ("sight" + std::to_string(i) + "-all").c_str());
        }
        return double(drawn[0]) / double(drawn[1]);
    }

    // A yaw of 0 looks along z; this one looks against it.
    static constexpr float back = std::numbers::pi_v<float>;

    RoomBuilder builder{document};
    const Doorway doorway{{}, Vector::unitX()};
    KV_LevelEntityMesh &hall = *builder.addRoom("Hall", {-4, 0, -8}, {4, 3, 0}, {doorway}),
                       &store = *builder.addRoom("Store", {-3, 0, 0}, {3, 3, 5}, {doorway});
    const testkit::TemporaryFolder folder;
};

} // namespace

TEST_F(SightTest, RoomsAreSeenThroughExitsThatLean) {
    testkit::Random random;
    for (int round = 0; round < testkit::Random::commands(2); ++round) {
        SCOPED_TRACE(round);
        KV_Document level;
        level.createKavroLevelEntities();
        LeaningRooms rooms(level, random, round ? 0.12 : 0);
        std::vector<Walk::Eye> views(40);
        for (Walk::Eye& eye : views)
            eye = {M_Vector3(rooms.anyPlace()), float(rooms.part(-1.5, 1.5)), float(rooms.part(-3.1, 3.1))};
        compare(level, views);
    }
}

TEST_F(SightTest, RoomsBehindWallsAreLeftOut) {
    KV_Document level;
    level.createKavroLevelEntities();
    buildRooms(level, 49); // of 6 by 6 metres, in rows of seven
    // The middle of the room that goes from 18 to 24 both ways, the fourth of seven.
    const M_Vector3 middle(21, 1.6f, 21);
    EXPECT_LT(compare(level, {{middle, 0, 0}, {middle, 0, 0.8f}, {middle, 0, 2}}), 0.5);
}

// The eye is five millimetres behind the doorway and looks back into the hall.
TEST_F(SightTest, BothRoomsAreSeenFromTheDoorway) { compare(document, {{{0, 1.6f, 0.005f}, 0, back}}); }

// Stairs and a lift of other rooms reach into this one. Through a missing wall one sees what moves out there.
TEST_F(SightTest, WhatReachesOutOfItsRoomIsSeen) {
    // The wall on the side of the smaller x, as normals point into the room; the ship lies beyond
    // it.
    hall.deletePolygon(
        &*std::ranges::find_if(hall.m_polygons, [](const KV_Polygon& p) { return p.m_normal.x > 0.9; }));
    builder.addBox(store, "Stairs", {2, 0, -3}, {3, 0.5, 0}, builder.planks);
    const Doorway gate{{0, 0, 11}, Vector::unitX()};
    KV_LevelEntityMesh& cellar = *builder.addRoom("Cellar", {-3, 0, 11}, {3, 3, 15}, {gate});
    builder.connect(store, cellar, gate);
    for (const bool isLift : {false, true}) {
        // The lift belongs to the cellar but hangs in the hall; the ship belongs to the hall but
        // is outside it.
        const Vector low = isLift ? Vector(3, 1, -4.5) : Vector(-9, 1, -4);
        KV_LevelEntityMesh& box = *builder.addBox(isLift ? cellar : hall, isLift ? "Lift" : "Ship", low,
                                                  low + Vector(1, 1, 1), builder.planks);
        builder.letMove(box, "Away", {{}, box.getPosition() + Vector(0, 1, 0)}, "leave", "return");
    }
    compare(document, {{{1.2f, 1.6f, -3.6f}, 0, back / 2}, // no doorway lies ahead
                       {{-2, 1.6f, -4}, 0, -back / 2}});
}

// A yard that is no more than its ground, with roofs straight on from its doors. Behind it a tower is seen
// from the store, but not its gate.
TEST_F(SightTest, EverythingIsSeenOverTheWallsOfAYard) {
    // Searched anew each time, as deleting changes the list. The floor and the exits stay.
    for (const auto isWall = [](const KV_Polygon& p) { return !p.isExitPolygon() && p.m_normal.y < 0.9; };;) {
        const auto wall = std::ranges::find_if(hall.m_polygons, isWall);
        if (wall == hall.m_polygons.end()) break;
        hall.deletePolygon(&*wall);
    }
    const Doorway gate{{7, 0, -14}, Vector::unitX()};
    builder.connect(*builder.addRoom("Tower", {-3, 0, -20}, {9, 9, -14}, {gate}), hall, gate);
    // Porch and screen hide the gate from the store, while the tower, 9 high, stands out above
    // them.
    builder.addBox(hall, "Porch", {6, 2.6, -14}, {8, 2.7, -6}, builder.planks);
    builder.addBox(hall, "Screen", {6, 0, -6.1}, {8, 2.7, -6}, builder.planks);
    builder.addBox(hall, "Awning", {-1, 2.6, -14}, {1, 2.7, 0}, builder.planks);
    compare(document, {{{0, 1.6f, -4}, 0, 0}, {{0, 1.6f, -4}, 0, back}, {{0, 1.6f, 3}, 0, back}});
}
