/*
 * Drops small balls and capsules onto a level, a metre apart so that they cannot touch each other,
 * and expects them after five seconds to be almost still with their centres one radius above the
 * ground.
 */
#include "platform/physics/tests/Fixtures.h"

#include <gtest/gtest.h>

namespace {

using namespace physicstest;

TEST(Surface, LetsRoundThingsLie) {
    const std::shared_ptr<const hkShape> forms[] = {
        std::make_shared<hkSphereShape>(0.05f),
        std::make_shared<hkCapsuleShape>(hkVector4(0, 0, 0), hkVector4(0.4f, 0, 0), 0.05f)};
    Level level;
    for (int i = 0; i < 20; ++i)
        level.add(moving(forms[i % 2], at(static_cast<float>(i) - 9.7f, 0.2f, 1.3f)));
    level.run(5);
    for (const auto& body : level.bodies) {
        EXPECT_LT(body->getLinearVelocity().length3(), 0.1f);
        EXPECT_NEAR(body->getTransform().translation.y, 0.05f, 0.003f);
    }
}

} // namespace
