#pragma once

#include "particles/sparkedit/model/Base.h"

// What the air and the ground do to it.
class PSE_Element : public PSE_Base {
public:
    enum VelocityResistance { LINEAR_BY_VELOCITY, QUADRATIC_BY_VELOCITY, CUBIC_BY_VELOCITY };
    enum SizeResistance { NO_SIZE, LINEAR_BY_SIZE, QUADRATIC_BY_SIZE };

    void assign(const PSE_Base& other) override;
    void store(CArchive& archive) const override;
    void load(CArchive& archive) override;

    float gravityMultiplier = 1;
    int resistanceByVelocity = LINEAR_BY_VELOCITY;
    int resistanceBySize = LINEAR_BY_SIZE;
    float airResistance = 0.1f;

protected:
    using PSE_Base::PSE_Base;
};
