/*
 * Gathers the materials of the scene's nodes without repeats and turns them into one chunk of
 * records in the output file. collectMaterials() has to have seen the nodes before
 * convertMaterials() runs, since the latter works through the list that the former builds. Each
 * record is filled from its material and each of its layers from a texture, whose images are
 * loaded, tested and, if the options ask for it, copied. Trouble is reported through addError()
 * and addMessage() while the work goes on.
 */
#include "maxplugins/qmexport/SceneExport.h"
#include "maxplugins/qmmaterial/Material.h"
#include "maxplugins/qmmaterial/Texture.h"
#include "outside/mathgfx/Image.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"

#include <memory>

using namespace max;

void QMSceneExport::collectMaterials(const INode* node) {
    // The number stored for a material is its place in m_materials, taken before it is appended:
    // the first gets 0, the next 1, and one met again changes nothing. Null materials, such as
    // empty slots, are passed over.
    const auto add = [this](Mtl* material) {
        if (material && m_materialIndices.try_emplace(material, int(m_materials.size())).second)
            m_materials.push_back(material);
    };
    Mtl* const material = node->GetMtl();
    // A material with parts is not listed itself, only its parts are, and only one level deep.
    if (material && material->NumSubMtls())
        for (int i = 0; i < material->NumSubMtls(); ++i) add(material->GetSubMtl(i));
    else
        add(material);
    // Nodes without geometry may go without a material.
    if (!material && isGeometry(evaluate(node)))
        addError("Node %s has a 0 material(3DSMax default material)", node->GetName());
}

void QMSceneExport::convertMaterials() {
    if (m_materials.empty()) return;
    std::set<std::string_view> names;
    for (const Mtl* const material : m_materials)
        if (!names.insert(material->GetName()).second)
            addError("Materials should have a unique name: material \"%s\" already defined.",
                     material->GetName().c_str());

    QM2::MaterialListChunk list;
    list.name = m_options.m_sTexturePath;
    for (Mtl* const material : m_materials) {
        // Appended before the class is tested, so that a material that cannot be converted still
        // takes its place. Without that, all later records would move up by one and no longer
        // match the numbers in m_materialIndices.
        QM2::QMMaterialChunk& record = list.materials.emplace_back();
        const char* const name = material->GetName().c_str();
        if (material->ClassID() != QMMATERIAL_CLASS_ID) {
            addError("Material \"%s\" not a QMMaterial.", name);
            continue;
        }
        fillMaterialRecord(record, static_cast<QMMaterial&>(*material));
        // A layer counts here as soon as its texture was accepted, whether or not that gave any
        // frames.
        if (!record.diffuseLightingMode &&
            std::ranges::none_of(record.layers, [](const auto& layer) { return layer.has_value(); }))
            addError("Material \"%s\" hasn't got any visible layers.", name);
        if (record.layers[QM2::QMMaterialChunk::MaskLayer] &&
            record.layers[QM2::QMMaterialChunk::DiffuseLayer] &&
            record.diffuseBlend == QM2::QMMaterialChunk::Copy)
            addError("Material \"%s\" has got mask layer, so diffuse cannot be copy(see QM2.0 documentation)",
                     name);
    }
    m_outputFile << list;
}

// Numbers that no control gives leave the record as it is.
static void take(int& to, int from, int count) {
    // `count` is one more than the highest number allowed: with 3, the numbers 0 to 2 are taken,
    // while -1 and 3 change nothing.
    if (from >= 0 && from < count) to = from;
}

void QMSceneExport::fillMaterialRecord(QM2::QMMaterialChunk& record, QMMaterial& material) {
    // The material's colours go from 0 to 1, the record's to 255: 0.5 becomes 127.5. Alpha is
    // always full.
    const auto color = [](const Color& c) { return G_FColor(c.r * 255, c.g * 255, c.b * 255, 255); };
    record.name = material.GetName();
    record.twoSided = material.m_twoSided;
    record.fogging = material.m_fogging;
    record.addDiffuseColor = material.m_addDiffuseColor;
    record.invisibleGeometry = material.m_invisibleGeometry;
    record.vertexAlpha = material.m_vertexAlpha;
    record.vertexAlphaValue = material.m_vertexAlphaValue;
    take(record.diffuseBlend, material.m_diffuseBlend, 3);
    take(record.reflectionBlend, material.m_reflectionBlend, 3);
    take(record.diffuseLightingMode, material.m_diffuseLighting, 3);
    take(record.specularLightingMode, material.m_specularLighting, 2);
    record.ambient = color(material.GetAmbient());
    record.diffuse = color(material.GetDiffuse());
    record.specular = color(material.GetSpecular());
    record.specularExponent = material.m_specularExponent;

    // The two sides number their layers separately, so each pair is spelled out. The mask layer
    // comes from the slot called Gloss.
    static constexpr std::pair<QMMaterial::Layer, QM2::QMMaterialChunk::Layer> layers[] = {
        {QMMaterial::Diffuse, QM2::QMMaterialChunk::DiffuseLayer},
        {QMMaterial::Reflection, QM2::QMMaterialChunk::ReflectionLayer},
        {QMMaterial::Specular, QM2::QMMaterialChunk::SpecularLayer},
        {QMMaterial::Opacity, QM2::QMMaterialChunk::OpacityLayer},
        {QMMaterial::Gloss, QM2::QMMaterialChunk::MaskLayer},
    };
    for (const auto& [from, to] : layers) {
        // The entry of an inactive layer stays empty, which is what convertMaterials() looks at
        // when it searches for visible layers.
        if (!material.isActive(from)) continue;
        Texmap* const map = material.GetSubTexmap(from);
        if (map->ClassID() == QMTEXTURE_CLASS_ID)
            fillTextureLayer(record.layers[to].emplace(), static_cast<QMTexture&>(*map));
        else
            addError("Texture \"%s\" not a QMTexture.", map->GetName().c_str());
    }
    if (material.m_reflectionOn) {
        take(record.reflectionMode, material.m_reflectionMode, 3);
        record.reflectionLit = material.m_reflectionLit;
    }
    if (material.m_maskOn) take(record.maskChannel, material.m_maskChannel, 2);
    record.alphaCompare = material.m_alphaCompare;
    record.edgeBlend = material.m_edgeBlend;
    record.alphaReference = material.m_alphaReference;
}

void QMSceneExport::fillTextureLayer(QM2::TextureLayerChunk& layer, QMTexture& texture) {
    layer.textureName = texture.GetName();
    // The layer then has a name but no frames, and its other values stay as they were.
    if (!*texture.GetMapName())
        return addMessage("WARNING: Texture \"%s\" has no map assigned to it.", texture.GetName().c_str());
    BitmapInfo info;
    info.SetName(texture.GetMapName());
    TheManager->GetImageInfo(&info);
    // Only a sequence of images has a start, a speed and an end; for a single image the record
    // keeps its own values.
    if (info.LastFrame() > info.FirstFrame()) {
        layer.automaticStart = texture.m_autoStart;
        layer.randomStartFrame = texture.m_randomStartFrame;
        layer.startFrame = texture.m_startFrame;
        layer.playbackRate = texture.m_playbackFPS;
        take(layer.endCondition, texture.m_endCondition, 3);
    }

    const std::string& paths = m_options.m_sTexturePath;
    // The path may be a list, of which the first folder receives the copies: "textures;shared"
    // gives "textures". Without a semicolon find() returns npos, and substr() takes the whole
    // text.
    const std::string folder = m_exportPath + paths.substr(0, paths.find(';'));
    // Keeps the loading below from stopping the export with message boxes. Frames that fail are
    // left with `continue` and not with `return`, so that the earlier mode is restored after the
    // loop.
    const bool wasSilent = TheManager->SetSilentMode(true);
    for (int frame = info.FirstFrame(); frame <= info.LastFrame(); ++frame) {
        info.SetCurrentFrame(frame);
        Bitmap* const bitmap = TheManager->Load(&info);
        if (!bitmap) {
            addError("Couldn't open texture \"%s\"", platform::shownName(info.Name()).c_str());
            continue;
        }
        // Both names are copied out of the bitmap, as it is deleted right after.
        const std::string file = bitmap->Storage().Filename(), source = bitmap->Storage().Name();
        bitmap->DeleteThis();
        try { // as the game will: it knows fewer formats
            // Only the attempt counts: what cannot be read throws, and the image itself is not
            // used.
            const G_Image readable(source.c_str());
        } catch (const R_Exception* error) {
            addError("The game cannot show texture \"%s\": %s", texture.GetName().c_str(),
                     error->getErrorMessage());
            continue;
        }
        // Reached only by frames that both Max and the engine could load. One that failed leaves
        // no gap, so the sequence is shorter by it.
        layer.frameNames.emplace_back(file);
        if (!m_options.m_bCopyTextures) continue;
        const std::string destination = folder + "\\" + file;
        // Remembers which source claimed a destination first. A texture used by several materials
        // is thus handled once, while "b\wood.tga" after "a\wood.tga" only gets a warning, as both
        // would end up in the same file.
        const auto [copied, isNew] = m_copiedTextures.try_emplace(destination, source);
        if (isNew)
            copyTexture(destination, source);
        else if (copied->second != source)
            addMessage("WARNING: Texture \"%s\" not copied: \"%s\" has the same name.",
                       platform::shownName(source).c_str(), platform::shownName(copied->second).c_str());
    }
    TheManager->SetSilentMode(wasSilent);
    take(layer.filtering, texture.m_filtering, 5);
    layer.mipmapMode = texture.m_mipmapMode == 1 ? texture.m_mipmapCount : 0;
}

// Never overwrites a file that is there. The contents are compared only to choose between a
// warning and a plain message, and are read only if the destination exists.
void QMSceneExport::copyTexture(const std::string& destination, const std::string& source) {
    const std::string folder = platform::folderOf(destination);
    const std::string shownSource = platform::shownName(source), shown = platform::shownName(destination);
    const auto known = platform::fileInfo(folder);
    if (!(known && known->directory) && platform::createFolder(folder))
        addMessage("INFO: Directory \"%s\" created for textures.", platform::shownName(folder).c_str());
    const bool isThere = platform::fileInfo(destination).has_value();
    if (isThere && platform::fileContent(source) != platform::fileContent(destination))
        addMessage("WARNING: Texture \"%s\" has changed, but already exists - file not overwritten.",
                   shown.c_str());
    else if (isThere)
        addMessage("INFO: Texture \"%s\" already exists - file not overwritten.", shown.c_str());
    else if (platform::copyFile(source, destination))
        addMessage("INFO: Texture \"%s\" copied to \"%s\".", shownSource.c_str(), shown.c_str());
    else
        addError("Couldn't copy texture \"%s\" to \"%s\": %s.", shownSource.c_str(), shown.c_str(),
                 platform::lastError().c_str());
}
