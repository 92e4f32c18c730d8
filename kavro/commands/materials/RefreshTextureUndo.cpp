#include "kavro/commands/materials/RefreshTextureUndo.h"

#include "bedrock/File.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/OutputWindow.h"
#include "platform/services/DiskPath.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/materials/MaterialWrapper.h"
#include "scenedoc/materials/Texture.h"

KV_RefreshTextureUndo::~KV_RefreshTextureUndo() {
    for (auto& [texture, source] : m_saved) {
        KV_Texture* slot = texture;
        KV_Material::changeTexture(slot, nullptr);
    }
}

bool KV_RefreshTextureUndo::record(KV_Texture* texture) {
    if (m_saved.count(texture)) return false;
    if (!R_File::exists(texture->name())) {
        KV_OutputWindowController::instance().warning(
            "Texture refresh failed; file " + platform::shownName(texture->name()) + " doesn't exist.");
        return false;
    }
    const std::uint8_t* const bytes = texture->getSource();
    m_saved[texture] = {texture->getSourceFormat(), {bytes, bytes + texture->getSourceSize()}};
    texture->addMaterialRef();
    return true;
}

void KV_RefreshTextureUndo::undo() {
    for (auto& [texture, source] : m_saved) {
        if (source.bytes.empty()) continue; // there was no picture before
        texture->setSourceFormat(source.format);
        texture->setSource(std::move(source.bytes));
    }
    KV_showNewTextures();
    destroy();
}

void KV_showNewTextures() {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    for (const KV_MaterialsCategory& category : document.accessMaterials()->categories())
        for (KV_Material* material : category.accessList()) material->createThumbnail();
    document.accessLevel()->invalidateMapping();
    document.notifyDocObservers(nullptr);
}
