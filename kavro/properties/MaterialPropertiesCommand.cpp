/*
 * Opens the sheet of materials, either for those selected in the pane or for the one on the active
 * polygon. The sheet reads its materials from the controller's selection, so in polygon mode the
 * command first makes the polygon's material the selection. canExecute has to agree before execute
 * runs, which uses the active document without asking again.
 */
#include "kavro/properties/MaterialPropertiesCommand.h"

#include "kavro/edits/MaterialController.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/properties/MaterialPropertiesUndo.h"
#include "scenedoc/geometry/Mesh.h"

// Null stands for no polygon at all as well as for exit polygons and those of triggers.
static KV_Material* materialUnderMouse(const MFC_KavroDoc& document) {
    const KV_Polygon* polygon = document.getActivePolygon();
    if (!polygon) polygon = document.getActiveSecondaryPolygon();
    return polygon && !polygon->isExitPolygon() && !polygon->getParent()->isTrigger() ? polygon->getMaterial()
                                                                                      : nullptr;
}

bool KV_MaterialPropertiesCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    KV_MaterialController* const controller = document ? document->getMaterialController() : nullptr;
    if (!controller) return false;
    if (m_fromPolygon) return materialUnderMouse(*document) != nullptr;
    return controller->getCurrentCategory()->hasMaterials() && controller->getSelectedMaterialCount() > 0;
}

KV_CommandResult KV_MaterialPropertiesCommand::execute(KV_CommandParams*) {
    const MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_Material* const material = m_fromPolygon ? materialUnderMouse(document) : nullptr;
    // A viewer that cannot finish stops the command here, before the selection is touched.
    if (!m_viewer.finish()) return KV_NOT_EXECUTED;
    if (material) {
        KV_MaterialController& controller = *document.getMaterialController();
        controller.setCurrentCategory(material->getParent()); // the pane shows what the sheet is about
        controller.clearSelectedMaterials();
        controller.selectMaterial(material);
        controller.refreshView();
    }
    // applyOptions casts the viewer's record to this very type and takes the command from it.
    m_viewer.setUndoRecord(R_new<KV_MaterialPropertiesUndo>(this));
    m_viewer.show(m_sheet, false);
    return KV_DONE; // what is applied will change the level
}
