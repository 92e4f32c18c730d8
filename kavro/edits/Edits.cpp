/*
 * Hands over two factories, for the material controller and the prefab state; only the first one
 * needs the document.
 */
#include "kavro/edits/Edits.h"

#include "kavro/edits/MaterialController.h"
#include "kavro/edits/PrefabUpdater.h"
#include "kavro/framework/Contributions.h"

void KV_addEdits(KV_Contributions& contributions) {
    contributions.makeMaterialController = [](MFC_KavroDoc* document) {
        return std::make_shared<KV_MaterialController>(*document);
    };
    contributions.makePrefabState = [](MFC_KavroDoc*) { return std::make_shared<KV_PrefabUpdater>(); };
}
