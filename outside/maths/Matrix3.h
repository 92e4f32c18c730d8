#pragma once

#include "outside/maths/Vector3.h"

// Three rows of three, for row vectors: `v * m`. A new one is the identity.
template <class T> struct M_Matrix3Template {
    using Row = M_Vector3Template<T>;

    Row rows[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};

    constexpr M_Matrix3Template() = default;
    constexpr M_Matrix3Template(const Row& r0, const Row& r1, const Row& r2) : rows{r0, r1, r2} {}
    constexpr M_Matrix3Template(T m00, T m01, T m02, T m10, T m11, T m12, T m20, T m21, T m22)
        : rows{{m00, m01, m02}, {m10, m11, m12}, {m20, m21, m22}} {}
    template <class U> constexpr explicit M_Matrix3Template(const M_Matrix3Template<U>& m)
        : rows{Row(m[0]), Row(m[1]), Row(m[2])} {}

    static constexpr M_Matrix3Template identity() { return {}; }

    constexpr Row& operator[](int row) { return rows[row]; }
    constexpr const Row& operator[](int row) const { return rows[row]; }
    constexpr bool operator==(const M_Matrix3Template&) const = default;

    // this := this * other: first what this matrix does, then what the other does.
    constexpr M_Matrix3Template& operator*=(const M_Matrix3Template& m) { return *this = *this * m; }
    constexpr M_Matrix3Template operator*(const M_Matrix3Template& m) const {
        return {rows[0] * m, rows[1] * m, rows[2] * m};
    }

    // Poses are blended and animation keys compared element by element.
    constexpr M_Matrix3Template operator+(const M_Matrix3Template& m) const {
        return {rows[0] + m[0], rows[1] + m[1], rows[2] + m[2]};
    }
    constexpr M_Matrix3Template operator-(const M_Matrix3Template& m) const {
        return {rows[0] - m[0], rows[1] - m[1], rows[2] - m[2]};
    }
    constexpr M_Matrix3Template operator*(T s) const { return {rows[0] * s, rows[1] * s, rows[2] * s}; }

    constexpr M_Matrix3Template transposed() const {
        return {{rows[0].x, rows[1].x, rows[2].x},
                {rows[0].y, rows[1].y, rows[2].y},
                {rows[0].z, rows[1].z, rows[2].z}};
    }
    constexpr M_Matrix3Template& transpose() { return *this = transposed(); }

    constexpr T determinant() const {
        const Row &a = rows[0], &b = rows[1], &c = rows[2];
        return a.x * (b.y * c.z - b.z * c.y) + a.y * (b.z * c.x - b.x * c.z) + a.z * (b.x * c.y - b.y * c.x);
    }

    // Divides by the determinant without a test: the caller asks for it where it can be zero.
    constexpr M_Matrix3Template& invert() {
        const M_Matrix3Template cofactors(rows[1] ^ rows[2], rows[2] ^ rows[0], rows[0] ^ rows[1]);
        return *this = cofactors.transposed() * (1 / determinant());
    }

    // Makes the rows perpendicular and of unit length, keeping the direction of the first one.
    M_Matrix3Template& orthonormalize() {
        rows[0].normalize();
        rows[1] -= rows[1].projectedOn(rows[0]);
        rows[1].normalize();
        rows[2] -= rows[2].projectedOn(rows[0]);
        rows[2] -= rows[2].projectedOn(rows[1]);
        rows[2].normalize();
        return *this;
    }

    // Becomes the rotation about an axis of any length; a zero axis gives the identity.
    //
    // The angle and its sine and cosine are single precision for double matrices too, because saved
    // levels were turned that way.
    M_Matrix3Template& makeRotation(const Row& axis, float angle) {
        const Row a = Row(axis).normalizeSafe();
        if (a == Row::zero()) return *this = identity();
        const T c = std::cos(angle), s = std::sin(angle), k = 1 - c;
        return *this = {a.x * a.x * k + c,       a.x * a.y * k + a.z * s, a.x * a.z * k - a.y * s,
                        a.x * a.y * k - a.z * s, a.y * a.y * k + c,       a.y * a.z * k + a.x * s,
                        a.x * a.z * k + a.y * s, a.y * a.z * k - a.x * s, a.z * a.z * k + c};
    }

    // Writes the rows to the verbose log, headed by a name unless it is null.
    void print(const char* name) const;
};

template <class T>
constexpr M_Vector3Template<T> operator*(const M_Vector3Template<T>& v, const M_Matrix3Template<T>& m) {
    return {v.x * m[0].x + v.y * m[1].x + v.z * m[2].x, v.x * m[0].y + v.y * m[1].y + v.z * m[2].y,
            v.x * m[0].z + v.y * m[1].z + v.z * m[2].z};
}

template <class T>
constexpr M_Vector3Template<T>& operator*=(M_Vector3Template<T>& v, const M_Matrix3Template<T>& m) {
    return v = v * m;
}

using M_Matrix3 = M_Matrix3Template<float>;
using M_Matrix3d = M_Matrix3Template<double>;

static_assert(std::is_trivially_copyable_v<M_Matrix3> && sizeof(M_Matrix3) == 36);
static_assert(sizeof(M_Matrix3d) == 72);
