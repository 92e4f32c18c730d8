#pragma once

#include "outside/maths/Vector3.h"

// How far a triangle is from an equilateral one, which has 4, and its area. Slivers disturb the lighting
// calculation.
struct CV_TriangleQuality {
    double quality, area;

    CV_TriangleQuality(const M_Vector3d& a, const M_Vector3d& b, const M_Vector3d& c);
};
