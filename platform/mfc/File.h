#pragma once

#include "platform/mfc/Exception.h"
#include "platform/services/Files.h"

#include <cstdint>

// A file that is read, or written anew. Failures are thrown as CFileException*.
//
// A written file takes the place of the old one in Close, and only if all went well: without a Close, as
// after an error on the way, the old file stays.
class CFile : public CObject {
    DECLARE_DYNAMIC(CFile)

    enum OpenFlags : unsigned {
        modeRead = 0,
        modeWrite = 1,
        modeCreate = 0x1000
    }; // modeWrite needs modeCreate
    enum SeekPosition { begin, current, end };

    CFile() = default;
    CFile(const char* name, unsigned flags);
    ~CFile() override { CFile::Abort(); }

    // On failure false, and the reason in `error`.
    bool Open(const char* name, unsigned flags, CFileException* error = nullptr);
    void Close();
    void Abort(); // gives up what was written

    virtual unsigned Read(void* data, unsigned count); // less than asked for only at the end
    virtual void Write(const void* data, unsigned count);

    std::uint64_t Seek(std::int64_t offset, unsigned from); // within the file
    void SeekToBegin() { Seek(0, begin); }
    std::uint64_t GetPosition() const { return m_position; }
    std::uint64_t GetLength() const { return m_length; }
    const CString& GetFilePath() const { return m_name; } // empty for files in memory

protected:
    std::uint64_t m_position = 0, m_length = 0;

private:
    [[noreturn]] void fail() const;

    CString m_name;
    std::FILE* m_reading = nullptr;
    platform::ReplacingFile m_writing;
};
