/*
 * Converts a moment between a count of ticks, calendar fields and the C library's timespec. The
 * tick count is the hub: the calendar form and timespec meet only through it, and now() sends the
 * system clock the same way. The two steady counters stand apart, with milliseconds() derived from
 * nanoseconds(), and say nothing about the date.
 */
#include "platform/services/Time.h"

#include <chrono>

namespace platform {

namespace {

namespace chrono = std::chrono;

constexpr chrono::sys_days start = chrono::year(1601) / chrono::January / 1;
constexpr std::int64_t secondsTo1970 = 11'644'473'600;
constexpr std::int64_t ticksPerSecond = 10'000'000, ticksPerMillisecond = 10'000;

} // namespace

SystemTime toSystemTime(FileTime time) {
    // Calendars end before this type does.
    if (time == 0 || time >= FileTime(1) << 63) return {};
    // Dividing first drops whatever is finer than a millisecond, for which the calendar form has
    // no field.
    const chrono::milliseconds sinceStart(time / ticksPerMillisecond);
    const auto day = chrono::floor<chrono::days>(sinceStart);
    const chrono::year_month_day date = start + day;
    const chrono::hh_mm_ss clock(sinceStart - day);
    const auto field = [](auto value) { return static_cast<std::uint16_t>(value); };
    return {field(static_cast<int>(date.year())),
            field(static_cast<unsigned>(date.month())),
            field(chrono::weekday(start + day).c_encoding()),
            field(static_cast<unsigned>(date.day())),
            field(clock.hours().count()),
            field(clock.minutes().count()),
            field(clock.seconds().count()),
            field(clock.subseconds().count())};
}

FileTime toFileTime(const SystemTime& time) {
    const chrono::year_month_day date = chrono::year(time.year) / time.month / time.day;
    // The year is tested as it came in, because chrono::year holds no more than 32767. ok() then
    // rejects days such as 29 February 2001. The weekday is not looked at.
    if (time.year < 1601 || time.year > 30827 || !date.ok()) return 0;
    if (time.hour > 23 || time.minute > 59 || time.second > 59 || time.milliseconds > 999) return 0;
    const chrono::milliseconds sinceStart = (chrono::sys_days(date) - start) + chrono::hours(time.hour) +
                                            chrono::minutes(time.minute) + chrono::seconds(time.second) +
                                            chrono::milliseconds(time.milliseconds);
    return sinceStart.count() * ticksPerMillisecond;
}

FileTime toFileTime(const std::timespec& time) {
    return (time.tv_sec + secondsTo1970) * ticksPerSecond + time.tv_nsec / 100;
}

std::timespec toTimespec(FileTime time) {
    // The remainder is at most 9'999'999 ticks, so times 100 it stays below one second. A time of
    // 10'000 gives -11'644'473'600 s and 1'000'000 ns.
    return {static_cast<std::time_t>(time / ticksPerSecond) - secondsTo1970,
            static_cast<long>(time % ticksPerSecond * 100)};
}

FileTime now() {
    std::timespec time;
    std::timespec_get(&time, TIME_UTC);
    return toFileTime(time);
}

// The cast wraps after 2^32 ms, about 49.7 days.
std::uint32_t milliseconds() { return static_cast<std::uint32_t>(nanoseconds() / 1'000'000); }

std::int64_t nanoseconds() {
    return chrono::nanoseconds(chrono::steady_clock::now().time_since_epoch()).count();
}

} // namespace platform
