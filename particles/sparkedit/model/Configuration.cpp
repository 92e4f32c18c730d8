/*
 * Manages the objects of an effect and the emissions that pair a particle with an emitter. The two
 * lists own the objects, while emissions only point to them, so an object must not be removed
 * while an emission uses it. countUses walks the emissions each time and does not rely on the
 * stored useCount.
 */
#include "particles/sparkedit/model/Configuration.h"

#include <algorithm>

void PSE_Configuration::setDefaults() {
    runtime = {};
    preview = {};
    system.setDefaults();
    system.name = system.group.name = "Particle System Root";
    particles.clear();
    emitters.clear();
}

std::vector<PSE_Base*> PSE_Configuration::getObjects() const {
    std::vector<PSE_Base*> objects;
    for (const auto& particle : particles) objects.push_back(particle.get());
    for (const auto& emitter : emitters) objects.push_back(emitter.get());
    return objects;
}

int PSE_Configuration::countUses(const PSE_Base& object) const {
    return static_cast<int>(std::ranges::count_if(system.emissions, [&](const auto& emission) {
        return emission->particle == &object || emission->emitter == &object;
    }));
}

PSE_Emission& PSE_Configuration::addEmission(std::size_t place, PSE_Particle& particle,
                                             PSE_ParticleEmitter& emitter) {
    auto emission = std::make_unique<PSE_Emission>();
    emission->particle = &particle;
    emission->emitter = &emitter;
    // A place beyond the end appends: with 3 emissions, 7 becomes 3.
    place = std::min(place, system.emissions.size());
    return **system.emissions.insert(system.emissions.begin() + place, std::move(emission));
}

int PSE_Configuration::countEnabledEmissions() const {
    return static_cast<int>(
        std::ranges::count_if(system.emissions, [](const auto& emission) { return emission->enabled; }));
}
