#pragma once

#include "gi/stream/StreamError.h"

#include <algorithm>
#include <array>
#include <bit>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>
#include <type_traits>

namespace GI {

static_assert(std::endian::native == std::endian::little, "files and messages hold little-endian numbers");

// The numbers that a stream takes. `long` is left out on purpose, and `std::size_t` with it: their width is
// not the same everywhere, so the caller has to say which one the format holds.
template <class T>
concept StreamNumber = std::same_as<T, bool> || std::same_as<T, char> || std::same_as<T, std::uint8_t> ||
    std::same_as<T, int> || std::same_as<T, unsigned> || std::same_as<T, long long> ||
    std::same_as<T, unsigned long long> || std::same_as<T, float> || std::same_as<T, double>;

// Binary numbers, texts and records, in a file or in memory.
//
// Each stream either reads or writes. A failure sticks: from then on writing does nothing and reading gives
// zeros and empty texts, so it is enough to ask good() after a sequence of operations.
class BinStream {
public:
    using Failure = StreamError;

    virtual ~BinStream() = default;
    BinStream(const BinStream&) = delete;
    BinStream& operator=(const BinStream&) = delete;

    // False after any failure, and once a file is closed. A file that is written hands over what it still
    // holds first, so that a full disk shows here and not after the last look.
    bool good() {
        if (m_state == State::Good) flush();
        return m_state == State::Good;
    }

    // Marks the stream as failed; throws a Failure when the stream was asked to.
    void fail();

    void setThrowOnFailure(bool value) { m_throwOnFailure = value; }
    // Without the native order the most significant byte goes first.
    void setNativeByteOrder(bool value) { m_nativeByteOrder = value; }

    virtual std::uint64_t size() = 0; // 0 for a stream that is not good
    virtual std::uint64_t tell() = 0;
    virtual void setPosition(std::uint64_t position) = 0;
    // From the start (0), from here (1), or back from the end (2).
    void seek(std::int64_t offset, int whence);

    // Raw bytes. The result is the number of bytes moved; fewer than asked for are a failure.
    std::size_t read(void* to, std::size_t count) {
        if (m_state != State::Good || count > m_readable) return readSlowly(to, count);
        if (count != 0) std::memcpy(to, m_from, count);
        m_from += count;
        m_readable -= count;
        return count;
    }
    std::size_t write(const void* from, std::size_t count) {
        if (m_state != State::Good || count > m_writable) return writeSlowly(from, count);
        if (count != 0) std::memcpy(m_to, from, count);
        m_to += count;
        m_writable -= count;
        return count;
    }

    template <StreamNumber T> BinStream& operator<<(T value) {
        if (sizeof(T) > 1 && !m_nativeByteOrder) value = reversed(value);
        write(&value, sizeof(T));
        return *this;
    }
    template <StreamNumber T> BinStream& operator>>(T& value) {
        std::conditional_t<std::same_as<T, bool>, std::uint8_t, T> stored{};
        if (read(&stored, sizeof(T)) != sizeof(T)) stored = 0;
        if (sizeof(T) > 1 && !m_nativeByteOrder) stored = reversed(stored);
        value = T(stored);
        return *this;
    }

    // The length as a u32, then the characters.
    BinStream& operator<<(std::string_view text);
    BinStream& operator>>(std::string& text);

    // Whatever knows how to write and read itself.
    template <class T>
    requires requires(T& value, BinStream& stream) { value.write(stream); }
    BinStream& operator<<(T&& value) {
        value.write(*this);
        return *this;
    }
    template <class T>
    requires requires(T& value, BinStream& stream) { value.read(stream); }
    BinStream& operator>>(T& value) {
        value.read(*this);
        return *this;
    }

    // Records that are nothing but 32-bit numbers, in one piece.
    template <class T> void writeWords(const T* records, std::size_t count) {
        static_assert(std::is_trivially_copyable_v<T> && sizeof(T) % 4 == 0);
        if (m_nativeByteOrder)
            write(records, count * sizeof(T));
        else
            writeReversed(records, count * (sizeof(T) / 4));
    }
    template <class T> void readWords(T* records, std::size_t count) {
        static_assert(std::is_trivially_copyable_v<T> && sizeof(T) % 4 == 0);
        read(records, count * sizeof(T));
        if (!m_nativeByteOrder) reverseWords(records, count * (sizeof(T) / 4));
    }

    // Whether the rest of the stream is long enough for so many records of at least so many bytes. Ask before
    // allocating anything for them.
    bool holds(std::uint64_t count, std::size_t recordSize) { return count <= left() / recordSize; }

    // The number of records that follow. A number that the stream cannot hold is a failure and gives 0.
    std::uint32_t readCount(std::size_t smallestRecord);

protected:
    enum class State : std::uint32_t { Good, Failed, Closed };

    explicit BinStream(bool throwOnFailure) : m_throwOnFailure(throwOnFailure) {}

    // What each kind of stream does when the bytes at hand run out. The result is the number of bytes moved.
    virtual std::size_t transferIn(char* to, std::size_t count);
    virtual std::size_t transferOut(const char* from, std::size_t count);
    virtual void flush() {}

    State m_state = State::Closed;
    // The bytes at hand: those already read, and the room for those to be written.
    const char* m_from = nullptr;
    std::size_t m_readable = 0;
    char* m_to = nullptr;
    std::size_t m_writable = 0;

private:
    template <class T> static T reversed(T value) {
        auto bytes = std::bit_cast<std::array<char, sizeof(T)>>(value);
        std::reverse(bytes.begin(), bytes.end());
        return std::bit_cast<T>(bytes);
    }

    std::uint64_t left();
    std::size_t readSlowly(void* to, std::size_t count);
    std::size_t writeSlowly(const void* from, std::size_t count);
    void writeReversed(const void* words, std::size_t count);
    static void reverseWords(void* words, std::size_t count);

    bool m_throwOnFailure;
    bool m_nativeByteOrder = true;
};

} // namespace GI
