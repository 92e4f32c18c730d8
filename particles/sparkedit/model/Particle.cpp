/*
 * Holds one particle's curves and values and moves them to and from documents. One list of fields,
 * exchangeFields, serves both writing and reading, so their order can't drift apart; the nested
 * picture names follow it by hand. Loading takes the version from the record's start, reads only
 * what that version has, then checks ranges and adapts older values.
 */
#include "particles/sparkedit/model/Particle.h"

#include "particles/sparkedit/model/NewCurve.h"
#include "particles/sparkedit/model/Records.h"

PSE_Particle::PSE_Particle()
    : PSE_Element("Unnamed Particle"), size(PSE_makeCurve<PSE_NewCurve{0, 2, {1}}>("Size m", 1)),
      rotation(PSE_makeCurve<PSE_NewCurve{-360, 360, {0}}>("Rotation ", 1)),
      alpha(PSE_makeCurve<PSE_NewCurve{0, 255, {127}}>("Vertex Alpha", 1)),
      color(PSE_makeCurve<PSE_NewCurve{0, 255, {127, 127, 127}}>("Rgb color c", 3, true)),
      stretch(PSE_makeCurve<PSE_NewCurve{0, 1, {1}}>("Stretch", 1)) {
    // The graphs are registered by the address of this object's own members, so clone builds a new
    // particle, with its own registration, and assigns to it.
    addGraphs({&size, &rotation, &alpha, &color, &stretch});
}

std::unique_ptr<PSE_Base> PSE_Particle::clone() const {
    auto copy = std::make_unique<PSE_Particle>();
    copy->assign(*this);
    return copy;
}

void PSE_Particle::setDefaults() { assign(PSE_Particle()); }

void PSE_Particle::assign(const PSE_Base& other) {
    // other must be a PSE_Particle, as the cast below is unchecked. The curves are not among
    // PSE_ParticleValues, so the second assignment doesn't touch them.
    PSE_Element::assign(other);
    PSE_ParticleValues::operator=(static_cast<const PSE_Particle&>(other));
}

// The record but for its containers, as far as its version goes.
template <class Particle, class Exchange>
static void exchangeFields(Particle& particle, int version, Exchange exchange) {
    // The order here is the document format. A new field needs a higher record version and a
    // guard: version 4, for example, has flags, alpha and color, but no maximumFrameRate, stretch
    // or alphaReference.
    exchange(particle.animation, particle.minimumFrameRate);
    if (version >= 5) exchange(particle.maximumFrameRate);
    exchange(particle.randomFirstFrame, particle.rotateWithCamera);
    if (version >= 2) exchange(particle.rotationStart, particle.rotationEnd);
    if (version >= 4) exchange(particle.flags);

    exchange(particle.size, particle.rotation);
    if (version >= 4) exchange(particle.alpha, particle.color);
    if (version >= 6) exchange(particle.stretch);

    exchange(particle.containerBlock);
    if (version >= 3) exchange(particle.containerFile);
    auto& bitmaps = particle.bitmaps;
    exchange(particle.bitmapDirectory, bitmaps.blurStages, bitmaps.blendMode);
    if (version >= 7) exchange(bitmaps.alphaReference);
    exchange(bitmaps.extension);
    if (version >= 3) exchange(bitmaps.alphaPrefix);
    exchange(bitmaps.alphaSuffix, bitmaps.alphaExtension);
}

void PSE_Particle::store(CArchive& archive) const {
    archive << PSE_ParticleRecord;
    PSE_Element::store(archive);
    exchangeFields(*this, PSE_ParticleRecord.version, PSE_storeInto(archive));
    archive << int(bitmaps.containers.size());
    for (const std::vector<CString>& references : bitmaps.containers) {
        archive << int(references.size());
        for (const CString& reference : references) archive << reference;
    }
}

void PSE_Particle::load(CArchive& archive) {
    const int version = PSE_readRecordStart(archive, PSE_ParticleRecord);
    PSE_Element::load(archive);
    exchangeFields(*this, version, PSE_loadFrom(archive));
    if (version < 5) maximumFrameRate = minimumFrameRate;
    // The numbers are cast and used unchecked elsewhere: blurStages bounds the loops over
    // pictures, and blendMode indexes a table of names during import.
    if (bitmaps.blurStages < 1 || bitmaps.blurStages > PS_MaximumBlurStages ||
        bitmaps.blendMode < PS_BlendMode::Alpha || bitmaps.blendMode > PS_BlendMode::AlphaTest)
        PSE_refuse(archive);

    // Each container begins with its own count, so 12 bytes left allow 3 containers at most. A
    // string takes at least one byte, for its length.
    bitmaps.containers.resize(PSE_readCount(archive, sizeof(int)));
    for (std::vector<CString>& references : bitmaps.containers) {
        references.resize(PSE_readCount(archive, 1));
        if (references.empty()) PSE_refuse(archive); // nobody can play an animation of no pictures
        for (CString& reference : references) archive >> reference;
    }

    // Full brightness used to be half of what it is now.
    if (version >= 8) return;
    for (int layer = 0; layer < color.getLayerCount(); ++layer) color.scaleLayer(layer, 0.5f);
    // With additive blending only the colour is scaled; alpha stays as read.
    if (bitmaps.blendMode != PS_BlendMode::Additive) alpha.scaleLayer(0, 0.5f);
}
