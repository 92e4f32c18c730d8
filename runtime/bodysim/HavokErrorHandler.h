/*
 * Receives the reports of the physics library; errors leave as exceptions through the library's
 * own frames, except at places that were disabled before.
 */
#pragma once

#include "bedrock/Exception.h"
#include "platform/physics/System.h"

#include <string>
#include <utility>
#include <vector>

class X_HavokErrorHandler_ErrorException : public R_Exception {
public:
    X_HavokErrorHandler_ErrorException(const char* message, const char* detail, const char* file, int line) {
        setError("Havok error in File %s, Line %d:\n %s\n %s\n", file, line, message, detail);
    }
};

// Turns the errors of `platform/physics` into exceptions, and its warnings into lines of the log.
class X_HavokErrorHandler final : public hkErrorHandler {
public:
    // Plain messages are dropped.
    void message(const char*) override {}
    void error(const char* message, const char* detail, const char* file, int line) override;
    void warning(const char* message, const char* detail, const char* file, int line) override;
    // Returns how many entries the list now has, repeated ones included.
    int disable(const char* file, int line) override;

private:
    // File and line of each error to pass over.
    std::vector<std::pair<std::string, int>> m_disabled;
};
