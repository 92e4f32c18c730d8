#pragma once

#include "platform/mfc/File.h"

#include <concepts>
#include <vector>

// Values in a file, one after the other, little-endian and as wide as their type; `bool` takes one byte. What
// is 64 bits wide here (`long`, `size_t`) has no place in a file and is refused when the program is built.
template <class T>
concept ArchiveValue = std::same_as<T, bool> || std::same_as<T, char> || std::same_as<T, signed char> ||
    std::same_as<T, unsigned char> || std::same_as<T, short> || std::same_as<T, unsigned short> ||
    std::same_as<T, int> || std::same_as<T, unsigned> || std::same_as<T, float> || std::same_as<T, double>;

// Stores to a file or loads from it. Close it before the file. Failures are thrown: CArchiveException* for
// data that cannot be right, CFileException* for trouble with the file.
class CArchive {
public:
    enum Mode { store = 0, load = 1 };

    CArchive(CFile* file, unsigned mode, int bufferSize = 4096);
    // Without a Close (an error is on its way), what was stored goes on to the file, which decides about it.
    ~CArchive();
    CArchive(const CArchive&) = delete;
    CArchive& operator=(const CArchive&) = delete;

    bool IsLoading() const { return m_loading; }
    bool IsStoring() const { return !m_loading; }
    CFile* GetFile() const { return m_file; }
    void Flush(); // a loading archive gives back to the file what it has read ahead
    void Close();

    unsigned Read(void* data, unsigned count); // less than asked for only at the end
    void EnsureRead(void* data, unsigned count);
    void Write(const void* data, unsigned count);

    // Any length or count from the file has to fit into these before memory is taken for it.
    std::uint64_t GetBytesLeft() const;

    template <ArchiveValue T> CArchive& operator<<(T value) {
        Write(&value, sizeof value);
        return *this;
    }
    template <ArchiveValue T> CArchive& operator>>(T& value) {
        EnsureRead(&value, sizeof value);
        return *this;
    }
    CArchive& operator>>(bool& value);
    CArchive& operator<<(const CString& text);
    CArchive& operator>>(CString& text);

private:
    std::uint32_t readLength(unsigned& characterSize);

    CFile* m_file;
    bool m_loading;
    std::vector<unsigned char> m_buffer;
    std::size_t m_at = 0, m_end = 0; // what is in the buffer still to load, or (from 0 to m_at) to store
};
