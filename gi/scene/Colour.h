/*
 * Calculates with ColorF channel by channel. Nothing is clamped, so sums of light may exceed 1.
 */
#pragma once

#include "gi/scene/Image.h"

#include <algorithm>

// What one does with light.
namespace GI {

inline ColorF operator+(const ColorF& a, const ColorF& b) { return {a.r + b.r, a.g + b.g, a.b + b.b}; }
inline ColorF operator*(const ColorF& a, const ColorF& b) { return {a.r * b.r, a.g * b.g, a.b * b.b}; }
inline ColorF operator*(const ColorF& a, float factor) { return {a.r * factor, a.g * factor, a.b * factor}; }
inline ColorF& operator+=(ColorF& a, const ColorF& b) { return a = a + b; }
inline ColorF& operator*=(ColorF& a, const ColorF& b) { return a = a * b; }

// The weights add up to 1, so a grey keeps its value: (2, 2, 2) gives 2, up to rounding.
inline float luminance(const ColorF& c) { return 0.3f * c.r + 0.59f * c.g + 0.11f * c.b; }
inline float largest(const ColorF& c) { return std::max({c.r, c.g, c.b}); }

} // namespace GI
