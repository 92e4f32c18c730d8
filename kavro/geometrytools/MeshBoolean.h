#pragma once

#include "platform/mfc/String.h"

#include <vector>

class KV_Mesh;
class KV_Polygon;

// A cut is the difference where the first is a polygon wider than the second: a plane, of which nothing is
// left beyond the second, be that open or not.
enum class KV_BooleanKind { Union, Difference, Intersection, Cut };

// A copy of a mesh, which the operation uses up, and the mesh that it was taken from.
struct KV_BooleanOperand {
    KV_Mesh& copy;
    const KV_Mesh& original;
};

struct KV_BooleanResult {
    CString error; // why nothing was made, for the user
    // For each polygon of the first and of the second operand, in their order, what became of it.
    std::vector<std::vector<KV_Polygon*>> made[2];
};

// The union, the difference (the second without the first) or the intersection of two solids that stand in
// one space, into an empty mesh of the same space. Nothing else changes.
KV_BooleanResult KV_combineMeshes(KV_BooleanOperand first, KV_BooleanOperand second, KV_BooleanKind kind,
                                  KV_Mesh& result);
