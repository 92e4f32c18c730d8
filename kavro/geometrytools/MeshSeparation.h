#pragma once

#include <vector>

class KV_Command;
class KV_LevelEntityMesh;
class KV_Polygon;

// Makes a mesh of its own of everything that hangs together with a polygon, as one step. False, and nothing
// has happened, when that is the whole mesh.
bool separateMesh(KV_Polygon* start, KV_Command* command);

// When one room has become several: what stood in it goes into the one in which it stands now. Pushes its
// undo.
void sortContents(const KV_LevelEntityMesh& from, const std::vector<KV_LevelEntityMesh*>& rooms);
