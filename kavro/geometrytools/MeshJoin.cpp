/*
 * Merges one level mesh into another. A check that may refuse or ask the user comes first, and
 * nothing is changed before it has passed. Then the surviving mesh takes in the other one and its
 * children, and the other leaves the tree. All undo records are pushed within one scope, so the
 * join counts as a single step.
 */
#include "kavro/geometrytools/MeshJoin.h"

#include "kavro/edits/EntityUndo.h"
#include "kavro/edits/MeshChangeUndo.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/geometrytools/MeshRim.h"
#include "platform/mfc/MessageBox.h"
#include "scenedoc/entities/LevelEntityMesh.h"

static bool isSpecial(const KV_LevelEntityMesh& mesh) { return mesh.isDynamic() || mesh.isTrigger(); }

static bool mayJoin(const KV_LevelEntityMesh& first, const KV_LevelEntityMesh& second) {
    const char* refusal = nullptr;
    if (second.isRoom() || first.isRoom())
        refusal = "Join: Cannot join rooms!";
    else if (second.isParent(&first))
        refusal = "Join: First mesh cannot be the second's parent!";
    if (refusal) {
        AfxMessageBox(refusal);
        return false;
    }
    // With at most one special mesh, that one becomes the target in joinMeshes and there is
    // nothing to ask. With two, the first is kept, which is why the question speaks of the second.
    if (!isSpecial(first) || !isSpecial(second)) return true;
    return AfxMessageBox(second.isDynamic()
                             ? "Join: Both objects are of type dynamic or trigger.\n"
                               "The FSM and animations in the second mesh will be lost! Continue?"
                             : "Join: Both objects are of type dynamic or trigger.\n"
                               "The trigger properties of the second mesh will be lost! Continue?",
                         MB_YESNO) == IDYES;
}

bool joinMeshes(KV_LevelEntityMesh* first, KV_LevelEntityMesh* second, KV_Command* command) {
    if (first == second || !mayJoin(*first, *second)) return false;
    // One that moves in the game, or triggers something there, stays what it is.
    KV_LevelEntityMesh *const target = isSpecial(*first) ? first : second, *const source = isSpecial(*first)
                                                                                               ? second
                                                                                               : first;

    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_UndoStack& undoStack = *document.getUndoStack();
    const KV_UndoScope step(&undoStack, command);
    undoStack.pushSelectionUndo();
    document.accessSelection()->clear();
    // Undone from the last one on: exits of others let go of the joined mesh before they find the old one.
    undoStack.push(createMeshChangeUndo(source));
    undoStack.push(createMeshChangeUndo(target));
    KV_LevelEntity* const parent = source->getParent();
    // This happens only when the first mesh is the target, as mayJoin refuses the reverse. The
    // target moves up to the source's parent, or it would leave the tree together with the source.
    if (target->isParent(source)) {
        KV_LevelEntityAddWithUndoFunctor move(command, parent);
        move(target);
    }
    {
        KV_LevelEntityAddWithUndoFunctor moves(command, target);
        // The children go over before the source is removed, so they stay in the level below the
        // target.
        for (KV_LevelEntity* child : source->getChildren()) moves(child);
    }
    target->join(source);
    target->m_bFlipped = KV_looksOutwards(*target); // a pillar in a hall is a part of the hall

    KV_DeleteEntitySelectionUndo* const joined = createDeleteEntitySelectionUndo();
    parent->remove(source);
    joined->addReplaced(source, parent, [=](const E_FSM::Message&) { return target; });
    undoStack.push(joined);
    target->invalidateObject(true);
    document.accessSelection()->add(target);
    return true;
}
