#pragma once

#include <unordered_set>

class KV_Command;
class KV_LevelEntityMesh;
class KV_Polygon;
class KV_UndoStack;

// Takes polygons out of their mesh, all at once. The record of the mesh is the caller's.
void erasePolygons(KV_LevelEntityMesh& mesh, const std::unordered_set<const KV_Polygon*>& polygons);
// Deletes the lights whose polygons are gone, and a mesh of which nothing is left.
void deleteRemains(KV_LevelEntityMesh& mesh, KV_UndoStack& undoStack);
// The same as one step, with the lights and exits that lie on them. A mesh of which nothing is left goes too;
// what hung below it stays in the level.
void deletePolygons(KV_LevelEntityMesh& mesh, const std::unordered_set<const KV_Polygon*>& polygons,
                    KV_Command* command);
