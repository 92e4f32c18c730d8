/*
 * Prints warnings, errors and a progress line, and remembers whether there were any warnings or
 * errors. The progress line ends in a carriage return, so a message first blanks it out if one is
 * showing. The flags are plain variables without a lock: worker threads hand their reasons back
 * instead of reporting them.
 */
#include "tools/packtool/Report.h"

#include "platform/services/DiskPath.h"
#include "platform/services/Text.h"

#include <cstdarg>
#include <cstdio>

namespace {

bool s_warnings = false, s_errors = false;
bool s_progressShown = false;

void clearProgress() {
    if (s_progressShown) std::printf("%48s\r", "");
    s_progressShown = false;
}

} // namespace

std::string shownName(std::string_view name) { return platform::readable(platform::shownName(name)); }

void reportWarning(const char* what, std::string_view name, std::string_view reason) {
    s_warnings = true;
    clearProgress();
    std::printf("Warning: %s \"%s\"\n", what, shownName(name).c_str());
    if (!reason.empty()) std::printf("  %.*s\n", static_cast<int>(reason.size()), reason.data());
}

void reportError(const char* format, ...) {
    s_errors = true;
    clearProgress();
    va_list arguments;
    va_start(arguments, format);
    std::vprintf(format, arguments);
    va_end(arguments);
}

bool hadWarnings() { return s_warnings; }
bool hadErrors() { return s_errors; }

void Progress::begin(std::uint32_t size) {
    // The count starts at zero, so the first file that is not empty prints at once. The percentage
    // covers the files before this one: of two files with 1,000,000 bytes each, the first shows 0%
    // and the second 50%.
    m_untilNext -= size;
    if (m_untilNext < 0) {
        std::printf("%s files, %i%% complete...    \r", m_doing, static_cast<int>(m_done * 100 / m_total));
        std::fflush(stdout);
        m_untilNext = 512 * 1024;
        s_progressShown = true;
    }
    m_done += size;
}
