#pragma once

#include "outside/maths/Matrix3.h"

#include <cmath>
#include <utility>

// Small measures that edges, polygons and meshes share.

// The cosine of the angle between two directions, single precision.
inline float cosineBetween(const M_Vector3d& a, const M_Vector3d& b) {
    return static_cast<float>(a.dot(b) / (a.length() * b.length()));
}

// Whether two planes are parallel, whichever way they face.
inline bool areParallel(const M_Vector3d& unitA, const M_Vector3d& unitB) {
    return std::abs(M_roundToStep(unitA.dot(unitB), 0.000001)) == 1;
}

// How far a point lies from the line through a and b; from a when the two are one point.
inline double pointLineDistance(const M_Vector3d& point, const M_Vector3d& a, const M_Vector3d& b) {
    return (point - a - (point - a).projectedOn(b - a)).length();
}

// A unit vector perpendicular to a normal. It runs along an axis where it can, so that points on the grid
// keep plain coordinates in a plane.
inline M_Vector3d unitAcross(const M_Vector3d& normal) {
    int axis = 0; // the one that the normal has least of
    for (int other = 1; other < 3; ++other)
        if (std::abs(normal[other]) < std::abs(normal[axis])) axis = other;
    M_Vector3d unit;
    unit[axis] = 1;
    return (unit - unit.projectedOn(normal)).normalize();
}

// The axes of a picture that hangs upright on a face and fills a metre. On floors no side is the upper one.
inline M_Matrix3d uprightAxes(M_Vector3d normal, const M_Vector3d& up) {
    M_Vector3d right = normal ^ up; // of who looks at the face
    normal.normalizeSafe();
    if (std::abs(normal.dot(up)) > 0.9) right = unitAcross(normal);
    right.normalizeSafe();
    return {right, normal ^ right, normal};
}

// The axes of a picture, turned by quarters until it begins at the top, unless it lies flat.
inline M_Matrix3d turnUpright(M_Matrix3d axes) {
    for (int i = 0; i < 3 && axes[1].y + std::abs(axes[0].y) > 0.1 * axes[0].length(); ++i)
        axes[0] = std::exchange(axes[1], -axes[0]);
    return axes;
}
