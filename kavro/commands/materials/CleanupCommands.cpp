/*
 * Takes materials out of use and out of the document. Replacing visits the level tree, puts the
 * memorized material in place of the chosen ones and records this for undo. Purging empties the
 * undo stack, then goes in a fixed order: unused materials, categories that are empty by then, and
 * textures without references.
 */
#include "kavro/commands/materials/CleanupCommands.h"

#include "kavro/commands/materials/ChosenMaterials.h"
#include "kavro/commands/materials/ReplaceMaterials.h"
#include "kavro/edits/ApplyTextureUndo.h"
#include "kavro/edits/MaterialStep.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/OutputWindow.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/materials/TextureList.h"

bool KV_ReplaceMaterialCommand::canExecute() {
    m_shortHelp.Empty();
    if (!KV_hasChosenMaterials()) return false;
    KV_MaterialController& controller = *KV_openMaterials();
    const KV_Material* const replacement = controller.getMemorizedMaterial();
    // Because the first chosen material differs from the replacement, execute has at least one
    // material left after it erases the replacement from its set.
    if (!replacement || controller.getFirstSelectedMaterial() == replacement) return false;
    m_shortHelp = "Replace with " + replacement->name();
    return true;
}

KV_CommandResult KV_ReplaceMaterialCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_MaterialController& controller = *KV_openMaterials();
    KV_Material* const replacement = controller.getMemorizedMaterial();
    const std::vector<KV_Material*> chosen = KV_chosenMaterials();
    std::set<KV_Material*> materials(chosen.begin(), chosen.end());
    // With A, B and C chosen and B memorized, A and C are replaced. B has to leave the set, or it
    // would be replaced with itself.
    materials.erase(replacement);
    KV_MaterialStep step;
    if (!step.begin(materials, this)) return KV_NOT_EXECUTED;

    auto* const undo = R_new<KV_ApplyTextureUndo>(false);
    document.accessLevel()->visitTree(ReplaceMaterialsFunctor(materials, replacement, *undo, true));
    // The stack gets the record only if the visitor has put something into it; an empty one is
    // destroyed here instead.
    if (undo->getCount() > 0)
        document.getUndoStack()->push(undo);
    else
        undo->destroy();
    step.end();
    document.accessSelection()->clear();
    return KV_DOCUMENT_CHANGED;
}

// ----------------------------------------------------------------------------------------------------- purge

namespace {

int deleteUnusedMaterials(KV_MaterialsCategory& category) {
    KV_MaterialController& controller = *KV_openMaterials();
    const KV_Material* const standard = controller.getDefaultMaterial();
    int count = 0;
    // Walks a copy of the list, because remove takes materials out of the category's own list
    // during the loop.
    for (KV_Material* material : KV_MaterialList(category.accessList())) {
        if (material->getUseCount() > 0 || material == standard) continue;
        // The marks go first, while the material is still in its category and the pointer is good.
        controller.forgetMarks(material);
        category.remove(material, true);
        ++count;
    }
    return count;
}

} // namespace

bool KV_PurgeUnusedMaterialsCommand::canExecute() { return KV_openMaterials() != nullptr; }

KV_CommandResult KV_PurgeUnusedMaterialsCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_MaterialController& controller = *KV_openMaterials();
    KV_TextureList& textures = *document.accessTextures();
    const int texturesBefore = textures.list().count();
    document.getUndoStack()->clear(); // its records refer to what goes now

    int materials = 0, categories = 0;
    auto& all = document.accessMaterials()->categories();
    for (auto at = all.begin(); at != all.end();) {
        // The iterator steps on before the body runs, since removing the category would leave it
        // pointing at an element that is no longer in the list.
        KV_MaterialsCategory& category = *at++;
        materials += deleteUnusedMaterials(category);
        // A category that was empty from the start goes too. The one that holds the default
        // material stays, because that material is skipped even when nothing uses it.
        if (category.hasMaterials()) continue;
        all.remove(category);
        ++categories;
    }
    // Textures come after the materials, so that those used just by a deleted material can be
    // found unreferenced in the same run.
    for (auto at = textures.list().begin(); at != textures.list().end();) {
        KV_Texture* const texture = &*at++;
        if (!texture->isReferenced()) textures.remove(texture);
    }
    controller.clearSelectedMaterials();
    CString text;
    // The number of textures is a difference: 40 before and 33 now gives 7, whichever step removed
    // them.
    text.Format("Removed %d textures, %d materials and %d categories",
                texturesBefore - textures.list().count(), materials, categories);
    KV_OutputWindowController::instance().print(text);
    return KV_DOCUMENT_CHANGED;
}
