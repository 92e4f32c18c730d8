/*
 * Keeps the selected, located and memorized materials of one document and the name of the category
 * in view. The selection lives in two lists that run in step, one of pointers and one of
 * references, and in a set for quick lookup; the three change together. The getters first pass
 * through livingMaterials(), which drops what has left the document. A category name that finds
 * nothing leads to the default category.
 */
#include "kavro/edits/MaterialController.h"

#include "kavro/framework/DisplayFilter.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/rendering/RenderingContext.h"

#include <algorithm>

KV_MaterialController::KV_MaterialController(MFC_KavroDoc& document) : m_document(document) {
    m_document.addDocObserver(this);
}

KV_MaterialController::~KV_MaterialController() { m_document.removeDocObserver(this); }

// Walks both lists in step. The reference tells whether a material is still there; the plain
// pointer beside it serves as a key alone, as its object may be gone. With A, B and C selected and
// B out of the document, B leaves all three containers and A, C remain.
const KV_MaterialList& KV_MaterialController::livingMaterials() {
    auto reference = m_references.begin();
    for (auto at = m_selected.begin(); at != m_selected.end();) {
        const bool stays = inDocument(*reference);
        if (!stays) m_known.erase(*at);
        reference = stays ? std::next(reference) : m_references.erase(reference);
        at = stays ? std::next(at) : m_selected.erase(at);
    }
    return m_selected;
}

void KV_MaterialController::selectMaterial(KV_Material* material) {
    // One that is known may have died, and this one stand in its place.
    if (!material || (m_known.count(material) && (livingMaterials(), m_known.count(material)))) return;
    m_selected.push_back(material);
    m_references.emplace_back(material);
    m_known.insert(material);
}

void KV_MaterialController::deselectMaterial(KV_Material* material) {
    if (!m_known.erase(material)) return;
    const auto at = std::find(m_selected.begin(), m_selected.end(), material);
    // The place in one list gives the place in the other: the third material has distance 2. This
    // comes before the erase below, which makes `at` invalid.
    m_references.erase(std::next(m_references.begin(), std::distance(m_selected.begin(), at)));
    m_selected.erase(at);
}

void KV_MaterialController::clearSelectedMaterials() {
    m_selected.clear();
    m_references.clear();
    m_known.clear();
}

KV_Material* KV_MaterialController::getFirstSelectedMaterial() {
    const KV_MaterialList& selected = livingMaterials();
    return selected.empty() ? nullptr : selected.front();
}

KV_Material* KV_MaterialController::getMaterialForNewFaces() {
    KV_Material* const selected = getFirstSelectedMaterial();
    return selected ? selected : getDefaultCategory()->getFirstMaterial();
}

KV_MaterialsCategory* KV_MaterialController::getCurrentCategory() {
    KV_MaterialsCategory* category = m_document.accessMaterials()->find(m_category);
    if (!category) category = getDefaultCategory();
    // An empty category gives null here, which selectMaterial() ignores, so the selection stays
    // empty.
    if (!getFirstSelectedMaterial()) selectMaterial(category->getFirstMaterial());
    return category;
}

void KV_MaterialController::setCurrentCategory(KV_MaterialsCategory* category) {
    m_category = category ? category->name() : CString();
    // Has to come before getCurrentCategory(), which selects a first material only when nothing is
    // selected.
    clearSelectedMaterials();
    if (category) getCurrentCategory();
}

KV_MaterialsCategory* KV_MaterialController::addCategory(const CString& name) {
    KV_MaterialsCategory* const category = m_document.accessMaterials()->addCategory(name);
    setCurrentCategory(category);
    return category;
}

KV_MaterialsCategory* KV_MaterialController::getDefaultCategory() {
    KV_MaterialWrapper& materials = *m_document.accessMaterials();
    KV_MaterialsCategory* const category = materials.addCategory("Default");
    if (category->hasMaterials()) return category;
    KV_Material* const material = category->add(m_document.getPreferences()->getDefaultUVScale());
    material->editName() = "Default";
    return category;
}

KV_Material* KV_MaterialController::getDefaultMaterial() {
    return m_document.accessMaterials()->getDefaultMaterial();
}

void KV_MaterialController::setLocatedMaterial(KV_Material* material) {
    KV_Material* const former = getLocatedMaterial();
    if (former) former->setLocated(false);
    // Works as a switch: A after A leaves null and A unmarked, B after A unmarks A and marks B.
    m_located = material == former ? nullptr : material;
    if (m_located) m_located->setLocated(true);
    if (KV_RenderingContext* const context = m_document.getRenderingContext()) {
        context->markMaterialUsers(m_located);
        context->requestFrame();
    }
    if (m_located) MFC_DisplayFilterDlg::instance().show(&KV_DisplayFilter::LocatorIcons);
    refreshView();
}

// To be called while the material still has its category. Without a parent it no longer counts as
// located, and its flag would stay set.
void KV_MaterialController::forgetMarks(const KV_Material* material) {
    if (material == getMemorizedMaterial()) setMemorizedMaterial(nullptr);
    if (material == getLocatedMaterial()) setLocatedMaterial(nullptr);
}

void KV_MaterialController::keepDeleted(KV_Material* material) {
    // The properties of a blank material replace its own, while the object keeps its address for
    // those who still point to it.
    material->copyProperties(std::make_unique<KV_Material>().get());
    m_deleted.emplace_back(material);
}

void KV_MaterialController::refreshView() {
    if (onRefresh) onRefresh();
}

void KV_MaterialController::documentUpdatedNotification(KV_DocObserver*) { refreshView(); }
