/*
 * Reads and writes files through one buffer per stream, with the buffering of the C library
 * switched off for files opened here. The offset kept is that of the file itself, so the caller's
 * position is found by subtracting bytes not yet read or adding bytes not yet written. Output
 * either replaces a file as a whole on close() or changes an existing one in place.
 */
#include "gi/stream/FileBinStream.h"

#include <sys/stat.h>

#include <exception>

namespace GI {

namespace {

constexpr std::size_t BufferSize = 1 << 16;

// The streams have a buffer of their own, from which single numbers are taken without a call.
std::FILE* openUnbuffered(std::string_view fileName, const char* mode, std::uint64_t& size) {
    std::FILE* file = platform::openFile(fileName, mode);
    if (!file) return nullptr;
    // Has to come before any other operation on the file.
    std::setvbuf(file, nullptr, _IONBF, 0);
    struct stat status;
    size = ::fstat(::fileno(file), &status) == 0 ? std::uint64_t(status.st_size) : 0;
    return file;
}

} // namespace

InFileBinStream::InFileBinStream(std::string_view fileName, bool throwOnFailure) : BinStream(throwOnFailure) {
    open(fileName);
}

void InFileBinStream::open(std::string_view fileName) {
    if (m_file) return fail();
    m_file.reset(openUnbuffered(fileName, "rb", m_size));
    if (!m_file) return fail();
    if (!m_buffer) m_buffer = std::make_unique_for_overwrite<char[]>(BufferSize);
    m_offset = 0;
    m_state = State::Good;
}

void InFileBinStream::close() {
    m_file.reset();
    m_readable = 0;
    m_state = State::Closed;
}

void InFileBinStream::setPosition(std::uint64_t position) {
    if (m_state != State::Good) return;
    // The bytes at hand belong to the old position. Dropping them makes the next read fill the
    // buffer anew.
    m_readable = 0;
    m_offset = position;
    if (::fseeko(m_file.get(), off_t(position), SEEK_SET) != 0) fail();
}

// Called once the buffer is used up. Requests of at least a whole buffer go straight to the
// caller; smaller ones fill the buffer first and take their share from it.
std::size_t InFileBinStream::transferIn(char* to, std::size_t count) {
    const bool direct = count >= BufferSize;
    const std::size_t arrived =
        std::fread(direct ? to : m_buffer.get(), 1, direct ? count : BufferSize, m_file.get());
    m_offset += arrived;
    if (direct) return arrived;
    m_from = m_buffer.get();
    m_readable = arrived;
    // The smaller of both numbers keeps this read within the buffer; a shortfall is reported by
    // the caller.
    return read(to, std::min(count, arrived));
}

OutFileBinStream::OutFileBinStream(std::string_view fileName, Mode mode, bool throwOnFailure)
    : BinStream(throwOnFailure), m_buffer(std::make_unique_for_overwrite<char[]>(BufferSize)),
      m_exceptions(std::uncaught_exceptions()) {
    m_to = m_buffer.get();
    m_writable = BufferSize;
    if (mode == Mode::Update)
        m_existing = openUnbuffered(fileName, "r+b", m_size);
    else
        m_new.open(fileName);
    m_state = State::Good;
    if (!m_existing && !m_new.isOpen()) fail();
}

OutFileBinStream::~OutFileBinStream() {
    // Compared with the count from the constructor, so a stream made while another exception is on
    // its way can still finish. In update mode nothing is taken back.
    if (std::uncaught_exceptions() > m_exceptions) m_new.discard();
    close();
}

bool OutFileBinStream::close() {
    bool complete = m_state == State::Good && writePending();
    // fclose stands first so that the file is closed even when something failed before.
    if (m_existing) complete = std::fclose(m_existing) == 0 && complete;
    m_existing = nullptr;
    if (m_new.isOpen()) {
        if (complete)
            complete = m_new.commit();
        else
            m_new.discard();
    }
    m_state = State::Closed;
    return complete;
}

std::uint64_t OutFileBinStream::size() {
    if (m_state != State::Good) return 0;
    // Waiting bytes may reach past the end: 20 of them at offset 90 make a file of 100 bytes 110
    // long. A mere move behind the end does not count.
    return pending() != 0 ? std::max(m_size, tell()) : m_size;
}

void OutFileBinStream::setPosition(std::uint64_t position) {
    if (m_state != State::Good) return;
    // Waiting bytes belong to the old position and must be written before the move.
    if (!writePending() || !seekFile(position)) return fail();
    m_offset = position;
}

std::size_t OutFileBinStream::transferOut(const char* from, std::size_t count) {
    // Earlier bytes go out first to keep the order. With 65530 waiting and 10 more arriving, the
    // 65530 are written and the 10 start the empty buffer.
    if (!writePending()) return 0;
    if (count < BufferSize) return write(from, count);
    if (!writeBytes(from, count)) return 0;
    return count;
}

void OutFileBinStream::flush() {
    // The seek makes the new file hand over what its own buffer holds.
    if (!writePending() || !seekFile(m_offset)) fail();
}

bool OutFileBinStream::writePending() {
    // Taken before m_to is set back, because the count is derived from it.
    const std::size_t count = pending();
    m_to = m_buffer.get();
    m_writable = BufferSize;
    return count == 0 || writeBytes(m_buffer.get(), count);
}

bool OutFileBinStream::writeBytes(const char* from, std::size_t count) {
    if (m_existing ? std::fwrite(from, 1, count, m_existing) != count : !m_new.write(from, count))
        return false;
    m_offset += count;
    m_size = std::max(m_size, m_offset);
    return true;
}

bool OutFileBinStream::seekFile(std::uint64_t position) {
    return m_existing ? ::fseeko(m_existing, off_t(position), SEEK_SET) == 0 : m_new.seek(position);
}

} // namespace GI
