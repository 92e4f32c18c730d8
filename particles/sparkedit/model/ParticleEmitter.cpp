/*
 * Adds scaling curves and a light to the plain emitter and stores them behind the emitter's own
 * record. The constructor registers the four curves with the base, and cloning and resetting both
 * go through assign. store and load must name the fields in the same order, as nothing in the
 * document marks them.
 */
#include "particles/sparkedit/model/Emitter.h"
#include "particles/sparkedit/model/NewCurve.h"
#include "particles/sparkedit/model/Records.h"

PSE_ParticleEmitter::PSE_ParticleEmitter()
    : PSE_Emitter("Unnamed Particle Emitter"),
      sizeScale(PSE_makeCurve<PSE_NewCurve{-2, 2, {0.8f, 1.2f}}>("Size *", 2)),
      rotationScale(PSE_makeCurve<PSE_NewCurve{-2, 2, {-1, 1}}>("Rotation *", 2)),
      lightColor(PSE_makeCurve<PSE_NewCurve{0, 255, {255, 244, 232}}>("Light Color", 3, true)),
      lightFalloff(PSE_makeCurve<PSE_NewCurve{0, 25, {10}}>("Light Falloff m", 1)) {
    addGraphs({&sizeScale, &rotationScale, &lightColor, &lightFalloff});
}

std::unique_ptr<PSE_Base> PSE_ParticleEmitter::clone() const {
    auto copy = std::make_unique<PSE_ParticleEmitter>();
    copy->assign(*this);
    return copy;
}

void PSE_ParticleEmitter::setDefaults() { assign(PSE_ParticleEmitter()); }

void PSE_ParticleEmitter::assign(const PSE_Base& other) {
    PSE_Emitter::assign(other);
    // other must be a PSE_ParticleEmitter, since the cast is unchecked. This copies the light's
    // plain values only, not the curves.
    PSE_LightValues::operator=(static_cast<const PSE_ParticleEmitter&>(other));
}

void PSE_ParticleEmitter::store(CArchive& archive) const {
    archive << PSE_ParticleEmitterRecord;
    PSE_Emitter::store(archive);
    archive << sizeScale << rotationScale << useLight << lightColor << lightFalloff << lightBrightness
            << lightOffset;
}

void PSE_ParticleEmitter::load(CArchive& archive) {
    const int version = PSE_readRecordStart(archive, PSE_ParticleEmitterRecord);
    PSE_Emitter::load(archive);
    archive >> sizeScale >> rotationScale >> useLight >> lightColor >> lightFalloff >> lightBrightness;
    // Version 1 ends before the offset, so lightOffset then keeps the value it had.
    if (version >= 2) archive >> lightOffset;
}
