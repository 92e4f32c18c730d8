#pragma once

#include "platform/max/Material.h"
#include "tools/modelhost/GltfFile.h"

#include <functional>
#include <map>

// The materials of a scene, made by the material plug-in and filled from the file. What an artist changes
// about them in the plug-in's pages is kept in a file beside the scene, and holds from then on.
class SceneMaterials {
public:
    // The classes are those of the plug-in's material and texture.
    SceneMaterials(const GltfFile& file, max::ClassDesc& materialClass, max::ClassDesc& textureClass);

    max::Mtl* get(int material); // -1: the one of what has none
    max::Mtl* bones();
    int count() { return m_all.NumSubMtls(); }
    max::Mtl* at(int i) { return m_all.GetSubMtl(i); }

    max::Texmap* makeTexture(const std::string& name, const std::string& picture);
    void save();

private:
    max::Mtl* add(const std::string& name);
    void fill(max::Mtl* material, const tinygltf::Material& from);
    // The file of a material's picture in a form that the game reads, or its alpha as a grey one. Both are
    // multiplied by the material's colour, which the engine does not show beside a picture.
    std::string pictureFile(const tinygltf::PbrMetallicRoughness& surface, bool isAlpha);
    void load();
    bool loadMaterial(max::ILoad& file);

    const GltfFile& m_file;
    max::ClassDesc &m_materialClass, &m_textureClass;
    std::string m_folder, m_savedName;
    max::MultiMtl m_all;
    std::map<int, max::Mtl*> m_made;      // by their place in the file
    std::vector<std::string> m_asInScene; // those of the file, as they would be kept
    max::Mtl* m_bones = nullptr;
};
