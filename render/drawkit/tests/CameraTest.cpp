/*
 * Checks scene objects, the camera and bounds against positions worked out by hand and against
 * each other. Points are rows multiplied from the left, so a matrix's rows are the images of the
 * axes. The test with random points needs no known answers: projection, ray and view volume have
 * to agree on each point.
 */
#include "render/drawkit/Camera.h"

#include "bedrock/Random.h"
#include "render/drawkit/Bound.h"

#include <gtest/gtest.h>

TEST(Object, FollowsItsParents) {
    R::Object root, arm, hand, other;
    arm.addTo(&root);
    other.addTo(&root);
    hand.addTo(&arm);
    hand.setPosition({0, 0, 1});
    arm.setPosition({0, 2, 0});
    EXPECT_EQ(hand.getWorldPosition(), M_Vector3(0, 2, 1));
    root.transform({M_Matrix3(0, 1, 0, -1, 0, 0, 0, 0, 1), {5, 0, 0}}); // a quarter turn, then to the right
    // The rotation turns (0, 2, 1) into (-2, 0, 1), and adding (5, 0, 0) gives (3, 0, 1).
    EXPECT_EQ(hand.getWorldPosition(), M_Vector3(3, 0, 1));
    EXPECT_EQ(M_Vector3(3, 0, 1) * hand.getWorldToLocalMatrix(), M_Vector3(0, 0, 0));

    arm.addTo(&root); // stays the first child
    EXPECT_EQ(root.getFirstChild(), &arm);
    arm.remove();
    EXPECT_EQ(root.getFirstChild(), &other);
    EXPECT_EQ(root.getLastChild(), &other);
    EXPECT_EQ(other.getPrevSibling(), nullptr);
    // Away from root, arm keeps its own (0, 2, 0), so hand is back at its first place.
    EXPECT_EQ(hand.getWorldPosition(), M_Vector3(0, 2, 1));
    {
        R::Object shoulder;
        arm.addTo(&shoulder);
    }
    // shoulder is gone here, and arm must not keep pointing at it.
    EXPECT_EQ(arm.getParent(), nullptr);
}

TEST(Camera, ProjectsByItsSettings) {
    R::Camera camera;
    EXPECT_FLOAT_EQ(camera.getProjectionMatrix()[0].x, 1);
    EXPECT_FLOAT_EQ(camera.getProjectionMatrix()[1].y, 1 / 0.75f);
    // This is far / (far - near) where far is 10000 times near.
    EXPECT_FLOAT_EQ(camera.getProjectionMatrix()[2].z, 10000.f / 9999);
    camera.setProjectionMatrix(M_Matrix4());
    EXPECT_EQ(camera.getProjectionMatrix(), M_Matrix4());
    camera.setProjection(R::Camera::Orthographic);
    camera.setOrthoMin({0, 1, 0});
    camera.setOrthoMax({4, 3, 10});
    const M_Vector4 corner = M_Vector4(4, 1, 10, 1) * camera.getProjectionMatrix();
    EXPECT_EQ(corner, M_Vector4(1, -1, 1, 1));
    // x is a quarter of the way from 0 to 4; y = 3 is the upper edge, which counts as 0 because
    // viewport coordinates run downwards.
    EXPECT_EQ(camera.getViewportCoordinate({1, 3, 5}), M_Vector2(0.25f, 0));
}

// Where a point is seen, the ray towards it and the view volume must agree, wherever the camera stands.
TEST(Camera, AgreesWithItself) {
    R::Camera camera;
    camera.setMatrix({M_Matrix3().makeRotation({1, 2, 3}, 2), {10, -20, 30}});
    camera.setFov(1.2f);
    camera.setAspectRatio(0.6f);
    camera.setFar(100);
    int inside = 0;
    for (int i = 0; i < 1000; ++i) {
        const auto random = [] { return float(R_rand() % 2001) / 10 - 100; };
        const M_Vector3 point = camera.getPosition() + M_Vector3(random(), random(), random());
        bool clipped = false;
        const M_Vector2 seen = camera.getViewportCoordinate(point, &clipped);
        const bool isSeen = !clipped && seen.x > 0 && seen.x < 1 && seen.y > 0 && seen.y < 1;
        inside += isSeen;
        EXPECT_EQ(R::BoundSphere(point, 0).isInsideVolume(camera.getViewVolume(), {}), isSeen);
        EXPECT_EQ(R::BoundBox(point, point).isInsideVolume(camera.getViewVolume(), {}), isSeen);
        if (!isSeen) continue;
        const M_Vector3 direction = (point - camera.getPosition()).normalize();
        EXPECT_LT((camera.getViewportRay(seen) - direction).length(), 0.0001f);
    }
    // The view pyramid fills at most 4.7 % of the cube of points, about 47 of 1000, so 20 shows
    // that enough seen points were tested.
    EXPECT_GT(inside, 20);
}

TEST(Bound, IsOutsideOnlyWhenNothingCanBeSeen) {
    R::ConvexVolume volume;
    const R::BoundBox box({-1, -1, -1}, {1, 1, 1});
    const R::BoundSphere sphere({0, 0, 0}, 1);
    EXPECT_TRUE(box.isInsideVolume(&volume, {}));
    volume.setPlaneCount(1);
    volume.setPlane(0, {{0, 1, 0}, {0, 2, 0}});
    const auto at = [](float height, float scale) {
        return M_Matrix4x3(M_Matrix3() * scale, {0, height, 0});
    };
    EXPECT_FALSE(box.isInsideVolume(&volume, at(1, 1))); // touches from outside
    EXPECT_TRUE(box.isInsideVolume(&volume, at(1.25f, 1)));
    EXPECT_FALSE(sphere.isInsideVolume(&volume, at(0.75f, 1)));
    EXPECT_TRUE(sphere.isInsideVolume(&volume, at(1.25f, 1)));
    // The top reaches -3 + 6 = 3, beyond the plane at 2; with an unscaled radius it would end at
    // -2.
    EXPECT_TRUE(sphere.isInsideVolume(&volume, at(-3, 6)));
}
