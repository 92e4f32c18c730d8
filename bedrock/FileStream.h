#pragma once

#include "bedrock/Exception.h"

#include <cstdint>
#include <memory>

// A sequential reader over a disk file or an archive member. Copies and sub-streams share one open file and
// one read buffer. A member that its archive holds compressed is decoded as it is read: such a stream goes
// forward only and cannot be copied.
class R_FileStream {
public:
    enum SeekMode { SeekAbsolute = 0, SeekRelative = 1, SeekFromEnd = 2 };

    // The flag has no meaning.
    explicit R_FileStream(const char* name, int flag = 0);
    // Part of the parent's range; a negative offset or size takes the parent's own.
    R_FileStream(const R_FileStream& parent, int offset, int size);
    R_FileStream(const R_FileStream& other) : R_FileStream(other, -1, -1) {}
    R_FileStream& operator=(const R_FileStream& other) = default;
    virtual ~R_FileStream() = default;

    virtual unsigned getPosition() const { return m_position - m_start; }
    virtual unsigned size() const { return m_end - m_start; }
    virtual const char* getName() const;
    // From the end the offset counts backwards. A position outside the stream is taken as its nearest end.
    virtual int seek(int offset, SeekMode mode);
    // Returns how many bytes were delivered: fewer than asked for only at the end.
    virtual unsigned read(void* buffer, unsigned count);

protected:
    class Shared;

    std::shared_ptr<Shared> m_shared;

    std::uint32_t m_start = 0, m_position = 0, m_end = 0; // within the file that the name stands for
};

// The same, past the operating system's cache: for large files that are read once.
class R_UnbufferedFileStream : public R_FileStream {
public:
    explicit R_UnbufferedFileStream(const char* name, int flag = 0);
    R_UnbufferedFileStream(const R_UnbufferedFileStream& parent, int offset, int size)
        : R_FileStream(parent, offset, size) {}
    R_UnbufferedFileStream(const R_UnbufferedFileStream& other) : R_UnbufferedFileStream(other, -1, -1) {}
    R_UnbufferedFileStream& operator=(const R_UnbufferedFileStream& other) = default;
};
