/*
 * Carries values between a file and memory through one buffer, in the single direction fixed at
 * construction. While loading, the file runs ahead of the caller by the bytes from m_at to m_end;
 * while storing, it lags behind by the first m_at bytes. Read and Write keep these marks, the
 * value and text operators go through them, and Flush brings file and archive level again. Close
 * flushes and then lets go of the file, so it has to be the last call.
 */
#include "platform/mfc/Archive.h"

#include "platform/services/Text.h"

#include <algorithm>
#include <bit>
#include <cstring>

static_assert(std::endian::native == std::endian::little, "values are stored as they lie in memory");

CArchive::CArchive(CFile* file, unsigned mode, int bufferSize)
    : m_file(file), m_loading(mode & load), m_buffer(std::max(bufferSize, 128)) {}

CArchive::~CArchive() {
    // An exception leaving a destructor would end the program.
    try {
        Close();
    } catch (CException*) {
        // The file keeps its failure and reports it when it is closed.
    }
}

void CArchive::Close() {
    // A second Close, or the destructor after a Close, finds no file and does nothing.
    if (m_file) Flush();
    m_file = nullptr;
}

void CArchive::Flush() {
    if (m_loading) {
        // With 4096 bytes read ahead and 100 of them taken, this seeks by -3996, which leaves the
        // file at byte 100.
        if (m_at < m_end) m_file->Seek(-static_cast<std::int64_t>(m_end - m_at), CFile::current);
    } else if (m_at) {
        m_file->Write(m_buffer.data(), static_cast<unsigned>(m_at));
    }
    m_at = m_end = 0;
}

unsigned CArchive::Read(void* data, unsigned count) {
    if (!m_loading) AfxThrowArchiveException(CArchiveException::writeOnly, m_file->GetFilePath());
    auto* out = static_cast<unsigned char*>(data);
    unsigned done = 0;
    for (;;) {
        const auto part = static_cast<unsigned>(std::min<std::size_t>(count - done, m_end - m_at));
        if (part) std::memcpy(out + done, m_buffer.data() + m_at, part);
        m_at += part;
        done += part;
        if (done == count) return done;
        // Large pieces take the straight way.
        if (count - done >= m_buffer.size()) return done + m_file->Read(out + done, count - done);
        // The buffer is used up here, so refilling it loses nothing. A short refill is no end yet;
        // only an empty one is.
        m_at = 0;
        m_end = m_file->Read(m_buffer.data(), static_cast<unsigned>(m_buffer.size()));
        if (m_end == 0) return done;
    }
}

void CArchive::EnsureRead(void* data, unsigned count) {
    if (Read(data, count) < count)
        AfxThrowArchiveException(CArchiveException::endOfFile, m_file->GetFilePath());
}

void CArchive::Write(const void* data, unsigned count) {
    if (m_loading) AfxThrowArchiveException(CArchiveException::readOnly, m_file->GetFilePath());
    // What is buffered goes out first, or a large piece written directly would overtake it. With
    // 4000 of 4096 bytes used, 200 more cause a flush and then start the buffer anew.
    if (count > m_buffer.size() - m_at) Flush();
    if (count > m_buffer.size()) return m_file->Write(data, count);
    if (count) std::memcpy(m_buffer.data() + m_at, data, count);
    m_at += count;
}

std::uint64_t CArchive::GetBytesLeft() const {
    return m_file->GetLength() - m_file->GetPosition() + (m_end - m_at);
}

CArchive& CArchive::operator>>(bool& value) {
    unsigned char byte;
    *this >> byte;
    // The byte takes a detour because a `bool` must not hold anything but 0 or 1, while the file
    // may.
    value = byte != 0;
    return *this;
}

// The length of a text comes before it in 1 byte; from 0xFF on in 2 more, and from 0xFFFE on in 4 more. Old
// files may hold texts of 16-bit characters, which the otherwise unused 2-byte length 0xFFFE announces.
std::uint32_t CArchive::readLength(unsigned& characterSize) {
    unsigned char small;
    unsigned short medium;
    unsigned large;
    *this >> small;
    if (small < 0xFF) return small;
    *this >> medium;
    // The bytes FF FE FF 05 mean 5 characters of 2 bytes each. The marker counts only once: with
    // characterSize at 2, another 0xFFFE is a plain length, so the recursion goes one level deep.
    if (medium == 0xFFFE && characterSize == 1) {
        characterSize = 2;
        return readLength(characterSize);
    }
    if (medium < 0xFFFF) return medium;
    *this >> large;
    return large;
}

CArchive& CArchive::operator<<(const CString& text) {
    const auto length = static_cast<unsigned>(text.GetLength());
    *this << static_cast<unsigned char>(std::min(length, 0xFFu));
    // A length of 300 becomes FF 2C 01. 0xFFFE itself already takes the 4-byte form, since as a
    // 2-byte length it would be read as the marker.
    if (length >= 0xFF) *this << static_cast<unsigned short>(length < 0xFFFE ? length : 0xFFFF);
    if (length >= 0xFFFE) *this << length;
    Write(text.GetString(), length);
    return *this;
}

CArchive& CArchive::operator>>(CString& text) {
    unsigned characterSize = 1;
    // In 64 bits the product with characterSize cannot overflow. The limit of INT32_MAX is there
    // because GetBuffer takes an `int`.
    const std::uint64_t length = readLength(characterSize);
    if (length * characterSize > std::min<std::uint64_t>(GetBytesLeft(), INT32_MAX))
        AfxThrowArchiveException(CArchiveException::endOfFile, m_file->GetFilePath());
    const auto bytes = static_cast<unsigned>(length * characterSize);
    char* characters = text.GetBuffer(static_cast<int>(bytes));
    EnsureRead(characters, bytes);
    if (characterSize == 2) {
        // Narrowing in place works from the front: character i is written at i, never beyond its
        // source at 2 * i, so no unread character is overwritten.
        for (std::size_t i = 0; i < length; ++i) {
            char16_t wide;
            std::memcpy(&wide, characters + 2 * i, 2);
            characters[i] = platform::fromUnicode(wide);
        }
    }
    // Cuts off the second half left over from wide characters, and the rest of a longer text that
    // was there before.
    text.ReleaseBuffer(static_cast<int>(length));
    return *this;
}
