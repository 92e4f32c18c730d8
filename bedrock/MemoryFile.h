#pragma once

#include "bedrock/FileStream.h"
#include "bedrock/Memory.h"
#include "bedrock/String.h"
#include "outside/maths/Matrix2.h"
#include "outside/maths/Matrix3.h"
#include "outside/maths/Matrix4.h"
#include "outside/maths/Matrix4x3.h"
#include "outside/maths/Vector2.h"
#include "outside/maths/Vector3.h"
#include "outside/maths/Vector4.h"
#include "platform/services/Files.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <vector>

static_assert(std::endian::native == std::endian::little, "Values go into the stream as they lie in memory.");

// The format's "long" is 4 bytes wide; the compiler's is 8. Fields that are longs in the format use these.
template <class Integer> struct R_FixedLong {
    Integer value = 0;

    R_FixedLong() = default;
    R_FixedLong(Integer from) : value(from) {}
    operator Integer() const { return value; }
};
using R_Long = R_FixedLong<std::int32_t>;
using R_ULong = R_FixedLong<std::uint32_t>;

// A 16-bit float: 1 sign, 5 exponent and 10 mantissa bits, without zero, denormals, infinity and NaN. A zero
// comes back as 2 to the power -15; what is too large becomes the largest value.
class M_Float16 {
public:
    static constexpr int sm_iSignBit = 1;
    static constexpr int sm_iOldExponentBits = 8, sm_iOldMantissaBits = 23;
    static constexpr int sm_iNewExponentBits = 5, sm_iNewMantissaBits = 10;
    static constexpr float sm_fAbsoluteMaximum = 65536.0f;

    M_Float16() = default;
    M_Float16(float value) {
        const std::uint32_t bits = std::bit_cast<std::uint32_t>(value);
        const int exponent = int(bits >> sm_iOldMantissaBits & 0xFF) - sm_iBiasDifference;
        const std::uint32_t rest = std::max(exponent, 0) << sm_iNewMantissaBits |
                                   (bits >> (sm_iOldMantissaBits - sm_iNewMantissaBits) & 0x3FF);
        m_bits = static_cast<std::uint16_t>(bits >> 31 << 15 | std::min(rest, 0x7FFFu));
    }
    operator float() const {
        const std::uint32_t exponent = (m_bits >> sm_iNewMantissaBits & 0x1F) + sm_iBiasDifference;
        return std::bit_cast<float>(std::uint32_t(m_bits >> 15) << 31 | exponent << sm_iOldMantissaBits |
                                    (m_bits & 0x3FFu) << (sm_iOldMantissaBits - sm_iNewMantissaBits));
    }

    static float getAbsoluteMaximumValue() { return sm_fAbsoluteMaximum; }

private:
    static constexpr int sm_iBiasDifference = 112;

    std::uint16_t m_bits = 0;
};

// The binary stream in which every tool format is written: typed values, each behind a one-byte tag that the
// reader checks, and nested chunks with an identifier, a version and a size.
//
// A stream lives in memory, writes straight into a file through a window, or reads from one. Writing into a
// file goes beside the target: destruct() puts the finished file in place and throws when anything failed,
// while a stream that dies with an exception under way leaves the old file alone.
class R_MemoryFile {
public:
    enum BasicType : std::uint8_t {
        TypeLong = 0,
        TypeUnsignedLong = 1,
        TypeInt = 2,
        TypeUnsignedInt = 3,
        TypeShort = 4,
        TypeUnsignedShort = 5,
        TypeChar = 6,
        TypeSignedChar = 7,
        TypeUnsignedChar = 8,
        TypeFloat = 9,
        TypeDouble = 10,
        TypeChunk = 12,
        TypeString = 13,
        TypeBool = 14,
        TypeUnsignedInt3 = 15,
        TypeUnsignedInt2 = 16,
        TypeUnsignedInt1 = 17,
        TypeInt3 = 18,
        TypeInt2 = 19,
        TypeInt1 = 20,
        TypeVector2 = 21,
        TypeVector3 = 22,
        TypeVector4 = 23,
        TypeMatrix2 = 24,
        TypeMatrix3 = 25,
        TypeMatrix4x3 = 26,
        TypeMatrix4 = 27,
        TypeList = 28,
        TypeSet = 29,
        TypeMap = 31,
        TypePair = 37,
        TypeFloat16 = 38
    };
    enum AccessMethod { DefaultMethod = 0, MemoryMethod = 1, FileMethod = 2 };
    enum SeekMode { SeekAbsolute = 0, SeekRelative = 1, SeekFromEnd = 2 };
    class Chunk;

    // Each constructor has its construct(), which first releases what the stream held.
    R_MemoryFile() = default;
    explicit R_MemoryFile(unsigned capacity) { construct(capacity); }
    R_MemoryFile(unsigned capacity, const char* fileName) { construct(capacity, fileName); }
    R_MemoryFile(const char* fileName, AccessMethod method) { construct(fileName, method); }
    R_MemoryFile(const void* data, unsigned size, bool copy) { construct(data, size, copy); }
    R_MemoryFile(const R_FileStream& stream, int start, int length) { construct(stream, start, length); }
    R_MemoryFile(const R_MemoryFile& other) { construct(other); }
    R_MemoryFile& operator=(const R_MemoryFile&) = delete;
    ~R_MemoryFile() {
        if (m_output) finishOrDiscard();
    }

    void construct(unsigned capacity);
    void construct(unsigned capacity, const char* fileName);
    void construct(const char* fileName, AccessMethod method);
    void construct(const void* data, unsigned size, bool copy);
    void construct(const R_FileStream& stream, int start, int length);
    void construct(const R_MemoryFile& other);
    // Levels and whatever else people have made are on the disk itself before they replace an old file.
    void waitForDisk();
    // For a file-backed writer this is the moment at which the file is complete and replaces the old one.
    void destruct();

    static void setDefaultAccessMethod(AccessMethod method) { sm_defaultMethod = method; }
    static AccessMethod getDefaultAccessMethod() { return sm_defaultMethod; }

    void write(const void* data, unsigned size) {
        if (!size || room() < size) return writeFurther(data, size);
        std::memcpy(m_cursor, data, size);
        m_cursor += size;
    }
    void read(void* data, unsigned size) {
        if (!size || buffered() < size) return readFurther(data, size);
        std::memcpy(data, m_cursor, size);
        m_cursor += size;
    }
    void seek(int offset, SeekMode mode);
    void toRead();
    // The whole content of a stream in memory; null while it is empty and for one that is backed by a file.
    const std::uint8_t* getAddress() const { return m_input || m_output ? nullptr : m_begin; }
    unsigned getPosition() const { return m_windowStart + static_cast<unsigned>(m_cursor - m_begin); }
    unsigned getSize() const { return std::max(m_size, getPosition()); }
    // What is left to read: counts and lengths from a file are checked against it.
    unsigned getRemaining() const { return getSize() - getPosition(); }

    void setFilename(const char* name);
    const char* getFilename() const { return m_name ? m_name->c_str() : ""; }

    // For streams in memory. Non-zero on success.
    int save() const { return save(getFilename()); }
    int save(const char* name) const;
    int append() const { return append(getFilename()); }
    int append(const char* name) const;

    void enableTags(bool enable) { m_tags = enable; }
    void disableTags() { enableTags(false); }
    bool areTagsEnabled() const { return m_tags; }

    // One tag byte when tags are on. Records write their own collections behind TypeList, TypeSet, TypeMap.
    void writeTag(BasicType type) {
        if (m_tags) write(&type, 1);
    }
    void readTag(BasicType type);
    // An element count as the collections store it.
    void writeCount(std::size_t count) {
        if (count > 0x7FFFFFFF) throwTooLarge();
        writeInteger(static_cast<int>(count));
    }
    // A count refused when what is left cannot hold as many records of that size. Formats store them as other
    // numbers too.
    template <class Number = int> unsigned readCount(unsigned smallestRecord = 1);
    void writeText(const char* text, std::size_t length) {
        if (!m_tags || length > 127 || room() < std::ptrdiff_t(3 + length))
            return writeLongText(text, length);
        const std::uint8_t start[] = {TypeString, TypeInt1, static_cast<std::uint8_t>(length)};
        std::uint8_t* const to = m_cursor;
        std::memcpy(to, start, 3);
        std::memcpy(to + 3, text, length);
        m_cursor = to + 3 + length;
    }
    unsigned readTextLength(); // that many characters follow

    // What the operators of MemoryFileValues.h stand on: a value of fixed size behind its tag, and the
    // integers, which take as few bytes as hold the value when tags are on.
    void writeTagged(BasicType type, const void* data, unsigned size) {
        if (!m_tags || room() <= size) return writeTaggedFurther(type, data, size);
        std::uint8_t* const to = m_cursor;
        *to = type;
        std::memcpy(to + 1, data, size);
        m_cursor = to + 1 + size;
    }
    void readTagged(BasicType type, void* data, unsigned size) {
        const std::uint8_t* const from = m_cursor;
        if (!m_tags || buffered() <= size || *from != type) return readTaggedFurther(type, data, size);
        std::memcpy(data, from + 1, size);
        m_cursor += 1 + size;
    }
    void writeInteger(int value) {
        const std::uint32_t sign = value >> 31, magnitude = (value ^ sign) - sign;
        // The sign takes a bit of its own, and -128 is stored in two bytes like 128.
        const unsigned bytes = std::min<unsigned>((std::bit_width(magnitude | 1) + 8) / 8, 4);
        writeCompact(value, bytes, TypeInt, TypeInt1);
    }
    void writeInteger(unsigned value) {
        const unsigned bytes = (std::bit_width(value | 1) + 7) / 8;
        writeCompact(value, bytes, TypeUnsignedInt, TypeUnsignedInt1);
    }
    void readInteger(int& value) { readCompact(value, TypeInt, TypeInt3); }
    void readInteger(unsigned& value) { readCompact(value, TypeUnsignedInt, TypeUnsignedInt3); }

    void createChunk(unsigned id, unsigned version);
    void closeChunk();
    // How a record is read: opens the chunk that follows and moves this stream behind it.
    Chunk takeChunk();
    // The identifier is not compared: callers ask getID(). The stream stays at the chunk until skipChunk().
    void openChunk(Chunk& chunk, unsigned id);
    Chunk openChunk(unsigned id);
    // Leaves the chunk invalid when none follows.
    void peekChunk(Chunk& chunk);
    Chunk peekChunk();
    void skipChunk();

    [[noreturn]] void throwDataError() const;

private:
    struct FreeBlock {
        void operator()(std::uint8_t* block) const {
            std::free(block);
            R_Memory::countDelete();
        }
    };
    using Block = std::unique_ptr<std::uint8_t, FreeBlock>;
    struct Input {
        R_FileStream stream;
        Block window;
    };
    struct Output {
        platform::ReplacingFile file;
        int exceptions; // that were under way when the stream was made
    };
    struct ChunkHeader {
        std::uint32_t id, version, size;
    };

    static Block allocate(std::size_t size);
    static std::shared_ptr<Input> openInput(const R_FileStream& stream, unsigned size);

    // Bytes that the fast paths may put or take at the cursor; at most 0 where they may not.
    std::ptrdiff_t room() const { return m_writeEnd - m_cursor; }
    std::ptrdiff_t buffered() const { return m_readEnd - m_cursor; }

    void writeCompact(std::uint32_t value, unsigned bytes, BasicType full, BasicType oneByte) {
        const auto type = static_cast<BasicType>(bytes == 4 ? unsigned(full) : oneByte + 1 - bytes);
        if (!m_tags || room() < 5) return writeCompactFurther(type, value, bytes);
        // Always all four bytes, without a branch on the width: nothing lies behind the cursor yet.
        std::uint8_t* const to = m_cursor;
        *to = type;
        std::memcpy(to + 1, &value, 4);
        m_cursor = to + 1 + bytes;
    }
    // How many of an integer's four bytes its tag leaves out; 4 for the tag of something else.
    static unsigned missingBytes(unsigned type, BasicType full, BasicType threeBytes) {
        return type == full ? 0 : std::min(type - threeBytes, 3u) + 1;
    }
    template <class Integer> void readCompact(Integer& value, BasicType full, BasicType threeBytes) {
        const std::uint8_t* const from = m_cursor;
        if (!m_tags || buffered() < 5) return readCompactFurther(value, full, threeBytes);
        const unsigned missing = missingBytes(*from, full, threeBytes);
        if (missing > 3) return readCompactFurther(value, full, threeBytes);
        Integer bits;
        std::memcpy(&bits, from + 1, 4);
        value = bits << 8 * missing >> 8 * missing; // which extends the sign of an int
        m_cursor += 5 - missing;
    }

    // Where the fast paths end: the buffer does not reach, tags are off, or the data is not what it should
    // be.
    void writeFurther(const void* data, unsigned size);
    void writeTaggedFurther(BasicType type, const void* data, unsigned size);
    void writeLongText(const char* text, std::size_t length);
    void writeCompactFurther(BasicType type, std::uint32_t value, unsigned bytes);
    void readFurther(void* data, unsigned size);
    void readTaggedFurther(BasicType type, void* data, unsigned size);
    template <class Integer> void readCompactFurther(Integer& value, BasicType full, BasicType threeBytes);

    void grow(std::uint64_t size);
    void flush();
    void finishOrDiscard();
    [[noreturn]] void throwTooLarge() const;
    [[noreturn]] void throwWriteError(const std::string& reason) const;
    void require(unsigned size);
    void readInput(std::uint32_t position, void* data, unsigned size);

    void moveTo(std::uint32_t position);
    void setWindow(std::uint8_t* begin, std::uint32_t start, std::size_t readable, std::size_t writable);
    bool atChunk();
    ChunkHeader chunkHeader();
    void enterChunk(Chunk& chunk);

    static AccessMethod sm_defaultMethod;

    // The buffered part of the stream: all of it in memory, a window over a file. Writing takes the fast path
    // only at the end of the data, reading only before it, so one of the two limits always lies at m_begin.
    std::uint8_t* m_begin = nullptr;
    std::uint8_t* m_cursor = nullptr;
    std::uint8_t* m_readEnd = nullptr;
    std::uint8_t* m_writeEnd = nullptr;
    std::uint32_t m_windowStart = 0; // the position of m_begin
    std::uint32_t m_size = 0;        // while writing at the end, the position is the size
    std::uint32_t m_capacity = 0;    // of m_block, or of the first one
    std::uint32_t m_inputStart = 0;  // of this stream within m_input
    bool m_tags = true;

    Block m_block; // null for a view of somebody else's memory
    std::shared_ptr<Input> m_input;
    std::unique_ptr<Output> m_output;
    std::shared_ptr<const R_String> m_name; // chunks report the file that they come from
    std::vector<std::uint32_t, R_Allocator<std::uint32_t>> m_openChunks;
};

// The content of a chunk that was opened for reading. It views its parent's data and must not outlive it.
class R_MemoryFile::Chunk : public R_MemoryFile {
public:
    unsigned getID() const { return m_id; }
    unsigned getVersion() const { return m_version; }
    bool isValid() const { return m_valid; }
    R_MemoryFile& getMemoryFile() { return *this; }

private:
    friend class R_MemoryFile;

    unsigned m_id = 0, m_version = 0;
    bool m_valid = false;
};

class R_MemoryFileException : public R_Exception {
protected:
    R_MemoryFileException() = default;
};

class R_MemoryFileException_SeekOutOfRange : public R_MemoryFileException {
public:
    explicit R_MemoryFileException_SeekOutOfRange(const char* fileName);
};
class R_MemoryFileException_Overreading : public R_MemoryFileException {
public:
    explicit R_MemoryFileException_Overreading(const char* fileName);
};
class R_MemoryFileException_DataError : public R_MemoryFileException {
public:
    explicit R_MemoryFileException_DataError(const char* fileName);
};
class R_MemoryFileException_UnableToOpenFileForWrite : public R_MemoryFileException {
public:
    explicit R_MemoryFileException_UnableToOpenFileForWrite(const char* fileName);
};
// Thrown by a file-backed writer, at the latest by its destruct(); the old file is still there. Also by any
// stream that would outgrow the 32 bits of its positions.
class R_MemoryFileException_UnableToWrite : public R_MemoryFileException {
public:
    R_MemoryFileException_UnableToWrite(const char* fileName, const char* reason);
};

// Typed values: int, unsigned, short, char, float, double, bool, R_Long, the float vectors and matrices,
// M_Float16, strings and the standard collections. See MemoryFileValues.h.
#include "bedrock/MemoryFileValues.h"
