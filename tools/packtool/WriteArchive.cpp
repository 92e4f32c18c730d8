/*
 * Packs a source tree into one archive: header, file table, directory table, then the data of the
 * files in table order. The constructor gathers the tree and works out where the data begins. The
 * data is written first, read and compressed by worker threads but taken in order, and the file
 * table grows with it. The header and tables then go into the gap left at the front, and the new
 * archive takes the place of the old one. Sources are removed only after that has succeeded.
 */
#include "tools/packtool/WriteArchive.h"

#include "bedrock/Archive.h"
#include "bedrock/ArchiveFormat.h"
#include "bedrock/Exception.h"
#include "bedrock/Lzss.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "tools/packtool/Report.h"
#include "tools/packtool/SourceTree.h"
#include "tools/packtool/WorkAhead.h"

#include <cstdint>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <limits>
#include <memory>
#include <optional>
#include <span>
#include <unordered_set>
#include <vector>

namespace fs = std::filesystem;

namespace {

constexpr std::uint64_t MostBytes = std::numeric_limits<std::uint32_t>::max();

// What the data region holds of one file, or why there is nothing.
struct Member {
    std::vector<std::uint8_t> stored;
    std::uint32_t size = 0;
    zas::Method method = zas::Stored;
    std::string failure;
};

// Runs on a worker thread, so it reports nothing itself and leaves the reason in failure. The
// caller must look at that before it uses the rest.
Member readMember(const SourceTree::File& source, bool compress) {
    Member member;
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(platform::openFile(source.path, "rb"),
                                                               std::fclose);
    if (!file) {
        member.failure = platform::lastError();
        return member;
    }
    // One byte more than was listed shows whether the file has grown since.
    std::vector<std::uint8_t>& content = member.stored;
    // For a listed size of 100 the buffer has 101 bytes. A file of 100 leaves one free and the
    // next read returns 0; one that has grown to 150 fills it, the buffer doubles to 202, and the
    // rest follows. As there is room before each read, 0 means the end or an error.
    content.resize(std::size_t(source.size) + 1);
    std::size_t size = 0;
    while (const std::size_t got = std::fread(&content[size], 1, content.size() - size, file.get())) {
        size += got;
        if (size == content.size()) content.resize(size * 2);
    }
    content.resize(size);
    if (std::ferror(file.get())) member.failure = "It could not be read to its end";
    if (size > MostBytes) member.failure = "It has grown beyond 4 GB";

    // Cuts off the high bits of a size beyond 32 bits, but then failure is set and the size is not
    // used.
    member.size = static_cast<std::uint32_t>(size);
    // An empty file stays stored as it is, for an empty result of compressBlock is taken as a
    // failure.
    if (compress && size > 0 && member.failure.empty()) {
        content = lzss::compressBlock(content);
        member.method = zas::Compressed;
        if (content.empty()) member.failure = "Compressed it exceeds 4 GB";
    }
    return member;
}

// An entry is the name, a zero byte and the raw bytes of the record, without padding in between.
// The constructor counts on this size when it places the data.
template <class Record> void append(std::string& table, std::string_view name, const Record& record) {
    table.append(name).append(1, '\0').append(reinterpret_cast<const char*>(&record), sizeof record);
}

// A view, not a copy: what scramble writes through it changes the text itself. It holds until the
// text is resized.
std::span<std::uint8_t> bytesOf(std::string& text) {
    return {reinterpret_cast<std::uint8_t*>(text.data()), text.size()};
}

// A file that is missing, unreadable or shorter than the magic is no archive.
bool isArchive(const std::string& name) {
    char begin[sizeof zas::Header::magic];
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(platform::openFile(name, "rb"), std::fclose);
    return file && std::fread(begin, 1, sizeof begin, file.get()) == sizeof begin &&
           std::memcmp(begin, zas::Header().magic, sizeof begin) == 0;
}

class ArchiveWriter {
public:
    // The excluded part includes the backslash behind the source: "data\sub" has 8 characters, so
    // 9 are cut and "data\sub\x.txt" becomes "x.txt". Of the source directory itself nothing
    // remains, and it is stored as "\".
    ArchiveWriter(const std::string& source, const std::string& archive, const PackingOptions& options)
        : m_archive(archive), m_options(options),
          m_excluded(options.excludeSourcePath ? source.size() + !source.ends_with('\\') : 0),
          m_tree(gatherSources(source, archive)) {
        // The tables' sizes, and with them the place of the data, do not depend on what the files hold.
        if (!options.excludeSourcePath) append(m_directories, "\\", zas::DirectoryRecord());
        for (const SourceTree::Directory& directory : m_tree.directories)
            append(m_directories, "\\" + directory.path.substr(m_excluded),
                   zas::DirectoryRecord{platform::toSystemTime(directory.written)});
        // Counts the file table before it exists; "a.txt" takes 5 bytes, a zero and its record.
        // This must match what append writes later, or the tables would not end where the data
        // begins.
        for (const SourceTree::File& file : m_tree.files)
            m_dataStart += platform::fileNameOf(file.path).size() + 1 + sizeof(zas::FileRecord);
        m_dataStart += sizeof(zas::Header) + m_directories.size();
    }

    void run() {
        const std::size_t fileCount = m_tree.files.size();
        std::printf("Found %zu directories and %zu files\n\n", directoryCount(), fileCount);
        // Without files nothing is written, and an archive that is already there stays as it is.
        if (fileCount == 0) return;
        if (!writeAll()) return;
        if (m_options.move) removeSources();
        std::printf("%40s\n", "");
        if (!m_former.empty())
            std::printf("The former archive is kept as \"%s\"\n", shownName(m_former).c_str());
        std::printf("Archiving completed%s.\n\n", hadWarnings() ? " with warnings" : "");
    }

private:
    std::size_t directoryCount() const { return m_tree.directories.size() + !m_options.excludeSourcePath; }

    bool writeAll() {
        platform::ReplacingFile out(m_archive);
        // Leaves room in front for the header and tables, which are known only once the members
        // are written.
        if (!out.isOpen() || !out.seek(m_dataStart)) return failed();
        const std::optional<platform::FileInfo> former = platform::fileInfo(m_archive);
        const bool replaces = former && former->size > 0; // an empty file holds nothing to lose
        // Of "data/*" the shell makes many names, and the second is taken for the archive.
        if (replaces && !isArchive(m_archive)) return failed("The file of that name is no archive");
        if (replaces) std::printf("Replacing archive \"%s\"\n", shownName(m_archive).c_str());

        if (!writeMembers(out)) return false;
        // Must follow writeMembers, which fills the file table with the sizes that were really
        // read and stored.
        const std::string tables = sealedTables();
        if (!out.seek(0) || !out.write(tables.data(), tables.size())) return failed();
        // Must come before the commit, which gives the name to the new archive. The old one is
        // kept on each move, and on copying only if it holds something that is not packed again.
        if (replaces && (m_options.move || formerHoldsMore()) && !keepFormer()) return failed();
        if (!out.commit()) {
            // Reported before the clean-up, for removing the second name could change what
            // lastError returns.
            failed();
            if (!m_former.empty()) platform::removeFile(m_former);
            return false;
        }
        // Before a move deletes its sources, the archive must have reached the disk; if that
        // fails, they stay.
        return !m_options.move || platform::waitForDisk(m_archive) || failed();
    }

    // Whether a file would be gone that may have been moved there. One that is packed again lies in its
    // place.
    bool formerHoldsMore() const {
        std::unordered_set<std::string> packed;
        // Spelled like the stored names, with a leading backslash and without the excluded part.
        // The comparison is exact, so a name whose letter case has changed counts as gone and the
        // former archive is kept.
        for (const SourceTree::File& file : m_tree.files) packed.insert("\\" + file.path.substr(m_excluded));
        try {
            const R_ZASArchive former(m_archive);
            for (const R_ZASArchive::Directory& directory : former.directoriesFrom(""))
                for (const R_ZASArchive::Member& member : former.membersOf(directory))
                    if (!packed.contains(std::string(directory.path).append(member.name))) return true;
            return false;
        } catch (R_Exception*) {
            return true; // a damaged one may still give a part
        }
    }

    // What was moved into the former archive may lie nowhere else. It gets a second name before the new one
    // takes its place, and never the name of one that was kept before.
    bool keepFormer() {
        std::error_code error;
        // Resolves links, so that the second name belongs to the archive itself and not to a link
        // to it.
        const fs::path archive = fs::canonical(platform::diskPath(m_archive), error);
        int number = 1;
        do {
            m_former = m_archive;
            // The first try has no number: if "pack.old" exists, "pack.old2" is next, then
            // "pack.old3". Only a name that is taken leads to another try; other errors end the
            // loop.
            m_former.append(FormerEnding).append(number > 1 ? std::to_string(number) : "");
            fs::create_hard_link(archive, platform::diskPath(m_former), error);
            ++number;
        } while (error == std::errc::file_exists);
        // Some disks have no second names.
        return !error || (platform::copyFile(m_archive, m_former) && platform::waitForDisk(m_former));
    }

    bool writeMembers(platform::ReplacingFile& out) {
        std::vector<std::uint64_t> sizes;
        std::uint64_t total = 0, end = m_dataStart;
        for (const SourceTree::File& file : m_tree.files) total += sizes.emplace_back(file.size);
        // Uncompressed, the final size is known from the listing, so an archive too large is
        // refused before any file is read. Compressed data may turn out smaller, so there only the
        // running check in the loop decides.
        if (!m_options.compress && end + total > MostBytes) return tooLarge();
        Progress progress("Archiving", total);
        WorkAhead<Member> members(std::move(sizes), [this](std::size_t i) {
            return readMember(m_tree.files[i], m_options.compress);
        });
        for (SourceTree::File& file : m_tree.files) {
            progress.begin(file.size);
            // Results come in the order of the files, whichever worker ends first. The data and
            // the table entries thus stay in step, which matters as the record is given sizes here
            // but no position.
            const Member member = members.next();
            if (!member.failure.empty()) {
                reportError("Error: Could not read file \"%s\"\n  %s\n", shownName(file.path).c_str(),
                            member.failure.c_str());
                return false;
            }
            end += member.stored.size();
            if (end > MostBytes) return tooLarge();
            if (!out.write(member.stored.data(), member.stored.size())) return failed();

            // From here on the size is what the archive holds, not what was listed, and
            // removeSources compares with it. The worker that used the listed size for this file
            // has finished.
            file.size = member.size;
            zas::FileRecord record;
            record.size = member.size;
            record.storedSize = static_cast<std::uint32_t>(member.stored.size());
            // Moves the index up by one if the root entry was put in front: directory 0 of the
            // tree is then number 1 in the archive.
            record.directory = file.directory + !m_options.excludeSourcePath;
            record.method = member.method;
            record.written = platform::toSystemTime(file.written);
            append(m_files, platform::fileNameOf(file.path), record);
        }
        return true;
    }

    std::string sealedTables() {
        zas::Header header;
        header.fileCount = static_cast<std::uint32_t>(m_tree.files.size());
        header.directoryCount = static_cast<std::uint32_t>(directoryCount());
        header.fileTableSize = static_cast<std::uint32_t>(m_files.size());
        header.directoryTableSize = static_cast<std::uint32_t>(m_directories.size());
        // The checksums are taken of the plain tables, so this must happen before they are
        // scrambled, and the seed needs both of them.
        header.fileTableCRC = zas::crc32(bytesOf(m_files));
        header.directoryTableCRC = zas::crc32(bytesOf(m_directories));
        // No chance: the same files give the same archive, and nobody loads a patch that changes nothing.
        header.seed = header.fileTableCRC ^ header.directoryTableCRC;
        std::string text(reinterpret_cast<const char*>(&header), sizeof header);
        // Computed over the header as it is before this field is set; the header is then copied
        // again to take the result in.
        header.headerCRC = zas::crc32(bytesOf(text));
        text.assign(reinterpret_cast<const char*>(&header), sizeof header);

        // The first bytes stay plain. The tables are scrambled in place, so this method can run
        // only once for each writer.
        zas::scramble(bytesOf(text).subspan(zas::PlainHeaderBytes), header.seed);
        zas::scramble(bytesOf(m_files), header.seed);
        zas::scramble(bytesOf(m_directories), header.seed);
        return text + m_files + m_directories;
    }

    void removeSources() {
        for (const SourceTree::File& file : m_tree.files) {
            const SourceTree::Directory& directory = m_tree.directories[file.directory];
            // Files reached through a link belong to another place and are only copied, even on a
            // move.
            if (directory.link || directory.behindLink) continue;
            // What somebody changed in the meantime is not in the archive.
            const auto now = platform::fileInfo(file.path);
            // The date is the one from the listing, so a change between listing and reading shows
            // as well. A file that has vanished gets past this and is left to removeFile.
            if (now && (now->size != file.size || now->written != file.written))
                reportWarning("Unable to delete file", file.path, "It has changed since it was packed");
            else if (!platform::removeFile(file.path))
                reportWarning("Unable to delete file", file.path, platform::lastError());
        }
        // Children lie behind their parents. An excluded source directory is the first, and stays.
        for (std::size_t i = m_tree.directories.size(); i-- > (m_options.excludeSourcePath ? 1 : 0);) {
            const SourceTree::Directory& directory = m_tree.directories[i];
            if (directory.behindLink) continue;
            // Without its closing backslash the path names a link itself and not the directory
            // behind it.
            const std::string path = directory.path.substr(0, directory.path.size() - 1);
            if (!(directory.link ? platform::removeFile(path) : platform::removeFolder(path)))
                reportWarning("Unable to remove directory", path, platform::lastError());
        }
    }

    // Returns false like failed, so that callers can report and give up in one statement.
    bool tooLarge() const {
        reportError("Error: Archive \"%s\" would exceed 4 GB\n"
                    "  A game reads all archives beside it: pack folders one by one\n",
                    shownName(m_archive).c_str());
        return false;
    }

    // The default reason is fetched anew at each call, so no other platform call should come
    // between the failure and this.
    bool failed(const std::string& reason = platform::lastError()) const {
        reportError("Error: Could not write archive \"%s\"\n  %s\n", shownName(m_archive).c_str(),
                    reason.c_str());
        return false;
    }

    const std::string m_archive;
    const PackingOptions m_options;
    const std::size_t m_excluded; // from the start of each path
    SourceTree m_tree;
    std::string m_files, m_directories; // the tables
    std::uint64_t m_dataStart = 0;
    std::string m_former; // where the archive that was replaced is kept
};

} // namespace

// The temporary writer gathers the whole tree in its constructor, before run prints the counts and
// writes.
void writeArchive(const std::string& source, const std::string& archive, const PackingOptions& options) {
    std::printf("%s all files from \"%s\" to archive \"%s\"\n\n", options.move ? "Moving" : "Copying",
                shownName(source).c_str(), shownName(archive).c_str());
    ArchiveWriter(source, archive, options).run();
}
