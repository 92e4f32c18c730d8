/*
 * Runs the material commands by name, or through the menu, keys and buttons of the panes, and
 * looks at what they leave in the level. Most tests take the bytes of the level first, run a
 * command, check categories, walls and messages, and then undo and compare the bytes again.
 * Dialogs, menus and message boxes would block the test, so their answers are arranged before the
 * command runs. The fixture supplies three materials, one of them on a wall, and the tests build
 * prefabs, rooms and clipboard data on top of these.
 */
#include "bedrock/MemoryFile.h"
#include "kavro/commands/materials/MaterialTools.h"
#include "kavro/commands/materials/RefreshTextureUndo.h"
#include "kavro/commands/transform/TransformTools.h"
#include "kavro/edits/MeshChangeUndo.h"
#include "kavro/edits/PrefabUpdater.h"
#include "kavro/edits/tests/Materials.h"
#include "kavro/framework/DisplayFilter.h"
#include "kavro/framework/ViewEvents.h"
#include "kavro/panes/MaterialView.h"
#include "kavro/panes/Panes.h"
#include "kavro/properties/PropertySheets.h"
#include "platform/services/DiskPath.h"
#include "platform/windows/Clipboard.h"
#include "platform/windows/tests/Modal.h"
#include "scenedoc/document/SharedDB.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/geometry/tests/MeshFixture.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QPushButton>
#include <random>

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

// The value is never read: its initializer puts panes, sheets and tools into the shared
// contributions before main starts any test. Without it the commands could not be found by name.
const bool added = [] {
    KV_Contributions& contributions = KV_Contributions::instance();
    KV_addPanes(contributions);
    KV_addPropertySheets(contributions);
    KV_addTransformTools(contributions);
    KV_addMaterialTools(contributions);
    return true;
}();

class MaterialCommandsTest : public MaterialsTest {
protected:
    // Stone and Metal both hold a material called Ash, so that moving or copying between them runs
    // into a taken name. Clay is on a wall and therefore in use, while the two others are not.
    MaterialCommandsTest() {
        clay = add("Stone", "Clay", paint("clay.tga", {200, 60, 40}));
        ash = add("Stone", "Ash", paint("ash.tga", {60, 60, 60}));
        rust = add("Metal", "Ash", paint("rust.tga", {160, 80, 40}));
        wall().setMaterial(clay);
    }
    // Runs a command that asks for a category.
    static bool runWith(const char* command, const char* category) {
        // Set up before the command runs, as the command does not return until its dialog is
        // closed.
        gui::whenModal([category](QWidget& dialog) {
            auto* const box = dialog.findChild<QComboBox*>();
            // An unknown category gives index -1, which leaves the box without text, and the
            // expectation below then fails instead of another category being taken.
            box->setCurrentIndex(box->findText(category));
            EXPECT_EQ(box->currentText(), category);
            gui::picture(*MFC_MainFrame::getInstance(), "choosing a category");
            QTest::keyClick(box, Qt::Key_Return);
        });
        return run(command);
    }
    // The kind is an index into the names below: 0 cuts, 1 copies and 2 pastes. The pane is made
    // active first, since the commands work on the active view. The result is false both when no
    // such command is found and when it declines to run.
    static bool runFromPane(int kind) { // cut, copy or paste
        frame().setActiveView(MFC_MaterialView::getInstance());
        KV_Command* command = nullptr;
        for (unsigned id = KV_CommandsMgr::FirstId; id < KV_CommandsMgr::FirstId + 1000; ++id) {
            KV_CommandItem* const item = modes().findItem(id);
            static constexpr const char* names[] = {"Cut", "Copy", "Paste"};
            // Name and class must both fit, because other commands may be called Copy or Paste as
            // well.
            if (item && item->getCommand()->getName() == names[kind] &&
                KV_className(typeid(*item->getCommand())) == "KV_CutCopyPasteCommand")
                command = item->getCommand();
        }
        KV_CommandParams params;
        return command && modes().executeCommand(command->getId(), &params) != KV_NOT_EXECUTED;
    }

    KV_Material *clay, *ash, *rust;
};

// Metal has an Ash already. A moved Ash is therefore renamed to [1]Ash, while a copied one is left
// out and only Clay arrives. Merging takes all of Stone although just clay is chosen, and still
// counts as one step. The default material stays where it is, with a message and no step.
TEST_F(MaterialCommandsTest, MovesMaterialsBetweenCategories) {
    const std::string before = levelBytes();
    choose({ash});
    EXPECT_TRUE(runWith("KV_MoveToAnotherCategoryCommand", "Metal"));
    EXPECT_THAT(names("Metal"), ElementsAre("Ash", "[1]Ash"));
    undo();
    EXPECT_TRUE(levelBytes() == before);

    choose({clay});
    EXPECT_TRUE(runWith("KV_MergeCategoryIntoCommand", "Metal"));
    EXPECT_FALSE(all().listExists("Stone"));
    EXPECT_EQ(controller().getCurrentCategory()->name(), "Metal");
    EXPECT_EQ(undoStack().getStepCount(), 1);
    undo();
    EXPECT_TRUE(levelBytes() == before);

    choose({clay, ash});
    EXPECT_TRUE(runWith("KV_InsertCopyToAnotherCategoryCommand", "Metal"));
    EXPECT_THAT(names("Metal"), ElementsAre("Ash", "Clay")) << "a name that is there already is passed over";
    EXPECT_EQ(all().find("Metal", "Clay")->getTexture(), clay->getTexture());
    undo();
    EXPECT_TRUE(levelBytes() == before);

    const testkit::Messages messages;
    choose({controller().getDefaultMaterial()});
    EXPECT_TRUE(runWith("KV_MoveToAnotherCategoryCommand", "Metal"));
    EXPECT_THAT(messages.texts, ElementsAre("Cannot move default material "));
    EXPECT_TRUE(undoStack().isEmpty());
}

// The category of a material decides whether the game draws it, and so whether the display filter shows it.
TEST_F(MaterialCommandsTest, TheViewFollowsAMaterialToItsCategory) {
    all().addCategory("Barrier"); // which is not drawn
    // Taken from a wall that the fixture has built, so that moving the material has something to
    // hide in the view.
    KV_Material* const brick = wall(1).getMaterial();
    ASSERT_NE(brick, nullptr);
    gui::key(view(), Qt::Key_7, Qt::KeypadModifier);
    const QImage before = picture("with walls");
    choose({brick});
    EXPECT_TRUE(runWith("KV_MoveToAnotherCategoryCommand", "Barrier"));
    EXPECT_NE(picture("without walls"), before);
    undo();
    EXPECT_EQ(picture(), before);
    gui::key(view(), Qt::Key_7, Qt::KeypadModifier);
}

// A prefab that another level has written may know materials that this one has not.
TEST_F(MaterialCommandsTest, MergingAlsoMovesWhatPrefabsBring) {
    // Moss has to be in the prefab file but not in the level. So the box is saved with it, is then
    // given clay again, and only after that is moss removed. When the file is read later, Moss
    // comes back into Stone, just as Stone is being merged into Metal.
    KV_Material* const moss = add("Stone", "Moss", paint("moss.tga", {60, 160, 60}));
    auto* const crate = document()->accessLevel()->addNew<KV_LevelEntityPrefab>(KV_TYPE_PREFAB, "Crate");
    crate->setPrefabType(platform::storedName(folder / "Crate.pre").c_str());
    crate->createPrefabContent();
    auto* const box = crate->accessPrefabContent()->addNew<KV_LevelEntityMesh>(KV_TYPE_MESH, "Box");
    addRoom(*box, {}, {1, 1, 1});
    box->invalidateObject(true);
    crate->setEditable(false);
    box->m_polygons[0].setMaterial(clay);
    box->m_polygons[1].setMaterial(moss);
    document()->getPrefabState()->savePrefab(crate, crate->getPrefabType().c_str(), false, 0);
    box->m_polygons[1].setMaterial(clay);
    // The steps so far are dropped, so the single undo further down can only take back the
    // merging.
    undoStack().clear();
    moss->getParent()->remove(moss, true);

    choose({clay});
    const testkit::Messages messages({platform::Answer::Ok});
    gui::whenModal([](QWidget& dialog) {
        auto* const box = dialog.findChild<QComboBox*>();
        box->setCurrentIndex(box->findText("Metal"));
        // Closing the first dialog brings up a second one before the command returns. Its answer
        // is therefore arranged inside the first handler, ahead of the Return key.
        gui::whenModal([](QWidget& welding) { QTest::keyClick(&welding, Qt::Key_Escape); });
        QTest::keyClick(box, Qt::Key_Return);
    });
    ASSERT_TRUE(run("KV_MergeCategoryIntoCommand"));
    EXPECT_FALSE(all().listExists("Stone"));
    // The content is fetched afresh instead of taken from box, as the command reads the prefab
    // anew. The old box is asked again only after undo, when it must have clay as before.
    const auto* const read = dynamic_cast<KV_Mesh*>(crate->accessPrefabContent()->getChildren().front());
    EXPECT_EQ(read->m_polygons[1].getMaterial(), all().find("Metal", "Moss"));
    undo();
    EXPECT_THAT(names("Stone"), ElementsAre("Clay", "Ash"));
    EXPECT_EQ(box->m_polygons[1].getMaterial(), clay);
}

// The new category becomes the current one and is empty, which is why removing works at once
// without choosing anything. The first undo brings the category back and the second takes back its
// adding. Stone is refused, as it still has materials in it.
TEST_F(MaterialCommandsTest, AddsAndRemovesCategories) {
    const std::string before = levelBytes();
    const KV_SharedDB& database = *KV_SharedDB::instance();
    std::string name;
    // Looks for a surface material whose category the level lacks, since the dialog can only add
    // such a one. The last one found is taken, and an empty name means there was none.
    for (const X_SharedDBSurfaceMaterial& surface : *database.getSurfaceMaterialContainer())
        if (!all().listExists(surface.getName().c_str())) name = surface.getName().c_str();
    ASSERT_NE(name, "");
    EXPECT_TRUE(runWith("KV_AddMaterialCategoryCommand", name.c_str()));
    EXPECT_EQ(controller().getCurrentCategory()->name(), name.c_str());
    EXPECT_TRUE(run("KV_RemoveCategoryCommand"));
    EXPECT_FALSE(all().listExists(name.c_str()));
    undo();
    EXPECT_TRUE(all().listExists(name.c_str()));
    undo();
    EXPECT_TRUE(levelBytes() == before);
    choose({clay});
    EXPECT_FALSE(run("KV_RemoveCategoryCommand")) << "it holds materials";
}

// Only materials in use lead to a question. With No, the unused Ash goes without being asked about
// and Clay stays. With Yes, the wall gets the default material, and undo gives it clay again.
TEST_F(MaterialCommandsTest, DeletesWhatIsInUseIfTheUserAgrees) {
    KV_Material* const standard = controller().getDefaultMaterial();
    const std::string before = levelBytes();
    choose({clay, ash});
    {
        // In a block of its own, so that this answer is gone before the other one is set up below.
        const testkit::Messages messages({platform::Answer::No});
        EXPECT_TRUE(run("KV_DeleteMaterialCommand"));
        EXPECT_THAT(messages.texts, ElementsAre("Material Clay is in use, delete anyway?"));
        EXPECT_THAT(names("Stone"), ElementsAre("Clay"));
    }
    undo();
    EXPECT_TRUE(levelBytes() == before);

    choose({clay});
    // Clay is also memorized and located here. Deleting must let go of both, and undo brings back
    // the material but does not locate it again.
    controller().setMemorizedMaterial(clay);
    controller().setLocatedMaterial(clay);
    const testkit::Messages messages({platform::Answer::Yes});
    EXPECT_TRUE(run("KV_DeleteMaterialCommand"));
    EXPECT_EQ(wall().getMaterial(), standard);
    EXPECT_THAT(names("Stone"), ElementsAre("Ash"));
    EXPECT_EQ(controller().getMemorizedMaterial(), nullptr);
    EXPECT_EQ(undoStack().getStepCount(), 1);
    undo();
    EXPECT_EQ(wall().getMaterial(), clay);
    EXPECT_EQ(controller().getLocatedMaterial(), nullptr);
    EXPECT_TRUE(levelBytes() == before);
}

// The user agrees, but the second message says why moss stays: it is used inside a closed prefab.
// As nothing has changed, the undo stack has to be empty afterwards too.
TEST_F(MaterialCommandsTest, WhatClosedPrefabsUseStaysAndLeavesNoStep) {
    KV_Material* const moss = add("Stone", "Moss");
    auto* const crate = document()->accessLevel()->addNew<KV_LevelEntityPrefab>(KV_TYPE_PREFAB, "Crate");
    crate->createPrefabContent();
    auto* const box = crate->accessPrefabContent()->addNew<KV_LevelEntityMesh>(KV_TYPE_MESH, "Box");
    addRoom(*box, {}, {1, 1, 1});
    box->m_polygons[0].setMaterial(moss);
    // Closed only after the box has its material, so that the content is complete by then.
    crate->setEditable(false);
    // Drops what building the prefab may have left, so that the empty stack at the end tells about
    // the command alone.
    undoStack().clear();
    choose({moss});
    const testkit::Messages messages({platform::Answer::Yes});
    EXPECT_TRUE(run("KV_DeleteMaterialCommand"));
    EXPECT_THAT(messages.texts,
                ElementsAre("Material Moss is in use, delete anyway?",
                            "Cannot remove Moss ; material is used by a non-editable prefab"));
    EXPECT_EQ(box->m_polygons[0].getMaterial(), moss);
    EXPECT_TRUE(undoStack().isEmpty());
}

// Takes away the Default category, if there is one, before deleting the material of a surface. The
// command then cannot simply fall back on a material that is there, yet the surface must not end
// up with null.
TEST_F(MaterialCommandsTest, NoSurfaceIsLeftBare) {
    openEmptyLevel();
    auto* const room = document()->accessLevel()->addNew<KV_LevelEntityMesh>(KV_TYPE_MESH, "Room");
    addRoom(*room, {}, {4, 2, 4});
    KV_Material* const moss = add("Stone", "Moss");
    room->m_polygons[0].setMaterial(moss);
    choose({moss});
    if (KV_MaterialsCategory* const standard = all().find("Default")) all().removeCategory(standard);
    const testkit::Messages messages({platform::Answer::Yes});
    EXPECT_TRUE(run("KV_DeleteMaterialCommand"));
    EXPECT_THAT(names("Stone"), IsEmpty());
    EXPECT_NE(room->m_polygons[0].getMaterial(), nullptr);
}

// The record of the mesh is made while the wall still has clay, so it lies below the record of the
// deletion. The texture must last as long as these records do, and be gone once the stack is
// cleared.
TEST_F(MaterialCommandsTest, OlderRecordsMayOutliveAMaterial) {
    auto* const room = dynamic_cast<KV_LevelEntityMesh*>(wall().getParent());
    ASSERT_NE(room, nullptr);
    undoStack().push(createMeshChangeUndo(room));
    choose({clay});
    const testkit::Messages messages({platform::Answer::Yes});
    EXPECT_TRUE(run("KV_DeleteMaterialCommand"));
    const CString file = (pictures / "clay.tga").c_str();
    EXPECT_NE(textures().get(file), nullptr);
    undoStack().clear(); // newest first, as when a level is saved
    EXPECT_EQ(textures().get(file), nullptr);
}

// The file is deleted before copying and the level is opened anew before pasting, so the pixels
// can only come from the clipboard. Pasting twice gives Ash and [1]Ash, each of them a step of its
// own.
TEST_F(MaterialCommandsTest, MaterialsGoToALevelWithoutTheirTextures) {
    // A level may be all that is left of a picture.
    std::filesystem::remove(pictures / "ash.tga");
    choose({ash});
    ASSERT_TRUE(runFromPane(1));
    // A single material is also offered as a plain bitmap, for other programs to paste.
    EXPECT_TRUE(IsClipboardFormatAvailable(CF_DIB));
    ASSERT_TRUE(document()->OnNewDocument());
    open(file);
    const std::string before = levelBytes();
    const testkit::Messages messages;
    ASSERT_EQ(textures().get((pictures / "ash.tga").c_str()), nullptr);
    // Without a current category, what is pasted goes to Default.
    controller().setCurrentCategory(nullptr);
    ASSERT_TRUE(runFromPane(2));
    ASSERT_TRUE(runFromPane(2));
    const KV_Material* const pasted = all().find("Default", "Ash");
    ASSERT_NE(pasted, nullptr);
    EXPECT_NE(all().find("Default", "[1]Ash"), nullptr);
    EXPECT_FALSE(pasted->getTexture()->isPlaceholder());
    EXPECT_EQ(pasted->getThumbnail()->getPixel(30, 30), G_Color(60, 60, 60));
    EXPECT_THAT(messages.texts, IsEmpty());
    undo();
    undo();
    EXPECT_TRUE(levelBytes() == before);
}

// First cuts two materials, where clay needs a Yes because it is in use. What the cut has put on
// the clipboard is then damaged in 300 ways and pasted. A paste may fail, throw or bring in
// something, but it must close its undo scopes, and undoing must lead back to the same bytes.
TEST_F(MaterialCommandsTest, CutIsOneStepAndDamagedBlocksLeaveNothing) {
    const std::string before = levelBytes();
    choose({ash, clay});
    {
        const testkit::Messages messages({platform::Answer::Yes});
        ASSERT_TRUE(runFromPane(0));
    }
    EXPECT_THAT(names("Stone"), IsEmpty());
    EXPECT_FALSE(IsClipboardFormatAvailable(CF_DIB)) << "there is no one picture of two materials";
    EXPECT_EQ(undoStack().getLast()->command->getName(), "Cut");
    undo();
    EXPECT_TRUE(levelBytes() == before);

    const UINT format = frame().getMaterialClipboardFormat();
    unsigned value;
    bool own;
    const auto copied = frame().readFromClipboard(format, value, own);
    ASSERT_TRUE(copied);
    const std::string data(reinterpret_cast<const char*>(copied->getAddress()), copied->getSize());
    // A fixed seed, so that a failing turn, whose number is printed, can be repeated.
    std::mt19937 random(5);
    for (int i = 0; i != 300; ++i) {
        // Odd turns keep the full length, even ones cut the data to between 1 byte and all of it.
        // Then i % 4 bytes are overwritten: turn 4 only shortens, turn 5 changes one byte, turn 6
        // shortens and changes two. At least one byte is kept, or the remainder below would divide
        // by zero.
        std::string damaged = data.substr(0, i % 2 ? data.size() : 1 + random() % data.size());
        for (int bytes = i % 4; bytes > 0; --bytes)
            damaged[random() % damaged.size()] = static_cast<char>(random());
        // Written anew in each turn, as the data differs each time.
        ASSERT_TRUE(frame().writeToClipboard(format, 0, [&](R_MemoryFile& file) {
            file.write(damaged.data(), static_cast<unsigned>(damaged.size()));
            return true;
        }));
        const testkit::Messages messages;
        try {
            runFromPane(2);
        } catch (const R_Exception*) {
        }
        // An exception must not leave a scope open, or later steps would be gathered into it.
        EXPECT_EQ(undoStack().getMacroDepth(), 0);
        while (!undoStack().isEmpty()) undo();
        ASSERT_TRUE(levelBytes() == before) << i;
    }
}

// Replacing needs a memorized material and is refused until there is one. It goes by the material
// and not by its name: the wall with rust, which is called Ash too, stays as it is.
TEST_F(MaterialCommandsTest, ReplacesAndPurges) {
    wall(1).setMaterial(rust);
    const std::string before = levelBytes();
    choose({ash});
    EXPECT_FALSE(run("KV_ReplaceMaterialCommand"));
    EXPECT_TRUE(run("KV_MemorizeMaterialCommand"));
    choose({clay});
    EXPECT_TRUE(run("KV_ReplaceMaterialCommand"));
    EXPECT_EQ(KV_CommandsMgr::instance().findCommandByName("KV_ReplaceMaterialCommand")->getShortHelp(),
              "Replace with Ash");
    EXPECT_EQ(wall().getMaterial(), ash);
    EXPECT_EQ(wall(1).getMaterial(), rust);
    EXPECT_EQ(clay->getUseCount(), 0);
    undo();
    EXPECT_TRUE(levelBytes() == before);
    undo();

    // Purging removes empty categories and unused materials. Being memorized does not count as
    // use, so ash goes together with its texture, while clay stays on its wall. The default
    // material is kept, and no step is left to undo.
    all().addCategory("Empty");
    controller().setMemorizedMaterial(ash);
    EXPECT_TRUE(run("KV_PurgeUnusedMaterialsCommand"));
    EXPECT_FALSE(all().listExists("Empty"));
    EXPECT_THAT(names("Stone"), ElementsAre("Clay"));
    EXPECT_EQ(controller().getMemorizedMaterial(), nullptr);
    EXPECT_EQ(textures().get((pictures / "ash.tga").c_str()), nullptr);
    EXPECT_NE(controller().getDefaultMaterial(), nullptr);
    EXPECT_TRUE(undoStack().isEmpty());
}

// Refreshing always leaves a record here, but this keeps the old image only if the file has
// changed. So the first refresh keeps nothing and the second does, and it takes two undos to get
// past both.
TEST_F(MaterialCommandsTest, LoadsTexturesAnew) {
    KV_Texture* const texture = clay->getTexture();
    // Rust shares the texture, so what is loaded anew concerns more than the chosen material.
    rust->setLightTexture(texture);
    choose({clay});
    const std::string before = levelBytes();
    // Fetches the thumbnail on each call, since refreshing may replace the one seen before.
    const auto color = [&] { return clay->getThumbnail()->getPixel(30, 30); };
    EXPECT_EQ(color(), G_Color(200, 60, 40));
    const auto keepsPictures = [] {
        // The cast is to a reference, so it throws if the last step is of another kind.
        return dynamic_cast<const KV_RefreshTextureUndo&>(*undoStack().getLast()).keepsAnything();
    };
    EXPECT_TRUE(run("KV_RefreshMaterialCommand"));
    EXPECT_FALSE(keepsPictures()) << "its file is as it was";
    paint("clay.tga", {10, 20, 30});
    EXPECT_TRUE(run("KV_RefreshMaterialCommand"));
    EXPECT_EQ(color(), G_Color(10, 20, 30));
    EXPECT_TRUE(keepsPictures());
    undo();
    undo();
    EXPECT_EQ(color(), G_Color(200, 60, 40));
    EXPECT_TRUE(levelBytes() == before);

    // From the button of the sheet, which says whose texture is meant.
    EXPECT_EQ(modes().executeCommand(KV_EVENT_MATERIAL_DOUBLE_CLICK, nullptr), KV_DONE);
    gui::settle();
    QPushButton* refresh = nullptr;
    for (QWidget* window : QApplication::topLevelWidgets())
        if (window->isVisible() && window->windowTitle() == "Material properties")
            for (QPushButton* button : window->findChildren<QPushButton*>())
                if (button->text() == "Refresh" && !refresh) refresh = button;
    ASSERT_NE(refresh, nullptr);
    refresh->click();
    EXPECT_EQ(color(), G_Color(10, 20, 30));
    undo();
    EXPECT_EQ(color(), G_Color(200, 60, 40));
    EXPECT_EQ(modes().executeCommand(KV_EVENT_REFRESH_DIFFUSE, nullptr), KV_NOT_EXECUTED)
        << "without a sheet";
}

// Clay is chosen, but the right click falls on Ash, the first in the list, and it is Ash that gets
// memorized. The second half checks that the Delete key reaches the list and deletes rust, which
// is on no wall and so needs no answer.
TEST_F(MaterialCommandsTest, TheContextMenuIsAboutWhatIsUnderTheMouse) {
    choose({clay});
    MFC_MaterialList& list = MFC_MaterialView::getInstance()->accessList();
    gui::settle();
    CRect place;
    list.GetItemRect(0, place); // Ash
    // Arranged before the click, because the open menu would hold up the test.
    whenMenu("Memorize");
    gui::click(list, {place.left + 10, place.top + 10}, Qt::RightButton);
    gui::settle();
    EXPECT_EQ(controller().getMemorizedMaterial(), ash);
    frame().SetActiveWindow(); // without a display nobody else gives the focus back
    list.SetFocus();
    gui::settle();
    ASSERT_EQ(frame().getActiveView(), MFC_MaterialView::getInstance());
    choose({rust});
    gui::key(list, Qt::Key_Delete); // a key of the pane
    gui::settle();
    EXPECT_THAT(names("Metal"), IsEmpty());
}

// The same command switches the location aid on and off again. Its help text is read before each
// run, since running changes what the next run would do. It needs exactly one chosen material and
// refuses two.
TEST_F(MaterialCommandsTest, LocatesAndResetsScalings) {
    choose({clay});
    KV_Command& locate = *KV_CommandsMgr::instance().findCommandByName("KV_LocateMaterialCommand");
    for (const bool located : {true, false}) {
        EXPECT_TRUE(locate.canExecute());
        EXPECT_EQ(locate.getShortHelp(), located ? "Locate polygons" : "Remove location aid");
        EXPECT_TRUE(run("KV_LocateMaterialCommand"));
        EXPECT_EQ(controller().getLocatedMaterial(), located ? clay : nullptr);
        EXPECT_TRUE(MFC_DisplayFilterDlg::instance().getFilter().LocatorIcons);
    }
    choose({clay, ash});
    EXPECT_FALSE(run("KV_LocateMaterialCommand"));

    clay->setTiles(3, 4, true);
    clay->setDefaultScale(0); // as one comes from a file
    // Taken after the odd scaling is set, so that undo has to bring back exactly that and not the
    // state before it.
    const std::string before = levelBytes();
    EXPECT_TRUE(run("KV_ResetScalingCommand"));
    double u, v;
    clay->getTiles(u, v, true);
    EXPECT_EQ(u, 8.0 / document()->getPreferences()->getDefaultUVScale());
    EXPECT_FALSE(run("KV_ResetScalingCommand")) << "nothing is left to reset";
    // The one step is that of the first reset, and the refused second run adds none.
    EXPECT_EQ(undoStack().getStepCount(), 1);
    undo();
    EXPECT_TRUE(levelBytes() == before);
}

} // namespace
