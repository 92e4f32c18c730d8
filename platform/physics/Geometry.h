#pragma once

#include "platform/physics/TreeShape.h"

// Whether a mesh is the closed hull that convex bodies are made from.

enum hkPolytopeError : unsigned {
    hkTooFewVertices = 0x01, // fewer than four
    hkLooseVertices = 0x02,  // one is used by fewer than three corners
    hkBadEdges = 0x04,       // one is not shared by exactly two triangles that run it in opposite directions
    hkBadTriangles = 0x08,   // a corner outside the vertices, or the same one twice
    hkNotConnected = 0x10,   // not exactly one piece
    hkZeroAreaTriangles = 0x20, // an area below the minimum
};

unsigned hkTestPolytope(const hkMesh& mesh, float minimumArea); // all that is wrong with it
// No vertex lies further than the tolerance in front of a triangle that it does not belong to. Thin triangles
// get more of it, since rounded vertices tilt them.
bool hkTestConvexity(const hkMesh& mesh, float tolerance);
hkArray<int> hkFindZeroAreaTriangles(const hkMesh& mesh, float minimumArea);
