#pragma once

#include "bedrock/ArchiveFormat.h"
#include "bedrock/String.h"

#include <cstdint>
#include <cstdio>
#include <memory>
#include <span>
#include <string_view>

// A file of the disk, open for reading at any position. Copies read the same one, also when another has taken
// its name since.
class R_DiskFile {
public:
    explicit R_DiskFile(std::string_view name);

    bool isOpen() const { return m_file != nullptr; }
    const R_String& name() const { return m_name; }
    std::uint64_t size() const { return m_size; }

    // How many bytes were read: fewer than asked for only at the end or on a failure.
    std::size_t read(std::uint64_t position, void* buffer, std::size_t count) const;

    // Past the operating system's cache, position, buffer and count then being multiples of 4096. False where
    // the disk has no such way.
    bool bypassCache(bool bypass);

private:
    R_String m_name;
    std::shared_ptr<std::FILE> m_file;
    std::uint64_t m_size = 0;
};

// Where the content of a file lies and in which form: the whole of a disk file, or one member of an archive.
struct R_StoredFile {
    R_DiskFile disk;
    std::uint64_t offset = 0;
    std::uint32_t storedSize = 0;
    std::uint32_t size = 0; // of the content
    std::uint32_t method = zas::Stored;
    std::uint32_t seed = 0;

    // The first bytes of the content, as many as the buffer holds and at most `size`.
    void load(std::span<std::uint8_t> content) const;
};
