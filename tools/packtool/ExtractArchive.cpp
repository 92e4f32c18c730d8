/*
 * Unpacks an archive below a target directory, in passes that build on each other. Disk paths are
 * settled first, for the directories and then for the files, in two lists that run parallel to
 * those of the archive; an empty path marks what is not to be written. Worker threads then unpack
 * and write the files and only read these lists, while the calling thread takes their outcomes in
 * archive order and reports them. Directory dates come at the end.
 */
#include "tools/packtool/ExtractArchive.h"

#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "platform/services/Text.h"
#include "tools/packtool/ArchiveDirectory.h"
#include "tools/packtool/Report.h"
#include "tools/packtool/WorkAhead.h"

#include <cstdio>
#include <filesystem>
#include <unordered_set>

namespace fs = std::filesystem;

namespace {

// Carries the reasons from a worker thread to the one that reports. Both empty means full success;
// a file with only a dateFailure still counts as extracted.
struct Outcome {
    std::string failure;     // why the file was not written
    std::string dateFailure; // why it was, but without its date
};

// Keeps references to the archive directory and the target, so both must outlive it.
class Extractor {
public:
    Extractor(const ArchiveDirectory& directory, const std::string& target)
        : m_directory(directory), m_target(target) {}

    void run() {
        makeDirectories();
        placeFiles();
        extractFiles();
        // Last, for a file that comes into a directory dates it anew.
        for (std::size_t i = m_directories.size(); i-- > 0;) {
            // A zero time sets no date, and a cleared path is a directory that was not made.
            const platform::FileTime written = platform::toFileTime(m_directory.directories[i].written);
            if (written != 0 && !m_directories[i].empty() &&
                !platform::setFileTime(m_directories[i], written))
                reportWarning("Unable to set date to directory", nameOf(i), platform::lastError());
        }
    }

private:
    std::string nameOf(std::size_t directory) const {
        return m_target + m_directory.directories[directory].name;
    }

    void makeDirectories() {
        if (!platform::createFolders(m_target + "\\"))
            reportWarning("Unable to create directory", m_target + "\\", platform::lastError());
        // makeDirectory checks only the levels behind this path, so the target itself may be a
        // link.
        m_root = platform::diskPath(m_target);
        // All are looked up before any is made, or names that differ in letter case alone would become one.
        for (const ArchiveDirectory::Entry& entry : m_directory.directories)
            m_directories.push_back(entry.name.starts_with('\\') && platform::staysBelow('.' + entry.name)
                                        ? platform::diskPath(m_root + entry.name)
                                        : "");
        // A refused directory is cleared, not erased, since the file records find theirs by index.
        for (std::size_t i = 0; i < m_directories.size(); ++i) {
            const std::string failure = makeDirectory(m_directories[i]);
            if (failure.empty()) continue;
            reportWarning("Unable to create directory", nameOf(i), failure);
            m_directories[i].clear();
        }
    }

    // The closing slash makes the last name a level as well: with the root "out", the path
    // "out/a/b/" yields "out/a" and then "out/a/b". For "out/" alone the loop finds nothing to do.
    std::string makeDirectory(const std::string& path) const {
        if (path.empty()) return "Its name leads out of the target directory";
        // Level by level without following links, which could lead anywhere.
        for (std::size_t end = path.find('/', m_root.size() + 1); end != std::string::npos;
             end = path.find('/', end + 1)) {
            std::error_code error;
            const fs::path level = path.substr(0, end);
            // Looks at the entry itself, so a link to a directory is no directory here and is
            // refused as something in the way.
            const fs::file_status status = fs::symlink_status(level, error);
            if (fs::is_directory(status)) continue;
            if (fs::exists(status)) return "Something else of that name is in the way";
            if (!fs::create_directory(level, error)) return error.message();
        }
        return {};
    }

    // Decides where each file goes before any is written, for the same reason as with the directories.
    void placeFiles() {
        std::unordered_set<std::string> taken;
        // Directories count as taken, without their closing slash, so that no file gets the path
        // of one.
        for (const std::string& directory : m_directories)
            if (!directory.empty()) taken.insert(directory.substr(0, directory.size() - 1));
        for (const ArchiveDirectory::File& file : m_directory.files) {
            // Each file gets an entry, even a refused one, to keep the indices equal; the empty
            // path makes extract turn it down.
            std::string& path = m_paths.emplace_back();
            const std::uint32_t directory = file.record.directory;
            if (directory >= m_directories.size() || m_directories[directory].empty() || file.name.empty() ||
                file.name.find_first_of("/\\") != std::string::npos ||
                !platform::staysBelow("./" + file.name))
                continue;
            path = platform::diskPath(m_directories[directory] + file.name);
            // Two names that diskPath maps to one path would overwrite each other. The second
            // falls back to its own spelling, in UTF-8, and if that is taken too it stays without
            // a path.
            if (taken.insert(path).second) continue;
            const bool spelled = platform::isUtf8(file.name);
            path = m_directories[directory] + (spelled ? file.name : platform::toUtf8(file.name));
            if (!taken.insert(path).second) path.clear();
        }
    }

    void extractFiles() {
        std::vector<std::uint64_t> sizes;
        // Packed and unpacked bytes both count towards the limit on work under way. The sum is
        // made in 64 bits, for 3,000,000,000 and 2,000,000,000 together no longer fit into 32.
        for (const ArchiveDirectory::File& file : m_directory.files)
            sizes.push_back(std::uint64_t(file.record.size) + file.record.storedSize);
        Progress progress("Extracting", m_directory.totalSize());
        // The work runs on other threads, so m_paths must be complete by now and stay unchanged
        // until they end.
        WorkAhead<Outcome> outcomes(
            std::move(sizes), [this](std::size_t i) { return extract(m_directory.files[i], m_paths[i]); });
        int extracted = 0, failed = 0;
        for (const ArchiveDirectory::File& file : m_directory.files) {
            progress.begin(file.record.size);
            const Outcome outcome = outcomes.next();
            const std::string name = m_target + m_directory.pathOf(file);
            if (!outcome.failure.empty()) reportWarning("Could not write file", name, outcome.failure);
            if (!outcome.dateFailure.empty())
                reportWarning("Unable to set date to file", name, outcome.dateFailure);
            ++(outcome.failure.empty() ? extracted : failed);
        }
        std::printf("%48s\n  Total %i files extracted, %i failed\n", "", extracted, failed);
    }

    Outcome extract(const ArchiveDirectory::File& file, const std::string& path) const {
        // Checked before loading, so a file without a place costs no unpacking.
        if (path.empty()) return {"Its name or directory cannot be used", {}};
        const std::optional<std::vector<std::uint8_t>> content = m_directory.load(file);
        if (!content) return {"The archive is damaged there", {}};
        if (std::string failure = write(path, *content); !failure.empty()) return {failure, {}};
        const platform::FileTime written = platform::toFileTime(file.record.written);
        if (written != 0 && !platform::setFileTime(path, written)) return {{}, platform::lastError()};
        return {};
    }

    // Returns why it failed.
    static std::string write(const std::string& path, const std::vector<std::uint8_t>& content) {
        std::error_code error;
        // Asks about the path itself, not what it points to; a path where nothing lies yet passes.
        if (fs::is_symlink(fs::symlink_status(path, error))) return "A link is in the way";
        platform::ReplacingFile file;
        const bool written =
            file.openPath(path) && file.write(content.data(), content.size()) && file.commit();
        return written ? "" : platform::lastError();
    }

    const ArchiveDirectory& m_directory;
    const std::string& m_target;
    std::string m_root;                     // the target on the disk
    std::vector<std::string> m_directories; // on the disk, with a slash at the end; empty where there is none
    std::vector<std::string> m_paths;       // the files, likewise
};

} // namespace

void extractArchive(const std::string& archive, std::string target) {
    const std::optional<ArchiveDirectory> directory = readArchiveDirectory(archive);
    if (!directory) return;
    if (target.empty()) target = ".";
    // Stored directory names bring their own leading backslash: "out\" becomes "out", which with
    // "\a\" gives "out\a\".
    if (target.ends_with('\\')) target.pop_back();
    std::printf("Extracting files to \"%s/\"\n", shownName(target).c_str());
    Extractor(*directory, target).run();
}
