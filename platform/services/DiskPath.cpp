#include "platform/services/DiskPath.h"

#include "platform/services/Settings.h"
#include "platform/services/Text.h"
#include "platform/services/Time.h"

#include <dirent.h>
#include <sys/stat.h>

#include <algorithm>
#include <climits>
#include <map>
#include <mutex>
#include <unordered_map>
#include <utility>

namespace platform {

namespace {

bool isAscii(std::string_view text) {
    return std::all_of(text.begin(), text.end(), [](char c) { return static_cast<signed char>(c) >= 0; });
}

bool hasDrive(std::string_view name) {
    return name.size() >= 2 && name[1] == ':' && foldCase(name[0]) >= 'a' && foldCase(name[0]) <= 'z';
}

// What follows a drive letter lies on that drive, also without a separator.
std::size_t fileNameStart(std::string_view name) {
    return std::max(name.find_last_of("/\\") + 1, std::size_t(hasDrive(name) ? 2 : 0));
}

bool exists(const std::string& path) {
    struct stat status;
    return ::lstat(path.c_str(), &status) == 0;
}

std::string folded(std::string text) {
    for (char& c : text) c = foldCase(c);
    return text;
}

template <class Action> void forEachName(const char* folder, const Action& action) {
    DIR* entries = ::opendir(folder);
    if (!entries) return;
    while (const dirent* entry = ::readdir(entries)) action(std::string_view(entry->d_name));
    ::closedir(entries);
}

// Finds names whatever their letter case. Data made elsewhere asks for thousands of names that the disk
// spells otherwise, so folders are remembered for as long as their time of change stays.
class FolderIndex {
public:
    // The disk's spelling of a name, or the name itself when the folder holds nothing like it.
    std::string spelling(const std::string& folder, const std::string& name) {
        const char* path = folder.empty() ? "." : folder.c_str();
        struct stat status;
        if (::stat(path, &status) != 0 || !S_ISDIR(status.st_mode)) return name;

        std::string found;
        const FileTime changed = toFileTime(status.st_mtim);
        // Disks count time in steps of up to two seconds: a folder that changed just now may change once more
        // without showing it.
        if (changed + 20'000'000 > now()) {
            forEachName(path, [&](std::string_view entry) {
                if (entry.size() == name.size() && compareIgnoringCase(entry, name) == 0 &&
                    (found.empty() || entry < found))
                    found = entry;
            });
        } else {
            std::lock_guard lock(m_mutex);
            if (m_listings.size() > maximumFolders) m_listings.clear();
            Listing& listing = m_listings[{status.st_dev, status.st_ino}];
            if (listing.changed != changed) read(path, listing);
            listing.changed = changed;
            if (const auto known = listing.names.find(folded(name)); known != listing.names.end())
                found = known->second;
        }
        return found.empty() ? name : found;
    }

private:
    struct Listing {
        FileTime changed = 0;
        std::unordered_map<std::string, std::string> names; // by their folded form
    };
    static constexpr std::size_t maximumFolders = 1000;

    static void read(const char* path, Listing& listing) {
        listing.names.clear();
        forEachName(path, [&](std::string_view entry) {
            std::string& name = listing.names[folded(std::string(entry))];
            if (name.empty() || entry < name) name = entry;
        });
    }

    std::mutex m_mutex;
    std::map<std::pair<dev_t, ino_t>, Listing> m_listings;
};

// The path as the disk spells it. Starts at the end: mostly all is well, or just the last name is new.
std::string findOnDisk(const std::string& path) {
    static FolderIndex& index = *new FolderIndex; // outlives whatever closes its files last
    const std::size_t end = path.find_last_not_of('/') + 1;
    if (end == 0 || (isUtf8(path) && exists(path))) return path;
    const std::size_t start = path.rfind('/', end - 1) + 1;
    const std::string folder = findOnDisk(path.substr(0, start));
    std::string name = path.substr(start, end - start);
    if (!isUtf8(name)) {
        const std::string written = std::exchange(name, toUtf8(name));
        if (!exists(folder + name) && exists(folder + written)) name = written;
    }
    if (!exists(folder + name)) name = index.spelling(folder, name);
    return folder + name + path.substr(end);
}

} // namespace

std::string diskPath(std::string_view name) {
    std::string path;
    if (hasDrive(name)) {
        path = sharedSettings().string("Drives", name.substr(0, 2)).value_or("/");
        name.remove_prefix(2);
        if (!path.ends_with('/')) path += '/';
        name.remove_prefix(std::min(name.find_first_not_of("/\\"), name.size()));
    }
    path += name;
    std::replace(path.begin(), path.end(), '\\', '/');
    return path.size() < PATH_MAX ? findOnDisk(path) : path;
}

std::string storedName(std::string_view diskPath) {
    std::string name(diskPath);
    if (!isAscii(name)) {
        name.clear();
        for (std::size_t start = 0, end; start <= diskPath.size(); start = end + 1) {
            end = std::min(diskPath.find_first_of("/\\", start), diskPath.size());
            name += storedText(diskPath.substr(start, end - start));
            if (end < diskPath.size()) name += '/';
        }
    }
    std::replace(name.begin(), name.end(), '/', '\\');
    return name;
}

std::string shownName(std::string_view name) {
    std::string shown(name);
    std::replace(shown.begin(), shown.end(), '\\', '/');
    return shown;
}

std::string fileNameOf(std::string_view name) { return std::string(name.substr(fileNameStart(name))); }

std::string folderOf(std::string_view name) {
    const std::string_view folder = name.substr(0, fileNameStart(name));
    const std::size_t end = folder.find_last_not_of("/\\") + 1;
    return std::string(folder.substr(0, end == 0 ? 1 : end));
}

bool staysBelow(std::string_view name) {
    if (name.starts_with("./") || name.starts_with(".\\"))
        name.remove_prefix(2);
    else if (name.starts_with('/') || name.starts_with('\\') || hasDrive(name))
        return false;
    for (std::size_t start = 0, end; start < name.size(); start = end + 1) {
        end = std::min(name.find_first_of("/\\", start), name.size());
        const std::string_view part = name.substr(start, end - start);
        if (part == "." || part == "..") return false;
    }
    return true;
}

int compareIgnoringCase(std::string_view a, std::string_view b) {
    const std::size_t common = std::min(a.size(), b.size());
    for (std::size_t i = 0; i < common; ++i) {
        const auto x = static_cast<unsigned char>(foldCase(a[i])),
                   y = static_cast<unsigned char>(foldCase(b[i]));
        if (x != y) return x < y ? -1 : 1;
    }
    return a.size() == b.size() ? 0 : a.size() < b.size() ? -1 : 1;
}

bool matchesWildcard(std::string_view pattern, std::string_view name) {
    // The last "*" takes as few characters as will do, and one more each time the rest fails to match.
    std::size_t p = 0, n = 0, star = std::string_view::npos, taken = 0;
    while (n < name.size()) {
        if (p < pattern.size() && pattern[p] == '*') {
            star = p++;
            taken = n;
        } else if (p < pattern.size() && (pattern[p] == '?' || foldCase(pattern[p]) == foldCase(name[n]))) {
            ++p, ++n;
        } else if (star != std::string_view::npos) {
            p = star + 1;
            n = ++taken;
        } else {
            return false;
        }
    }
    return pattern.find_first_not_of('*', p) == std::string_view::npos;
}

} // namespace platform
