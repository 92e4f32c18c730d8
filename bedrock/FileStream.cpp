/*
 * Reads files through light stream objects, each with a range and a position, over one Shared that
 * owns the open file, its buffer and the decoder. R_FileStream::read cuts the count to the range
 * and hands over to Shared::read, which copies stored bytes or decodes compressed ones. Both ways
 * fetch through bytesAt, which refills the buffer when the wanted bytes are not in it. Streams on
 * one Shared may take turns, but nothing here locks, so they must not read at the same time.
 */
#include "bedrock/FileStream.h"

#include "bedrock/File.h"
#include "bedrock/Lzss.h"
#include "bedrock/StoredFile.h"

#include <algorithm>
#include <cstring>
#include <optional>

// The open file, the piece of it that was read last, and how far a compressed one is decoded.
class R_FileStream::Shared {
public:
    explicit Shared(const char* fileName);
    Shared(const Shared&) = delete;
    Shared& operator=(const Shared&) = delete;

    const R_String& name() const { return m_name; }
    std::uint32_t size() const { return m_file.size; }
    bool isCompressed() const { return m_decoder.has_value(); }
    // Keeps the disk's answer: if it is false, large reads may still go straight to the caller's
    // memory.
    void bypassCache() { m_bypassesCache = m_file.disk.bypassCache(true); }

    void read(std::uint32_t position, std::span<std::uint8_t> out);

private:
    // Reads past the cache start and end at such steps; the others gain from them too.
    struct alignas(4096) Block {
        std::uint8_t bytes[4096];
    };
    static constexpr std::uint32_t maximumBlocks = 64;

    static R_String absolute(const char* name) {
        R_String absolute;
        R_File::relativeToAbsolutePath(absolute, name);
        return absolute;
    }
    std::uint8_t* buffer() const { return reinterpret_cast<std::uint8_t*>(m_buffer.get()); }
    void copy(std::uint64_t position, std::span<std::uint8_t> out);
    void decode(std::span<std::uint8_t> out);
    std::span<const std::uint8_t> bytesAt(std::uint64_t position, std::size_t least);
    void fillBuffer(std::uint64_t position, std::size_t least);

    // The order of these members matters: m_file is opened with m_name, and m_blocks is computed
    // from m_file.
    R_String m_name;
    R_StoredFile m_file;
    bool m_bypassesCache = false;

    std::unique_ptr<Block[], void (*)(Block*)> m_buffer{nullptr, R_deleteArray<Block>};
    // Two more than the full blocks in the stored size, for the partly used ones at both ends:
    // 5000 bytes from offset 4000 touch blocks 0 to 2, and 5000 / 4096 + 2 is 3.
    std::uint32_t m_blocks;
    // The end is exclusive; equal values mean an empty buffer.
    std::uint64_t m_bufferStart = 0, m_bufferEnd = 0; // positions on the disk

    std::optional<lzss::Decoder> m_decoder;
    std::uint64_t m_input = 0, m_inputEnd = 0; // what the decoder has still to read, on the disk
    std::uint32_t m_decoded = 0;
};

R_FileStream::Shared::Shared(const char* fileName)
    : m_name(absolute(fileName)), m_file(R_File::open(m_name)),
      m_blocks(std::min(m_file.storedSize / std::uint32_t(sizeof(Block)) + 2, maximumBlocks)) {
    if (m_file.method == zas::CompressedAndScrambled) {
        // Rare and small: the buffer holds all of the content, and the disk is not asked again.
        m_buffer.reset(R_newArray<Block>(m_file.size / sizeof(Block) + 1));
        m_file.load({buffer(), m_file.size});
        // Positions now count within the buffer instead of the disk. No decoder is set, so these
        // streams can seek and be copied.
        m_file.offset = 0;
        m_bufferEnd = m_file.size;
    } else if (m_file.method == zas::Compressed) {
        lzss::BlockHeader header;
        copy(m_file.offset, {reinterpret_cast<std::uint8_t*>(&header), sizeof header});
        // The stream's end is taken from m_file.size, so a header that tells another size is
        // refused.
        if (header.size != m_file.size || header.payloadSize > m_file.storedSize - sizeof header)
            R_throw<R_FileException_ArchiveCorrupted>(m_file.disk.name().c_str());
        m_input = m_file.offset + sizeof header;
        m_inputEnd = m_input + header.payloadSize;
        m_decoder.emplace();
    }
}

void R_FileStream::Shared::read(std::uint32_t position, std::span<std::uint8_t> out) {
    if (!m_decoder) return copy(m_file.offset + position, out);
    // Assigned streams share the decoder: what one has read the others cannot read again.
    if (position != m_decoded) R_throw<R_FileException_CannotSeekCompressedFileStream>(m_name.c_str());
    decode(out);
}

void R_FileStream::Shared::copy(std::uint64_t position, std::span<std::uint8_t> out) {
    while (!out.empty()) {
        // Buffered bytes are used up first. Of 300000 bytes with 1000 buffered, the remaining
        // 299000 exceed 64 blocks (262144) and go directly to the caller. Past the cache this way
        // is closed, since the caller's position and memory need not fit the block steps.
        const bool buffered = position >= m_bufferStart && position < m_bufferEnd;
        if (!buffered && !m_bypassesCache && out.size() >= maximumBlocks * sizeof(Block)) {
            if (m_file.disk.read(position, out.data(), out.size()) != out.size())
                R_throw<R_FileException_UnableToReadData>(m_name.c_str());
            return;
        }
        const std::span<const std::uint8_t> bytes = bytesAt(position, 1);
        const std::size_t count = std::min(bytes.size(), out.size());
        std::memcpy(out.data(), bytes.data(), count);
        out = out.subspan(count);
        position += count;
    }
}

void R_FileStream::Shared::decode(std::span<std::uint8_t> out) {
    while (!out.empty()) {
        // The decoder takes an item whole or not at all, and the longest has three bytes.
        const std::uint64_t left = m_inputEnd - m_input;
        std::span<const std::uint8_t> in;
        // The buffer holds whole blocks and may run on beyond the payload, hence the cut on the
        // next line.
        if (left) in = bytesAt(m_input, std::min<std::uint64_t>(left, 3));
        in = in.first(std::min<std::uint64_t>(in.size(), left));

        // The decoder moves the front of the input span forward, so the difference in size is what
        // it consumed. A round that neither consumes nor writes would repeat forever and counts as
        // corruption.
        const std::size_t offered = in.size(), written = m_decoder->decode(in, out);
        if (!written && in.size() == offered)
            R_throw<R_FileException_ArchiveCorrupted>(m_file.disk.name().c_str());
        m_input += offered - in.size();
        m_decoded += static_cast<std::uint32_t>(written);
        out = out.subspan(written);
    }
}

// What the buffer holds from a position on, after it was made to hold as many bytes as needed.
std::span<const std::uint8_t> R_FileStream::Shared::bytesAt(std::uint64_t position, std::size_t least) {
    // The returned span is valid only until the next refill, which overwrites the same memory.
    if (position < m_bufferStart || position + least > m_bufferEnd) fillBuffer(position, least);
    return {buffer() + (position - m_bufferStart), m_bufferEnd - position};
}

void R_FileStream::Shared::fillBuffer(std::uint64_t position, std::size_t least) {
    if (!m_buffer) m_buffer.reset(R_newArray<Block>(m_blocks));
    // Rounds down to a block border: 10000 becomes 8192. As there are at least two blocks, three
    // bytes that cross a border still fit.
    m_bufferStart = position - position % sizeof(Block);
    const auto fill = [&] {
        // A short read is normal at the end of the file and fails only if the wanted bytes are
        // missing.
        m_bufferEnd = m_bufferStart + m_file.disk.read(m_bufferStart, buffer(), m_blocks * sizeof(Block));
        return m_bufferEnd >= position + least;
    };
    if (fill()) return;
    // Some disks promise reads past the cache and then want them in other steps.
    if (m_bypassesCache) {
        m_bypassesCache = false;
        m_file.disk.bypassCache(false);
        if (fill()) return;
    }
    // Marks the buffer as empty, so that a later call cannot take leftovers for data.
    m_bufferEnd = m_bufferStart;
    R_throw<R_FileException_UnableToReadData>(m_name.c_str());
}

R_FileStream::R_FileStream(const char* name, int)
    : m_shared(std::make_shared<Shared>(name)), m_end(m_shared->size()) {}

R_FileStream::R_FileStream(const R_FileStream& parent, int offset, int size) : m_shared(parent.m_shared) {
    if (m_shared->isCompressed())
        R_throw<R_FileException_CannotCopyCompressedFileStream>(m_shared->name().c_str());
    m_start = parent.m_start + std::min<std::uint32_t>(std::max(offset, 0), parent.size());
    // A parent range of 100 to 500 with offset 50 and size 1000 gives 150 to 500.
    m_end = size < 0 ? parent.m_end : m_start + std::min<std::uint32_t>(size, parent.m_end - m_start);
    // Only a part with both values given starts at its beginning; a plain copy goes on where the
    // parent stands.
    m_position = offset >= 0 && size >= 0 ? m_start : std::clamp(parent.m_position, m_start, m_end);
}

const char* R_FileStream::getName() const { return m_shared->name().c_str(); }

int R_FileStream::seek(int offset, SeekMode mode) {
    if (m_shared->isCompressed())
        R_throw<R_FileException_CannotSeekCompressedFileStream>(m_shared->name().c_str());
    // Signed 64 bits let the sum fall below zero or past the end before it is clamped. In a range
    // of 100 to 500, 50 from the end gives 450.
    std::int64_t position = m_position;
    if (mode == SeekAbsolute) position = std::int64_t(m_start) + offset;
    if (mode == SeekRelative) position += offset;
    if (mode == SeekFromEnd) position = std::int64_t(m_end) - offset;
    m_position = static_cast<std::uint32_t>(std::clamp<std::int64_t>(position, m_start, m_end));
    return 0;
}

unsigned R_FileStream::read(void* buffer, unsigned count) {
    // Cannot wrap, because the constructors and seek keep m_position at or below m_end.
    count = std::min(count, m_end - m_position);
    m_shared->read(m_position, {static_cast<std::uint8_t*>(buffer), count});
    // Moves only after the read succeeded; an exception leaves the position as it was.
    m_position += count;
    return count;
}

R_UnbufferedFileStream::R_UnbufferedFileStream(const char* name, int flag) : R_FileStream(name, flag) {
    // Set on the shared file, so it holds for every stream that shares it, and sub-streams need
    // not ask again.
    m_shared->bypassCache();
}
