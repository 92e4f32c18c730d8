#pragma once

#include "outside/maths/Vector3.h"

#include <cmath>

namespace GI {

// A triangle, or what planes have left of it.
struct ConvexPolygon {
    static constexpr int MaxPoints = 10; // each cut adds one at the most

    int count = 0;
    M_Vector3 points[MaxPoints];

    ConvexPolygon() = default;
    ConvexPolygon(const M_Vector3& a, const M_Vector3& b, const M_Vector3& c) : count(3), points{a, b, c} {}

    // Keeps what lies where normal · point >= distance.
    void clip(const M_Vector3& normal, float distance);

    // Twice the area, along the normal.
    M_Vector3 areaVector() const {
        M_Vector3 sum;
        for (int i = 2; i < count; ++i) sum += (points[i - 1] - points[0]) ^ (points[i] - points[0]);
        return sum;
    }
    float area() const { return areaVector().length() / 2; }
    M_Vector3 centroid() const;
};

} // namespace GI
