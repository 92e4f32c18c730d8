#include "platform/services/Process.h"

#include "platform/services/DiskPath.h"
#include "platform/services/Failure.h"
#include "platform/services/Files.h"

#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <system_error>
#include <thread>
#include <utility>

extern char** environ;

namespace platform {

namespace {

// The program under this stored name; empty when there is none.
std::string programAt(std::string name) {
    for (int attempt = 0; attempt < 2; ++attempt) {
        std::error_code ignored;
        const std::string path = diskPath(name);
        if (std::filesystem::is_regular_file(path, ignored)) return std::filesystem::absolute(path, ignored);
        if (!matchesWildcard("*.exe", name)) break;
        name.resize(name.size() - 4);
    }
    return {};
}

std::string findProgram(std::string_view name) {
    if (name.find_first_of("/\\") != std::string_view::npos) return programAt(std::string(name));
    std::string folders = programFolder();
    if (const char* path = std::getenv("PATH")) (folders += ':') += path;
    for (std::size_t start = 0, end; start < folders.size(); start = end + 1) {
        end = std::min(folders.find(':', start), folders.size());
        if (end == start) continue;
        std::string found = programAt(folders.substr(start, end - start) + "/" + std::string(name));
        if (!found.empty() && ::access(found.c_str(), X_OK) == 0) return found;
    }
    return {};
}

// Sees a program that nobody asks about any more to its end, since its parent must take note of it.
void abandon(int id) {
    if (::waitpid(id, nullptr, WNOHANG) != 0) return;
    try {
        std::thread([id] { ::waitpid(id, nullptr, 0); }).detach();
    } catch (const std::system_error&) {
        // Without a thread to spare, the system keeps its note until this program ends.
    }
}

} // namespace

Process::~Process() {
    if (m_id >= 0 && !m_exitCode) abandon(m_id);
}

Process::Process(Process&& other) noexcept
    : m_id(std::exchange(other.m_id, -1)), m_exitCode(std::exchange(other.m_exitCode, {})) {}

Process& Process::operator=(Process&& other) noexcept {
    Process old(std::move(*this));
    m_id = std::exchange(other.m_id, -1);
    m_exitCode = std::exchange(other.m_exitCode, {});
    return *this;
}

bool Process::start(std::string_view program, const std::vector<std::string>& arguments,
                    std::string_view workingFolder, std::string_view errorFile) {
    *this = Process();
    std::string path = findProgram(program);
    if (path.empty()) return fail(ENOENT);
    std::vector<char*> vector = {path.data()};
    for (const std::string& argument : arguments) vector.push_back(const_cast<char*>(argument.c_str()));
    vector.push_back(nullptr);

    posix_spawn_file_actions_t actions;
    ::posix_spawn_file_actions_init(&actions);
    if (!errorFile.empty())
        ::posix_spawn_file_actions_addopen(&actions, STDERR_FILENO, diskPath(errorFile).c_str(),
                                           O_WRONLY | O_CREAT | O_APPEND, 0666);
    if (!workingFolder.empty())
        ::posix_spawn_file_actions_addchdir_np(&actions, diskPath(workingFolder).c_str());
    ::posix_spawn_file_actions_addclosefrom_np(&actions, 3);

    // Signals that this program blocks or ignores are no business of the other.
    posix_spawnattr_t attributes;
    sigset_t blocked, standard;
    ::sigemptyset(&blocked);
    ::sigfillset(&standard);
    ::posix_spawnattr_init(&attributes);
    ::posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);
    ::posix_spawnattr_setsigmask(&attributes, &blocked);
    ::posix_spawnattr_setsigdefault(&attributes, &standard);

    // Comes back with the error when the folder cannot be entered or the program not be run.
    const int error = ::posix_spawn(&m_id, path.c_str(), &actions, &attributes, vector.data(), environ);
    ::posix_spawnattr_destroy(&attributes);
    ::posix_spawn_file_actions_destroy(&actions);
    if (error == 0) return true;
    m_id = -1;
    return fail(error);
}

std::optional<int> Process::exitCode() {
    int status = 0;
    if (m_id < 0 || m_exitCode) return m_exitCode;
    const int result = ::waitpid(m_id, &status, WNOHANG);
    if (result == m_id) m_exitCode = WIFSIGNALED(status) ? 128 + WTERMSIG(status) : WEXITSTATUS(status);
    if (result < 0 && errno == ECHILD) m_exitCode = -1; // somebody else took note of its end
    return m_exitCode;
}

bool Process::isRunning() { return m_id >= 0 && !exitCode(); }

bool Process::wait(std::chrono::milliseconds limit) {
    namespace chrono = std::chrono;
    const auto start = chrono::steady_clock::now();
    for (chrono::milliseconds pause(1); isRunning(); pause = std::min(pause * 2, chrono::milliseconds(20))) {
        const auto left =
            limit - chrono::duration_cast<chrono::milliseconds>(chrono::steady_clock::now() - start);
        if (left <= left.zero()) return false;
        std::this_thread::sleep_for(std::min(pause, left));
    }
    return true;
}

void Process::terminate() {
    if (!isRunning()) return;
    ::kill(m_id, SIGKILL);
    while (isRunning()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
}

bool asksForHelp(int argc, const char* const* argv) {
    return argc > 1 && (argv[1] == std::string_view("-h") || argv[1] == std::string_view("--help"));
}

bool openWithDesktop(std::string_view nameOrAddress) {
    if (!std::getenv("DISPLAY") && !std::getenv("WAYLAND_DISPLAY")) return fail("There is no desktop");
    std::string target(nameOrAddress);
    if (target.find("://") == std::string::npos && !target.starts_with("mailto:")) {
        if (!fileInfo(target)) return false;
        target = std::filesystem::absolute(diskPath(target));
    }
    return Process().start("xdg-open", {target});
}

} // namespace platform
