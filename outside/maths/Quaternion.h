#pragma once

#include "outside/maths/Matrix3.h"

#include <numbers>

// A rotation that can be blended: what animations keep of a placement's rotation rows.
template <class T> struct M_QuaternionTemplate {
    T w = 1, x = 0, y = 0, z = 0;

    constexpr M_QuaternionTemplate() = default;
    constexpr M_QuaternionTemplate(T w, T x, T y, T z) : w(w), x(x), y(y), z(z) {}

    // From perpendicular rows of unit length.
    explicit M_QuaternionTemplate(const M_Matrix3Template<T>& m) {
        const double trace = m[0][0] + m[1][1] + m[2][2];
        if (trace > 0) {
            const double root = std::sqrt(trace + 1), scale = 0.5 / root;
            *this = {T(root * 0.5), T((m[1][2] - m[2][1]) * scale), T((m[2][0] - m[0][2]) * scale),
                     T((m[0][1] - m[1][0]) * scale)};
            return;
        }

        // Close to half a turn w vanishes; the largest diagonal element names the part that does not.
        int i = m[1][1] > m[0][0] ? 1 : 0;
        if (m[2][2] > m[i][i]) i = 2;
        const int j = (i + 1) % 3, k = (j + 1) % 3;
        const double root = std::sqrt(m[i][i] - m[j][j] - m[k][k] + 1.0), scale = 0.5 / root;
        M_Vector3Template<T> axis;
        axis[i] = T(root * 0.5);
        axis[j] = T((m[i][j] + m[j][i]) * scale);
        axis[k] = T((m[i][k] + m[k][i]) * scale);
        *this = {T((m[j][k] - m[k][j]) * scale), axis.x, axis.y, axis.z};
    }

    constexpr bool operator==(const M_QuaternionTemplate&) const = default;
    constexpr M_QuaternionTemplate operator-() const { return {-w, -x, -y, -z}; }
    constexpr T dot(const M_QuaternionTemplate& q) const { return x * q.x + y * q.y + z * q.z + w * q.w; }

    // The rows for a quaternion of any length but zero.
    constexpr M_Matrix3Template<T> toMatrix() const {
        const T s = 2 / dot(*this);
        return {1 - s * (y * y + z * z), s * (x * y + w * z),     s * (x * z - w * y),
                s * (x * y - w * z),     1 - s * (x * x + z * z), s * (y * z + w * x),
                s * (x * z + w * y),     s * (y * z - w * x),     1 - s * (x * x + y * y)};
    }

    // Spherical interpolation from a to b, not turned to the shorter way: negate b when a.dot(b) < 0.
    static M_QuaternionTemplate slerp(const M_QuaternionTemplate& a, const M_QuaternionTemplate& b, T t) {
        constexpr T close = T(sizeof(T) == sizeof(float) ? 1e-5 : 5e-13);
        constexpr double halfPi = std::numbers::pi / 2;

        const T cosine = a.dot(b);
        M_QuaternionTemplate to = b;
        T fromWeight = 1 - t, toWeight = t;
        if (1 + cosine <= close) {
            // Opposite ends have no shortest way between them: take the one through a perpendicular rotation.
            to = {a.z, -a.y, a.x, -a.w};
            fromWeight = T(std::sin((1 - t) * halfPi));
            toWeight = T(std::sin(t * halfPi));
        } else if (1 - cosine > close) {
            const double angle = std::acos(double(cosine)), sine = std::sin(angle);
            fromWeight = T(std::sin((1 - t) * angle) / sine);
            toWeight = T(std::sin(t * angle) / sine);
        }
        return {a.w * fromWeight + to.w * toWeight, a.x * fromWeight + to.x * toWeight,
                a.y * fromWeight + to.y * toWeight, a.z * fromWeight + to.z * toWeight};
    }
};

using M_Quaternion = M_QuaternionTemplate<float>;
using M_Quaterniond = M_QuaternionTemplate<double>;
