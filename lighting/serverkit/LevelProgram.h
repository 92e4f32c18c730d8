#pragma once

#include "platform/services/Process.h"

#include <string>

namespace GI {

// A program that a server starts to work on a level. Whoever has sent the level sits elsewhere, so the server
// keeps what the program says about a failure.
class LevelProgram : public platform::Process {
public:
    LevelProgram() = default;
    ~LevelProgram();
    LevelProgram(const LevelProgram&) = delete;
    LevelProgram& operator=(const LevelProgram&) = delete;

    bool start(std::string_view program, const std::vector<std::string>& arguments);
    // Once it has ended: its errors go to the console, and the last line of them is the reason if it has
    // failed.
    std::string takeReason();

private:
    std::string m_errors; // the file that holds them
};

} // namespace GI
