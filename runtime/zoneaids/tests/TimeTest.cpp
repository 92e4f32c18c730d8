/*
 * Checks how game time advances, how an interval runs within its length, and that both survive
 * being saved. X_TimeUpdate is stepped once a frame and holds the scaled and the unscaled step;
 * X_TimeInterval takes such an update and moves its own time by it. In the last test both write to
 * one memory file and are read back in the same order.
 */
#include "bedrock/MemoryFile.h"
#include "runtime/zoneaids/TimeInterval.h"
#include "runtime/zoneaids/TimeUpdate.h"

#include <gtest/gtest.h>

TEST(TimeUpdate, TellsWhereTheFrameBegan) {
    X_TimeUpdate clock;
    clock.update(0.02f);
    // The absolute time is that of the frame's start, so the first step of 0.02 shows up only
    // after the next update.
    EXPECT_EQ(clock.getAbsoluteTime(), 0);
    clock.setTimeScaler(0.5f);
    clock.update(0.03f);
    EXPECT_EQ(clock.getRelativeTime(), 0.015f);
    EXPECT_EQ(clock.getAbsoluteTime(), 0.02f);
    EXPECT_EQ(clock.getRelativeTimeUnscaled(), 0.03f);
    // Here the step is not multiplied by the scale: 0.02 stays the relative time, and the unscaled
    // one is 0.02 / 0.5 = 0.04.
    clock.updateUnscaled(0.02f);
    EXPECT_EQ(clock.getRelativeTime(), 0.02f);
    EXPECT_EQ(clock.getRelativeTimeUnscaled(), 0.04f);
    EXPECT_FLOAT_EQ(clock.getAbsoluteTimeUnscaled(), 0.05f);
    EXPECT_EQ(clock.getFrame(), 3);

    clock.setTimeScaler(0); // the game stands still
    clock.updateUnscaled(0.02f);
    EXPECT_EQ(clock.getRelativeTime(), 0);
    EXPECT_EQ(clock.getRelativeTimeUnscaled(), 0);

    EXPECT_EQ(X_TimeUpdate(1, 2, 0.5f).getAbsoluteTimeUnscaled(), 4);
    // A scale of 0 cannot be divided by, so the time of 2 is taken over as it is.
    EXPECT_EQ(X_TimeUpdate(1, 2, 0).getAbsoluteTimeUnscaled(), 2);
    X_TimeUpdate late(0, 36'000, 0.05f); // slow motion, after ten hours
    // Each step adds 1/60 * 0.05, about 0.0008, while floats near 36,000 lie 0.0039 apart: a plain
    // float sum would never move. The loop runs 6001 times because the last step does not count
    // yet.
    for (int i = 0; i <= 6000; ++i) late.update(1 / 60.0f);
    EXPECT_NEAR(late.getAbsoluteTime(), 36'005, 0.01f);
    clock.destruct();
    EXPECT_EQ(clock.getTimeScaler(), 1);
    EXPECT_FALSE(clock.isConstructed());
}

TEST(TimeInterval, StopsOrLoopsAtItsEnd) {
    const struct {
        float time, loopTo, step;
        // Looping takes off whole rounds of 10 - 2 = 8, from the state's start as well: 9 + 17 =
        // 26 becomes 2 after three rounds, and 5 becomes -19. Reaching 10 exactly already loops; a
        // loop time equal to the length stops there.
        bool looping;
        float newTime, newStateStart;
    } cases[] = {{3, 2, 3, true, 6, 5},   {9, 2, 3, true, 4, -3},  {9, 2, 17, true, 2, -19},
                 {9, 2, 3, false, 10, 5}, {9, 10, 3, true, 10, 5}, {9, 2, 1, true, 2, -3}};
    for (const auto& test : cases) {
        X_TimeInterval interval;
        interval.setLength(10);
        interval.setTime(test.time);
        interval.setLoopToTime(test.loopTo);
        interval.setLooping(test.looping);
        interval.setStateStartTime(5);
        interval.update(X_TimeUpdate(test.step, 0, 1));
        EXPECT_EQ(interval.getTime(), test.newTime) << test.time << ' ' << test.step;
        EXPECT_EQ(interval.getStateStartTime(), test.newStateStart) << test.time << ' ' << test.step;
    }
    X_TimeInterval day;
    day.setLength(86'400);
    day.setTime(36'000);
    for (int i = 0; i < 6000; ++i) day.update(X_TimeUpdate(1 / 60.0f, 0, 1));
    EXPECT_NEAR(day.getTime(), 36'100, 0.01f);
}

TEST(Time, IsSavedInChunks) {
    X_TimeUpdate clock(0.5f, 7, 2);
    clock.setFrame(300);
    X_TimeInterval interval;
    interval.setLength(10);
    interval.setTime(3);
    interval.setLoopToTime(2);
    interval.setStateStartTime(1);
    interval.setLooping(true);
    R_MemoryFile file;
    clock.save(file);
    interval.save(file);
    file.toRead();
    const R_MemoryFile::Chunk chunk = file.peekChunk();
    EXPECT_EQ(chunk.getID(), 0u);
    EXPECT_EQ(chunk.getVersion(), 1u);

    X_TimeUpdate loadedClock;
    X_TimeInterval loadedInterval;
    loadedClock.load(file);
    loadedInterval.load(file);
    EXPECT_EQ(loadedClock.getRelativeTime(), 0.5f);
    EXPECT_EQ(loadedClock.getAbsoluteTime(), 7);
    EXPECT_EQ(loadedClock.getTimeScaler(), 2);
    EXPECT_EQ(loadedClock.getRelativeTimeUnscaled(), 0.25f);
    EXPECT_EQ(loadedClock.getAbsoluteTimeUnscaled(), 3.5f);
    EXPECT_EQ(loadedClock.getFrame(), 300);
    EXPECT_EQ(loadedInterval.getLength(), 10);
    EXPECT_EQ(loadedInterval.getTime(), 3);
    EXPECT_EQ(loadedInterval.getLoopToTime(), 2);
    EXPECT_EQ(loadedInterval.getStateStartTime(), 1);
    EXPECT_TRUE(loadedInterval.getLooping());
    // Nothing left over means that both loads took exactly what the saves wrote.
    EXPECT_EQ(file.getRemaining(), 0u);
}
