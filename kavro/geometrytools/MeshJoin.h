#pragma once

class KV_Command;
class KV_LevelEntityMesh;
class KV_Polygon;

// Makes one mesh of two, as one step, and selects it. The user is told when that cannot be, and asked when
// something is lost; false when nothing has happened.
bool joinMeshes(KV_LevelEntityMesh* first, KV_LevelEntityMesh* second, KV_Command* command);

// Makes one polygon of two that lie side by side in one plane, as one step. Of two exits the far sides become
// one as well. Null, and nothing has happened, when that cannot be; the user has been told.
KV_Polygon* joinPolygons(KV_Polygon* first, KV_Polygon* second, KV_Command* command);
