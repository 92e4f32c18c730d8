/*
 * Tests a pool of three particles: the list of the living, what happens when the pool is full, and
 * how particles are sorted into primitives by material. The list runs by age and not by index, so
 * a particle that is used again moves to the end. Drawing is apart from that list: the test hands
 * particles over between beginParticleDump and endParticleDump and counts what each primitive
 * received.
 */
#include "outside/enginecore/geometry/ParticlePrimitive.h"
#include "outside/enginecore/materials/Material.h"
#include "outside/enginecore/scene/ParticleSystemBase.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

struct ParticleSystem : testing::Test {
    ParticleSystem() { system.baseallocate(3, materials); }

    std::vector<int> alive() const {
        std::vector<int> particles;
        // An index of -1 ends the walk, since 0 is a particle like the others.
        for (int i = system.getFirstAliveParticle(); i != -1; i = system.getNextAliveParticle(i))
            particles.push_back(i);
        return particles;
    }
    unsigned drawn(int primitive) const {
        return static_cast<P_ParticlePrimitive*>(system.getPrimitive(primitive))
            ->getParticleBuffer()
            .getUsedCount();
    }

    P_Material smoke, fire;
    // Three pictures but two materials: the first and the third share smoke.
    std::vector<P_ParticleMaterial> materials = {
        {0, 0, 1, 1, &smoke}, {0, 0, 1, 1, &fire}, {0, 0, 0.5f, 1, &smoke}};
    P_ParticleSystemTemplate<P_Particle> system;
};

TEST_F(ParticleSystem, ListsTheLivingFromTheOldestToTheNewest) {
    EXPECT_THAT(alive(), ElementsAre());
    for (int i = 0; i < 3; ++i) EXPECT_EQ(system.createParticle(), i);
    // The walk goes on over those that die in it.
    for (int i = system.getFirstAliveParticle(); i != -1; i = system.getNextAliveParticle(i))
        if (i != 1) system.killParticle(i);
    // The loop asked for the particle after 0 when 0 had already died, so a dead one must still
    // lead on to its successor.
    EXPECT_THAT(alive(), ElementsAre(1));
    // Killing a dead particle must not lower the count a second time.
    system.killParticle(0); // again
    EXPECT_EQ(system.getAliveParticles(), 1u);
    const int born = system.createParticle();
    // The index of the new one is left open, as 0 and 2 are both free; only its place at the end
    // counts.
    EXPECT_THAT(alive(), ElementsAre(1, born));
    system.reset();
    EXPECT_EQ(system.getAliveParticles(), 0u);
    EXPECT_EQ(system.createParticle(), 0);
}

TEST_F(ParticleSystem, DoesWhatItsModeTellsWhenItIsFull) {
    for (int i = 0; i < 3; ++i) system.createParticle();
    system.setRenderMode(P_ParticleSystemBase::WAIT);
    EXPECT_EQ(system.createParticle(), -1);
    system.setRenderMode(P_ParticleSystemBase::REPLACE_OLDEST);
    // Particle 0 is the oldest; it is born again under its index and becomes the newest.
    EXPECT_EQ(system.createParticle(), 0);
    EXPECT_THAT(alive(), ElementsAre(1, 2, 0));
    system.setRenderMode(P_ParticleSystemBase::REPLACE_RANDOM);
    const int replaced = system.createParticle();
    // Which one goes is left to chance, so only its new place and the unchanged count can be
    // checked.
    EXPECT_EQ(alive().back(), replaced);
    EXPECT_EQ(system.getAliveParticles(), 3u);

    // Without baseallocate there is no particle to hand out.
    P_ParticleSystemTemplate<P_Particle> empty;
    EXPECT_EQ(empty.createParticle(), -1);
}

TEST_F(ParticleSystem, DrawsEachWithTheMaterialOfItsPicture) {
    ASSERT_EQ(system.getPrimitiveCount(), 2); // the first and the last picture lie in one texture
    EXPECT_EQ(system.getPrimitiveInstance(1)->getMaterial(), &fire);
    system.beginParticleDump();
    for (const int material : {0, 1, 2}) system.addParticle({}, material);
    system.endParticleDump();
    // Pictures 0 and 2 are drawn by the first primitive, picture 1 by the second.
    EXPECT_EQ(drawn(0), 2u);
    EXPECT_EQ(drawn(1), 1u);

    system.beginParticleDump();
    for (int i = 0; i < 5; ++i) system.addParticle({}, 0); // more than fit
    system.endParticleDump();
    // Two of the five are dropped.
    EXPECT_EQ(drawn(0), 3u);
    // A new dump starts from nothing, also for a primitive that receives no particles in it.
    EXPECT_EQ(drawn(1), 0u);
}
