/*
 * Renames a material that a prefab file uses and checks that level, files and undo stack follow
 * together or not at all. The fixture saves one of two lamps to Lamp.pre, and both lamps name that
 * file. rename() makes its change between begin() and end() of a KV_MaterialStep, where the answer
 * to the message box and the state of the file decide whether begin() lets it happen.
 */
#include "kavro/edits/MaterialStep.h"

#include "kavro/edits/MaterialUndo.h"
#include "kavro/edits/tests/Prefabs.h"
#include "platform/windows/tests/Modal.h"

using testkit::Messages;

namespace {

class MaterialStepTest : public PrefabTest {
protected:
    MaterialStepTest() {
        document.accessMaterials()->addCategory("Default")->add();
        brick = document.accessMaterials()->addCategory("Stone")->add();
        brick->editName() = "Brick";
        KV_LevelEntityPrefab* const lamp = addLamp("One", {2, 0, 2});
        addLamp("Two", {10, 0, 5});
        document.getPrefabState()->savePrefab(lamp, lamp->getPrefabType().c_str(), false, 0);
        // The tests count steps from here, so what the fixture itself has recorded must be gone.
        document.getUndoStack()->clear();
    }
    bool rename() {
        KV_MaterialStep step;
        if (!step.begin({brick}, nullptr)) return false;
        document.getUndoStack()->push(R_new<KV_ChangeMaterialNameUndo>(brick));
        brick->editName() = "Slate";
        // The reply has to be arranged before end(), which opens the dialog and would wait in it.
        if (step.changesPrefabs()) // asks whether to weld what it saves
            gui::whenModal([](QWidget& dialog) { QTest::keyClick(&dialog, Qt::Key_Escape); });
        step.end();
        return true;
    }

    KV_Material* brick;
};

TEST_F(MaterialStepTest, PrefabsFollowIfTheUserAgrees) {
    const LevelState before = level();
    const std::map<std::string, std::string> written = files();
    {
        const Messages messages({platform::Answer::Cancel});
        EXPECT_FALSE(rename());
        EXPECT_EQ(messages.texts.size(), 1u);
    }
    EXPECT_TRUE(document.getUndoStack()->isEmpty());
    EXPECT_EQ(document.getUndoStack()->getMacroDepth(), 0);
    {
        const Messages messages({platform::Answer::Ok});
        EXPECT_TRUE(rename());
    }
    EXPECT_NE(files().at("Lamp.pre").find("Slate"), std::string::npos);
    EXPECT_EQ(document.getUndoStack()->getStepCount(), 1);
    undo();
    EXPECT_EQ(differences(level(), before), "");
    EXPECT_TRUE(files() == written);

    // Agreeing is not enough: without the file the prefab cannot follow, so the brick keeps its
    // name.
    std::filesystem::remove(folder / "Lamp.pre");
    const Messages messages({platform::Answer::Ok});
    EXPECT_FALSE(rename());
    EXPECT_EQ(document.getUndoStack()->getMacroDepth(), 0);
    EXPECT_EQ(differences(level(), before), "");
}

TEST_F(MaterialStepTest, ADamagedPrefabFileChangesNothing) {
    KV_LevelEntity* const selected = find("::One");
    select({selected});
    const LevelState before = level();
    const std::string prefab = files().at("Lamp.pre");
    // The 1 keeps the step above zero for a short file. With 5000 bytes the step is 51, which
    // tries 99 lengths from 0 to 4998.
    for (std::size_t size = 0; size < prefab.size(); size += 1 + prefab.size() / 100) {
        folder.write("Lamp.pre", prefab.substr(0, size));
        const Messages messages({platform::Answer::Ok});
        EXPECT_FALSE(rename()) << size;
        EXPECT_TRUE(document.getUndoStack()->isEmpty()) << size;
        EXPECT_EQ(document.getUndoStack()->getMacroDepth(), 0) << size;
        EXPECT_EQ(document.accessSelection()->getOnly(), selected) << size;
        EXPECT_EQ(differences(level(), before), "") << size;
    }
}

} // namespace
