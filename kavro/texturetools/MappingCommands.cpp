/*
 * Commands that change how the texture lies on the polygon under the mouse. Align, flip and rotate
 * share one path: the mapping is anchored at the picked point, a virtual method turns it into a
 * new one, and the result is written back after the old one was recorded. Moving goes its own way,
 * as it shifts the origin by a grid unit. Both get their undo step from one function, which may go
 * on with the newest step.
 */
#include "kavro/texturetools/MappingCommands.h"

#include "kavro/framework/EditStep.h"
#include "kavro/rendering/Grid.h"
#include "kavro/texturetools/PickedPolygon.h"
#include "kavro/texturetools/PlanarMapping.h"
#include "kavro/texturetools/TextureMapping.h"
#include "kavro/texturetools/UVChangeUndo.h"

#include <numbers>

// The step to undo of a change that comes now. What a held key does is one, whatever the mouse passes.
static KV_UVChangeUndo& beginChange(KV_Command* command) {
    // One series for all these commands, kept between calls, as it has to remember the step that
    // it may go on with.
    static KV_Series changes;
    KV_UndoStack& undoStack = *MFC_KavroDoc::getActive()->getUndoStack();
    if (!changes.continues(undoStack, &undoStack)) undoStack.push(R_new<KV_UVChangeUndo>(command));
    changes.goOn(undoStack, &undoStack);
    // The cast relies on the newest step being the one pushed just above or the one that the
    // series continues.
    return static_cast<KV_UVChangeUndo&>(*undoStack.getLast());
}

bool KV_MappingCommand::canExecute() { return KV_getTexturedPolygon(); }

KV_CommandResult KV_MappingCommand::execute(KV_CommandParams*) {
    KV_Polygon& polygon = *KV_getTexturedPolygon();
    const int layer = polygon.getUVSpaceID();
    const M_PlanarSpace3d space =
        change(KV_anchorTexture(polygon.getUVSpace(layer), KV_getPickedPoint(polygon)));
    beginChange(this).recordPolygon(&polygon);
    polygon.editUVSpace(layer) = space;
    return KV_DOCUMENT_CHANGED;
}

bool KV_AlignTextureToEdgeCommand::canExecute() {
    return KV_MappingCommand::canExecute() && MFC_KavroDoc::getActive()->getActiveEdge();
}

// Counts on canExecute() having found an edge.
M_PlanarSpace3d KV_AlignTextureToEdgeCommand::change(const M_PlanarSpace3d& space) const {
    return KV_alignTexture(space, MFC_KavroDoc::getActive()->getActiveEdge()->dir());
}

M_PlanarSpace3d KV_FlipTextureAlongAxisCommand::change(const M_PlanarSpace3d& space) const {
    return KV_flipTexture(space, m_alongU);
}

M_PlanarSpace3d KV_RotateTextureCommand::change(const M_PlanarSpace3d& space) const {
    return KV_rotateTexture(space, m_clockwise ? std::numbers::pi / 2 : -std::numbers::pi / 2);
}

// In the order of Direction, which is the index here and for the ways in execute().
static constexpr const char* moveNames[] = {"Move Texture Left", "Move Texture Right", "Move Texture Up",
                                            "Move Texture Down"};

KV_MoveTextureCommand::KV_MoveTextureCommand(Direction direction)
    : KV_Command(moveNames[direction], "Move the texture by one unit of the grid"), m_direction(direction) {}

bool KV_MoveTextureCommand::canExecute() { return KV_getTexturedPolygon(); }

KV_CommandResult KV_MoveTextureCommand::execute(KV_CommandParams*) {
    KV_Polygon& polygon = *KV_getTexturedPolygon();
    M_PlanarSpace3d space = polygon.getUVSpace(polygon.getUVSpaceID());
    const double unit = MFC_KavroDoc::getActive()->getGrid()->getResolution();
    // Brought to length 1 first, so the step does not depend on the texture's scale: with a unit
    // of 16 and a u axis of (4, 0, 0), Right adds (16, 0, 0) to the origin.
    const M_Vector3d u = M_Vector3d(space.basis[0]).normalize() * unit,
                     v = M_Vector3d(space.basis[1]).normalize() * unit;
    const M_Vector3d ways[] = {-u, u, -v, v};
    space.origin += ways[m_direction];
    KV_setMapping(polygon, space, beginChange(this));
    return KV_DOCUMENT_CHANGED;
}
