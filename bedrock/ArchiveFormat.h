#pragma once

#include "platform/services/Time.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>

// The ".zas" archive: what the library that reads it and the tool that writes it share.
//
//   header | file table | directory table | the files' stored bytes, in the order of the file table
//
// The header from its ninth byte on and both tables are scrambled, each range for itself. That hides names
// from a casual look and protects nothing.
namespace zas {

constexpr float Version = 1.2f;
constexpr std::uint32_t ArchiverID = 0x5A4F5256;

enum Method : std::uint32_t { Compressed = 1, CompressedAndScrambled = 2, Stored = 3 };

struct Header {
    char magic[4] = {'Z', 'A', 'S', 0};
    std::uint32_t seed = 0;
    std::uint32_t fileCount = 0;
    std::uint32_t directoryCount = 0;
    std::uint32_t fileTableSize = 0;
    std::uint32_t directoryTableSize = 0;
    float version = Version;
    std::uint32_t headerCRC = 0; // over the plain header with 0 in this field
    std::uint32_t fileTableCRC = 0;
    std::uint32_t directoryTableCRC = 0;
    std::uint32_t archiverID = ArchiverID;
};
static_assert(sizeof(Header) == 44);
constexpr std::size_t PlainHeaderBytes = 8;

// Behind the file's own name and its zero byte.
struct FileRecord {
    std::uint32_t size = 0;
    std::uint32_t storedSize = 0;
    std::uint32_t reserved = 0;
    std::uint32_t directory = 0;
    std::uint32_t seed = 0;
    std::uint32_t method = Stored;
    platform::SystemTime written;
};
static_assert(sizeof(FileRecord) == 40);

// Behind the directory's path, which begins and ends with a backslash, and its zero byte.
struct DirectoryRecord {
    platform::SystemTime written;
};
static_assert(sizeof(DirectoryRecord) == 16);

std::uint32_t crc32(std::span<const std::uint8_t> data);

// Exact inverses of each other for a seed; positions count from the start of the range.
void scramble(std::span<std::uint8_t> data, std::uint32_t seed);
void unscramble(std::span<std::uint8_t> data, std::uint32_t seed);

// Takes the next entry, a name with its zero byte and the record behind it, off the front of a plain table;
// false when the table ends within it.
template <class Text, class Record>
bool takeEntry(std::span<const std::uint8_t>& table, Text& name, Record& record) {
    const auto end = std::find(table.begin(), table.end(), 0);
    const auto length = static_cast<std::size_t>(end - table.begin());
    if (table.size() < length + 1 + sizeof record) return false;
    name = Text(reinterpret_cast<const char*>(table.data()), length);
    std::memcpy(&record, table.data() + length + 1, sizeof record);
    table = table.subspan(length + 1 + sizeof record);
    return true;
}

} // namespace zas
