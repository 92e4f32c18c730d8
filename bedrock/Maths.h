#pragma once

#include "bedrock/Random.h"
#include "outside/maths/Vector2.h"
#include "outside/maths/Vector3.h"

#include <cstdint>

// Seeds for a fast 1 / sqrt: bits 16 to 23 of a float index the table, the byte goes to its bits 15 to 22.
extern std::uint8_t M_LUTInverseSqrt[256];
void M_funcMakeInverseSqrtLUT();

// Builds the tables behind this header once, before anything of a program runs.
class M_MathInit {
public:
    M_MathInit();
    ~M_MathInit();
    M_MathInit(const M_MathInit&) = delete;
    M_MathInit& operator=(const M_MathInit&) = delete;

    static int count;
};

// Changes the rounding and the precision of the x87 unit of this thread and restores them.
class M_FPUControl {
public:
    enum Rounding { RoundNearest = 0x0000, RoundDown = 0x0400, RoundUp = 0x0800, RoundToZero = 0x0C00 };
    enum Precision { Precision24 = 0x0000, Precision53 = 0x0200, Precision64 = 0x0300 };

    M_FPUControl();
    explicit M_FPUControl(Rounding rounding);
    explicit M_FPUControl(Precision precision);
    M_FPUControl(Rounding rounding, Precision precision);
    ~M_FPUControl();
    M_FPUControl(const M_FPUControl&) = delete;
    M_FPUControl& operator=(const M_FPUControl&) = delete;

    Rounding getRounding() const;
    Precision getPrecision() const;
    void setRounding(Rounding rounding);
    void setPrecision(Precision precision);

private:
    std::uint16_t m_saved;
};

// Gradient noise, the same in every run: signed (about -1 to 1) and shifted to 0 to 1. Zero at whole numbers.
float M_snoise(float x);
float M_snoise(const M_Vector2Template<float>& at);
float M_snoise(const M_Vector3Template<float>& at);
template <class At> float M_noise(const At& at) { return (M_snoise(at) + 1.0f) * 0.5f; }

// Octaves of noise, from the given frequency down to 1; 0 for a frequency below 1.
float M_turbulence(float x, float frequency);
float M_turbulence(const M_Vector3Template<float>& at, float frequency);
float M_sturbulence(float x, float frequency);
float M_sturbulence(const M_Vector3Template<float>& at, float frequency);

float M_bias(float x, float b);
float M_gain(float x, float g);
