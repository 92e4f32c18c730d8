#pragma once

#include "drivers/dx8drv/OutputPrimitive.h"
#include "outside/maths/Vector3.h"

class P_D3DTriangleBuffer;
class P_D3DVertexBuffer;
class P_SortBuffer;
class P_VertexBuffer;
class P_TriangleBuffer;
class P_TriangleMeshBase;

// Steps that primitives take alike when they are processed.

// Where the instance's buffers go, after the statistics have counted them. Null when there is nothing to
// draw, or nothing to draw on.
P_D3DOutputPrimitive* P_beginOutput(P_VirtualObject& object, int instance, unsigned polygons,
                                    unsigned vertices);

// The same for a mesh, whose vertices must have places.
P_D3DOutputPrimitive* P_beginOutput(P_VirtualObject& object, int instance, const P_TriangleMeshBase& mesh);

// Lends the mesh, whose vertices are up to date, brings its triangles up to date, and enters them in the sort
// buffer when the instance sorts.
void P_outputMesh(P_D3DOutputPrimitive& output, const P_D3DProcessing& processing,
                  P_D3DVertexBuffer& vertices, P_D3DTriangleBuffer& triangles, int instance,
                  P_SortBuffer* sortBuffer);

// How far from the eye triangles lie, in the view's direction. The keys are fine enough to tell panes of
// glass apart that stand close to each other.
class P_DepthKeys {
public:
    explicit P_DepthKeys(P_VirtualObject& object); // for places in its space

    int getKey(const M_Vector3& a, const M_Vector3& b, const M_Vector3& c) const;

private:
    M_Vector3 m_eye, m_direction;
};
void P_addTriangleDepthKeys(const P_VertexBuffer& vertices, const P_TriangleBuffer& triangles,
                            P_VirtualObject& object, int instance, P_SortBuffer& sortBuffer);
