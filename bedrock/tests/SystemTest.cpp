/*
 * Checks how long and how fully R_STR keeps its texts, and how the system object adds, lists and
 * removes shutdown routines, whose list its dump sends through the verbose callback.
 */
#include "bedrock/System.h"

#include <gmock/gmock.h>

#include <thread>

using namespace testing;

namespace {

TEST(System, formattedTextsLastForThirtyTwoCallsOfTheirThread) {
    const char* old = R_STR("%d%%", 0);
    // With the call above these make 32, so the next one takes the place of the first.
    for (int i = 1; i < 32; ++i) R_STR("%d", i);
    std::thread([] {
        for (int i = 0; i < 100; ++i) R_STR("other");
    }).join();
    EXPECT_STREQ(old, "0%");
    EXPECT_STREQ(R_STR("was %s", old), "was 0%"); // reads the text whose place it takes
    EXPECT_EQ(R_STR("%s", std::string(3000, 'x').c_str()), std::string(2047, 'x'));
}

void routineA() {}
void routineB() {}

TEST(System, listsEachShutdownRoutineOnce) {
    // Static, so that the callback can append to it without a capture.
    static std::string log;
    const auto dump = [] {
        log.clear();
        const auto before = Sys->setVerboseCallback([](const char* text) { log += text; });
        Sys->dump();
        Sys->setVerboseCallback(before);
        return log;
    };
    const std::string heading = "System Object\n" + std::string(78, '-') + "\n Deinit routines:  ";
    EXPECT_THAT(dump(), HasSubstr(heading + "-\n---"));

    EXPECT_EQ(Sys->add(routineA, "A 100%s"), 1);
    EXPECT_EQ(Sys->add(routineB, nullptr), 1);
    // The address decides, not the name: the second add is refused and the dump still shows the
    // first name.
    EXPECT_EQ(Sys->add(routineA, "again"), 0);
    EXPECT_THAT(dump(), ContainsRegex(heading + " *[0-9a-f]+ - \"A 100%s\"\n {19,}[0-9a-f]+ - \"\"\n---"));

    EXPECT_EQ(Sys->remove(routineA), 1);
    EXPECT_EQ(Sys->remove(routineA), 0);
    EXPECT_EQ(Sys->remove(routineB), 1);
}

} // namespace
