/*
 * Performs a radix-2 fast Fourier transform in place. The samples are first put into bit-reversed
 * order; then transforms of one value are merged into ones of 2, 4, 8 and so on, until one spans
 * the whole length.
 */
#include "zoneforge/dds/FourierTransform.h"

#include "zoneforge/dds/DDSWriter.h"

#include <bit>
#include <cmath>
#include <numbers>
#include <utility>

namespace zoneforge {

void transformFourier(std::span<float> real, std::span<float> imaginary, bool isInverse) {
    const std::size_t count = real.size();
    if (!std::has_single_bit(count))
        R_throw<DDSException>("Error in fft():  NumSamples=%u is not power of two\n", unsigned(count));

    // Counts `reversed` up from its highest bit. Of 8 samples, 1 trades places with 4 and 3 with
    // 6; the test i < reversed keeps a pair from being swapped back.
    for (std::size_t i = 0, reversed = 0; i < count; ++i) {
        if (i < reversed) {
            std::swap(real[i], real[reversed]);
            std::swap(imaginary[i], imaginary[reversed]);
        }
        std::size_t bit = count / 2;
        for (; bit && reversed & bit; bit /= 2) reversed ^= bit;
        reversed |= bit;
    }

    for (std::size_t block = 2; block <= count; block *= 2) {
        // Each angle's cosine and sine follow from those of the two before.
        const double angle = (isInverse ? -2 : 2) * std::numbers::pi / double(block);
        const double factor = 2 * std::cos(angle);
        for (std::size_t start = 0; start < count; start += block) {
            // Starts one and two angles before 0, so that the first step yields cosine 1 and sine
            // 0.
            double cosine = std::cos(-angle), sine = std::sin(-angle);
            double earlierCosine = std::cos(-2 * angle), earlierSine = std::sin(-2 * angle);
            for (std::size_t i = start; i < start + block / 2; ++i) {
                earlierCosine = std::exchange(cosine, factor * cosine - earlierCosine);
                earlierSine = std::exchange(sine, factor * sine - earlierSine);
                const std::size_t other = i + block / 2;
                const double r = cosine * real[other] - sine * imaginary[other];
                const double j = cosine * imaginary[other] + sine * real[other];
                // Both results need the old values at i, so those are overwritten last.
                real[other] = float(real[i] - r);
                imaginary[other] = float(imaginary[i] - j);
                real[i] = float(real[i] + r);
                imaginary[i] = float(imaginary[i] + j);
            }
        }
    }
    // The forward way is left unscaled; dividing here makes there and back give the samples again.
    if (isInverse)
        for (std::size_t i = 0; i < count; ++i) {
            real[i] /= float(count);
            imaginary[i] /= float(count);
        }
}

} // namespace zoneforge
