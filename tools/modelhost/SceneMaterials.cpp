#include "tools/modelhost/SceneMaterials.h"

#include "bedrock/System.h"
#include "maxplugins/qmmaterial/Material.h"
#include "outside/mathgfx/Image.h"
#include "platform/max/Interface.h"
#include "platform/max/SceneStream.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "platform/services/Text.h"
#include "tools/modelhost/Color.h"

#include <algorithm>
#include <array>
#include <memory>

#define STB_IMAGE_IMPLEMENTATION
#define STB_IMAGE_STATIC
#define STBI_ONLY_PNG
#define STBI_ONLY_JPEG
#define STBI_NO_STDIO
#include <stb/stb_image.h>

using namespace max;

static constexpr const char* folderEnding = "_textures"; // of the pictures that are made here

static std::string stored(Mtl& material);

SceneMaterials::SceneMaterials(const GltfFile& file, ClassDesc& materialClass, ClassDesc& textureClass)
    : m_file(file), m_materialClass(materialClass), m_textureClass(textureClass) {
    std::string path, stem;
    BMMSplitFilename(file.name(), &path, &stem, nullptr);
    m_folder = path + stem + folderEnding;
    m_savedName = path + stem + ".materials";
    for (std::size_t i = 0; i < file.model().materials.size(); ++i)
        m_asInScene.push_back(stored(*get(int(i))));
    load();
}

Mtl* SceneMaterials::add(const std::string& name) {
    auto* const material = static_cast<Mtl*>(m_materialClass.Create());
    material->SetName(name);
    m_all.AddSubMtl(material);
    return material;
}

Mtl* SceneMaterials::get(int index) {
    Mtl*& material = m_made[index];
    if (material) return material;
    if (index < 0) {
        material = add("Default");
        material->SetDiffuse({1, 1, 1}, 0);
        return material;
    }
    const tinygltf::Material& from = m_file.at(m_file.model().materials, index, "material");
    material = add(from.name.empty() ? "Material " + std::to_string(index) : platform::fromUtf8(from.name));
    fill(material, from);
    return material;
}

Mtl* SceneMaterials::bones() {
    if (!m_bones) {
        m_bones = add("Bones");
        m_bones->SetDiffuse({1, 1, 1}, 0);
    }
    return m_bones;
}

Texmap* SceneMaterials::makeTexture(const std::string& name, const std::string& picture) {
    auto* const texture = static_cast<BitmapTex*>(static_cast<Texmap*>(m_textureClass.Create()));
    texture->SetName(name);
    texture->SetMapName(picture.c_str());
    return texture;
}

void SceneMaterials::fill(Mtl* material, const tinygltf::Material& from) {
    auto& values = static_cast<QMMaterial&>(*material);
    values.m_twoSided = from.doubleSided;
    const tinygltf::PbrMetallicRoughness& surface = from.pbrMetallicRoughness;
    material->SetDiffuse(colorOf(surface.baseColorFactor), 0);
    if (surface.baseColorTexture.index < 0) {
        values.m_vertexAlphaValue = float(std::clamp(surface.baseColorFactor[3], 0.0, 1.0));
        values.m_vertexAlpha = from.alphaMode == "BLEND" && values.m_vertexAlphaValue < 1;
        return;
    }
    material->SetSubTexmap(QMMaterial::Diffuse,
                           makeTexture(material->GetName(), pictureFile(surface, false)));
    if (from.alphaMode == "OPAQUE") return;
    material->SetSubTexmap(QMMaterial::Opacity,
                           makeTexture(material->GetName() + " alpha", pictureFile(surface, true)));
    values.m_alphaCompare = true;
    values.m_edgeBlend = from.alphaMode == "BLEND"; // half transparent places stay so
    values.m_alphaReference =
        values.m_edgeBlend ? 1 : int(std::clamp(from.alphaCutoff, 0.0, 1.0) * 255 + 0.5);
}

// -------------------------------------------------------------------------------------------------- pictures

// A name is only a name here, whatever the file says.
static std::string nameOf(const tinygltf::Image& image) {
    std::string name = SplitPathFile(platform::fromUtf8(image.uri.empty() ? image.name : image.uri));
    name = name.substr(0, name.rfind('.'));
    std::erase_if(name,
                  [](char c) { return std::string_view("*?\"<>|%").find(c) != std::string_view::npos; });
    return name;
}

// What becomes of each value of a channel.
using Channel = std::array<std::uint8_t, 256>;
static Channel multiplied(double factor, bool isAlpha) {
    Channel channel;
    for (std::size_t i = 0; i < channel.size(); ++i) {
        const double value = double(i) / 255;
        const double result =
            isAlpha ? value * std::clamp(factor, 0.0, 1.0) : brightnessOf(lightOf(value) * factor);
        channel[i] = std::uint8_t(result * 255 + 0.5);
    }
    return channel;
}

std::string SceneMaterials::pictureFile(const tinygltf::PbrMetallicRoughness& surface, bool isAlpha) {
    const tinygltf::Model& model = m_file.model();
    const int index = m_file.at(model.textures, surface.baseColorTexture.index, "texture").source;
    const tinygltf::Image& image = m_file.at(model.images, index, "image");
    const std::string_view file = m_file.imageFile(image);

    int width, height, channels;
    const std::unique_ptr<stbi_uc, decltype(&std::free)> pixels(
        stbi_load_from_memory(reinterpret_cast<const stbi_uc*>(file.data()), int(file.size()), &width,
                              &height, &channels, 4),
        std::free);
    if (!pixels) m_file.fail("picture " + std::to_string(index) + " cannot be read");
    const std::vector<double>& factor = surface.baseColorFactor;
    const Channel red = multiplied(factor[0], false), green = multiplied(factor[1], false),
                  blue = multiplied(factor[2], false), alpha = multiplied(factor[3], true);
    G_Image picture(width, height);
    const stbi_uc* from = pixels.get();
    for (std::size_t i = 0; i < std::size_t(width) * std::size_t(height); ++i, from += 4)
        picture.getPixels()[i] = isAlpha ? G_Color(alpha[from[3]], alpha[from[3]], alpha[from[3]])
                                         : G_Color(red[from[0]], green[from[1]], blue[from[2]]);

    // The number keeps those apart that come from several folders under one name.
    std::string name = nameOf(image);
    const auto isTaken = [&](const tinygltf::Image& other) {
        return &other != &image && !platform::compareIgnoringCase(nameOf(other), name);
    };
    while (name.empty() || std::ranges::any_of(model.images, isTaken)) name += std::to_string(index);
    // Another colour is another picture: exports keep copies of these and never write over them.
    if (isAlpha) name += "_alpha";
    const G_Color white =
        isAlpha ? G_Color(alpha[255], alpha[255], alpha[255]) : G_Color(red[255], green[255], blue[255]);
    if (!(white == G_Color(255, 255, 255))) name += R_STR("_%02X%02X%02X", white.r, white.g, white.b);
    platform::createFolder(m_folder);
    const std::string path = m_folder + "/" + name + ".tga";
    picture.save(path.c_str());
    return path;
}

// ------------------------------------------------------------------------------------- what the pages change

enum : WORD { MaterialChunk = 1, ValuesChunk = 2, LayerChunk = 3 };

static std::string stored(Mtl& material) {
    ISave file;
    file.BeginChunk(MaterialChunk);
    file.WriteString(material.GetName());
    file.BeginChunk(ValuesChunk);
    material.Save(&file);
    file.EndChunk();
    for (int layer = 0; layer < material.NumSubTexmaps(); ++layer) {
        Texmap* const map = material.GetSubTexmap(layer);
        if (!map) continue;
        file.BeginChunk(LayerChunk);
        file.Write(layer);
        map->Save(&file);
        file.EndChunk();
    }
    file.EndChunk();
    return file.data();
}

void SceneMaterials::save() {
    std::string changed; // the scene goes on to say what the others are
    for (std::size_t i = 0; i < m_asInScene.size(); ++i)
        if (const std::string now = stored(*get(int(i))); now != m_asInScene[i]) changed += now;
    if (changed.empty() && (!platform::fileInfo(m_savedName) || platform::removeFile(m_savedName))) return;
    platform::ReplacingFile to(m_savedName);
    if (!to.write(changed.data(), changed.size()) || !to.commit())
        R_throw<GltfException>(m_savedName, platform::lastError());
}

bool SceneMaterials::loadMaterial(ILoad& file) {
    std::string name;
    if (file.ReadString(name) != IO_OK) return false;
    Mtl* material = nullptr;
    for (int i = 0; i < count(); ++i)
        if (at(i)->GetName() == name) material = at(i);
    if (!material) return true;                  // the scene has it no more
    std::map<std::string, std::string> pictures; // where this scene's are now
    std::map<int, std::string> ofLayers;
    for (int layer = 0; layer < material->NumSubTexmaps(); ++layer) {
        if (auto* const map = static_cast<BitmapTex*>(material->GetSubTexmap(layer)))
            pictures[SplitPathFile(map->GetMapName())] = ofLayers[layer] = map->GetMapName();
        material->ReplaceReference(layer, nullptr);
    }
    IOResult result;
    while ((result = file.OpenChunk()) == IO_OK) {
        if (file.CurChunkID() == ValuesChunk) {
            result = material->Load(&file);
        } else if (file.CurChunkID() == LayerChunk) {
            int layer;
            if (file.Read(layer) != IO_OK || layer < 0 || layer >= material->NumSubTexmaps()) return false;
            auto* const map = static_cast<BitmapTex*>(makeTexture("", ""));
            material->ReplaceReference(layer, map);
            result = map->Load(&file);
            std::string folder, picture = map->GetMapName();
            BMMSplitFilename(picture, &folder, nullptr, nullptr);
            // One from elsewhere is the artist's own choice.
            if (folder.substr(0, folder.size() - 1).ends_with(folderEnding)) {
                const auto found = pictures.find(SplitPathFile(picture));
                if (found != pictures.end())
                    picture = found->second;
                else if (ofLayers.count(layer) && !platform::fileInfo(picture)) // made in a colour of then
                    picture = ofLayers[layer];
            }
            map->SetMapName(picture.c_str()); // which also counts its frames anew
        }
        if (result != IO_OK || file.CloseChunk() != IO_OK) return false;
    }
    return result == IO_END;
}

void SceneMaterials::load() {
    if (!platform::fileInfo(m_savedName)) return;
    const std::optional<std::string> content = platform::fileContent(m_savedName);
    if (!content) R_throw<GltfException>(m_savedName, platform::lastError());
    ILoad file(*content);
    IOResult result;
    while ((result = file.OpenChunk()) == IO_OK)
        if (file.CurChunkID() == MaterialChunk && !loadMaterial(file))
            R_throw<GltfException>(m_savedName, "the file is damaged");
        else
            file.CloseChunk();
    if (result != IO_END) R_throw<GltfException>(m_savedName, "the file is damaged");
}
