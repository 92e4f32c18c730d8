/*
 * Builds scenes with altered materials and checks the plug-in's materials, the picture files that
 * they name, and what is kept beside the scene. Each Built reads everything from the folder again,
 * so one made after a save shows what was really kept. Picture names are mostly compared up to an
 * underscore, since a part that depends on the picture follows. The tests of the editor open its
 * dialog through gui::run, and the function given there acts while the window is open.
 */
#include "outside/mathgfx/Image.h"
#include "platform/windows/ComboBox.h"
#include "platform/windows/tests/Modal.h"
#include "tools/modelhost/LeftOut.h"
#include "tools/modelhost/MaterialEditor.h"
#include "tools/modelhost/tests/SceneFile.h"

using namespace max;
using testing::HasSubstr;
using testkit::errorOf;

// Only for a layer that has a bitmap, as the result is a reference. Layer 0 has the colour and
// layer 1 the alpha made from the same picture. Tests of a layer that may be empty ask
// GetSubTexmap themselves.
static BitmapTex& mapOf(Mtl& material, int layer = 0) {
    return static_cast<BitmapTex&>(*material.GetSubTexmap(layer));
}

// Artists keep the pictures of each part in a folder of its own, under the same few names.
TEST_F(HostTest, KeepsPicturesOfOneNameApart) {
    std::string text = scene;
    // The entry is copied up to the first closing brace, so it must hold no object of its own.
    const std::size_t image = text.find("{\"name\": \"../../red\""), end = text.find('}', image) + 1;
    std::string other = text.substr(image, end - image);
    other.replace(other.find("../../red"), 9, "head/Red");
    text.insert(end, ", " + other);
    text.replace(text.find("{\"source\": 0}"), 13, R"({"source": 0}, {"source": 1})");
    text.insert(text.find("{\"name\": \"Red\""),
                R"({"name": "Head", "pbrMetallicRoughness": {"baseColorTexture": {"index": 1}}}, )");
    folder.write("scene.gltf", text);
    Built built(*this, "");
    // Red and red differ only in case, which is not enough for two files in one folder on every
    // system. Each gets the number of its picture: the copy is picture 1, used by Head, and the
    // first is picture 0, used by Red.
    EXPECT_THAT(mapOf(*built.materials.at(0)).GetMapName(), HasSubstr("/Red1_"));
    EXPECT_THAT(mapOf(*built.materials.at(1)).GetMapName(), HasSubstr("/red0_"));
}

// A link spells the letters of the file that it leads to.
TEST_F(HostTest, KeepsTheNamesOfPictures) {
    // Taken before the change below, which puts a link in place of the embedded data.
    const std::size_t data = text.find("iVBO");
    folder.write(
        "gr\xC3\xB6\xC3\x9F"
        "e.png",
        QByteArray::fromBase64(text.substr(data, text.find('"', data) - data).c_str()).toStdString());
    change("\"uri\": \"data:image/png;base64,", "\"uri\": \"gr%C3%B6%C3%9Fe.png\", \"extras\": \"");
    // The link has %C3%B6 for the two bytes of one letter in UTF-8. The name of the made picture
    // has the same letter as the single byte F6, and likewise DF for %C3%9F.
    EXPECT_THAT(mapOf(*Built(*this, "").materials.at(0)).GetMapName(), HasSubstr("/gr\xF6\xDF"
                                                                                 "e_"));
    // Neither %zz nor a lone % is a code, so both must come through as written and end in an error
    // that names them.
    change("gr%C3%B6%C3%9Fe", "%00%zz%");
    EXPECT_THAT(errorOf([this] { Built(*this, ""); }), HasSubstr("%zz%.png\" is missing"));
}

// Where it lies, and not in the scene: the export takes it from there.
TEST_F(HostTest, KeepsWhatAnArtistHasPainted) {
    const std::string made = mapOf(*Built(*this, "").materials.at(0)).GetMapName();
    // Written under the very name of the made picture, so that only its content tells that it is
    // no longer the made one.
    folder.write("scene_textures/" + SplitPathFile(made), "painted");
    Built again(*this, "");
    // Building the scene again must leave a picture alone that already lies under its name.
    EXPECT_EQ(testkit::readFile(made), "painted");
    again.materials.copyChosenPictures();
    const std::string exported = mapOf(*again.materials.at(0)).GetMapName();
    EXPECT_NE(exported, made); // whose copy beside the model shows the old one
    EXPECT_EQ(testkit::readFile(exported), "painted");
}

// Exports lie beside each other and keep the pictures that are there: another one needs another name. What
// was chosen in the pages goes on to find it, also in older files and in a folder that was copied.
TEST_F(HostTest, FindsItsPicturesAgain) {
    const std::string before = mapOf(*Built(*this, "").materials.at(0)).GetMapName();
    // From here on the file cannot be written by its owner, so the next build has to use it as it
    // is.
    std::filesystem::permissions(before, std::filesystem::perms::owner_read); // as a colleague finds it
    EXPECT_EQ(mapOf(*Built(*this, "").materials.at(0)).GetMapName(), before);
    change("P8z8DwHwAFBQIAX8jx0gAAAABJRU5ErkJggg==", "NgYPj/HwADAgH/OSkZvgAAAABJRU5ErkJggg=="); // blue
    const std::string now = mapOf(*Built(*this, "").materials.at(0)).GetMapName();
    EXPECT_NE(now, before);
    const std::string own = folder.write("final/skin/own.tga", "");
    const std::string beside = folder.write("scene_textures/red.png", "");
    // On the left is the path that was kept, on the right what it must lead to. Pictures made from
    // the scene's own lead to the present one, whether they have a checksum, a colour or neither
    // in their names. Others are looked for by the end of their path: final/skin/own.tga is found
    // below the scene's folder although /gone/hero is not there. What exists stays, and what is
    // found nowhere keeps its path.
    const std::pair<std::string, std::string> cases[] = {
        {before, now},
        {"/gone/hero/scene_textures/red.tga", now},
        {"/gone/hero/scene_textures/red_80FF00.tga", now}, // its material had that colour
        {"/gone/hero/final/skin/own.tga", own},
        {"Z:\\gone\\final\\skin\\own.tga", own},
        {own, own},
        {beside, beside},
        {"/gone/lost.tga", "/gone/lost.tga"},
    };
    const auto keep = [this](const std::string& picture) {
        Built built(*this, "");
        mapOf(*built.materials.at(0)).SetMapName(picture.c_str());
        // A second change, so that the material differs from the scene's whatever becomes of the
        // picture's name.
        static_cast<QMMaterial&>(*built.materials.at(0)).m_fogging = true;
        built.materials.save();
    };
    for (const auto& [kept, found] : cases) {
        keep(kept);
        Built again(*this, "");
        EXPECT_EQ(mapOf(*again.materials.at(0)).GetMapName(), found) << kept;
        // A path that was only brought up to date is no change by the artist, and the editor must
        // not ask about it.
        EXPECT_FALSE(again.materials.isChanged());
    }
    keep(own);
    const testkit::TemporaryFolder colleague;
    std::filesystem::copy(folder.path(), colleague.path(), std::filesystem::copy_options::recursive);
    file = colleague / "scene.gltf";
    Built copied(*this, "");
    // The first folder still exists and the kept path would lead there. The picture beside the
    // copied scene has to win nevertheless, or the copy would depend on the original.
    EXPECT_EQ(mapOf(*copied.materials.at(0)).GetMapName(), colleague / "final/skin/own.tga");
    copied.materials.copyChosenPictures();
    EXPECT_THAT(mapOf(*copied.materials.at(0)).GetMapName(), HasSubstr("/scene_textures/own_"));
    // No game reads PNG. It is one pixel, red and half transparent.
    const QByteArray png =
        QByteArray::fromBase64("iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR4nGP4"
                               "z8DQAAAEgQGALFXOsAAAAABJRU5ErkJggg==");
    mapOf(*copied.materials.at(0))
        .SetMapName(colleague.write("scene_textures/own.png", png.toStdString()).c_str());
    copied.materials.copyChosenPictures();
    // The name now leads to a converted file. Reading it back shows that colour and alpha both
    // came through, with 128 of 255 for the half.
    EXPECT_EQ(G_Image(mapOf(*copied.materials.at(0)).GetMapName()).getPixel(0, 0), G_Color(255, 0, 0, 128));
}

TEST_F(HostTest, MakesOneMaterialOfEqualOnes) {
    change("\"materials\": [", R"("materials": [{"name": "Wall"}, {"name": "Wall", "doubleSided": true},
        {"name": "Wall"}, {"name": "Bones"}, )");
    Built built(*this, "");
    std::vector<std::string> names;
    for (int i = 0; i < built.materials.count(); ++i) names.push_back(built.materials.at(i)->GetName());
    // The third Wall equals the first and shares its material. The second is double-sided, so it
    // is a material of its own; its name is taken and gets the number 2 + 0 = 2. The scene's Bones
    // keeps its name, and the host's own material for bones, added last, becomes Bones 2.
    EXPECT_THAT(names, testing::ElementsAre("Wall", "Wall 2", "Bones", "Red", "Bones 2"));
    EXPECT_EQ(built.materials.get(0), built.materials.get(2));
}

// The engine shows no colour beside a picture, so that it goes into the picture.
TEST_F(HostTest, MaterialsHaveTheirColorAndAlpha) {
    std::string text = scene;
    // The new list ends in the key "unused", which takes over the colon and the old list behind
    // it, so that the JSON stays whole.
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
    // By the sRGB curve: 1.055 * 0.214^(1/2.4) - 0.055 is about 0.5.
    EXPECT_NEAR(material(0).m_diffuse.r, 0.5f, 0.001f); // of the light, which people see as half
    EXPECT_EQ(material(0).m_ambient, material(0).m_diffuse);
    EXPECT_TRUE(material(0).m_vertexAlpha);
    EXPECT_FLOAT_EQ(material(0).m_vertexAlphaValue, 0.3f);
    EXPECT_FALSE(material(1).m_vertexAlpha); // opaque, whatever its alpha is
    const auto pixel = [&](int layer) {
        BMM_Color_64 color;
        static_cast<BitmapTex*>(material(2).GetSubTexmap(layer))->GetBitmap(0)->GetPixels(0, 0, 1, &color);
        // From 16 bits to 8, as 65535 / 257 = 255.
        return color.r / 257;
    };
    EXPECT_NEAR(pixel(QMMaterial::Diffuse), 0.5 * 255, 1);
    // The alpha of the colour goes straight into the picture, without the curve that the red went
    // through: 0.4 * 255 = 102.
    EXPECT_EQ(pixel(QMMaterial::Opacity), 102);
}

TEST_F(HostTest, LampsAndScreensShowTheirOwnLight) {
    change("\"materials\"", R"("materials": [
        {"name": "Lamp", "emissiveFactor": [0.214, 1, 0], "pbrMetallicRoughness": {"baseColorFactor": [0, 0, 0, 1]}},
        {"name": "Screen", "emissiveFactor": [1, 1, 1], "emissiveTexture": {"index": 0},
            "pbrMetallicRoughness": {"baseColorFactor": [0, 0, 0, 1]}},
        {"name": "Sky", "extensions": {"KHR_materials_unlit": {}}},
        {"name": "Dial", "emissiveFactor": [0, 1, 0]}], "unused")");
    // Puts the mesh on the Dial, the only one of the four whose light is lost. What is left out is
    // told for shown meshes alone.
    change("{\"material\": 0,", "{\"material\": 3,");
    Built built(*this, "");
    const auto material = [&](int i) -> QMMaterial& {
        return static_cast<QMMaterial&>(*built.materials.at(i));
    };
    EXPECT_NEAR(material(0).m_diffuse.r, 0.5f, 0.001f);
    EXPECT_NE(material(1).GetSubTexmap(QMMaterial::Diffuse), nullptr);
    // Lamp and Screen are black but for their own light, so that light takes the place of their
    // colour and the scene's lamps do not touch it. The same holds for the unlit Sky. With a
    // picture this is none, without one it is color. The Dial has a white surface besides its
    // glow, so it stays lit.
    constexpr int none = 0, color = 1, gouraud = 2;
    for (const auto& [index, lighting] : {std::pair(0, color), {1, none}, {2, color}, {3, gouraud}})
        EXPECT_EQ(material(index).m_diffuseLighting, lighting) << index;
    // Asked anew at each call, since showOnly changes which meshes are shown.
    const auto leftOut = [&] { return listLeftOut(built.file, built.builder->shownMeshes()); };
    EXPECT_THAT(leftOut(), testing::ElementsAre("the light that materials give off")); // the dial's
    showOnly(built.scene.root, {"Hips"});
    EXPECT_THAT(leftOut(), testing::IsEmpty()); // bones have none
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
                               // Down goes to the second material and Up back to the first, so
                               // that the pages of both have been filled before anything is
                               // changed.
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
    // Merely showing a material in the pages must not count as a change, or the file would hold it
    // against later changes of the scene.
    EXPECT_FALSE(std::filesystem::exists(folder / "scene.materials"));
    save([](QMMaterial& red) { red.m_fogging = true; });
    text.replace(text.find("{\"name\": \"Plain\""), 16, R"({"name": "Plain", "doubleSided": true)");
    folder.write("scene.gltf", text);
    {
        Built again(*this, "");
        // Plain was never touched and follows the scene, which has made it double-sided since. Red
        // keeps what the artist set.
        EXPECT_TRUE(static_cast<QMMaterial&>(*again.materials.at(0)).m_twoSided);
        EXPECT_TRUE(static_cast<QMMaterial&>(*again.materials.at(1)).m_fogging);
    }
    save([](QMMaterial& red) { red.m_fogging = false; }); // as the scene has it again
    // With the last difference gone there is nothing left to keep, and the file has to go too; an
    // old one would bring the fog back.
    EXPECT_FALSE(std::filesystem::exists(folder / "scene.materials"));
}

TEST_F(HostTest, KeepsWhatThePagesChange) {
    // Nothing is written there. The path must still be kept as it is: it lies outside the folder
    // of made pictures, so the like-named one of the scene may not replace it.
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
                               // A posted message waits in the queue, so the layer has its map
                               // only after the queue has been worked off.
                               gui::settle();
                               EXPECT_NE(material.GetSubTexmap(QMMaterial::Specular), nullptr);
                               gui::press(editor, 1001);
                               // The field lies somewhere within the pages, so all widgets are
                               // searched for its number. Those that belong to no CWnd are passed
                               // over.
                               for (QWidget* const widget : editor.widget()->findChildren<QWidget*>())
                                   if (CWnd* const field = CWnd::fromWidget(widget);
                                       field && field->GetDlgCtrlID() == 1015) {
                                       gui::enter(*field->GetParent(), 1015, "20");
                                       gui::key(*field, Qt::Key_Return);
                                       // Return may close the window and its widgets with it, so
                                       // the search does not go on from here.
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
        // This layer was not changed and still has the picture that is made from the scene.
        EXPECT_THAT(mapOf(material, 1).GetMapName(), HasSubstr("/scene_textures/red_alpha_"));
        EXPECT_EQ(material.GetSubTexmap(QMMaterial::Specular)->GetName(), "Red Specular");
    }
    const std::string saved = testkit::readFile(folder / "scene.materials");
    // Cuts the file after 1, 8, 15 bytes and so on. No beginning of it may pass for a shorter good
    // one, which would drop an artist's changes without a word.
    for (std::size_t length = 1; length < saved.size(); length += 7) {
        folder.write("scene.materials", saved.substr(0, length));
        EXPECT_THAT(errorOf([this] { Built(*this, ""); }), HasSubstr("damaged")) << length;
    }
}

// The close box and Escape are easily hit.
TEST_F(HostTest, AsksBeforeItDropsChanges) {
    using platform::Answer;
    const auto closeBox = [](CWnd& editor) { editor.widget()->close(); };
    const auto escape = [](CWnd& editor) { gui::key(editor, Qt::Key_Escape); };
    const auto cancel = [](CWnd& editor) { gui::press(editor, 1003); };
    // Here questions is the number for one try at leaving. Where it is not 0, the test tries
    // twice, as the first answer keeps the window open.
    const struct {
        std::function<void(CWnd&)> leave;
        bool isChanged;
        Answer answer;
        std::size_t questions;
        int result;
    } cases[] = {
        {closeBox, false, Answer::Cancel, 0, IDCANCEL}, {closeBox, true, Answer::No, 1, IDCANCEL},
        {escape, true, Answer::No, 1, IDCANCEL},        {cancel, true, Answer::Cancel, 0, IDCANCEL},
        {closeBox, true, Answer::Yes, 1, IDOK},
    };
    for (const auto& [leave, isChanged, answer, questions, result] : cases) {
        Built built(*this, "");
        MaterialEditor editor(built.materials);
        // For the last case the close box asks, gets Cancel and stays; closed again, it gets Yes,
        // saves and ends with IDOK. That makes two questions. The button 1003 drops the changes
        // without any.
        testkit::Messages messages{Answer::Cancel, answer}; // the first one keeps the window open
        EXPECT_EQ(gui::run(editor,
                           [&] {
                               static_cast<QMMaterial&>(*built.materials.at(0)).m_fogging = isChanged;
                               leave(editor);
                               if (questions) leave(editor);
                           }),
                  result);
        EXPECT_EQ(messages.texts.size(), 2 * questions);
        // Only the way out that saves may leave a file; No and the button must not write one.
        EXPECT_EQ(std::filesystem::exists(folder / "scene.materials"), result == IDOK);
    }
}
