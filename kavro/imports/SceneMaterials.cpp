/*
 * Finds or makes a material in the active document for each material of a scene file. Each is
 * built in full, then offered to its category, which hands back either the new one or one that it
 * has already. Categories and materials that are new get a record in the transfer, which the
 * caller has to commit. Names of pictures that fail to load gather in one set and are reported
 * together at the end.
 */
#include "kavro/imports/SceneMaterials.h"

#include "bedrock/File.h"
#include "kavro/edits/EntityTransfer.h"
#include "kavro/edits/MaterialUndo.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/OutputWindow.h"
#include "platform/services/DiskPath.h"
#include "scenedoc/materials/MaterialWrapper.h"
#include "scenedoc/materials/TextureList.h"

#include <memory>
#include <set>

using Names = std::set<R_StringI>;

// Null has two meanings: the material names no such picture, or it could not be loaded. The second
// alone goes into `missing`, so callers that must tell them apart look at the name as well.
static KV_Texture* findTexture(const CString& name, Names& missing) {
    KV_TextureList& textures = *MFC_KavroDoc::getActive()->accessTextures();
    if (name.IsEmpty()) return nullptr;
    if (textures.add(name, false)) return textures.get(name);
    missing.insert(name.GetString());
    return nullptr;
}

// With their folders: where a name has none of its own, nobody expects the program's.
static void reportMissing(const Names& missing) {
    for (const R_StringI& name : missing)
        KV_OutputWindowController::instance().warning(
            ("Couldn't load the picture " + platform::shownName(R_File::getFullPathName(name.c_str())))
                .c_str());
}

static std::unique_ptr<KV_Material> makeMaterial(const KV_AsciiScene::Material& from, Names& missing) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    auto material = std::make_unique<KV_Material>();
    material->editName() = from.name;
    material->setList(document.accessTextures());
    material->setDefaultScale(document.getPreferences()->getDefaultUVScale());
    material->setAdultContent(from.adultContent);
    material->setDoubleSided(from.twoSided);
    material->setEdgeBlend(from.edgeBlend);
    material->setAlphaTestValue(static_cast<unsigned>(from.alphaReference));
    material->setBlendType(from.blendType);

    KV_Texture* diffuse = findTexture(from.diffuseTexture, missing);
    const KV_Material* const standard = document.getMaterials()->getDefaultMaterial();
    // A material without a picture of its own, or whose picture is missing, borrows that of the
    // default material, if there is one.
    if (!diffuse && standard) diffuse = standard->getTexture();
    if (diffuse) material->addDiffuseTexture(diffuse);
    material->setDetailTexture(findTexture(from.detailTexture, missing));
    // Takes back the blend type set above when the named detail picture is missing, as there is
    // nothing to blend with.
    if (!from.detailTexture.IsEmpty() && !material->hasDetailTexture()) material->setBlendType(BLEND_NONE);
    material->setReflectionTexture(findTexture(from.reflectionTexture, missing));
    material->setGlossTexture(findTexture(from.glossTexture, missing));
    // A flag of the file stands when no picture is named, but falls when the named one is missing.
    // With a missing reflection picture `reflects` is false, which turns off gloss too, even if
    // the gloss picture was loaded.
    const bool reflects = from.reflectionTexture.IsEmpty() || material->hasReflectionTexture();
    const bool shines = from.glossTexture.IsEmpty() || material->hasGlossTexture();
    material->setUsesReflection(from.reflection && reflects);
    material->setUsesGloss(from.gloss && reflects && shines);
    return material;
}

static KV_MaterialsCategory* findCategory(const CString& name, KV_EntityTransfer& transfer) {
    KV_MaterialWrapper& all = *MFC_KavroDoc::getActive()->accessMaterials();
    if (KV_MaterialsCategory* const category = all.find(name)) return category;
    // Later materials of this category find it above, so it is recorded once.
    auto* const undo = KV_AddMaterialCategoryUndo::create();
    undo->category = name;
    transfer.addRecord(undo);
    return all.addCategory(name);
}

std::vector<KV_Material*> KV_addSceneMaterials(const KV_AsciiScene& scene, KV_EntityTransfer& transfer) {
    std::vector<KV_Material*> materials;
    Names missing;
    for (const KV_AsciiScene::Material& from : scene.materials) {
        std::unique_ptr<KV_Material> made = makeMaterial(from, missing);
        KV_MaterialsCategory& category = *findCategory(from.category, transfer);
        // One that is there already is taken, and the new one is gone.
        KV_Material* const material = category.setUniqueName(made.release(), true);
        // One whose parent is this category was there before, perhaps through an earlier entry of
        // the same file. It needs no record, and undoing the import must not take it away.
        if (material->getParent() != &category) {
            KV_AddMaterialUndo* const undo = createAddMaterialUndo();
            undo->category = category.name();
            transfer.addRecord(undo);
            category.add(material);
            undo->materials.push_back(material);
        }
        // Pushed whether new or not, since triangles name their material by its index in the file.
        materials.push_back(material);
    }
    reportMissing(missing);
    return materials;
}
