/*
 * Reads one particle definition from its record, field by field in the order of the file; fields
 * that an older version lacks keep their default or are derived from others. Pictures are only
 * requested here, and the entries are filled when the set's requests are combined.
 */
#include "particles/sparklib/Particle.h"

#include "particles/sparklib/Exceptions.h"
#include "particles/sparklib/RecordReading.h"

void PS_Particle::load(R_MemoryFile& file, PS_ParticleMaterialManager::Requests& pictures) {
    const int version = PS_readRecordStart(file, PS_ParticleRecord);
    const auto require = [&](bool valid) {
        if (!valid) R_throw<PS_FileFormatException>(PS_ParticleRecord, file.getFilename());
    };

    PS_Element::load(file);
    PS_readInt(file, animationMode);
    file >> frameRateMin;
    frameRateMax = frameRateMin;
    if (version >= 5) file >> frameRateMax;
    PS_readInt(file, randomStartFrame);
    file >> reservedInt >> rotationMin >> rotationMax >> flags;
    if (version < 8) flags |= PS_HalfIntensity;
    file >> sizeGraph >> rotationGraph >> alphaGraph >> colorGraph;
    if (version >= 6) file >> stretchGraph;
    file >> blurCount;
    require(blurCount >= 1 && blurCount <= PS_MaximumBlurStages);
    PS_readInt(file, blendMode);
    require(blendMode >= PS_BlendMode::Alpha && blendMode <= PS_BlendMode::AlphaTest);
    if (version >= 7) file >> alphaReference;

    constexpr unsigned SmallestPicture = 5; // a name and a size
    imageSets.resize(file.readCount(SmallestPicture));
    for (ImageSet& set : imageSets) {
        set.frameCount = int(file.readCount(SmallestPicture * blurCount));
        require(set.frameCount > 0);
        // Each request keeps the address of its entry, so the vector gets its full size first.
        // With 4 frames and a blurCount of 3 it holds 12 entries.
        set.entries.resize(std::size_t(set.frameCount) * blurCount);
        for (PS_ParticleMaterialManager::Entry& entry : set.entries) pictures.read(file, blendMode, entry);
    }
}
