/*
 * Gives the commands one way to reach the material controller of the active document and the
 * materials chosen in it.
 */
#include "kavro/commands/materials/ChosenMaterials.h"

#include "kavro/framework/KavroDoc.h"

KV_MaterialController* KV_openMaterials() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document ? document->getMaterialController() : nullptr;
}

bool KV_hasChosenMaterials() {
    KV_MaterialController* const controller = KV_openMaterials();
    return controller && controller->getCurrentCategory()->hasMaterials() &&
           controller->getSelectedMaterialCount() > 0;
}

// Needs an open document, as the controller is used without a null test. The result is a separate
// list of pointers, empty if nothing is chosen.
std::vector<KV_Material*> KV_chosenMaterials() {
    std::vector<KV_Material*> materials;
    for (KV_MatIterator at = KV_openMaterials()->getSelectedMaterials(); !at.end(); ++at)
        materials.push_back(*at);
    return materials;
}
