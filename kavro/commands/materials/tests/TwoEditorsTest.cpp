/*
 * Checks copying between two running editors. One program makes materials, deletes their image
 * files and copies a wall and then a material, while the other pastes both into an empty level and
 * undoes them. There is one clipboard for both, so they take turns by telling and hearing
 * messages: neither goes on until the other has finished with what is there.
 */
#include "kavro/commands/materials/MaterialTools.h"
#include "kavro/commands/transform/TransformTools.h"
#include "kavro/edits/tests/Materials.h"
#include "kavro/panes/Panes.h"
#include "platform/windows/tests/TwoPrograms.h"

namespace {

// Both programs need the tools, and each gets them from this initializer as it starts.
const bool added = [] {
    KV_Contributions& contributions = KV_Contributions::instance();
    KV_addPanes(contributions);
    KV_addTransformTools(contributions);
    KV_addMaterialTools(contributions);
    return true;
}();

class Editor : public MaterialsTest {
public:
    // The object is made by hand and not by the test framework, so the set-up of the suite has to
    // be called here.
    static void play(bool isFirst) {
        SetUpTestSuite();
        Editor editor;
        isFirst ? editor.give() : editor.take();
    }
    // Pure in the base class, and needed only so that an Editor can be created.
    void TestBody() override {}

private:
    void give() {
        const gui::SecondProgram other;
        KV_Material *const clay = add("Stone", "Clay", paint("clay.tga", {200, 60, 40})),
                           *const ash = add("Stone", "Ash", paint("ash.tga", {60, 60, 60}));
        wall().setMaterial(clay);
        // From here on the pictures exist only in the level, so the other program can get them
        // from the clipboard alone.
        for (const char* picture : {"clay.tga", "ash.tga"}) std::filesystem::remove(pictures / picture);
        document()->accessSelection()->clear();
        document()->accessSelection()->addSubTrees(true, dynamic_cast<KV_LevelEntity*>(wall().getParent()));
        gui::key(view(), Qt::Key_F5); // object mode
        ASSERT_TRUE(run("KV_CopyEntitiesCommand"));
        gui::tell("entities copied");
        // Copying the material would replace the entities on the clipboard, so it waits for them
        // to be pasted.
        ASSERT_TRUE(gui::hear("entities pasted"));
        choose({ash});
        ASSERT_TRUE(run("KV_CopyMaterialsCommand"));
        gui::tell("material copied");
        ASSERT_TRUE(gui::hear("material pasted"));
    }

    void take() {
        openEmptyLevel();
        gui::key(view(), Qt::Key_F5); // object mode
        // Remembered because pasting entities brings in the category Stone, and the material is
        // meant for this one.
        KV_MaterialsCategory* const standard = controller().getCurrentCategory();
        const std::string before = materialBytes();
        ASSERT_EQ(textures().list().count(), 0);
        const testkit::Messages messages;

        ASSERT_TRUE(gui::hear("entities copied"));
        ASSERT_TRUE(run("KV_PasteEntitiesCommand"));
        // Pasted entities bring their material along under its own category, while a pasted
        // material goes to the current one.
        const KV_Material* const clay = all().find("Stone", "Clay");
        ASSERT_NE(clay, nullptr);
        EXPECT_EQ(clay->getThumbnail()->getPixel(30, 30), G_Color(200, 60, 40));
        EXPECT_EQ(wall().getMaterial(), clay);
        gui::tell("entities pasted");

        ASSERT_TRUE(gui::hear("material copied"));
        controller().setCurrentCategory(standard);
        ASSERT_TRUE(run("KV_PasteMaterialsCommand"));
        const KV_Material* const ash = all().find("Default", "Ash");
        ASSERT_NE(ash, nullptr);
        EXPECT_EQ(ash->getThumbnail()->getPixel(30, 30), G_Color(60, 60, 60));
        EXPECT_THAT(messages.texts, testing::IsEmpty());
        // Takes back the material first and then the entities, after which neither materials nor
        // textures may remain.
        undo();
        undo();
        EXPECT_TRUE(materialBytes() == before);
        EXPECT_EQ(textures().list().count(), 0);
        // Told last, since the first program waits for it before it ends. An ASSERT that fails
        // returns earlier and never tells.
        gui::tell("material pasted");
    }
};

TEST(TwoEditorsTest, WhatIsCopiedInOneIsPastedInTheOther) { gui::playTwoPrograms(Editor::play); }

} // namespace
