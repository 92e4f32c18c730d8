/*
 * Declares a mesh that can load its buffers ahead of time and validates its vertices whenever it
 * is drawn.
 */
#pragma once

#include "outside/enginecore/geometry/TriangleMesh.h"

class P_D3DTriangleMesh final : public P_TriangleMesh {
public:
    using P_TriangleMesh::P_TriangleMesh;

    void preload() override;
    void process(P_VirtualObject* object, int instance, P_SortBuffer* sortBuffer) override;
};
