#include "platform/services/Process.h"
#include "testkit/TemporaryFolder.h"

#include <gmock/gmock.h>

#include <chrono>
#include <csignal>
#include <thread>

using testing::HasSubstr;

// The program as its user starts it, but without a display.
TEST(KavroTest, ACrashLeavesADump) {
    // In a folder of its own: other programs write into the same log.
    const testkit::TemporaryFolder temporary;
    const std::filesystem::path& folder = temporary.path();
    const std::filesystem::path program = folder / "kavro", dump = folder / "crash-dump-Kavro.dmp";
    const std::filesystem::path built = std::filesystem::path(PROGRAM).parent_path();
    std::filesystem::copy_file(PROGRAM, program);
    for (const char* file : {"Images", "samples", "messages.txt"})
        std::filesystem::create_symlink(built / file, folder / file);
    ::setenv("XDG_CONFIG_HOME", (folder / "settings").c_str(), 1);
    ::setenv("QT_QPA_PLATFORM", "offscreen", 1);

    const auto waitFor = [](const std::function<bool()>& happened) {
        for (int i = 0; i < 1200 && !happened(); ++i)
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
        return happened();
    };
    platform::Process kavro;
    ASSERT_TRUE(kavro.start(program.string(), {}));
    // It writes its log while it starts.
    ASSERT_TRUE(waitFor([&] {
        for (const auto& entry : std::filesystem::directory_iterator(folder))
            if (entry.path().filename().string().starts_with("verbose")) return entry.file_size() > 2000;
        return !kavro.isRunning();
    }));
    ASSERT_TRUE(kavro.isRunning());
    ::kill(kavro.id(), SIGSEGV);
    ASSERT_TRUE(waitFor([&] { return !kavro.isRunning(); }));
    EXPECT_EQ(kavro.exitCode(), 128 + SIGSEGV);
    ASSERT_TRUE(waitFor([&] { return std::filesystem::exists(dump); }));
    const std::string text = testkit::readFile(dump);
    EXPECT_THAT(text, HasSubstr("Kavro ended by signal 11"));
    EXPECT_THAT(text, HasSubstr("which crashed"));
    EXPECT_THAT(text, HasSubstr("Switch to Object Mode")) << "the end of the log";
}
