/*
 * Formats a text of any length by measuring it first, then prints and flushes it, reporting
 * whether both worked.
 */
#include "gi/stream/Console.h"

#include "platform/services/Text.h"

#include <unistd.h>

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <string>

namespace GI {

bool consolePrintf(const char* format, ...) {
    std::va_list arguments, counted;
    va_start(arguments, format);
    // The measuring pass uses up its argument list, so the second pass needs one of its own.
    va_copy(counted, arguments);
    std::string text(std::size_t(std::max(std::vsnprintf(nullptr, 0, format, counted), 0)), '\0');
    std::vsnprintf(text.data(), text.size() + 1, format, arguments);
    va_end(counted);
    va_end(arguments);
    if (text.ends_with('\r') && !::isatty(STDOUT_FILENO)) return true;
    text = platform::readable(text);
    const bool printed = std::fwrite(text.data(), 1, text.size(), stdout) == text.size();
    // The flush comes first, so it happens even after a short write.
    return std::fflush(stdout) == 0 && printed;
}

} // namespace GI
