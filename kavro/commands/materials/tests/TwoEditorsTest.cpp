#include "kavro/commands/materials/MaterialTools.h"
#include "kavro/commands/transform/TransformTools.h"
#include "kavro/edits/tests/Materials.h"
#include "kavro/panes/Panes.h"
#include "platform/services/Files.h"
#include "platform/services/Process.h"

// Two editors on one desktop, each a process of its own: this program, started again to play a part.

namespace {

const bool added = [] {
    KV_Contributions& contributions = KV_Contributions::instance();
    KV_addPanes(contributions);
    KV_addTransformTools(contributions);
    KV_addMaterialTools(contributions);
    return true;
}();

constexpr const char *thisTest = "TwoEditorsTest.WhatIsCopiedInOneIsPastedInTheOther", *part = "EDITOR_PART",
                     *stage = "EDITOR_STAGE"; // a folder where they tell each other how far they are

bool start(platform::Process& process, const char* playing, const char* program,
           std::vector<std::string> arguments) {
    ::setenv(part, playing, 1);
    arguments.push_back("--gtest_filter=" + std::string(thisTest));
    return process.start(program, arguments);
}

class Editor : public MaterialsTest {
public:
    static void play(const std::string& name) {
        SetUpTestSuite();
        Editor editor;
        name == "giver" ? editor.give() : editor.take();
    }
    void TestBody() override {}

private:
    static void tell(const char* news) { std::ofstream(std::filesystem::path(std::getenv(stage)) / news); }
    static bool hear(const char* news) { // what others ask of the clipboard is answered meanwhile
        const std::filesystem::path file = std::filesystem::path(std::getenv(stage)) / news;
        return QTest::qWaitFor([&] { return std::filesystem::exists(file); }, 60000);
    }

    void give() {
        platform::Process other;
        ASSERT_TRUE(start(other, "taker", platform::programPath().c_str(), {}));
        KV_Material *const clay = add("Stone", "Clay", paint("clay.tga", {200, 60, 40})),
                           *const ash = add("Stone", "Ash", paint("ash.tga", {60, 60, 60}));
        wall().setMaterial(clay);
        for (const char* picture : {"clay.tga", "ash.tga"}) std::filesystem::remove(pictures / picture);
        document()->accessSelection()->clear();
        document()->accessSelection()->addSubTrees(true, dynamic_cast<KV_LevelEntity*>(wall().getParent()));
        gui::key(view(), Qt::Key_F5); // object mode
        ASSERT_TRUE(run("KV_CopyEntitiesCommand"));
        tell("entities copied");
        ASSERT_TRUE(hear("entities pasted"));
        choose({ash});
        ASSERT_TRUE(run("KV_CopyMaterialsCommand"));
        tell("material copied");
        ASSERT_TRUE(hear("material pasted"));
        ASSERT_TRUE(other.wait(std::chrono::seconds(60)));
        EXPECT_EQ(other.exitCode(), 0);
    }

    void take() {
        openEmptyLevel();
        gui::key(view(), Qt::Key_F5); // object mode
        KV_MaterialsCategory* const standard = controller().getCurrentCategory();
        const std::string before = materialBytes();
        ASSERT_EQ(textures().list().count(), 0);
        const testkit::Messages messages;

        ASSERT_TRUE(hear("entities copied"));
        ASSERT_TRUE(run("KV_PasteEntitiesCommand"));
        const KV_Material* const clay = all().find("Stone", "Clay");
        ASSERT_NE(clay, nullptr);
        EXPECT_EQ(clay->getThumbnail()->getPixel(30, 30), G_Color(200, 60, 40));
        EXPECT_EQ(wall().getMaterial(), clay);
        tell("entities pasted");

        ASSERT_TRUE(hear("material copied"));
        controller().setCurrentCategory(standard);
        ASSERT_TRUE(run("KV_PasteMaterialsCommand"));
        const KV_Material* const ash = all().find("Default", "Ash");
        ASSERT_NE(ash, nullptr);
        EXPECT_EQ(ash->getThumbnail()->getPixel(30, 30), G_Color(60, 60, 60));
        EXPECT_THAT(messages.texts, testing::IsEmpty());
        undo();
        undo();
        EXPECT_TRUE(materialBytes() == before);
        EXPECT_EQ(textures().list().count(), 0);
        tell("material pasted");
    }
};

TEST(TwoEditorsTest, WhatIsCopiedInOneIsPastedInTheOther) {
    if (const char* const playing = std::getenv(part)) return Editor::play(playing);
    if (!std::filesystem::exists("/usr/bin/xvfb-run")) GTEST_SKIP() << "needs the package xvfb";
    const testkit::TemporaryFolder folder;
    ::setenv(stage, folder.path().c_str(), 1);
    ::setenv("QT_QPA_PLATFORM", "xcb", 1);
    ::setenv("ASAN_OPTIONS", "detect_leaks=0", 1); // the desktop's own libraries have some
    platform::Process editors;
    const bool started = start(editors, "giver", "/usr/bin/xvfb-run", {"-a", platform::programPath()});
    ::unsetenv(part);
    ::setenv("QT_QPA_PLATFORM", "offscreen", 1);
    ASSERT_TRUE(started);
    ASSERT_TRUE(editors.wait(std::chrono::seconds(200)));
    EXPECT_EQ(editors.exitCode(), 0);
}

} // namespace
