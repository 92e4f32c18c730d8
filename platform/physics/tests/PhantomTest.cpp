/*
 * Checks how phantoms report overlaps and how pairs of shapes report their closest points, partly
 * against values worked out by hand and partly against simpler calculations. The phantom tests let
 * listeners record arrivals and departures, and some listeners move, remove or add the visitor
 * from inside the callback. One test compares the world's ray and box queries with a plain loop
 * over all collidables. The closest-point tests go from single pairs to meshes, where neighbouring
 * triangles must act as one surface and must not give slanted normals at their inner edges.
 */
#include "platform/physics/ClosestPoints.h"
#include "platform/physics/tests/Fixtures.h"

#include <gmock/gmock.h>

#include <random>
#include <set>

namespace {

using namespace physicstest;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

// Lists who is inside at the moment. A departure must erase exactly one entry, so it fails both
// for somebody who never arrived and for somebody announced twice.
struct Visitors final : hkPhantomListener {
    void overlapAdded(hkCollidable& other) override { now.push_back(&other); }
    void overlapRemoved(hkCollidable& other) override { EXPECT_EQ(std::erase(now, &other), 1); }
    std::vector<hkCollidable*> now;
};

// Goes through the ways in which an overlap begins or ends: a step, a moved body, a moved phantom,
// a new box, a changed filter and a removal. After the first one no step runs, so the listeners
// must have heard by the time each call returns.
TEST(Phantom, HearsWhoComesAndGoesAtOnce) {
    hkWorld world{{}};
    hkLayerFilter filter;
    filter.enable(1, 1);
    world.setCollisionFilter(filter);
    Visitors inRoom, atDoor;
    const auto box = makeBox(1, 1, 1);
    hkPhantom room(makeBox(10, 10, 10), at(0, 0, 0), 1, &inRoom), door(box, at(20, 0, 0), 1, &atDoor);
    hkRigidBodyInfo info = moving(box, at(-9, 0, 0));
    info.collisionFilterInfo = 1;
    hkRigidBody body(info);
    world.add(room);
    world.add(door);
    world.add(body);
    EXPECT_THAT(inRoom.now, IsEmpty());

    body.setLinearVelocity({10, 0, 0});
    // The body's front is 0.5 ahead of its centre and the room begins at -5, so they touch at
    // -5.5, or at -5.6 with 0.1 of tolerance. At speed 10 a step covers about 0.17, which the
    // permitted error of 0.2 takes in.
    for (int i = 0; i < 60 && inRoom.now.empty(); ++i) world.step(1 / 60.0f);
    EXPECT_NEAR(body.getTransform().translation.x, -5.6f, 0.2f); // with the tolerance
    EXPECT_THAT(room.getOverlaps(), ElementsAre(&body));
    body.setTransform(at(20, 0, 0));
    EXPECT_THAT(inRoom.now, IsEmpty());
    EXPECT_THAT(atDoor.now, ElementsAre(&body));
    door.setTransform(at(5, 0, 0)); // leaves the body, enters the room
    EXPECT_THAT(atDoor.now, ElementsAre(&room));
    EXPECT_THAT(inRoom.now, ElementsAre(&door));
    // The box now reaches the body at 20 and still covers the room. The door must gain the body
    // without hearing of the room a second time.
    door.setAabb({{-1, -1, -1}, {30, 1, 1}});
    EXPECT_THAT(atDoor.now, UnorderedElementsAre(&room, &body));

    body.setCollisionFilterInfo(2); // which collides with nothing
    EXPECT_THAT(atDoor.now, ElementsAre(&room));
    world.remove(room);
    EXPECT_THAT(inRoom.now, IsEmpty());
    EXPECT_THAT(atDoor.now, IsEmpty());
}

// Such as a place that sends whoever enters it elsewhere.
TEST(Phantom, KnowsNobodyWhomAListenerHasMovedAway) {
    // Sends each newcomer away while the move that brought it is still being handled. The outer
    // move must then not go on to record it in phantoms that it has already left.
    struct Sender final : hkPhantomListener {
        void overlapAdded(hkCollidable& other) override {
            if (other.isPhantom())
                static_cast<hkPhantom&>(other).setTransform(at(50, 0, 0));
            else
                static_cast<hkRigidBody&>(other).setTransform(at(50, 0, 0));
        }
        void overlapRemoved(hkCollidable&) override {}
    } sender;
    struct Seen final : hkPhantomListener {
        void overlapAdded(hkCollidable& other) override { now.insert(&other); }
        void overlapRemoved(hkCollidable& other) override { now.erase(&other); }
        std::set<hkCollidable*> now;
    } seen;
    hkWorld world{{}};
    hkLayerFilter filter;
    // Layers 1 and 2 meet only each other. So the three phantoms at the origin ignore one another,
    // and the person and the crate can both wait at 50 without an overlap.
    filter.enable(1, 2);
    world.setCollisionFilter(filter);
    const auto box = makeBox(1, 1, 1);
    hkPhantom before(box, {}, 1, &seen), gate(box, {}, 1, &sender), behind(box, {}, 1, &seen),
        person(box, at(50, 0, 0), 2, &seen);
    hkRigidBodyInfo info = moving(box, at(50, 0, 0));
    info.collisionFilterInfo = 2;
    hkRigidBody crate(info);
    for (hkPhantom* phantom : {&before, &gate, &behind, &person}) world.add(*phantom);
    world.add(crate);
    person.setTransform({});
    crate.setTransform({});
    EXPECT_EQ(person.getTransform(), at(50, 0, 0));
    EXPECT_EQ(crate.getTransform(), at(50, 0, 0));
    EXPECT_THAT(seen.now, IsEmpty());
    for (const hkPhantom* phantom : {&before, &gate, &behind, &person})
        EXPECT_THAT(phantom->getOverlaps(), IsEmpty());
}

// Such as somebody who picks up an item that falls at his feet.
TEST(Phantom, MayTakeOutWhoeverComes) {
    struct Taker final : hkPhantomListener {
        void overlapAdded(hkCollidable& other) override {
            if (!other.isPhantom()) other.getWorld()->remove(static_cast<hkRigidBody&>(other));
        }
        void overlapRemoved(hkCollidable&) override {}
    } taker;
    hkWorld world{{}};
    const auto box = makeBox(1, 1, 1);
    hkPhantom before(box, {}, 0, nullptr), person(box, {}, 0, &taker), behind(box, {}, 0, nullptr);
    for (hkPhantom* phantom : {&before, &person, &behind}) world.add(*phantom);
    // The item's lower side starts at 0.7, above the phantoms' top at 0.5, so it arrives, and is
    // taken out, in the middle of a step. The other body falls well to the side and shows that the
    // rest of the world keeps moving after that.
    hkRigidBody item(moving(box, at(0, 1.2f, 0))), other(moving(box, at(5, 1, 0)));
    world.add(item);
    world.add(other);
    for (int i = 0; i < 30; ++i) world.step(1 / 60.0f);
    EXPECT_FALSE(item.getWorld());
    EXPECT_LT(other.getTransform().translation.y, 0);
    EXPECT_THAT(before.getOverlaps(), ElementsAre(&person, &behind));
    EXPECT_THAT(behind.getOverlaps(), ElementsAre(&before, &person));
}

// Also when that is why he hears of it.
TEST(Phantom, MayTakeOutOrPutBackWhoeverGoes) {
    struct Keeper final : hkPhantomListener {
        void overlapAdded(hkCollidable&) override {}
        // The body may be leaving because of a remove call further up, so this is a remove within
        // a remove, and perhaps an add as well. What the listener does last has to hold once the
        // outer call returns.
        void overlapRemoved(hkCollidable& other) override {
            world.remove(static_cast<hkRigidBody&>(other));
            if (putsBack) world.add(static_cast<hkRigidBody&>(other));
        }
        hkWorld world{{}};
        bool putsBack = false;
    } keeper;
    const auto box = makeBox(1, 1, 1);
    hkPhantom room(box, {}, 0, &keeper);
    hkRigidBody thing(moving(box, {}));
    keeper.world.add(room);
    // The first round ends with the thing outside and the room empty, the second with the thing
    // back in the world and listed once. The move after the loop relies on the second round having
    // left it there.
    for (const bool putsBack : {false, true}) {
        keeper.putsBack = putsBack;
        keeper.world.add(thing);
        keeper.world.remove(thing);
        EXPECT_EQ(thing.getWorld() != nullptr, putsBack);
        EXPECT_EQ(room.getOverlaps().size(), putsBack ? 1u : 0u);
    }
    keeper.putsBack = false;
    thing.setTransform(at(9, 0, 0));
    EXPECT_FALSE(thing.getWorld());
}

TEST(Phantom, QueriesFindWhatABruteForceSearchFinds) {
    hkWorld world{{}};
    std::mt19937 random(4);
    std::uniform_real_distribution<float> place(-30, 30);
    std::vector<std::unique_ptr<hkCollidable>> all;
    const auto ball = std::make_shared<hkSphereShape>(1.0f);
    for (int i = 0; i < 300; ++i) {
        const hkTransform where = at(place(random), place(random), place(random));
        if (i % 3 == 0) {
            auto phantom = std::make_unique<hkPhantom>(ball, where, 0, nullptr);
            world.add(*phantom);
            all.push_back(std::move(phantom));
        } else {
            hkRigidBodyInfo info = moving(ball, where);
            if (i % 3 == 1) info.motion = hkMotion::Fixed;
            auto body = std::make_unique<hkRigidBody>(info);
            world.add(*body);
            all.push_back(std::move(body));
        }
    }
    // Serves both the world and the plain loop, so the two differ only in which collidables they
    // offer and in what order. The results are kept from call to call, and castRay returns true
    // only for something nearer than the fraction they already hold, so the last hit is the
    // nearest.
    struct Nearest final : hkPrimitiveCastCallback {
        float addPrimitive(hkCollidable& collidable) override {
            const hkTransform where = collidable.getTransform();
            if (collidable.getShape()->castRay(where.transformBack(from), where.transformBack(to), results))
                hit = &collidable;
            return results.fraction;
        }
        hkVector4 from, to;
        hkShape::hkRayResults results;
        hkCollidable* hit = nullptr;
    };
    for (int i = 0; i < 300; ++i) {
        Nearest nearest, expected;
        nearest.from = expected.from = {place(random), place(random), place(random)};
        nearest.to = expected.to = {place(random), place(random), place(random)};
        world.castRay(nearest.from, nearest.to, nearest);
        const hkAabb box{nearest.from, nearest.from + hkVector4(10, 10, 10)};
        std::vector<hkCollidable*> inside;
        for (const auto& collidable : all) {
            expected.addPrimitive(*collidable);
            if (collidable->getAabb().overlaps(box)) inside.push_back(collidable.get());
        }
        EXPECT_EQ(nearest.hit, expected.hit);
        hkArray<hkCollidable*> found;
        world.queryAabb(box, found);
        EXPECT_THAT(found, testing::UnorderedElementsAreArray(inside));
    }
}

// Each row places the first shape relative to the second, which stays at the origin. Two balls of
// radius 0.5 with centres 1.05 apart leave 0.05. A ball whose centre is 0.4 inside a box's side is
// 0.4 + 0.5 = 0.9 deep. Exchanging the two shapes must only turn the normal round.
TEST(ClosestPoints, TellDistancesBetweenTheShapesAsTheyAre) {
    const auto ball = std::make_shared<hkSphereShape>(0.5f);
    const auto pole = std::make_shared<hkCapsuleShape>(hkVector4(0, 0, 0), hkVector4(0, 2, 0), 0.3f);
    const auto box = makeBox(2, 2, 2);
    Mesh wall;
    wall.addRectangle({0, -5, -5}, {0, 10, 0}, {0, 0, 10});
    const auto surface = wall.makeShape();
    const struct {
        std::shared_ptr<const hkShape> a, b;
        hkTransform atA;
        float distance;
        hkVector4 normal;
    } cases[] = {{ball, ball, at(1.05f, 0, 0), 0.05f, {1, 0, 0}},
                 {ball, ball, at(0, 0, 0.7f), -0.3f, {0, 0, 1}},
                 {ball, box, at(0, 1.55f, 0.2f), 0.05f, {0, 1, 0}},
                 {ball, box, at(0.6f, 0, 0.2f), -0.9f, {1, 0, 0}}, // its centre is inside
                 {pole, ball, at(-0.85f, -1, 0), 0.05f, {-1, 0, 0}},
                 {pole, pole, at(0.62f, 0.5f, 0), 0.02f, {1, 0, 0}},
                 {box, box, at(2.03f, 0.5f, 0), 0.03f, {1, 0, 0}},
                 {box, box, at(0.3f, -1.9f, 0), -0.1f, {0, -1, 0}},
                 {pole, surface, at(0.32f, -1, 0), 0.02f, {1, 0, 0}},
                 {pole, surface, at(-0.2f, -1, 1), -0.1f, {-1, 0, 0}},
                 {box, surface, at(1.04f, 1, -1), 0.04f, {1, 0, 0}},
                 {ball, surface, at(0.7f, 0, 0), 1000, {}}}; // beyond the tolerance
    for (const auto& [a, b, atA, distance, normal] : cases)
        for (bool swapped : {false, true}) {
            hkArray<hkContactPoint> points;
            if (swapped)
                hkGetClosestPoints(*b, {}, *a, atA, 0.1f, points);
            else
                hkGetClosestPoints(*a, atA, *b, {}, 0.1f, points);
            // The bindings refer to the row itself, so the distance in floats from the first row,
            // times four bytes and divided by the size of a row, is the row's number.
            const int index = static_cast<int>(&distance - &cases[0].distance) * 4 / sizeof cases[0];
            EXPECT_EQ(swapped ? hkIsPenetrating(*b, {}, *a, atA) : hkIsPenetrating(*a, atA, *b, {}),
                      distance < 0)
                << index;
            if (distance > 0.1f) {
                EXPECT_THAT(points, IsEmpty());
                continue;
            }
            ASSERT_THAT(points, testing::Not(IsEmpty())) << index;
            const hkContactPoint nearest =
                *std::min_element(points.begin(), points.end(), [](const auto& x, const auto& y) {
                    return x.getDistance() < y.getDistance();
                });
            EXPECT_NEAR(nearest.getDistance(), distance, 1e-3f) << index;
            const hkVector4 direction = swapped ? -normal : normal;
            EXPECT_GT(nearest.separatingNormal.dot3(direction), 0.9999f) << index;
            // The point lies on the second one, and the normal leads from there to the first one.
            const hkSphereShape tip(3e-3f);
            // A negative distance leads backwards along the normal, so this is a place on the
            // other shape's surface in either case. The tiny ball serves as a probe that tells
            // whether a place is within 3 mm of a shape.
            const hkVector4 other = nearest.position + nearest.separatingNormal * distance;
            EXPECT_TRUE(
                hkIsPenetrating(tip, at(nearest.position), swapped ? *a : *b, swapped ? atA : hkTransform()))
                << index;
            EXPECT_TRUE(hkIsPenetrating(tip, at(other), swapped ? *b : *a, swapped ? hkTransform() : atA))
                << index;
        }
}

// Along each axis two unit boxes are |offset| - 1 apart, and the largest of the three values is
// the shortest way out. An offset of (0.2, -0.9, 0.4) gives 0.9 - 1 = -0.1, along y.
TEST(ClosestPoints, LeadOutOfBoxesByTheShortestWay) {
    const auto box = makeBox(1, 1, 1);
    std::mt19937 random(1);
    std::uniform_real_distribution<float> place(-1, 1);
    for (int i = 0; i < 1000; ++i) {
        hkVector4 offset(place(random), place(random), place(random));
        if (i % 3 > 0) offset.x = 0; // their sides lie in line
        if (i % 3 > 1) offset.z = 0;
        hkArray<hkContactPoint> points;
        hkGetClosestPoints(*box, at(offset), *box, {}, 0.1f, points);
        ASSERT_EQ(points.size(), 1u);
        const float apart = std::max({std::abs(offset.x), std::abs(offset.y), std::abs(offset.z)}) - 1;
        EXPECT_NEAR(points[0].getDistance(), apart, 1e-3f) << offset.x << " " << offset.y << " " << offset.z;
        // An overlap of up to a millimetre counts as touching here, not as penetrating.
        EXPECT_EQ(hkIsPenetrating(*box, at(offset), *box, {}), apart < -1e-3f);
    }
}

TEST(ClosestPoints, SeeASurfaceAsOneWhereItsTrianglesGoOn) {
    // A corner between two walls of small triangles, and a floor that is out of reach.
    Mesh mesh;
    for (int i = 0; i < 20; ++i)
        for (int y = 0; y < 20; ++y) {
            const float along = static_cast<float>(i) * 0.2f, up = static_cast<float>(y) * 0.2f;
            mesh.addRectangle({along, up, 0}, {0.2f, 0, 0}, {0, 0.2f, 0});
            mesh.addRectangle({0, up, along}, {0, 0, 0.2f}, {0, 0.2f, 0});
        }
    const auto walls = mesh.makeShape();
    const hkCapsuleShape person({0, 0, 0}, {0, 1.2f, 0}, 0.3f);
    // Tells which of the two walls gave a point. Each point must have the normal of a wall, not a
    // slanted one from an edge, and the distance 0.32 - 0.3 = 0.02.
    const auto normals = [&](const hkTransform& place) {
        hkArray<hkContactPoint> points;
        hkGetClosestPoints(person, place, *walls, {}, 0.1f, points);
        bool alongX = false, alongZ = false;
        for (const hkContactPoint& point : points) {
            alongX |= point.separatingNormal.x > 0.999f;
            alongZ |= point.separatingNormal.z > 0.999f;
            EXPECT_GT(std::max(point.separatingNormal.x, point.separatingNormal.z), 0.999f);
            EXPECT_NEAR(point.getDistance(), 0.02f, 1e-3f);
        }
        return std::pair(alongX, alongZ);
    };
    // Steps of 0.11 over squares of 0.2 bring the person to changing places relative to the edges.
    // From 1.13 on, the other wall is out of reach; in the corner after the loop both must answer.
    for (float along = 1.13f; along < 2; along += 0.11f) {
        EXPECT_EQ(normals(at(along, 1, 0.32f)), std::pair(false, true));
        EXPECT_EQ(normals(at(0.32f, 1, along)), std::pair(true, false));
    }
    EXPECT_EQ(normals(at(0.32f, 1, 0.32f)), std::pair(true, true));
}

// Also where a way leads exactly along the edge between two triangles.
TEST(ClosestPoints, SeeATurnedFloorAsOne) {
    // A turn of 0.34 radians about the vertical axis, since a quaternion holds the sine and cosine
    // of half the angle. It keeps the edges from running along the axes.
    const hkTransform turn{hkQuaternion(0, std::sin(0.17f), 0, std::cos(0.17f)).getRotation(), {}};
    const auto place = [&](int x, int z) {
        return turn.transform({0.1f * static_cast<float>(x), 0, 0.1f * static_cast<float>(z)});
    };
    Mesh mesh;
    for (int x = -50; x < 50; x += 10)
        for (int z = -50; z < 50; z += 10) mesh.addRectangle(place(x, z), place(0, 10), place(10, 0));
    const auto floor = mesh.makeShape();
    const hkSphereShape ball(0.3f);
    // The balls are 0.1 apart and the squares 1 wide, so some balls are right above an edge or a
    // corner.
    for (int x = -30; x <= 30; ++x)
        for (int z = -30; z <= 30; ++z) {
            hkArray<hkContactPoint> points;
            hkGetClosestPoints(ball, at(place(x, z) + hkVector4(0, 0.31f, 0)), *floor, {}, 0.1f, points);
            for (const hkContactPoint& point : points)
                EXPECT_GT(point.separatingNormal.y, 0.999f) << x << " " << z;
            EXPECT_FALSE(points.empty()) << x << " " << z;
        }
}

// The two triangles are slivers, 40 long and 0.3 wide. Their common edge passes x = 0.15 at z = 0,
// which is within the tolerance for each x tried, and yet it must not tilt a normal.
TEST(ClosestPoints, SeeTheStepOfAWideStairAsOne) {
    Mesh step;
    step.addRectangle({0, 0, -20}, {0, 0, 40}, {0.3f, 0, 0});
    const auto surface = step.makeShape();
    const hkSphereShape ball(0.1f);
    for (float x = 0.02f; x < 0.3f; x += 0.02f) {
        hkArray<hkContactPoint> points;
        hkGetClosestPoints(ball, at(x, 0.12f, 0), *surface, {}, 0.1f, points);
        for (const hkContactPoint& point : points) EXPECT_GT(point.separatingNormal.y, 0.999f) << x;
        EXPECT_FALSE(points.empty()) << x;
    }
}

TEST(ClosestPoints, FindAWallAllAlongHoweverLongItIs) {
    Mesh mesh;
    mesh.addRectangle({-300, 0, 0}, {600, 0, 0}, {0, 3, 0});
    const auto wall = mesh.makeShape();
    const hkCapsuleShape person({0, 0.5f, 0}, {0, 1.6f, 0}, 0.3f);
    for (float along = -299; along < 300; along += 7) {
        hkArray<hkContactPoint> points;
        hkGetClosestPoints(person, at(along, 0, 0.32f), *wall, {}, 0.1f, points);
        // Starts beyond the tolerance, so a place where no point is found fails as well.
        float distance = 1;
        for (const hkContactPoint& point : points) distance = std::min(distance, point.getDistance());
        EXPECT_NEAR(distance, 0.02f, 1e-3f) << along;
    }
}

} // namespace
