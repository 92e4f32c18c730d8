#pragma once

#include "outside/maths/Vector3.h"
#include "particles/sparkedit/model/Base.h"
#include "particles/sparklib/SetFormat.h"

// Where, when and how fast particles come into the world.
class PSE_Emitter : public PSE_Base {
public:
    enum EmissionType { PULSE, BURST };

    // In the order in which every file holds them.
    struct Values {
        M_Vector3 direction{0, 5, 0}; // of documents that had no curve for it
        M_Vector3 velocityRange{1, 1, 1};
        M_Vector3 position{0, 0, 0};
        float inheritVelocity = 0;
        float cycleLength = 10, cycleVariation = 0; // seconds
        float burstCount = 1;
        int emissionType = PULSE;
        int looping = 0;
        PS_EmitterShape shape = PS_EmitterShape::Sphere;
        M_Vector3 reservedVector{0, 1, 0}; // this and the three after it are kept as read
        float reserved[3] = {1, 1, 0};
        float hotspot = 0.05f, falloff = 0.1f; // of the sphere
        M_Vector3 squareMaximum{1, 1, 1}, squareMinimum{0, 0, 0};
    };

    PSE_Emitter();
    std::unique_ptr<PSE_Base> clone() const override;
    void setDefaults() override;
    void assign(const PSE_Base& other) override;
    void store(CArchive& archive) const override;
    void load(CArchive& archive) override;

    T_GraphEdit rate, velocity, lifetime, direction;
    Values values;

protected:
    explicit PSE_Emitter(const char* name);
};

struct PSE_LightValues {
    int useLight = 0;
    float lightBrightness = 1;
    M_Vector3 lightOffset{0, 0, 0};
};

// With what one emission does to its particles, and its light.
class PSE_ParticleEmitter : public PSE_Emitter, public PSE_LightValues {
public:
    PSE_ParticleEmitter();
    std::unique_ptr<PSE_Base> clone() const override;
    void setDefaults() override;
    void assign(const PSE_Base& other) override;
    const char* getClipboardFormatName() const override { return "Zorvel Particle Editor 'ParticleEmitter'"; }
    void store(CArchive& archive) const override;
    void load(CArchive& archive) override;

    T_GraphEdit sizeScale, rotationScale, lightColor, lightFalloff;
};
