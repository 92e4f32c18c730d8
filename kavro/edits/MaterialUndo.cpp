#include "kavro/edits/MaterialUndo.h"

#include "kavro/framework/KavroDoc.h"

KV_AddMaterialUndo* createAddMaterialUndo() { return R_new<KV_AddMaterialUndo>(); }

void KV_AddMaterialCategoryUndo::undo() {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    if (KV_MaterialsCategory* const found = document.accessMaterials()->find(category))
        document.accessMaterials()->removeCategory(found);
    document.notifyDocObservers(nullptr); // who shows materials lets go of those that are gone
    destroy();
}

void KV_AddMaterialUndo::undo() {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    if (KV_MaterialsCategory* const found = document.accessMaterials()->find(category))
        for (KV_Material* material : materials) found->remove(material, true);
    document.notifyDocObservers(nullptr);
    destroy();
}
