#pragma once

#include "outside/maths/Matrix3.h"

// A rotation that can be blended: what animations keep of a placement's rotation rows.
struct M_Quaternion {
    float w = 1, x = 0, y = 0, z = 0;

    constexpr M_Quaternion() = default;
    constexpr M_Quaternion(float w, float x, float y, float z) : w(w), x(x), y(y), z(z) {}
    // From perpendicular rows of unit length.
    explicit M_Quaternion(const M_Matrix3& rotation);

    constexpr bool operator==(const M_Quaternion&) const = default;
    constexpr M_Quaternion operator-() const { return {-w, -x, -y, -z}; }
    constexpr float dot(const M_Quaternion& q) const { return w * q.w + x * q.x + y * q.y + z * q.z; }

    // The rows for a quaternion of any length but zero.
    M_Matrix3 toMatrix() const;

    // Spherical interpolation from a to b, not turned to the shorter way: negate b when a.dot(b) < 0.
    static M_Quaternion slerp(const M_Quaternion& a, const M_Quaternion& b, float t);
};
