/*
 * Carries row vectors of four through a full 4x4 transform, where the smaller matrices leave the
 * last column implied. Those matrices are widened by writing that column out, after which they can
 * be multiplied with a projection. Both products rest on the vector product at the end: a matrix
 * product sends each row of the left matrix through the right one.
 */
#pragma once

#include "outside/maths/Matrix4x3.h"
#include "outside/maths/Vector4.h"

// Four rows of four, for row vectors: projections and texture matrices. A new one is the identity.
template <class T> struct M_Matrix4Template {
    using Row = M_Vector4Template<T>;

    Row rows[4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};

    constexpr M_Matrix4Template() = default;
    constexpr M_Matrix4Template(const Row& r0, const Row& r1, const Row& r2, const Row& r3)
        : rows{r0, r1, r2, r3} {}
    constexpr explicit M_Matrix4Template(const M_Matrix3Template<T>& m)
        : rows{{m[0], 0}, {m[1], 0}, {m[2], 0}, {0, 0, 0, 1}} {}
    // The last column becomes 0, 0, 0, 1, so a vector with w = 1 picks up the translation and one
    // with w = 0 only turns.
    constexpr explicit M_Matrix4Template(const M_Matrix4x3Template<T>& m)
        : rows{{m[0], 0}, {m[1], 0}, {m[2], 0}, {m[3], 1}} {}
    template <class U> constexpr explicit M_Matrix4Template(const M_Matrix4Template<U>& m)
        : rows{Row(m[0]), Row(m[1]), Row(m[2]), Row(m[3])} {}

    static constexpr M_Matrix4Template identity() { return {}; }

    constexpr Row& operator[](int row) { return rows[row]; }
    constexpr const Row& operator[](int row) const { return rows[row]; }
    constexpr bool operator==(const M_Matrix4Template&) const = default;

    // this := this * other: first what this matrix does, then what the other does.
    constexpr M_Matrix4Template& operator*=(const M_Matrix4Template& m) { return *this = *this * m; }
    constexpr M_Matrix4Template operator*(const M_Matrix4Template& m) const {
        return {rows[0] * m, rows[1] * m, rows[2] * m, rows[3] * m};
    }

    constexpr M_Matrix4Template transposed() const {
        const Row &a = rows[0], &b = rows[1], &c = rows[2], &d = rows[3];
        return {{a.x, b.x, c.x, d.x}, {a.y, b.y, c.y, d.y}, {a.z, b.z, c.z, d.z}, {a.w, b.w, c.w, d.w}};
    }
    // The transposed copy is complete before it is assigned, so no element is overwritten while
    // still needed.
    constexpr M_Matrix4Template& transpose() { return *this = transposed(); }
};

template <class T>
constexpr M_Vector4Template<T> operator*(const M_Vector4Template<T>& v, const M_Matrix4Template<T>& m) {
    // Nothing is divided by w here. With identity rows above a last row of (10, 20, 30, 1), the
    // vector (2, 3, 4, 1) gives (12, 23, 34, 1).
    return m[0] * v.x + m[1] * v.y + m[2] * v.z + m[3] * v.w;
}

using M_Matrix4 = M_Matrix4Template<float>;
using M_Matrix4d = M_Matrix4Template<double>;

static_assert(std::is_trivially_copyable_v<M_Matrix4> && sizeof(M_Matrix4) == 64);
static_assert(sizeof(M_Matrix4d) == 128);
