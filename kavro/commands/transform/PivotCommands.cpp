/*
 * Puts the pivot of a mesh onto the grid after asking the user, as a change that can be undone,
 * and flips three switches of the editor through the main frame. The switches push nothing onto
 * the undo stack and report KV_DONE, not a changed document.
 */
#include "kavro/commands/transform/PivotCommands.h"

#include "kavro/edits/MeshChangeUndo.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/rendering/Grid.h"
#include "platform/mfc/MessageBox.h"
#include "platform/windows/CmdTarget.h"
#include "scenedoc/entities/LevelEntityMesh.h"

// --- the pivot

bool KV_SetPivotCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document && document->getActiveEntity() &&
           document->getActiveEntity()->getEntityId() == KV_TYPE_MESH;
}

// Relies on canExecute(): the static_cast is only right for an active entity of type KV_TYPE_MESH.
// A refused question returns before anything is pushed.
KV_CommandResult KV_SetPivotCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    auto* const mesh = static_cast<KV_LevelEntityMesh*>(document.getActiveEntity());
    if (AfxMessageBox("Set pivot to grid center?", MB_YESNO | MB_ICONQUESTION) != IDYES)
        return KV_NOT_EXECUTED;
    const CWaitCursor wait;
    KV_MeshChangeUndo* const undo = createMeshChangeUndo(mesh);
    undo->command = this;
    document.getUndoStack()->push(undo);

    // The mesh's second axis points up, the grid's third one.
    const KV_Grid& grid = *document.getGrid();
    // The mesh's space is relative to its parent, so the grid's axes and origin are converted from
    // the world first. With grid axes (1,0,0), (0,0,-1) and (0,1,0) the rows become the plain X, Y
    // and Z axes; the minus sign keeps them right-handed.
    const KV_LevelEntity& parent = *mesh->getParent();
    const M_Matrix3d axes(grid.basis[0], grid.basis[2], -grid.basis[1]);
    mesh->changeSpaceExplicit({axes * parent.getInverseWorldRotation(), parent.worldToObject(grid.origin)});
    mesh->invalidateObject(true);
    return KV_DOCUMENT_CHANGED;
}

// --- switches

static bool flip(void (MFC_MainFrame::*toggle)()) {
    // The result tells whether there was a main frame to ask, not which way the switch now stands.
    MFC_MainFrame* const frame = MFC_MainFrame::getInstance();
    if (frame) (frame->*toggle)();
    return frame;
}

bool KV_SetCoordinateSpaceCommand::canExecute() { return MFC_KavroDoc::getActive() != nullptr; }
KV_CommandResult KV_SetCoordinateSpaceCommand::execute(KV_CommandParams*) {
    return flip(&MFC_MainFrame::toggleGridCoordinateSpace) ? KV_DONE : KV_NOT_EXECUTED;
}

bool KV_SetRotationModeCommand::canExecute() { return MFC_KavroDoc::getActive() != nullptr; }
KV_CommandResult KV_SetRotationModeCommand::execute(KV_CommandParams*) {
    return flip(&MFC_MainFrame::toggleRotateAroundVertex) ? KV_DONE : KV_NOT_EXECUTED;
}

bool KV_ToggleEditPivotOnlyCommand::canExecute() { return MFC_KavroDoc::getActive() != nullptr; }
KV_CommandResult KV_ToggleEditPivotOnlyCommand::execute(KV_CommandParams*) {
    return flip(&MFC_MainFrame::toggleEditPivotOnly) ? KV_DONE : KV_NOT_EXECUTED;
}
