/*
 * Tests how objects hang together in a tree: how places add up from parent to child, how links are
 * undone when either side is destroyed, what a copy takes along and how scale widens a bounding
 * radius. The objects live on the stack, so scopes and the order of declaration decide which goes
 * first.
 */
#include "outside/enginecore/scene/BaseObject.h"

#include "outside/enginecore/scene/Scene.h"

#include <gtest/gtest.h>

TEST(BaseObject, IsSetInItsParentsSpaceAndReadInTheWorld) {
    P_Scene scene;
    P_BaseObject arm, hand, finger;
    arm.addTo(&scene);
    hand.addTo(&arm);
    finger.addTo(&hand);
    finger.setPosition(0, 0, 1);
    hand.setPosition(0, 0, 10);
    arm.setPosition(100, 0, 0);
    EXPECT_EQ(finger.getPosition(), M_Vector3(100, 0, 11));
    // The finger is at (100, 0, 11), so a point at z 12 lies 1 ahead of it.
    EXPECT_EQ(M_Vector3(100, 0, 12) * finger.getWorldToObjectMatrix(), M_Vector3(0, 0, 1));

    arm.accessObjectMatrix().rotation.makeRotation({0, 1, 0}, float(M_PI / 2)); // z turns to x
    // The 10 of the hand and the 1 of the finger now run along x: 100 + 11.
    EXPECT_NEAR(finger.getPosition().x, 111, 1e-4);
    arm.accessPosition().x = 0;
    EXPECT_NEAR(finger.getPosition().x, 11, 1e-4);
    // Without the arm, the hand's own place counts from the world's origin.
    hand.remove();
    EXPECT_EQ(finger.getPosition(), M_Vector3(0, 0, 11));
}

TEST(BaseObject, IsUnlinkedByWhoeverGoesFirst) {
    // Declared outside the block, these outlive both the parent and the scene.
    P_BaseObject orphan, second;
    {
        P_Scene scene;
        P_BaseObject parent;
        parent.addTo(&scene);
        orphan.addTo(&parent);
        second.addTo(&scene);
        {
            P_BaseObject first;
            first.addTo(&scene);
            // The order is now parent, first, second; when first is destroyed, parent and second
            // must be joined.
            second.addTo(&scene); // to the end
            EXPECT_EQ(first.getNextObject(), &second);
            EXPECT_EQ(orphan.getScene(), &scene);
        }
        EXPECT_EQ(scene.getFirstObject(), &parent);
        EXPECT_EQ(parent.getNextObject(), &second);
        EXPECT_EQ(second.getNextObject(), nullptr);
    }
    EXPECT_EQ(orphan.getParent(), nullptr);
    EXPECT_EQ(orphan.getScene(), nullptr);
    EXPECT_EQ(second.getScene(), nullptr);
    second.remove(); // once more does nothing
}

TEST(BaseObject, IsCopiedWithoutItsPlaceInTheScene) {
    P_Scene scene;
    P_BaseObject parent, child;
    parent.addTo(&scene);
    parent.setName("lamp post");
    parent.setPosition(1, 2, 3);
    parent.setCollisionMask(4);
    parent.enable(false);
    child.addTo(&parent);
    EXPECT_EQ(child.getPosition(), M_Vector3(1, 2, 3));

    P_BaseObject copy = parent;
    EXPECT_STREQ(copy.getName(), "lamp post");
    EXPECT_EQ(copy.getPosition(), M_Vector3(1, 2, 3));
    EXPECT_EQ(copy.getCollisionMask(), 4u);
    EXPECT_FALSE(copy.isEnabled());
    EXPECT_EQ(copy.getScene(), nullptr);
    // The child stays with the original.
    EXPECT_EQ(copy.getFirstObject(), nullptr);
}

TEST(BaseObject, ReachesFartherWhenItIsScaled) {
    P_BaseObject parent, child;
    child.addTo(&parent);
    child.setBoundingRadius(1);
    child.accessObjectMatrix().rotation.makeRotation({0, 0, 1}, float(M_PI / 4));
    EXPECT_NEAR(child.getBoundingRadiusInWorld(), 1, 1e-5);
    parent.accessObjectMatrix().rotation[0].x = 10;
    // The child's turn by 45 degrees splits the stretch, so the rows of the combined matrix are at
    // most about 7.1 long; yet the sphere does reach 10 along the parent's x axis.
    EXPECT_NEAR(child.getBoundingRadiusInWorld(), 10, 1e-4);
}
