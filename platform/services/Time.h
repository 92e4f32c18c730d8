#pragma once

#include <cstdint>
#include <ctime>

namespace platform {

// 100-nanosecond steps since the start of 1601, UTC: how archives and listings count time. 0 means "no time".
using FileTime = std::uint64_t;

// The calendar form that archives store, UTC; 16 bytes, field order fixed by the format.
struct SystemTime {
    std::uint16_t year = 0, month = 0, dayOfWeek = 0, day = 0, hour = 0, minute = 0, second = 0,
                  milliseconds = 0;

    bool operator==(const SystemTime&) const = default;
};
static_assert(sizeof(SystemTime) == 16);

SystemTime toSystemTime(FileTime time);
FileTime toFileTime(const SystemTime& time); // 0 when the fields name no real date

// Between the two ways to count: UTC since 1601 and since 1970.
FileTime toFileTime(const std::timespec& time);
std::timespec toTimespec(FileTime time);

FileTime now();

// Milliseconds and nanoseconds of a steady clock that starts with the machine; the first wraps at 32 bits.
std::uint32_t milliseconds();
std::int64_t nanoseconds();

} // namespace platform
