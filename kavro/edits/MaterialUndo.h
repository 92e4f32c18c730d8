#pragma once

#include "kavro/framework/UndoStack.h"
#include "platform/mfc/String.h"

#include <vector>

class KV_Material;

// A category that a command has added to the document, found again by its name.
class KV_AddMaterialCategoryUndo : public KV_UndoOperation {
public:
    static KV_AddMaterialCategoryUndo* create() { return R_new<KV_AddMaterialCategoryUndo>(); }
    void undo() override;

    CString category;
};

// Materials that a command has added to a category.
class KV_AddMaterialUndo : public KV_UndoOperation {
public:
    void undo() override;

    CString category;
    std::vector<KV_Material*> materials;
};

KV_AddMaterialUndo* createAddMaterialUndo();
