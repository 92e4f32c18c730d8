#pragma once

#include "gi/stream/BinStream.h"

#include <vector>

namespace GI {

// Reads the caller's bytes, which have to stay until the stream is gone.
class InMemBinStream final : public BinStream {
public:
    // Without any bytes the stream starts out failed.
    InMemBinStream(const void* buffer, std::size_t size, bool throwOnFailure = false);

    std::uint64_t size() override { return m_state == State::Good ? m_size : 0; }
    std::uint64_t tell() override { return m_size - m_readable; }
    void setPosition(std::uint64_t position) override;

private:
    std::size_t m_size;
};

// Writes into memory that grows, as the payload of a message is built.
class OutMemBinStream final : public BinStream {
public:
    explicit OutMemBinStream(bool throwOnFailure = false);

    const char* getData() const { return m_data.data(); }
    // Up to the last byte ever written, wherever the position stands.
    std::size_t getSize() const { return position() > m_start ? std::max(m_size, position()) : m_size; }

    std::uint64_t size() override { return m_state == State::Good ? getSize() : 0; }
    std::uint64_t tell() override { return position(); }
    // Beyond the end, the bytes up to the next write become zero.
    void setPosition(std::uint64_t position) override;

private:
    std::size_t transferOut(const char* from, std::size_t count) override;
    std::size_t position() const { return m_data.size() - m_writable; }
    void makeRoom(std::size_t position, std::size_t size);

    std::vector<char> m_data; // zero behind what was written
    std::size_t m_start = 0;  // the position when it was last set
    std::size_t m_size = 0;   // the size then
};

} // namespace GI
