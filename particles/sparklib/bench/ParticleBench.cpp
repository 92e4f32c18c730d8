/*
 * Measures the update of a full particle system, the least work such an update can consist of, and
 * the loading of a set with many pictures. The first two share one effect and the same filling, so
 * their times can be compared. What they prepare lies outside the measured loops.
 */
#include "outside/enginecore/driver/Device.h"
#include "outside/enginecore/driver/Driver.h"
#include "particles/sparklib/ParticleSystem.h"
#include "particles/sparklib/tests/SetFile.h"

#include <benchmark/benchmark.h>

// An effect with as many particles as there may be, each of whose curves changes.
static SetFile makeFire() {
    SetFile set;
    set.maxParticles = PS_MaximumParticles;
    set.emitter.emissionRateGraph = SetFile::curve({PS_MaximumParticles * 10.0f});
    set.emitter.speedGraph = SetFile::curve({2, 3, 4, 5}, 2);
    set.emitter.velocitySpread = {1, 1, 1};
    set.particle.resistance = 0.1f;
    set.particle.sizeGraph = SetFile::curve({0, 1, 2, 1, 0});
    set.particle.rotationGraph = SetFile::curve({0, 90, 360});
    set.particle.alphaGraph = SetFile::curve({0, 255, 200, 100, 0});
    set.particle.colorGraph = SetFile::curve({255, 200, 20, 255, 100, 20, 200, 20, 20}, 3);
    return set;
}

static void fill(PS_ParticleSystem& system) {
    // 0.2 s at 163840 particles per second would make 32768, twice what the system holds, so it is
    // full.
    for (int i = 0; i < 20; ++i) system.update(0.01f);
    // From here on just the particles that exist are updated, and no new ones are made.
    system.stopEmissions(true);
}

static void updateParticles(benchmark::State& state) {
    PS_ParticleSystem system(makeFire().write(), 9.81f);
    fill(system);
    // So short a step ages the particles little, even over thousands of runs.
    for (auto _ : state) system.update(0.0001f);
    // Tells how many were still alive at the end, since the time depends on it.
    state.counters["particles"] = system.getAliveParticles();
}
BENCHMARK(updateParticles)->Unit(benchmark::kMicrosecond);

// What cannot be left out of an update: the curves at the particle's age, and its motion.
static void sampleAndMove(benchmark::State& state) {
    PS_ParticleSystem system(makeFire().write(), 9.81f);
    fill(system);
    for (auto _ : state) {
        for (int i = system.getFirstAliveParticle(); i != -1; i = system.getNextAliveParticle(i)) {
            PS_RTParticle& particle = system.accessParticle(i);
            const PS_Particle& kind = particle.emission->particle;
            const float t = particle.age / particle.lifetime;
            // Room for three layers each, as the colour has.
            float size[3], rotation[3], alpha[3], color[3];
            kind.sizeGraph.sampleLayers(size, t);
            kind.rotationGraph.sampleLayers(rotation, t);
            kind.alphaGraph.sampleLayers(alpha, t);
            kind.colorGraph.sampleLayers(color, t);
            // Keeps the compiler from dropping curves whose values nothing else uses.
            benchmark::DoNotOptimize(rotation[0] + alpha[0] + color[0] + color[1] + color[2]);
            // Nothing is removed at the end of its life here, so each run handles the same number.
            particle.age += 0.0001f;
            particle.move(0.0001f, 9.81f, size[0]);
        }
    }
}
BENCHMARK(sampleAndMove)->Unit(benchmark::kMicrosecond);

// 500 pictures of 128 x 128: read, packed, and compressed by the driver.
static void loadPictures(benchmark::State& state) {
    P_Device device;
    P_Driver* const driver = device.getFirstDriver();
    if (!driver) return state.SkipWithError("there is no driver");
    driver->init();
    driver->setWindowMode(nullptr, 64, 64, P_DisplayMode::MULTISAMPLE_NONE);

    SetFile set;
    set.imageSets[0].clear();
    for (int i = 0; i < 500; ++i) {
        G_Image image(128, 128);
        for (int pixel = 0; pixel < 128 * 128; ++pixel)
            image.getPixels()[pixel] = {std::uint8_t(pixel), std::uint8_t(pixel >> 7), std::uint8_t(i)};
        set.imageSets[0].push_back({std::to_string(i) + ".tga", image});
    }
    // Written once, so that the runs measure just the loading, along with the destruction of the
    // system.
    const R_MemoryFile file = set.write();
    for (auto _ : state) PS_ParticleSystem system(file, 9.81f);
}
BENCHMARK(loadPictures)->Unit(benchmark::kMillisecond);
