/*
 * Puts together a whole archive as one string, so that tests can write it to disk and open it like
 * a real one. add() prepares the data of a member and its record, and bytes() lays out header,
 * file table, directory table and data in that order. The counts and records are public and go out
 * as they stand, while the sums are worked out only in bytes(). A test can thus falsify a number
 * in between and still get an archive whose sums are right.
 */
#pragma once

#include "bedrock/ArchiveFormat.h"
#include "bedrock/Lzss.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

// Builds archives in memory. Whatever was added may be falsified before bytes() sums and scrambles it.
struct ArchiveBuilder {
    struct File {
        std::string name;
        zas::FileRecord record;
        // The data as the archive holds it. add() notes its length in record.storedSize, which
        // does not follow when a test changes this string later.
        std::string stored;
    };

    zas::Header header{.seed = 0x1234567};
    std::vector<std::string> directories;
    std::vector<File> files;

    // The root must come first: it gets index 0, and members such as "\readme.txt" find it there.
    ArchiveBuilder() { addDirectory("\\"); }

    std::uint32_t addDirectory(std::string path) {
        directories.push_back(std::move(path));
        return header.directoryCount++;
    }

    // The path is one of the tree: "\data\notes.txt".
    ArchiveBuilder& add(std::string_view path, std::string_view content, zas::Method method = zas::Stored) {
        // Keeps the last backslash: "\data\notes.txt" gives "\data\" and the name "notes.txt".
        // Directories above it get no record of their own.
        const std::string directory(path.substr(0, path.rfind('\\') + 1));
        const auto known = std::find(directories.begin(), directories.end(), directory);
        File file{std::string(path.substr(directory.size())), {}, std::string(content)};
        file.record.directory =
            known != directories.end() ? std::uint32_t(known - directories.begin()) : addDirectory(directory);
        file.record.size = std::uint32_t(content.size());
        file.record.method = method;
        file.record.seed = method == zas::CompressedAndScrambled ? 77 : 0;
        file.record.written = {2004, 2, 0, 29, 12, 30, 15, 0};
        if (method != zas::Stored) {
            std::vector<std::uint8_t> block = lzss::compressBlock(bytesOf(content));
            if (file.record.seed) zas::scramble(block, file.record.seed);
            file.stored.assign(block.begin(), block.end());
        }
        file.record.storedSize = std::uint32_t(file.stored.size());
        files.push_back(std::move(file));
        ++header.fileCount;
        return *this;
    }

    std::string bytes() const {
        std::string fileTable, directoryTable, data;
        for (const File& file : files) {
            fileTable.append(file.name).append(1, 0).append(text(file.record));
            data += file.stored;
        }
        for (const std::string& directory : directories)
            directoryTable.append(directory).append(1, 0).append(text(zas::DirectoryRecord()));

        zas::Header sealed = header;
        // Adds to what the header holds, normally nothing, so a test can put the size out by a
        // chosen amount.
        sealed.fileTableSize += std::uint32_t(fileTable.size());
        sealed.directoryTableSize += std::uint32_t(directoryTable.size());
        sealed.fileTableCRC = zas::crc32(bytesOf(fileTable));
        sealed.directoryTableCRC = zas::crc32(bytesOf(directoryTable));
        // Comes last, because it covers the sizes and sums set above.
        sealed.headerCRC = zas::crc32(bytesOf(text(sealed)));
        // The rest of the header and the two tables are scrambled one by one, each starting from
        // the seed again. Member data is only joined on, as add() has scrambled it where needed.
        return text(sealed).substr(0, zas::PlainHeaderBytes) +
               scrambled(text(sealed).substr(zas::PlainHeaderBytes)) + scrambled(fileTable) +
               scrambled(directoryTable) + data;
    }

private:
    template <class Record> static std::string text(const Record& record) {
        return {reinterpret_cast<const char*>(&record), sizeof record};
    }
    static std::span<const std::uint8_t> bytesOf(std::string_view text) {
        return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
    }
    std::string scrambled(std::string plain) const {
        zas::scramble({reinterpret_cast<std::uint8_t*>(plain.data()), plain.size()}, header.seed);
        return plain;
    }
};
