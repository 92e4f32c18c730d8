#pragma once

#include "lighting/bounceworker/View.h"

namespace GI {

// The five pictures that together show all that a point on a surface faces: straight ahead (0), and the upper
// halves of those to the sides (1 to 4).
struct Hemicube {
    static constexpr int Faces = 5;

    M_Vector3 eye;
    M_Vector3 right, up, forward; // forward is the surface's normal

    // The direction through the middle of a pixel, for faces of so many pixels a side. In the hemicube's own
    // frame, z points forward.
    static M_Vector3 toHemisphere(int face, float x, float y, int resolution);

    View view(int face, int resolution) const;
};

} // namespace GI
