/*
 * Reads the directory of an archive and, on demand, single files out of it. readArchiveDirectory
 * checks the header, takes both tables and works out where each file lies. Its result keeps the
 * archive open, so that load can fetch and unpack content later. All reading goes through
 * readBytes, which refuses a range that the archive does not hold; a damaged size thus ends in an
 * empty result. Opening reports its errors itself, whereas load leaves that to the caller.
 */
#include "tools/packtool/ArchiveDirectory.h"

#include "bedrock/Lzss.h"
#include "platform/services/Files.h"
#include "tools/packtool/Report.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <bit>
#include <cstring>
#include <span>

namespace {

bool reaches(std::FILE* archive, std::uint64_t end) {
    struct stat status;
    return ::fstat(::fileno(archive), &status) == 0 && end <= static_cast<std::uint64_t>(status.st_size);
}

// Bytes of the archive, none when it ends before they do.
std::optional<std::vector<std::uint8_t>> readBytes(std::FILE* archive, std::uint64_t offset,
                                                   std::uint32_t size) {
    // Comes before the buffer is made, since a damaged size could ask for nearly 4 GB.
    if (!reaches(archive, offset + size)) return std::nullopt;
    std::vector<std::uint8_t> bytes(size);
    // pread may give less than it was asked for. It takes the offset as an argument and leaves the
    // shared file position alone, which lets several threads read at once.
    for (std::size_t done = 0; done < size;) {
        const ssize_t got =
            ::pread(::fileno(archive), &bytes[done], size - done, static_cast<off_t>(offset + done));
        if (got <= 0) return std::nullopt;
        done += static_cast<std::size_t>(got);
    }
    return bytes;
}

} // namespace

std::string ArchiveDirectory::pathOf(const File& file) const {
    const std::uint32_t directory = file.record.directory;
    // A damaged record may name a directory that does not exist; its file is then listed below
    // "?\" and can still be reached.
    return (directory < directories.size() ? directories[directory].name : "?\\") + file.name;
}

std::uint64_t ArchiveDirectory::totalSize() const {
    std::uint64_t total = 0;
    // Adds up unpacked sizes, in 64 bits because the sum of 32-bit sizes may pass 4 GB.
    for (const File& file : files) total += file.record.size;
    return total;
}

std::optional<std::vector<std::uint8_t>> ArchiveDirectory::load(const File& file) const {
    const zas::FileRecord& record = file.record;
    std::optional<std::vector<std::uint8_t>> stored =
        readBytes(archive.get(), file.offset, record.storedSize);
    if (!stored) return std::nullopt;
    if (record.method == zas::Stored) return stored->size() == record.size ? std::move(stored) : std::nullopt;
    // The block states its unpacked size as well. Both must agree before a buffer of that size is
    // made and filled.
    if (record.method != zas::Compressed || lzss::blockSize(*stored) != record.size) return std::nullopt;
    std::vector<std::uint8_t> content(record.size);
    if (!lzss::decompressBlock(*stored, content)) return std::nullopt;
    return content;
}

std::optional<ArchiveDirectory> readArchiveDirectory(const std::string& archive) {
    const std::string name = shownName(archive);
    std::printf("Reading archive %s...\n", name.c_str());
    const auto invalid = [&] {
        reportError("Error: Archive \"%s\" is not a valid file\n", name.c_str());
        return std::nullopt;
    };
    ArchiveDirectory directory;
    if (std::FILE* file = platform::openFile(archive, "rb")) {
        directory.archive.reset(file, std::fclose);
    } else {
        reportError("Error: Could not open file \"%s\"\n", name.c_str());
        return std::nullopt;
    }

    zas::Header header;
    auto bytes = readBytes(directory.archive.get(), 0, sizeof header);
    if (!bytes) return invalid();
    std::memcpy(&header, bytes->data(), sizeof header);
    // The seed is taken from the first copy of the header, as it lies in the part that is not
    // scrambled. Only then can the rest be made readable, and the header has to be copied again to
    // get it.
    zas::unscramble(std::span(*bytes).subspan(zas::PlainHeaderBytes), header.seed);
    std::memcpy(&header, bytes->data(), sizeof header);
    if (std::memcmp(header.magic, zas::Header().magic, sizeof header.magic) != 0) return invalid();
    // Compares the bits, so that a version only close to the expected one is refused too.
    if (std::bit_cast<std::uint32_t>(header.version) != std::bit_cast<std::uint32_t>(zas::Version)) {
        reportError("Error: Archive \"%s\" version is %.2f, expected version %.2f\n", name.c_str(),
                    header.version, zas::Version);
        return std::nullopt;
    }
    if (header.archiverID != zas::ArchiverID) {
        reportError("Error: Incompatible archive \"%s\"\n", name.c_str());
        return std::nullopt;
    }

    std::uint64_t offset = sizeof header;
    const auto readTable = [&](std::uint32_t size) {
        auto table = readBytes(directory.archive.get(), offset, size);
        if (table) zas::unscramble(*table, header.seed);
        offset += size;
        return table;
    };
    // The order matters: each call moves the offset on, and the table of files comes first. After
    // both, the offset stands at the content of the first file.
    const auto fileTable = readTable(header.fileTableSize),
               directoryTable = readTable(header.directoryTableSize);
    if (!fileTable || !directoryTable) return invalid();

    std::span<const std::uint8_t> rest = *directoryTable;
    for (std::uint32_t i = 0; i < header.directoryCount; ++i) {
        ArchiveDirectory::Entry& entry = directory.directories.emplace_back();
        if (!zas::takeEntry(rest, entry.name, entry.written)) return invalid();
    }
    rest = *fileTable;
    for (std::uint32_t i = 0; i < header.fileCount; ++i) {
        ArchiveDirectory::File& entry = directory.files.emplace_back();
        if (!zas::takeEntry(rest, entry.name, entry.record)) return invalid();
        // Records do not say where their content lies: it follows in the order of the table
        // without gaps. With stored sizes of 100 and 40, the second file begins 100 bytes after
        // the first, and a third would begin at 140.
        entry.offset = offset;
        offset += entry.record.storedSize;
    }
    return directory;
}

// Offsets only grow from file to file, so the end of the last one is enough to tell whether the
// archive holds them all.
void viewArchive(const std::string& archive) {
    const std::optional<ArchiveDirectory> directory = readArchiveDirectory(archive);
    if (!directory) return;
    for (const ArchiveDirectory::File& file : directory->files)
        std::printf("%10u %s\n", file.record.size, shownName(directory->pathOf(file)).c_str());
    std::printf("\n  Total %llu bytes in %zu files and %zu dirs\n",
                static_cast<unsigned long long>(directory->totalSize()), directory->files.size(),
                directory->directories.size());
    // Listed whole, a copy that broke off looks sound until the game wants its last files.
    if (!directory->files.empty() &&
        !reaches(directory->archive.get(),
                 directory->files.back().offset + directory->files.back().record.storedSize))
        reportWarning("Incomplete archive", archive, "It ends before its last file does");
}
