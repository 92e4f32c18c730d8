#include "platform/services/Mutex.h"

#include <fcntl.h>
#include <pthread.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <thread>

namespace platform {

namespace {

using Clock = std::chrono::steady_clock;

// Where the lock file of a name lies, the same for all programs of a user.
std::string lockPath(std::string_view name) {
    std::string file;
    for (char c : name) {
        if (c == '/' || c == '%')
            file += c == '/' ? "%2F" : "%25";
        else
            file += c;
    }
    // Too long for a disk: a number that every program works out alike stands for the front.
    constexpr std::size_t longest = 200;
    if (file.size() > longest)
        file = std::to_string(std::hash<std::string_view>()(name)) + file.substr(file.size() - longest);
    return (::access("/run/lock", W_OK) == 0 ? "/run/lock/zorvel-" : "/tmp/zorvel-") +
           std::to_string(::geteuid()) + "-" + file;
}

// Whoever can open the file can keep the others waiting for as long as he likes: it has to be this user's
// alone. What else lies there under its name, a pipe too, is not waited for.
int openLockFile(const std::string& path) {
    const int file = ::open(path.c_str(), O_RDONLY | O_CREAT | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK, 0600);
    struct stat status;
    if (file < 0 || (::fstat(file, &status) == 0 && status.st_uid == ::geteuid() && !(status.st_mode & 077)))
        return file;
    ::close(file);
    return -1;
}

bool isRemoved(int file) {
    struct stat status;
    return ::fstat(file, &status) == 0 && status.st_nlink == 0;
}

} // namespace

// Between threads a mutex of the system's, which survives the death of its owner; between programs a lock on
// a file. Where no such file can be had, the mutex still serves the threads of this program.
struct Mutex::State {
    pthread_mutex_t threads;
    std::string path;
    int file = -1;
    unsigned depth = 0; // how often the owner holds it

    State() {
        pthread_mutexattr_t kind;
        ::pthread_mutexattr_init(&kind);
        ::pthread_mutexattr_settype(&kind, PTHREAD_MUTEX_RECURSIVE);
        ::pthread_mutexattr_setrobust(&kind, PTHREAD_MUTEX_ROBUST);
        ::pthread_mutex_init(&threads, &kind);
        ::pthread_mutexattr_destroy(&kind);
    }
    ~State() {
        ::pthread_mutex_destroy(&threads);
        if (file < 0) return;
        // Whoever waits for the file that is removed here sees it and turns to its successor.
        if (::flock(file, LOCK_EX | LOCK_NB) == 0 && !isRemoved(file)) ::unlink(path.c_str());
        ::close(file);
    }

    bool lock(std::optional<Clock::time_point> deadline) {
        int result;
        if (deadline) {
            const auto time = deadline->time_since_epoch();
            const auto seconds = std::chrono::floor<std::chrono::seconds>(time);
            const timespec until = {seconds.count(), std::chrono::nanoseconds(time - seconds).count()};
            result = ::pthread_mutex_clocklock(&threads, CLOCK_MONOTONIC, &until);
        } else {
            result = ::pthread_mutex_lock(&threads);
        }
        if (result == EOWNERDEAD) {
            ::pthread_mutex_consistent(&threads);
            depth = 0;
        } else if (result != 0) {
            return false;
        }
        if (depth++ > 0) return true;
        while (file >= 0) {
            if (!lockFile(deadline)) {
                unlock();
                return false;
            }
            if (!isRemoved(file)) break;
            ::close(file);
            file = openLockFile(path);
        }
        return true;
    }

    bool lockFile(std::optional<Clock::time_point> deadline) {
        if (!deadline) {
            while (::flock(file, LOCK_EX) != 0 && errno == EINTR) {
            }
            return true;
        }
        // There is no waiting for a file with a limit.
        for (auto pause = std::chrono::milliseconds(1);
             ::flock(file, LOCK_EX | LOCK_NB) != 0 && (errno == EWOULDBLOCK || errno == EINTR); pause *= 2) {
            const auto left = *deadline - Clock::now();
            if (left <= left.zero()) return false;
            std::this_thread::sleep_for(
                std::min<Clock::duration>({left, pause, std::chrono::milliseconds(10)}));
        }
        return true;
    }

    void unlock() {
        if (--depth == 0 && file >= 0) ::flock(file, LOCK_UN);
        ::pthread_mutex_unlock(&threads);
    }
};

Mutex::Mutex() : m_state(std::make_shared<State>()) {}

Mutex::Mutex(std::string_view name) {
    // All of this program's mutexes of one name are one, as the file lock tells programs apart, not threads.
    static std::mutex access;
    static auto& named = *new std::map<std::string, std::weak_ptr<State>, std::less<>>;
    std::lock_guard lock(access);
    std::weak_ptr<State>& known = named[std::string(name)];
    m_state = known.lock();
    if (m_state) return;
    m_state = std::make_shared<State>();
    m_state->path = lockPath(name);
    m_state->file = openLockFile(m_state->path);
    known = m_state;
}

Mutex::~Mutex() = default;

void Mutex::lock() { m_state->lock({}); }

bool Mutex::try_lock() { return try_lock_for({}); }

bool Mutex::try_lock_for(std::chrono::milliseconds limit) {
    constexpr std::chrono::milliseconds aYear = std::chrono::hours(24 * 365);
    return m_state->lock(Clock::now() + std::min(limit, aYear));
}

void Mutex::unlock() { m_state->unlock(); }

} // namespace platform
