/*
 * Keeps a file's contents in a vector and uses the position and length of CFile, so that its Seek
 * works here unchanged.
 */
#include "platform/mfc/MemFile.h"

#include <algorithm>
#include <cstring>
#include <new>

IMPLEMENT_DYNAMIC(CMemFile, CFile)

CMemFile::CMemFile(const void* data, unsigned size) {
    Write(data, size);
    SeekToBegin();
}

unsigned CMemFile::Read(void* data, unsigned count) {
    count = static_cast<unsigned>(std::min<std::uint64_t>(count, m_length - m_position));
    if (count) std::memcpy(data, m_data.data() + m_position, count);
    m_position += count;
    return count;
}

void CMemFile::Write(const void* data, unsigned count) {
    const auto* bytes = static_cast<const unsigned char*>(data);
    // Writing 5 bytes at position 8 of 10 overwrites 2 and appends 3.
    const auto overwritten = static_cast<unsigned>(std::min<std::uint64_t>(count, m_length - m_position));
    try {
        // Appending comes first because it can fail, and then contents and position are still as
        // before.
        m_data.insert(m_data.end(), bytes + overwritten, bytes + count);
    } catch (const std::bad_alloc&) {
        AfxThrowMemoryException();
    }
    std::copy_n(bytes, overwritten, m_data.begin() + m_position);
    m_position += count;
    m_length = m_data.size();
}
