/*
 * Gives each test a small glTF scene on disk and builds the host's scene from it. The fixture
 * first writes the buffer and the JSON; a test may then alter either one, and must do so before it
 * makes a Built. That loads the file, then its materials, then the nodes, and lets the checks look
 * up nodes by name and corners of the mesh by number.
 */
#pragma once

#include "bedrock/File.h"
#include "maxplugins/qmmaterial/Material.h"
#include "maxplugins/qmmaterial/Texture.h"
#include "platform/services/Files.h"
#include "testkit/Errors.h"
#include "testkit/TemporaryFolder.h"
#include "tools/modelhost/SceneBuilder.h"

#include <gmock/gmock.h>

#include <cmath>
#include <cstring>
#include <functional>
#include <optional>

// The plug-in's classes, as its library would hand them out.
template <class Thing, class Base> struct Class : max::ClassDesc {
    int IsPublic() override { return 1; }
    // The cast comes before the pointer loses its type: a void* can only be cast back to what it
    // was made from, and the address of the Base may differ from that of the Thing.
    void* Create(BOOL) override { return static_cast<Base*>(new Thing); }
    const char* ClassName() override { return ""; }
    max::SClass_ID SuperClassID() override { return 0; }
    max::Class_ID ClassID() override { return {}; }
    const char* Category() override { return ""; }
};

// A triangle on two joints, the second of which a clip turns; with a picture of one red pixel. The buffer
// holds, as floats: 0 the corners, 9 texture coordinates, 15 weights, 27 two matrices, 59 times, 61
// rotations; then the joints.
inline constexpr const char* scene = R"~({
  "asset": {"version": "2.0"}, "scene": 0, "scenes": [{"nodes": [0, 3]}],
  "nodes": [
    {"name": "Empty", "children": [1], "scale": [-1, 1, 1]},
    {"name": "Hips", "children": [2], "translation": [0, 1, 0]},
    {"name": "Arm", "translation": [0, 1, 0]},
    {"name": "Body", "mesh": 0, "skin": 0}
  ],
  "skins": [{"joints": [1, 2], "inverseBindMatrices": 3}],
  "meshes": [{"primitives": [{"material": 0,
    "attributes": {"POSITION": 0, "TEXCOORD_0": 1, "WEIGHTS_0": 2, "JOINTS_0": 6}}]}],
  "materials": [{"name": "Red", "doubleSided": true, "alphaMode": "MASK",
    "pbrMetallicRoughness": {"baseColorTexture": {"index": 0}}}],
  "textures": [{"source": 0}],
  "images": [{"name": "../../red", "uri": "data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8DwHwAFBQIAX8jx0gAAAABJRU5ErkJggg=="}],
  "animations": [{"name": "Turn", "samplers": [{"input": 4, "output": 5}],
    "channels": [{"sampler": 0, "target": {"node": 2, "path": "rotation"}}]}],
  "accessors": [
    {"bufferView": 0, "byteOffset": 0, "componentType": 5126, "count": 3, "type": "VEC3"},
    {"bufferView": 0, "byteOffset": 36, "componentType": 5126, "count": 3, "type": "VEC2"},
    {"bufferView": 0, "byteOffset": 60, "componentType": 5126, "count": 3, "type": "VEC4"},
    {"bufferView": 0, "byteOffset": 108, "componentType": 5126, "count": 2, "type": "MAT4"},
    {"bufferView": 0, "byteOffset": 236, "componentType": 5126, "count": 2, "type": "SCALAR"},
    {"bufferView": 0, "byteOffset": 244, "componentType": 5126, "count": 2, "type": "VEC4"},
    {"bufferView": 0, "byteOffset": 276, "componentType": 5121, "count": 3, "type": "VEC4"}
  ],
  "bufferViews": [{"buffer": 0, "byteLength": 288}],
  "buffers": [{"uri": "scene.bin", "byteLength": 288}]
})~";

struct HostTest : testing::Test {
    testkit::TemporaryFolder folder;
    Class<QMMaterial, max::Mtl> materialClass;
    Class<QMTexture, max::Texmap> textureClass;
    std::string file, text = scene;

    HostTest() {
        R_File::setArchiveHandling(0);
        // The times in the tests rest on this rate: the clip of half a second takes 15 frames of
        // 160 ticks, and so ends at 2400.
        max::SetFrameRate(30);
        const float half = std::sqrt(0.5f);
        // Matrices stand column by column, so that the last four numbers of each hold its shift:
        // -1 and -2 undo the heights of the two joints. Weights need not add up to one: 1 and 3
        // make the third corner a quarter Hips and three quarters Arm.
        const float numbers[] = {
            0,  0,    0, 1, 0, 0, 0, 1, 0,                            // corners
            0,  0,    1, 0, 0, 1,                                     // texture coordinates
            1,  0,    0, 0, 0, 2, 0, 0, 1,    3,   0, 0,              // weights
            -1, 0,    0, 0, 0, 1, 0, 0, 0,    0,   1, 0, 0, -1, 0, 1, // Hips, mirrored with what is above
            -1, 0,    0, 0, 0, 1, 0, 0, 0,    0,   1, 0, 0, -2, 0, 1, // Arm
            0,  0.5f, 0, 0, 0, 1, 0, 0, half, half};                  // turns a quarter about z
        const unsigned char joints[] = {0, 1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0};
        std::string data(reinterpret_cast<const char*>(numbers), sizeof(numbers));
        // The 69 floats take 276 bytes, which is where accessor 6 looks for the joints; these 12
        // make up the 288 that the scene states.
        data.append(reinterpret_cast<const char*>(joints), sizeof(joints));
        folder.write("scene.bin", data);
        file = folder.write("scene.gltf", scene);
    }

    // Writes the buffer with other numbers from one on.
    void setNumbers(std::size_t first, std::initializer_list<float> numbers) {
        // Starts from the file, so that several calls add up. The position counts floats: 59 is
        // byte 236, the first of the times. The numbers must end before float 69, where the joints
        // begin.
        std::string data = *platform::fileContent(folder / "scene.bin");
        std::memcpy(data.data() + first * sizeof(float), numbers.begin(), numbers.size() * sizeof(float));
        folder.write("scene.bin", data);
    }

    // Writes the scene with another text in place of this one.
    void change(std::string_view part, std::string_view other) {
        // Only the first match is replaced, and text keeps the change for the next call. Without a
        // match the test fails and nothing is written, but the assertion leaves only this
        // function.
        const std::size_t at = text.find(part);
        ASSERT_NE(at, text.npos) << part;
        text.replace(at, part.size(), other);
        folder.write("scene.gltf", text);
    }

    struct Built {
        GltfFile file;
        SceneMaterials materials;
        max::Interface scene;
        std::optional<SceneBuilder> builder;

        Built(HostTest& test, const std::string& animation)
            : file(test.file), materials(file, test.materialClass, test.textureClass) {
            // An exception from here leaves the constructor, which is how tests get to see why a
            // scene was refused.
            builder.emplace(file, materials, scene, animation);
        }
        max::INode& node(const char* name) {
            // Searches depth first, starting with the root itself. A name that is not there
            // throws, so that callers need not check for null.
            std::function<max::INode*(max::INode&)> find = [&](max::INode& node) -> max::INode* {
                if (node.GetName() == std::string_view(name)) return &node;
                for (int i = 0; i < node.NumberOfChildren(); ++i)
                    if (max::INode* const found = find(*node.GetChildNode(i))) return found;
                return nullptr;
            };
            max::INode* const found = find(scene.root);
            if (!found) throw std::out_of_range(name);
            return *found;
        }
        max::Point3 corner(int i, max::TimeValue t) {
            // The cast is unchecked: Body must evaluate to a triangle mesh at this time.
            return static_cast<max::TriObject*>(node("Body").EvalWorldState(t).obj)
                ->mesh.verts[std::size_t(i)];
        }
    };
};
