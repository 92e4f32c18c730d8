/*
 * Formats the text at construction, cut to 2047 characters, so that what() only hands it out.
 */
#include "lighting/bouncehub/ServerFailure.h"

#include <cstdarg>
#include <cstdio>

namespace GI {

ServerFailure::ServerFailure(const char* format, ...) {
    char text[2048];
    std::va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    m_text = text;
}

} // namespace GI
