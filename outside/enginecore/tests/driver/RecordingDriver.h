#pragma once

#include "outside/enginecore/driver/Driver.h"

#include <string>
#include <vector>

// What tests see of the driver in this folder's module. It writes down what it is asked to do and draws
// nothing.
//
// Its levels are "slow", "fast" and "pure", the last of which it cannot start. A window wider than 4096 does
// not open, and it has no cube maps.
class RecordingDriver : public P_Driver {
public:
    virtual std::vector<std::string> takeCalls() = 0;
    // How many things it holds in its device for textures, materials, shaders and buffers.
    virtual int getHeldCount() const = 0;
};
