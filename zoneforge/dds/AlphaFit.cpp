/*
 * Finds the two end bytes and the indices with which an alpha block comes closest to its values.
 * fitAlphas tries the form with eight even values and the one with six plus fixed 0 and 255, the
 * latter also with the extremes left out of the fit. For each try, fitLevels finds ideal ends by
 * least squares and fitCandidate rounds them to bytes, picks indices and sums the squared error.
 * The smallest error wins, unless it loses an extreme that has to stay.
 */
#include "zoneforge/dds/AlphaFit.h"

#include <algorithm>
#include <cmath>

namespace zoneforge {
namespace {

// Ends the fit should the steps never settle.
constexpr int MaxRounds = 64;

// What an index of a block shows, 0 to 255.
int shownAlpha(const DXTAlphaBlock& block, int index) {
    // The order of the ends selects the form. Ends 200 and 60 give seven steps, and index 2 shows
    // (6 * 200 + 60) / 7 = 180; ends 60 and 200 give five, and index 2 shows (4 * 60 + 200) / 5 =
    // 88.
    const int first = block.ends[0], second = block.ends[1], steps = first > second ? 7 : 5;
    if (index < 2) return block.ends[index];
    if (index > steps) return index == 6 ? 0 : 255;
    return ((steps + 1 - index) * first + (index - 1) * second) / steps;
}

// The ends of `levels` evenly spaced values that come closest to the alphas, the lower one first.
std::array<double, 2> fitLevels(std::span<const double> alphas, int levels) {
    // Needs at least one alpha, as both iterators are dereferenced.
    const auto [lowest, highest] = std::minmax_element(alphas.begin(), alphas.end());
    double low = *lowest, high = *highest;
    std::array<int, 16> steps, before;
    before.fill(-1);
    const int last = levels - 1;
    for (int round = 0; round < MaxRounds && high > low; ++round) {
        double aa = 0, ab = 0, bb = 0, ax = 0, bx = 0;
        for (std::size_t i = 0; i < alphas.size(); ++i) {
            steps[i] = int(std::clamp((alphas[i] - low) / (high - low) * last + 0.5, 0.0, double(last)));
            // The shares of the high and the low end: step 2 of 5 is 0.4 of the high one and 0.6
            // of the low one.
            const double b = double(steps[i]) / last, a = 1 - b;
            aa += a * a, ab += a * b, bb += b * b;
            ax += a * alphas[i], bx += b * alphas[i];
        }
        // The same steps would give the same ends again. The -1 filled in above keeps the first
        // round from stopping here.
        if (std::equal(steps.begin(), steps.begin() + alphas.size(), before.begin())) break;
        before = steps;
        const double determinant = aa * bb - ab * ab;
        // With all alphas on one step there is no single solution for two ends.
        if (determinant < 1e-9) break;
        low = (ax * bb - bx * ab) / determinant;
        high = (bx * aa - ax * ab) / determinant;
        // An end that cannot be stored stays at the edge, and the other one makes the best of it.
        if (low < 0) {
            low = 0;
            high = bx / bb;
        }
        if (high > 1) {
            high = 1;
            low = std::clamp((ax - ab) / aa, 0.0, 1.0);
        }
    }
    return {low, high};
}

struct Candidate {
    DXTAlphaBlock block;
    // Infinite until a rounding is accepted, so a candidate without one never wins.
    double error = HUGE_VAL;
};

// With both ends rounded to either side.
Candidate fitCandidate(std::span<const double> fitted, std::span<const double> alphas, int levels) {
    // Nothing is left to fit when all alphas are 0 or 1 and were left out; both ends then start at
    // 0.
    const std::array<double, 2> ends = fitted.empty() ? std::array<double, 2>{} : fitLevels(fitted, levels);
    Candidate best;
    for (int rounding = 0; rounding < 4; ++rounding) {
        // The lowest bit of rounding raises the low end, the next one the high end: 76.5 is tried
        // as 76 and 77.
        const int low = std::min(int(ends[0] * 255) + rounding % 2, 255);
        const int high = std::min(int(ends[1] * 255) + rounding / 2, 255);
        // Equal ends would select the form with six values, so they cannot stand for eight.
        if (high < low || (levels == 8 && high == low)) continue;
        Candidate candidate;
        candidate.error = 0;
        candidate.block.ends = {std::uint8_t(levels == 8 ? high : low),
                                std::uint8_t(levels == 8 ? low : high)};
        std::array<int, 8> shown;
        for (int index = 0; index < 8; ++index) shown[index] = shownAlpha(candidate.block, index);
        // Covers all alphas, also those left out of the fit, so errors of different tries can be
        // compared.
        for (std::size_t i = 0; i < alphas.size(); ++i) {
            double lowest = HUGE_VAL;
            for (int index = 0; index < 8; ++index) {
                const double difference = alphas[i] * 255 - shown[index];
                if (difference * difference >= lowest) continue;
                lowest = difference * difference;
                candidate.block.indices[i] = std::uint8_t(index);
            }
            candidate.error += lowest;
        }
        if (candidate.error < best.error) best = candidate;
    }
    return best;
}

} // namespace

DXTAlphaBlock fitAlphas(std::span<const double> alphas, bool keepZero, bool keepFull) {
    if (std::all_of(alphas.begin(), alphas.end(), [&](double alpha) { return alpha == alphas[0]; })) {
        // Index 0 everywhere shows the first end, which is the rounded alpha: 0.5 becomes 128 with
        // ends 128 and 129.
        const int alpha = int(alphas[0] * 255 + 0.5);
        return {{std::uint8_t(alpha), std::uint8_t(std::min(alpha + 1, 255))}, {}};
    }
    std::array<double, 16> kept;
    Candidate best;
    const auto consider = [&](int levels, bool withoutZero, bool withoutFull) {
        const auto end = std::copy_if(alphas.begin(), alphas.end(), kept.begin(), [&](double alpha) {
            return !(withoutZero && alpha == 0) && !(withoutFull && alpha == 1);
        });
        const std::span<const double> fitted(kept.begin(), end);
        // Nothing was left out, so this would repeat the plain fit.
        if ((withoutZero || withoutFull) && fitted.size() == alphas.size()) return;
        const Candidate candidate = fitCandidate(fitted, alphas, levels);
        // An extreme that must stay is either an end or has its own index.
        const auto isLost = [&](double extreme) {
            for (std::size_t i = 0; i < alphas.size(); ++i)
                if (alphas[i] == extreme &&
                    shownAlpha(candidate.block, candidate.block.indices[i]) != extreme * 255)
                    return true;
            return false;
        };
        if ((keepZero && isLost(0)) || (keepFull && isLost(1))) return;
        if (candidate.error < best.error) best = candidate;
    };
    // Six values come with exact 0 and 255, so it is the form with eight that can lose an extreme.
    consider(8, false, false);
    consider(6, false, false);
    consider(6, true, false);
    consider(6, false, true);
    consider(6, true, true);
    return best.block;
}

} // namespace zoneforge
