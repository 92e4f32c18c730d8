/*
 * Turns memory into blocks that describe themselves and back again, and computes check sums. The
 * reverse calls check a block's header before they fill a result: compress pairs with decompress
 * through the header of lzss, encrypt with decrypt through ScrambledHeader. Each result is a new
 * buffer from allocate, so the input is left unchanged.
 */
#include "bedrock/ArchiveFormat.h"
#include "bedrock/File.h"
#include "bedrock/Lzss.h"
#include "bedrock/Random.h"

#include <cstring>

// The part of R_File that knows no files: check sums, and blocks that carry their own header.

namespace {

// Stays unscrambled in front of the data, because decrypt needs the seed before it can read
// anything else. For 10 bytes of data, size is 10 and blockSize 26.
struct ScrambledHeader {
    char tag[4] = {'Z', 'C', '-', '>'};
    std::uint32_t size = 0;
    std::uint32_t blockSize = 0; // with this header
    std::uint32_t seed = 0;
};
static_assert(sizeof(ScrambledHeader) == 16);

std::span<const std::uint8_t> bytes(const void* data, std::size_t size) {
    return {static_cast<const std::uint8_t*>(data), size};
}

} // namespace

unsigned R_File::CRC32(const void* data, unsigned length) { return zas::crc32(bytes(data, length)); }

char* R_File::compress(const char*, const void* data, unsigned size) {
    std::vector<std::uint8_t> block = lzss::compressBlock(bytes(data, size));
    // Empty input becomes a default header alone, so an empty block at the check below means that
    // compression failed.
    if (size == 0) {
        const lzss::BlockHeader header;
        const auto nothing = bytes(&header, sizeof header);
        block.assign(nothing.begin(), nothing.end());
    }
    // What grew past the sizes that a header can tell.
    if (block.empty()) R_throw<R_MemoryException_Allocation>();
    char* result = allocate(block.size());
    std::memcpy(result, block.data(), block.size());
    return result;
}

char* R_File::decompress(const char*, const char* block, unsigned blockSize) {
    // Without a length from the caller, the header's payload size has to stand in for it.
    if (blockSize == WholeFile) {
        lzss::BlockHeader header;
        std::memcpy(&header, block, sizeof header);
        blockSize = header.payloadSize + sizeof header;
    }
    const auto stored = bytes(block, blockSize);
    const std::optional<std::uint32_t> size = lzss::blockSize(stored);
    if (!size) R_throw<R_FileException_FileCorrupted>("(compressed block)");
    char* result = allocate(*size);
    // The result is a plain pointer, so it must be freed before the throw.
    if (!lzss::decompressBlock(stored, {reinterpret_cast<std::uint8_t*>(result), *size})) {
        free(result);
        R_throw<R_FileException_FileCorrupted>("(compressed block)");
    }
    return result;
}

char* R_File::encrypt(const char*, const void* data, unsigned size) {
    ScrambledHeader header;
    header.size = size;
    header.blockSize = size + sizeof header;
    header.seed = 1 + R_rand();
    char* block = allocate(std::size_t(size) + sizeof header);
    std::memcpy(block, &header, sizeof header);
    std::memcpy(block + sizeof header, data, size);
    zas::scramble({reinterpret_cast<std::uint8_t*>(block) + sizeof header, size}, header.seed);
    return block;
}

char* R_File::decrypt(const char*, const char* block, unsigned blockSize) {
    ScrambledHeader header;
    const bool whole = blockSize >= sizeof header;
    if (whole) std::memcpy(&header, block, sizeof header);
    // The header is looked at only if it fits. Bytes after the block are tolerated: with size 10
    // and blockSize 26, a buffer of 30 passes and one of 20 is refused.
    if (!whole || std::memcmp(header.tag, ScrambledHeader().tag, sizeof header.tag) != 0 ||
        header.blockSize != header.size + sizeof header || header.blockSize > blockSize)
        R_throw<R_FileException_FileCorrupted>("(scrambled block)");
    char* result = allocate(header.size);
    std::memcpy(result, block + sizeof header, header.size);
    zas::unscramble({reinterpret_cast<std::uint8_t*>(result), header.size}, header.seed);
    return result;
}
