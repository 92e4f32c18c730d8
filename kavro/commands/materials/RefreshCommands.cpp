/*
 * Loads textures from their files again, either for whole materials or for one layer named in the
 * property sheet. Both commands pass the textures to a KV_RefreshTextureUndo, which keeps the old
 * pictures and does the loading, and then call KV_showNewTextures to renew what is on display.
 * They differ in when the record reaches the undo stack: before the loading for whole materials,
 * after a successful load for one layer.
 */
#include "kavro/commands/materials/RefreshCommands.h"

#include "kavro/commands/materials/ChosenMaterials.h"
#include "kavro/commands/materials/RefreshTextureUndo.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/properties/MaterialOptions.h"
#include "kavro/properties/PropertyCtrl.h"
#include "platform/windows/CmdTarget.h"
#include "scenedoc/materials/TextureList.h"

namespace {

// Results are ignored, so a missing file does not stop the rest. A texture shared by several
// materials is loaded once, because the record refuses one it already holds.
void reload(const KV_Material& material, KV_RefreshTextureUndo& undo) {
    for (KV_Texture* texture : material.getAllTextures()) undo.reload(texture);
}

constexpr struct {
    const char* command;
    int option;
} layers[] = {{"Refresh Diffuse Texture", material_options::DiffuseName},
              {"Refresh Light Texture", material_options::LightName},
              {"Refresh Detail Texture", material_options::DetailName},
              {"Refresh Reflection Texture", material_options::ReflectionName},
              {"Refresh Gloss Texture", material_options::GlossName}};

} // namespace

bool KV_RefreshMaterialCommand::canExecute() {
    // Refreshing everything needs just an open document; otherwise something must be chosen.
    return m_all ? KV_openMaterials() != nullptr : KV_hasChosenMaterials();
}

KV_CommandResult KV_RefreshMaterialCommand::execute(KV_CommandParams*) {
    const CWaitCursor wait;
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    auto* const undo = KV_RefreshTextureUndo::create();
    undo->command = this;
    undo->isWork = false; // where all pictures are as they were
    document.getUndoStack()->push(undo);
    if (m_all) {
        for (const KV_MaterialsCategory& category : document.accessMaterials()->categories())
            for (const KV_Material* material : category.accessList()) reload(*material, *undo);
    } else {
        for (const KV_Material* material : KV_chosenMaterials()) reload(*material, *undo);
    }
    // Known only after the last load: if every file gave the same bytes as before, the record
    // keeps nothing and isWork stays false.
    undo->isWork = undo->keepsAnything();
    KV_showNewTextures();
    return KV_DOCUMENT_CHANGED;
}

// The layer is an index into the table above and must be from 0 to 4. Layer 1, for example, gives
// the light texture's command name and option.
KV_RefreshTextureCommand::KV_RefreshTextureCommand(int layer)
    : KV_Command(layers[layer].command), m_option(layers[layer].option) {}

bool KV_RefreshTextureCommand::canExecute() {
    return KV_openMaterials() && KV_openMaterials()->getSelectedMaterialCount() > 0;
}

KV_CommandResult KV_RefreshTextureCommand::execute(KV_CommandParams* params) {
    const auto* const rows = params ? dynamic_cast<const MFC_PropertyCtrl*>(params->view) : nullptr;
    CString names;
    // Without a property sheet as the view, or without text for this option, there are no names to
    // load.
    if (!rows || !rows->getTextOption(m_option, names)) return KV_NOT_EXECUTED;
    const CWaitCursor wait;
    auto* const undo = KV_RefreshTextureUndo::create();
    undo->command = this;
    bool isLoaded = false;
    for (const CString& name : KV_splitFileNames(names)) { // the frames of an animation
        KV_Texture* const texture = MFC_KavroDoc::getActive()->accessTextures()->get(name);
        // A name without a texture in the document is passed over. For frames a, b, a the last
        // call returns false, but isLoaded keeps the true from the first.
        if (texture && undo->reload(texture)) isLoaded = true;
    }
    if (!isLoaded) {
        undo->destroy();
        return KV_NOT_EXECUTED;
    }
    MFC_KavroDoc::getActive()->getUndoStack()->push(undo);
    KV_showNewTextures();
    return KV_DOCUMENT_CHANGED;
}
