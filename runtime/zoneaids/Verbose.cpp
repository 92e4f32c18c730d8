/*
 * Formats messages behind the margin and hands them to the receiver, if one is set. Text goes
 * through a buffer on the stack, except in printFormatted, which passes the caller's pointer on.
 * The profile table is built from calls of print, so the margin applies to its rows too.
 */
#include "runtime/zoneaids/Verbose.h"

#include "bedrock/Profile.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstring>

namespace {

class Line {
public:
    Line(int margin, const char* format, va_list arguments) {
        // Leaves at least one byte for vsnprintf, which cuts what is too long and ends it with a
        // null. A negative margin counts as 0.
        const int spaces = std::clamp(margin, 0, int(sizeof m_text) - 1);
        std::memset(m_text, ' ', spaces);
        std::vsnprintf(m_text + spaces, sizeof m_text - spaces, format, arguments);
    }
    operator const char*() const { return m_text; }

private:
    char m_text[4096];
};

} // namespace

void X_Verbose::print(const char* format, ...) {
    if (!sm_object) return;
    va_list arguments;
    va_start(arguments, format);
    const Line line(sm_margin, format, arguments);
    va_end(arguments);
    // The line is gone when this returns, so a receiver that keeps the text must copy it.
    sm_object->print(line);
}

void X_Verbose::printProgress(const char* format, ...) {
    if (!sm_object) return;
    va_list arguments;
    va_start(arguments, format);
    const Line line(sm_margin, format, arguments);
    va_end(arguments);
    sm_object->printProgress(line);
}

void X_Verbose::printFormatted(const char* text) {
    if (sm_object) sm_object->print(text);
}

void X_Verbose::printProfileEntries(const char* title) {
    if (!sm_object) return;
    print("\n");
    // Passed as an argument, so that a percent sign in the title is not taken for a format.
    print("%s", title);
    print("\n");

    // Each scope tells its own share, without those of the scopes within it, so that the sums are right.
    const double frameTime = R_Profile::getLastFrameTime(), megabyte = 1024 * 1024;
    double seconds = 0, percents = 0;
    int news = 0, deletes = 0, bytes = 0;
    while (const R_Profile::R_PINFO* const info = R_Profile::request()) {
        const double entrySeconds = frameTime * info->selfPercentage / 100;
        print("%6.2fs %5.1f%% x%6i (n:%6d d:%6d %+7.3fMB)  %s\n", entrySeconds, info->selfPercentage,
              info->calls, info->selfAllocations, info->selfDeallocations, info->selfThird / megabyte,
              info->name);
        seconds += entrySeconds;
        percents += info->selfPercentage;
        news += info->selfAllocations;
        deletes += info->selfDeallocations;
        bytes += info->selfThird;
    }
    // What no scope claimed: entries of 60 and 30 percent leave 10.
    print("%6.2fs %5.1f%%                                        Unclassified\n", frameTime - seconds,
          100 - percents);
    print("%6.2fs %5.1f%%         (n:%6d d:%6d %+7.3fMB)  Total\n", frameTime, 100.0, news, deletes,
          bytes / megabyte);
    print("\n");
}
