#pragma once

#include "outside/mathgfx/Color.h"
#include "outside/maths/Vector3.h"

// Light that was worked out for the place where an object is, in place of the scene's ambient colour: a
// program sets it as the object moves. It takes two of the device's lights.
struct P_VolumeLighting {
    struct Light {
        M_Vector3 direction; // in which it shines, in the world
        G_FColor color{0, 0, 0};
    };

    bool enabled = false;
    G_FColor ambient{0, 0, 0}; // each channel 0 to 255, as those of the lights
    Light lights[2];
};
