#include "kavro/edits/MaterialController.h"

#include "kavro/framework/KavroApp.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/rendering/RenderingContext.h"

#include <algorithm>

KV_MaterialController::KV_MaterialController(MFC_KavroDoc& document) : m_document(document) {
    m_document.addDocObserver(this);
}

KV_MaterialController::~KV_MaterialController() { m_document.removeDocObserver(this); }

const KV_MaterialList& KV_MaterialController::livingMaterials() {
    auto reference = m_references.begin();
    for (auto at = m_selected.begin(); at != m_selected.end();) {
        const bool stays = inDocument(*reference);
        reference = stays ? std::next(reference) : m_references.erase(reference);
        at = stays ? std::next(at) : m_selected.erase(at);
    }
    return m_selected;
}

void KV_MaterialController::selectMaterial(KV_Material* material) {
    const KV_MaterialList& selected = livingMaterials();
    if (!material || std::find(selected.begin(), selected.end(), material) != selected.end()) return;
    m_selected.push_back(material);
    m_references.emplace_back(material);
}

void KV_MaterialController::clearSelectedMaterials() {
    m_selected.clear();
    m_references.clear();
}

KV_Material* KV_MaterialController::getFirstSelectedMaterial() {
    const KV_MaterialList& selected = livingMaterials();
    return selected.empty() ? nullptr : selected.front();
}

KV_MaterialsCategory* KV_MaterialController::getCurrentCategory() {
    KV_MaterialsCategory* category = m_document.accessMaterials()->find(m_category);
    if (!category) category = getDefaultCategory();
    if (!getFirstSelectedMaterial()) selectMaterial(category->getFirstMaterial());
    return category;
}

void KV_MaterialController::setCurrentCategory(KV_MaterialsCategory* category) {
    m_category = category ? category->name() : CString();
    clearSelectedMaterials();
    getCurrentCategory();
}

KV_MaterialsCategory* KV_MaterialController::addCategory(const CString& name) {
    KV_MaterialsCategory* const category = m_document.accessMaterials()->addCategory(name);
    setCurrentCategory(category);
    return category;
}

KV_MaterialsCategory* KV_MaterialController::getDefaultCategory() {
    KV_MaterialWrapper& materials = *m_document.accessMaterials();
    if (KV_MaterialsCategory* const category = materials.find("Default")) return category;
    KV_MaterialsCategory* const category = materials.addCategory("Default");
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
    m_located = material == former ? nullptr : material;
    if (m_located) m_located->setLocated(true);
    if (KV_RenderingContext* const context = m_document.getRenderingContext()) {
        context->markMaterialUsers(m_located);
        context->requestFrame();
    }
    refreshView();
}

void KV_MaterialController::refreshView() {
    if (onRefresh) onRefresh();
}

void KV_MaterialController::documentUpdatedNotification(KV_DocObserver*) {
    const MFC_KavroApp* const app = MFC_KavroApp::getInstance();
    if (!app || !app->isMaterialUpdatesSuspended()) refreshView();
}
