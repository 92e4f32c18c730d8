/*
 * Runs a program with its errors in a temporary file, then prints that file and reduces it to one
 * line that explains a failure.
 */
#include "lighting/serverkit/LevelProgram.h"

#include "gi/stream/Console.h"
#include "platform/services/Files.h"

#include <cstring>

namespace GI {

LevelProgram::~LevelProgram() {
    if (!m_errors.empty()) platform::removeFile(m_errors);
}

bool LevelProgram::start(std::string_view program, const std::vector<std::string>& arguments) {
    // A restart first uses up and deletes the earlier run's file, whose name is overwritten next.
    takeReason();
    m_errors = platform::temporaryFile("errors", platform::temporaryFolder());
    return Process::start(program, arguments, {}, m_errors);
}

std::string LevelProgram::takeReason() {
    if (m_errors.empty()) return {};
    std::string text = platform::fileContent(m_errors).value_or("");
    platform::removeFile(m_errors);
    m_errors.clear();
    consolePrintf("%s", text.c_str());
    const int code = exitCode().value_or(0);
    if (code == 0) return {}; // what went wrong then came later
    // Code 137 gives the text for signal 137 - 128 = 9.
    if (code > 128) return std::string("ended by the system: ") + ::strsignal(code - 128); // out of memory?
    text.erase(text.find_last_not_of("\r\n") + 1);
    // Without a line break rfind() gives npos, and npos + 1 is 0: the whole text.
    return text.substr(text.rfind('\n') + 1);
}

} // namespace GI
