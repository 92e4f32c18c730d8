/*
 * Checks the camera through its matrix, whose rows 0, 1 and 2 are its right, up and forward
 * directions. Each test makes its own camera, places it by position, angles or target, and
 * compares the result with values worked out by hand, mostly within a small tolerance.
 */
#include "scenedoc/document/Camera.h"

#include "scenedoc/entities/tests/RecordOf.h"

#include <gtest/gtest.h>

#include <cmath>

using Vector = M_Vector3d;

static void expectNear(const Vector& found, const Vector& wanted) {
    EXPECT_LT((found - wanted).length(), 1e-6) << found.x << ' ' << found.y << ' ' << found.z;
}

TEST(Camera, LooksAtItsTarget) {
    KV_Camera camera;
    const double c = std::sqrt(0.5);
    expectNear(camera.getMatrix()[2], {0, -c, c}); // a new one looks down at 45 degrees

    const struct {
        Vector target, forward, up;
    } cases[] = {
        {{5, 8, -8}, {1, 0, 0}, {0, 1, 0}},
        {{0, 8, -8}, {0, 0, 1}, {0, 1, 0}}, // its own position
        {{0, 18, -8}, {0, 1, 0}, {0, 0, -1}},
        {{0, 0, -8}, {0, -1, 0}, {0, 0, 1}},
    };
    // One camera goes through all cases, so a result must not depend on where it looked before.
    // From (0, 8, -8) the first target lies 5 along x. Straight up and down leave the up direction
    // open, and the last two cases pin it down.
    for (const auto& each : cases) {
        camera.setTarget(each.target);
        expectNear(camera.getMatrix()[2], each.forward);
        expectNear(camera.getMatrix()[1], each.up);
        expectNear(camera.getMatrix()[0], each.up ^ each.forward);
        expectNear(camera.getMatrix()[0] * camera.getInvMatrix(), {1, 0, 0});
    }
}

TEST(Camera, MovesAlongItsOwnAxesAtItsSpeed) {
    KV_Camera camera;
    camera.setPosition(0, 0, 0);
    camera.setAngles(0, static_cast<float>(M_PI / 2), 0); // looking along x
    camera.increaseSpeed();
    // The speed has gone from 1 to 2, so 3 steps cover 6 units.
    camera.dolly(3);
    expectNear(camera.readPosition(), {6, 0, 0});
    camera.move(0, 1, 0);
    expectNear(camera.readPosition(), {6, 2, 0});
    // The overload that takes a vector ignores the speed: 1 stays 1.
    camera.move({0, 1, 0});
    expectNear(camera.readPosition(), {6, 3, 0});

    // Doubling 2 four times would give 32, but the speed stops at 8; halving that nine times stops
    // at 1/16.
    for (int i = 0; i < 4; ++i) camera.increaseSpeed();
    EXPECT_EQ(camera.getSpeed(), 8);
    for (int i = 0; i < 9; ++i) camera.decreaseSpeed();
    EXPECT_EQ(camera.getSpeed(), 0.0625);
}

// Orbiting keeps the point in view, at the same distance.
TEST(Camera, TurnsAboutAPoint) {
    KV_Camera camera;
    camera.setPosition(0, 0, -10);
    camera.setAngles(0, 0, 0);
    camera.rotateAroundPoint({0, 0, 0}, 0, 0.5f, 0);
    camera.rotateAroundPoint({0, 0, 0}, 0.25f, 0, 0);
    expectNear(camera.readPosition() + camera.getMatrix()[2] * 10, {0, 0, 0});

    // The pan turns about the target, so one has to be set first; the distance is still 10.
    camera.setTarget(0, 0, 0);
    camera.panAroundTarget(0.2, -0.3);
    expectNear(camera.readPosition() + camera.getMatrix()[2] * 10, {0, 0, 0});

    const Vector forward = camera.getMatrix()[2], up = camera.getMatrix()[1];
    camera.roll(static_cast<float>(M_PI));
    expectNear(camera.getMatrix()[2], forward);
    expectNear(camera.getMatrix()[1], -up);
}

TEST(Camera, KeepsItsFieldOfViewWithinAHalfTurn) {
    KV_Camera camera;
    camera.setFOV(90);
    // Angles go in as degrees and come out as radians. From 90 the refused changes would lead to
    // 180.1 and -0.1, and a refusal leaves the 90 as it was.
    for (double refused : {0.0, 180.0}) camera.setFOV(refused);
    for (double refused : {90.1, -90.1}) camera.changeFOV(refused);
    EXPECT_NEAR(camera.getFOV(), M_PI / 2, 1e-6);
    camera.changeFOV(-30);
    EXPECT_NEAR(camera.getFOV(), M_PI / 3, 1e-6);
}

TEST(Camera, FindsTheHorizon) {
    KV_Camera camera;
    camera.setFOV(90);
    camera.setAngles(0, 1, 0);
    M_Vector2d left, right;
    camera.getHorizon(left, right);
    EXPECT_NEAR(left.x, -320, 1e-9);
    EXPECT_NEAR(right.x, 320, 1e-9);
    EXPECT_NEAR(left.y, 0, 1e-3);
    // At 90 degrees the border is as far from the middle as the eye is from the picture, 320, and
    // the tangent of 45 degrees is 1.
    camera.setAngles(static_cast<float>(M_PI / 4), 1, 0); // looking down, it lies at the upper border
    camera.getHorizon(left, right);
    EXPECT_NEAR(left.y, 320, 1e-2);
    EXPECT_NEAR(right.y, 320, 1e-2);
}

TEST(Camera, StoresItsView) {
    KV_Camera camera, copy;
    camera.setPosition(1, 2, 3);
    camera.setAngles(0.1f, 0.2f, 0.3f);
    camera.decreaseSpeed();
    readRecord(copy, recordOf(camera));
    // Compared exactly, since storing must not round anything.
    EXPECT_EQ(copy.readPosition(), camera.readPosition());
    EXPECT_EQ(copy.getAngles(), camera.getAngles());
    EXPECT_EQ(copy.getMatrix(), camera.getMatrix());
    EXPECT_EQ(copy.getSpeed(), 0.5);
}
