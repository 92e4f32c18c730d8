#pragma once

#include "platform/physics/ClosestPoints.h"

#include <limits>

// Where two things are close to each other.
struct X_OverlapClosestPointsDetails {
    X_OverlapClosestPointsDetails() = default;
    X_OverlapClosestPointsDetails(const hkCollidable& a, const hkCollidable& b, float tolerance)
        : a(&a), b(&b) {
        hkGetClosestPoints(a, b, tolerance, points);
        for (const hkContactPoint& point : points)
            if (point.getDistance() < distance) {
                distance = point.getDistance();
                closest = static_cast<int>(&point - points.data());
            }
    }

    hkArray<hkContactPoint> points; // their normals point from b to a
    int closest = -1;               // of the points; -1 when there is none
    float distance = std::numeric_limits<float>::max();
    const hkCollidable *a = nullptr, *b = nullptr;
};
