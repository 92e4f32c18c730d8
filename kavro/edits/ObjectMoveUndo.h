#pragma once

#include "kavro/edits/SavedTransform.h"
#include "kavro/framework/UndoStack.h"

#include <memory>

class KV_MeshChangeUndo;

// The selected entities, and the children that stay behind, where they were before an operation moved them.
// KV_SelectionTransformer fills it. Where only pivots move, the geometry of the meshes changes: it is kept
// too.
class KV_ObjectMoveUndo : public KV_UndoOperation {
public:
    static KV_ObjectMoveUndo* create(KV_Command* command);
    explicit KV_ObjectMoveUndo(KV_Command* command);
    ~KV_ObjectMoveUndo() override;
    void undo() override;

    const std::shared_ptr<KV_SavedTransforms>& getSaved() const { return m_saved; }
    // With what was selected before the operation, as one step.
    static void push(KV_ObjectMoveUndo* undo);

    // How far keys have moved the selection so far; the next one goes on from there.
    M_Vector3d offset;
    bool continues(const KV_Command* command) const;

private:
    std::shared_ptr<KV_SavedTransforms> m_saved;
    std::vector<KV_MeshChangeUndo*> m_meshes;
    std::vector<KV_LevelEntity*> m_selected;
    bool m_pivotOnly, m_animates;
};
