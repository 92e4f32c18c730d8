#pragma once

#include "scenedoc/document/HostInterfaces.h"
#include "scenedoc/materials/MaterialWrapper.h"

#include <functional>

// Which materials of a document the designer works with. Whoever asks is never given one that has left the
// document, even if an undo record still keeps it.
class KV_MaterialController : public KV_DocObserver {
public:
    explicit KV_MaterialController(MFC_KavroDoc& document);
    ~KV_MaterialController() override;

    // --- selected, in order, each once
    void selectMaterial(KV_Material* material);
    void clearSelectedMaterials();
    KV_MatIterator getSelectedMaterials() { return KV_MatIterator(livingMaterials()); }
    int getSelectedMaterialCount() { return int(livingMaterials().size()); }
    KV_Material* getFirstSelectedMaterial(); // or null

    // --- the category that the pane shows
    KV_MaterialsCategory* getCurrentCategory(); // selects its first material if none is
    void setCurrentCategory(KV_MaterialsCategory* category); // selects its first material alone
    KV_MaterialsCategory* addCategory(const CString& name);  // makes it the current one
    KV_MaterialsCategory* getDefaultCategory();              // made if missing, with a material
    KV_Material* getDefaultMaterial(); // the first one of that category as it stands, or null

    // --- marks
    KV_Material* getMemorizedMaterial() const { return inDocument(m_memorized); }
    void setMemorizedMaterial(KV_Material* material) { m_memorized = material; }
    KV_Material* getLocatedMaterial() const { return inDocument(m_located); }
    void setLocatedMaterial(KV_Material* material); // null, or the same again, takes the mark away

    // Fills the pane anew.
    void refreshView();
    std::function<void()> onRefresh; // the pane's own

    void documentChangedNotification(MFC_KavroDoc*, KV_Document*, KV_DocObserver*) override { refreshView(); }
    void documentUpdatedNotification(KV_DocObserver*) override;

private:
    static KV_Material* inDocument(KV_Material* material) {
        return material && material->getParent() ? material : nullptr;
    }
    const KV_MaterialList& livingMaterials();

    MFC_KavroDoc& m_document;
    KV_MaterialList m_selected; // an iterator over it stays valid while others leave
    std::list<KV_Reference<KV_Material>> m_references; // the same ones, or null
    KV_Reference<KV_Material> m_memorized, m_located;
    CString m_category;
};
