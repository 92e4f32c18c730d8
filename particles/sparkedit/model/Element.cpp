/*
 * Adds the gravity and air values to what PSE_Base copies, stores and loads.
 */
#include "particles/sparkedit/model/Element.h"

#include "particles/sparkedit/model/Records.h"

void PSE_Element::assign(const PSE_Base& other) {
    PSE_Base::assign(other);
    PSE_ElementValues::operator=(static_cast<const PSE_Element&>(other));
}

void PSE_Element::store(CArchive& archive) const {
    archive << PSE_ElementRecord;
    PSE_Base::store(archive);
    archive << gravityMultiplier << resistanceByVelocity << resistanceBySize << airResistance;
}

void PSE_Element::load(CArchive& archive) {
    const int version = PSE_readRecordStart(archive, PSE_ElementRecord);
    PSE_Base::load(archive);
    archive >> gravityMultiplier >> resistanceByVelocity;
    // Version 1 has no such value, and the member keeps the one it had.
    if (version >= 2) archive >> resistanceBySize;
    archive >> airResistance;
    // A 0.1 from version 2 becomes 5.
    if (version == 2) airResistance *= 50; // which counted in another unit
}
