/*
 * Turns exits into wall or deletes their polygons, and keeps what is needed to bring them back.
 * Removing an exit is one undo step that first takes out the portals of both sides. If both
 * polygons belong to one mesh they are deleted, otherwise each is sealed in its own mesh. Contents
 * of a mesh that ceases to be a room, or of which nothing is left, are moved out of it.
 */
#include "kavro/edits/ExitUndo.h"

#include "kavro/edits/EntityUndo.h"
#include "kavro/edits/MeshChangeUndo.h"
#include "kavro/framework/KavroDoc.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/geometry/Polygon.h"

// Counts the polygons ahead of this one, so the third of a mesh gets position 2.
KV_SolidifyPortalUndo::Place::Place(KV_Polygon* polygon) : mesh(polygon->accessParent()) {
    for (const KV_Polygon& other : mesh->m_polygons) {
        if (&other == polygon) break;
        ++position;
    }
}

KV_Polygon* KV_SolidifyPortalUndo::Place::find() const {
    // Counts down along the list: from 2, two polygons are passed and the third is met at 0.
    int left = position;
    for (KV_Polygon& polygon : mesh->m_polygons)
        if (left-- == 0) return &polygon;
    return nullptr;
}

// Must be made while the polygon is still an exit, because sealing changes what is copied here.
// The exit needs a far side, whose mesh is searched at once.
KV_SolidifyPortalUndo::KV_SolidifyPortalUndo(KV_Polygon* exit)
    : m_exit(exit), m_farSide(exit->m_pExitDestination), m_portal(exit->getLevelEntityPortal()),
      m_type(exit->m_type), m_destinationIndex(exit->m_exitDestinationIndex),
      m_painted(exit->getMaterial() != nullptr), m_spaces(exit->m_uvSpaces) {}

void KV_SolidifyPortalUndo::undo() {
    KV_Polygon *const exit = m_exit.find(), *const farSide = m_farSide.find();
    // If either polygon cannot be found, the wall stays as it is and only the record goes.
    if (exit && farSide) {
        exit->m_pExitDestination = farSide;
        exit->m_exitDestinationIndex = m_destinationIndex;
        exit->m_type = m_type;
        // An exit that had no material gives up the one it has as wall; otherwise the material is
        // left alone.
        if (!m_painted) exit->m_material.set(nullptr);
        exit->m_uvSpaces = m_spaces;
        exit->setUVDirty();
        if (m_portal) m_portal->setPortalPolygon(exit);
        exit->m_bLightingDirty = m_exit.mesh->m_bLightingDirty = true;
        m_exit.mesh->setGeometryDirty();
    }
    destroy();
}

KV_SolidifyPortalUndo* sealExitWithUndo(KV_Polygon* exit, MFC_KavroDoc* document) {
    auto* const undo = R_new<KV_SolidifyPortalUndo>(exit);
    exit->sealExit(document->getMaterials()->getDefaultMaterial());
    exit->accessParent()->setGeometryDirty();
    return undo;
}

KV_DeleteEntitySelectionUndo* deleteExitPortalsWithUndo(KV_Polygon* exit, bool cleanReferences) {
    auto* const undo = R_new<KV_DeleteEntitySelectionUndo>(cleanReferences);
    for (KV_Polygon* side : {exit, exit->m_pExitDestination.get()}) {
        KV_LevelEntityPortal* const portal = side ? side->getLevelEntityPortal() : nullptr;
        // A portal without a parent is passed over, because take removes it from that parent.
        if (portal && portal->getParent()) undo->take(portal);
    }
    return undo;
}

// Polygon groups and lights stay with their mesh.
static void moveContentsTo(KV_LevelEntity* parent, KV_LevelEntity* from) {
    KV_LevelEntityAddWithUndoFunctor moves(nullptr, parent);
    for (KV_LevelEntity* child : from->getChildren())
        if (parent->canAdd(child)) moves(child);
}

static void deleteEmptyMesh(KV_LevelEntityMesh* mesh, KV_UndoStack& undoStack) {
    // The contents leave first, or they would be taken out of the level along with the mesh.
    moveContentsTo(mesh->getParent(), mesh);
    KV_DeleteEntitySelectionUndo* const undo = createDeleteEntitySelectionUndo();
    undo->take(mesh);
    undoStack.push(undo);
}

void removeExitWithUndo(KV_Polygon* exit, KV_Command* command, bool cleanReferences) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_UndoStack& undoStack = *document.getUndoStack();
    // Read before anything changes, since a sealed exit no longer leads there. It must not be
    // null.
    KV_Polygon* const farSide = exit->m_pExitDestination;
    auto* const mesh = static_cast<KV_LevelEntityMesh*>(exit->accessParent());
    auto* const farMesh = static_cast<KV_LevelEntityMesh*>(farSide->accessParent());

    const KV_UndoScope step(&undoStack, command);
    // Saved before the selection is cleared, so that undo can bring it back.
    undoStack.pushSelectionUndo();
    document.accessSelection()->clear();
    if (mesh == farMesh) {
        // Recorded while the mesh still has both polygons.
        undoStack.push(createMeshChangeUndo(mesh));
        undoStack.push(deleteExitPortalsWithUndo(exit, cleanReferences));
        mesh->deletePolygon(farSide);
        // Only the second deletion can leave the mesh with nothing, as the exit is still there
        // during the first.
        if (!mesh->deletePolygon(exit)) deleteEmptyMesh(mesh, undoStack);
    } else {
        // Asked before sealing, which can end a room. Only a mesh that was a room and is none
        // afterwards has its contents moved to the level.
        const bool wasRoom = mesh->isRoom(), wasFarRoom = farMesh->isRoom();
        undoStack.push(deleteExitPortalsWithUndo(exit, cleanReferences));
        undoStack.push(sealExitWithUndo(exit, &document));
        undoStack.push(sealExitWithUndo(farSide, &document));
        if (wasRoom && !mesh->isRoom()) moveContentsTo(document.accessLevel(), mesh);
        if (wasFarRoom && !farMesh->isRoom()) moveContentsTo(document.accessLevel(), farMesh);
    }
    document.clearActive(false);
}
