#include "lighting/serverkit/LevelProgram.h"

#include "gi/stream/Console.h"
#include "platform/services/Files.h"

namespace GI {

LevelProgram::~LevelProgram() {
    if (!m_errors.empty()) platform::removeFile(m_errors);
}

bool LevelProgram::start(std::string_view program, const std::vector<std::string>& arguments) {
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
    if (exitCode() == 0) return {}; // what went wrong then came later
    text.erase(text.find_last_not_of("\r\n") + 1);
    return text.substr(text.rfind('\n') + 1);
}

} // namespace GI
