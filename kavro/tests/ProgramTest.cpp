#include "platform/services/Process.h"
#include "platform/services/Settings.h"
#include "testkit/TemporaryFolder.h"

#include <gmock/gmock.h>

#include <chrono>
#include <csignal>
#include <functional>
#include <sstream>
#include <thread>

using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

// The program as its user starts it, but without a display.
class KavroTest : public testing::Test {
protected:
    // In a folder of its own: other programs write into the same log.
    void SetUp() override {
        const std::filesystem::path built = std::filesystem::path(PROGRAM).parent_path();
        std::filesystem::copy_file(PROGRAM, folder / "kavro");
        for (const char* file : {"Images", "samples", "messages.txt"})
            std::filesystem::create_symlink(built / file, folder / file);
        ::setenv("XDG_CONFIG_HOME", (folder / "settings").c_str(), 1);
        ::setenv("QT_QPA_PLATFORM", "offscreen", 1);
        ASSERT_TRUE(kavro.start(folder / "kavro", {}));
        // The first command checks the sample, once all of them are bound.
        ASSERT_TRUE(
            waitFor([&] { return log().find("Executed ") != std::string::npos || !kavro.isRunning(); }));
        ASSERT_TRUE(kavro.isRunning());
    }
    ~KavroTest() override { kavro.terminate(); }

    static bool waitFor(const std::function<bool()>& happened) {
        for (int i = 0; i < 1200 && !happened(); ++i)
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
        return happened();
    }
    std::string log() const {
        for (const auto& entry : std::filesystem::directory_iterator(folder.path()))
            if (entry.path().filename().string().starts_with("verbose")) return testkit::readFile(entry);
        return "";
    }

    const testkit::TemporaryFolder folder;
    platform::Process kavro;
};

TEST_F(KavroTest, EveryNameAndTextInTheCommandTableIsKnown) {
    std::istringstream lines(log());
    for (std::string line; std::getline(lines, line);) EXPECT_THAT(line, Not(StartsWith("Command table:")));
}

// As file managers start it. The name has letters that the system's own code page lacks.
TEST_F(KavroTest, OpensTheLevelThatItsUserNames) {
    kavro.terminate();
    for (const auto& entry : std::filesystem::directory_iterator(folder.path()))
        if (entry.path().filename().string().starts_with("verbose")) std::filesystem::remove(entry);
    // The sample's, as the program knew it in the folder where it lay before.
    platform::Settings("Kavro2.0")
        .setString("Local preferences", "SharedDBPath", "/gone/bin/samples/shareddb");
    const std::string name = "łódź/Größe.lv2";
    std::filesystem::create_directory(folder / "łódź");
    std::filesystem::copy_file(folder / "samples/tworooms.lv2", folder / name);
    ASSERT_TRUE(kavro.start(folder / "kavro", {name}, folder.path().string()));
    EXPECT_TRUE(waitFor([&] { return log().find("Executed ") != std::string::npos || !kavro.isRunning(); }));
    EXPECT_TRUE(kavro.isRunning());
}

TEST_F(KavroTest, ACrashLeavesADump) {
    const std::filesystem::path dump = folder / "crash-dump-Kavro.dmp";
    ::kill(kavro.id(), SIGSEGV);
    ASSERT_TRUE(waitFor([&] { return !kavro.isRunning(); }));
    EXPECT_EQ(kavro.exitCode(), 128 + SIGSEGV);
    ASSERT_TRUE(waitFor([&] { return std::filesystem::exists(dump); }));
    const std::string text = testkit::readFile(dump);
    EXPECT_THAT(text, HasSubstr("Kavro ended by signal 11"));
    EXPECT_THAT(text, HasSubstr("which crashed"));
    EXPECT_THAT(text, HasSubstr("Switch to Object Mode")) << "the end of the log";
}
