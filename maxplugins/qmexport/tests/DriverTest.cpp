/*
 * Runs the exporter from outside, as the modelling program would: through the functions of the
 * built library, by whole exports into a folder, and with an interface that cancels. The tests
 * look at return values, messages, the order of chunks and the bytes on disk. An export returns 0
 * if it was refused and 1 otherwise, also when it was cancelled or had nothing to write. Refused
 * or cancelled exports must leave the files as they were.
 */
#include "maxplugins/qmexport/tests/ExportedScene.h"
#include "platform/services/Module.h"

#include <gmock/gmock.h>

using namespace max;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

struct DriverTest : ExportedScene {
    // Eight pixels of one colour, without compression.
    std::string picture(const std::string& name, char gray = 0) {
        // A TGA header of 18 bytes, then 2 by 2 pixels of three bytes each. The string is filled
        // with the colour first, so the header has to be cleared afterwards.
        std::string tga(18 + 3 * 4, gray);
        std::fill_n(tga.begin(), 18, '\0');
        // Type 2 is uncompressed true colour; then come the low bytes of width and height and the
        // 24 bits of a pixel.
        tga[2] = 2, tga[12] = 2, tga[14] = 2, tga[16] = 24;
        return folder.write(name, tga);
    }
    QMTexture* texture(const std::string& name, const std::string& file) {
        auto* const made = new QMTexture;
        made->SetName(name);
        made->SetMapName(file.c_str());
        return made;
    }
};

TEST_F(DriverTest, SaysWhatItIs) {
    platform::Module plugin;
    ASSERT_TRUE(plugin.load(MODULE));
    EXPECT_THAT(plugin.function<LibDescriptionFunction>("LibDescription")(),
                HasSubstr("QM Scene Exporter ["));
    EXPECT_EQ(plugin.function<LibNumberClassesFunction>("LibNumberClasses")(), 1);
    EXPECT_EQ(plugin.function<LibVersionFunction>("LibVersion")(), 0x13EC0800);
    auto* const classes = plugin.function<LibClassDescFunction>("LibClassDesc");
    // Index 0 is the only class, and anything above gives null.
    EXPECT_EQ(classes(1), nullptr);
    ASSERT_NE(classes(0), nullptr);
    EXPECT_EQ(classes(0)->SuperClassID(), SCENE_EXPORT_CLASS_ID);
    // Create returns a void pointer made from a SceneExport, so it must be cast back to just that
    // type.
    const std::unique_ptr<SceneExport> exporter(static_cast<SceneExport*>(classes(0)->Create()));
    EXPECT_STREQ(exporter->Ext(0), "qm2");
    EXPECT_STREQ(exporter->Ext(1), "");
}

TEST_F(DriverTest, WritesEverythingInOrderAndTwiceTheSame) {
    settings.environment = 1;
    INode& first = add("First", square());
    add("Mark", new HelperObject, &first);
    add("Second", square());
    const Model model = exported();
    // Nodes follow depth first, so the helper below First stands before Second. The animations of
    // all three nodes come after the last of them.
    EXPECT_THAT(model.chunks,
                ElementsAre(QM2::EnvironmentId, QM2::MaterialListId, QM2::MeshId, QM2::HelperId, QM2::MeshId,
                            QM2::KeyframeAnimationId, QM2::KeyframeAnimationId, QM2::KeyframeAnimationId));
    ASSERT_EQ(exportTo("again.qm2"), 1);
    // Two exports of one scene must agree byte for byte, so nothing may depend on addresses or the
    // time.
    EXPECT_EQ(bytes("model.qm2"), bytes("again.qm2"));
    // With all of this off nothing is left to write. That counts as success, but no file is made.
    settings.environment = settings.materials = settings.geometry = settings.helpers = settings.animation = 0;
    EXPECT_EQ(exportTo("nothing.qm2"), 1);
    EXPECT_FALSE(std::filesystem::exists(folder / "nothing.qm2"));
}

TEST_F(DriverTest, RefusesWhatTheGameCouldNotLoad) {
    auto* const plain = makeMaterial("Same");
    // The cases share one scene and run in this order. Each adds what is refused, and it is hidden
    // again before the next one.
    const struct {
        std::function<void()> prepare;
        const char* message;
    } cases[] = {
        {[&] { add("Square", square()); }, "ERROR: Two objects have a same name: Square"},
        {[&] { add("Bare", square()).SetMtl(nullptr); }, "ERROR: Node Bare has a 0 material"},
        {[&] {
             add("A", square()).SetMtl(plain);
             add("B", square()).SetMtl(makeMaterial("Same"));
         },
         "ERROR: Materials should have a unique name: material \"Same\" already defined."},
        {[&] {
             // A list within a list: the inner one stands where an engine's material is expected,
             // and the message names it.
             auto* const several = new MultiMtl; // of no engine's
             auto* const inner = new MultiMtl;
             inner->SetName("Foreign");
             several->AddSubMtl(inner);
             add("C", square()).SetMtl(several);
         },
         "ERROR: Material \"Foreign\" not a QMMaterial."},
        {[&] {
             auto* const dark = makeMaterial("Dark");
             dark->m_diffuseLighting = 0;
             add("D", square()).SetMtl(dark);
         },
         "ERROR: Material \"Dark\" hasn't got any visible layers."},
        {[&] {
             auto* const masked = makeMaterial("Masked");
             masked->SetSubTexmap(QMMaterial::Diffuse, texture("t", picture("t.tga")));
             // Gloss ends up in the mask layer, which is why the message speaks of a mask.
             masked->SetSubTexmap(QMMaterial::Gloss, texture("t", picture("t.tga")));
             add("E", square()).SetMtl(masked);
         },
         "ERROR: Material \"Masked\" has got mask layer, so diffuse cannot be copy"},
        {[&] {
             auto* const lost = makeMaterial("Lost");
             lost->SetSubTexmap(QMMaterial::Diffuse, texture("t", folder / "lost.tga"));
             add("F", square()).SetMtl(lost);
         },
         "ERROR: Couldn't open texture"},
        {[&] { // which the modelling program shows
             picture("wall.png");
             // The first picture of the list was written by the case of Masked above, so this one
             // relies on running after it.
             folder.write("wall.ifl", "t.tga\nwall.png");
             auto* const modern = makeMaterial("Modern");
             modern->SetSubTexmap(QMMaterial::Diffuse, texture("wall", folder / "wall.ifl"));
             add("G", square()).SetMtl(modern);
         },
         "ERROR: The game cannot show texture \"wall\": The format of the image"},
    };
    add("Square", square());
    ASSERT_EQ(exportTo(), 1) << messages;
    // An earlier good export, which every refused one must leave untouched.
    const std::string before = bytes("model.qm2");
    for (const auto& test : cases) {
        test.prepare();
        EXPECT_EQ(exportTo(), 0);
        EXPECT_THAT(messages, HasSubstr(test.message));
        EXPECT_EQ(bytes("model.qm2"), before);
        // Starts at 1, because child 0 is the good square that keeps the scene exportable. Hidden
        // nodes are not prepared, so their errors do not return in later cases.
        for (int i = 1; i < scene.root.NumberOfChildren(); ++i) scene.root.GetChildNode(i)->isHidden = true;
    }
    // Nothing of the refused cases may linger once their nodes are hidden.
    EXPECT_EQ(exportTo(), 1) << messages;
    EXPECT_EQ(exportTo("no/such/folder.qm2"), 0);
    EXPECT_THAT(messages, HasSubstr("Unable to write to"));
}

struct Impatient : Interface {
    // Says yes from the third question on. The walk asks once at each node, so that is the third
    // node.
    bool GetCancel() override { return ++asked > 2; }
    void ProgressUpdate(int percent, bool, const char* title) override {
        titles.push_back(std::to_string(percent) + " " + title);
    }
    void ProgressEnd() override { ++ended; }
    int asked = 0, ended = 0;
    std::vector<std::string> titles;
};

TEST_F(DriverTest, CancelledLeavesNothing) {
    Impatient program;
    program.plugCfgDir = scene.plugCfgDir;
    for (const char* const name : {"A", "B", "C", "D"}) program.root.AddChild(name);
    settings.write(folder / "QMExport.cfg");
    // Not the 30 that exported animations carry, so a rate that the export changed and did not put
    // back would show at the end.
    SetFrameRate(25);
    QMSceneExport exporter;
    // Cancelling is the user's wish and no failure, hence 1.
    EXPECT_EQ(exporter.DoExport((folder / "model.qm2").c_str(), nullptr, &program, TRUE, 0), 1);
    EXPECT_FALSE(std::filesystem::exists(folder / "model.qm2"));
    // C is announced before the question is asked, so its title still appears; D is never reached.
    EXPECT_THAT(program.titles,
                ElementsAre("10 Geometry for \"A\"", "20 Geometry for \"B\"", "30 Geometry for \"C\""));
    // The progress has to be closed once, also on this way out.
    EXPECT_EQ(program.ended, 1);
    EXPECT_EQ(GetFrameRate(), 25);
}

TEST_F(DriverTest, WritesMaterialsWithTheirTextures) {
    // Two different pictures with the same file name, which meet in the one folder that textures
    // are copied to.
    picture("one/wall.tga", 1);
    picture("two/wall.tga", 2);
    picture("fire1.tga"), picture("fire2.tga");
    // The empty line between the names must not become a frame of its own.
    folder.write("fire.ifl", "fire1.tga\r\n\r\nfire2.tga");
    material = makeMaterial("Wall");
    material->m_twoSided = true;
    material->m_diffuseBlend = 1;
    // An unknown value falls back to 0 in the record.
    material->m_specularLighting = 9; // no such kind
    material->m_diffuse = {1, 0.5f, 0};
    material->m_maskChannel = 1;
    material->SetSubTexmap(QMMaterial::Diffuse, texture("wall", folder / "one/wall.tga"));
    material->SetSubTexmap(QMMaterial::Opacity, texture("holes", folder / "two/wall.tga"));
    material->SetSubTexmap(QMMaterial::Specular, texture("empty", ""));
    QMTexture* const fire = texture("fire", folder / "fire.ifl");
    // The count goes into the mode of the record, which is 4 below.
    fire->m_mipmapMode = 1, fire->m_mipmapCount = 4;
    fire->m_playbackFPS = 12, fire->m_endCondition = 1;
    material->SetSubTexmap(QMMaterial::Gloss, fire);
    add("Square", square());
    // The whole text becomes the name of the material list, while the pictures are copied to the
    // first folder, art.
    settings.texturePath = "art;more art";
    settings.dumpInfo = 1;

    const Model model = exported();
    ASSERT_EQ(model.materials.size(), 1);
    EXPECT_EQ(model.materials[0].name, "art;more art");
    const QM2::QMMaterialChunk& record = model.materials[0].materials.at(0);
    EXPECT_TRUE(record.twoSided);
    EXPECT_EQ(record.diffuse, G_FColor(255, 127.5f, 0));
    EXPECT_EQ(record.specularLightingMode, 0);
    EXPECT_EQ(record.maskChannel, 1);
    // The folder is dropped, only the file name is stored.
    EXPECT_EQ(record.layers[QM2::QMMaterialChunk::DiffuseLayer]->frameNames.at(0), "wall.tga");
    EXPECT_EQ(record.layers[QM2::QMMaterialChunk::OpacityLayer]->textureName, "holes");
    // A texture without a map still gives a layer, with no frames and a warning. A slot without a
    // texture, as the reflection below, gives no layer at all.
    EXPECT_TRUE(record.layers[QM2::QMMaterialChunk::SpecularLayer]->frameNames.empty());
    EXPECT_FALSE(record.layers[QM2::QMMaterialChunk::ReflectionLayer]);
    const QM2::TextureLayerChunk& mask = *record.layers[QM2::QMMaterialChunk::MaskLayer];
    EXPECT_THAT(mask.frameNames, ElementsAre("fire1.tga", "fire2.tga"));
    EXPECT_EQ(mask.mipmapMode, 4);
    EXPECT_EQ(mask.playbackRate, 12);
    EXPECT_EQ(mask.endCondition, QM2::TextureLayerChunk::PingPong);

    EXPECT_THAT(messages, HasSubstr("INFO: Directory"));
    EXPECT_THAT(messages, HasSubstr("WARNING: Texture \"empty\" has no map assigned to it."));
    EXPECT_THAT(messages, HasSubstr("has the same name"));
    // Of the two pictures named wall.tga, the copy is that of the diffuse layer.
    EXPECT_EQ(bytes("art/wall.tga"), bytes("one/wall.tga"));
    // A file that differs from the source is taken for somebody's work: the next export warns and
    // leaves it as it is.
    folder.write("art/wall.tga", "the artist's own");
    exported();
    EXPECT_THAT(messages, HasSubstr("has changed, but already exists - file not overwritten."));
    EXPECT_EQ(bytes("art/wall.tga"), "the artist's own");
}

} // namespace
