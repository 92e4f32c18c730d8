/*
 * Reads how gravity and resistance act on an element, in the file's order.
 */
#include "particles/sparklib/Element.h"

#include "particles/sparklib/RecordReading.h"

void PS_Element::load(R_MemoryFile& file) {
    PS_readRecordStart(file, PS_ElementRecord);
    file >> gravityFactor;
    PS_readInt(file, resistanceSpeedMode);
    PS_readInt(file, resistanceSizeMode);
    file >> resistance;
}
