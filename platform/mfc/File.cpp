/*
 * Reads a disk file through a C stream, or writes one through a ReplacingFile; whichever of the
 * two is open decides what a call acts on. Position and length are tracked here, where Seek checks
 * against them and derived classes share them. Open first drops what was open before, Close
 * commits a written file, and Abort gives it up.
 */
#include "platform/mfc/File.h"

#include <algorithm>

IMPLEMENT_DYNAMIC(CFile, CObject)

CFile::CFile(const char* name, unsigned flags) {
    CFileException error;
    if (!Open(name, flags, &error)) AfxThrowFileException(error.m_strFileName, error.m_reason);
}

bool CFile::Open(const char* name, unsigned flags, CFileException* error) {
    Abort();
    m_name = name;
    m_position = m_length = 0;
    if (flags & modeWrite) {
        m_writing.open(name);
    } else if ((m_reading = platform::openFile(name, "rb"))) {
        if (const auto info = platform::fileInfo(name)) m_length = info->size;
    }
    const bool open = m_reading || m_writing.isOpen();
    if (!open && error) *error = CFileException(m_name, platform::lastError());
    return open;
}

void CFile::Close() {
    // The commit has to come before Abort, which discards. If it fails, the exception skips Abort,
    // and the destructor or the next Open cleans up.
    if (m_writing.isOpen() && !m_writing.commit()) fail();
    Abort();
}

void CFile::Abort() {
    m_writing.discard();
    if (m_reading) std::fclose(m_reading);
    // Keeps a second Abort, such as the destructor's, from closing the stream twice.
    m_reading = nullptr;
}

unsigned CFile::Read(void* data, unsigned count) {
    if (!m_reading) AfxThrowFileException(m_name, "The file is not open for reading");
    const std::size_t done = std::fread(data, 1, count, m_reading);
    // A short count without a stream error is just the end of the file.
    if (done < count && std::ferror(m_reading)) AfxThrowFileException(m_name, "The file cannot be read");
    m_position += done;
    return static_cast<unsigned>(done);
}

void CFile::Write(const void* data, unsigned count) {
    if (!m_writing.write(data, count)) fail();
    m_position += count;
    // Overwriting does not shorten the file: 4 bytes written at 10 of 100 leave the position at 14
    // and the length at 100.
    m_length = std::max(m_length, m_position);
}

std::uint64_t CFile::Seek(std::int64_t offset, unsigned from) {
    const std::int64_t start = from == begin ? 0 : from == current ? m_position : m_length;
    const std::int64_t target = start + offset;
    // The end itself is allowed, places beyond it are not, so Seek opens no gaps.
    if (target < 0 || target > static_cast<std::int64_t>(m_length))
        AfxThrowFileException(m_name, "The file ends before the place that was looked for");
    if (m_writing.isOpen() && !m_writing.seek(target)) fail();
    if (m_reading && ::fseeko(m_reading, target, SEEK_SET) != 0)
        AfxThrowFileException(m_name, "The file cannot be read");
    // Set last, so that a failed Seek leaves the old position. With neither file open, as in a
    // CMemFile, this is all that happens.
    return m_position = target;
}

void CFile::fail() const { AfxThrowFileException(m_name, platform::lastError()); }
