#pragma once

#include "scenedoc/document/HostInterfaces.h"
#include "scenedoc/materials/MaterialWrapper.h"

#include <functional>
#include <memory>
#include <unordered_set>
#include <vector>

// Which materials of a document the designer works with. Whoever asks is never given one that has left the
// document, even if an undo record still keeps it.
class KV_MaterialController : public KV_DocObserver {
public:
    explicit KV_MaterialController(MFC_KavroDoc& document);
    ~KV_MaterialController() override;

    // --- selected, in order, each once
    void selectMaterial(KV_Material* material);
    void deselectMaterial(KV_Material* material);
    void clearSelectedMaterials();
    KV_MatIterator getSelectedMaterials() { return KV_MatIterator(livingMaterials()); }
    int getSelectedMaterialCount() { return int(livingMaterials().size()); }
    KV_Material* getFirstSelectedMaterial(); // or null
    // What tools paint the faces that they make with: that one, or the default material. A face without any
    // is a hole in the game, and another one when the level is opened again.
    KV_Material* getMaterialForNewFaces();

    // --- the category that the pane shows
    KV_MaterialsCategory* getCurrentCategory(); // selects its first material if none is
    void
    setCurrentCategory(KV_MaterialsCategory* category);     // selects its first material alone; null: default
    KV_MaterialsCategory* addCategory(const CString& name); // makes it the current one
    KV_MaterialsCategory* getDefaultCategory();             // made if missing, with a material
    KV_Material* getDefaultMaterial(); // the first one of that category as it stands, or null

    // --- marks
    KV_Material* getMemorizedMaterial() const { return inDocument(m_memorized); }
    void setMemorizedMaterial(KV_Material* material) { m_memorized = material; }
    KV_Material* getLocatedMaterial() const { return inDocument(m_located); }
    void setLocatedMaterial(KV_Material* material); // null, or the same again, takes the mark away
    void forgetMarks(const KV_Material* material);  // of one that leaves the document

    // Takes over what has been deleted for good. It lives on without its textures until the document closes:
    // older undo records count it among the materials of a mesh.
    void keepDeleted(KV_Material* material);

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
    KV_MaterialList m_selected;                        // an iterator over it stays valid while others leave
    std::list<KV_Reference<KV_Material>> m_references; // the same ones, or null
    std::unordered_set<const KV_Material*> m_known;    // as in m_selected
    KV_Reference<KV_Material> m_memorized, m_located;
    std::vector<std::unique_ptr<KV_Material>> m_deleted;
    CString m_category;
};
