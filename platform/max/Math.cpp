/*
 * Converts hues to packed RGB and composes transforms. Points are row vectors, so the left factor
 * of a product acts first, and each function that changes a matrix puts its own part on the left.
 */
#include "platform/max/Math.h"

#include <algorithm>
#include <cmath>

namespace max {

void HWBttoHSV(int hue, int whiteness, int blackness, int* h, int* s, int* v) {
    *h = hue;
    *s = 255 - whiteness;
    *v = 255 - blackness;
}

std::uint32_t HSVtoRGB(int h, int s, int v) {
    // For h = 0, s = v = 255 the shifts 0, 4 and 2 give places 0, 1020 and 510, hence 255, 0 and
    // 0: pure red.
    const auto channel = [&](int shift) {
        const int place = (h * 6 + shift * 255) % (6 * 255);  // six parts of 255 steps
        const int distance = std::abs(place - 3 * 255) - 255; // from the channel's dark third
        const int full = std::clamp(distance, 0, 255);
        return std::uint32_t(v * (255 * 255 - s * (255 - full)) / (255 * 255));
    };
    return channel(0) | channel(4) << 8 | channel(2) << 16;
}

// The angle is in radians; a positive one turns y towards z.
Matrix3 RotateXMatrix(double angle) {
    const double c = std::cos(angle), s = std::sin(angle);
    return {{1, 0, 0, 0, c, s, 0, -s, c}, {}};
}

void PreTranslate(Matrix3& m, const Point3& translation) { m = Matrix3({}, M_Vector3d(translation)) * m; }

void PreRotateMatrix(Matrix3& m, const Quat& rotation) {
    m = Matrix3(M_Matrix3Template<double>(rotation.toMatrix()), {}) * m;
}

void ApplyScaling(Matrix3& m, const ScaleValue& scaling) {
    const M_Matrix3Template<double> axes(scaling.q.toMatrix());
    const M_Vector3d s(scaling.s);
    const M_Matrix3Template<double> along(s.x, 0, 0, 0, s.y, 0, 0, 0, s.z);
    // From left to right: into the scaling's own axes, scale, and back.
    m = Matrix3(axes.transposed() * along * axes, {}) * m;
}

} // namespace max
