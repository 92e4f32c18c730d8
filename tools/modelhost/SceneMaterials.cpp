/*
 * Makes the program's materials from those of the scene, each once, and hands them out by their
 * number in the file. The constructor makes them all, notes how they look, and only then loads the
 * artist's saved changes over them. get shares one material between equal ones of the same name,
 * and fill translates colours, pictures and transparency into the values of the game's material.
 */
#include "tools/modelhost/SceneMaterials.h"

#include "maxplugins/qmmaterial/Material.h"
#include "platform/max/Interface.h"
#include "platform/services/Text.h"
#include "tools/modelhost/Color.h"

#include <algorithm>

using namespace max;

SceneMaterials::SceneMaterials(const GltfFile& file, ClassDesc& materialClass, ClassDesc& textureClass)
    : m_file(file), m_materialClass(materialClass), m_textureClass(textureClass) {
    std::string stem;
    BMMSplitFilename(file.name(), &m_path, &stem, nullptr);
    m_folder = m_path + stem + folderEnding;
    m_savedName = m_path + stem + ".materials";
    // The order matters: making the materials also fills the list of pictures that load searches,
    // and m_asInScene must be taken before load alters them. m_asSaved then holds the changes as
    // they are after loading.
    for (std::size_t i = 0; i < file.model().materials.size(); ++i) get(int(i));
    for (int i = 0; i < count(); ++i) m_asInScene.push_back(stored(*at(i)));
    load();
    m_asSaved = changes();
}

Mtl* SceneMaterials::add(const std::string& name) {
    auto* const material = static_cast<Mtl*>(m_materialClass.Create());
    material->SetName(m_names.add(name));
    m_all.AddSubMtl(material);
    return material;
}

Mtl* SceneMaterials::get(int index) {
    // A reference into the map, so each assignment below also remembers the material for the next
    // call.
    Mtl*& material = m_made[index];
    if (material) return material;
    // glTF parts without a material have a negative number and share one white material.
    if (index < 0) {
        material = add("Default");
        material->SetDiffuse({1, 1, 1}, 0);
        return material;
    }
    const std::vector<tinygltf::Material>& all = m_file.model().materials;
    const tinygltf::Material& from = m_file.at(all, index, "material");
    std::vector<int>& namesakes = m_namesakes[from.name];
    // If materials 2 and 5 are both "Wood" and equal, 5 gets the one of 2. If they differ, 5 gets
    // its own, under a name that m_names makes unique.
    for (const int other : namesakes)
        if (all[std::size_t(other)] == from) return material = m_made[other];
    namesakes.push_back(index);
    material = add(from.name.empty() ? "Material " + std::to_string(index) : platform::fromUtf8(from.name));
    fill(material, from);
    return material;
}

// Made only when first asked for, so scenes without bones don't list it.
Mtl* SceneMaterials::bones() {
    if (!m_bones) {
        m_bones = add("Bones");
        m_bones->SetDiffuse({1, 1, 1}, 0);
    }
    return m_bones;
}

// Doubles the colours where light shades a plain one: 0.4 becomes 0.8. Materials with a picture,
// with other lighting and the one for bones stay. A second call would double them again.
void SceneMaterials::brightenPlainColors() {
    for (int i = 0; i < count(); ++i) {
        auto& material = static_cast<QMMaterial&>(*at(i));
        constexpr int gouraud = 2;
        if (at(i) == m_bones || material.isActive(QMMaterial::Diffuse) ||
            material.m_diffuseLighting != gouraud)
            continue;
        material.SetDiffuse(material.m_diffuse * 2, 0);
        material.SetAmbient(material.m_ambient * 2, 0);
    }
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
    const bool isPlain = surface.baseColorTexture.index < 0;
    if (from.extensions.count(GltfFile::unlit)) values.m_diffuseLighting = isPlain ? 1 : 0;
    material->SetDiffuse(colorOf(surface.baseColorFactor), 0);
    if (isPlain) {
        material->SetAmbient(colorOf(surface.baseColorFactor), 0); // or it would be grey in the shade
        // Without a picture the transparency can only come from the colour. An alpha of 0.4 takes
        // effect with "BLEND"; with other modes the value is kept, but switched off.
        values.m_vertexAlphaValue = float(std::clamp(surface.baseColorFactor[3], 0.0, 1.0));
        values.m_vertexAlpha = from.alphaMode == "BLEND" && values.m_vertexAlphaValue < 1;
        return;
    }
    material->SetSubTexmap(QMMaterial::Diffuse,
                           makeTexture(material->GetName(), pictureFile(surface, false)));
    // Opaque materials ignore alpha, so they get no second picture. For the others it goes into
    // one of its own, as shades of grey.
    if (from.alphaMode == "OPAQUE") return;
    material->SetSubTexmap(QMMaterial::Opacity,
                           makeTexture(material->GetName() + " alpha", pictureFile(surface, true)));
    values.m_alphaCompare = true;
    values.m_edgeBlend = from.alphaMode == "BLEND"; // half transparent places stay so
    // A cutoff of 0.5 gives int(127.5 + 0.5), which is 128. Blended materials take 1 instead, so
    // that faint places don't fall under a cutoff.
    values.m_alphaReference =
        values.m_edgeBlend ? 1 : int(std::clamp(from.alphaCutoff, 0.0, 1.0) * 255 + 0.5);
}
