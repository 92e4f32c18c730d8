/*
 * Walks a source directory depth first and collects what can be packed, warning about what it
 * leaves out, except for the archive itself and its former ones. The walk keeps a stack of the
 * real directories it is inside of, to stop at links that lead back up. Only when it is over are
 * the lists sorted and each file given the index of its directory, since sorting moves the
 * directories.
 */
#include "tools/packtool/SourceTree.h"

#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "tools/packtool/Report.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <limits>
#include <unordered_map>
#include <utility>

namespace fs = std::filesystem;

namespace {

class Gatherer {
public:
    explicit Gatherer(const std::string& archive) : m_archive(platform::diskPath(archive)) {}

    // The path must end with a backslash, for entry names are put right behind it.
    void walk(const SourceTree::Directory& directory) {
        std::error_code error;
        const fs::path real = fs::canonical(platform::diskPath(directory.path), error);
        // Opened here because a listing that fails looks like an empty directory.
        if (!error) fs::directory_iterator(real, error);
        if (error) return reportWarning("Could not read directory", directory.path, error.message());
        if (std::find(m_entered.begin(), m_entered.end(), real) != m_entered.end())
            return reportWarning("Left out directory", directory.path,
                                 "It is a link to a directory that holds it");

        m_entered.push_back(real);
        m_tree.directories.push_back(directory);
        reportUnreachable(directory, real);
        std::string last;
        for (const platform::FileInfo& entry : platform::listFolder(directory.path + "*")) {
            const std::string path = directory.path + entry.name;
            // Puts this name into last and compares the one before, so equal names must follow
            // each other in the listing; the first of them is kept.
            if (std::exchange(last, entry.name) == entry.name)
                reportWarning("Left out", path, "The disk has the same name in UTF-8 too");
            else if (entry.name.find('\\') != std::string::npos)
                reportWarning("Left out", path, "Archives cannot hold a backslash in a name");
            else if (entry.directory)
                walk({path + "\\", entry.written, fs::is_symlink(platform::diskPath(path), error),
                      directory.link || directory.behindLink});
            else
                add(path, entry);
        }
        m_entered.pop_back();
    }

    SourceTree sorted() {
        // Paths equal but for their letter case are ordered by their bytes, "A.txt" before
        // "a.txt", so that the order does not depend on the listing.
        const auto byPath = [](const auto& a, const auto& b) {
            const int order = platform::compareIgnoringCase(a.path, b.path);
            return order != 0 ? order < 0 : a.path < b.path;
        };
        std::sort(m_tree.directories.begin(), m_tree.directories.end(), byPath);
        std::sort(m_tree.files.begin(), m_tree.files.end(), byPath);

        // The keys are views into the paths of m_tree.directories, which must not change while the
        // map is in use.
        std::unordered_map<std::string_view, std::uint32_t> indices;
        for (const SourceTree::Directory& directory : m_tree.directories)
            indices.emplace(directory.path, static_cast<std::uint32_t>(indices.size()));
        // The closing backslash stays: "data\a\x.txt" looks up "data\a\". It is found, since walk
        // records a directory before it adds the files in it.
        for (SourceTree::File& file : m_tree.files)
            file.directory = indices.at(std::string_view(file.path).substr(0, file.path.rfind('\\') + 1));
        return std::move(m_tree);
    }

private:
    // The listing leaves out what it cannot look at, such as a link to something that is gone.
    static void reportUnreachable(const SourceTree::Directory& directory, const fs::path& real) {
        std::error_code end, reason;
        // Asking for the status follows links, so one without a target gives a reason here.
        for (fs::directory_iterator entry(real, end); entry != fs::directory_iterator(); entry.increment(end))
            if (entry->status(reason); reason)
                reportWarning("Left out file",
                              directory.path + platform::storedName(entry->path().filename().native()),
                              reason.message());
    }

    // Packed into each other, former archives would grow from run to run.
    bool isFormerArchive(const fs::path& file) const {
        const std::string name = file.filename(),
                          former = m_archive.filename().native() + std::string(FormerEnding);
        std::error_code error;
        // For an archive "pack" this takes "pack.old" and "pack.old2" but not "pack.old2b". The
        // last test demands that the file lies beside the archive; one of the same name elsewhere
        // is packed.
        return platform::compareIgnoringCase(name.substr(0, former.size()), former) == 0 &&
               name.find_first_not_of("0123456789", former.size()) == name.npos &&
               fs::equivalent(file, m_archive.parent_path() / name, error);
    }

    void add(const std::string& path, const platform::FileInfo& entry) {
        std::error_code error;
        const fs::path disk = platform::diskPath(path);
        if (fs::equivalent(disk, m_archive, error) || isFormerArchive(disk)) return;
        if (entry.size > std::numeric_limits<std::uint32_t>::max())
            return reportWarning("Left out file", path, "Archives hold files below 4 GB");
        // A pipe would keep whoever opens it waiting.
        if (!fs::is_regular_file(disk, error))
            return reportWarning("Left out file", path, "It is no plain file");
        // Opened only as a trial: a file that fails here is left out, while one that fails in
        // readMember ends the whole run.
        if (std::FILE* file = platform::openFile(path, "rb"))
            std::fclose(file);
        else
            return reportWarning("Could not read file", path, platform::lastError());

        m_tree.files.push_back({path, static_cast<std::uint32_t>(entry.size), entry.written});
        if (m_tree.files.size() % 50 == 0) {
            // Counts from 1 to 10 and starts again at 1; the ten blanks behind the dots wipe out
            // the longer row before.
            m_dots = m_dots % 10 + 1;
            std::printf("%.*s          \r", m_dots, "..........");
            std::fflush(stdout);
        }
    }

    const fs::path m_archive;
    SourceTree m_tree;
    std::vector<fs::path> m_entered;
    int m_dots = 0;
};

} // namespace

SourceTree gatherSources(const std::string& source, const std::string& archive) {
    std::printf("Gathering files and directories...\n");
    Gatherer gatherer(archive);
    // Only the path is given, so the source counts as no link even if it is one, and its date
    // stays zero.
    gatherer.walk({source.ends_with('\\') ? source : source + "\\"});
    return gatherer.sorted();
}
