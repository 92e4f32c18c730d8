/*
 * Lights small rooms with the radiosity solver and compares the light maps with closed formulas,
 * with a sampled lamp, or with each other across an edge. Room builds the scene, visit() runs the
 * solver to its end, and finish() then treats the texels that surfaces share, which needs the
 * coverage that visit() returns. The tests read the result as a sum over a surface through
 * Room::received(), or at a point through shownAt(). A map holds a surface's emission plus the
 * light that arrives, before its colour is applied, so black walls still show the light that falls
 * on them but send none on.
 */
#include "lighting/bouncehub/CoverageMapGenerator.h"
#include "lighting/bounceworker/RadiositySolver.h"
#include "lighting/bounceworker/tests/Room.h"
#include "lighting/exchange/SharedTexels.h"

#include <gtest/gtest.h>

#include <numbers>

using namespace GI;

namespace {

using Lumigraphs = RadiositySolver::Lumigraphs;

// One visit of a client. Returns the coverage maps that it hands back.
Scene::Table<Texture> visit(Scene& scene, float energy, const Lumigraphs& incoming, Lumigraphs& outgoing) {
    // The solver's output is swallowed. Google Test allows one capture of stdout at a time, so
    // each must be ended before the next visit starts.
    testing::internal::CaptureStdout();
    RadiositySolver solver(scene, energy, incoming, outgoing);
    while (solver.step()) {
    }
    // The cell is finished after step() has returned false, when no light is left to send.
    Scene::Table<Texture> coverage = solver.finishCell();
    testing::internal::GetCapturedStdout();
    return coverage;
}

// What the server does when all light is there.
void finish(Scene& scene, const Scene::Table<Texture>& coverage) {
    // The coverage comes from the visit and not from the scene, and it must have an entry for each
    // light map, or at() throws.
    for (auto& [id, map] : scene.lightMaps)
        darkenShared(map.imagesF[0], coverage.at(id).intensityF[0], scene.stripIDMaps[id].intensity32[0]);
}

void light(Scene& scene, float energy, const Lumigraphs& incoming, Lumigraphs& outgoing) {
    finish(scene, visit(scene, energy, incoming, outgoing));
}

// For rooms without portals. Nothing crosses a border, so one empty table serves for both
// directions.
void light(Scene& scene, const Room& room) {
    Lumigraphs none;
    light(scene, room.cell().energy, none, none);
}

// Once by the pixels of hemicubes, once by rays.
class Solver : public testing::TestWithParam<bool> {
protected:
    // Lamps are made as copies of the wall, so the parameter reaches them as well.
    Solver() { wall.gathered = GetParam(); }

    Room::Surface wall;
};

INSTANTIATE_TEST_SUITE_P(By, Solver, testing::Bool(),
                         [](const auto& info) { return info.param ? "rays" : "pixels"; });

// The default colour of Room::Surface, about 0.702. A surface sends on this part of the light in
// its map, its own emission included.
constexpr float Reflection = 179.0f / 255;

TEST_P(Solver, aClosedRoomTakesInAllLight) {
    Scene scene;
    Room room(scene);
    const M_Vector3 low(0, 0, 0), high(4, 3, 5);
    room.addBox(low, high, true, wall);
    Room::Surface lamp = wall;
    lamp.emission = 500;
    // In place of a wall, so that nothing is lost behind it.
    room.cell().strips.pop_back();
    // A strip has two polygons, and both must go with it. The vertices and maps of the removed
    // wall stay behind, and the lamp takes over its strip number, 5.
    room.cell().polygons.resize(room.cell().polygons.size() - 2);
    room.add({0, 0, 5}, {0, 3, 0}, {4, 0, 0}, lamp);
    light(scene, room);

    double received = 0;
    // The lamp gives 500 * 12 = 6000, of which its own colour lets 4212 out. Each further bounce
    // keeps 0.702 of the last, and the sum is 6000 * 179 / 76, about 14132. The lamp is among the
    // six surfaces, but received() leaves out its emission.
    for (std::uint32_t i = 0; i < 6; ++i) received += room.received(i);
    EXPECT_NEAR(received / (500 * 12 * Reflection / (1 - Reflection)), 1, 0.05);
}

TEST_P(Solver, whatShinesEvenlyIsEven) {
    Scene scene;
    Room room(scene);
    scene.viewportSize = 128;
    wall.emission = 100;
    room.addBox({0, 0, 0}, {4, 3, 5}, true, wall);
    // In balance a texel holds L = 100 + 0.702 * L, so L is about 335.5. The loop takes in the
    // texels of the border too, so they have to be filled with the same light.
    light(scene, room);
    for (const auto& [id, map] : scene.lightMaps)
        for (std::size_t i = 0; i < map.imagesF[0].pixelCount(); ++i)
            ASSERT_NEAR(map.imagesF[0].pixels()[i].r / (100 / (1 - Reflection)), 1, 0.05)
                << "map " << id << " texel " << i;
}

TEST_P(Solver, twiceTheLampGivesTwiceTheLight) {
    double received[2];
    for (const int i : {0, 1}) {
        // Each run has a scene of its own, so no light is left over from the first one.
        Scene scene;
        Room room(scene);
        room.addBox({0, 0, 0}, {3, 3, 3}, true, wall);
        Room::Surface lamp = wall;
        lamp.emission = i ? 80000 : 40000;
        room.add({1, 2.9f, 1}, {1, 0, 0}, {0, 0, 1}, lamp);
        light(scene, room);
        received[i] = room.received(2);
    }
    // Checked before the division, which would otherwise prove nothing in a dark room.
    EXPECT_GT(received[0], 0);
    EXPECT_NEAR(received[1] / received[0], 2, 0.02);
}

// The light that a square lamp, which looks down, brings to a point that looks up.
double fromLamp(const M_Vector3& corner, float side, const M_Vector3& point) {
    // Sums cos * cos / (pi * r * r) over 16 by 16 pieces of the lamp. Both cosines are h / r,
    // which gives h * h / (pi * r^4). Straight below a lamp of side 0.5 at height 2.9 the result
    // is about 0.0095, so an emission of 10000 brings about 95.
    double sum = 0;
    constexpr int Steps = 16;
    for (int i = 0; i < Steps * Steps; ++i) {
        const double x = corner.x + (i % Steps + 0.5) / Steps * side - point.x, h = corner.y - point.y,
                     z = corner.z + (i / Steps + 0.5) / Steps * side - point.z,
                     squared = x * x + h * h + z * z;
        sum += h * h / (squared * squared * std::numbers::pi) * side * side / (Steps * Steps);
    }
    return sum;
}

TEST_P(Solver, thePillarsShadowLiesWhereItMust) {
    Scene scene;
    Room room(scene);
    scene.viewportSize = 256;
    scene.maxEnergyPerShoot = 5;
    wall.colour = {0, 0, 0, 255}; // only the lamp's own light counts
    const std::uint32_t floor = room.addBox({0, 0, 0}, {6, 3, 6}, true, wall) + 2;
    const M_Vector3 low(2.5f, 0, 2.5f), high(3.5f, 1.5f, 3.5f), lampCorner(0.5f, 2.9f, 2.75f);
    constexpr float LampSide = 0.5f;
    room.addBox(low, high, false, wall);
    Room::Surface lamp = wall;
    // A lamp sends out its emission times its colour, so it must be white for the comparison with
    // fromLamp().
    lamp.colour = {255, 255, 255, 255};
    lamp.emission = 10000;
    room.add(lampCorner, {LampSide, 0, 0}, {0, 0, LampSide}, lamp);
    light(scene, room);

    const CellSurfaces surfaces(scene, room.cell());
    const StripSurface& strip = surfaces.strips[floor];
    const ImageF& map = scene.lightMaps[strip.source->lightmapID].imagesF[0];
    // A way through the pillar's box, by its three pairs of sides.
    const auto blocked = [&](const M_Vector3& from, const M_Vector3& to) {
        // Enter and leave are parts of the way, and starting from 0 and 1 limits the test to what
        // lies between the two points. From (4.5, 0, 3) to (1, 2.9, 2.75) the way is within the
        // pillar's width from 0.286 to 0.571 and below its top up to 0.517. So it is inside from
        // 0.286 to 0.517, and blocked.
        float enter = 0, leave = 1;
        for (int axis = 0; axis < 3; ++axis) {
            const float a = (low[axis] - from[axis]) / (to[axis] - from[axis]),
                        b = (high[axis] - from[axis]) / (to[axis] - from[axis]);
            enter = std::max(enter, std::min(a, b));
            leave = std::min(leave, std::max(a, b));
        }
        return enter < leave;
    };
    int lit = 0, dark = 0;
    for (int y = strip.rect.y0; y <= strip.rect.y1; ++y) {
        for (int x = strip.rect.x0; x <= strip.rect.x1; ++x) {
            // Texels whose surroundings see all of the lamp or nothing of it.
            int hidden = 0, seen = 0;
            // Four points, one texel off to each side, are joined with the four corners of the
            // lamp. A texel counts as lit if all 16 ways are free and as dark if none is. Those
            // between lie at the edge of the shadow and are not compared.
            for (const float dx : {-1.0f, 1.0f})
                for (const float dy : {-1.0f, 1.0f})
                    for (const float u : {0.0f, LampSide})
                        for (const float v : {0.0f, LampSide})
                            ++(blocked(strip.pointAt(float(x) + 0.5f + dx, float(y) + 0.5f + dy),
                                       lampCorner + M_Vector3(u, 0, v))
                                   ? hidden
                                   : seen);
            const float found = map.pixel(x, y).r;
            const M_Vector3 point = strip.pointAt(float(x) + 0.5f, float(y) + 0.5f);
            // Texels under the pillar's foot are held to neither rule.
            if (point.x > low.x && point.x < high.x && point.z > low.z && point.z < high.z) continue;
            if (hidden == 0) {
                ++lit;
                ASSERT_NEAR(found / (10000 * fromLamp(lampCorner, LampSide, point)), 1, 0.1) << x << ' ' << y;
            } else if (seen == 0) {
                // Exactly 0 can be asked for because the walls are black and nothing is reflected
                // into the shadow.
                ++dark;
                ASSERT_EQ(found, 0) << x << ' ' << y;
            }
        }
    }
    // Makes sure that both kinds were really found, as the checks in the loop would pass if there
    // were none.
    EXPECT_GT(lit, 300);
    EXPECT_GT(dark, 50);
}

// What one sees there: light maps are filtered between the middles of their texels.
float shownAt(const Scene& scene, const Room& room, std::uint32_t strip, const M_Vector3& point) {
    const CellSurfaces surfaces(scene, room.cell());
    const StripSurface& s = surfaces.strips[strip];
    const ImageF& map = scene.lightMaps.at(s.source->lightmapID).imagesF[0];
    // Turns the point into texel coordinates, and the half shifts them from the edges of texels to
    // their middles. At 5.66 the result is 5.16, so texel 5 counts for 84 % and texel 6 for 16 %.
    // The point has to lie on the surface: then the border keeps both texels within the map, and
    // no further check is made.
    const float x = s.toX.dot(point) + s.xOffset - 0.5f, y = s.toY.dot(point) + s.yOffset - 0.5f;
    const int x0 = int(x), y0 = int(y);
    const float right = x - float(x0), below = y - float(y0);
    return (map.pixel(x0, y0).r * (1 - right) + map.pixel(x0 + 1, y0).r * right) * (1 - below) +
           (map.pixel(x0, y0 + 1).r * (1 - right) + map.pixel(x0 + 1, y0 + 1).r * right) * below;
}

// Where things stand on, in or against each other, what they cover is dark.
TEST_P(Solver, whatIsHiddenDarkensNothingBesideIt) {
    struct Case {
        const char* what;
        M_Vector3 low, high; // of a crate
        std::uint32_t strip;
        M_Vector3 beside, away;
    };
    // The numbers follow the order in which boxes are added: the room has 0 to 5, the crate 6 to
    // 11 and the step 12 to 17. Plus 0 is the side at low x and plus 2 the one at low y.
    constexpr std::uint32_t Floor = 2, Crate = 6, Step = 12;
    // The first point lies 0.02 from what covers the surface and the second well away from it. On
    // the floor a texel is about 0.31 wide, so at x = 1.28 the filter also reads one whose middle
    // is at 1.54, under the crate. Left dark, that texel would show beside it.
    const Case cases[] = {
        {"a floor", {1.3f, 0, 1}, {2.1f, 0.01f, 2.4f}, Floor, {1.28f, 0, 1.7f}, {0.9f, 0, 1.7f}},
        {"a gap", {1.3f, 0.003f, 1}, {2.1f, 0.01f, 2.4f}, Floor, {1.28f, 0, 1.7f}, {0.9f, 0, 1.7f}},
        {"a crate in the ground",
         {1.3f, -0.3f, 1},
         {2.1f, 0.7f, 2.4f},
         Crate,
         {1.3f, 0.02f, 1.7f},
         {1.3f, 0.5f, 1.7f}},
        {"a step", {1.3f, 0, 1}, {2.1f, 0.4f, 2.4f}, Step, {2.1f, 0.42f, 1.7f}, {2.1f, 0.58f, 1.7f}},
    };
    for (const Case& c : cases) {
        Scene scene;
        Room room(scene);
        room.addBox({0, 0, 0}, {4, 3, 4}, true, wall);
        room.addBox(c.low, c.high, false, wall);
        if (c.strip == Step) room.addBox({2.1f, 0, 1}, {2.9f, 0.6f, 2.4f}, false, wall);
        Room::Surface lamp = wall;
        lamp.emission = 50;
        // The lamp fills nearly the whole ceiling, so the two points would get much the same light
        // if nothing were hidden.
        room.add({0.1f, 2.9f, 0.1f}, {3.8f, 0, 0}, {0, 0, 3.8f}, lamp);
        light(scene, room);
        EXPECT_NEAR(shownAt(scene, room, c.strip, c.beside) / shownAt(scene, room, c.strip, c.away), 1, 0.2)
            << c.what;
    }
}

TEST_P(Solver, noLightComesThroughAThinWall) {
    // A floor texel is about 0.31 wide, more than any of these walls, so a single texel can reach
    // under the wall and out on both sides. The places move the wall across the grid of texels.
    for (const auto& [place, thickness] :
         {std::pair(1.7f, 0.2f), {1.8f, 0.2f}, {1.9f, 0.2f}, {1.9f, 0.05f}, {1.9f, 0.01f}}) {
        Scene scene;
        Room room(scene);
        const std::uint32_t floor = room.addBox({0, 0, 0}, {4, 3, 3}, true, wall) + 2;
        room.addBox({place, 0, 0}, {place + thickness, 3, 3}, false, wall);
        Room::Surface lamp = wall;
        lamp.emission = 20000;
        room.add({0.5f, 2.9f, 1}, {0.5f, 0, 0}, {0, 0, 0.5f}, lamp);
        light(scene, room);
        // The wall closes the room from side to side and up to the ceiling, so what shows 0.01
        // behind it can only have come through it. It may be at most a twentieth of what is seen
        // half a unit before it.
        EXPECT_LT(shownAt(scene, room, floor, {place + thickness + 0.01f, 0, 1.3f}),
                  0.05f * shownAt(scene, room, floor, {place - 0.5f, 0, 1.3f}))
            << place << ' ' << thickness;
    }
}

// Where one visit lights this side of a wall and the next one the other, its foot is as light as if they were
// one.
TEST_P(Solver, theFootOfAWallHasTheLightOfAllVisits) {
    // Each inner list is a visit and holds the power of the left and the right lamp. The lists
    // differ in how they split the light, but their sums are the same.
    const auto footOf = [&](const std::vector<std::vector<float>>& visits) {
        Scene scene;
        Room room(scene);
        const std::uint32_t floor = room.addBox({0, 0, 0}, {4, 3, 3}, true, wall) + 2;
        room.addBox({1.9f, 0, 0}, {1.95f, 3, 3}, false, wall);
        Room::Surface lamp = wall;
        lamp.emission = 1;
        for (const float x : {0.5f, 3.0f}) room.add({x, 2.9f, 1}, {0.5f, 0, 0}, {0, 0, 0.5f}, lamp);
        Scene::Table<Texture> coverage;
        // A reference into the scene: what is assigned to it is what finish() and shownAt() read.
        // In here the name hides the functions called light().
        ImageF& light = scene.lightMaps.at(room.cell().strips[floor].lightmapID).imagesF[0];
        ImageF sum(light.width(), light.height());
        for (const std::vector<float>& lamps : visits) {
            for (std::size_t i = 0; i < 4; ++i) {
                // The lamps were added last and have two polygons each, so i = 0 and 1 belong to
                // the left lamp and 2 and 3 to the right one.
                const float power = lamps[i / 2];
                room.cell().polygons.end()[int(i) - 4].radiosity = {power, power, power};
            }
            Lumigraphs none;
            // The floor's map is emptied before each visit, so that the sum takes in the light of
            // each visit once.
            light = ImageF(light.width(), light.height());
            // Each lamp has an area of 0.25, so powers of 10000 and 8000 make 4500. The energy of
            // the cell cannot be used, as it still counts both lamps with an emission of 1.
            coverage = visit(scene, 0.25f * (lamps[0] + lamps[1]), none, none);
            for (std::size_t i = 0; i < sum.pixelCount(); ++i) sum.pixels()[i] += light.pixels()[i];
        }
        // finish() runs once, on the sum. After a single visit one side of the wall is still
        // without its lamp, and the floor there would look darker than it is in the end.
        light = sum;
        finish(scene, coverage);
        return shownAt(scene, room, floor, {1.88f, 0, 1.3f});
    };
    const float atOnce = footOf({{10000, 8000}});
    EXPECT_GT(atOnce, 100);
    EXPECT_NEAR(footOf({{10000, 0}, {0, 8000}}) / atOnce, 1, 0.1);
    EXPECT_NEAR(footOf({{0, 8000}, {10000, 0}}) / atOnce, 1, 0.1);
}

// A roof from wall to wall, whose two sides lie in one place.
TEST_P(Solver, aRoofHidesNoFloor) {
    float floor[2];
    for (const bool hasRoof : {false, true}) {
        Scene scene;
        Room room(scene);
        wall.colour = {0, 0, 0, 255};
        room.addBox({0, 0, 0}, {4, 3, 4}, true, wall);
        if (hasRoof) {
            // The first face looks down and the second one up. The lamp hangs 0.1 below them, so
            // the roof is behind it and takes nothing from the floor.
            room.add({0, 2, 0}, {4, 0, 0}, {0, 0, 4}, wall);
            room.add({0, 2, 0}, {0, 0, 4}, {4, 0, 0}, wall);
        }
        Room::Surface lamp = wall;
        lamp.colour = {255, 255, 255, 255};
        lamp.emission = 1000;
        room.add({1, 1.9f, 1}, {1, 0, 0}, {0, 0, 1}, lamp);
        light(scene, room);
        // The roof is black like the walls and reflects nothing, which is why the two values may
        // differ by no more than a thousandth.
        floor[hasRoof] = shownAt(scene, room, 2, {2, 0, 2});
    }
    EXPECT_GT(floor[0], 0);
    EXPECT_NEAR(floor[1] / floor[0], 1, 0.001);
}

TEST_P(Solver, aWallOfTwoPartsShowsNoSeam) {
    Scene scene;
    Room room(scene);
    scene.viewportSize = 128;
    room.addBox({0, 0, 0}, {4, 3, 4}, true, wall);
    // A second floor, just above the first, with larger texels.
    wall.density = 2;
    // Both parts run along z with their width, 8 texels for 4 units, so column x is at the same
    // place in each. Their heights differ, 4 texels for 1.2 units and 8 for 2.8.
    const std::uint32_t left = room.add({0, 0.1f, 0}, {0, 0, 4}, {1.2f, 0, 0}, wall),
                        right = room.add({1.2f, 0.1f, 0}, {0, 0, 4}, {2.8f, 0, 0}, wall);
    Room::Surface lamp = wall;
    lamp.emission = 5000;
    room.add({0.2f, 2.9f, 1}, {1, 0, 0}, {0, 0, 1}, lamp);
    light(scene, room);
    // The numbers of the strips serve as ids of their maps here, which relies on both being
    // counted alike in a fresh scene with one room.
    const ImageF &a = scene.lightMaps[left].imagesF[0], &b = scene.lightMaps[right].imagesF[0];
    ASSERT_EQ(a.width(), b.width());
    // The last row inside the left map and the first one inside the right map have their middles
    // exactly on the common edge at x = 1.2, so they can be compared without filtering. The
    // outermost columns are left out.
    for (int x = 1; x < a.width() - 1; ++x)
        EXPECT_NEAR(a.pixel(x, a.height() - 2).r / b.pixel(x, 1).r, 1, 0.05) << x;
}

// Two flat pieces stand for a curve. The second one looks away from the lamp, while their common edge does
// not.
TEST_P(Solver, aCurveShowsNoSeam) {
    wall.colour = {0, 0, 0, 255};
    for (const bool hasWall : {false, true}) { // a low one, across the second piece
        Scene scene;
        Room room(scene);
        room.addBox({0, 0, 0}, {4, 3, 4}, true, wall);
        const std::uint32_t left = room.add({1, 0.85f, 1}, {0, 0, 2}, {1, 0.15f, 0}, wall),
                            right = room.add({2, 1, 1}, {0, 0, 2}, {1, -0.15f, 0}, wall);
        // The bounds on y pick out the corners of the two pieces, at 0.85 and 1, and leave those
        // of the room. This must run before the low wall and the lamp are added. On the common
        // edge at x = 2 both pieces get the same vector, straight up.
        for (Polygon& polygon : room.cell().polygons)
            for (int i = 0; i < 3; ++i) {
                const M_Vector3& corner = room.cell().vertices[polygon.vertexIndices[i]];
                if (corner.y > 0.8f && corner.y < 1.1f)
                    polygon.cornerVectors[i] = {0.3f * (corner.x - 2), 1, 0};
            }
        if (hasWall) room.addBox({2.2f, 0.5f, 0.9f}, {2.5f, 1.2f, 3.1f}, false, wall);
        Room::Surface lamp = wall;
        lamp.colour = {255, 255, 255, 255};
        lamp.emission = 500;
        room.add({0.02f, 1.1f, 1.5f}, {0, 0.2f, 0}, {0, 0, 1}, lamp);
        light(scene, room);
        // The edge is compared from both sides along its length. With the low wall, the point at x
        // = 2.6 lies just behind it on the second piece, at height 1 - 0.6 * 0.15 = 0.91, and must
        // be nearly dark.
        for (float z = 1.2f; z < 3; z += 0.2f) {
            const float edge = shownAt(scene, room, left, {2, 1, z});
            EXPECT_NEAR(shownAt(scene, room, right, {2, 1, z}) / edge, 1, 0.15) << z;
            if (hasWall) {
                EXPECT_LT(shownAt(scene, room, right, {2.6f, 0.91f, z}), 0.02f * edge) << z;
            }
        }
    }
}

// Of triangles, as imported ones are. Their tips cover parts of texels alone.
TEST_P(Solver, aColumnShowsNoSeams) {
    Scene scene;
    Room room(scene);
    scene.viewportSize = 128;
    room.addBox({0, 0, 0}, {4, 3, 4}, true, wall);
    constexpr int Sides = 12;
    const M_Vector3 middle(2, 1, 2), up(0, 1, 0);
    const auto corner = [&](int i) {
        const float angle = float(i) * 2 * std::numbers::pi_v<float> / Sides;
        return middle + M_Vector3(0.5f * std::cos(angle), 0, 0.5f * std::sin(angle));
    };
    // Adds a rectangle and takes its second polygon away again, from the strip and from the cell,
    // so that the indices still match. What is left are the corners from, from + u and from + u +
    // v.
    const auto addTriangle = [&](const M_Vector3& from, const M_Vector3& u, const M_Vector3& v) {
        const std::uint32_t strip = room.add(from, u, v, wall);
        room.cell().strips[strip].polygonIndices.pop_back();
        room.cell().polygons.pop_back();
        Polygon& polygon = room.cell().polygons.back();
        for (int i = 0; i < 3; ++i) {
            const M_Vector3 out = room.cell().vertices[polygon.vertexIndices[i]] - middle;
            // The vectors point straight out from the axis, and with a radius of 0.5 the factor 2
            // gives them length 1. Neighbouring triangles so agree on them at a common corner.
            polygon.cornerVectors[i] = {2 * out.x, 0, 2 * out.z};
        }
        return strip;
    };
    std::uint32_t left[Sides], right[Sides]; // beside the edges at the corners
    for (int i = 0; i < Sides; ++i) {
        const M_Vector3 side = corner(i + 1) - corner(i);
        // The first triangle has its whole upright edge at corner i, the second at corner i + 1.
        // It is stored under that next corner, and the last one wraps round to 0. So left[i] and
        // right[i] meet in the same edge.
        right[i] = addTriangle(corner(i), up, side);
        left[(i + 1) % Sides] = addTriangle(corner(i + 1) + up, up * -1, side * -1);
    }
    Room::Surface lamp = wall;
    lamp.emission = 1000;
    room.add({0.1f, 2.9f, 0.1f}, {0.5f, 0, 0}, {0, 0, 0.5f}, lamp);
    // The maps made by Room count the whole rectangle as covered. They are made anew for the
    // triangles, and this has to be done before the solver reads them.
    CoverageMapGenerator maps(scene);
    maps.fitLightmaps();
    maps.createCoverageMaps();
    light(scene, room);
    for (int i = 0; i < Sides; ++i)
        for (const float height : {0.2f, 0.5f, 0.8f}) {
            const M_Vector3 edge = corner(i) + up * height;
            EXPECT_NEAR(shownAt(scene, room, left[i], edge) / shownAt(scene, room, right[i], edge), 1, 0.05)
                << i << ' ' << height;
        }
}

// Imported meshes have thousands of triangles, each with a light map of its own.
TEST_P(Solver, aFloorOfSmallPiecesShowsNoSpots) {
    Scene scene;
    Room room(scene);
    // The lamp gives 5000 in all.
    scene.maxEnergyPerShoot = 100;
    wall.colour = {0, 0, 0, 255};
    room.addBox({0, -0.1f, 0}, {4, 3, 4}, true, wall);
    constexpr int Side = 20;
    constexpr float Size = 4.0f / Side;
    const auto first = std::uint32_t(room.cell().strips.size());
    // The remainder counts along x and the quotient along z. A piece is 0.2 wide and gets the
    // least map of 4 by 4 texels, one of them inside the border. The room's own floor lies 0.1
    // deeper, so the two do not share a place.
    for (int i = 0; i < Side * Side; ++i)
        room.add({float(i % Side) * Size, 0, float(i / Side) * Size}, {0, 0, Size}, {Size, 0, 0}, wall);
    Room::Surface lamp = wall;
    lamp.colour = {255, 255, 255, 255};
    lamp.emission = 5000;
    const M_Vector3 corner(1.5f, 2.9f, 1.5f);
    room.add(corner, {1, 0, 0}, {0, 0, 1}, lamp);
    light(scene, room);
    for (int i = 0; i < Side * Side; ++i) {
        const M_Vector3 middle((float(i % Side) + 0.5f) * Size, 0, (float(i / Side) + 0.5f) * Size);
        // The light per area is compared with that at the middle of the piece, which is close
        // enough on so small a square.
        const auto piece = first + std::uint32_t(i);
        ASSERT_NEAR(room.received(piece) / room.area(piece) / (5000 * fromLamp(corner, 1, middle)), 1, 0.05)
            << i % Side << ' ' << i / Side;
    }
}

TEST_P(Solver, aSurfaceWithoutTexelsIsOnlyInTheWay) {
    Scene scene;
    Room room(scene);
    room.addBox({0, 0, 0}, {3, 3, 3}, true, wall);
    const std::uint32_t board = room.add({1, 1, 1}, {0, 0, 1}, {1, 0, 0}, wall);
    // With NoID everywhere no texel belongs to the board, so there is nowhere to keep its light.
    // It must stay black while the floor below is still lit.
    ImageIntensity32& ids = scene.stripIDMaps[board].intensity32[0];
    std::fill_n(ids.pixels(), ids.pixelCount(), NoID);
    Room::Surface lamp = wall;
    lamp.emission = 2000;
    room.add({1, 2.9f, 1}, {1, 0, 0}, {0, 0, 1}, lamp);
    light(scene, room);
    EXPECT_GT(room.received(2), 100);
    EXPECT_EQ(scene.lightMaps[board].imagesF[0].pixel(2, 2), ColorF());
}

TEST_P(Solver, noLightGetsAroundACorner) {
    Scene scene;
    Room room(scene);
    room.addBox({0, 0, 0}, {3, 3, 3}, true, wall);
    // The wall at high x of the first box and the one at low x of the second lie in one place and
    // look away from each other.
    const std::uint32_t dark = room.addBox({3, 0, 0}, {6, 3, 3}, true, wall); // back to back
    Room::Surface lamp = wall;
    lamp.emission = 20000;
    room.add({1, 2.9f, 1}, {1, 0, 0}, {0, 0, 1}, lamp);
    light(scene, room);
    EXPECT_GT(room.received(0), 1000);
    // The second room has no lamp and no opening, so the smallest leak shows as a value other than
    // 0.
    for (std::uint32_t i = dark; i < dark + 6; ++i) EXPECT_EQ(room.received(i), 0) << i - dark;
}

TEST_P(Solver, lightPassesThroughLayers) {
    struct Case {
        Polygon::RenderSpec spec;
        Color8 colour;
        ColorF passed;
    };
    // Where alpha is 0, Mul passes its colour: 51 / 255 = 0.2. In the last case alpha is 255 and
    // the reflected part counts too: red passes 0.5, green the lesser of 0.8 and 1 - 0.8, which is
    // 0.2, and blue nothing.
    const Case cases[] = {
        {Polygon::Opaque, {255, 255, 255, 255}, {0, 0, 0}},
        {Polygon::NoShadows, {255, 255, 255, 255}, {1, 1, 1}},
        {Polygon::Add, {255, 255, 255, 255}, {1, 1, 1}},
        {Polygon::Mul, {255, 51, 0, 0}, {1, 0.2f, 0}},
        {Polygon::Blend, {51, 51, 51, 255}, {0, 0, 0}},
        {Polygon::Blend, {51, 51, 51, 0}, {1, 1, 1}},
        // It sends back half, and so lets no more than the other half through.
        {Polygon::Mul, {128, 204, 0, 255}, {0.5f, 0.2f, 0}},
    };
    for (const Case& c : cases) {
        Scene scene;
        Room room(scene);
        scene.maxEnergyPerShoot = 50;
        wall.colour = {0, 0, 0, 255};
        const std::uint32_t floor = room.addBox({0, 0, 0}, {2, 3, 2}, true, wall) + 2;
        Room::Surface layer = wall;
        layer.spec = c.spec;
        layer.colour = c.colour;
        // It reaches from wall to wall, so the floor gets no light past it.
        room.add({0, 1, 0}, {2, 0, 0}, {0, 0, 2}, layer); // looks down, away from the lamp
        Room::Surface lamp = wall;
        lamp.colour = {255, 255, 255, 255};
        lamp.emission = 1000;
        room.add({0.5f, 2.9f, 0.5f}, {1, 0, 0}, {0, 0, 1}, lamp);
        light(scene, room);
        const ImageF& map = scene.lightMaps[floor].imagesF[0];
        const ColorF found = map.pixel(map.width() / 2, map.height() / 2);
        // What the lamp would bring to the middle of the floor with nothing between. The results
        // are parts of this, and the black walls add nothing to them.
        const double free = 1000 * fromLamp({0.5f, 2.9f, 0.5f}, 1, {1, 0, 1});
        EXPECT_NEAR(found.r / free, c.passed.r, 0.05) << c.spec;
        EXPECT_NEAR(found.g / free, c.passed.g, 0.05) << c.spec;
        EXPECT_NEAR(found.b / free, c.passed.b, 0.05) << c.spec;
    }
}

TEST_P(Solver, aLampWithAConeLightsNothingBeside) {
    Scene scene;
    Room room(scene);
    wall.colour = {0, 0, 0, 255};
    const std::uint32_t floor = room.addBox({0, 0, 0}, {8, 2, 2}, true, wall) + 2;
    Room::Surface lamp = wall;
    lamp.colour = {255, 255, 255, 255};
    lamp.emission = 10000;
    const std::uint32_t strip = room.add({0.9f, 1.9f, 0.9f}, {0.2f, 0, 0}, {0, 0, 0.2f}, lamp);
    // The angles are those of the whole cone in degrees, so the light ends 45 degrees from the
    // axis. From a height of 1.9 it reaches about 1.9 to the side, to x = 3, and the point at x =
    // 4 lies outside.
    room.cell().strips[strip].fullConeAngle = 60;
    room.cell().strips[strip].cutoffConeAngle = 90;
    light(scene, room);
    const ImageF& map = scene.lightMaps[floor].imagesF[0];
    const bool longer = map.width() > map.height();
    const auto at = [&](float x) {
        // Maps a place along the 8 units to a texel between the borders. With 32 texels, x = 1
        // gives 5 and x = 4 gives 16. Which side of the map runs along x is seen from its being
        // the longer one.
        const int texel = int(x / 8 * float(std::max(map.width(), map.height()) - 3) + 1.5f);
        return longer ? map.pixel(texel, map.height() / 2).r : map.pixel(map.width() / 2, texel).r;
    };
    EXPECT_NEAR(at(1) / (10000 * fromLamp({0.9f, 1.9f, 0.9f}, 0.2f, {1, 0, 1})), 1, 0.05);
    EXPECT_EQ(at(4), 0);
}

// Two rooms with a door between them, as one cell or as one of two.
class TwoRooms {
public:
    explicit TwoRooms(const Room::Surface& wall) : m_wall(wall) {}

    // Adds the room at low z for side 0 or at high z for side 1, and returns its eight walls
    // without the lamp. The order is the same for both ways of building, so walls can be compared
    // by their place in the list.
    std::vector<std::uint32_t> add(Room& room, int side, float emission) const {
        const float start = side ? 4.0f : 0.0f;
        const M_Vector3 low(0, 0, start), x(4, 0, 0), y(0, 3, 0), z(0, 0, 4);
        std::vector<std::uint32_t> strips = {
            room.add(low, y, z, m_wall),
            room.add(low + x, z, y, m_wall),
            room.add(low, z, x, m_wall),
            room.add(low + y, x, z, m_wall),
            side ? room.add(low + z, y, x, m_wall) : room.add(low, x, y, m_wall),
        };
        // Both rooms have the wall with the door, each with a face towards itself. Exchanging u
        // and v turns the face to the right side.
        const auto around = [&](const M_Vector3& corner, const M_Vector3& u, const M_Vector3& v) {
            strips.push_back(side ? room.add(corner, u, v, m_wall) : room.add(corner, v, u, m_wall));
        };
        // The pieces to the left, to the right and above leave a door 2 wide and 2 high.
        around({0, 0, 4}, {1, 0, 0}, {0, 3, 0});
        around({3, 0, 4}, {1, 0, 0}, {0, 3, 0});
        around({1, 2, 4}, {2, 0, 0}, {0, 1, 0});
        if (emission > 0) {
            Room::Surface lamp = m_wall;
            lamp.emission = emission;
            room.add({1.5f, 2.99f, 1.5f}, {1, 0, 0}, {0, 0, 1}, lamp);
        }
        return strips;
    }

    static constexpr float DoorArea = 4;
    std::vector<M_Vector3> door = {{1, 0, 4}, {3, 0, 4}, {3, 2, 4}, {1, 2, 4}};

private:
    Room::Surface m_wall;
};

// Hands light to and fro as the lighting server does.
TEST_P(Solver, twoCellsAreLitAsOne) {
    constexpr float Lamp = 50000;
    wall.density = 2;
    const TwoRooms rooms(wall);
    Scene whole;
    Room both(whole);
    // Both rooms in one cell give the values to compare with. The lamp stands in the first room.
    const std::vector<std::uint32_t> strips[] = {rooms.add(both, 0, Lamp), rooms.add(both, 1, 0)};
    light(whole, both);

    // What waits at the door for each of the two. The normal points into the room.
    Lumigraph waiting[2];
    // The two lumigraphs share the door and its settings, but the third axis of the second is
    // turned round, so that it points into the other room.
    LumigraphSettings settings(8, 8);
    settings.vertices = rooms.door;
    settings.normal = {0, 0, -1};
    waiting[0].build(settings);
    waiting[1].build(waiting[0].settings());
    PortalFrame frame = waiting[0].getFrame();
    frame.axes[2] = -frame.axes[2];
    waiting[1].setFrame(frame);

    std::vector<double> received[] = {std::vector<double>(strips[0].size()),
                                      std::vector<double>(strips[1].size())};
    float lamp = Lamp;
    // The rooms take turns until nothing waits for the next one. The lamp shines in the first
    // visit alone, and later ones live on what came through the door.
    for (int side = 0; lamp > 0 || waiting[side].energy() > 0; side = 1 - side) {
        Scene scene;
        Room room(scene);
        const std::vector<std::uint32_t> own = rooms.add(room, side, lamp);
        Portal& portal = scene.addPortal();
        // The number has no meaning beyond linking the portal to its entries in both tables.
        portal.lumigraphID = 7;
        const std::vector<M_Vector3>& d = rooms.door;
        portal.triangulation = {d[0], d[1], d[2], d[0], d[2], d[3]};
        room.cell().portalIDs = {portal.id};

        Lumigraphs incoming, outgoing;
        incoming[7] = waiting[side];
        outgoing[7].build(waiting[side].settings());
        outgoing[7].copyFrame(waiting[side]);
        // What waited has gone into this visit and must be removed, or the room would get it again
        // at its next turn.
        waiting[side].clear();
        // The lamp has an area of 1, so its emission is also its energy, and what comes in through
        // the door is added to it.
        light(scene, lamp + float(incoming[7].energy()), incoming, outgoing);
        lamp = 0;
        // Each visit starts from a new scene, so its maps hold the light of that visit alone and
        // are added up here.
        for (std::size_t i = 0; i < own.size(); ++i) received[side][i] += room.received(own[i]);
        // A rest of 50 or less, a thousandth of the lamp, is dropped. This leaves nothing waiting
        // and ends the loop.
        if (outgoing[7].energy() > 50) waiting[1 - side].accumulate(outgoing[7]);
    }
    for (const int side : {0, 1})
        for (std::size_t i = 0; i < strips[side].size(); ++i)
            EXPECT_NEAR(received[side][i] / both.received(strips[side][i]), 1, 0.1)
                << "room " << side << " wall " << i;
}

} // namespace
