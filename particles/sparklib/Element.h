#pragma once

#include "particles/sparklib/SetFormat.h"

// How gravity and air act on what moves.
struct PS_Element {
    float gravityFactor = 1;
    PS_Resistance resistanceSpeedMode = PS_Resistance::Constant;
    PS_Resistance resistanceSizeMode = PS_Resistance::Constant;
    float resistance = 0;

    void load(R_MemoryFile& file);
};
