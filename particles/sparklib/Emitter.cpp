/*
 * Reads emitters field by field; each read moves the file on, so the order must match the file
 * exactly.
 */
#include "particles/sparklib/Emitter.h"

#include "particles/sparklib/RecordReading.h"

void PS_Emitter::load(R_MemoryFile& file) {
    PS_readRecordStart(file, PS_EmitterRecord);
    file >> emissionRateGraph >> speedGraph >> lifetimeGraph >> directionGraph;
    file >> reservedVector1 >> velocitySpread >> position;
    file >> inheritVelocity >> duration >> durationVariation >> reservedFloat >> reservedEnum;
    PS_readInt(file, looping);
    PS_readInt(file, shape);
    file >> reservedVector2;
    for (float& value : reservedFloats) file >> value;
    file >> innerRadius >> outerRadius >> boxCorner1 >> boxCorner2;
}

void PS_ParticleEmitter::load(R_MemoryFile& file) {
    PS_readRecordStart(file, PS_ParticleEmitterRecord);
    // The plain emitter is a complete record inside this one, with a start of its own, and comes
    // before the added fields.
    PS_Emitter::load(file);
    file >> sizeScaleGraph >> rotationScaleGraph;
    PS_readInt(file, lightEnabled);
    file >> lightColorGraph >> lightRangeGraph >> reservedLightValue >> lightOffset;
}
