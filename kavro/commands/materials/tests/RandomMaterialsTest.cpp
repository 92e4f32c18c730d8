/*
 * Applies random edits to a level full of materials and checks that undo retraces them byte for
 * byte. The fixture builds the materials and offers helpers that choose, edit, paint and rename at
 * random. The test calls these and the real commands until ten steps are on the stack, keeping the
 * bytes after each step, and then goes back through them. All choices come from one generator, so
 * the order of its draws decides what happens.
 */
#include "kavro/commands/materials/MaterialTools.h"
#include "kavro/edits/ApplyTextureUndo.h"
#include "kavro/edits/MaterialUndo.h"
#include "kavro/edits/tests/Materials.h"
#include "kavro/panes/Panes.h"
#include "kavro/properties/MaterialOptions.h"
#include "kavro/properties/MaterialPropertiesDlg.h"
#include "kavro/properties/MaterialPropertiesUndo.h"
#include "kavro/properties/PropertySheets.h"
#include "platform/windows/tests/Modal.h"

#include <QComboBox>
#include <functional>
#include <random>

namespace {

// Runs before main, for its effect alone: the commands and sheets must be known before a test asks
// for them.
const bool added = [] {
    KV_Contributions& contributions = KV_Contributions::instance();
    KV_addPanes(contributions);
    KV_addPropertySheets(contributions);
    KV_addMaterialTools(contributions);
    return true;
}();

// Twelve materials share seven pictures, so that several of them depend on one texture. Numbers
// divisible by 3 go to Metal, which gives it four, and the other eight go to Stone. Material 7 has
// the same picture as material 0, and material 6 has the DDS one.
class RandomMaterialsTest : public MaterialsTest {
protected:
    RandomMaterialsTest() {
        for (int i = 0; i != 6; ++i) {
            const std::string name = "picture" + std::to_string(i) + ".tga";
            files.push_back(paint(name.c_str(), {std::uint8_t(i * 40), 100, 50}));
        }
        files.push_back(paintDds("clear.dds"));
        for (int i = 0; i != 12; ++i)
            add(i % 3 ? "Stone" : "Metal", std::to_string(i).c_str(), files[std::size_t(i) % files.size()]);
    }
    // Runs before any member is destroyed, so the sheet still exists while the viewer closes.
    ~RandomMaterialsTest() override { viewer.close(); }

    // Gives 0 to count - 1, so count must be above 0.
    int any(int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); }
    // Each material of the level is equally likely, whatever its category. There must be at least
    // one.
    KV_Material* anyMaterial() {
        std::vector<KV_Material*> materials;
        for (const KV_MaterialsCategory& category : all().categories())
            materials.insert(materials.end(), category.accessList().begin(), category.accessList().end());
        return materials[random() % materials.size()];
    }
    void chooseSome() {
        // Chosen by way of a material, so the current category is never empty, and larger ones
        // come up more often. Each of its materials is then selected with a chance of one in
        // three, which may leave none selected.
        controller().setCurrentCategory(anyMaterial()->getParent());
        controller().clearSelectedMaterials();
        for (KV_Material* material : controller().getCurrentCategory()->accessList())
            if (any(3) == 0) controller().selectMaterial(material);
        controller().refreshView();
        gui::settle();
    }
    void runWithCategory(const char* command) {
        // Without this check the answer below would stay behind and meet some later dialog.
        if (!KV_CommandsMgr::instance().findCommandByName(command)->canExecute()) return;
        // Drawn before the dialog opens, when the number of entries is not known yet. With 5
        // entries, a 57 picks index 2. With no entries, the dialog is cancelled.
        const int choice = any(100);
        gui::whenModal([choice](QWidget& dialog) {
            auto* const box = dialog.findChild<QComboBox*>();
            if (box->count() > 0) box->setCurrentIndex(choice % box->count());
            QTest::keyClick(&dialog, box->count() > 0 ? Qt::Key_Return : Qt::Key_Escape);
        });
        run(command);
    }
    // Paints the walls from a random one up to the last: a 9 paints walls 9, 10 and 11. The scope
    // makes one step of it, and each wall is recorded before its material changes.
    void paintWalls() {
        const KV_UndoScope step(&undoStack(), nullptr);
        auto* const undo = R_new<KV_ApplyTextureUndo>(false);
        undoStack().push(undo);
        KV_Material* const material = anyMaterial();
        for (int i = any(12); i < 12; ++i) {
            KV_Polygon& polygon = wall(i);
            int index = 0;
            // The record wants the position of the polygon in its mesh, which is found here by
            // comparing addresses.
            for (const KV_Polygon& other : polygon.getParent()->m_polygons) {
                if (&other == &polygon) break;
                ++index;
            }
            undo->recordPolygon(dynamic_cast<KV_LevelEntity*>(polygon.getParent()), index, material);
            polygon.setMaterial(material);
        }
    }
    // Changes random rows of the property sheet and applies them once or twice before closing it,
    // as a user would. The record is given to the viewer before the sheet is shown.
    void editSheet() {
        using namespace material_options;
        if (controller().getSelectedMaterialCount() == 0) return;
        viewer.setUndoRecord(R_new<KV_MaterialPropertiesUndo>());
        viewer.show(sheet, false);
        MFC_PropertyCtrl& rows = viewer.accessList();
        for (int applies = 1 + any(2); applies > 0; --applies) {
            const CString file = files[random() % files.size()];
            switch (any(7)) {
            case 0:
                // Names from 0 to 19, of which 0 to 11 are those the fixture has used, so that
                // some of them clash.
                rows.editOption(Name, CString(std::to_string(any(20)).c_str()));
                break;
            case 1:
                rows.editOption(DiffuseName, file);
                break;
            case 2:
                rows.editOption(LightName, any(2) ? file : CString());
                break;
            case 3:
                rows.editOption(DetailName, file);
                rows.editOption(WithDetail, true);
                break;
            case 4:
                rows.editOption(any(2) ? DoubleSided : AdultContent, any(2) == 0);
                break;
            case 5:
                // From 0 to 4 in steps of one half, the limits included.
                rows.editOption(DiffuseWidth, 0.5 * any(9));
                break;
            case 6:
                rows.editOption(ReflectionName, file);
                rows.editOption(Reflection, any(2) == 0);
                break;
            }
            viewer.apply();
        }
        viewer.close();
    }
    void rename() {
        KV_Material* const material = anyMaterial();
        // The record is made first, while the material still has its old name.
        undoStack().push(R_new<KV_ChangeMaterialNameUndo>(material));
        material->editName() = ("new " + std::to_string(random())).c_str();
    }

    std::mt19937 random{7};
    std::vector<CString> files;
    // Declared before the viewer and thus destroyed after it.
    KV_MaterialPropertiesDlg sheet;
    KV_PropertyViewer viewer;
};

TEST_F(RandomMaterialsTest, UndoBringsBackTheSameBytes) {
    const testkit::Messages messages;
    // Some of these may find nothing to do, or decline to run, which the loop below allows for.
    const std::vector<std::function<void()>> edits = {
        [&] { run("KV_DeleteMaterialCommand"); },
        [&] { run("KV_CopyMaterialsCommand"); },
        [&] { run("KV_PasteMaterialsCommand"); },
        [&] { run("KV_ResetScalingCommand"); },
        [&] { run("KV_RefreshMaterialCommand"); },
        [&] { run("KV_RemoveCategoryCommand"); },
        [&] { run("KV_LocateMaterialCommand"); },
        [&] {
            run("KV_MemorizeMaterialCommand");
            // Chooses again in between, so that the memorized material is usually replaced for
            // others.
            chooseSome();
            run("KV_ReplaceMaterialCommand");
        },
        [&] { runWithCategory("KV_AddMaterialCategoryCommand"); },
        [&] { runWithCategory("KV_MergeCategoryIntoCommand"); },
        [&] { runWithCategory("KV_MoveToAnotherCategoryCommand"); },
        [&] { runWithCategory("KV_InsertCopyToAnotherCategoryCommand"); },
        [&] { paintWalls(); },
        [&] { editSheet(); },
        [&] { rename(); }};

    // Allows longer runs without building anew. Text that is no number counts as 0 and runs no
    // round at all.
    const char* const wanted = std::getenv("MATERIAL_ROUNDS");
    const int rounds = wanted ? std::atoi(wanted) : 15;
    for (int round = 0; round != rounds; ++round) {
        undoStack().clear(); // its records keep textures in the level
        // Entry n holds the bytes of the level after n steps, beginning with the state before the
        // first.
        std::vector<std::string> states = {levelBytes()};
        std::vector<int> done;
        while (undoStack().getStepCount() < 10) {
            chooseSome();
            done.push_back(any(static_cast<int>(edits.size())));
            edits[static_cast<std::size_t>(done.back())]();
            ASSERT_EQ(undoStack().getMacroDepth(), 0) << done.back();
            const std::size_t steps = static_cast<std::size_t>(undoStack().getStepCount());
            // With 3 steps there are 4 states. If there are still 3 steps after an edit, it has
            // left none, and the level must be as it was. With 4, its bytes become the fifth
            // state. This counts on an edit adding at most one step.
            if (steps < states.size()) {
                ASSERT_TRUE(levelBytes() == states.back())
                    << "changed without a step: edit " << done.back() << " in round " << round;
                continue;
            }
            states.push_back(levelBytes());
        }
        const int kept = any(4); // for the next round to begin with
        // The counter is the number of steps left after the undo, and so the index of the state to
        // expect. With 2 kept, it runs from 9 down to 2, and the next round starts from that
        // state.
        for (int step = 9; step >= kept; --step) {
            undo();
            ASSERT_TRUE(levelBytes() == states[static_cast<std::size_t>(step)])
                << "step " << step << " of round " << round << ", after " << testing::PrintToString(done);
        }
    }
}

} // namespace
