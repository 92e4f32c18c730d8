/*
 * Draws particles with Direct3D 8 as quads that are computed anew in each call.
 */
#pragma once

#include "outside/enginecore/geometry/ParticlePrimitive.h"

class P_D3DParticlePrimitive final : public P_ParticlePrimitive {
public:
    using P_ParticlePrimitive::P_ParticlePrimitive;

    void process(P_VirtualObject* object, int instance, P_SortBuffer* sortBuffer) override;
};
