/*
 * Plays small sets through PS_ParticleSystem and checks what comes out: places, numbers, ages,
 * bounds and lights. Each test builds its set with SetFile, changes the few values it is about and
 * calls update with chosen time steps, so the expected numbers can be worked out by hand. Many
 * switch gravity off so that particles fly straight. The helpers read the particles back from the
 * buffer that is drawn.
 */
#include "particles/sparklib/ParticleSystem.h"

#include "outside/enginecore/driver/Driver.h"
#include "outside/enginecore/geometry/ParticlePrimitive.h"
#include "outside/enginecore/scene/Scene.h"
#include "particles/sparklib/tests/SetFile.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>

using testing::ElementsAre;

static std::vector<P_ParticleBuffer::ParticleData> drawn(const PS_ParticleSystem& system) {
    // Needs a particle primitive in first place. The particles are copied, so the result outlasts
    // the next update.
    const P_ParticleBuffer& buffer =
        static_cast<P_ParticlePrimitive*>(system.getPrimitive(0))->getParticleBuffer();
    return {buffer.getParticles(), buffer.getParticles() + buffer.getUsedCount()};
}

// Where each particle is seen, from the oldest to the newest.
static std::vector<M_Vector3> placesInWorld(const PS_ParticleSystem& system) {
    std::vector<M_Vector3> places;
    const M_Matrix4x3& matrix = static_cast<P_ParticlePrimitive*>(system.getPrimitive(0))->getMatrix();
    // From the buffer through the primitive's matrix into the object's space, and from there into
    // the world.
    for (const P_ParticleBuffer::ParticleData& particle : drawn(system))
        places.push_back(particle.position * matrix * system.getObjectToWorldMatrix());
    return places;
}

static void expectNear(const M_Vector3& place, const M_Vector3& expected) {
    EXPECT_NEAR((place - expected).length(), 0, 1e-4) << place.x << ", " << place.y << ", " << place.z;
}

TEST(ParticleSystem, LeavesItsSmokeBehindInTheWorldOrTakesItAlong) {
    for (const int localSpace : {0, 1}) {
        SetFile set;
        set.localSpace = localSpace;
        set.particle.gravityFactor = 0;
        set.emitter.position = {0, 2, 0};
        set.emitter.directionGraph = SetFile::curve({1, 0, 0}, 3);
        PS_ParticleSystem system(set.write(), 9.81f);
        M_Matrix4x3 turned;
        turned.makeRotation({0, 1, 0}, float(M_PI / 2));
        turned.translation = {100, 0, 0};
        // A step of 0.1 s at a speed of 1, turned as the object is.
        const M_Vector3 way = M_Vector3(0.1f, 0, 0) * turned.rotation; // in each step
        system.setObjectMatrix(turned);
        system.reset();
        system.update(0.1f);
        ASSERT_EQ(placesInWorld(system).size(), 1u);
        // A particle has moved for the whole step in which it was born.
        expectNear(placesInWorld(system)[0], way + M_Vector3(100, 2, 0));

        system.setPosition(107, 0, 5);
        system.update(0.1f);
        ASSERT_EQ(placesInWorld(system).size(), 2u);
        const M_Vector3 there(107, 2, 5);
        // The older one has gone two steps. In local space it jumps along with the object;
        // otherwise it goes on from where it was born.
        expectNear(placesInWorld(system)[0], way * 2 + (localSpace ? there : M_Vector3(100, 2, 0)));
        expectNear(placesInWorld(system)[1], way + there);
    }
}

TEST(ParticleSystem, FillsTheShapeOfItsEmitter) {
    // The farthest corner of the box is (1, 0, 5), at a distance of sqrt(26). The last field
    // counts the particles nearer than 1 to the centre: none in the box, which begins at z = 2,
    // about half of them in the sphere, and all for a shape that is not known.
    struct {
        PS_EmitterShape shape;
        M_Vector3 lowest, highest;
        float farthest, inMiddle; // of 2,000 particles
    } const cases[] = {
        {PS_EmitterShape::Box, {-1, 0, 2}, {1, 0, 5}, std::sqrt(26.0f), 0},
        {PS_EmitterShape::Sphere, {-3, -3, -3}, {3, 3, 3}, 3, 1000},
        {PS_EmitterShape(7), {0, 0, 0}, {0, 0, 0}, 0, 2000},
    };
    for (const auto& [shape, lowest, highest, farthest, inMiddle] : cases) {
        SCOPED_TRACE(int(shape));
        SetFile set;
        set.maxParticles = 2000;
        set.particle.gravityFactor = 0;
        // Makes 2000 in a step of 0.1 s, as many as the system holds.
        set.emitter.emissionRateGraph = SetFile::curve({20000});
        set.emitter.shape = shape;
        // The first corner has the greater x, so the order of the corners must not matter.
        set.emitter.boxCorner1 = {1, 0, 2};
        set.emitter.boxCorner2 = {-1, 0, 5};
        set.emitter.innerRadius = 1;
        set.emitter.outerRadius = 3;
        PS_ParticleSystem system(set.write(), 9.81f);
        system.update(0.1f);
        const std::vector<M_Vector3> places = placesInWorld(system);
        ASSERT_EQ(places.size(), 2000u);

        const auto distance = [](const M_Vector3& place) { return place.length(); };
        EXPECT_LE(std::ranges::max(places, {}, distance).length(), farthest + 1e-4f);
        // By chance alone, half of 2000 varies by about 22, so 100 leaves ample room.
        EXPECT_NEAR(float(std::ranges::count_if(
                        places, [](float d) { return d < 1; }, distance)),
                    inMiddle, 100);
        for (int axis = 0; axis < 3; ++axis) {
            const auto along = [&](const M_Vector3& place) { return place[axis]; };
            const auto [low, high] = std::ranges::minmax(places, {}, along);
            // Random places seldom reach the very edge.
            EXPECT_NEAR(low[axis], lowest[axis], 0.5f);
            EXPECT_NEAR(high[axis], highest[axis], 0.5f);
        }
    }
}

// Those that move with it stay together.
TEST(ParticleSystem, SpreadsParticlesOverTheWayOfTheObject) {
    for (const int localSpace : {0, 1}) {
        SetFile set;
        set.localSpace = localSpace;
        set.particle.gravityFactor = 0;
        // Four in each step of 0.1 s.
        set.emitter.emissionRateGraph = SetFile::curve({40});
        PS_ParticleSystem system(set.write(), 9.81f);
        system.enableEmissionPositionInterpolation(true);
        system.setPosition(10, 0, 0);
        system.update(0.1f);
        // Nothing was emitted before the object came to 10, so there is no way yet to spread over.
        for (const M_Vector3& place : placesInWorld(system)) expectNear(place, {10, 0, 0});
        system.setPosition(14, 0, 0);
        system.update(0.1f);
        ASSERT_EQ(placesInWorld(system).size(), 8u);
        // The new ones follow the four old ones. They lie at 10, 11, 12 and 13 on the way to 14,
        // or all at 14 in local space.
        for (int i = 0; i < 4; ++i)
            expectNear(placesInWorld(system)[4 + i], {localSpace ? 14 : float(10 + i), 0, 0});
    }
}

TEST(ParticleSystem, EmitsByItsClock) {
    SetFile set;
    set.emitter.emissionRateGraph = SetFile::curve({4});
    set.emitter.duration = 1;
    set.particle.gravityFactor = 0;
    PS_ParticleSystem system(set.write(), 9.81f);
    EXPECT_FLOAT_EQ(system.getMinimumTotalEmissionLength(), 1);
    std::vector<unsigned> alive;
    for (int i = 0; i < 3; ++i) {
        system.update(0.1f); // 0.4 particles, on top of the half that it starts with
        alive.push_back(system.getAliveParticles());
    }
    // The sums are 0.9, 1.3 and 1.7: one particle comes in the second step, and 0.7 of one is left
    // after the third.
    EXPECT_THAT(alive, ElementsAre(0, 1, 1));
    system.setPause(true);
    // Time that passes during a pause must neither emit nor move the clock.
    system.update(0.5f);
    system.setPause(false);
    EXPECT_EQ(system.getAliveParticles(), 1u);
    system.update(5);
    // The 0.7 s that are left make 2.8, which with the 0.7 from before gives 3.5: three more.
    EXPECT_EQ(system.getAliveParticles(), 4u);
    EXPECT_NEAR(system.getLastUpdateEmissionLength(), 0.7f, 1e-5);
    EXPECT_TRUE(system.isEmitting());
    // The step before reached the end; this one begins there, and so finishes the emitter.
    system.update(0);
    EXPECT_FALSE(system.isEmitting());
    // The particles outlive their emitter and keep the system active.
    EXPECT_TRUE(system.isActive());
    system.update(2000);
    EXPECT_FALSE(system.isActive());
    EXPECT_EQ(system.getAliveParticles(), 0u);
    system.reset();
    system.update(1);
    // A reset brings back the first half as well: 0.5 + 4 gives four again.
    EXPECT_EQ(system.getAliveParticles(), 4u);
}

TEST(ParticleSystem, LoopsWithinAStepAndForEver) {
    SetFile set;
    set.emitter.emissionRateGraph = SetFile::curve({10});
    set.emitter.duration = 0.25f;
    set.emitter.looping = true;
    PS_ParticleSystem system(set.write(), 9.81f);
    system.update(1);
    EXPECT_EQ(system.getAliveParticles(), 4 * 3u); // each cycle begins with a half and so makes 3
    EXPECT_FLOAT_EQ(system.getLastUpdateEmissionLength(), 1);
    system.update(0); // right at the end of a cycle
    // A looping emitter is never finished, even by a step without length.
    EXPECT_TRUE(system.isEmitting());
    system.update(0.25f);
    EXPECT_EQ(system.getAliveParticles(), 5 * 3u);
    system.stopEmissions(true);
    system.update(0.25f);
    // Stopping holds back new particles but leaves the living ones.
    EXPECT_EQ(system.getAliveParticles(), 5 * 3u);
    EXPECT_FALSE(system.isEmitting());
    EXPECT_TRUE(system.isActive());
}

// Billions would be born and die in this step.
TEST(ParticleSystem, EndsAStepWhoseEmitterKnowsNoEnd) {
    SetFile set;
    set.maxParticles = 5;
    set.emitter.emissionRateGraph = SetFile::curve({1e20f});
    set.emitter.lifetimeGraph = SetFile::curve({0});
    set.emitter.duration = 0;
    set.emitter.looping = true;
    PS_ParticleSystem system(set.write(), 9.81f);
    // A cycle without length uses up none of the step, so just the limits on cycles and particles
    // end the loop. The test is passed by coming back at all.
    system.update(1);
    EXPECT_TRUE(system.isEmitting());
}

TEST(ParticleSystem, KeepsToItsSize) {
    SetFile set;
    set.maxParticles = 3;
    PS_ParticleSystem waiting(set.write(), 9.81f);
    // Enough time for ten particles, of which three find room.
    waiting.update(1);
    EXPECT_EQ(waiting.getAliveParticles(), 3u);
    set.renderMode = P_ParticleSystemBase::REPLACE_OLDEST;
    PS_ParticleSystem replacing(set.write(), 9.81f);
    replacing.update(1);
    EXPECT_EQ(replacing.getAliveParticles(), 3u);
    // The first one alive is the oldest. Where the oldest are replaced, it was born later than
    // where new ones have to wait.
    EXPECT_LT(replacing.getParticle(replacing.getFirstAliveParticle()).age,
              waiting.getParticle(waiting.getFirstAliveParticle()).age);
}

TEST(ParticleSystem, CopiesShareTheSet) {
    auto first = std::make_unique<PS_ParticleSystem>(SetFile().write(), 3);
    first->update(1);
    PS_ParticleSystem second(*first);
    // The same object, not an equal one.
    EXPECT_EQ(second.getConfiguration(), first->getConfiguration());
    EXPECT_EQ(second.getAliveParticles(), 0u);
    EXPECT_EQ(second.getGravity(), 3);
    // The copy has to play on after the system it came from is gone.
    first.reset();
    second.update(1);
    EXPECT_EQ(drawn(second).size(), 10u);
    // Constructing a system from itself must leave its particles as they are.
    second.construct(second);
    EXPECT_EQ(drawn(second).size(), 10u);

    PS_ParticleSystem empty;
    second.construct(empty);
    EXPECT_FALSE(second.getConfiguration());
    // Without a configuration, update and reset have nothing to do but must still work.
    second.update(1);
    second.reset();
    EXPECT_FALSE(second.isActive());
}

TEST(ParticleSystem, RemovesWhatLeavesItsZone) {
    SetFile set;
    set.particle.gravityFactor = 0;
    // With the half at the start, the first particle comes in the first step of 0.5 s and no
    // second one in the next.
    set.emitter.emissionRateGraph = SetFile::curve({1});
    set.emitter.directionGraph = SetFile::curve({1, 0, 0}, 3);
    set.killBox = true;
    PS_ParticleSystem boxed(set.write(), 9.81f);
    boxed.update(0.5f);
    boxed.update(0.5f);
    EXPECT_EQ(boxed.getAliveParticles(), 1u); // it is on the face
    EXPECT_FLOAT_EQ(placesInWorld(boxed)[0].x, 1);
    // At a distance of 1 and with a size of 1, the radius is sqrt(1 + 1).
    EXPECT_NEAR(boxed.getBoundingRadius(), std::sqrt(2.0f), 0.01f); // with its own size
    boxed.update(0.01f);
    EXPECT_EQ(boxed.getAliveParticles(), 0u);

    set.killBox = false;
    set.killRadius = true; // 3
    PS_ParticleSystem round(set.write(), 9.81f);
    round.update(0.5f);
    // The first particle is now at 2.9, just within the radius, and 2.4 s have added two more.
    round.update(2.4f);
    EXPECT_GE(round.getAliveParticles(), 3u);
    round.stopEmissions(true);
    // At a speed of 1 this takes even the newest beyond the radius of 3.
    round.update(3.1f);
    EXPECT_EQ(round.getAliveParticles(), 0u);
}

TEST(ParticleSystem, ShinesWhileItsLightHasAColour) {
    SetFile set;
    set.emitter.lightEnabled = true;
    set.emitter.lightOffset = {0, 1, 0};
    set.emitter.duration = 1;
    // Three values for each colour: red goes from 0 to 200 and back, green and blue stay dark.
    set.emitter.lightColorGraph = SetFile::curve({0, 200, 0, 0, 0, 0, 0, 0, 0}, 3);
    PS_ParticleSystem system(set.write(), 9.81f);
    P_PointLight& light = *system.accessRTSystem()->getEmitterList().front().getLight();
    system.update(0.0001f);
    // Right at the start red is still close to 0, and a dark light is not attached to the system.
    EXPECT_FALSE(system.hasActiveLights());
    EXPECT_FALSE(light.getParent());
    // This step goes from 0.0001 to 0.9999 s; its middle is 0.5 s, where red is at its 200.
    system.update(0.9998f);
    EXPECT_TRUE(system.hasActiveLights());
    EXPECT_EQ(light.getParent(), &system);
    EXPECT_NEAR(light.getColor().r, 200, 1);
    EXPECT_EQ(light.getFalloffRange(), 4);
    // The curve that PS_RTSystem sets when it is constructed.
    EXPECT_EQ(light.getFalloffCurve(), M_Vector3(1, 0, 2));
    // The range of the light counts towards the bounds, not just the particles.
    EXPECT_GE(system.getBoundingRadius(), 3.99f);
    EXPECT_EQ(light.getPosition(), M_Vector3(0, 1, 0));
    system.stopEmissions(true);
    EXPECT_FALSE(light.getParent());
}

TEST(ParticleSystem, IsUpdatedByTheSceneUnlessTheProgramDoesIt) {
    // Makes executeAlways callable from the test.
    struct Access : PS_ParticleSystem {
        using PS_ParticleSystem::executeAlways;
        using PS_ParticleSystem::PS_ParticleSystem;
    } system(SetFile().write(), 9.81f), empty;
    EXPECT_FALSE(empty.executeAlways());
    system.setManualUpdate(true);
    system.stopEmissions(true);
    EXPECT_TRUE(system.executeAlways());
    // With manual updates the call answers true without advancing anything, so the stop shows just
    // after the next automatic one.
    EXPECT_TRUE(system.isEmitting()); // nothing was looked at
    system.setManualUpdate(false);
    EXPECT_TRUE(system.executeAlways());
    EXPECT_FALSE(system.isEmitting());

    system.stopEmissions(false);
    R_Timer& timer = P_Driver::m_initializedDriver->accessFrameTimer();
    timer.setAge(1);
    timer.sample();
    for (int picture = 0; picture < 2; ++picture) EXPECT_TRUE(system.executeAlways()); // in one frame
    // Near 1 and not 2: the second call within the same frame must not add the time again.
    EXPECT_NEAR(system.accessRTSystem()->getEmitterList().begin()->time, 1, 0.5f);
    // The timer belongs to the driver, so later tests would otherwise see the changed age.
    timer.reset();
}
