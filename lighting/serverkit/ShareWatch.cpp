/*
 * Two watches that use Patience in opposite ways: one stops waiting for the share when its limit
 * passes, the other needs the limit to pass before it believes in a deletion.
 */
#include "lighting/serverkit/ShareWatch.h"

#include "gi/stream/Console.h"
#include "lighting/serverkit/MainLoop.h"
#include "platform/services/DiskPath.h"

#include <sys/stat.h>

#include <cerrno>
#include <thread>

namespace GI {

bool ShareWatch::isAway(const std::function<bool()>& findsLevel) {
    // Between attempts the last failure still stands, so findsLevel() is not called.
    if (!m_patience.isDue() && !m_patience.isOver()) return true;
    if (findsLevel()) {
        m_patience = Patience(m_limit);
        return false;
    }
    if (!m_patience.isStrained()) consolePrintf("The share is away or full. Waiting for it..\n");
    return m_patience.bearsFailure();
}

DeletionWatch::DeletionWatch(const std::string& levelFile)
    : m_file(platform::diskPath(levelFile)), m_folder(platform::diskPath(platform::folderOf(levelFile))) {
    struct stat folder;
    if (::stat(m_folder.c_str(), &folder) != 0) return;
    m_device = folder.st_dev;
    m_number = folder.st_ino;
}

// Looks about twice a second for five seconds; a single sighting or a stop ends this with false,
// while a deletion once found is kept.
bool DeletionWatch::isDeleted() {
    Patience patience(std::chrono::seconds(5));
    while (!m_isDeleted && isMissing() && !isToStop()) {
        m_isDeleted = !patience.bearsFailure();
        std::this_thread::sleep_for(Patience::Pause);
    }
    return m_isDeleted;
}

// Only ENOENT counts, and only in the very folder seen at the start; other errors say nothing
// about the file.
bool DeletionWatch::isMissing() const {
    struct stat file, folder;
    return !m_file.empty() && ::lstat(m_file.c_str(), &file) != 0 && errno == ENOENT &&
           ::stat(m_folder.c_str(), &folder) == 0 && folder.st_dev == m_device && folder.st_ino == m_number;
}

} // namespace GI
