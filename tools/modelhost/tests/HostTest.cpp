#include "bedrock/File.h"
#include "maxplugins/qmmaterial/Material.h"
#include "maxplugins/qmmaterial/Texture.h"
#include "platform/max/Physique.h"
#include "platform/services/Process.h"
#include "platform/windows/ComboBox.h"
#include "platform/windows/tests/Modal.h"
#include "testkit/Errors.h"
#include "tools/modelhost/CommandLine.h"
#include "tools/modelhost/MaterialEditor.h"
#include "tools/modelhost/SceneBuilder.h"

#include <gmock/gmock.h>

#include <random>

using namespace max;
using testing::ElementsAre;
using testing::HasSubstr;
using testkit::errorOf;

namespace {

// The plug-in's classes, as its library would hand them out.
template <class Thing, class Base> struct Class : ClassDesc {
    int IsPublic() override { return 1; }
    void* Create(BOOL) override { return static_cast<Base*>(new Thing); }
    const char* ClassName() override { return ""; }
    SClass_ID SuperClassID() override { return 0; }
    Class_ID ClassID() override { return {}; }
    const char* Category() override { return ""; }
};

// A triangle on two joints, the second of which a clip turns; with a picture of one red pixel. The buffer
// holds, as floats: 0 the corners, 9 texture coordinates, 15 weights, 27 two matrices, 59 times, 61
// rotations; then the joints.
constexpr const char* scene = R"~({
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
    Class<QMMaterial, Mtl> materialClass;
    Class<QMTexture, Texmap> textureClass;
    std::string file;

    HostTest() {
        R_File::setArchiveHandling(0);
        SetFrameRate(30);
        const float half = std::sqrt(0.5f);
        const float numbers[] = {
            0,  0,    0, 1, 0, 0, 0, 1, 0,                            // corners
            0,  0,    1, 0, 0, 1,                                     // texture coordinates
            1,  0,    0, 0, 0, 2, 0, 0, 1,    3,   0, 0,              // weights
            -1, 0,    0, 0, 0, 1, 0, 0, 0,    0,   1, 0, 0, -1, 0, 1, // Hips, mirrored with what is above
            -1, 0,    0, 0, 0, 1, 0, 0, 0,    0,   1, 0, 0, -2, 0, 1, // Arm
            0,  0.5f, 0, 0, 0, 1, 0, 0, half, half};                  // turns a quarter about z
        const unsigned char joints[] = {0, 1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0};
        std::string data(reinterpret_cast<const char*>(numbers), sizeof(numbers));
        data.append(reinterpret_cast<const char*>(joints), sizeof(joints));
        folder.write("scene.bin", data);
        file = folder.write("scene.gltf", scene);
    }

    struct Built {
        GltfFile file;
        SceneMaterials materials;
        Interface scene;
        std::optional<SceneBuilder> builder;

        Built(HostTest& test, const std::string& animation)
            : file(test.file), materials(file, test.materialClass, test.textureClass) {
            builder.emplace(file, materials, scene, animation);
        }
        INode& node(const char* name) {
            std::function<INode*(INode&)> find = [&](INode& node) -> INode* {
                if (node.GetName() == std::string_view(name)) return &node;
                for (int i = 0; i < node.NumberOfChildren(); ++i)
                    if (INode* const found = find(*node.GetChildNode(i))) return found;
                return nullptr;
            };
            INode* const found = find(scene.root);
            if (!found) throw std::out_of_range(name);
            return *found;
        }
        Point3 corner(int i, TimeValue t) {
            return static_cast<TriObject*>(node("Body").EvalWorldState(t).obj)->mesh.verts[std::size_t(i)];
        }
    };
};

#define EXPECT_PLACE(point, X, Y, Z)                                                                         \
    {                                                                                                        \
        const Point3 p = point;                                                                              \
        EXPECT_NEAR(p.x, X, 1e-5);                                                                           \
        EXPECT_NEAR(p.y, Y, 1e-5);                                                                           \
        EXPECT_NEAR(p.z, Z, 1e-5);                                                                           \
    }

TEST_F(HostTest, BuildsTheSceneOfTheFile) {
    {
        Built still(*this, "");
        // z is up in the scene.
        for (const TimeValue t : {0, 2400}) {
            EXPECT_PLACE(still.corner(1, t), 1, 0, 0);
            EXPECT_PLACE(still.corner(2, t), 0, 0, 1);
        }
        EXPECT_TRUE(still.node("Empty").IsGroupHead());
        EXPECT_EQ(still.node("Arm").EvalWorldState(0).obj->SuperClassID(), GEOMOBJECT_CLASS_ID);
        EXPECT_GT(still.node("Arm").GetNodeTM(0).rotation.determinant(), 0); // only its object is mirrored
        EXPECT_LT(still.node("Arm").GetObjectTM(0).rotation.determinant(), 0);
        auto& material = static_cast<QMMaterial&>(*still.node("Body").GetMtl());
        EXPECT_TRUE(material.m_twoSided && material.m_alphaCompare && material.m_opacityOn);
        EXPECT_EQ(material.m_alphaReference, 128);
        auto* const map = static_cast<BitmapTex*>(material.GetSubTexmap(QMMaterial::Diffuse));
        EXPECT_EQ(map->GetMapName(), folder / "scene_textures/red.tga"); // and nowhere else
        BMM_Color_64 pixel;
        ASSERT_NE(map->GetBitmap(0), nullptr);
        map->GetBitmap(0)->GetPixels(0, 0, 1, &pixel);
        EXPECT_GT(pixel.r, 0xF000);
        EXPECT_LT(pixel.b, 0x1000);
        EXPECT_EQ(still.builder->adviceOnFigure(), "A figure takes two exports: one of its skin, with -only "
                                                   "\"Body\", and one of its bones, with -only \"Hips\".\n");
        EXPECT_EQ(showOnly(still.scene.root, {"Hips", "Lost"}), "Lost");
        EXPECT_EQ(still.builder->adviceOnFigure(), "");
        EXPECT_TRUE(still.node("Empty").isHidden && still.node("Body").isHidden);
        EXPECT_FALSE(still.node("Arm").isHidden);
    }
    Built turning(*this, "Turn");
    EXPECT_EQ(turning.scene.animRange.End(), 15 * 160);
    EXPECT_PLACE(turning.corner(1, 0), 1, 0, 0);
    // The arm stands at (0, 2, 0) and turns the corner about it; the third one only by three quarters.
    EXPECT_PLACE(turning.corner(1, 2400), -2, 0, 1);
    EXPECT_PLACE(turning.corner(2, 2400), -0.75f, 0, 1.75f);
    EXPECT_THAT(errorOf([this] { Built(*this, "Run"); }), HasSubstr("there is no animation \"Run\""));
}

// The skin and its animations are exported one by one, and must agree about each joint.
TEST_F(HostTest, JointsAreMirroredAsTheirSkinSays) {
    std::string text = scene;
    text.replace(text.find("[-1, 1, 1]"), 10, "[1, 1, 1]"); // now only the matrices of the skin mirror
    folder.write("scene.gltf", text);
    for (const char* const animation : {"", "Turn"}) {
        Built built(*this, animation);
        EXPECT_EQ(built.node("Hips").objOffsetScale.s.x, -1) << animation;
        EXPECT_EQ(built.node("Arm").objOffsetScale.s.x, -1) << animation;
    }
}

// Whatever stands in a file, it ends in a scene or in an error.
TEST_F(HostTest, SurvivesDamagedFiles) {
    std::mt19937 random(11);
    int errors = 0, scenes = 0;
    const std::string_view values[] = {"-1",         "0",     "1",    "2",  "7",    "99999999",
                                       "4294967296", "1e300", "null", "[]", "\"x\""};
    for (int round = 0; round < 1000; ++round) {
        std::string text = scene;
        for (int changes = 1 + int(random() % 2); changes; --changes) {
            std::size_t at = text.find_first_of("0123456789", random() % text.size());
            if (at == text.npos || (at > text.find("data:") && at < text.find("ggg"))) continue;
            std::size_t end = text.find_first_not_of("0123456789.", at);
            text.replace(at, end - at, values[random() % std::size(values)]);
        }
        folder.write("scene.gltf", text);
        const std::string error = errorOf([&] {
            Built built(*this, round % 2 ? "Turn" : "");
            const std::function<void(INode&)> evaluate = [&](INode& node) {
                node.EvalWorldState(1000);
                for (int i = 0; i < node.NumberOfChildren(); ++i) evaluate(*node.GetChildNode(i));
            };
            evaluate(built.scene.root);
        });
        ++(error.empty() ? scenes : errors);
    }
    EXPECT_GT(errors, 150);
    EXPECT_GT(scenes, 50);
}

TEST_F(HostTest, KeepsToItsFolder) {
    std::string text = scene;
    text.replace(text.find("scene.bin"), 9, "../scene.bin");
    std::filesystem::create_directory(folder / "inner");
    file = folder.write("inner/scene.gltf", text);
    EXPECT_THAT(errorOf([this] { GltfFile reading(file); }), HasSubstr("scene.gltf"));
}

// Artists keep the pictures of each part in a folder of its own, under the same few names.
TEST_F(HostTest, KeepsPicturesOfOneNameApart) {
    std::string text = scene;
    const std::size_t image = text.find("{\"name\": \"../../red\""), end = text.find('}', image) + 1;
    std::string other = text.substr(image, end - image);
    other.replace(other.find("../../red"), 9, "head/Red");
    text.insert(end, ", " + other);
    text.replace(text.find("{\"source\": 0}"), 13, R"({"source": 0}, {"source": 1})");
    text.insert(text.find("{\"name\": \"Red\""),
                R"({"name": "Head", "pbrMetallicRoughness": {"baseColorTexture": {"index": 1}}}, )");
    folder.write("scene.gltf", text);
    Built built(*this, "");
    const auto picture = [&](int material) {
        auto* const map = static_cast<BitmapTex*>(built.materials.at(material)->GetSubTexmap(0));
        return std::filesystem::path(map->GetMapName()).filename().string();
    };
    EXPECT_EQ(picture(0), "Red1.tga");
    EXPECT_EQ(picture(1), "red0.tga");
}

TEST_F(HostTest, RefusesWhatCannotBePlaced) {
    const std::pair<const char*, const char*> cases[] = {
        {R"("matrix": [0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1])", "node 0 has no size"},
        {R"("translation": [1e300, 0, 0])", "too large"},
    };
    for (const auto& [place, error] : cases) {
        std::string text = scene;
        text.replace(text.find("\"scale\": [-1, 1, 1]"), 19, place);
        folder.write("scene.gltf", text);
        EXPECT_THAT(errorOf([this] { Built(*this, ""); }), HasSubstr(error));
    }
}

// The engine shows no colour beside a picture, so that it goes into the picture.
TEST_F(HostTest, MaterialsHaveTheirColorAndAlpha) {
    std::string text = scene;
    text.replace(text.find("\"materials\""), 11, R"("materials": [
        {"name": "Glass", "alphaMode": "BLEND", "pbrMetallicRoughness": {"baseColorFactor": [0.214, 1, 0, 0.3]}},
        {"name": "Wall", "pbrMetallicRoughness": {"baseColorFactor": [0.214, 1, 0, 0.3]}},
        {"name": "Tinted", "alphaMode": "BLEND", "pbrMetallicRoughness":
            {"baseColorFactor": [0.214, 1, 1, 0.4], "baseColorTexture": {"index": 0}}}], "unused")");
    folder.write("scene.gltf", text);
    Built built(*this, "");
    const auto material = [&](int i) -> QMMaterial& {
        return static_cast<QMMaterial&>(*built.materials.at(i));
    };
    EXPECT_NEAR(material(0).m_diffuse.r, 0.5f, 0.001f); // of the light, which people see as half
    EXPECT_TRUE(material(0).m_vertexAlpha);
    EXPECT_FLOAT_EQ(material(0).m_vertexAlphaValue, 0.3f);
    EXPECT_FALSE(material(1).m_vertexAlpha); // opaque, whatever its alpha is
    const auto pixel = [&](int layer) {
        BMM_Color_64 color;
        static_cast<BitmapTex*>(material(2).GetSubTexmap(layer))->GetBitmap(0)->GetPixels(0, 0, 1, &color);
        return color.r / 257;
    };
    EXPECT_NEAR(pixel(QMMaterial::Diffuse), 0.5 * 255, 1);
    EXPECT_EQ(pixel(QMMaterial::Opacity), 102);
}

TEST_F(HostTest, LightsReachAsFarAsTheyAreStrong) {
    std::string text = scene;
    text.replace(text.find("\"nodes\": [0, 3]"), 15, "\"nodes\": [0, 3, 4, 5, 6, 7, 8]");
    text.replace(text.find("\"skin\": 0}"), 11, R"("skin": 0},
        {"name": "Lamp", "extensions": {"KHR_lights_punctual": {"light": 0}}},
        {"name": "Candle", "extensions": {"KHR_lights_punctual": {"light": 1}}},
        {"name": "Torch", "extensions": {"KHR_lights_punctual": {"light": 2}}},
        {"name": "Sun", "extensions": {"KHR_lights_punctual": {"light": 3}}},
        {"name": "Moon", "extensions": {"KHR_lights_punctual": {"light": 4}}})");
    text.replace(text.rfind('}'), 1, R"(, "extensionsUsed": ["KHR_lights_punctual"],
        "extensions": {"KHR_lights_punctual": {"lights": [{"type": "point", "intensity": 64},
            {"type": "point", "intensity": 0.5}, {"type": "spot", "intensity": 9, "range": 20, "spot": {}},
            {"type": "directional", "intensity": 4}, {"type": "directional", "intensity": 1}]}}})");
    folder.write("scene.gltf", text);
    Built built(*this, "");
    const std::tuple<const char*, float, float> lights[] = {
        {"Lamp", 1, 8}, {"Candle", 0.5f, 1}, {"Torch", 1, 20}, {"Sun", 1, 0}, {"Moon", 0.25f, 0}};
    for (const auto& [name, strength, range] : lights) {
        LightState state;
        Interval valid = FOREVER;
        static_cast<LightObject*>(built.node(name).EvalWorldState(0).obj)->EvalLightState(0, valid, &state);
        EXPECT_FLOAT_EQ(state.intens, strength) << name;
        EXPECT_FLOAT_EQ(state.attenEnd, range) << name;
    }
}

TEST_F(HostTest, MeshesHaveTheCoordinatesOfTheirParts) {
    std::string text = scene;
    const auto mesh = [&] {
        folder.write("scene.gltf", text);
        Built built(*this, "");
        return static_cast<TriObject*>(built.node("Body").EvalWorldState(0).obj)->mesh;
    };
    EXPECT_EQ(mesh().tVerts.size(), 3);
    EXPECT_TRUE(mesh().vertCol.empty());
    // Parts without any before and after one that has the second set.
    const std::size_t part = text.find("{\"material\": 0"), end = text.find("}}", part) + 2;
    std::string bare = text.substr(part, end - part), second = bare;
    bare.erase(bare.find("\"TEXCOORD_0\": 1, "), 17);
    second.replace(second.find("\"TEXCOORD_0\""), 12, "\"TEXCOORD_1\"");
    text.replace(part, end - part, bare + ", " + second + ", " + bare);
    const Mesh mixed = mesh();
    EXPECT_TRUE(mixed.tVerts.empty() && mixed.tvFace.empty());
    EXPECT_EQ(mixed.vertCol.size(), 3);
    ASSERT_EQ(mixed.vcFace.size(), 3);
    EXPECT_EQ(mixed.vcFace[1].t[2], 2);
}

// A material that nobody has touched is still the scene's.
TEST_F(HostTest, KeepsOnlyChangedMaterials) {
    std::string text = scene;
    text.replace(text.find("\"materials\": ["), 14, R"("materials": [{"name": "Plain"}, )");
    folder.write("scene.gltf", text);
    const auto save = [this](std::function<void(QMMaterial&)> change) {
        Built built(*this, "");
        MaterialEditor editor(built.materials);
        EXPECT_EQ(gui::run(editor,
                           [&] { // with all pages open in turn
                               auto& list = static_cast<CComboBox&>(*editor.GetDlgItem(1000));
                               for (int i = 1; i >= 0; --i) {
                                   list.SetFocus();
                                   gui::key(list, i ? Qt::Key_Down : Qt::Key_Up);
                               }
                               change(static_cast<QMMaterial&>(*built.materials.at(1)));
                               gui::press(editor, IDOK);
                           }),
                  IDOK);
    };
    save([](QMMaterial&) {});
    EXPECT_FALSE(std::filesystem::exists(folder / "scene.materials"));
    save([](QMMaterial& red) { red.m_fogging = true; });
    text.replace(text.find("{\"name\": \"Plain\""), 16, R"({"name": "Plain", "doubleSided": true)");
    folder.write("scene.gltf", text);
    {
        Built again(*this, "");
        EXPECT_TRUE(static_cast<QMMaterial&>(*again.materials.at(0)).m_twoSided);
        EXPECT_TRUE(static_cast<QMMaterial&>(*again.materials.at(1)).m_fogging);
    }
    save([](QMMaterial& red) { red.m_fogging = false; }); // as the scene has it again
    EXPECT_FALSE(std::filesystem::exists(folder / "scene.materials"));
}

TEST_F(HostTest, KeepsWhatThePagesChange) {
    const std::string own = folder / "final/red.tga"; // named like the scene's picture
    {
        Built built(*this, "");
        MaterialEditor editor(built.materials);
        EXPECT_EQ(gui::run(editor,
                           [&] {
                               gui::picture(editor, "materials");
                               auto& material = static_cast<QMMaterial&>(*built.materials.at(0));
                               material.m_fogging = true;
                               static_cast<QMTexture*>(material.GetSubTexmap(0))->m_filtering = 4;
                               static_cast<QMTexture*>(material.GetSubTexmap(0))->SetMapName(own.c_str());
                               // A layer without a map gets one.
                               editor.PostMessage(WM_TEXMAP_BUTTON, QMMaterial::Specular,
                                                  reinterpret_cast<LPARAM>(static_cast<Mtl*>(&material)));
                               gui::settle();
                               EXPECT_NE(material.GetSubTexmap(QMMaterial::Specular), nullptr);
                               gui::press(editor, 1001);
                               for (QWidget* const widget : editor.widget()->findChildren<QWidget*>())
                                   if (CWnd* const field = CWnd::fromWidget(widget);
                                       field && field->GetDlgCtrlID() == 1015) {
                                       gui::enter(*field->GetParent(), 1015, "20");
                                       gui::key(*field, Qt::Key_Return);
                                       break;
                                   }
                           }),
                  IDOK);
    }
    {
        Built again(*this, "");
        auto& material = static_cast<QMMaterial&>(*again.materials.at(0));
        EXPECT_TRUE(material.m_fogging);
        EXPECT_EQ(material.m_specularExponent, 20);
        EXPECT_EQ(static_cast<QMTexture*>(material.GetSubTexmap(0))->m_filtering, 4);
        EXPECT_EQ(static_cast<QMTexture*>(material.GetSubTexmap(0))->GetMapName(), own);
        EXPECT_EQ(static_cast<QMTexture*>(material.GetSubTexmap(1))->GetMapName(),
                  folder / "scene_textures/red_alpha.tga");
        EXPECT_EQ(material.GetSubTexmap(QMMaterial::Specular)->GetName(), "Red Specular");
    }
    const std::string saved = testkit::readFile(folder / "scene.materials");
    for (std::size_t length = 1; length < saved.size(); length += 7) {
        folder.write("scene.materials", saved.substr(0, length));
        EXPECT_THAT(errorOf([this] { Built(*this, ""); }), HasSubstr("damaged")) << length;
    }
}

TEST_F(HostTest, RunsAsAProgram) {
    const char* const umlauts[] = {"modelhost", "a.glb", "a.qm2", "-only", "K\xC3\xB6rper"};
    EXPECT_THAT(parseCommandLine(5, umlauts)->only, ElementsAre("K\xF6rper")); // as nodes are named
    const char* const twoScenes[] = {"modelhost", "a.glb", file.c_str(),
                                     "-quiet"}; // as a shell writes "*.gl*"
    EXPECT_FALSE(parseCommandLine(4, twoScenes));
    const auto run = [this](std::vector<std::string> arguments) {
        platform::Process program;
        EXPECT_TRUE(program.start(PROGRAM, arguments));
        EXPECT_TRUE(program.wait(std::chrono::minutes(2)));
        return program.exitCode();
    };
    const std::string settings = folder / "settings";
    EXPECT_EQ(run({file, folder / "body.qm2", "-quiet", "-settings", settings, "-only", "Body"}), 0);
    EXPECT_TRUE(std::filesystem::exists(folder / "body.skd"));
    EXPECT_EQ(run({file, folder / "bones.qm2", "-quiet", "-settings", settings, "-only", "Hips"}), 0);
    EXPECT_FALSE(std::filesystem::exists(folder / "bones.skd"));
    EXPECT_EQ(run({file, folder / "all.qm2", "-quiet", "-settings", settings}), 1); // joints have no skin
    EXPECT_FALSE(std::filesystem::exists(folder / "all.qm2"));
    EXPECT_EQ(run({file, folder / "a.qm2", "-quiet", "-settings", settings, "-only", "Nobody"}), 1);
    EXPECT_EQ(run({folder / "lost.glb", folder / "a.qm2", "-quiet"}), 1);
    EXPECT_EQ(run({file}), 1);
    EXPECT_EQ(run({file, "a.qm2", "-animation"}), 1);
}

} // namespace
