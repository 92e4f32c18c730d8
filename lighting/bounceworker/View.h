#pragma once

#include "outside/maths/Vector3.h"

namespace GI {

// A picture plane seen from a point. A pixel is a step on the plane, which may stand askew.
struct View {
    M_Vector3 eye;
    M_Vector3 corner;      // from the eye to the upper left corner of the picture
    M_Vector3 right, down; // by one pixel
    int width = 0, height = 0;
    float nearest = 0.001f; // nothing is seen before this part of the way to the picture plane

    M_Vector3 direction(float x, float y) const { return corner + right * x + down * y; }
    // Three times what a pixel and the eye enclose: the pixel's area times the distance of the plane.
    float pixelVolume() const { return (right ^ down).dot(corner); }
};

} // namespace GI
