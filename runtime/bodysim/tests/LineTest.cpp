/*
 * Tests the line queries, thin ones first and then fat ones, which move a sphere along a segment.
 * Both kinds are compared with slow loops over all triangles in random scenes, where cases too
 * close to call are skipped and the totals are checked so that the comparison cannot become empty.
 * Smaller scenes with distances that can be worked out by hand cover masks, ignored bodies,
 * segments of no length and queries made from within a callback. The query objects are shared
 * instances that search whatever the current World holds, so each test builds its World first.
 */
#include "runtime/bodysim/FatLineSegmentTest.h"
#include "runtime/bodysim/HavokHelpers.h"
#include "runtime/bodysim/LineSegment.h"
#include "runtime/bodysim/LineSegmentTest.h"
#include "runtime/bodysim/PhysicalDynamicObject.h"
#include "runtime/bodysim/PhysicalLevelItem.h"
#include "runtime/bodysim/PhysicalTrigger.h"
#include "runtime/bodysim/RigidBodyLevelItem.h"
#include "runtime/bodysim/RigidBodyTrigger.h"
#include "runtime/bodysim/RuntimeBases.h"
#include "runtime/bodysim/tests/Fixtures.h"

#include <gmock/gmock.h>

#include <random>

using namespace bodysimtest;

namespace {

constexpr unsigned Everything = ~0u;

// The fixed seed repeats the same cases on each run, so the number i printed by a failure can be
// reached again.
struct Random {
    float operator()(float min, float max) { return std::uniform_real_distribution<float>(min, max)(engine); }
    M_Vector3 point(float reach) {
        // Braces draw the three numbers from left to right, an order that arguments in parentheses
        // would not guarantee.
        return {(*this)(-reach, reach), (*this)(-reach, reach), (*this)(-reach, reach)};
    }
    M_Matrix4x3 place(float reach) {
        M_Matrix4x3 place;
        place.rotation.makeRotation(point(1), (*this)(0, 3));
        place.translation = point(reach);
        return place;
    }
    std::mt19937 engine{3};
};

struct Hit {
    const X_RigidBody* body;
    float distance;
    int triangle;
};

// A loop over all triangles of a body. `unclear` becomes true when the segment passes too near to an edge.
void findHits(std::vector<Hit>& hits, bool& unclear, const X_LineSegment& segment, const X_RigidBody& body) {
    M_Matrix4x3 place;
    body.getDisplayToWorldTransform(place);
    const X_HavokGeometry& geometry = *body.getGeometry(0);
    // Starting with the segment's own length as the distance leaves out anything beyond its end.
    // Triangle -1 means that nothing was hit.
    Hit nearest{&body, segment.getLength(), -1};
    for (int i = 0; i < geometry.getTriangleCount(); ++i) {
        M_Vector3d t[3];
        for (int j = 0; j < 3; ++j)
            t[j] = M_Vector3d(geometry.getVertex(geometry.getVertexIndex(i, j)) * place);
        // Doubles keep the rounding of this loop well below the tolerances with which its results
        // are compared.
        const M_Vector3d start(segment.getStart()), end(segment.getEnd());
        const M_Vector3d normal = ((t[1] - t[0]) ^ (t[2] - t[0])).normalize();
        // Signed distances of both ends from the triangle's plane, positive on the side its normal
        // points to.
        const double before = normal.dot(start - t[0]), behind = normal.dot(end - t[0]);
        // Solid things are only entered.
        if (body.isDynamic() ? !(before > 0 && behind < 0) : before * behind >= 0) continue;
        // With 3 before the plane and -1 behind it, the crossing lies at 3 / (3 + 1), three
        // quarters of the way.
        const M_Vector3d point = start + (end - start) * (before / (before - behind));
        double inside = 1;
        for (int j = 0; j < 3; ++j) {
            const M_Vector3d edge = (t[(j + 1) % 3] - t[j]).normalize();
            // normal ^ edge points into the triangle, so the smallest of the three values is the
            // distance to the nearest edge, negative outside. The start value of 1 only caps it,
            // since just the sign and values near zero matter.
            inside = std::min(inside, (normal ^ edge).dot(point - t[j]));
        }
        unclear |= std::abs(inside) < 1e-3;
        const auto distance = static_cast<float>((point - start).length());
        if (inside > 0 && distance < nearest.distance) nearest = {&body, distance, i};
    }
    // One hit per body at most, the nearest, which is also what findAllCollisions is expected to
    // report.
    if (nearest.triangle >= 0) hits.push_back(nearest);
}

TEST(LineSegmentTest, AgreesWithALoopOverAllTriangles) {
    World world;
    Random random;
    std::vector<X_RigidBody*> bodies;
    for (int i = 0; i < 40; ++i) {
        // Each component lies between 1 and 3, so no box is flat or turned inside out. Bodies may
        // overlap, which does no harm because the simulation never takes a step here.
        const M_Vector3 size = random.point(1) + M_Vector3(2, 2, 2);
        if (i % 2)
            bodies.push_back(&world.addRoom(makeBox(-size, size), random.place(10)));
        else
            bodies.push_back(&world.addCrate(random.place(10), size.x));
    }
    int unclear = 0, hitCount = 0;
    for (int i = 0; i < 10000; ++i) {
        const X_LineSegment segment(random.point(15), random.point(15));
        // The second ignored body is null for every third segment. Sometimes it equals the first:
        // for i = 20 both are body 20, as 140 % 40 = 20.
        const X_RigidBody *const ignored = bodies[i % 40], *const alsoIgnored =
                                                               i % 3 ? bodies[i * 7 % 40] : nullptr;
        // Every fifth segment also leaves out bodies by their mask.
        const unsigned exclude = i % 5 ? 0 : L::Object;
        std::vector<Hit> expected;
        bool isUnclear = false;
        for (const X_RigidBody* body : bodies)
            if (body != ignored && body != alsoIgnored && !(body->getCollisionMask() & exclude))
                findHits(expected, isUnclear, segment, *body);
        unclear += isUnclear;
        // Near an edge, rounding may decide differently in the two searches, so such a segment
        // proves nothing.
        if (isUnclear) continue;
        // The results are compared one by one, so findAllCollisions has to deliver them with the
        // nearest first.
        std::sort(expected.begin(), expected.end(),
                  [](const Hit& a, const Hit& b) { return a.distance < b.distance; });

        X_LineSegmentTest& test = *X_LineSegmentTest::getInstance();
        std::vector<X_LineSegmentTestResult> all;
        test.findAllCollisions(all, segment, Everything, exclude, ignored, alsoIgnored);
        ASSERT_EQ(all.size(), expected.size()) << i;
        hitCount += static_cast<int>(all.size());
        for (std::size_t j = 0; j < all.size(); ++j) {
            ASSERT_EQ(all[j].getCollidingRigidBody(), expected[j].body) << i;
            // makeGeometry stored each triangle's number as its material.
            ASSERT_EQ(all[j].getSurfaceMaterialIndex(), expected[j].triangle) << i;
            ASSERT_EQ(all[j].getCollidingGeometry(), expected[j].body->getGeometry(0)) << i;
            ASSERT_NEAR(all[j].getCollisionDistance(), expected[j].distance, 1e-3f) << i;
            // The normal faces the start of the segment, even where a room's wall is hit from
            // behind.
            ASSERT_LT(all[j].getSurfaceNormal().dot(segment.getDirection()), 0) << i;
        }
        EXPECT_EQ(test.hasLineOfSight(segment, Everything, exclude, ignored, alsoIgnored), expected.empty());
        X_LineSegmentTestResult closest;
        test.findClosestPointOfCollision(&closest, segment, Everything, exclude, ignored, alsoIgnored);
        ASSERT_EQ(closest.getCollidingRigidBody(), expected.empty() ? nullptr : expected[0].body) << i;
    }
    // Few segments may be skipped and many must hit, or the agreement above would mean little.
    EXPECT_LT(unclear, 200);
    EXPECT_GT(hitCount, 8000);
}

TEST(LineSegmentTest, LeadsToTheGamesObjects) {
    // Declared first and so destroyed last, after the objects below that hold bodies in it.
    World world;
    X_RuntimeDynamicObjectBase crate;
    X_RuntimeLevelItemBase key, otherKey;
    X_RuntimeTriggerBase alarm;
    X_RigidBodyDynamicObject& body = world.addCrate(at(0, 0, 2));
    X_PhysicalDynamicObject object(true, &body, &crate, 0);
    X_PhysicalLevelItem item(makeGeometry(makeBox({-1, -1, -1}, {1, 1, 1}), 0, true), 1, 0, 0, &key, true);
    // Only the copy is put into the simulation. The line must therefore lead to the copy's key and
    // meet three things, not four.
    X_PhysicalLevelItem copy(item, &otherKey);
    copy.addToSimulation(at(0, 0, 5));
    X_PhysicalTrigger trigger(X_RigidBodyTrigger::allocateRigidBodyTrigger(1), &alarm);
    trigger.moveToTransformation(at(0, 0, 8));

    std::vector<X_LineSegmentTestResult> hits;
    X_LineSegmentTest::getInstance()->findAllCollisions(hits, {{0, 0, 0}, {0, 0, 10}}, Everything, 0, nullptr,
                                                        nullptr);
    ASSERT_EQ(hits.size(), 3u);
    // The second argument serves only to name the type of body. The cast relies on the order of
    // the hits along z: crate at 2, item at 5, trigger at 8.
    const auto hit = [&]<class Body>(int index, const Body*) {
        return static_cast<const Body*>(hits[index].getCollidingRigidBody());
    };
    EXPECT_EQ(hit(0, &body)->getRuntimeObject(), &crate);
    EXPECT_EQ(hit(1, copy.getRigidBody())->getRuntimeItem(), &otherKey);
    EXPECT_EQ(hit(2, trigger.getRigidBody())->getRuntimeTrigger(), &alarm);
    // Releasing cuts the tie to the game's object. The body stays on the World's list, which frees
    // it.
    EXPECT_EQ(object.releaseRigidBody()->getRuntimeObject(), nullptr) << "it is the level's again";
}

TEST(LineSegmentTest, PointsHitNothing) {
    World world;
    const X_RigidBody& room = world.addBox({-1, -1, -1}, {1, 1, 1});
    // The point lies right on the wall at x = 1, and still a segment without length hits nothing.
    const X_LineSegment point({1, 0, 0}, {1, 0, 0});
    EXPECT_TRUE(X_LineSegmentTest::getInstance()->hasLineOfSight(point, Everything, 0, nullptr, nullptr));
    // Begins with one entry to show that old results are cleared even when nothing is found.
    std::vector<X_LineSegmentTestResult> all(1);
    X_LineSegmentTest::getInstance()->findAllCollisions(all, point, Everything, 0, nullptr, nullptr);
    EXPECT_TRUE(all.empty());
    EXPECT_TRUE(room.isAddedToWorld());
}

TEST(LineSegment, KnowsTheDistanceToAnother) {
    const X_LineSegment along({0, 0, 0}, {4, 0, 0});
    // The cases are crossing, parallel, in line with a gap, apart at an angle, two single points,
    // and parallel in the opposite direction. In the fourth the nearest points are (4, 0, 0) and
    // (7, 4, 0), which gives 5 from 3 and 4.
    const struct {
        X_LineSegment other;
        float distance;
    } cases[] = {
        {{{2, -1, 0}, {2, 1, 0}}, 0}, {{{0, 1, 0}, {4, 1, 0}}, 1}, {{{6, 0, 0}, {9, 0, 0}}, 2},
        {{{7, 4, 0}, {7, 9, 0}}, 5},  {{{2, 3, 0}, {2, 3, 0}}, 3}, {{{-3, 4, 0}, {-3, 4, 0}}, 5},
        {{{9, 1, 0}, {-9, 1, 0}}, 1},
    };
    for (const auto& [other, distance] : cases) {
        EXPECT_NEAR(along.getDistance(other), distance, 1e-5f);
        // The distance must not depend on which segment is asked.
        EXPECT_NEAR(other.getDistance(along), distance, 1e-5f);
    }
}

// --- spheres on their way

TEST(FatLineSegmentTest, SeesThroughGapsThatAreWideEnough) {
    World world;
    world.addBox({-5, -5, 0}, {-0.3f, 5, 1});
    world.addBox({0.3f, -5, 0}, {5, 5, 1});
    X_FatLineSegmentTest& test = *X_FatLineSegmentTest::getInstance();
    const X_LineSegment through({0, 0, -3}, {0, 0, 3}), beside({0.2f, 0, -3}, {0.2f, 0, 3});
    // The gap leaves 0.3 on either side, yet a radius of 0.34 passes and 0.36 does not. The line
    // of sight grants 0.05: 0.29 fits and 0.31 is too much.
    EXPECT_TRUE(test.hasFatLineOfSight(through, 0.34f, Everything, 0, nullptr));
    EXPECT_FALSE(test.hasFatLineOfSight(through, 0.36f, Everything, 0, nullptr));
    EXPECT_FALSE(test.hasFatLineOfSight(beside, 0.3f, Everything, 0, nullptr));
    // The walls are no triggers, so this mask does not see them.
    EXPECT_TRUE(test.hasFatLineOfSight(beside, 0.3f, L::Trigger, 0, nullptr));
    // A radius below the allowance of 0.05 must still work as a plain line.
    EXPECT_TRUE(test.hasFatLineOfSight(beside, 0.03f, Everything, 0, nullptr));
}

// Distance from a segment to a triangle. It is 0 if they cross; otherwise the nearest point lies
// on an edge of the triangle or straight above or below it at an end of the segment, and both are
// tried.
float getDistance(const X_LineSegment& segment, const Triangle& t) {
    if (X_HavokHelpers::intersectSegmentTriangle(segment.getStart(), segment.getEnd(), t[0], t[1], t[2],
                                                 nullptr))
        return 0;
    float nearest = 1000;
    for (int i = 0; i < 3; ++i) nearest = std::min(nearest, segment.getDistance({t[i], t[(i + 1) % 3]}));
    // The normal is stretched to 1000 so that a probe from an end reaches the triangle from
    // anywhere in the scene. The dot product below is then 1000 times too large and is divided
    // again.
    const M_Vector3 across = ((t[1] - t[0]) ^ (t[2] - t[0])).normalize() * 1000;
    for (const M_Vector3& end : {segment.getStart(), segment.getEnd()})
        if (X_HavokHelpers::intersectSegmentTriangle(end - across, end + across, t[0], t[1], t[2], nullptr))
            nearest = std::min(nearest, std::abs((end - t[0]).dot(across)) / 1000);
    return nearest;
}

TEST(FatLineSegmentTest, AgreesWithALoopOverAllTriangles) {
    World world;
    Random random;
    std::vector<Triangle> triangles;
    for (int i = 0; i < 300; ++i) {
        const M_Vector3 corner = random.point(10);
        triangles.push_back({corner, corner + random.point(2), corner + random.point(2)});
    }
    world.addRoom(triangles);
    int freeCount = 0;
    for (int i = 0; i < 2000; ++i) {
        const M_Vector3 start = random.point(12);
        // Long and short segments take turns, so that both blocked and free ones are frequent.
        const X_LineSegment segment(start, start + random.point(i % 2 ? 12.0f : 1.0f));
        const float radius = random(0.05f, 0.5f);
        float nearest = 1000;
        for (const Triangle& triangle : triangles)
            nearest = std::min(nearest, getDistance(segment, triangle));
        // Too close to the limit for either answer to count as wrong.
        if (std::abs(nearest - radius) < 0.002f) continue;
        // Adds the 0.05 that the line of sight grants, so that the plain radius can be compared
        // with the distance.
        const bool isFree = X_FatLineSegmentTest::getInstance()->hasFatLineOfSight(segment, radius + 0.05f,
                                                                                   Everything, 0, nullptr);
        ASSERT_EQ(isFree, nearest > radius) << i << " " << nearest << " " << radius;
        freeCount += isFree;
    }
    // Both answers have to occur often, or a query that always gives the same one could pass.
    EXPECT_GT(freeCount, 200);
    EXPECT_LT(freeCount, 1800);
}

TEST(FatLineSegmentTest, MeetsWallsFromEveryDirection) {
    struct Collisions final : X_FatRaycastCollisionHandler {
        // Keeps the smallest distance of all reports but the fraction of the last one.
        void handleCollision(float distance, float fraction) override {
            nearest = std::min(nearest, distance);
            this->fraction = fraction;
        }
        float nearest = 100, fraction = 0;
    };
    for (const bool asObject : {false, true}) { // whose geometry has no tree
        World world;
        X_FatLineSegmentTest& test = *X_FatLineSegmentTest::getInstance();
        // The cast gives both branches one type. Either way the body is a box reaching 1 in each
        // direction from x = 10.
        const X_RigidBody& body = asObject ? static_cast<X_RigidBody&>(world.addCrate(at(10, 0, 0), 2))
                                           : world.addRoom(makeBox({-1, -1, -1}, {1, 1, 1}), at(10, 0, 0));
        for (const M_Vector3& from : {M_Vector3(1, 0, 0), {0, 1, 0}, {0, -1, 0}, {0, 0, -1}, {0, 0, 1}}) {
            // Shifting the components round makes the offset perpendicular to the direction: (0,
            // 1, 0) gives (0.3, 0, 0) after scaling. The path thus misses the middle of the wall.
            const M_Vector3 middle(10, 0, 0), aside = M_Vector3(from.y, from.z, from.x) * 0.3f;
            const X_LineSegment segment(middle + from * 4 + aside, middle + aside);
            X_FatLineSegmentTestResult result;
            test.findClosestPointOfCollision(&result, segment, 0.25f, Everything, 0, nullptr);
            EXPECT_TRUE(result.hasCollided());
            // The start is 4 from the middle and the wall 1, so the sphere's centre travels 3 -
            // 0.25 = 2.75. Here the radius counts in full, without the allowance of the line of
            // sight.
            EXPECT_NEAR(result.getCollisionDistance(), 2.75f, 1e-3f);
            test.findClosestPointOfCollision(&result, segment, 0.25f, Everything, 0, &body);
            // The result still held the hit from before, so a search without a hit has to reset
            // it.
            EXPECT_FALSE(result.hasCollided());
            Collisions collisions;
            test.findAllCollisions(&collisions, segment, 0.25f, Everything, nullptr);
            // The handler gets the distance between line and triangle, which is 0 where the line
            // goes through the wall. The fraction is that of the nearest point on the line, 3 / 4,
            // and not where the sphere first touches.
            EXPECT_EQ(collisions.nearest, 0);
            EXPECT_NEAR(collisions.fraction, 0.75f, 1e-3f);
        }
        Collisions beside;
        // The line runs along the wall at x = 9 without meeting it, 0.2 away and so within the
        // radius.
        test.findAllCollisions(&beside, {{8.8f, 0.5f, -3}, {8.8f, 0.5f, 3}}, 0.25f, Everything, nullptr);
        EXPECT_NEAR(beside.nearest, 0.2f, 1e-3f);
        // One that stands still in reach of a wall has met it.
        X_FatLineSegmentTestResult point;
        // Unlike a thin segment without length, this one does hit: the wall is 0.1 away and the
        // radius is 0.25.
        test.findClosestPointOfCollision(&point, {{8.9f, 0, 0}, {8.9f, 0, 0}}, 0.25f, Everything, 0, nullptr);
        EXPECT_EQ(point.getCollisionDistance(), 0);
    }
}

TEST(FatLineSegmentTest, AnswersWhoeverAsksWhileItAnswers) {
    // With asks set, each report starts another search on the same shared instance while the outer
    // one is still running.
    struct Counter final : X_FatRaycastCollisionHandler {
        explicit Counter(bool asks) : asks(asks) {}
        void handleCollision(float, float) override {
            ++count;
            if (!asks) return;
            X_FatLineSegmentTestResult result;
            X_FatLineSegmentTest::getInstance()->findClosestPointOfCollision(&result, {{6, 5, 0}, {6, 0, 0}},
                                                                             0.25f, Everything, 0, nullptr);
            // From y = 5 down to the box's top at y = 1, less the radius, is 3.75.
            EXPECT_NEAR(result.getCollisionDistance(), 3.75f, 1e-3f);
        }
        bool asks;
        int count = 0;
    } silent(false), asking(true);
    World world;
    for (const float x : {3.0f, 6.0f}) world.addBox({x - 1, -1, -1}, {x + 1, 1, 1});
    for (Counter* counter : {&silent, &asking})
        X_FatLineSegmentTest::getInstance()->findAllCollisions(counter, {{0, 0, 0}, {9, 0, 0}}, 0.25f,
                                                               Everything, nullptr);
    // The line goes through four sides, at x = 2, 4, 5 and 7, so there is something left to lose
    // when the inner search disturbs the outer one.
    EXPECT_GT(silent.count, 3);
    // The silent run gives the number that the interrupted run must reach as well.
    EXPECT_EQ(asking.count, silent.count);
}

} // namespace
