#pragma once

#include "kavro/framework/UndoStack.h"
#include "scenedoc/entities/Reference.h"

class KV_LevelEntity;

// What was selected when the record was made. One that a tool keeps for itself may outlive what it names.
class KV_SelectionUndo : public KV_UndoOperation {
public:
    KV_SelectionUndo();
    void undo() override;

private:
    std::vector<KV_Reference<KV_LevelEntity>> m_entities; // in the selection's order
};

KV_SelectionUndo* createSelectionUndo();
