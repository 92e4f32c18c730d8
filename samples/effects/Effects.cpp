/*
 * Fills a PSE_Configuration with one of three effects: a fire, a smoking chimney or a shower of
 * sparks. Each make function first adds a particle, directly or through addSmoke or addSparks, and
 * then an emitter for it through addEmitter, which needs the particle to exist. After that it
 * adjusts both through the returned references and draws their curves, whose nodes run from 0 to
 * 1. The configuration owns the objects through pointers, so a reference stays valid while more
 * are added.
 */
#include "samples/effects/Effects.h"

#include "particles/sparkedit/model/Configuration.h"

#include <initializer_list>

namespace {

// Nodes in the order of time; two layers are bounds between which each particle's value is drawn.
void draw(T_GraphEdit& curve, std::initializer_list<T_GraphEditNode> nodes) {
    // Without this the new nodes would join those the curve already has. drawWithin and hold rely
    // on it as well.
    curve.clearNodes();
    for (const T_GraphEditNode& node : nodes)
        curve.addNode(node.x, node.values[0], node.values[1], node.values[2]);
}

// For curves that need a value range of their own. The range is set before the nodes, which must
// lie in it: the spark rate goes up to 400 within 0 to 400.
void drawWithin(T_GraphEdit& curve, float lowest, float highest,
                std::initializer_list<T_GraphEditNode> nodes) {
    const float range[] = {lowest, highest};
    curve.setValueRange(range);
    draw(curve, nodes);
}

// Keeps a curve constant by placing the same node at both ends. What the values mean depends on
// the curve: hold(rate, 5, 7) gives two bounds, so the rate is drawn between 5 and 7, while
// hold(direction, 0, 0.8f, 0) gives the three parts of one vector.
void hold(T_GraphEdit& curve, float value0, float value1 = 0, float value2 = 0) {
    draw(curve, {{0, {value0, value1, value2}}, {1, {value0, value1, value2}}});
}

PSE_Particle& addParticle(PSE_Configuration& effect, const char* name, const char* script) {
    PSE_Particle& particle = *effect.particles.emplace_back(std::make_unique<PSE_Particle>());
    particle.name = name;
    particle.importBitmaps(script, "", nullptr);
    particle.bitmapDirectory = "."; // beside the document, wherever that lies
    return particle;
}

// Sets up an emitter that loops and has no spread in its velocity; callers that want a spread set
// velocityRange afterwards. The emission is what joins the emitter to its particle, and the
// current size as index puts it behind those already there.
PSE_ParticleEmitter& addEmitter(PSE_Configuration& effect, const char* name, PSE_Particle& particle) {
    PSE_ParticleEmitter& emitter = *effect.emitters.emplace_back(std::make_unique<PSE_ParticleEmitter>());
    emitter.name = name;
    emitter.values.looping = 1;
    emitter.values.velocityRange = {0, 0, 0};
    PSE_Emission& emission = effect.addEmission(effect.system.emissions.size(), particle, emitter);
    emission.part.name = name;
    return emitter;
}

// Colours count twice, and so does the alpha of what is not added: 127 shows the picture as it is.

// What rises from a fire, or from a chimney.
PSE_Particle& addSmoke(PSE_Configuration& effect, float darkness) {
    // The factor multiplies the colour, so a larger one gives lighter smoke: 0.4 runs from 30 to
    // 44 and 0.8 from 60 to 88, both below the 127 that would show the picture unchanged.
    PSE_Particle& smoke = addParticle(effect, "Smoke", "smoke.pml");
    smoke.flags = PS_RandomRotationDirection | PS_RandomMirrorV;
    smoke.rotationEnd = 360;
    // Negative, so that gravity lifts the smoke instead of pulling it down.
    smoke.gravityMultiplier = -0.06f;
    smoke.airResistance = 0.3f;
    drawWithin(smoke.size, 0, 4, {{0, {0.35f}}, {0.4f, {1.1f}}, {1, {2}}});
    draw(smoke.rotation, {{0, {0}}, {1, {70}}});
    // Starts and ends at 0, so that a puff neither pops up nor vanishes at once. The peak of 65 is
    // about half of 127, so even the thickest smoke lets the background through.
    draw(smoke.alpha, {{0, {0}}, {0.15f, {65}}, {0.5f, {38}}, {1, {0}}});
    const float start = 75 * darkness, end = 110 * darkness;
    draw(smoke.color, {{0, {start, start, start}}, {1, {end, end, end}}});
    return smoke;
}

// Thin glowing streaks that fall.
PSE_Particle& addSparks(PSE_Configuration& effect, const char* name) {
    // Leaves size, stretch and gravity to the caller, as these differ: makeFire lets its embers
    // rise with -0.1, while makeSparks pulls its sparks down with 1.2.
    PSE_Particle& spark = addParticle(effect, name, "sparks.pml");
    spark.flags = PS_AlignToVelocity;
    spark.airResistance = 0.2f;
    spark.resistanceBySize = PS_Resistance::Constant;
    // Sparks are added light, so their alpha counts once and is full at 255, not at 127.
    draw(spark.alpha, {{0, {255}}, {0.6f, {220}}, {1, {0}}});
    draw(spark.color, {{0, {127, 120, 95}}, {0.4f, {127, 85, 30}}, {1, {100, 25, 5}}});
    return spark;
}

} // namespace

void makeFire(PSE_Configuration& effect) {
    effect.runtime.maximumParticles = 300;
    effect.preview.cameraDistance = 4;

    PSE_Particle& smoke = addSmoke(effect, 0.4f);
    PSE_ParticleEmitter& smokeEmitter = addEmitter(effect, "Smoke above the fire", smoke);
    smokeEmitter.values.position = {0, 1.2f, 0};
    hold(smokeEmitter.rate, 5, 7);
    hold(smokeEmitter.lifetime, 2.5f, 3.5f);
    hold(smokeEmitter.velocity, 0, 0.15f);
    hold(smokeEmitter.direction, 0, 0.8f, 0);

    PSE_Particle& flame = addParticle(effect, "Flame", "fire.pml");
    flame.flags = PS_RandomMirrorU | PS_RandomReverse | PS_AlignToVelocity;
    // The flame has 16 pictures, so one round takes from about 0.73 seconds at 22 frames to 1.14
    // at 14. With the random first frame this keeps neighbouring flames out of step, and any frame
    // can be the first because the pictures run in a circle.
    flame.minimumFrameRate = 14;
    flame.maximumFrameRate = 22;
    flame.randomFirstFrame = 1;
    flame.gravityMultiplier = -0.3f;
    flame.rotationStart = -15;
    flame.rotationEnd = 15;
    draw(flame.size, {{0, {0.45f}}, {0.2f, {0.6f}}, {1, {0.12f}}});
    hold(flame.stretch, 0.45f);
    draw(flame.alpha, {{0, {0}}, {0.15f, {85}}, {0.6f, {75}}, {1, {0}}});
    draw(flame.color, {{0, {127, 95, 65}}, {0.5f, {127, 75, 45}}, {1, {115, 35, 15}}});
    PSE_ParticleEmitter& fire = addEmitter(effect, "Fire", flame);
    fire.values.shape = PS_EmitterShape::Box;
    // A flat bed, 0.44 wide and deep but only 0.1 high, from which the flames start.
    fire.values.squareMinimum = {-0.22f, 0, -0.22f};
    fire.values.squareMaximum = {0.22f, 0.1f, 0.22f};
    hold(fire.rate, 45, 60);
    hold(fire.lifetime, 0.35f, 1);
    hold(fire.velocity, 0, 0.2f);
    hold(fire.direction, 0, 1.4f, 0);
    hold(fire.sizeScale, 0.7f, 1.2f);
    hold(fire.rotationScale, 0, 0);
    fire.useLight = 1;
    fire.lightOffset = {0, 0.6f, 0};
    // The first and last colours are equal, so the light does not jump when the looping emitter
    // begins its cycle again.
    draw(fire.lightColor, {{0, {255, 170, 90}},
                           {0.2f, {225, 140, 70}},
                           {0.45f, {255, 180, 95}},
                           {0.7f, {215, 135, 65}},
                           {1, {255, 170, 90}}});
    hold(fire.lightFalloff, 7);
    fire.values.cycleLength = 1.3f; // in which the light flickers

    PSE_Particle& ember = addSparks(effect, "Ember");
    ember.gravityMultiplier = -0.1f;
    hold(ember.size, 0.05f);
    hold(ember.stretch, 0.3f);
    PSE_ParticleEmitter& embers = addEmitter(effect, "Embers", ember);
    embers.values.falloff = 0.25f;
    embers.values.velocityRange = {0.4f, 0.3f, 0.4f};
    hold(embers.rate, 4, 9);
    hold(embers.lifetime, 0.8f, 2);
    hold(embers.velocity, 0.1f, 0.4f);
    hold(embers.direction, 0, 1.6f, 0);
}

void makeSmoke(PSE_Configuration& effect) {
    effect.runtime.maximumParticles = 200;
    PSE_Particle& smoke = addSmoke(effect, 0.8f);
    PSE_ParticleEmitter& chimney = addEmitter(effect, "Chimney", smoke);
    chimney.values.falloff = 0.15f;
    hold(chimney.rate, 12, 16);
    hold(chimney.lifetime, 4, 6);
    hold(chimney.velocity, 0.05f, 0.3f);
    hold(chimney.direction, 0.25f, 1, 0); // there is always some wind
    hold(chimney.sizeScale, 0.8f, 1.3f);
}

void makeSparks(PSE_Configuration& effect) {
    effect.runtime.maximumParticles = 400;
    PSE_Particle& spark = addSparks(effect, "Spark");
    spark.gravityMultiplier = 1.2f;
    hold(spark.size, 0.07f);
    hold(spark.stretch, 1.5f);
    PSE_ParticleEmitter& welding = addEmitter(effect, "Shower", spark);
    welding.values.cycleLength = 1.6f;
    welding.values.velocityRange = {1.2f, 0.8f, 1.2f};
    welding.values.falloff = 0.05f;
    // A burst and a pause: the rate falls from 300 to 400 at the start to at most 20 halfway,
    // which is 0.8 into the cycle of 1.6, and then fades to 0. The next cycle starts the next
    // burst.
    drawWithin(welding.rate, 0, 400, {{0, {300, 400}}, {0.25f, {200, 300}}, {0.5f, {0, 20}}, {1, {0, 0}}});
    hold(welding.lifetime, 0.5f, 1.3f);
    hold(welding.velocity, 0.4f, 1.8f);
    hold(welding.direction, 0, 3.2f, 0);
    welding.useLight = 1;
    // Goes dark at 0.5, where the burst of sparks ends, so the light follows the rate.
    draw(welding.lightColor,
         {{0, {200, 220, 255}}, {0.4f, {90, 100, 120}}, {0.5f, {0, 0, 0}}, {1, {0, 0, 0}}});
    hold(welding.lightFalloff, 5);

    PSE_Particle& glow = addParticle(effect, "Glow", "sparks.pml");
    draw(glow.size, {{0, {0.3f}}, {0.3f, {0.7f}}, {1, {0.2f}}});
    draw(glow.alpha, {{0, {160}}, {1, {0}}});
    hold(glow.color, 95, 107, 127);
    PSE_ParticleEmitter& flashes = addEmitter(effect, "Flashes", glow);
    // Takes over the cycle length, so that the flashes keep step with the shower, and the falloff.
    // The copy must therefore come after these are set above. It also brings the spread of the
    // sparks, which the next line takes away again because flashes stay in place.
    flashes.values = welding.values;
    flashes.values.velocityRange = {0, 0, 0};
    // Stops at 0.5 like the shower, so no flash appears during the pause.
    draw(flashes.rate, {{0, {25, 40}}, {0.45f, {15, 25}}, {0.5f, {0, 0}}, {1, {0, 0}}});
    drawWithin(flashes.lifetime, 0, 1, {{0, {0.05f, 0.15f}}, {1, {0.05f, 0.15f}}});
    hold(flashes.velocity, 0, 0);
    hold(flashes.direction, 0, 0, 0);
}
