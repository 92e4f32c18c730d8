/*
 * Declares the line primitive that hands its lines to Direct3D output.
 */
#pragma once

#include "outside/enginecore/geometry/LinePrimitive.h"

class P_D3DLinePrimitive final : public P_LinePrimitive {
public:
    using P_LinePrimitive::P_LinePrimitive;

    void process(P_VirtualObject* object, int instance, P_SortBuffer* sortBuffer) override;
};
