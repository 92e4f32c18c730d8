#pragma once

#include "outside/enginecore/driver/DriverCaps.h"
#include "platform/direct3d/Direct3D8.h"

// What one acceleration level of an adapter can do: the device's own record, and the core's fields made of
// it.
struct P_D3DDriverCaps : P_DriverCaps {
    D3DCAPS8 d3d{};
};
