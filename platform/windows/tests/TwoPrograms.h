#pragma once

#include "platform/services/Files.h"
#include "platform/services/Process.h"
#include "testkit/TemporaryFolder.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <QGuiApplication>
#include <QTest>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

// Two programs on one desktop, each a process of its own: the test's program, started again to play a part.
//
//     TEST(ClipboardTest, GoesFromOneToTheOther) {
//         gui::playTwoPrograms([](bool isFirst) { … });
//     }
//
// The first one starts the second (`SecondProgram`), and they tell each other how far they are.
namespace gui {

namespace stage {

constexpr const char *Part = "GUI_PART", *Folder = "GUI_STAGE", *First = "GUI_FIRST";
// How long each needs is up to the machine. This only ends what hangs, before ctest does and leaves it
// running.
constexpr std::chrono::milliseconds Longest(280'000);

inline bool start(platform::Process& process, const char* part, const std::string& program,
                  std::vector<std::string> arguments) {
    const testing::TestInfo& test = *testing::UnitTest::GetInstance()->current_test_info();
    ::setenv(Part, part, 1);
    arguments.push_back(std::string("--gtest_filter=") + test.test_suite_name() + "." + test.name());
    return process.start(program, arguments);
}
inline std::filesystem::path placeOf(const char* news) {
    return std::filesystem::path(std::getenv(Folder)) / news;
}

inline platform::Process second; // in the first program
// The other one has ended, or the test has given up and taken the folder away.
inline bool isAlone() {
    if (!std::filesystem::exists(std::getenv(Folder))) return true;
    if (second.id() >= 0) return !second.isRunning();
    return std::filesystem::exists(placeOf("end")) || ::getppid() != std::atoi(std::getenv(First));
}

} // namespace stage

// The desktop knows of all that came before it, such as what was copied.
inline void tell(const char* news) {
    QGuiApplication::sync();
    std::ofstream(stage::placeOf(news));
}
// False when the other program has ended without a word of it. What others ask of the clipboard is answered
// meanwhile.
inline bool hear(const char* news) {
    const auto isKnown = [&] { return std::filesystem::exists(stage::placeOf(news)); };
    const bool heard =
        QTest::qWaitFor([&] { return isKnown() || stage::isAlone(); }, int(stage::Longest.count())) &&
        isKnown();
    QGuiApplication::sync();
    return heard;
}

class SecondProgram {
public:
    SecondProgram() {
        ::setenv(stage::First, std::to_string(::getpid()).c_str(), 1);
        EXPECT_TRUE(stage::start(stage::second, "second", platform::programPath(), {}));
    }
    ~SecondProgram() {
        tell("end");
        EXPECT_TRUE(stage::second.wait(stage::Longest));
        EXPECT_EQ(stage::second.exitCode(), 0);
    }
};

template <class Play> void playTwoPrograms(Play&& play) {
    if (const char* const part = std::getenv(stage::Part)) return play(part == std::string("first"));
    if (!std::filesystem::exists("/usr/bin/xvfb-run")) GTEST_SKIP() << "needs the package xvfb";
    const testkit::TemporaryFolder folder;
    ::setenv(stage::Folder, folder.path().c_str(), 1);
    ::setenv("QT_QPA_PLATFORM", "xcb", 1);
    ::setenv("ASAN_OPTIONS", "detect_leaks=0", 1); // the desktop's own libraries have some
    platform::Process programs;
    const bool started =
        stage::start(programs, "first", "/usr/bin/xvfb-run", {"-a", platform::programPath()});
    ::unsetenv(stage::Part);
    ::setenv("QT_QPA_PLATFORM", "offscreen", 1);
    ASSERT_TRUE(started);
    ASSERT_TRUE(programs.wait(stage::Longest));
    EXPECT_EQ(programs.exitCode(), 0);
}

// One program alone, for what needs real keys and a real pointer.
template <class Play> void playOnDisplay(Play&& play) {
    playTwoPrograms([&](bool) { play(); });
}

} // namespace gui
