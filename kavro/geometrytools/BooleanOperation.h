#pragma once

#include "kavro/geometrytools/MeshBoolean.h"

class KV_Command;
class KV_LevelEntityMesh;

enum class KV_BooleanOutcome {
    Refused, // the two cannot be combined: another second one may do
    Failed,
    Done
};

// Puts the union, the difference (the second without the first) or the intersection of two meshes in their
// place, with all that hung on them, as one undo step. Unless it is done nothing has changed, and the user
// has been told why.
KV_BooleanOutcome performBoolean(KV_LevelEntityMesh& first, KV_LevelEntityMesh& second, KV_BooleanKind kind,
                                 KV_Command* command);
