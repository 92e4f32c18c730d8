/*
 * Runs the import commands by name, as the editor does, and checks their results and what the
 * output window tells the designer. The tests write their own files, good and damaged, into
 * `folder`. Old levels go through the two real file dialogs, which `importOldLevel` answers; scene
 * files are handed over in the parameters.
 */
#include "kavro/edits/Edits.h"
#include "kavro/framework/Contributions.h"
#include "kavro/framework/tests/Editor.h"
#include "kavro/imports/ImportTools.h"
#include "kavro/imports/tests/OldFile.h"
#include "platform/services/Files.h"
#include "scenedoc/entities/KavroLevel.h"

#include <gmock/gmock.h>

#include <QClipboard>
#include <QLineEdit>

namespace {

// Registers the tools while the program starts, so that the commands are known by name before a
// test runs.
const bool added = [] {
    KV_addEdits(KV_Contributions::instance());
    KV_addImportTools(KV_Contributions::instance());
    return true;
}();

// What the designer is told.
class EditorImportsTest : public EditorTest {
protected:
    // The output window is one for the whole program: rows of an earlier test could otherwise
    // satisfy this one.
    EditorImportsTest() { KV_OutputWindowController::instance().clear(); }
    static std::string rows() {
        KV_OutputWindowController::instance().copyToClipboard(true);
        return QGuiApplication::clipboard()->text().toStdString();
    }
    // Finds the input line by the name that Qt's own file dialog gives it; Return accepts the
    // path.
    static void choose(QWidget& dialog, const std::string& path) {
        auto* const name = dialog.findChild<QLineEdit*>("fileNameEdit");
        name->setText(QString::fromStdString(path));
        QTest::keyClick(name, Qt::Key_Return);
    }
    // Answers the two file dialogs.
    KV_CommandResult importOldLevel(const std::string& from, const std::string& to) {
        if (document()) close(); // the menu has it only then
        const testkit::Messages messages;
        // The second answer is set up while the first dialog is still being handled, so it is
        // waiting when the save dialog comes up.
        gui::whenModal([&](QWidget& open) {
            choose(open, from);
            gui::whenModal([&](QWidget& save) { choose(save, to); });
        });
        const KV_CommandResult result = modes().executeCommand("KV_ImportOldLevelCommand");
        gui::show(frame());
        // No message box may appear, neither from the trial load nor from opening the level.
        EXPECT_EQ(messages.texts, std::vector<std::string>());
        return result;
    }
};

TEST_F(EditorImportsTest, OldLevelsAreOpened) {
    Old old;
    old << 0x2000u << 0u << 0u << 0u;
    old.common("Level") << 2u;
    (old << 3u << 1).common("Way") << 0u;
    // Nothing follows the common part of this mesh, as the conversion ends there. `Way` comes
    // before it and must survive.
    old << 1u;
    old.common("Cellar");
    const std::string from = folder.write("old.lvl", old), to = folder / "new.lv2";
    EXPECT_EQ(importOldLevel(from, to), KV_DONE);
    EXPECT_NE(document()->getLevel()->mapNameToObject("::Way"), nullptr);
    EXPECT_THAT(rows(), testing::HasSubstr("up to the mesh Cellar"));

    // The preferences may name a place for old levels.
    KV_SystemPreferences& preferences = MFC_KavroApp::accessPreferences();
    const std::string before(preferences.getLevelDirectory());
    std::filesystem::create_directory(folder / "old");
    std::filesystem::copy_file(from, folder / "old/first.lvl");
    preferences.importDir.set((folder / "old").c_str());
    // The bare name is found only if the dialog starts in the import folder.
    EXPECT_EQ(importOldLevel("first.lvl", folder / "first.lv2"), KV_DONE);
    // The folder chosen belongs to the import preference now, so that of the levels must not have
    // moved.
    EXPECT_EQ(std::string(preferences.getLevelDirectory()), before);
    // The preferences are shared, so the place is cleared for what runs later.
    preferences.importDir.set("");

    // One that ends too early opens nothing.
    folder.write("old.lvl", old.substr(0, 200));
    EXPECT_EQ(importOldLevel(from, folder / "other.lv2"), KV_NOT_EXECUTED);
    // The level opened before was closed by `importOldLevel`, so a document here could come only
    // from the damaged file.
    EXPECT_EQ(document(), nullptr);
    EXPECT_THAT(rows(), testing::HasSubstr("Old level import failed"));
}

TEST_F(EditorImportsTest, SaysWhatIsWrongWithAScene) {
    const auto import = [&](const std::string& path) {
        const std::vector<CString> files = {path.c_str()};
        KV_CommandParams params;
        params.files = &files;
        KV_OutputWindowController::instance().clear();
        EXPECT_EQ(modes().executeCommand("KV_ImportTriMeshCommand", &params), KV_NOT_EXECUTED);
        return rows();
    };
    const std::string path = folder / "scene.asi";
    // The file is not written yet, which makes this the case of one that cannot be opened.
    EXPECT_THAT(import(path), testing::HasSubstr("Static geometry import: couldn't open " + path));
    // Each text gets one step further than the one before and stops just short of what the reader
    // wants next. The first promises one material and has none.
    const std::pair<const char*, const char*> cases[] = {
        {"Version: 1\nMaterials:1\n", "Material read error"},
        {"Version: 1\nMaterials:0\n", "Meshes not found"},
        {"Version: 1\nMaterials:0\nMeshes:1\n", "Object name not found"},
        {"Version: 1\nMaterials:0\nMeshes:1\nName: \"A\"\n", "Object matrix not found"},
    };
    for (const auto& [text, reason] : cases) {
        folder.write("scene.asi", text);
        const std::string said = import(path);
        EXPECT_THAT(said, testing::HasSubstr(reason));
        EXPECT_THAT(said, testing::HasSubstr("Static geometry import failed from file " + path));
    }
}

// Names without a folder count from the program's.
TEST_F(EditorImportsTest, NamesMissingPictures) {
    std::string scene = "Version: 1\nMaterials:2\n";
    // Both materials name the same picture, which must be reported once.
    for (const char* const name : {"Oak", "Ash"})
        scene += std::string(" Name: \"") + name +
                 "\"\n Category: \"Wood\"\n AdultContent: 0\n TwoSided: 1\n"
                 " DiffuseTexture: \"textures/missing.jpg\"\n AlphaCompare: 0\n AlphaEdgeBlend: 0\n"
                 " AlphaReference: 128\n SlowAlphaBlend: 0\n Additive: 0\n Detail: 0\n DetailTexture: \"\"\n"
                 " Reflection: 0\n ReflectionTexture: \"\"\n Gloss: 0\n GlossTexture: \"\"\n";
    const std::vector<CString> files = {folder.write("scene.asi", scene + "Meshes:0\n").c_str()};
    KV_CommandParams params;
    params.files = &files;
    // A missing picture does not make the import fail, and a scene without meshes still changes
    // the document.
    EXPECT_EQ(modes().executeCommand("KV_ImportTriMeshCommand", &params), KV_DOCUMENT_CHANGED);
    const std::string said = rows(), path = platform::programFolder() + "/textures/missing.jpg";
    const std::size_t first = said.find(path);
    EXPECT_NE(first, std::string::npos) << said;
    // Searches on from behind the first hit, where the name must not turn up again.
    EXPECT_EQ(said.find("missing.jpg", first + path.size()), std::string::npos) << "once for both materials";
}

} // namespace
