#pragma once

#include "particles/sparkedit/model/Emitter.h"

// The values of an emitter that documents and the game's sets both hold, in their order, as far as the
// record's version has them. What only documents hold is exchanged beside them.
template <class Values, class Exchange>
void PSE_exchangeEmitterValues(Values& values, int version, Exchange exchange) {
    exchange(values.direction, values.velocityRange, values.position, values.inheritVelocity,
             values.cycleLength, values.cycleVariation, values.burstCount, values.emissionType);
    if (version >= 4) exchange(values.looping);
    exchange(values.shape, values.reservedVector, values.reserved[0], values.reserved[1], values.reserved[2],
             values.hotspot, values.falloff);
    if (version >= 3) exchange(values.squareMaximum, values.squareMinimum);
}
