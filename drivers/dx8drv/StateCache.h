#pragma once

#include <array>

// What was last told to the device. It sees only what changes.
struct P_D3DStateCache {
    struct Slot {
        unsigned value = 0;
        bool valid = false;
    };
    static constexpr unsigned STAGES = 8;

    std::array<Slot, 256> render;
    std::array<std::array<Slot, 33>, STAGES> stages;
    Slot vertexShader, pixelShader;
};
