/*
 * Lists in words what an export of the given meshes loses from the scene. Small helpers ask
 * whether any part of these meshes, or a material on such a part, meets a condition, and each hit
 * adds one line to the list. Cameras and required extensions are judged for the whole scene,
 * whichever meshes are chosen. An empty list means that none of these checks found anything.
 */
#include "tools/modelhost/LeftOut.h"

#include <algorithm>

static constexpr const char *textureTransform = "KHR_texture_transform",
                            *otherSurface = "KHR_materials_pbrSpecularGlossiness";

// Those that change nothing for the reader, or are read.
static bool isKnown(const std::string& extension) {
    // The texture transform is here although it is not read: listLeftOut reports it by itself
    // where a material uses it, and a required one would otherwise be listed twice.
    static constexpr const char* known[] = {textureTransform, GltfFile::unlit, "KHR_lights_punctual",
                                            "KHR_mesh_quantization"};
    return std::ranges::count(known, extension);
}

std::vector<std::string> listLeftOut(const GltfFile& file, const std::set<int>& meshes) {
    const tinygltf::Model& model = file.model();
    // A negative index stands for no mesh and is passed over. Any other must lie within the
    // model's list, as it is not checked here.
    const auto hasPart = [&](const auto& condition) {
        return std::ranges::any_of(meshes, [&](int mesh) {
            return mesh >= 0 && std::ranges::any_of(model.meshes[std::size_t(mesh)].primitives, condition);
        });
    };
    const auto hasAttribute = [&](const char* name) {
        return hasPart([&](const tinygltf::Primitive& part) { return part.attributes.count(name) != 0; });
    };
    std::vector<std::string> list;
    const auto add = [&](bool isThere, const std::string& what) {
        // Adds each text at most once per check, however many parts meet the condition.
        if (isThere) list.push_back(what);
    };
    add(hasAttribute("COLOR_0"), "the colours of vertices");
    // glTF keeps joints in sets of four, so a second set means that a vertex has more.
    add(hasAttribute("JOINTS_1"), "more than four joints for a vertex");
    add(hasPart([](const tinygltf::Primitive& part) { return !part.targets.empty(); }),
        "shape keys, so that meshes keep their first shape");
    // Points and the three kinds of lines have neighbouring numbers, and triangles come after
    // them.
    add(hasPart([](const tinygltf::Primitive& part) {
            return part.mode >= TINYGLTF_MODE_POINTS && part.mode <= TINYGLTF_MODE_LINE_STRIP;
        }),
        "points and lines");
    add(std::ranges::any_of(model.cameras, [](const auto& camera) { return camera.type != "perspective"; }),
        "cameras without perspective");
    // Parts without a material have a negative index and never count.
    const auto hasMaterial = [&](const auto& condition) {
        return hasPart([&](const tinygltf::Primitive& part) {
            return part.material >= 0 && condition(model.materials[std::size_t(part.material)]);
        });
    };
    // GltfFile has already turned materials that only glow into unlit colours and set their light
    // to zero. What remains here has a colour or picture of its own besides its light.
    add(hasMaterial([](const tinygltf::Material& material) {
            return std::ranges::any_of(material.emissiveFactor, [](double light) { return light > 0; });
        }),
        "the light that materials give off");
    add(hasMaterial([](const tinygltf::Material& material) {
            return material.normalTexture.index >= 0 || material.occlusionTexture.index >= 0 ||
                   material.pbrMetallicRoughness.metallicRoughnessTexture.index >= 0;
        }),
        "normal maps, and pictures of gloss or shade");
    add(hasMaterial([](const tinygltf::Material& material) {
            return material.extensions.count("KHR_materials_transmission") != 0;
        }),
        "the transmission of glass, for which alpha can stand");
    // Counts only where the ordinary surface has no picture. With one there, the material does not
    // lose its picture.
    add(hasMaterial([](const tinygltf::Material& material) {
            const auto other = material.extensions.find(otherSurface);
            return other != material.extensions.end() && other->second.Has("diffuseTexture") &&
                   material.pbrMetallicRoughness.baseColorTexture.index < 0;
        }),
        std::string("pictures of materials (") + otherSurface + ")");
    // Looks at the transform of the base colour's picture alone.
    add(hasMaterial([](const tinygltf::Material& material) {
            return material.pbrMetallicRoughness.baseColorTexture.extensions.count(textureTransform) != 0;
        }),
        std::string("how pictures are moved, turned or repeated (") + textureTransform + ")");
    // Here the extension's name is all there is to report, and it is listed even if no chosen mesh
    // uses it.
    for (const std::string& extension : model.extensionsRequired)
        add(!isKnown(extension), extension + ", which the scene requires");
    return list;
}
