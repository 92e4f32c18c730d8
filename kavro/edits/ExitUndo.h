#pragma once

#include "kavro/framework/UndoStack.h"
#include "outside/mathgfx/PlanarSpace3.h"

#include <map>

class KV_DeleteEntitySelectionUndo;
class KV_LevelEntityPortal;
class KV_Mesh;
class KV_Polygon;
class MFC_KavroDoc;

// An exit polygon before it became wall. It and the polygon on its far side are found by their places in
// their meshes, which another record of the step may have made anew.
class KV_SolidifyPortalUndo : public KV_UndoOperation {
public:
    explicit KV_SolidifyPortalUndo(KV_Polygon* exit);
    void undo() override;

private:
    struct Place {
        explicit Place(KV_Polygon* polygon);
        KV_Polygon* find() const; // null when the mesh has fewer polygons now
        KV_Mesh* mesh;
        int position = 0;
    };
    Place m_exit, m_farSide;
    KV_LevelEntityPortal* m_portal;
    int m_type, m_destinationIndex;
    bool m_painted;
    std::map<int, M_PlanarSpace3d> m_spaces;
};

// Makes one side of an exit wall. The other side still leads to it: the caller deletes that or seals it too.
KV_SolidifyPortalUndo* sealExitWithUndo(KV_Polygon* exit, MFC_KavroDoc* document);
// Takes out the portals of both sides, and the messages to them unless the caller sees to these, once for all
// that it deletes.
KV_DeleteEntitySelectionUndo* deleteExitPortalsWithUndo(KV_Polygon* exit, bool cleanReferences = true);
// Between two meshes both sides become wall; within one mesh both polygons go, and so does a mesh of which
// nothing is left. What stood in a room stands in the level when the room was closed for good. One step.
void removeExitWithUndo(KV_Polygon* exit, KV_Command* command, bool cleanReferences = true);
