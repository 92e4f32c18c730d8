/*
 * Helpers that the tests of the model share: storing and loading go through plain bytes, pictures
 * are made in memory, and effects are drawn at random. A random effect depends on its seed, so a
 * failing seed can be tried again. It names no pictures, so it can be exported without files.
 */
#pragma once

#include "particles/sparkedit/model/Configuration.h"
#include "particles/sparkedit/model/Records.h"
#include "testkit/TemporaryFolder.h"

#include <random>
#include <string>

using Bytes = std::vector<unsigned char>;

inline void loadEffect(PSE_Configuration& effect, const Bytes& bytes, bool importBitmaps = false,
                       CString* bitmapErrors = nullptr) {
    CMemFile file(bytes.data(), unsigned(bytes.size()));
    CArchive archive(&file, CArchive::load);
    effect.load(archive, importBitmaps, bitmapErrors);
}

// A picture of one colour, 4 by 4 pixels.
inline std::string makeTga(unsigned char grey) {
    // The length has to be given, since the text would otherwise end at its first zero. With 3
    // bytes for each pixel the file has 18 + 48 = 66 bytes.
    std::string file("\0\0\2\0\0\0\0\0\0\0\0\0\4\0\4\0\x18\0", 18);
    return file + std::string(4 * 4 * 3, char(grey));
}

// An effect with everything in it, drawn anew for each seed; without pictures.
inline void fillAtRandom(PSE_Configuration& effect, unsigned seed) {
    std::mt19937 random(seed);
    const auto number = [&](int limit) { return int(random() % limit); };
    // Yields -10 to 9.99 in steps of a hundredth: 1234 becomes 2.34.
    const auto real = [&] { return float(number(2000)) / 100 - 10; };
    const auto vector = [&] { return M_Vector3(real(), real(), real()); };
    const auto editGraphs = [&](PSE_Base& object) {
        object.name.Format("object %d", number(100));
        object.value = random();
        for (T_GraphEdit* graph : object.getGraphs()) {
            graph->sampleRate = 2 + number(30);
            graph->curveType = number(2);
            // Adds up to three nodes at places from 0 to 0.99, which may coincide or come out of
            // order.
            for (int i = number(4); i > 0; --i) graph->addNode(number(100) / 100.0f, real(), real(), real());
        }
    };

    // Tests fill the same effect repeatedly, and the loops below only append, so it has to be
    // emptied first.
    effect.setDefaults();
    effect.runtime.maximumParticles = 1 + number(16384);
    effect.runtime.useKillBox = number(2);
    effect.runtime.killBoxMaximum = vector();
    effect.preview.sceneScript = "scene.qm";
    effect.preview.velocity = vector();
    effect.preview.ambient = G_Color(number(256), number(256), number(256));
    // Draws one to three, never none, since the emissions and some tests need a first object.
    for (int i = 1 + number(3); i > 0; --i) {
        PSE_Particle& particle = *effect.particles.emplace_back(std::make_unique<PSE_Particle>());
        editGraphs(particle);
        particle.gravityMultiplier = real();
        particle.minimumFrameRate = real();
        particle.flags = number(128);
        particle.bitmaps.blurStages = 1 + number(8);
        particle.bitmaps.blendMode = PS_BlendMode(number(4));
    }
    for (int i = 1 + number(3); i > 0; --i) {
        PSE_ParticleEmitter& emitter = *effect.emitters.emplace_back(std::make_unique<PSE_ParticleEmitter>());
        editGraphs(emitter);
        emitter.values.position = vector();
        emitter.values.looping = number(2);
        emitter.useLight = number(2);
        emitter.lightOffset = vector();
    }
    for (int i = number(5); i > 0; --i) {
        // The place may lie beyond the end, such as 4 in an empty list, and addEmission has to
        // cope with that.
        PSE_Emission& emission =
            effect.addEmission(number(5), *effect.particles[number(int(effect.particles.size()))],
                               *effect.emitters[number(int(effect.emitters.size()))]);
        // Two of the three numbers are not 0, so about two thirds are enabled.
        emission.enabled = number(3);
        emission.part.values[1] = random();
    }
}
