/*
 * Checks the reach and attenuation of point lights, how a spot light's two angles depend on each
 * other, and how a directional light turns a direction into its matrix.
 */
#include "outside/enginecore/scene/DirectionalLight.h"
#include "outside/enginecore/scene/SpotLight.h"

#include <gtest/gtest.h>

TEST(PointLight, ReachesAsFarAsItsRange) {
    P_PointLight light;
    light.setPosition(0, 0, 10);
    light.setFalloffRange(4);
    // The distance of 5 is within range plus radius, 4 + 2; the 7 of the next one is not.
    EXPECT_TRUE(light.reaches({0, 0, 15}, 2));
    EXPECT_FALSE(light.reaches({0, 0, 17}, 2));
    light.setFalloffRange(0); // as particle systems switch theirs off
    EXPECT_FALSE(light.reaches({0, 0, 10}, 2));
    // With no range to divide by, the attenuation stays constant.
    EXPECT_EQ(light.getAttenuation(), M_Vector3(1, 0, 0));
}

TEST(PointLight, TurnsItsCurveOverTheRangeIntoOneOverTheDistance) {
    P_PointLight light;
    light.setFalloffRange(10);
    light.setFalloffCurve({0.01f, 2, 20});
    const M_Vector3 a = light.getAttenuation();
    // The curve runs over the fraction of the range and the attenuation over the distance itself.
    // Distance 5 is half of 10, and both give 0.01 + 1 + 5 = 6.01.
    EXPECT_NEAR(a.x + a.y * 5 + a.z * 25, 0.01f + 2 * 0.5f + 20 * 0.25f, 1e-5);
}

TEST(SpotLight, TakesItsHotspotAngleAlongOnlyWhenItIsGiven) {
    P_SpotLight light;
    light.setHotspotAngle(0.3f);
    // A negative hotspot angle leaves the earlier one as it was.
    light.setFalloffAngle(0.8f, -1);
    EXPECT_EQ(light.getHotspotAngle(), 0.3f);
    light.setFalloffAngle(0.9f, 0.5f);
    EXPECT_EQ(light.getHotspotAngle(), 0.5f);
}

TEST(DirectionalLight, TurnsIntoItsDirection) {
    P_DirectionalLight light;
    light.setPosition(1, 2, 3);
    // Straight down and straight up are included, where an upright helper axis would be parallel
    // to the direction.
    for (const M_Vector3& direction : {M_Vector3(0, -2, 0), M_Vector3(0, 1, 0), M_Vector3(3, 0, -4)}) {
        light.setDirection(direction);
        EXPECT_NEAR((light.getDirection() - M_Vector3(direction).normalize()).length(), 0, 1e-6);
        // A determinant of 1 rules out a mirrored matrix.
        EXPECT_NEAR(light.getObjectMatrix().rotation.determinant(), 1, 1e-5);
        EXPECT_EQ(light.getPosition(), M_Vector3(1, 2, 3));
    }
    light.setDirection({});
    // A zero direction has no length to divide by, yet the light must keep a usable axis.
    EXPECT_NEAR(light.getDirection().length(), 1, 1e-6);
}
