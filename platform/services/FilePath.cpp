#include "platform/services/FilePath.h"

#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"

#include <fcntl.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>

namespace platform {

namespace {

constexpr const char* Variable = "ZORVEL_DISTRUSTED_LINKS"; // by which programs started from here learn of it

std::filesystem::path fullPath(const std::string& diskPath) {
    std::error_code error;
    return std::filesystem::absolute(diskPath, error).lexically_normal();
}

// Ends with a separator; empty where all links are followed. The environment is read once, since libraries
// may change it while other threads open files.
std::string& distrustedFolder() {
    static std::string& folder = *new std::string(std::getenv(Variable) ? std::getenv(Variable) : "");
    return folder;
}

} // namespace

void distrustLinksBelow(std::string_view folder) {
    distrustedFolder() = fullPath(diskPath(folder) + "/").string();
    ::setenv(Variable, distrustedFolder().c_str(), 1);
}

FilePath::FilePath(const std::string& diskPath) : m_path(diskPath) {
    const std::string& distrusted = distrustedFolder();
    if (distrusted.empty() || diskPath.empty()) return;
    const std::filesystem::path full = fullPath(diskPath);
    if (!full.native().starts_with(distrusted) || full.native().size() == distrusted.size()) return;

    m_distrustsLinks = true;
    m_path.clear();
    constexpr int flags = O_PATH | O_DIRECTORY | O_CLOEXEC;
    int folder = ::open(distrusted.c_str(), flags);
    const std::filesystem::path below = full.native().substr(distrusted.size());
    for (const std::filesystem::path& name : below.parent_path()) {
        const int next = ::openat(folder, name.c_str(), flags | O_NOFOLLOW);
        ::close(folder);
        folder = next;
    }
    if (folder < 0) return;
    m_folder = {nullptr, [folder](const void*) { ::close(folder); }};
    m_path = "/proc/self/fd/" + std::to_string(folder) + "/" + below.filename().string();
}

} // namespace platform
