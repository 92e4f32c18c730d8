#include "gi/stream/Console.h"

#include <cstdarg>
#include <cstdio>

namespace GI {

bool consolePrintf(const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    const bool printed = std::vprintf(format, arguments) >= 0;
    va_end(arguments);
    return std::fflush(stdout) == 0 && printed;
}

} // namespace GI
