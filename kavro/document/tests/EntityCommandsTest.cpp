#include "kavro/document/AngleSnapCommand.h"
#include "kavro/document/MatrixViewCommand.h"
#include "kavro/edits/tests/Level.h"
#include "platform/windows/tests/Modal.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityFSM.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

using EntityCommandsTest = LevelTest;

TEST_F(EntityCommandsTest, TheAngleSnapTakesTheNextStep) {
    KV_AlterAngleSnapCommand increase(true), decrease(false);
    KV_DocumentPreferences& preferences = *document.accessPreferences();
    preferences.setAngleSnapSteps("0.5;1;5;45");
    const struct { double from, up, down; } cases[] = {{1, 5, 0.5}, {3, 5, 1}, {45, 45, 5}, {0.5, 1, 0.5}};
    for (const auto& [from, up, down] : cases) {
        preferences.setAngleSnap(from);
        EXPECT_EQ(increase.execute(nullptr), KV_DONE);
        EXPECT_EQ(preferences.getAngleSnap(), up);
        preferences.setAngleSnap(from);
        EXPECT_EQ(decrease.execute(nullptr), KV_DONE);
        EXPECT_EQ(preferences.getAngleSnap(), down);
    }
}

TEST_F(EntityCommandsTest, PlacesTheFirstSelectedEntityByNumbers) {
    MFC_Matrix4x3ViewerDlg::addTemplate();
    KV_MatrixViewCommand command;
    EXPECT_FALSE(command.canExecute());
    auto* const first = add<KV_LevelEntityFSM>(document.accessLevel(), "first", {1. / 3, 2, 3});
    auto* const second = add<KV_LevelEntityFSM>(document.accessLevel(), "second", {4, 5, 6});
    first->setRotation(M_Matrix3d().makeRotation(M_Vector3d::unitY(), 0.3f));
    select({second, first}); // the one that was selected last stands first
    const LevelState before = level();
    const auto run = [&](std::vector<std::pair<int, const char*>> entries) {
        gui::whenModal([=](QWidget& widget) {
            CWnd& dialog = *CWnd::fromWidget(&widget);
            for (const auto& [field, text] : entries) gui::enter(dialog, field, text);
            gui::picture(dialog, "matrix");
            gui::press(dialog, IDOK);
        });
        return command.execute(nullptr);
    };
    const testkit::Messages messages;
    EXPECT_EQ(run({}), KV_DONE);
    EXPECT_EQ(run({{1100, "2"}}), KV_DONE);
    EXPECT_THAT(messages.texts, ElementsAre("Invalid rotation matrix."));
    EXPECT_EQ(differences(level(), before), "");
    EXPECT_TRUE(document.getUndoStack()->isEmpty());

    EXPECT_EQ(run({{1110, "-7.25"}}), KV_DOCUMENT_CHANGED);
    EXPECT_EQ(first->getPosition(), M_Vector3d(1. / 3, -7.25, 3));
    EXPECT_EQ(second->getPosition(), M_Vector3d(4, 5, 6));
    undo();
    EXPECT_EQ(differences(level(), before), "");
}

} // namespace
