#pragma once

#include "outside/maths/Vector3.h"

#include <optional>
#include <vector>

class KV_Grid;
class KV_LevelEntityMesh;
class KV_Polygon;
class MFC_KavroDoc;

// An exit is drawn where edges of the mesh cross the grid, but walls may be cut a little beside it. Gives the
// outline where that is: each corner has followed along its edge. Points are in the mesh's space here and
// below.
std::vector<M_Vector3d> bringExitOntoCut(const KV_LevelEntityMesh& mesh, const std::vector<M_Vector3d>& drawn,
                                         const KV_Grid& grid);

// Why no exit can have this outline, or null; then `crossed` are the polygons that it cuts in two.
const char* findExitObstacle(KV_LevelEntityMesh& mesh, const std::vector<M_Vector3d>& outline,
                             std::vector<KV_Polygon*>& crossed);

// Cuts the mesh along the document's grid and puts both sides of an exit there, as one undo step. When
// nothing else holds the mesh together, it becomes two rooms.
void cutExit(MFC_KavroDoc& document, KV_LevelEntityMesh& mesh, const std::vector<M_Vector3d>& outline,
             const std::vector<KV_Polygon*>& crossed, bool cameraSide, std::optional<float> weldTolerance);
