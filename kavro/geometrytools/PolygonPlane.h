#pragma once

#include "outside/maths/Vector3.h"

#include <functional>

class KV_Command;
class KV_LevelEntityMesh;
class KV_Polygon;

// The mesh under the mouse, or null.
KV_LevelEntityMesh* getActiveMesh();
// The polygon under the mouse; null when there is none, or an exit.
KV_Polygon* getActiveWall();

// Changes of a polygon's plane, which its neighbours follow. The mesh refuses what would break them: false
// then, and nothing has happened.
bool movePolygon(KV_Polygon& polygon, double distance);
bool rotatePolygon(KV_Polygon& polygon, const M_Vector3d (&axis)[2], double angle); // in the mesh's space
// Why a polygon has just refused that, for the status bar.
const char* whyPolygonStays(const KV_Polygon& polygon);

// Makes a change of a mesh one step to undo; a refused one leaves none.
bool changeMeshWithUndo(KV_LevelEntityMesh& mesh, KV_Command* command, const std::function<bool()>& change);
