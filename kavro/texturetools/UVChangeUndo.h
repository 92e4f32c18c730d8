#pragma once

#include "kavro/framework/UndoStack.h"
#include "kavro/texturetools/PolygonPositions.h"

#include <map>

// How the textures of polygons lay before a command changed that: all layers, since the view may show
// another one when this is undone.
class KV_UVChangeUndo : public KV_UndoOperation {
public:
    using KV_UndoOperation::KV_UndoOperation;
    // Call it before the change. A drag calls it again and again: the first time counts.
    void recordPolygon(const KV_Polygon* polygon);
    void undo() override;

private:
    KV_PolygonPositions m_positions;
    std::map<KV_Mesh*, std::map<int, std::map<int, M_PlanarSpace3d>>> m_spaces; // by position and layer
};
