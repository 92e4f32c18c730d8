/*
 * Checks the conversions in both directions with known moments, then the inputs for which the
 * answer must be "no time".
 */
#include "platform/services/Time.h"

#include <gtest/gtest.h>

using namespace platform;

TEST(Time, ConvertsBetweenItsForms) {
    // The weekday counts from Sunday as 0, so 29 February 2000, a Tuesday, has 2. The last case
    // lies one millisecond after the start of 1601, where the seconds since 1970 are negative.
    const struct {
        FileTime time;
        SystemTime calendar;
        std::time_t unixTime;
    } cases[] = {
        {116'444'736'000'000'000, {1970, 1, 4, 1, 0, 0, 0, 0}, 0},
        {125'963'423'990'120'000, {2000, 2, 2, 29, 23, 59, 59, 12}, 951'868'799},
        {10'000, {1601, 1, 1, 1, 0, 0, 0, 1}, -11'644'473'600},
    };
    for (const auto& [time, calendar, unixTime] : cases) {
        EXPECT_EQ(toSystemTime(time), calendar) << time;
        EXPECT_EQ(toFileTime(calendar), time);
        EXPECT_EQ(toTimespec(time).tv_sec, unixTime);
        EXPECT_EQ(toFileTime(toTimespec(time)), time);
    }
    // No time, and times that archives may claim.
    EXPECT_EQ(toSystemTime(0), SystemTime());
    EXPECT_EQ(toSystemTime(~FileTime(0)), SystemTime());
    EXPECT_EQ(toFileTime(SystemTime()), 0u);
    // 2001 has no 29 February; the cases after it fail by hour 24 and by a year out of range.
    EXPECT_EQ(toFileTime({2001, 2, 0, 29, 0, 0, 0, 0}), 0u);
    EXPECT_EQ(toFileTime({2001, 2, 0, 28, 24, 0, 0, 0}), 0u);
    EXPECT_EQ(toFileTime({65535, 1, 0, 1, 0, 0, 0, 0}), 0u);
}
