#pragma once

#include <unordered_set>

class KV_Command;
class KV_LevelEntityMesh;
class KV_Polygon;

// Takes polygons out of their mesh, all at once. The record of the mesh is the caller's.
void erasePolygons(KV_LevelEntityMesh& mesh, const std::unordered_set<const KV_Polygon*>& polygons);
// The same as one step, with the lights and exits that lie on them. A mesh of which nothing is left goes too;
// what hung below it stays in the level.
void deletePolygons(KV_LevelEntityMesh& mesh, const std::unordered_set<const KV_Polygon*>& polygons,
                    KV_Command* command);
