#pragma once

#include "kavro/framework/UndoStack.h"
#include "platform/mfc/String.h"
#include "scenedoc/materials/MaterialsCategory.h"

#include <vector>

class KV_MaterialController;

// Records of what commands do to materials and their categories. A category is found again by its name.

// A category that a command has added to the document.
class KV_AddMaterialCategoryUndo : public KV_UndoOperation {
public:
    static KV_AddMaterialCategoryUndo* create() { return R_new<KV_AddMaterialCategoryUndo>(); }
    void undo() override;

    CString category;
};

// One without materials that a command takes out of the document.
class KV_RemoveCategoryUndo : public KV_UndoOperation {
public:
    static KV_RemoveCategoryUndo* create() { return R_new<KV_RemoveCategoryUndo>(); }
    void remove(KV_MaterialsCategory* category);
    void undo() override;

private:
    CString m_category;
    int m_place = 0; // among the document's categories
};

// Materials that a command has added to a category.
class KV_AddMaterialUndo : public KV_UndoOperation {
public:
    void undo() override;

    CString category;
    std::vector<KV_Material*> materials;
};

KV_AddMaterialUndo* createAddMaterialUndo();

// Materials that a command takes out of one category. The record owns them until it is undone.
class KV_DeleteMaterialUndo : public KV_UndoOperation {
public:
    static KV_DeleteMaterialUndo* create() { return R_new<KV_DeleteMaterialUndo>(); }
    ~KV_DeleteMaterialUndo() override;
    void remove(KV_Material* material);
    void undo() override;

private:
    KV_MaterialController* m_controller = nullptr; // outlives the record, when the document closes too
    CString m_category;
    KV_MaterialList m_order; // of the category before
    std::vector<KV_Material*> m_materials;
};

// Materials that a command moves out of one category into others, where they may get new names.
class KV_MoveMaterialUndo : public KV_UndoOperation {
public:
    static KV_MoveMaterialUndo* create() { return R_new<KV_MoveMaterialUndo>(); }
    void move(KV_Material* material, KV_MaterialsCategory* target);
    void undo() override;

private:
    struct Move {
        KV_Material* material;
        CString oldName;
    };
    CString m_source;
    KV_MaterialList m_order; // of the source before
    std::vector<Move> m_moves;
};

class KV_ChangeMaterialNameUndo : public KV_UndoOperation {
public:
    explicit KV_ChangeMaterialNameUndo(KV_Material* material)
        : m_material(material), m_oldName(material->name()) {}
    void undo() override;

private:
    KV_Material* m_material;
    CString m_oldName;
};

// How a material lays its textures on, before a command changes that.
class KV_SetMaterialDefaultUVUndo : public KV_UndoOperation {
public:
    enum Kind { DiffuseTiling, LightTiling, DetailScale }; // of the last one only `first` counts

    explicit KV_SetMaterialDefaultUVUndo(int kind) : m_kind(kind) {}
    static KV_SetMaterialDefaultUVUndo* create(int kind) { return R_new<KV_SetMaterialDefaultUVUndo>(kind); }
    // With the values that the material has now.
    static KV_SetMaterialDefaultUVUndo* create(int kind, KV_Material* material);
    void undo() override;

    KV_Material* material = nullptr;
    double first = 0, second = 0;

private:
    int m_kind;
};
