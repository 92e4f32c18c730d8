/*
 * Holds what it takes to undo a move of the selection: a shared list of saved transforms, which is
 * filled from outside, and in pivot-only mode a geometry record for each selected mesh. The
 * constructor reads the selection and the settings, so it has to run before the operation changes
 * anything. push() hands the finished record to the stack, and continues() tells whether a later
 * command may go on with it.
 */
#include "kavro/edits/ObjectMoveUndo.h"

#include "kavro/edits/MeshChangeUndo.h"
#include "kavro/framework/Command.h"
#include "kavro/framework/EditSettings.h"
#include "kavro/framework/KavroDoc.h"
#include "scenedoc/entities/LevelEntityMesh.h"

#include <algorithm>
#include <typeinfo>
#include <utility>

KV_ObjectMoveUndo* KV_ObjectMoveUndo::create(KV_Command* command) {
    return R_new<KV_ObjectMoveUndo>(command);
}

KV_ObjectMoveUndo::KV_ObjectMoveUndo(KV_Command* command)
    : KV_UndoOperation(command), m_saved(std::make_shared<KV_SavedTransforms>()),
      m_pivotOnly(KV_EditSettings::instance().getEditPivotOnly()),
      m_animates(KV_EditSettings::instance().getAnimate()) {
    const KV_EntityList& selected = MFC_KavroDoc::getActive()->accessSelection()->getEntities();
    m_selected.assign(selected.begin(), selected.end());
    if (!m_pivotOnly) return;
    for (KV_LevelEntity* entity : selected)
        if (auto* const mesh = dynamic_cast<KV_LevelEntityMesh*>(entity))
            m_meshes.push_back(createMeshChangeUndo(mesh));
}

KV_ObjectMoveUndo::~KV_ObjectMoveUndo() {
    // undo() leaves this list empty, so what is destroyed here was not played back.
    for (KV_MeshChangeUndo* mesh : m_meshes) mesh->destroy();
}

void KV_ObjectMoveUndo::undo() {
    for (KV_MeshChangeUndo* mesh : std::exchange(m_meshes, {})) mesh->undo();
    for (const KV_SavedTransform& saved : *m_saved) saved.restore();
    destroy();
}

void KV_ObjectMoveUndo::push(KV_ObjectMoveUndo* undo) {
    KV_UndoStack* const undoStack = MFC_KavroDoc::getActive()->getUndoStack();
    const KV_UndoScope step(undoStack, undo->command);
    undoStack->pushSelectionUndo();
    undoStack->push(undo);
}

bool KV_ObjectMoveUndo::continues(const KV_Command* next) const {
    const KV_EditSettings& settings = KV_EditSettings::instance();
    // Two command objects match when their classes do. The selection must hold the same entities
    // in the same order.
    return command && typeid(*command) == typeid(*next) && m_pivotOnly == settings.getEditPivotOnly() &&
           m_animates == settings.getAnimate() &&
           std::ranges::equal(m_selected, MFC_KavroDoc::getActive()->accessSelection()->getEntities());
}
