/*
 * Joins gravity and air resistance values to a named object with curves. They form a struct of
 * their own, so assign() copies them all in one step.
 */
#pragma once

#include "particles/sparkedit/model/Base.h"
#include "particles/sparklib/SetFormat.h"

struct PSE_ElementValues {
    float gravityMultiplier = 1;
    PS_Resistance resistanceByVelocity = PS_Resistance::Constant;
    PS_Resistance resistanceBySize = PS_Resistance::Linear;
    float airResistance = 0.1f;
};

// What the air and the ground do to it.
class PSE_Element : public PSE_Base, public PSE_ElementValues {
public:
    void assign(const PSE_Base& other) override;
    void store(CArchive& archive) const override;
    void load(CArchive& archive) override;

protected:
    using PSE_Base::PSE_Base;
};
