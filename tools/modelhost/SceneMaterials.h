#pragma once

#include "platform/max/Material.h"
#include "tools/modelhost/GltfFile.h"
#include "tools/modelhost/UniqueNames.h"

#include <functional>
#include <map>

// The materials of a scene, made by the material plug-in and filled from the file. What an artist changes
// about them in the plug-in's pages is kept in a file beside the scene, and holds from then on.
//
//     SceneMaterials.cpp          what the scene says of them
//     SceneMaterialPictures.cpp   their pictures, in a form that the game reads
//     SceneMaterialChanges.cpp    what an artist has changed
class SceneMaterials {
public:
    // The classes are those of the plug-in's material and texture.
    SceneMaterials(const GltfFile& file, max::ClassDesc& materialClass, max::ClassDesc& textureClass);

    max::Mtl* get(int material); // -1: the one of what has none
    max::Mtl* bones();
    int count() { return m_all.NumSubMtls(); }
    max::Mtl* at(int i) { return m_all.GetSubMtl(i); }

    // For the engine, once the scene is there: it counts light twice on pictures and once on plain colours,
    // which would be half as bright.
    void brightenPlainColors();
    // For the export, after which nothing is saved: each picture that an artist has chosen lies under a name
    // of its own too. Frames of a sequence keep theirs, by which games ask for them.
    void copyChosenPictures();

    max::Texmap* makeTexture(const std::string& name, const std::string& picture);
    // What is kept beside the scene. Saving keeps what was changed until then.
    void save();
    bool isChanged() { return changes() != m_asSaved; }

private:
    max::Mtl* add(const std::string& name);
    void fill(max::Mtl* material, const tinygltf::Material& from);
    // The file of a material's picture in a form that the game reads, or its alpha as a grey one. Both are
    // multiplied by the material's colour, which the engine does not show beside a picture.
    std::string pictureFile(const tinygltf::PbrMetallicRoughness& surface, bool isAlpha);
    // Writes a picture into the folder of those that are made, and answers its path there.
    std::string keepPicture(const std::string& name, const char* ending, std::string_view content) const;
    const tinygltf::Image& imageOf(int texture) const;
    [[noreturn]] void refuse(const tinygltf::Image& image, bool isMissing) const;

    std::string changes(); // as they are kept
    std::string stored(max::Mtl& material) const;
    void load();
    bool loadMaterial(max::ILoad& file);
    // Where a picture is that was kept, and the scene's in place of one that was made from it before. An
    // empty text when it has no such. The scene gives the other one to the same layer.
    std::string pictureNow(const std::string& before, const std::string& ofLayer) const;
    std::string madeNow(const std::string& before, const std::string& ofLayer) const;
    bool isMade(const std::string& picture) const;

    static constexpr const char* folderEnding = "_textures"; // of the folder of the pictures that are made

    const GltfFile& m_file;
    max::ClassDesc &m_materialClass, &m_textureClass;
    std::string m_path, m_folder, m_savedName; // of the scene, of the pictures that are made, and of the file
    max::MultiMtl m_all;
    UniqueNames m_names;
    std::map<int, max::Mtl*> m_made;                     // by their place in the file
    std::map<std::string, std::vector<int>> m_namesakes; // the different ones of each name there
    std::map<std::string, std::string> m_pictures;       // that were made, by their names without a checksum
    std::vector<std::string> m_asInScene;                // those of the file, as they would be kept
    std::string m_asSaved;
    max::Mtl* m_bones = nullptr;
};
