#pragma once

#include "bedrock/File.h"
#include "bedrock/Script.h"
#include "bedrock/System.h"
#include "models/qm2/Loader.h"
#include "models/records/SkinChunk.h"
#include "outside/mathgfx/Image.h"
#include "testkit/Errors.h"
#include "testkit/TemporaryFolder.h"

#include <gmock/gmock.h>

#include <numbers>

namespace qm2test {

using namespace QM2;

inline M_Matrix4x3 at(float x, float y, float z) { return {{}, {x, y, z}}; }

// Turned about the z axis, then moved.
inline M_Matrix4x3 turned(float degrees, const M_Vector3& position = {}) {
    M_Matrix4x3 matrix;
    matrix.makeRotation({0, 0, 1}, degrees * std::numbers::pi_v<float> / 180);
    matrix.translation = position;
    return matrix;
}

// A folder with model files, which is the current one.
class Files : public testing::Test {
protected:
    Files() {
        R_File::setArchiveHandling(0);
        current.construct(folder.path().c_str());
    }

    template <class... Records> void save(const char* name, const Records&... records) const {
        R_MemoryFile file(1024);
        if constexpr (sizeof...(records) > 0) (file << ... << records);
        ASSERT_TRUE(file.save(name));
    }

    static NodeChunk node(const char* name) {
        NodeChunk node;
        node.name = name;
        return node;
    }

    void savePicture(const char* name, const G_Color& color) const {
        G_Image image(2, 2);
        std::fill_n(image.getPixels(), 4, color);
        image.save(name);
    }

    static KeyframeAnimationChunk moves(const char* target, std::initializer_list<TransformKey> keys,
                                        bool looping = false) {
        KeyframeAnimationChunk record;
        record.header = {target, 10, looping};
        record.transformKeys = keys;
        record.totalFrames = std::data(keys)[keys.size() - 1].frame + 1;
        return record;
    }

    testkit::TemporaryFolder folder;
    R_FileDirectoryChange current;
};

// Two bones, an arm on hips, and a skin of two meshes and three materials on them. The arm bends by a quarter
// turn within ten frames, while the hips rise.
class Figure : public Files {
protected:
    Figure() {
        for (const char* name : {"skin.tga", "cloth.tga", "hat.tga"}) savePicture(name, {200, 100, 50});
        save("rest.qm2", bone("Hips", nullptr, at(0, 1, 0)), bone("Arm", "Hips", at(1, 0, 0)),
             moves("Hips", {{0, at(0, 1, 0)}}), moves("Arm", {{0, at(1, 0, 0)}}));
        save("bend.qm2", moves("Hips", {{0, at(0, 1, 0)}, {10, at(0, 3, 0)}}),
             moves("Arm", {{0, at(1, 0, 0)}, {10, turned(90, {1, 0, 0})}}));
        save("skin.qm2", MaterialListChunk{"", {material("Skin"), material("Cloth"), material("Hat")}},
             skinMesh("Body", {"Skin", "Cloth"}), skinMesh("Hat", {"Hat"}));
        saveSkin(skinOf({"Body", "Hat"}, {6, 3}));
        folder.write("figure.qm", "[bones] {\n"
                                  "    [geometry] exportdata = \"rest.qm2\";\n"
                                  "    [animation] index = 0; filename = \"rest.qm2\";\n"
                                  "    [animation] index = 1; filename = \"bend.qm2\";\n"
                                  "}\n"
                                  "[skin] {\n"
                                  "    [geometry] exportdata = \"skin.qm2\"; skindata = \"skin.skd\";\n"
                                  "}\n");
    }

    static MeshChunk bone(const char* name, const char* parent, const M_Matrix4x3& transform) {
        MeshChunk mesh;
        mesh.node = {name, transform, parent ? parent : "", parent != nullptr, ""};
        return mesh;
    }

    static QMMaterialChunk material(const char* name) {
        QMMaterialChunk material;
        material.name = name;
        material.diffuseLightingMode = 2;
        R_String file = name + R_String(".tga");
        material.layers[QMMaterialChunk::DiffuseLayer] = TextureLayerChunk{name, {file}};
        return material;
    }

    // A triangle for each material, along the bones.
    static MeshChunk skinMesh(const char* name, std::initializer_list<R_String> materials) {
        MeshChunk mesh;
        mesh.node.name = name;
        for (std::size_t i = 0; i < materials.size(); ++i) {
            for (int corner = 0; corner < 3; ++corner) {
                mesh.vertices.fill().positions.push_back({float(corner), 1.0f + float(i), 0});
                mesh.vertices.fill().normals.push_back({0, 0, 1});
                mesh.channels[0].fill().coordinates.push_back({float(corner), 0.5f, 0});
                mesh.triangles.fill().indices.push_back(static_cast<unsigned short>(corner));
            }
            appendRun(mesh.vertices.fill().groups, 3);
            appendRun(mesh.channels[0].fill().groups, 3);
            appendRun(mesh.triangles.fill().groups, 3);
        }
        mesh.materialNames.fill().names = materials;
        return mesh;
    }

    // The first vertex of each triangle hangs on the hips, the last on the arm, the one between on both.
    static SkinChunk skinOf(std::initializer_list<R_String> names, std::initializer_list<unsigned> vertices) {
        SkinChunk skin;
        skin.names = names;
        skin.boneNames = {"arm", "Hips"};
        for (const unsigned count : vertices) {
            skin.primitiveFirstVertex.push_back(unsigned(skin.boneCount.size()));
            skin.primitiveVertexCount.push_back(count);
            for (unsigned i = 0; i < count; ++i) {
                skin.firstInfluence.push_back(int(skin.weights.size()));
                skin.boneCount.push_back(i % 3 == 1 ? 2 : 1);
                if (i % 3 != 2) skin.boneIndices.push_back(1), skin.weights.push_back(i % 3 ? 0.25f : 1);
                if (i % 3 != 0) skin.boneIndices.push_back(0), skin.weights.push_back(i % 3 == 1 ? 0.75f : 1);
            }
        }
        return skin;
    }
    void saveSkin(const SkinChunk& skin) const { save("skin.skd", skin); }
};

} // namespace qm2test
