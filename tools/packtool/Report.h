#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// What the run tells its user, and whether it went well.

// A stored name as people write it, for a terminal.
std::string shownName(std::string_view name);

// Sets the warning state: Warning: WHAT "NAME", and the reason on a line of its own.
void reportWarning(const char* what, std::string_view name, std::string_view reason);
// Sets the error state.
void reportError(const char* format, ...) __attribute__((format(printf, 1, 2)));

bool hadWarnings();
bool hadErrors();

// A percentage on a line that the next output overwrites, renewed every half megabyte.
class Progress {
public:
    Progress(const char* doing, std::uint64_t total) : m_doing(doing), m_total(total) {}

    void begin(std::uint32_t size); // the next file

private:
    const char* m_doing;
    std::uint64_t m_total, m_done = 0;
    std::int64_t m_untilNext = 0;
};
