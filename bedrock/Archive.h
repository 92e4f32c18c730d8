#pragma once

#include "bedrock/ArchiveFormat.h"
#include "bedrock/StoredFile.h"
#include "bedrock/String.h"

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

// One game-data archive: its tables in memory, sorted for look-ups that ignore letter case. The members'
// bytes stay on the disk until somebody opens one. The file stays open: an update may replace it while a game
// runs, and in another one everything lies elsewhere.
class R_ZASArchive {
public:
    struct Member {
        std::string_view name; // without its directory
        zas::FileRecord record;
        std::uint64_t offset; // from the start of the archive
    };
    struct Directory {
        std::string_view path; // begins and ends with a backslash
        std::uint32_t index;   // what members call it by
    };

    // A relative name starts at the process's current folder. Throws what is wrong with the archive.
    explicit R_ZASArchive(std::string_view name);
    R_ZASArchive(const R_ZASArchive&) = delete;
    R_ZASArchive& operator=(const R_ZASArchive&) = delete;

    const R_String& path() const { return m_disk.name(); }
    std::uint32_t archiverID() const { return m_archiverID; }

    // Directories are named as the archive names them: "\" or "\data\textures\". There are several when the
    // disk that was packed told them apart by letter case. Of such members the one that is spelled as asked
    // for is found.
    std::span<const Directory> findDirectories(std::string_view path) const;
    const Member* findMember(std::string_view directory, std::string_view name) const;

    std::span<const Member> membersOf(const Directory& directory) const;
    // The directory itself and all that lie below it, however deep.
    std::span<const Directory> directoriesFrom(std::string_view path) const;

    R_StoredFile open(const Member& member) const;

private:
    template <class T> using Vector = std::vector<T, R_Allocator<T>>;

    R_DiskFile m_disk;
    std::uint32_t m_archiverID = 0;
    Vector<std::uint8_t> m_fileTable, m_directoryTable; // hold the names
    Vector<Member> m_members;                           // by directory, then name
    Vector<Directory> m_directories;                    // by path
};
