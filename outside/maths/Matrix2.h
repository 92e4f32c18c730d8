/*
 * Transforms row vectors in the plane by summing the matrix rows, each weighted by one component
 * of the vector.
 */
#pragma once

#include "outside/maths/Vector2.h"

// Two rows of two. A new one is the identity.
template <class T> struct M_Matrix2Template {
    M_Vector2Template<T> rows[2] = {{1, 0}, {0, 1}};

    constexpr M_Matrix2Template() = default;
    constexpr M_Matrix2Template(T m00, T m01, T m10, T m11) : rows{{m00, m01}, {m10, m11}} {}

    constexpr M_Vector2Template<T>& operator[](int row) { return rows[row]; }
    constexpr const M_Vector2Template<T>& operator[](int row) const { return rows[row]; }
    constexpr bool operator==(const M_Matrix2Template&) const = default;
};

template <class T>
constexpr M_Vector2Template<T> operator*(const M_Vector2Template<T>& v, const M_Matrix2Template<T>& m) {
    // With rows (1, 2) and (3, 4), the vector (2, 3) gives (2 + 9, 4 + 12) = (11, 16).
    return m[0] * v.x + m[1] * v.y;
}

using M_Matrix2 = M_Matrix2Template<float>;
using M_Matrix2d = M_Matrix2Template<double>;

// Four floats without padding, so a matrix can be copied as plain bytes.
static_assert(std::is_trivially_copyable_v<M_Matrix2> && sizeof(M_Matrix2) == 16);
