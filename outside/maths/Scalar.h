#pragma once

#include <cmath>

// Square root as x times its reciprocal root. Anything that is not above zero, NaN included, gives 0.
template <class T> T M_sqrt(T x) { return x > 0 ? x * (1 / std::sqrt(x)) : T(0); }

// The nearest multiple of a step; halfway goes to the even multiple, whatever the rounding mode.
inline double M_roundToStep(double value, double step) { return ::roundeven(value / step) * step; }

// False only for one negative and one positive value: zero goes with either side.
template <class T> constexpr bool sameSign(T a, T b) { return a == 0 || b == 0 || (a < 0) == (b < 0); }
