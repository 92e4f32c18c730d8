#pragma once

#include "outside/maths/Matrix4x3.h"
#include "platform/mfc/String.h"

#include <functional>
#include <vector>

class KV_Mesh;
class KV_Polygon;

// A cut is the difference where the first is a polygon wider than the second: a plane, of which nothing is
// left beyond the second, be that open or not.
enum class KV_BooleanKind { Union, Difference, Intersection, Cut };

struct KV_BooleanOperand {
    const KV_Mesh& mesh;
    M_Matrix4x3d toResult; // from its space to that of the result
};

struct KV_BooleanResult {
    CString error;                        // why nothing was made, for the user
    const KV_Polygon* lostExit = nullptr; // or because of this polygon of an operand
    struct Part {
        const KV_Polygon* source; // of an operand
        KV_Polygon* polygon;      // of the result
    };
    std::vector<Part> parts; // those of the first operand come before the others, all in its order
    bool gapes = false;      // somewhere, by more than a millimetre
};

// Told the middle of all corners of the result before most of its polygons are made, it may move the pivot of
// the mesh. Gives the way from the old space to the new one.
using KV_MovePivot = std::function<M_Matrix4x3d(const M_Vector3d& middle)>;

// The union, the difference (the second without the first) or the intersection of two solids, into an empty
// mesh. Nothing else changes.
KV_BooleanResult KV_combineMeshes(const KV_BooleanOperand& first, const KV_BooleanOperand& second,
                                  KV_BooleanKind kind, KV_Mesh& result,
                                  const KV_MovePivot& movePivot = nullptr);
