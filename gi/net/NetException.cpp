#include "gi/net/NetException.h"

#include <cstdarg>
#include <cstdio>

namespace GI {

N_NetException::N_NetException(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(m_text, sizeof m_text, format, arguments);
    va_end(arguments);
}

} // namespace GI
