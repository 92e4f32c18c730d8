#pragma once

#include "outside/maths/Matrix4x3.h"

namespace QM2 {

// Placements are blended row by row, which leaves a rotation too small and askew. This is what puts it right
// again: nothing, rows of unit length, or perpendicular ones of unit length.
enum class Interpolation { Linear, Normalized, Orthonormalized };

// As files hold it. A number that stands for none of them is the first.
constexpr Interpolation interpolationOf(int number) {
    return number == 1 || number == 2 ? Interpolation(number) : Interpolation::Linear;
}

// The engine blends with these, and the exporter foretells by them which keys it can spare. Always inlined,
// as the rows of each bone in each frame should not go through memory for it.

template <class T>
[[gnu::always_inline]] inline void straighten(M_Matrix3Template<T>& m, Interpolation interpolation) {
    if (interpolation == Interpolation::Linear) return;
    const bool perpendicular = interpolation == Interpolation::Orthonormalized;
    m[0].normalizeSafe();
    if (perpendicular) m[1] -= m[0] * m[1].dot(m[0]);
    m[1].normalizeSafe();
    if (perpendicular) m[2] -= m[0] * m[2].dot(m[0]);
    if (perpendicular) m[2] -= m[1] * m[2].dot(m[1]);
    m[2].normalizeSafe();
}

// The rows are as long as a thing is large along its axes.
template <class T> M_Vector3Template<T> getScale(const M_Matrix3Template<T>& m) {
    return {m[0].length(), m[1].length(), m[2].length()};
}
template <class T> void applyScale(M_Matrix3Template<T>& m, const M_Vector3Template<T>& scale) {
    m[0] *= scale.x;
    m[1] *= scale.y;
    m[2] *= scale.z;
}

// What is shown a share of the way from one key to the next.
template <class T> [[gnu::always_inline]] inline M_Matrix4x3Template<T>
interpolate(const M_Matrix4x3Template<T>& from, const M_Matrix4x3Template<T>& to, T share,
            Interpolation interpolation, bool keepScale) {
    M_Matrix4x3Template<T> m = share == 0 ? from : from + (to - from) * share;
    straighten(m.rotation, interpolation);
    if (keepScale) {
        const M_Vector3Template<T> first = getScale(from.rotation), last = getScale(to.rotation);
        applyScale(m.rotation, first + (last - first) * share);
    }
    return m;
}

} // namespace QM2
