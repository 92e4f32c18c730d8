/*
 * Clones the effect-wide element as a fresh default one; resetting it drops its emissions.
 */
#include "particles/sparkedit/model/System.h"

std::unique_ptr<PSE_Base> PSE_System::clone() const { return std::make_unique<PSE_System>(); }

void PSE_System::setDefaults() {
    PSE_Element::assign(PSE_System());
    emissions.clear();
    group = {};
}
