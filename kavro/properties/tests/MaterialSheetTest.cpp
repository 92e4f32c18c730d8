/*
 * Drives the material properties dialog as a user would and checks what reaches the materials, the
 * level's bytes and the undo stack. The fixture makes two materials in one category; open()
 * selects materials, hands the viewer a fresh undo record and only then shows the sheet. Tests put
 * values into rows, call apply(), and often compare levelBytes() from before with the bytes after
 * undo(), so a leftover in the level would show. Text that must be taken in before apply() goes
 * through enter(), which moves the focus away.
 */
#include "SheetTest.h"
#include "kavro/edits/tests/Materials.h"
#include "kavro/framework/ViewEvents.h"
#include "kavro/properties/MaterialOptions.h"
#include "kavro/properties/MaterialPropertiesDlg.h"
#include "kavro/properties/MaterialPropertiesUndo.h"
#include "platform/services/DiskPath.h"

#include <ctime>

using namespace material_options;
using testing::ElementsAre;

namespace {

// SheetTest has an add and a choose of its own, for entities and for choices in a row. The
// using-declarations settle which base a plain call means; without them the lookup would be
// ambiguous.
class MaterialSheetTest : public SheetTest, protected MaterialHands {
protected:
    using MaterialHands::add;
    using MaterialHands::choose;
    using SheetTest::levelBytes;
    using SheetTest::undo;
    using SheetTest::undoStack;

    // The two pictures differ in kind on purpose: clay has a TGA file and ash a DDS file, which
    // decides whether the alpha rows can be used.
    MaterialSheetTest() {
        clay = add("Stone", "Clay", paint("clay.tga", {200, 60, 40}));
        ash = add("Stone", "Ash", paintDds("ash.dds"));
    }
    ~MaterialSheetTest() override { viewer.close(); } // before its sheet goes
    // The order matters: the selection has to stand before the sheet is shown, because the sheet
    // keeps to the materials it was opened for, and the record has to be there before the first
    // apply().
    void open(std::initializer_list<KV_Material*> materials) {
        choose(materials);
        viewer.setUndoRecord(R_new<KV_MaterialPropertiesUndo>());
        viewer.show(sheet, false);
        gui::settle();
    }
    bool isEnabled(int id) { return field(id).IsWindowEnabled(); }
    // False means either unchecked or no common value, since getCheckOption() fails when the
    // materials differ.
    bool isChecked(int id) {
        bool value = false;
        return list().getCheckOption(id, value) && value;
    }
    // Types, and leaves the field.
    void enter(int id, const CString& value) {
        type(id, value);
        // The focus must really move for the text to be taken in. Name is the usual target, so
        // typing into Name itself needs another one.
        field(id == Name ? AdultContent : Name).SetFocus();
        gui::settle();
    }

    KV_Material *clay, *ash;
    KV_MaterialPropertiesDlg sheet;
};

TEST_F(MaterialSheetTest, ShowsWhatMaterialsShareAndLeavesThemAlone) {
    const std::string before = levelBytes();
    open({clay, ash});
    gui::picture(viewer.accessDialog(), "two materials");
    EXPECT_EQ(text(Name), "---");
    EXPECT_FALSE(isEnabled(AlphaBlend)) << "a picture that is no DDS file has no transparent places";
    EXPECT_TRUE(viewer.apply());
    EXPECT_TRUE(levelBytes() == before);
    EXPECT_TRUE(undoStack().isEmpty());
    click(DoubleSided);
    EXPECT_TRUE(viewer.apply());
    EXPECT_TRUE(clay->isDoubleSided() && ash->isDoubleSided());
    // Both materials were written, yet their order in the category is as before.
    EXPECT_THAT(names("Stone"), ElementsAre("Clay", "Ash"));
    undo();
    EXPECT_TRUE(levelBytes() == before);
}

TEST_F(MaterialSheetTest, ASecondApplyBelongsToTheSameStep) {
    const std::string before = levelBytes();
    open({clay});
    enter(Name, "Loam");
    EXPECT_TRUE(viewer.apply());
    enter(Framerate, "7");
    click(AdultContent);
    EXPECT_TRUE(viewer.apply());
    // Depth zero shows that no macro was left open, and the single step holds the name, the frame
    // rate and the check together.
    EXPECT_EQ(undoStack().getMacroDepth(), 0);
    EXPECT_EQ(undoStack().getStepCount(), 1);
    EXPECT_STREQ(clay->name(), "Loam");
    undo();
    EXPECT_TRUE(levelBytes() == before);
    EXPECT_TRUE(viewer.apply()) << "what the sheet shows, as a new step";
    EXPECT_STREQ(clay->name(), "Loam");
    undo();
    EXPECT_TRUE(levelBytes() == before);

    // The sheet goes on with what it was opened for.
    controller().clearSelectedMaterials();
    // The selection now says ash while the sheet still holds clay. Applying must follow the sheet,
    // or ash would be given clay's values.
    controller().selectMaterial(ash);
    EXPECT_TRUE(viewer.apply());
    EXPECT_STREQ(clay->name(), "Loam");
    EXPECT_STREQ(ash->name(), "Ash");
}

TEST_F(MaterialSheetTest, ARefusedApplyChangesNothing) {
    const std::string before = levelBytes();
    open({clay, ash});
    click(DoubleSided);
    // Detail without a file name is what gets the whole apply refused, so the valid DoubleSided
    // edit beside it must not get through either.
    click(WithDetail);
    {
        const testkit::Messages messages;
        EXPECT_FALSE(viewer.apply());
        EXPECT_THAT(messages.texts, ElementsAre("Error setting detail texture file, file name is empty"));
    }
    EXPECT_TRUE(levelBytes() == before);
    EXPECT_TRUE(undoStack().isEmpty());
    EXPECT_EQ(undoStack().getMacroDepth(), 0);
    // Both clicks are still pending in the sheet, so supplying the missing name is enough for the
    // next apply to succeed.
    enter(DetailName, paint("detail.tga", {9, 9, 9}));
    EXPECT_TRUE(viewer.apply());
    EXPECT_EQ(ash->getBlendType(), BLEND_DETAIL);
    EXPECT_EQ(clay->getDetailTexture(), ash->getDetailTexture());
    undo();
    EXPECT_TRUE(levelBytes() == before);
}

TEST_F(MaterialSheetTest, RowsFollowTheTextures) {
    open({ash});
    const int textureCount = textures().list().count();
    click(AlphaBlend);
    EXPECT_TRUE(isChecked(AlphaBlend) && !isChecked(Normal));
    EXPECT_FALSE(isEnabled(Reflection));

    // The names are given in falling order to show that the row sorts them: "b;a" is read back as
    // "a;b". Two frames make VisibleFrame usable, and as they are TGA files the blend choice falls
    // back from AlphaBlend to Normal.
    const CString b = paint("b.tga", {1, 1, 1}), a = paint("a.tga", {2, 2, 2});
    enter(DiffuseName, b + ";" + a);
    EXPECT_EQ(text(DiffuseName), (a + ";" + b).GetString());
    EXPECT_TRUE(isEnabled(VisibleFrame));
    EXPECT_TRUE(isChecked(Normal) && !isEnabled(AlphaBlend) && !isEnabled(AlphaCompare));
    const std::string storedA = platform::storedName(a.GetString()),
                      storedB = platform::storedName(b.GetString());
    EXPECT_EQ(text(Name), storedA);
    EXPECT_EQ(textures().list().count(), textureCount) << "looking at a texture does not bring it in";
    {
        const testkit::Messages messages;
        // Four entries are refused as the focus leaves them, with one message for each. Two frames
        // are numbered 0 and 1, so 2 is already too large.
        enter(VisibleFrame, "2");
        enter(DiffuseName, a + ";" + paint("large.tga", {2, 2, 2}, 16));
        enter(LightName, "gone.tga");
        enter(Name, "Clay");
        EXPECT_THAT(messages.texts, ElementsAre("UI Visible Frame: Maximum valid value is 1",
                                                "Animated textures must be in same format",
                                                "Error setting light texture file, file doesn't exist",
                                                "Material name already exists in the category"));
    }
    enter(VisibleFrame, "1");
    enter(LightName, a);
    EXPECT_TRUE(isEnabled(LightWidth));
    EXPECT_TRUE(viewer.apply());
    EXPECT_EQ(ash->getDiffuseTextures().size(), 2u);
    // Frame 1 of the sorted pair a, b is b, so that is the texture the material reports.
    EXPECT_EQ(ash->getTexture()->name(), storedB.c_str()) << "as the level names it already";
    EXPECT_EQ(ash->getLightTexture()->name(), storedA.c_str());
    EXPECT_EQ(ash->getBlendType(), BLEND_NONE);

    enter(DiffuseName, paintDds("other.dds"));
    EXPECT_TRUE(isEnabled(AlphaBlend) && !isEnabled(VisibleFrame));
    click(Reflection);
    EXPECT_TRUE(isEnabled(ReflectionName) && !isEnabled(Gloss) && !isEnabled(AlphaBlend));
    enter(ReflectionName, a);
    // Gloss waited for a reflection texture; GlossName stays disabled even now.
    EXPECT_TRUE(isEnabled(Gloss) && !isEnabled(GlossName));
    gui::picture(viewer.accessDialog(), "a material with reflection");
}

// Nor is anything asked of a level that is gone.
TEST_F(MaterialSheetTest, WhatIsGivenUpIsNotChecked) {
    const testkit::Messages messages;
    // Only the first letter picks the way out: E presses the key, C the button, and the remaining
    // one closes the level.
    for (const char* const way : {"Escape", "Cancel", "the level closes"}) {
        open({clay});
        gui::show(viewer.accessDialog());
        type(DiffuseName, "gone.tga");
        // The wrong name has to be still in the focused field. Had the focus moved earlier, the
        // check on leaving would have run before the sheet was given up.
        ASSERT_EQ(CWnd::GetFocus(), &field(DiffuseName));
        if (*way == 'E')
            gui::key(field(DiffuseName), Qt::Key_Escape);
        else if (*way == 'C')
            gui::press(viewer.accessDialog(), IDCANCEL);
        else
            close();
        gui::settle();
        EXPECT_FALSE(viewer.accessDialog().IsWindowVisible()) << way;
    }
    EXPECT_THAT(messages.texts, ElementsAre());
}

TEST_F(MaterialSheetTest, ThousandsOfMaterialsAreNoBurden) {
    for (int i = 0; i != 5000; ++i) add("Stone", std::to_string(i).c_str(), clay->getTexture()->name());
    controller().setCurrentCategory(clay->getParent());
    for (KV_Material* material : clay->getParent()->accessList()) controller().selectMaterial(material);
    // The start is captured once, when the lambda is made, so later calls give processor time
    // since then and the three figures printed are running totals.
    const auto seconds = [start = std::clock()] { return double(std::clock() - start) / CLOCKS_PER_SEC; };
    viewer.setUndoRecord(R_new<KV_MaterialPropertiesUndo>());
    viewer.show(sheet, false);
    const double opened = seconds();
    list().editOption(DoubleSided, true);
    EXPECT_TRUE(viewer.apply());
    const double applied = seconds();
    undo();
    std::printf("opened after %.2f s, applied after %.2f s, undone after %.2f s\n", opened, applied,
                seconds());
    EXPECT_FALSE(clay->isDoubleSided());
    EXPECT_LT(seconds(), 5);
}

TEST_F(MaterialSheetTest, OpensFromThePaneAndClosesWithTheLevel) {
    choose({clay});
    EXPECT_EQ(modes().executeCommand(KV_EVENT_MATERIAL_DOUBLE_CLICK, nullptr), KV_DONE);
    gui::settle();
    // Here the application shows the sheet, not the fixture's viewer, so the window has to be
    // found by its title.
    const auto openSheet = [] {
        for (QWidget* window : QApplication::topLevelWidgets())
            if (window->isVisible() && window->windowTitle() == "Material properties") return window;
        return static_cast<QWidget*>(nullptr);
    };
    ASSERT_NE(openSheet(), nullptr);
    // What was typed for one material stays when the sheet shows the next one.
    dynamic_cast<MFC_PropertyCtrl&>(*CWnd::fromWidget(openSheet())->GetDlgItem(1000))
        .editOption(DoubleSided, true);
    // The edit on clay was not applied by hand. Opening the sheet for ash must store it in clay
    // and must not carry it over to ash.
    choose({ash});
    modes().executeCommand(KV_EVENT_MATERIAL_DOUBLE_CLICK, nullptr);
    EXPECT_TRUE(clay->isDoubleSided());
    EXPECT_FALSE(ash->isDoubleSided());
    close();
    EXPECT_EQ(openSheet(), nullptr);
}

} // namespace
