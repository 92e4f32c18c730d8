#pragma once

#include <chrono>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

// A program started with an argument vector; never through a shell.
class Process {
public:
    Process() = default;
    ~Process(); // leaves the program running
    Process(Process&& other) noexcept;
    Process& operator=(Process&& other) noexcept;

    // The program is a stored name; one without a folder is looked for beside the running program first and
    // then on PATH, and a trailing ".exe" is dropped when only the name without it exists.
    // What it writes to its error output goes to the end of `errorFile`, if there is one. False when it
    // cannot be started: lastError() tells why.
    bool start(std::string_view program, const std::vector<std::string>& arguments,
               std::string_view workingFolder = {}, std::string_view errorFile = {});

    bool isRunning();
    // Empty while it runs; after a signal 128 plus its number.
    std::optional<int> exitCode();
    bool wait(std::chrono::milliseconds limit);
    void terminate(); // asks nobody: the program is gone when this returns
    int id() const { return m_id; }

private:
    int m_id = -1;
    std::optional<int> m_exitCode;
};

// Whether a program was started with -h or --help, to tell how it is called and do nothing else.
bool asksForHelp(int argc, const char* const* argv);

// Opens a file or address in the desktop's program for it.
bool openWithDesktop(std::string_view nameOrAddress);

} // namespace platform
