#include "particles/sparkedit/tests/Editor.h"
#include "platform/services/Files.h"
#include "platform/services/Process.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <fstream>

// Two editors on one desktop, each a process of its own: this program, started again to play a part.

namespace {

constexpr const char *thisTest = "TwoEditorsTest.WhatIsCopiedInOneIsPastedInTheOther", *part = "EDITOR_PART",
                     *stage = "EDITOR_STAGE"; // a folder where they tell each other how far they are

bool start(platform::Process& process, const char* playing, const char* program,
           std::vector<std::string> arguments) {
    ::setenv(part, playing, 1);
    arguments.push_back("--gtest_filter=" + std::string(thisTest));
    return process.start(program, arguments);
}

class Editor : public SparkEditTest {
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
        openSample("fire.pse");
        for (const bool emitter : {false, true}) {
            chooseKind(emitter);
            auto& list = dynamic_cast<CListCtrl&>(*mainPage().GetDlgItem(objectList));
            list.SetFocus();
            gui::key(list, Qt::Key_Home);
            ASSERT_TRUE(gui::choose(frame(), {"&Edit", "&Copy"}));
            tell(emitter ? "emitter copied" : "particle copied");
            ASSERT_TRUE(hear(emitter ? "emitter pasted" : "particle pasted"));
        }
        ASSERT_TRUE(other.wait(std::chrono::seconds(60)));
        EXPECT_EQ(other.exitCode(), 0);
    }

    void take() {
        PSE_Configuration fire;
        CFile file(TEST_SAMPLES "/effects/fire.pse", CFile::modeRead);
        CArchive archive(&file, CArchive::load);
        fire.load(archive, false, nullptr);

        ASSERT_TRUE(hear("particle copied"));
        ASSERT_TRUE(gui::choose(frame(), {"&Edit", "&Paste"}));
        ASSERT_EQ(effect().particles.size(), 1u);
        EXPECT_EQ(effect().particles[0]->name, fire.particles[0]->name);
        EXPECT_EQ(effect().particles[0]->size.nodes.count(), fire.particles[0]->size.nodes.count());
        EXPECT_EQ(effect().particles[0]->bitmaps.containers, fire.particles[0]->bitmaps.containers);
        tell("particle pasted");
        ASSERT_TRUE(hear("emitter copied"));
        ASSERT_TRUE(gui::choose(frame(), {"&Edit", "&Paste"}));
        ASSERT_EQ(effect().emitters.size(), 1u);
        EXPECT_EQ(effect().emitters[0]->name, fire.emitters[0]->name);
        EXPECT_THAT(messages.texts, testing::IsEmpty());
        tell("emitter pasted");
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
