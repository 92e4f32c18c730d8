#include "lighting/bounceworker/ConvexPolygon.h"

#include <tuple>

namespace GI {

namespace {

// Both sides of a cut get the same point, to the last bit: the light of their edges adds up to nothing.
M_Vector3 cut(const M_Vector3& a, float heightA, const M_Vector3& b, float heightB, const M_Vector3& normal,
              float distance) {
    if (std::tie(b.x, b.y, b.z) < std::tie(a.x, a.y, a.z))
        return cut(b, heightB, a, heightA, normal, distance);
    const M_Vector3 point = a + (b - a) * (heightA / (heightA - heightB));
    return point + normal * (distance - normal.dot(point));
}

} // namespace

void ConvexPolygon::clip(const M_Vector3& normal, float distance) {
    const ConvexPolygon old = *this;
    count = 0;
    // Rounding can make a polygon that lies in the plane cross it more often than twice.
    const auto add = [this](const M_Vector3& point) {
        if (count < MaxPoints) points[count++] = point;
    };
    for (int i = 0; i < old.count; ++i) {
        const M_Vector3 &a = old.points[i], &b = old.points[i + 1 < old.count ? i + 1 : 0];
        const float heightA = normal.dot(a) - distance, heightB = normal.dot(b) - distance;
        if (heightA >= 0) add(a);
        if ((heightA < 0 && heightB > 0) || (heightA > 0 && heightB < 0))
            add(cut(a, heightA, b, heightB, normal, distance));
    }
    if (count < 3) count = 0;
}

M_Vector3 ConvexPolygon::centroid() const {
    const M_Vector3 whole = areaVector();
    const float squared = whole.lengthSquared();
    if (!(squared > 0)) return count > 0 ? points[0] : M_Vector3();
    M_Vector3 sum;
    for (int i = 2; i < count; ++i) {
        const M_Vector3 a = points[i - 1] - points[0], b = points[i] - points[0];
        sum += (a + b) * ((a ^ b).dot(whole) / squared / 3);
    }
    return points[0] + sum;
}

} // namespace GI
