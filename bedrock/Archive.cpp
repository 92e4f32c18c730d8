/*
 * Opens a .zas archive, checks it and answers look-ups in its tables. The constructor unscrambles
 * the header and both tables, derives from the order of the file table where the bytes of a member
 * lie, and only then sorts members and directories. The look-ups are binary searches that depend
 * on this sorting and on the same comparison that made it. Members name their directory by its
 * number in the table, which stays valid when the directories are sorted by path.
 */
#include "bedrock/Archive.h"

#include "bedrock/File.h"
#include "bedrock/Lzss.h"
#include "platform/services/DiskPath.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <filesystem>
#include <system_error>

namespace {

// Made absolute at once, so that the name kept for messages stays true when the process changes
// its folder later.
std::string fullName(std::string_view name) {
    std::error_code ignored; // an empty name; opening it fails
    return platform::storedName(std::filesystem::absolute(platform::diskPath(name), ignored).native());
}

std::span<std::uint8_t> bytesOf(zas::Header& header) {
    return {reinterpret_cast<std::uint8_t*>(&header), sizeof header};
}

// Sorting and searching must both use this order. Two names count as equal when neither is less
// than the other.
bool lessIgnoringCase(std::string_view a, std::string_view b) {
    return platform::compareIgnoringCase(a, b) < 0;
}

} // namespace

R_ZASArchive::R_ZASArchive(std::string_view name) : m_disk(fullName(name)) {
    if (!m_disk.isOpen()) R_throw<R_FileException_ArchiveNotFound>(path().c_str());
    const auto corruptedUnless = [&](bool sound) {
        if (!sound) R_throw<R_FileException_ArchiveCorrupted>(path().c_str());
    };

    zas::Header header;
    if (m_disk.read(0, &header, sizeof header) != sizeof header)
        R_throw<R_FileException_UnableToReadData>(path().c_str());
    // The seed lies in the plain first eight bytes because it is needed to unscramble the other
    // 36.
    zas::unscramble(bytesOf(header).subspan(zas::PlainHeaderBytes), header.seed);
    // The sum was taken with 0 in its own field, so a copy is summed and `header` keeps the
    // expected value.
    zas::Header unsummed = header;
    unsummed.headerCRC = 0;
    corruptedUnless(zas::crc32(bytesOf(unsummed)) == header.headerCRC);
    // Tested after the sum, so that a damaged header is reported as corrupted and not as another
    // version.
    if (std::bit_cast<std::uint32_t>(header.version) != std::bit_cast<std::uint32_t>(zas::Version))
        R_throw<R_FileException_ArchiveVersionConflict>(path().c_str(), header.version, zas::Version);
    m_archiverID = header.archiverID;

    // Runs through the whole archive: with tables of 100 and 60 bytes it goes from 44 to 144 and
    // 204, where the first member's bytes begin.
    std::uint64_t position = sizeof header;
    const auto readTable = [&](Vector<std::uint8_t>& table, std::uint32_t size, std::uint32_t crc) {
        // Tested before the table is resized, so a false size cannot allocate more than the file
        // holds. The sum has 64 bits and does not wrap.
        if (position + size > m_disk.size()) R_throw<R_FileException_UnableToReadData>(path().c_str());
        table.resize(size);
        if (m_disk.read(position, table.data(), size) != size)
            R_throw<R_FileException_UnableToReadData>(path().c_str());
        // Positions start from 0 again for each table, and the check sum is that of the plain
        // bytes.
        zas::unscramble(table, header.seed);
        corruptedUnless(zas::crc32(table) == crc);
        position += size;
    };
    readTable(m_fileTable, header.fileTableSize, header.fileTableCRC);
    readTable(m_directoryTable, header.directoryTableSize, header.directoryTableCRC);

    // A count that its table cannot hold must not choose how much is allocated.
    corruptedUnless(header.fileCount <= m_fileTable.size() / sizeof(zas::FileRecord) &&
                    header.directoryCount <= m_directoryTable.size() / sizeof(zas::DirectoryRecord));
    m_members.resize(header.fileCount);
    std::span<const std::uint8_t> rest = m_fileTable;
    for (Member& member : m_members) {
        // The directory number is checked here because membersOf relies on it. Names are views
        // into m_fileTable, which therefore must not change from now on.
        corruptedUnless(zas::takeEntry(rest, member.name, member.record) &&
                        member.record.directory < header.directoryCount);
        // Offsets are not stored in the archive but add up in table order, so this must come
        // before the sorting. A member at 204 with 50 stored bytes puts the next one at 254.
        member.offset = position;
        position += member.record.storedSize;
    }
    m_directories.resize(header.directoryCount);
    rest = m_directoryTable;
    for (std::uint32_t index = 0; Directory & directory : m_directories) {
        zas::DirectoryRecord record;
        corruptedUnless(zas::takeEntry(rest, directory.path, record));
        // Numbered before the sorting, since the file records refer to the place in the table.
        directory.index = index++;
    }

    // Of two entries with the same name the one stored first is found.
    std::stable_sort(m_members.begin(), m_members.end(), [](const Member& a, const Member& b) {
        // Members of one directory form one run, which membersOf cuts out, and are sorted by name
        // within it for findMember.
        if (a.record.directory != b.record.directory) return a.record.directory < b.record.directory;
        return lessIgnoringCase(a.name, b.name);
    });
    std::stable_sort(m_directories.begin(), m_directories.end(),
                     [](const Directory& a, const Directory& b) { return lessIgnoringCase(a.path, b.path); });
}

// A path sorts before its own continuations, so the equal ones lead the run: for "\data\" both
// "\data\" and "\DATA\" are taken, and "\data\textures\" ends the search.
std::span<const R_ZASArchive::Directory> R_ZASArchive::findDirectories(std::string_view path) const {
    const std::span<const Directory> from = directoriesFrom(path);
    const auto last = std::find_if(from.begin(), from.end(),
                                   [&](const Directory& d) { return d.path.size() != path.size(); });
    return from.first(static_cast<std::size_t>(last - from.begin()));
}

// An exact spelling of directory and name wins at once; otherwise the first match that ignores
// case is returned, or null. The pointer leads into m_members and lives as long as the archive.
const R_ZASArchive::Member* R_ZASArchive::findMember(std::string_view directory,
                                                     std::string_view name) const {
    const Member* found = nullptr;
    for (const Directory& candidate : findDirectories(directory)) {
        const std::span<const Member> members = membersOf(candidate);
        for (auto member = std::lower_bound(
                 members.begin(), members.end(), name,
                 [](const Member&m, std::string_view wanted) { return lessIgnoringCase(m.name, wanted); });
             member != members.end() && !lessIgnoringCase(name, member->name); ++member) {
            if (member->name == name && candidate.path == directory) return &*member;
            if (!found) found = &*member;
        }
    }
    return found;
}

// The run lies between the first member whose number is not below the index and the first not
// below index + 1. It is empty for a directory without members.
std::span<const R_ZASArchive::Member> R_ZASArchive::membersOf(const Directory& directory) const {
    const auto byDirectory = [](const Member& m, std::uint32_t index) { return m.record.directory < index; };
    const auto first = std::lower_bound(m_members.begin(), m_members.end(), directory.index, byDirectory);
    return {first, std::lower_bound(first, m_members.end(), directory.index + 1, byDirectory)};
}

std::span<const R_ZASArchive::Directory> R_ZASArchive::directoriesFrom(std::string_view path) const {
    // Paths cut to the length of the one asked for are still in order, so the matches form one
    // run. For "\data\" the path "\database\" is cut to "\datab" and stays out.
    const auto start = [&](const Directory& directory) { return directory.path.substr(0, path.size()); };
    const auto first =
        std::partition_point(m_directories.begin(), m_directories.end(),
                             [&](const Directory& d) { return lessIgnoringCase(start(d), path); });
    return {first, std::partition_point(first, m_directories.end(), [&](const Directory& d) {
                return !lessIgnoringCase(path, start(d));
            })};
}

R_StoredFile R_ZASArchive::open(const Member& member) const {
    const zas::FileRecord& record = member.record;
    R_StoredFile file{m_disk, member.offset, record.storedSize, record.size, record.method, record.seed};

    // 17 bytes of a compressed stream make 144 at most. A size that cannot be true must not choose how much
    // is allocated.
    constexpr std::uint32_t head = sizeof(lzss::BlockHeader);
    const bool compressed = record.method == zas::Compressed || record.method == zas::CompressedAndScrambled;
    // The test for `head` comes first because the unsigned difference would wrap below it. With
    // 100 bytes behind the block header up to 900 are believed; stored members must have equal
    // sizes, and an unknown method fails.
    const bool plausible =
        compressed ? record.storedSize >= head && record.size <= std::uint64_t(record.storedSize - head) * 9
                   : record.method == zas::Stored && record.size == record.storedSize;
    // The constructor added the offsets up without comparing them with the file's size, so a
    // truncated archive shows here.
    if (!plausible || member.offset + record.storedSize > file.disk.size())
        R_throw<R_FileException_ArchiveCorrupted>(path().c_str());
    return file;
}
