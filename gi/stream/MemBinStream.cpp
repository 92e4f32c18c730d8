/*
 * Streams over memory: reading walks through the caller's buffer, which has to outlive the stream,
 * and writing fills a buffer that grows as needed.
 */
#include "gi/stream/MemBinStream.h"

namespace GI {

InMemBinStream::InMemBinStream(const void* buffer, std::size_t size, bool throwOnFailure)
    : BinStream(throwOnFailure), m_size(buffer ? size : 0) {
    // A null or empty buffer makes a stream that has failed from the start.
    if (m_size == 0)
        fail();
    else
        m_state = State::Good;
    m_from = static_cast<const char*>(buffer);
    m_readable = m_size;
}

void InMemBinStream::setPosition(std::uint64_t position) {
    if (m_state != State::Good) return;
    // The end itself is a valid position.
    if (position > m_size) return fail();
    m_from += std::ptrdiff_t(position) - std::ptrdiff_t(tell());
    m_readable = m_size - std::size_t(position);
}

OutMemBinStream::OutMemBinStream(bool throwOnFailure) : BinStream(throwOnFailure) { m_state = State::Good; }

void OutMemBinStream::setPosition(std::uint64_t position) {
    if (m_state == State::Good) makeRoom(std::size_t(position), 0);
}

std::size_t OutMemBinStream::transferOut(const char* from, std::size_t count) {
    makeRoom(position(), count);
    return write(from, count);
}

void OutMemBinStream::makeRoom(std::size_t position, std::size_t size) {
    // Keeps the size reached so far before the position changes.
    m_size = getSize();
    m_start = position;
    // Doubling keeps many small writes cheap: 100 bytes that need 110 become 200.
    if (position + size > m_data.size()) m_data.resize(std::max(position + size, m_data.size() * 2));
    // Set anew, since growing may have moved the data.
    m_to = m_data.data() + position;
    m_writable = m_data.size() - position;
}

} // namespace GI
