#include "platform/services/Files.h"

#include "platform/services/DiskPath.h"
#include "platform/services/Failure.h"
#include "platform/services/FilePath.h"
#include "platform/services/Text.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <functional>
#include <memory>
#include <system_error>
#include <thread>

namespace platform {

namespace {

// Plain data, since files are still closed and logs written while the program's last objects go.
struct Failure {
    int error = 0;
    char reason[512] = ""; // instead of the error's own text
};
thread_local Failure t_lastFailure;

// A file that may not grow so large is told like a full disk, in place of ending the program.
[[maybe_unused]] const auto s_formerHandler = std::signal(SIGXFSZ, SIG_IGN);

bool succeeded(int result) { return result == 0 || fail(); }
bool succeeded(const std::error_code& error) { return !error || fail(error.value()); }

// What `path` below the open folder is. The system asks for one bit, "read-only", which stands for a file
// that this user may not write, whatever the reason.
std::optional<FileInfo> inspect(int folder, const char* path, int flags = 0) {
    struct stat status;
    if (::fstatat(folder, path, &status, flags) != 0) {
        fail();
        return {};
    }
    FileInfo info;
    info.directory = S_ISDIR(status.st_mode);
    info.readOnly = !(status.st_mode & 0222) || ::faccessat(folder, path, W_OK, AT_EACCESS) != 0;
    info.size = info.directory ? 0 : status.st_size;
    info.written = toFileTime(status.st_mtim);
    return info;
}

} // namespace

bool fail(int error) {
    t_lastFailure = {error};
    return false;
}

bool fail(const char* reason) {
    std::snprintf(t_lastFailure.reason, sizeof t_lastFailure.reason, "%s", reason);
    return false;
}

std::string lastError() {
    return *t_lastFailure.reason ? t_lastFailure.reason
                                 : std::generic_category().message(t_lastFailure.error);
}

std::optional<FileInfo> fileInfo(std::string_view name) {
    const FilePath path(diskPath(name));
    std::optional<FileInfo> info =
        inspect(AT_FDCWD, path.c_str(), path.distrustsLinks() ? AT_SYMLINK_NOFOLLOW : 0);
    if (info) info->name = storedName(fileNameOf(path.string()));
    return info;
}

FileStamp fileStamp(std::string_view name) {
    FileStamp stamp;
    std::ifstream file(diskPath(name), std::ios::binary);
    std::vector<char> part(1 << 20);
    while (file.read(part.data(), part.size()), file.gcount() > 0) {
        const std::string_view read(part.data(), file.gcount());
        stamp.size += read.size();
        stamp.content = stamp.content * 31 + std::hash<std::string_view>()(read);
    }
    return stamp;
}

std::vector<FileInfo> listFolder(std::string_view pattern) {
    const std::string folderPath = diskPath(folderOf(pattern));
    std::string wanted = fileNameOf(pattern);
    if (wanted == "*.*") wanted = "*"; // names without a dot as well, as ever

    std::vector<FileInfo> entries;
    const std::unique_ptr<DIR, int (*)(DIR*)> folder(::opendir(folderPath.empty() ? "." : folderPath.c_str()),
                                                     ::closedir);
    if (!folder) {
        fail();
        return entries;
    }
    std::vector<FileInfo> notUtf8; // last, since a name leads to the entry in UTF-8 when there are two
    while (const dirent* entry = ::readdir(folder.get())) {
        const std::string_view spelled = entry->d_name;
        if (spelled == "." || spelled == "..") continue;
        std::string name = storedName(spelled);
        if (!matchesWildcard(wanted, name)) continue;
        // An entry may vanish while the folder is read, and a link may lead nowhere.
        if (std::optional<FileInfo> info = inspect(::dirfd(folder.get()), entry->d_name)) {
            info->name = std::move(name);
            (isUtf8(spelled) ? entries : notUtf8).push_back(std::move(*info));
        }
    }
    entries.insert(entries.end(), notUtf8.begin(), notUtf8.end());
    std::stable_sort(entries.begin(), entries.end(), [](const FileInfo& a, const FileInfo& b) {
        const int order = compareIgnoringCase(a.name, b.name);
        return order ? order < 0 : a.name < b.name;
    });
    return entries;
}

bool createFolder(std::string_view name) {
    const FilePath path(diskPath(name));
    if (::mkdir(path.c_str(), 0777) == 0) return true;
    const int error = errno;
    std::error_code ignored;
    if (path.distrustsLinks() && std::filesystem::is_symlink(path.string(), ignored))
        return succeeded(::unlink(path.c_str())) && succeeded(::mkdir(path.c_str(), 0777));
    return std::filesystem::is_directory(path.string(), ignored) || fail(error);
}

bool createFolders(std::string_view name) {
    std::error_code error;
    std::filesystem::create_directories(diskPath(name), error);
    return succeeded(error);
}

bool removeFolder(std::string_view name) { return succeeded(::rmdir(FilePath(diskPath(name)).c_str())); }

bool removeFile(std::string_view name) {
    const FilePath path(diskPath(name));
    struct stat status;
    // Only the mark keeps a file. Whether others may delete what somebody has written, its folder says.
    if (::fstatat(AT_FDCWD, path.c_str(), &status, path.distrustsLinks() ? AT_SYMLINK_NOFOLLOW : 0) == 0 &&
        !(status.st_mode & 0222))
        return fail("The file is read-only");
    return succeeded(::unlink(path.c_str()));
}

bool copyFile(std::string_view from, std::string_view to, bool waits) {
    const std::optional<FileInfo> info = fileInfo(from);
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> source(openFile(from, "rb"), std::fclose);
    if (!info || !source) return false;
    ReplacingFile target;
    if (!target.open(to)) return false;
    std::vector<char> buffer(1 << 20);
    while (const std::size_t size = std::fread(buffer.data(), 1, buffer.size(), source.get()))
        if (!target.write(buffer.data(), size)) return false;
    if (std::ferror(source.get())) return fail();
    if (waits && !target.waitForDisk()) return false;
    return target.commit() && setFileTime(to, info->written);
}

bool moveFile(std::string_view from, std::string_view to) {
    const std::string source = diskPath(from), target = diskPath(to);
    if (::renameat2(AT_FDCWD, source.c_str(), AT_FDCWD, target.c_str(), RENAME_NOREPLACE) == 0) return true;
    if (errno != EXDEV && errno != EINVAL) return fail();
    // To another disk, or on one that cannot refuse to replace.
    if (std::error_code ignored; std::filesystem::exists(target, ignored)) return fail(EEXIST);
    return copyFile(from, to, true) && removeFile(from);
}

bool waitForDisk(std::string_view name) {
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(openFile(name, "rb"), std::fclose);
    // Some disks cannot be waited for.
    return file && (::fsync(::fileno(file.get())) == 0 || errno == EINVAL || fail());
}

bool setReadOnly(std::string_view name, bool readOnly) {
    const std::string path = diskPath(name);
    struct stat status;
    if (::stat(path.c_str(), &status) != 0) return fail();
    const mode_t mode = readOnly ? status.st_mode & ~mode_t(0222) : status.st_mode | S_IWUSR;
    return succeeded(::chmod(path.c_str(), mode & 07777));
}

bool setFileTime(std::string_view name, FileTime written) {
    const timespec times[2] = {{0, UTIME_OMIT}, toTimespec(written)};
    return succeeded(::utimensat(AT_FDCWD, diskPath(name).c_str(), times, 0));
}

std::string currentFolder() {
    std::error_code error;
    const std::filesystem::path folder = std::filesystem::current_path(error);
    succeeded(error);
    return folder.string();
}

bool changeFolder(std::string_view name) { return succeeded(::chdir(diskPath(name).c_str())); }

std::string temporaryFolder() {
    std::error_code error;
    const std::filesystem::path folder = std::filesystem::temp_directory_path(error);
    return error ? "/tmp" : folder.string();
}

std::string privateTemporaryFolder(std::string_view prefix) {
    std::string path = temporaryFolder().append("/").append(prefix) + "-XXXXXX";
    if (::mkdtemp(path.data())) return path;
    fail();
    return {};
}

std::string temporaryFile(std::string_view prefix, std::string_view folder) {
    std::string name(folder.empty() ? temporaryFolder() : folder);
    if (!name.ends_with('/') && !name.ends_with('\\')) name += folder.empty() ? '/' : '\\';
    std::string path = diskPath(name).append(prefix) + "XXXXXX";
    const int file = ::mkostemp(path.data(), O_CLOEXEC);
    if (file < 0) {
        fail();
        return {};
    }
    ::close(file);
    return name + fileNameOf(path);
}

std::optional<std::uint64_t> freeDiskSpace(std::string_view folder) {
    std::error_code error;
    const std::filesystem::space_info space = std::filesystem::space(diskPath(folder), error);
    return succeeded(error) ? std::optional(space.available) : std::nullopt;
}

std::string programPath() {
    std::error_code error;
    std::string path = std::filesystem::read_symlink("/proc/self/exe", error).string();
    succeeded(error);
    // What the system adds once an update has put another program in this one's place.
    constexpr std::string_view replaced = " (deleted)";
    if (path.ends_with(replaced) && ::access(path.c_str(), F_OK) != 0)
        path.resize(path.size() - replaced.size());
    return path;
}

std::string programFolder() { return folderOf(programPath()); }

// All games once had the editor's folder for their own, and nobody knows whose saved games lie there. So each
// game takes a copy of them along. Returns where they are to be found.
static std::string takeAlong(const std::string& shared, const std::string& own) {
    namespace fs = std::filesystem;
    std::error_code error;
    if (fs::exists(own, error) || !fs::is_directory(shared, error)) return own;
    fs::create_directories(fs::path(own).parent_path(), error);
    std::string copy = own + "-XXXXXX"; // half of them must not look like all
    if (!::mkdtemp(copy.data())) return shared;
    fs::copy(shared, copy, fs::copy_options::recursive, error);
    if (!error) fs::rename(copy, own, error);
    if (!error) return own;
    fs::remove_all(copy, error);
    return fs::exists(own, error) ? own : shared; // the same game, begun at once, may have been faster
}

std::string writableFolder(std::string_view name) {
    const auto isWritable = [](const std::string& folder) {
        createFolders(folder);
        const std::optional<FileInfo> info = fileInfo(folder);
        return info && info->directory && !info->readOnly;
    };
    const std::string inside = name.empty() ? "" : "/" + std::string(name);
    std::string folder = programFolder() + inside;
    if (isWritable(folder)) return folder;

    const char *const data = std::getenv("XDG_DATA_HOME"), *const home = std::getenv("HOME");
    const std::string own =
        data && *data == '/' ? std::string(data) : std::string(home ? home : "") + "/.local/share";
    // In the letter case that is there: kavro's is called "Kavro".
    folder = diskPath(own + "/" + fileNameOf(programPath()) + inside);
    if (!name.empty()) folder = takeAlong(diskPath(own + "/Kavro" + inside), folder);
    return isWritable(folder) ? folder : std::string();
}

// As fopen does it, but follows no link and waits for no pipe that a stranger has put there.
static std::FILE* openUnfollowed(const char* path, const char* mode) {
    const auto has = [&](char c) { return std::strchr(mode, c) != nullptr; };
    const int access = has('+') ? O_RDWR : has('r') ? O_RDONLY : O_WRONLY;
    const int creation = has('r') ? 0 : O_CREAT | (has('a') ? O_APPEND : O_TRUNC) | (has('x') ? O_EXCL : 0);
    const auto patience = std::chrono::steady_clock::now() + std::chrono::minutes(1);
    int file;
    // Another machine may hold the file. It is asked for it now, and has to give it back within that time.
    while ((file = ::open(path, access | creation | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC, 0666)) < 0 &&
           errno == EWOULDBLOCK && std::chrono::steady_clock::now() < patience)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    return file < 0 ? nullptr : ::fdopen(file, mode);
}

std::FILE* openFile(std::string_view name, const char* mode) {
    const FilePath path(diskPath(name));
    std::FILE* file = path.distrustsLinks() ? openUnfollowed(path.c_str(), mode)
                                            : std::fopen(path.c_str(), (std::string(mode) + "e").c_str());
    if (!file) {
        if (path.distrustsLinks() && errno == ELOOP)
            fail("A link is not followed there");
        else
            fail();
        return nullptr;
    }
    // The system opens folders for reading, only to fail at the first read.
    struct stat status;
    const bool isFolder = ::fstat(::fileno(file), &status) == 0 && S_ISDIR(status.st_mode);
    if (!isFolder && (!path.distrustsLinks() || S_ISREG(status.st_mode))) return file;
    std::fclose(file);
    isFolder ? fail(EISDIR) : fail("Not a plain file");
    return nullptr;
}

std::optional<std::string> fileContent(std::string_view name) {
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(openFile(name, "rb"), std::fclose);
    if (!file) return {};
    std::string content;
    char buffer[65536];
    while (const std::size_t size = std::fread(buffer, 1, sizeof(buffer), file.get()))
        content.append(buffer, size);
    if (!std::ferror(file.get())) return content;
    fail();
    return {};
}

} // namespace platform
