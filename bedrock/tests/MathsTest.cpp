/*
 * Pins noise, turbulence, bias, gain, a lookup table, the random series and floating-point control
 * to fixed results. Noise values are compared bit for bit, since content built from them must look
 * the same everywhere, while bias and gain allow for rounding. The last two tests deal with state:
 * random numbers belong to a thread, rounding and precision to a scope.
 */
#include "bedrock/Maths.h"

#include <gtest/gtest.h>

#include <cmath>
#include <thread>

namespace {

// The numbers were worked out apart, step by step in single precision.
TEST(Maths, noiseIsTheSameInEveryRunAndOnEveryMachine) {
    EXPECT_EQ(M_snoise(0.25f), 0x1.9f8p-6f);
    EXPECT_EQ(M_snoise(-7.75f), 0x1.0f68p-2f);
    EXPECT_EQ(M_snoise(M_Vector2(0.25f, 1.5f)), 0x1.97df58p-3f);
    EXPECT_EQ(M_snoise(M_Vector2(255.5f, -0.75f)), 0x1.ef76f6p-2f);
    EXPECT_EQ(M_snoise(M_Vector3(0.25f, 1.5f, 2.75f)), -0x1.3c633ep-2f);
    EXPECT_EQ(M_snoise(M_Vector3(-3.5f, 255.5f, 17.25f)), 0x1.d9aec4p-4f);

    for (int i = 0; i < 256; ++i) {
        for (int j = 0; j < 256; ++j) EXPECT_EQ(M_snoise(M_Vector3(i, j, i ^ j)), 0); // no gradient is NaN
        // Noise is zero at whole coordinates, whichever gradients meet there.
        EXPECT_EQ(M_snoise(M_Vector2(i, -i)), 0);
    }
    // 20 * 256 = 5120 leads from -5000.5 to 119.5.
    EXPECT_EQ(M_snoise(-5000.5f), M_snoise(119.5f)); // it repeats every 256 units, however far down
}

TEST(Maths, turbulenceAddsOctavesDownToOne) {
    const M_Vector3 at(0.3f, 0.6f, 0.9f);
    EXPECT_EQ(M_turbulence(at, 0.5f), 0);
    EXPECT_EQ(M_turbulence(at, 1.0f), M_noise(at));
    // The frequency is halved while it is at least 1, and each octave is divided by its frequency.
    // From 3 that gives 3 and 1.5; 0.75 no longer counts, just as 0.5 above gives nothing.
    EXPECT_EQ(M_turbulence(0.3f, 3.0f), M_noise(0.3f * 3) / 3 + M_noise(0.3f * 1.5f) / 1.5f);
    EXPECT_EQ(M_sturbulence(at, 2.0f), M_snoise(at * 2.0f) / 2 + M_snoise(at));
}

TEST(Maths, biasAndGain) {
    for (float g : {0.1f, 0.5f, 0.9f}) {
        // Close to both ends the result is exactly 0 or 1, whatever the gain.
        EXPECT_EQ(M_gain(0.0005f, g), 0);
        EXPECT_EQ(M_gain(0.9995f, g), 1);
        EXPECT_FLOAT_EQ(M_gain(0.5f, g), 0.5f);
        EXPECT_FLOAT_EQ(M_gain(0.25f, g), (1 - g) / 2);
        EXPECT_FLOAT_EQ(M_bias(0.5f, g), g);
    }
}

TEST(Maths, inverseSquareRootTable) {
    int sum = 0;
    // The weight i + 1 makes two swapped entries change the sum.
    for (int i = 0; i < 256; ++i) sum += (i + 1) * M_LUTInverseSqrt[i];
    EXPECT_EQ(sum, 4158538);
    EXPECT_EQ(M_LUTInverseSqrt[0], 105);
    EXPECT_EQ(M_LUTInverseSqrt[128], 255);
}

TEST(Random, eachThreadHasItsOwnSeries) {
    R_srand(1);
    EXPECT_EQ(R_rand(), 41);
    // The new thread starts at 41 without a seed, and its draw does not advance the series here,
    // which goes on with 18467.
    std::thread([] { EXPECT_EQ(R_rand(), 41); }).join();
    EXPECT_EQ(R_rand(), 18467);

    float highest = 0;
    for (int i = 0; i < 1 << 20; ++i) highest = std::max(highest, M_RAND_01());
    // The upper end belongs to the range.
    EXPECT_EQ(highest, 1.0f);
}

TEST(FPUControl, restoresWhatItFoundWhateverCameBetween) {
    const M_FPUControl outer(M_FPUControl::RoundUp, M_FPUControl::Precision53);
    {
        // Giving a rounding alone leaves the precision that outer has set. Both are changed
        // afterwards, and both must be back at the end of the scope.
        M_FPUControl inner(M_FPUControl::RoundToZero);
        EXPECT_EQ(inner.getRounding(), M_FPUControl::RoundToZero);
        EXPECT_EQ(inner.getPrecision(), M_FPUControl::Precision53);
        inner.setPrecision(M_FPUControl::Precision24);
        inner.setRounding(M_FPUControl::RoundDown);
        EXPECT_EQ(inner.getPrecision(), M_FPUControl::Precision24);
    }
    EXPECT_EQ(outer.getRounding(), M_FPUControl::RoundUp);
    EXPECT_EQ(outer.getPrecision(), M_FPUControl::Precision53);
}

} // namespace
