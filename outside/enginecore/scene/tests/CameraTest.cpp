/*
 * Checks the camera's culling tests and its projection against a view volume with round numbers.
 * The culling tests return a negative number for what lies wholly outside, 0 for what no plane
 * cuts and otherwise a mask with one bit for each plane that cuts. Most points lie at z 1050,
 * which is 50 ahead, where the sides of the volume are 50 from the axis.
 */
#include "outside/enginecore/scene/Camera.h"

#include <gtest/gtest.h>

// Sees 10 to 110 ahead of (0, 0, 1000), and as far to the sides as ahead.
struct Camera : testing::Test {
    Camera() {
        camera.setFieldOfView(float(M_PI / 2));
        camera.setRange(10, 110);
        camera.setViewport(0, 0, 480, 480);
        camera.setPosition(0, 0, 1000);
    }

    P_Camera camera;
};

TEST_F(Camera, TellsWhichPlanesCut) {
    // Near, far, right, left, top, bottom: found by what reaches across them.
    const M_Vector3 across[] = {{0, 0, 1010},   {0, 0, 1110},  {50, 0, 1050},
                                {-50, 0, 1050}, {0, 50, 1050}, {0, -50, 1050}};
    int all = 0;
    for (const M_Vector3& center : across) {
        const int mask = camera.testSphere(center, 1);
        EXPECT_GT(mask, 0);
        // Taking away 1 and masking clears the lowest bit, so 0 is left only when a single bit was
        // set.
        EXPECT_EQ(mask & (mask - 1), 0) << "one plane alone";
        EXPECT_EQ(all & mask, 0) << "each its own";
        all |= mask;
        EXPECT_EQ(camera.testBox({-1, -1, -1}, {1, 1, 1}, {{}, center}), mask);

        // Doubling the way from the middle leads clearly outside: (50, 0, 1050) becomes (100, 0,
        // 1050).
        const M_Vector3 outwards = center - M_Vector3(0, 0, 1050);
        EXPECT_LT(camera.testSphere(center + outwards, 1), 0);
        EXPECT_LT(camera.testBox({-1, -1, -1}, {1, 1, 1}, {{}, center + outwards}), 0);
    }
    EXPECT_EQ(all, 0x3F);
    EXPECT_EQ(camera.testSphere({0, 0, 1050}, 1), 0);
    // A sphere that holds the whole volume is cut by all six planes.
    EXPECT_EQ(camera.testSphere({0, 0, 1050}, 1000), 0x3F);
}

TEST_F(Camera, TestsBoxesAsTheyAreTurned) {
    // A long thin one beyond the right plane, which it crosses only when it lies across.
    const M_Vector3 minimum(-40, -1, -1), maximum(40, 1, 1);
    M_Matrix4x3 place;
    // Lying along x, the box spans 40 to 120 and crosses the plane at 50; turned upright it spans
    // 79 to 81 and is outside.
    place.translation = {80, 0, 1050};
    EXPECT_GT(camera.testBox(minimum, maximum, place), 0);
    place.rotation.makeRotation({0, 0, 1}, float(M_PI / 2));
    EXPECT_LT(camera.testBox(minimum, maximum, place), 0);
}

TEST_F(Camera, CutsWithAProgramsOwnPlanesWhenTheyAreEnabled) {
    // The normal points to the side that is cut off.
    const M_Plane3 water({0, -1, 0}, {0, 5, 0}); // cuts off what lies below 5
    EXPECT_TRUE(camera.addClipPlane(water));
    EXPECT_EQ(camera.testSphere({0, 0, 1050}, 1), 0);
    EXPECT_EQ(camera.getPlaneCount(), 6);
    camera.enableClipPlanes(true);
    // A program's first plane has index 10, so one added plane raises the count from 6 to 11, and
    // its bit is 1 << 10, or 0x400.
    EXPECT_EQ(camera.getPlaneCount(), 11);
    EXPECT_LT(camera.testSphere({0, 0, 1050}, 1), 0);
    EXPECT_EQ(camera.testSphere({0, 5, 1050}, 1), 0x400);
    EXPECT_EQ(camera.testSphere({0, 10, 1050}, 1), 0);
    // With the one above these make six, which is the limit.
    for (int i = 0; i < 5; ++i) EXPECT_TRUE(camera.addClipPlane(water));
    EXPECT_FALSE(camera.addClipPlane(water));
}

TEST_F(Camera, ProjectsWhatLiesInTheViewVolumeIntoItsDepth) {
    const auto project = [this](const M_Vector3& point) {
        // Vectors are rows, so the view matrix comes first and the projection second; dividing by
        // w gives the place on the screen.
        const M_Vector4 p = M_Vector4(point * camera.getViewMatrix(), 1) * camera.getProjectionMatrix();
        return M_Vector3(p.x / p.w, p.y / p.w, p.z / p.w);
    };
    EXPECT_NEAR(project({0, 0, 1010}).z, 0, 1e-5);
    EXPECT_NEAR(project({0, 0, 1110}).z, 1, 1e-5);
    EXPECT_NEAR(project({50, 0, 1050}).x, 1, 1e-5);
    camera.setViewport(0, 0, 640, 480);
    // At 640 by 480 the width still shows 50 to each side, and the height 50 * 480 / 640 = 37.5.
    EXPECT_NEAR(project({0, 37.5f, 1050}).y, 1, 1e-5);
    // Screens of another shape show as much, and more.
    const struct {
        int width, height;
        M_Vector3 corner;
    } screens[] = {
        {1600, 600, {100, 37.5f, 1050}}, {600, 900, {50, 75, 1050}}, {800, 600, {50, 37.5f, 1050}}};
    for (const auto& [width, height, corner] : screens) {
        // 1600 by 600 keeps the 37.5 upwards and widens to 100; 600 by 900 keeps the 50 sideways
        // and grows to 75.
        camera.setScreenShape(width, height);
        EXPECT_NEAR(project(corner).x, 1, 1e-5) << width;
        EXPECT_NEAR(project(corner).y, 1, 1e-5) << width;
        // 0x28 has two bits, those of the planes that meet in this corner.
        EXPECT_EQ(camera.testSphere(corner, 0.1f), 0x28) << "cut by two planes";
    }
}
