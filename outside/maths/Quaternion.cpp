/*
 * Converts rotation rows to a quaternion and back, and interpolates between two quaternions.
 */
#include "outside/maths/Quaternion.h"

#include <numbers>

M_Quaternion::M_Quaternion(const M_Matrix3& m) {
    const double trace = m[0][0] + m[1][1] + m[2][2];
    if (trace > 0) {
        // For a rotation the trace is 4w² - 1, so the root is 2w and scale is 1 / (4w). The
        // identity has trace 3, which gives root 2 and w = 1.
        const double root = std::sqrt(trace + 1), scale = 0.5 / root;
        *this = {float(root * 0.5), float((m[1][2] - m[2][1]) * scale), float((m[2][0] - m[0][2]) * scale),
                 float((m[0][1] - m[1][0]) * scale)};
        return;
    }

    // Close to half a turn w vanishes; the largest diagonal element names the part that does not.
    int i = m[1][1] > m[0][0] ? 1 : 0;
    if (m[2][2] > m[i][i]) i = 2;
    const int j = (i + 1) % 3, k = (j + 1) % 3;
    // Half a turn about z has the diagonal -1, -1, 1, so i is 2, the root is 2 and the axis gets z
    // = 1. Dividing by this root stays accurate where dividing by w would not.
    const double root = std::sqrt(m[i][i] - m[j][j] - m[k][k] + 1.0), scale = 0.5 / root;
    M_Vector3 axis;
    axis[i] = float(root * 0.5);
    axis[j] = float((m[i][j] + m[j][i]) * scale);
    axis[k] = float((m[i][k] + m[k][i]) * scale);
    *this = {float((m[j][k] - m[k][j]) * scale), axis.x, axis.y, axis.z};
}

M_Matrix3 M_Quaternion::toMatrix() const {
    // Dividing by the squared length makes the rows come out the same for any length, but zero
    // would divide by zero.
    const float s = 2 / dot(*this);
    return {1 - s * (y * y + z * z), s * (x * y + w * z),     s * (x * z - w * y),
            s * (x * y - w * z),     1 - s * (x * x + z * z), s * (y * z + w * x),
            s * (x * z + w * y),     s * (y * z - w * x),     1 - s * (x * x + y * y)};
}

M_Quaternion M_Quaternion::slerp(const M_Quaternion& a, const M_Quaternion& b, float t) {
    constexpr float close = 0.00001f;
    constexpr double halfPi = std::numbers::pi / 2;

    const float cosine = a.dot(b);
    M_Quaternion to = b;
    // These linear weights stay when the ends nearly coincide, where the sine below would be close
    // to zero. That also keeps a cosine rounded to just above 1 away from acos.
    float fromWeight = 1 - t, toWeight = t;
    if (1 + cosine <= close) {
        // Opposite ends have no shortest way between them: take the one through a perpendicular rotation.
        to = {a.z, -a.y, a.x, -a.w};
        fromWeight = float(std::sin((1 - t) * halfPi));
        toWeight = float(std::sin(t * halfPi));
    } else if (1 - cosine > close) {
        const double angle = std::acos(double(cosine)), sine = std::sin(angle);
        // For unit ends 60 degrees apart, t = 0.5 weighs both by sin 30° / sin 60°, about 0.577,
        // which keeps the result at unit length.
        fromWeight = float(std::sin((1 - t) * angle) / sine);
        toWeight = float(std::sin(t * angle) / sine);
    }
    return {a.w * fromWeight + to.w * toWeight, a.x * fromWeight + to.x * toWeight,
            a.y * fromWeight + to.y * toWeight, a.z * fromWeight + to.z * toWeight};
}
