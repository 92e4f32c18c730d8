/*
 * Holds the slower half of the stream: what happens when the bytes at hand do not suffice, when a
 * length or count is checked, and when words change their byte order. Reads and writes in the
 * header end up here once their buffer runs out, and from here they reach the transfer functions
 * of the derived stream. Any shortfall goes through fail().
 */
#include "gi/stream/BinStream.h"

namespace GI {

void BinStream::fail() {
    // Set before the throw, so the stream stays failed after the exception is caught.
    m_state = State::Failed;
    if (m_throwOnFailure) throw Failure();
}

void BinStream::seek(std::int64_t offset, int whence) {
    if (m_state != State::Good || whence < 0 || whence > 2) return;
    const std::int64_t start = whence == 0 ? 0 : std::int64_t(whence == 1 ? tell() : size());
    // Callers give the distance from the end with either sign.
    if (whence == 2 && offset > 0) offset = -offset;
    // With 100 bytes, 10 and -10 from the end both lead to 90.
    std::int64_t target;
    if (__builtin_add_overflow(start, offset, &target) || target < 0) return fail();
    setPosition(std::uint64_t(target));
}

BinStream& BinStream::operator<<(std::string_view text) {
    if (text.size() > UINT32_MAX) {
        fail();
        return *this;
    }
    *this << std::uint32_t(text.size());
    write(text.data(), text.size());
    return *this;
}

BinStream& BinStream::operator>>(std::string& text) {
    std::uint32_t length;
    *this >> length;
    // A text that is cut off keeps the characters that are there.
    const bool whole = holds(length, 1);
    // If 10 characters are announced and 4 are left, the text gets those 4. A wrong length thus
    // never decides how much is allocated. The failure comes after the read, since a failed stream
    // gives nothing.
    text.resize(std::size_t(whole ? length : left()));
    read(text.data(), text.size());
    if (!whole) fail();
    return *this;
}

// smallestRecord must not be 0, as it divides the bytes left: with 100 left and records of 12, a
// count above 8 fails.
std::uint32_t BinStream::readCount(std::size_t smallestRecord) {
    std::uint32_t count;
    *this >> count;
    if (holds(count, smallestRecord)) return count;
    fail();
    return 0;
}

std::uint64_t BinStream::left() {
    const std::uint64_t end = size(), position = tell();
    // A file can be positioned behind its end, where the difference would wrap around.
    return position < end ? end - position : 0;
}

std::size_t BinStream::transferIn(char*, std::size_t) { return 0; }
std::size_t BinStream::transferOut(const char*, std::size_t) { return 0; }

std::size_t BinStream::readSlowly(void* to, std::size_t count) {
    if (m_state != State::Good) return 0;
    // Takes just what is at hand, so this call cannot come back here; the derived stream supplies
    // the rest.
    const std::size_t atHand = read(to, m_readable);
    const std::size_t moved = atHand + transferIn(static_cast<char*>(to) + atHand, count - atHand);
    if (moved != count) fail();
    return moved;
}

std::size_t BinStream::writeSlowly(const void* from, std::size_t count) {
    if (m_state != State::Good) return 0;
    const std::size_t moved = transferOut(static_cast<const char*>(from), count);
    if (moved != count) fail();
    return moved;
}

void BinStream::writeReversed(const void* words, std::size_t count) {
    // Works on a copy, so the caller's records keep their order. 3000 words go out as 1024, 1024
    // and 952.
    std::array<std::uint32_t, 1024> piece;
    for (auto from = static_cast<const char*>(words); count != 0;) {
        const std::size_t size = std::min(count, piece.size());
        std::memcpy(piece.data(), from, size * 4);
        reverseWords(piece.data(), size);
        write(piece.data(), size * 4);
        from += size * 4;
        count -= size;
    }
}

void BinStream::reverseWords(void* words, std::size_t count) {
    for (auto word = static_cast<char*>(words); count != 0; word += 4, --count) std::reverse(word, word + 4);
}

} // namespace GI
