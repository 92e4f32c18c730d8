/*
 * Takes back what commands did to materials and categories. A record is filled while its command
 * runs, before or during the change, and undo() works from the names, orders and pointers kept
 * then. Materials are held by pointer, so they must outlive the records that name them; deleted
 * ones belong to their record and pass to the controller if it ends without an undo. Where a
 * category is no longer found by name, the materials are left as they are.
 */
#include "kavro/edits/MaterialUndo.h"

#include "kavro/edits/MaterialController.h"
#include "kavro/framework/KavroDoc.h"
#include "outside/commonstore/Records.h"
#include "scenedoc/entities/KavroLevel.h"

#include <algorithm>
#include <iterator>
#include <utility>

static MFC_KavroDoc& openDocument() { return *MFC_KavroDoc::getActive(); }

static KV_MaterialsCategory* findCategory(const CString& name) {
    return openDocument().accessMaterials()->find(name);
}

// The designer sees what has come back; null shows the default category.
static void showCategory(KV_MaterialsCategory* category) {
    if (KV_MaterialController* const controller = openDocument().getMaterialController())
        controller->setCurrentCategory(category);
}

// ------------------------------------------------------------------------------------------------ categories

void KV_AddMaterialCategoryUndo::undo() {
    if (KV_MaterialsCategory* const found = findCategory(category))
        openDocument().accessMaterials()->removeCategory(found);
    showCategory(nullptr);
    destroy();
}

void KV_RemoveCategoryUndo::remove(KV_MaterialsCategory* category) {
    KV_MaterialWrapper& materials = *openDocument().accessMaterials();
    m_category = category->name();
    // Counted before the removal, while the category is still in the list: the third one gets 2.
    m_place =
        static_cast<int>(std::distance(materials.categories().begin(), materials.categories().at(*category)));
    materials.removeCategory(category);
}

void KV_RemoveCategoryUndo::undo() {
    KV_MaterialWrapper& materials = *openDocument().accessMaterials();
    KV_MaterialsCategory* const category = materials.addCategory(m_category);
    auto& all = materials.categories();
    // Counts on addCategory() having put it last. With five categories again and place 2, 2 < 4
    // moves it in front of the one now third; a former last one has place 4 and stays.
    if (m_place < all.count() - 1) all.take(std::next(all.begin(), m_place), all, all.at(*category));
    showCategory(category);
    destroy();
}

// ------------------------------------------------------------------------------------------------- materials

KV_AddMaterialUndo* createAddMaterialUndo() { return R_new<KV_AddMaterialUndo>(); }

void KV_AddMaterialUndo::undo() {
    KV_MaterialsCategory* const found = findCategory(category);
    if (found && !materials.empty()) {
        for (KV_Material* material : materials) {
            if (KV_MaterialController* const controller = openDocument().getMaterialController())
                controller->forgetMarks(material);
            found->remove(material, true);
        }
        showCategory(found);
    }
    destroy();
}

// Only materials that were not put back are still here, because undo() empties the list when it
// returns them.
KV_DeleteMaterialUndo::~KV_DeleteMaterialUndo() {
    for (KV_Material* material : m_materials) m_controller->keepDeleted(material);
}

void KV_DeleteMaterialUndo::remove(KV_Material* material) {
    KV_MaterialsCategory& category = *material->getParent();
    // Name and order are taken at the first call, while the category is still whole, so further
    // materials must come from the same one. Removing B and then C from A, B, C keeps the order A,
    // B, C.
    if (m_materials.empty()) {
        m_category = category.name();
        m_order = category.accessList();
    }
    m_controller = openDocument().getMaterialController();
    // Comes before the removal below, since the controller finds its marks only on materials that
    // have a parent.
    m_controller->forgetMarks(material);
    m_materials.push_back(material);
    category.remove(material, false);
}

void KV_DeleteMaterialUndo::undo() {
    if (KV_MaterialsCategory* const category = findCategory(m_category)) {
        // The exchange leaves the member empty, so that the destructor does not hand materials
        // over that are in the document again.
        for (KV_Material* material : std::exchange(m_materials, {})) category->add(material);
        // They were added in the order of their removal; this brings each back to its old place.
        category->setOrder(m_order);
        showCategory(category);
    }
    destroy();
}

static bool isDrawn(const KV_Material& material) {
    const X_SharedDBSurfaceMaterial* const surface = material.getX_SharedDBSurfaceMaterial();
    // A material without a surface counts as drawn.
    return !surface || surface->drawPolygons();
}

// The category says whether the game draws it, which the display filter asks when a mesh is built.
static void moveInto(KV_MaterialsCategory& category, KV_Material* material) {
    const bool wasDrawn = isDrawn(*material);
    category.moveMaterial(material);
    // Only a changed answer calls for new mapping; a move between two categories that are both
    // drawn does not.
    if (isDrawn(*material) != wasDrawn) openDocument().accessLevel()->invalidateMapping();
}

void KV_MoveMaterialUndo::move(KV_Material* material, KV_MaterialsCategory* target) {
    const KV_MaterialsCategory& source = *material->getParent();
    if (m_moves.empty()) {
        m_source = source.name();
        m_order = source.accessList();
    }
    // The name is saved before the move, which may change it.
    m_moves.push_back({material, material->name()});
    moveInto(*target, material);
}

void KV_MoveMaterialUndo::undo() {
    if (KV_MaterialsCategory* const source = findCategory(m_source)) {
        for (const Move& move : m_moves) {
            moveInto(*source, move.material);
            // Comes after the move back, which could itself rename. One that went from "Rock" to
            // "Rock 2" is "Rock" again, and one that kept its name is not touched.
            if (move.material->name() != move.oldName) move.material->editName() = move.oldName;
        }
        source->setOrder(m_order);
        showCategory(source);
    }
    destroy();
}

void KV_ChangeMaterialNameUndo::undo() {
    m_material->editName() = m_oldName;
    destroy();
}

// --------------------------------------------------------------------------------------------------- tilings

KV_SetMaterialDefaultUVUndo* KV_SetMaterialDefaultUVUndo::create(int kind, KV_Material* material) {
    KV_SetMaterialDefaultUVUndo* const record = create(kind);
    record->material = material;
    if (kind == DetailScale)
        record->first = material->getDetailScale();
    else
        material->getTiles(record->first, record->second, kind == DiffuseTiling);
    return record;
}

void KV_SetMaterialDefaultUVUndo::undo() {
    // A record made from the kind alone has no material until its maker sets one; undoing it then
    // changes nothing.
    if (material && m_kind == DetailScale) material->setDetailScale(first);
    if (material && m_kind != DetailScale) material->setTiles(first, second, m_kind == DiffuseTiling);
    destroy();
}
