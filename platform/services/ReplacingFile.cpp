#include "platform/services/DiskPath.h"
#include "platform/services/Failure.h"
#include "platform/services/FilePath.h"
#include "platform/services/Files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <filesystem>

namespace platform {

namespace {

// Where a file of this name would really lie, also when a link points to a file that does not exist yet.
std::filesystem::path followLinks(std::filesystem::path path) {
    std::error_code error;
    for (int links = 0; links < 40 && std::filesystem::is_symlink(path, error); ++links)
        path = path.parent_path() / std::filesystem::read_symlink(path, error);
    return path;
}

// Has `make` create a file beside the target, under a name that nobody uses, and returns that name; empty
// when it fails. The name is this process's own; `make` fails with EEXIST for the sake of other machines that
// share the folder.
template <class Make> std::string createBeside(const std::filesystem::path& target, const Make& make) {
    static std::atomic<unsigned> count;
    const std::string stem =
        "." + target.filename().string().substr(0, 200) + "." + std::to_string(::getpid());
    for (;;) {
        const std::string beside = target.parent_path() / (stem + "-" + std::to_string(++count) + ".tmp");
        if (make(beside.c_str())) return beside;
        if (errno != EEXIST) return {};
    }
}

// Where the system shows an open file, also one without a name: it is given one by way of this.
std::string handleOf(int file) { return "/proc/self/fd/" + std::to_string(file); }

int openNameless(const std::filesystem::path& folder) {
    const int file = ::open(folder.c_str(), O_WRONLY | O_TMPFILE | O_CLOEXEC, 0666);
    if (file < 0 || ::access(handleOf(file).c_str(), F_OK) == 0) return file;
    ::close(file);
    return -1;
}

} // namespace

bool ReplacingFile::open(std::string_view name) { return openPath(diskPath(name)); }

bool ReplacingFile::openPath(const std::string& diskPath) {
    discard();
    // Absolute, as the current folder may change before the commit.
    std::error_code error;
    const FilePath path(diskPath);
    const std::filesystem::path name = std::filesystem::absolute(path.string(), error),
                                target = path.distrustsLinks() ? name : followLinks(name);
    if (!target.has_filename()) return fail(ENOENT);
    struct stat old;
    const bool exists = ::lstat(target.c_str(), &old) == 0 && !S_ISLNK(old.st_mode); // a link is replaced
    if (exists && S_ISDIR(old.st_mode)) return fail(EISDIR);
    if (exists && !S_ISREG(old.st_mode)) return fail("Not a plain file");
    if (exists && (!(old.st_mode & 0222) || ::access(target.c_str(), W_OK) != 0))
        return fail("The file is read-only");

    m_beside.clear();
    int file = openNameless(target.parent_path());
    if (file < 0) {
        m_beside = createBeside(target, [&](const char* name) {
            file = ::open(name, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
            return file >= 0;
        });
    }
    if (file < 0) return fail();

    m_target = target;
    m_folder = path.folder();
    m_error = 0;
    if (exists) {
        // Where the system does not let us pass the file's group on, no other group takes its place.
        if (::fchown(file, -1, old.st_gid) != 0) old.st_mode &= ~mode_t(07070);
        ::fchmod(file, old.st_mode & 07777);
    }
    m_file = ::fdopen(file, "wb");
    if (m_file) return true;
    fail();
    ::close(file);
    if (!m_beside.empty()) ::unlink(m_beside.c_str());
    return false;
}

bool ReplacingFile::write(const void* data, std::size_t size) {
    if (!m_file) return fail(EBADF);
    if (!m_error && size && std::fwrite(data, 1, size, m_file) != size) m_error = errno;
    return !m_error || fail(m_error);
}

bool ReplacingFile::seek(std::uint64_t position) {
    if (!m_file) return fail(EBADF);
    if (!m_error && ::fseeko(m_file, static_cast<off_t>(position), SEEK_SET) != 0) m_error = errno;
    return !m_error || fail(m_error);
}

bool ReplacingFile::waitForDisk() {
    if (!m_file) return fail(EBADF);
    // Some disks cannot be waited for.
    if (!m_error && (std::fflush(m_file) != 0 || (::fsync(::fileno(m_file)) != 0 && errno != EINVAL)))
        m_error = errno;
    return !m_error || fail(m_error);
}

bool ReplacingFile::commit() {
    if (!m_file) return fail(EBADF);
    if (std::fflush(m_file) != 0 && !m_error) m_error = errno;
    if (!m_error && m_beside.empty()) {
        const std::string nameless = handleOf(::fileno(m_file));
        m_beside = createBeside(m_target, [&](const char* name) {
            return ::linkat(AT_FDCWD, nameless.c_str(), AT_FDCWD, name, AT_SYMLINK_FOLLOW) == 0;
        });
        if (m_beside.empty()) m_error = errno;
    }
    // Some disks tell only at the close that they are full.
    if (std::fclose(m_file) != 0 && !m_error) m_error = errno;
    m_file = nullptr;
    if (!m_error && ::rename(m_beside.c_str(), m_target.c_str()) != 0) m_error = errno;
    if (m_error && !m_beside.empty()) ::unlink(m_beside.c_str());
    return !m_error || fail(m_error);
}

void ReplacingFile::discard() {
    if (!m_file) return;
    std::fclose(m_file);
    m_file = nullptr;
    if (!m_beside.empty()) ::unlink(m_beside.c_str());
}

} // namespace platform
