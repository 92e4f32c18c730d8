#pragma once

#include "outside/maths/Vector3.h"
#include "render/dxshim/CubeMap.h"

namespace D {

// A cube map that normalises: looked up with a direction of any length, it gives the direction of unit
// length, its components -1 to 1 as red, green and blue.
class NormCube final : public CubeMap {
public:
    NormCube(int size, int mipmaps);

    // The direction in which a texel lies; those on the edges lie exactly on the cube's edges.
    static void calculateVector(int face, int edge, int x, int y, M_Vector3& vector);
};

} // namespace D
