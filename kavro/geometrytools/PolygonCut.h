#pragma once

#include "kavro/framework/Command.h"
#include "outside/maths/Plane3.h"

class KV_CreateEntityUndo;
class KV_DeleteEntitySelectionUndo;
class KV_Polygon;

// Cuts a polygon in two or more along a plane of its mesh's space. Each part belongs to its groups and has a
// light like it; the records are of those lights. False, and nothing has changed, when the plane misses it.
bool cutPolygon(KV_Polygon* polygon, const M_Plane3d& plane, KV_CreateEntityUndo& newLights,
                KV_DeleteEntitySelectionUndo& removedLights);

// Cuts the polygon under the mouse where the grid crosses it.
class KV_SplitPolygonCommand : public KV_Command {
public:
    KV_SplitPolygonCommand() : KV_Command("Split Polygon") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};
