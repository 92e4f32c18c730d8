#pragma once

#include "platform/physics/Types.h"

#include <array>

// The convex hull of points.
struct hkHull {
    hkArray<hkVector4>
        planes;            // each once: a unit normal that points out, and w with dot3(point) + w in front
    hkArray<int> vertices; // the points that are its corners
    hkArray<std::array<int, 3>> triangles; // of the points; seen from outside they run counter-clockwise
};

// Empty when the points lie within a thousandth of one plane.
hkHull hkComputeHull(const hkArray<hkVector4>& points);

// The planes alone.
inline hkArray<hkVector4> hkComputeConvexHull(const hkArray<hkVector4>& points) {
    return hkComputeHull(points).planes;
}
