#include "bedrock/Profile.h"

#include "bedrock/Memory.h"
#include "bedrock/System.h"
#include "bedrock/Timer.h"

#include <gtest/gtest.h>

#include <chrono>
#include <optional>
#include <string>
#include <thread>

namespace {

using namespace std::chrono_literals;

struct ProfileTest : testing::Test {
    ProfileTest() { R_Profile::enableProfiling(true); }
    ~ProfileTest() override {
        R_Profile::disableProfiling();
        R_Profile::deinit();
    }

    static int callsOf(const char* name) {
        const R_Profile::R_PINFO* info = R_Profile::request(name);
        return info ? info->calls : -1;
    }
};

void recurse(int depth) {
    const R_Profile profile("recursion");
    std::this_thread::sleep_for(5ms);
    R_delete(R_new<int>());
    if (depth > 1) recurse(depth - 1);
}

TEST_F(ProfileTest, countsNestedTimeOnceAndSplitsItFromTheChildren) {
    R_Profile::startFrame();
    {
        const R_Profile outer("outer");
        R_delete(R_new<int>());
        recurse(3);
    }
    EXPECT_EQ(R_Profile::request(), nullptr) << "a frame runs";
    R_Profile::endFrame();

    const R_Profile::R_PINFO* outer = R_Profile::request();
    const R_Profile::R_PINFO* recursion = R_Profile::request();
    ASSERT_TRUE(outer && recursion);
    EXPECT_STREQ(outer->name, "outer");
    EXPECT_STREQ(recursion->name, "recursion");
    EXPECT_EQ(R_Profile::request(), nullptr);
    EXPECT_EQ(R_Profile::request(), outer) << "starts again";

    EXPECT_EQ(recursion->calls, 3);
    EXPECT_GE(recursion->frameTime, 0.015);
    EXPECT_LE(recursion->frameTime, outer->frameTime);
    EXPECT_LE(outer->frameTime, R_Profile::getLastFrameTime());
    EXPECT_NEAR(recursion->selfPercentage, recursion->percentage, 0.01);
    EXPECT_NEAR(outer->selfPercentage + recursion->percentage, outer->percentage, 0.01);
    EXPECT_EQ(recursion->allocations, 3);
    EXPECT_EQ(recursion->selfDeallocations, 3);
    EXPECT_GE(R_Profile::requestTime("outer"), 0.015);

    R_Profile::clearEntry("outer");
    EXPECT_EQ(outer->percentage, -1.0f);
}

TEST_F(ProfileTest, scopesLeftOpenTouchNothingLater) {
    const auto frame = [](auto content) {
        R_Profile::startFrame();
        content();
        R_Profile::endFrame();
    };
    std::optional<R_Profile> open, child, disabled;
    frame([&] {
        open.emplace("open");
        child.emplace("child");
        R_Profile::disableProfiling();
        disabled.emplace("disabled");
        child.reset(); // closes as it was opened
        R_Profile::enableProfiling(true);
    });
    EXPECT_EQ(callsOf("disabled"), -1);

    frame([&] {
        {
            const R_Profile later("later");
            open.reset();
        }
        child.emplace("child");
    });
    EXPECT_EQ(callsOf("open"), 0);
    EXPECT_EQ(callsOf("later"), 1);

    R_Profile::reset();
    frame([&] {
        open.emplace("reuses the entry of another");
        child.reset();
    });
    EXPECT_EQ(R_Profile::getFrameCount(), 1);
    R_Profile::deinit();
    open.reset();
    EXPECT_EQ(R_Profile::request(), nullptr);
}

TEST_F(ProfileTest, longNamesFindTheirEntryAgain) {
    const std::string name(40, 'n');
    R_Profile::startFrame();
    for (int i = 0; i < 2; ++i) R_Profile scope(name.c_str());
    R_Profile::endFrame();
    EXPECT_EQ(callsOf(name.c_str()), 2);
    EXPECT_EQ(callsOf("n"), -1);
}

TEST_F(ProfileTest, measuringTheProcessorLeavesTheProfileAlone) {
    R_Profile::startFrame();
    {
        const R_Profile scope("mine");
        R_Profile::disableProfiling();
        EXPECT_GT(Sys->getProcessorSpeed(), 1e8);
        EXPECT_FALSE(R_Profile::isProfilingEnabled());
    }
    R_Profile::endFrame();
    EXPECT_EQ(callsOf("mine"), 1);
    EXPECT_EQ(callsOf("Processor speed"), -1);
}

TEST(Timer, pausesAndGoesOnFromThere) {
    R_Timer timer;
    timer.setAge(10);
    timer.pause();
    const float age = timer.getAge();
    std::this_thread::sleep_for(100ms);
    timer.pause();
    EXPECT_EQ(timer.getAge(), age);
    EXPECT_EQ(timer.sample(), 0);
    timer.resume();
    EXPECT_NEAR(timer.getAge(), age, 0.09);
    std::this_thread::sleep_for(20ms);
    EXPECT_GE(timer.sample(), 0.019f);
    timer.setAge(36'000); // ten hours
    timer.sample();
    EXPECT_GT(timer.sample(), 0);
}

} // namespace
