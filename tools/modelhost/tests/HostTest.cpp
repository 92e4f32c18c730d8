/*
 * Gives the host whole, altered and damaged scenes and checks the errors, warnings and files that
 * come of them. The first tests stay in this process: they change the text of one small scene,
 * then read or build it. The last two start the real program and judge it by its exit code and by
 * what lies beside the model.
 */
#include "bedrock/MemoryFile.h"
#include "models/records/ChunkId.h"
#include "models/records/MaterialChunks.h"
#include "platform/services/Process.h"
#include "tools/modelhost/CommandLine.h"
#include "tools/modelhost/LeftOut.h"
#include "tools/modelhost/tests/SceneFile.h"

#include <random>

using namespace max;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testkit::errorOf;

// Whatever stands in a file, it ends in a scene or in an error.
TEST_F(HostTest, SurvivesDamagedFiles) {
    // A fixed seed makes the same thousand files in each run, so that a failure can be repeated
    // and the counts at the end hold.
    std::mt19937 random(11);
    int errors = 0, scenes = 0;
    // Among them are a negative index, one far past any list, 2 to the power of 32, which is 0
    // when cut to 32 bits, a number too large for a float, and values of another type.
    const std::string_view values[] = {"-1",         "0",     "1",    "2",  "7",    "99999999",
                                       "4294967296", "1e300", "null", "[]", "\"x\""};
    for (int round = 0; round < 1000; ++round) {
        std::string text = scene;
        for (int changes = 1 + int(random() % 2); changes; --changes) {
            // The search starts anywhere, also within a number: from the 2 of 1024, the value -1
            // makes 10-1, which is no JSON at all.
            std::size_t at = text.find_first_of("0123456789", random() % text.size());
            // Digits of the embedded picture are passed over. Such a change is spent all the same,
            // so that a round may leave the scene whole. Without the test for npos the replacement
            // would throw outside of errorOf.
            if (at == text.npos || (at > text.find("data:") && at < text.find("ggg"))) continue;
            std::size_t end = text.find_first_not_of("0123456789.", at);
            text.replace(at, end - at, values[random() % std::size(values)]);
        }
        folder.write("scene.gltf", text);
        const std::string error = errorOf([&] {
            Built built(*this, round % 2 ? "Turn" : "");
            // Some damage may show only when a node is evaluated, so the walk goes through the
            // whole tree and not just through the building of it.
            const std::function<void(INode&)> evaluate = [&](INode& node) {
                node.EvalWorldState(1000);
                for (int i = 0; i < node.NumberOfChildren(); ++i) evaluate(*node.GetChildNode(i));
            };
            evaluate(built.scene.root);
        });
        ++(error.empty() ? scenes : errors);
    }
    // Both ends must be common: few errors would mean that the damage hits nothing, few scenes
    // that nearly everything is refused.
    EXPECT_GT(errors, 150);
    EXPECT_GT(scenes, 50);
}

TEST_F(HostTest, SaysWhatItCannotRead) {
    // Both have 20,000 opening brackets, but in the second they stand inside a text that ends in
    // an escaped quote. Whoever counts depth without following texts and escapes would refuse a
    // good file.
    const std::string deep(20'000, '['), flat = "\"" + std::string(20'000, '[') + "\\\"\"";
    // Where a file name replaces the embedded picture, the new part closes the text and opens
    // "extras", which takes up the rest of the old data and keeps the JSON whole.
    const struct {
        const char* part;
        std::string other;
        const char* error;
    } cases[] = {
        {"\"version\": \"2.0\"", "\"version\": \"1.0\"", "the scene is glTF 1.0"},
        {"\"version\": \"2.0\"", "\"version\": 1", "does not say that it is glTF 2.0"},
        {"\"nodes\": [0, 3]", "\"nodes\": []", "there is nothing in the scene"},
        {"\"scene\": 0,", R"("extensionsRequired": ["KHR_draco_mesh_compression"],)",
         "compressed (KHR_draco_mesh_compression)"},
        {"\"scene\": 0,", "\"extras\": " + deep + std::string(20'000, ']') + ",", "nests too deep"},
        {"\"scene\": 0,", "\"extras\": " + flat + ",", ""},
        {"{\"source\": 0}", R"({"extensions": {"KHR_texture_basisu": {"source": 0}}})", "KHR_texture_basisu"},
        {"data:image/png;base64,iVBO", "maps/Skin.png\", \"extras\": \"", "\"maps/Skin.png\" is missing"},
        {"data:image/png;base64,iVBO", "scene.bin\", \"extras\": \"",
         "\"scene.bin\" is neither PNG nor JPEG"},
        {"base64,iVBO", "base64,iVBP", "\"../../red\" is neither PNG nor JPEG"},
        // Its table has more codes than there can be.
        {"png;base64,iVBO", "jpeg;base64,/9j/xBADAP//////////////////////\", \"extras\": \"",
         "\"../../red\" is neither PNG nor JPEG"},
    };
    for (const auto& [part, other, error] : cases) {
        text = scene;
        change(part, other);
        const std::string found = errorOf([this] { Built(*this, ""); });
        EXPECT_THAT(found, HasSubstr(error));
        // An empty text is part of every text, so the check above says nothing about the case that
        // must succeed. This one does.
        EXPECT_EQ(found.empty(), !*error) << found;
    }
}

TEST_F(HostTest, TellsWhatItLeavesOut) {
    const struct {
        const char *part, *other, *kind;
    } cases[] = {
        {"\"TEXCOORD_0\"", "\"COLOR_0\"", "the colours of vertices"},
        {"\"TEXCOORD_0\"", "\"JOINTS_1\"", "more than four joints for a vertex"},
        {"{\"material\": 0,", "{\"targets\": [{\"POSITION\": 0}],", "shape keys"},
        {"{\"material\": 0,", "{\"mode\": 1,", "points and lines"},
        {"\"scene\": 0,", R"("cameras": [{"type": "orthographic", "orthographic": {"xmag": 1, "ymag": 1,
            "zfar": 9, "znear": 1}}],)",
         "cameras without perspective"},
        {"\"doubleSided\": true", "\"emissiveFactor\": [0, 1, 0]", "the light that materials give off"},
        {"\"doubleSided\": true", "\"normalTexture\": {\"index\": 0}", "normal maps"},
        {"\"doubleSided\": true", "\"extensions\": {\"KHR_materials_transmission\": {}}", "transmission"},
        {R"("pbrMetallicRoughness": {"baseColorTexture": {"index": 0}})",
         R"("extensions": {"KHR_materials_pbrSpecularGlossiness": {"diffuseTexture": {"index": 0}}})",
         "(KHR_materials_pbrSpecularGlossiness)"},
        {"{\"index\": 0}", R"({"index": 0, "extensions": {"KHR_texture_transform": {"scale": [2, 2]}}})",
         "(KHR_texture_transform)"},
        {"\"scene\": 0,", R"("extensionsRequired": ["KHR_materials_unlit", "KHR_materials_variants"],)",
         "KHR_materials_variants, which the scene requires"},
    };
    // The unchanged scene gives no warning, so that the single one demanded of each case comes
    // from its change alone.
    EXPECT_THAT(listLeftOut(GltfFile(file), {0}), IsEmpty());
    for (const auto& [part, other, kind] : cases) {
        text = scene;
        change(part, other);
        EXPECT_THAT(listLeftOut(GltfFile(file), {0}), ElementsAre(HasSubstr(kind)));
    }
}

TEST_F(HostTest, KeepsToItsFolder) {
    change("scene.bin", "./scene.bin");
    EXPECT_NO_THROW(GltfFile{file});
    std::string text = scene;
    text.replace(text.find("scene.bin"), 9, "../scene.bin");
    std::filesystem::create_directory(folder / "inner");
    file = folder.write("inner/scene.gltf", text);
    // The error has to come from the way out of the folder: the scene itself is well-formed and
    // differs from the readable one only in that path.
    EXPECT_THAT(errorOf([this] { GltfFile reading(file); }), HasSubstr("scene.gltf"));
}

// An empty answer equals no number, so a program that has no exit code fails the comparisons too.
static std::optional<int> run(std::vector<std::string> arguments) {
    platform::Process program;
    EXPECT_TRUE(program.start(PROGRAM, arguments));
    EXPECT_TRUE(program.wait(std::chrono::minutes(2)));
    return program.exitCode();
}

TEST_F(HostTest, RunsAsAProgram) {
    const char* const umlauts[] = {"modelhost", "a.glb", "a.qm2", "-only", "K\xC3\xB6rper"};
    EXPECT_THAT(parseCommandLine(5, umlauts)->only, ElementsAre("K\xF6rper")); // as nodes are named
    const char* const twoScenes[] = {"modelhost", "a.glb", file.c_str(),
                                     "-quiet"}; // as a shell writes "*.gl*"
    EXPECT_FALSE(parseCommandLine(4, twoScenes));
    const std::string settings = folder / "settings";
    EXPECT_EQ(run({file, folder / "body.qm2", "-quiet", "-settings", settings, "-only", "Body"}), 0);
    EXPECT_TRUE(std::filesystem::exists(folder / "body.skd"));
    // One that was painted anew comes beside the other, which older exports show.
    const auto pictures = [this] {
        return std::ranges::count_if(std::filesystem::directory_iterator(folder.path()),
                                     [](const auto& entry) { return entry.path().extension() == ".tga"; });
    };
    EXPECT_EQ(pictures(), 2); // the second is its alpha
    change("P8z8DwHwAFBQIAX8jx0gAAAABJRU5ErkJggg==", "NgYPj/HwADAgH/OSkZvgAAAABJRU5ErkJggg==");
    EXPECT_EQ(run({file, folder / "body.qm2", "-quiet", "-settings", settings, "-only", "Body"}), 0);
    // Only the colour was painted anew. The alpha is as before and keeps its file, which makes
    // three pictures and not four.
    EXPECT_EQ(pictures(), 3);
    EXPECT_EQ(run({file, folder / "bones.qm2", "-quiet", "-settings", settings, "-only", "Hips"}), 0);
    EXPECT_FALSE(std::filesystem::exists(folder / "bones.skd"));
    EXPECT_EQ(run({file, folder / "all.qm2", "-quiet", "-settings", settings}), 1); // joints have no skin
    EXPECT_FALSE(std::filesystem::exists(folder / "all.qm2"));
    // The rest fail for a reason each: an unknown node, a scene that is not there, no model, and
    // an option that ends the line without its value.
    EXPECT_EQ(run({file, folder / "a.qm2", "-quiet", "-settings", settings, "-only", "Nobody"}), 1);
    EXPECT_EQ(run({folder / "lost.glb", folder / "a.qm2", "-quiet"}), 1);
    EXPECT_EQ(run({file}), 1);
    EXPECT_EQ(run({file, "a.qm2", "-animation"}), 1);
}

// The engine counts light twice on pictures, and only once on these.
TEST_F(HostTest, PlainColorsAreAsBrightAsPictures) {
    change("{\"baseColorTexture\": {\"index\": 0}}", "{}");
    ASSERT_EQ(run({file, folder / "body.qm2", "-quiet", "-settings", folder / "settings", "-only", "Body"}),
              0);
    const std::string content = testkit::readFile(folder / "body.qm2");
    R_MemoryFile model(content.data(), unsigned(content.size()), false);
    while (model.peekChunk().getID() != QM2::MaterialListId) model.skipChunk();
    QM2::MaterialListChunk list;
    model >> list;
    ASSERT_EQ(list.materials.size(), 1);
    // White is 255, and twice that is 510: a value above the usual range has to survive the
    // export.
    EXPECT_EQ(list.materials[0].diffuse, G_FColor(510, 510, 510));
    EXPECT_EQ(list.materials[0].ambient, G_FColor(510, 510, 510));
}
