/*
 * Logs what the physics library reports and then throws for errors, while warnings let it go on.
 */
#include "runtime/bodysim/HavokErrorHandler.h"

#include "bedrock/System.h"

#include <algorithm>

void X_HavokErrorHandler::error(const char* message, const char* detail, const char* file, int line) {
    // A disabled place is neither logged nor thrown, and control returns to the library. File text
    // and line must both match exactly.
    if (std::find(m_disabled.begin(), m_disabled.end(), std::pair(std::string(file), line)) !=
        m_disabled.end())
        return;
    Sys->verbose("Havok error in File %s, Line %d:\n %s\n %s\n", file, line, message, detail);
    R_throw<X_HavokErrorHandler_ErrorException>(message, detail, file, line);
}

void X_HavokErrorHandler::warning(const char* message, const char* detail, const char* file, int line) {
    Sys->verbose("HAVOK WARNING in File %s, Line %d:\n %s\n %s\n", file, line, message, detail);
}

int X_HavokErrorHandler::disable(const char* file, int line) {
    m_disabled.emplace_back(file, line);
    return static_cast<int>(m_disabled.size());
}
