/*
 * Reloads textures while keeping their previous source bytes, so that undo can put these back.
 * Each texture handled gets an entry in m_saved and one added reference, which the destructor
 * gives up again. An entry with empty bytes means there is nothing to restore, yet it still marks
 * the texture as done.
 */
#include "kavro/commands/materials/RefreshTextureUndo.h"

#include "bedrock/File.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/OutputWindow.h"
#include "platform/services/DiskPath.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/materials/MaterialWrapper.h"
#include "scenedoc/materials/Texture.h"

#include <algorithm>
#include <span>

KV_RefreshTextureUndo::~KV_RefreshTextureUndo() {
    // Balances the addMaterialRef made in reload. The map's key is const, so a local copy serves
    // as the slot to be emptied.
    for (auto& [texture, source] : m_saved) {
        KV_Texture* slot = texture;
        KV_Material::changeTexture(slot, nullptr);
    }
}

bool KV_RefreshTextureUndo::reload(KV_Texture* texture) {
    // A second load would overwrite the saved bytes with the new picture, and undo could no longer
    // reach the old one.
    if (m_saved.count(texture)) return false;
    KV_OutputWindowController& output = KV_OutputWindowController::instance();
    const std::string file = platform::shownName(texture->name());
    if (!R_File::exists(texture->name())) {
        output.warning("Texture refresh failed; file " + file + " doesn't exist.");
        return false;
    }
    // Asks the texture anew at each call, so the same lambda gives the old bytes before the load
    // and the new ones after it.
    const auto bytes = [&] { return std::span(texture->getSource(), std::size_t(texture->getSourceSize())); };
    Source& before = m_saved[texture];
    before = {texture->getSourceFormat(), {bytes().begin(), bytes().end()}};
    // The reference is taken even if the load then fails, as the entry exists by now and the
    // destructor releases one per entry.
    texture->addMaterialRef();
    const bool isLoaded = texture->load(texture->name());
    if (!isLoaded) output.warning("Couldn't load the picture " + file);
    // Who refreshes all pictures every few minutes would soon keep them all ten times.
    if (std::ranges::equal(before.bytes, bytes())) before = {};
    return isLoaded;
}

bool KV_RefreshTextureUndo::keepsAnything() const {
    return std::ranges::any_of(m_saved, [](const auto& saved) { return !saved.second.bytes.empty(); });
}

void KV_RefreshTextureUndo::undo() {
    for (auto& [texture, source] : m_saved) {
        if (source.bytes.empty()) continue; // there was no picture, or it is the same
        texture->setSourceFormat(source.format);
        texture->setSource(std::move(source.bytes));
    }
    // Thumbnails are renewed once, after the last texture has its old picture back.
    KV_showNewTextures();
    destroy();
}

// Needs an active document. Thumbnails are made again for every material, not just those whose
// textures were reloaded.
void KV_showNewTextures() {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    for (const KV_MaterialsCategory& category : document.accessMaterials()->categories())
        for (KV_Material* material : category.accessList()) material->createThumbnail();
    document.accessLevel()->invalidateMapping();
}
