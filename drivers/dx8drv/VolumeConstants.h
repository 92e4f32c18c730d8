#pragma once

#include "outside/maths/Vector4.h"

class P_D3DVirtualObject;
class P_Material;

// What a vertex shader is told of the light at the place of its object, when the object has volume lighting.
// Places and directions are those of the object's space, colours have channels of 0 to 1. The primitive
// instance's own constants for these registers are not seen: those that are free for others begin at c15.
struct P_VolumeConstants {
    static constexpr int FIRST_REGISTER = 4; // behind the matrix to the screen

    M_Vector4 ambient;           // c4   w is 1, as of all colours
    M_Vector4 directions[2];     // c5   towards the two lights; w is 0
    M_Vector4 colors[2];         // c7
    M_Vector4 pointPosition;     // c9   the strongest point light that touches the object; w is 1
    M_Vector4 pointColor;        // c10  black without one
    M_Vector4 pointAttenuation;  // c11  divides its light: x + y distance + z distance²; w is its range
    M_Vector4 diffuse, specular; // c12  of the material; the second's w is the exponent
    M_Vector4 eye;               // c14  the camera's place; w is 1
};

P_VolumeConstants P_makeVolumeConstants(const P_D3DVirtualObject& lights, const P_Material& material);
