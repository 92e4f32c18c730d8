/*
 * Runs commands on the materials chosen in the open document: two hand a single material to the
 * controller, one puts scalings back to their default, and one attaches a light texture read from
 * a file. The execute methods use the active document and its controller without a null test, so
 * they count on canExecute having returned true beforehand. Of these, the scaling reset is the one
 * that pushes undo records.
 */
#include "kavro/commands/materials/ChosenMaterialCommands.h"

#include "kavro/commands/materials/ChosenMaterials.h"
#include "kavro/edits/MaterialUndo.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/properties/MaterialTextures.h"
#include "platform/services/DiskPath.h"
#include "platform/windows/Dialog.h"
#include "platform/windows/FileDialog.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/materials/TextureList.h"

#include <array>

// The order of the tests matters: KV_hasChosenMaterials is false without a document, which keeps a
// null controller from being dereferenced. With two materials chosen the answer is false as well.
static bool hasOneChosenMaterial() {
    return KV_hasChosenMaterials() && KV_openMaterials()->getSelectedMaterialCount() == 1;
}

bool KV_LocateMaterialCommand::canExecute() {
    if (!hasOneChosenMaterial()) return false;
    KV_MaterialController& controller = *KV_openMaterials();
    m_shortHelp = controller.getFirstSelectedMaterial() == controller.getLocatedMaterial()
                      ? "Remove location aid"
                      : "Locate polygons";
    return true;
}

KV_CommandResult KV_LocateMaterialCommand::execute(KV_CommandParams*) {
    KV_openMaterials()->setLocatedMaterial(KV_openMaterials()->getFirstSelectedMaterial());
    return KV_DONE;
}

bool KV_MemorizeMaterialCommand::canExecute() { return hasOneChosenMaterial(); }

KV_CommandResult KV_MemorizeMaterialCommand::execute(KV_CommandParams*) {
    KV_openMaterials()->setMemorizedMaterial(KV_openMaterials()->getFirstSelectedMaterial());
    return KV_DONE;
}

// Takes a snapshot for comparison: slots 0 and 1 receive the pair that getTiles gives for true,
// slots 2 and 3 the pair for false.
static std::array<double, 4> tilingsOf(const KV_Material& material) {
    std::array<double, 4> tilings;
    material.getTiles(tilings[0], tilings[1], true);
    material.getTiles(tilings[2], tilings[3], false);
    return tilings;
}

bool KV_ResetScalingCommand::canExecute() { return KV_hasChosenMaterials(); }

KV_CommandResult KV_ResetScalingCommand::execute(KV_CommandParams*) {
    using Tiling = KV_SetMaterialDefaultUVUndo;
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    const int defaultScale = static_cast<int>(document.getPreferences()->getDefaultUVScale());
    bool changed = false;
    // Spans the records of the whole loop. Each material pushes two, so three chosen materials put
    // six records into this one step.
    KV_UndoScope step(document.getUndoStack(), this);
    for (KV_Material* material : KV_chosenMaterials()) {
        const std::array before = tilingsOf(*material);
        // Both records must be made before the scale is touched; made afterwards, they could only
        // see the new values.
        for (const int kind : {Tiling::DiffuseTiling, Tiling::LightTiling})
            document.getUndoStack()->push(Tiling::create(kind, material));
        material->setDefaultScale(defaultScale); // files do not hold it
        material->resetScalings();
        // One material with other tilings is enough. The short circuit skips just the comparison,
        // so later materials are still reset. Going from 4, 4, 1, 1 to 1, 1, 1, 1 counts as a
        // change; if every snapshot stays equal, the step is cancelled below.
        changed = changed || tilingsOf(*material) != before;
    }
    if (!changed) step.cancel();
    return changed ? KV_DOCUMENT_CHANGED : KV_NOT_EXECUTED;
}

bool KV_AddLightLayerCommand::canExecute() { return KV_hasChosenMaterials(); }

KV_CommandResult KV_AddLightLayerCommand::execute(KV_CommandParams*) {
    CFileDialog dialog(TRUE, nullptr, nullptr, OFN_HIDEREADONLY | OFN_FILEMUSTEXIST | OFN_EXPLORER,
                       KV_pictureFilter, MFC_MainFrame::getInstance());
    dialog.m_ofn.lpstrTitle = "Select light layer image for material";
    if (dialog.DoModal() != IDOK) return KV_NOT_EXECUTED;
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_TextureList& textures = *document.accessTextures();
    const CString path = dialog.GetPathName();
    // The picture is loaded before any material is touched, so a failure leaves them as they were
    // and ends with a warning.
    if (!textures.add(path, false)) {
        KV_OutputWindowController::instance().warning("Couldn't load the picture " +
                                                      platform::shownName(path));
        return KV_NOT_EXECUTED;
    }
    for (KV_Material* material : KV_chosenMaterials()) {
        material->setDefaultScale(static_cast<int>(document.getPreferences()->getDefaultUVScale()));
        material->setLightTexture(textures.get(path));
    }
    document.accessLevel()->invalidateMapping();
    return KV_DOCUMENT_CHANGED;
}
