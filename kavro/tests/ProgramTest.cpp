#include "platform/services/Process.h"
#include "testkit/TemporaryFolder.h"

#include <gmock/gmock.h>

#include <chrono>
#include <csignal>
#include <thread>

using testing::HasSubstr;

// The program as its user starts it, but without a display.
TEST(KavroTest, ACrashLeavesADump) {
    const testkit::TemporaryFolder settings;
    ::setenv("XDG_CONFIG_HOME", settings.path().c_str(), 1);
    ::setenv("QT_QPA_PLATFORM", "offscreen", 1);
    const std::filesystem::path folder = std::filesystem::path(PROGRAM).parent_path();
    const std::filesystem::path dump = folder / "crash-dump-Kavro.dmp";
    std::filesystem::remove(dump);

    const auto waitFor = [](const std::function<bool()>& happened) {
        for (int i = 0; i < 1200 && !happened(); ++i)
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
        return happened();
    };
    platform::Process kavro;
    ASSERT_TRUE(kavro.start(PROGRAM, {}));
    // Once it draws its first level, it is ready for everything.
    ASSERT_TRUE(waitFor([&] {
        const std::string maps = testkit::readFile("/proc/" + std::to_string(kavro.id()) + "/maps");
        return maps.find("libEGL_mesa") != std::string::npos || !kavro.isRunning();
    }));
    ASSERT_TRUE(kavro.isRunning());
    ::kill(kavro.id(), SIGSEGV);
    ASSERT_TRUE(waitFor([&] { return !kavro.isRunning(); }));
    EXPECT_EQ(kavro.exitCode(), 128 + SIGSEGV);
    ASSERT_TRUE(waitFor([&] { return std::filesystem::exists(dump); }));
    const std::string text = testkit::readFile(dump);
    EXPECT_THAT(text, HasSubstr("Kavro ended by signal 11"));
    EXPECT_THAT(text, HasSubstr("which crashed"));
    EXPECT_THAT(text, HasSubstr("End of the log"));
    std::filesystem::remove(dump);
}
