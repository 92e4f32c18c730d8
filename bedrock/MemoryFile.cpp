/*
 * Moves typed data and nested chunks between callers and one buffer, which is the whole stream in
 * memory or a window over a file. The inline fast paths work between the cursor and two limits;
 * when these do not suffice, control comes here to grow the block, flush the window or refill it,
 * and the limits are set again. Position is the window's start plus the cursor's offset, so each
 * step that replaces the window must work out the position first. Chunks opened for reading share
 * their parent's bytes and input, while chunks being written are kept on a stack of start
 * positions until their sizes are filled in.
 */
#include "bedrock/MemoryFile.h"

#include "bedrock/Assert.h"
#include "bedrock/File.h"
#include "bedrock/System.h"
#include "platform/services/DiskPath.h"

#include <exception>
#include <limits>

namespace {

// Files from this size on can be read through a window of this size.
constexpr unsigned WindowSize = 0x40000;
// Tag, identifier, version and size. The tag stands there with tags off too, since the size counts it.
constexpr unsigned ChunkHeaderSize = 13, ChunkSizeOffset = 9;
// Held in 64 bits so that sums and doublings can be compared with it before they are cut to the 32
// bits of a position.
constexpr std::uint64_t LargestStream = std::numeric_limits<std::uint32_t>::max();

} // namespace

R_MemoryFile::AccessMethod R_MemoryFile::sm_defaultMethod = R_MemoryFile::MemoryMethod;

// Life

void R_MemoryFile::construct(unsigned capacity) {
    destruct();
    // Nothing is allocated yet. The first write finds no block and goes to grow(), which starts
    // from this capacity or from 16 bytes, whichever is more.
    m_capacity = capacity;
}

void R_MemoryFile::construct(unsigned capacity, const char* fileName) {
    const std::shared_ptr<const R_String> held = m_name; // the new name may be the old one
    destruct();
    // The writer is kept in a local until the file is open and the buffer allocated. If either
    // step throws, m_output is still null and the destructor has no half-made file to finish.
    auto output = std::make_unique<Output>();
    output->exceptions = std::uncaught_exceptions();
    if (!output->file.open(fileName)) R_throw<R_MemoryFileException_UnableToOpenFileForWrite>(fileName);
    setFilename(fileName);
    m_block = allocate(capacity);
    m_capacity = capacity;
    m_output = std::move(output);
    setWindow(m_block.get(), 0, 0, capacity);
}

void R_MemoryFile::construct(const char* fileName, AccessMethod method) {
    const std::shared_ptr<const R_String> held = m_name;
    destruct();
    if (method == DefaultMethod) method = sm_defaultMethod;
    const unsigned size = File->size(fileName);
    // What an archive holds compressed or scrambled comes out right only as a whole.
    if (method == FileMethod && size >= WindowSize && File->getMethod(fileName) == 3) {
        construct(R_FileStream(fileName), 0, -1);
    } else {
        // Loaded into a local block first: should loading throw, the stream stays empty instead of
        // claiming bytes that were never filled in.
        Block block = allocate(size);
        if (size) File->load(reinterpret_cast<char*>(block.get()), fileName, size);
        m_block = std::move(block);
        m_capacity = m_size = size;
        setWindow(m_block.get(), 0, size, 0);
    }
    setFilename(fileName);
}

void R_MemoryFile::construct(const void* data, unsigned size, bool copy) {
    destruct();
    if (copy) {
        m_block = allocate(size);
        m_capacity = size;
        if (size) std::memcpy(m_block.get(), data, size);
    }
    m_size = size;
    // The limits keep writes off a view: the first one makes a copy.
    setWindow(copy ? m_block.get() : static_cast<std::uint8_t*>(const_cast<void*>(data)), 0, size, 0);
}

void R_MemoryFile::construct(const R_FileStream& stream, int start, int length) {
    destruct();
    const R_FileStream part(stream, start, length);
    m_input = openInput(part, part.size());
    m_size = part.size();
    setFilename(part.getName());
    // The window starts out empty, so opening reads no content. The first read finds nothing
    // buffered and has require() fill it.
    setWindow(m_input->window.get(), 0, 0, 0);
}

void R_MemoryFile::construct(const R_MemoryFile& other) {
    if (&other == this) return;
    destruct();
    if (other.m_output) return R_ILLEGAL_CALL(); // two writers of one file
    // Taken through getSize(), because m_size lags behind while the other stream is being written
    // at its end.
    m_size = other.getSize();
    m_capacity = other.m_capacity;
    m_tags = other.m_tags;
    m_input = other.m_input;
    m_inputStart = other.m_inputStart;
    m_name = other.m_name;
    m_openChunks = other.m_openChunks;
    // A stream that owns its block gets a block of its own. Views and file readers share the bytes
    // instead, so a copied view depends on the same memory as the original. moveTo() then opens
    // the right limit for the copied position.
    if (other.m_block) {
        m_block = allocate(m_capacity);
        if (m_size) std::memcpy(m_block.get(), other.m_begin, m_size);
        setWindow(m_block.get(), 0, 0, 0);
        moveTo(other.getPosition());
    } else {
        setWindow(other.m_begin, other.m_windowStart, other.m_readEnd - other.m_begin, 0);
        m_cursor = other.m_cursor;
    }
}

void R_MemoryFile::waitForDisk() {
    if (!m_output) return;
    // Bytes still in the window have to reach the file before the wait, or they would not be
    // covered by it.
    flush();
    if (!m_output->file.waitForDisk()) throwWriteError(platform::lastError());
}

void R_MemoryFile::destruct() {
    // Everything is let go first, so that the stream can be used again even when finishing the file fails.
    const std::unique_ptr<Output> output = std::move(m_output);
    const Block block = std::move(m_block);
    const std::shared_ptr<const R_String> name = std::move(m_name);
    // Has to be measured before setWindow() clears the pointers; these are the bytes written since
    // the last flush.
    const std::size_t pending = m_cursor - m_begin;
    m_input.reset();
    m_openChunks.clear();
    m_size = m_capacity = m_inputStart = 0;
    m_tags = true;
    setWindow(nullptr, 0, 0, 0);

    // A failed write skips commit(), so an incomplete file does not replace the old one, and the
    // error reported is that of the step that failed.
    if (output && !(output->file.write(block.get(), pending) && output->file.commit()))
        R_throw<R_MemoryFileException_UnableToWrite>(name->c_str(), platform::lastError().c_str());
}

void R_MemoryFile::finishOrDiscard() {
    // An exception on its way out means that the rest of the file was never written: the old one stays.
    if (std::uncaught_exceptions() > m_output->exceptions) return;
    // This runs in the destructor, which must not let an exception out, so a failure is only
    // logged. Callers that have to know whether the file was finished call destruct() themselves.
    try {
        destruct();
    } catch (const R_Exception* failure) {
        Sys->verbose("%s\n", failure->getErrorMessage());
    }
}

void R_MemoryFile::setFilename(const char* name) {
    m_name = std::allocate_shared<const R_String>(R_Allocator<R_String>(), name);
}

int R_MemoryFile::save(const char* name) const {
    return m_input || m_output ? 0 : File->save(name, m_begin, getSize());
}

int R_MemoryFile::append(const char* name) const {
    return m_input || m_output ? 0 : File->append(name, m_begin, getSize());
}

// Position and buffer

R_MemoryFile::Block R_MemoryFile::allocate(std::size_t size) {
    // At least one byte is requested, so null can only mean exhaustion and a non-null m_block
    // marks ownership even of an empty stream. The block comes from malloc because grow() passes
    // it to realloc.
    Block block(static_cast<std::uint8_t*>(std::malloc(std::max<std::size_t>(size, 1))));
    if (!block) R_throw<R_MemoryException_Allocation>();
    R_Memory::countNew();
    return block;
}

void R_MemoryFile::setWindow(std::uint8_t* begin, std::uint32_t start, std::size_t readable,
                             std::size_t writable) {
    m_begin = m_cursor = begin;
    m_windowStart = start;
    m_readEnd = begin + readable;
    m_writeEnd = begin + writable;
}

void R_MemoryFile::seek(int offset, SeekMode mode) {
    // Worked out in 64 bits, so that a negative result is seen instead of wrapping. From the end
    // the offset counts backwards: with 100 bytes, an offset of 10 leads to position 90. The end
    // itself is a valid position.
    std::int64_t position = getPosition();
    if (mode == SeekAbsolute) position = offset;
    if (mode == SeekRelative) position += offset;
    if (mode == SeekFromEnd) position = std::int64_t(getSize()) - offset;
    if (position < 0 || position > getSize()) R_throw<R_MemoryFileException_SeekOutOfRange>(getFilename());
    moveTo(static_cast<std::uint32_t>(position));
}

void R_MemoryFile::toRead() {
    // The file is finished and put in place by the destruct() inside construct(), and only then
    // opened again for reading. The name passed here belongs to this stream, which is why
    // construct() holds on to it.
    if (m_output) construct(getFilename(), FileMethod);
    moveTo(0);
}

void R_MemoryFile::moveTo(std::uint32_t position) {
    // Has to come first: after writing at the end only the cursor knows the size, and moving it
    // back would lose the new bytes from the count.
    m_size = getSize();
    if (m_output) {
        flush();
        if (!m_output->file.seek(position)) throwWriteError(platform::lastError());
        setWindow(m_begin, position, 0, std::min<std::uint64_t>(m_capacity, LargestStream - position));
    } else if (m_input) {
        // Unsigned on purpose: a position before the window wraps to a huge offset and fails the
        // same test as one behind it. With a window from 100, position 10 gives 4294967206. A miss
        // only empties the window; the next read fills it.
        const std::uint32_t offset = position - m_windowStart;
        if (offset <= m_readEnd - m_begin)
            m_cursor = m_begin + offset;
        else
            setWindow(m_begin, position, 0, 0);
    } else {
        // At the end of an owned block only the write limit is opened, anywhere else only the read
        // limit. Overwriting in the middle therefore goes through writeFurther(), which comes back
        // here to keep the size right.
        const bool appends = m_block && position == m_size;
        setWindow(m_begin, 0, appends ? 0 : m_size, appends ? m_capacity : 0);
        m_cursor = m_begin + position;
    }
}

// Writing

void R_MemoryFile::writeFurther(const void* data, unsigned size) {
    if (!size) return;
    const std::uint64_t end = std::uint64_t(getPosition()) + size;
    if (end > LargestStream) throwTooLarge();
    if (m_input) throwWriteError("it is open for reading");
    if (m_output) {
        if (room() < size) flush();
        // Data that does not fit even into an emptied window goes straight to the file. The cursor
        // is at the window's start after the flush, so moving the start alone moves the position.
        if (room() < size) {
            if (!m_output->file.write(data, size)) throwWriteError(platform::lastError());
            m_windowStart += size;
            return flush(); // cuts the window to what the stream may still take
        }
    } else if (!m_block || end > m_capacity) {
        grow(end);
    }
    std::memcpy(m_cursor, data, size);
    m_cursor += size;
    // Sets the limits anew. With 100 bytes, writing 10 at position 40 leaves the size at 100 and
    // the stream readable; writing 10 at 95 makes it 105 and opens the end for appending.
    if (!m_output) moveTo(static_cast<std::uint32_t>(end));
}

void R_MemoryFile::writeTaggedFurther(BasicType type, const void* data, unsigned size) {
    writeTag(type);
    write(data, size);
}

void R_MemoryFile::writeCompactFurther(BasicType type, std::uint32_t value, unsigned bytes) {
    // The tag is what tells the reader how many bytes follow. Without tags the full four bytes are
    // written, as readCompactFurther() expects.
    if (m_tags)
        writeTaggedFurther(type, &value, bytes);
    else
        write(&value, 4);
}

void R_MemoryFile::writeLongText(const char* text, std::size_t length) {
    writeTag(TypeString);
    // Refuses lengths above the largest int, so the narrowing below loses nothing.
    writeCount(length);
    write(text, static_cast<unsigned>(length));
}

void R_MemoryFile::grow(std::uint64_t size) {
    const std::uint32_t position = getPosition(), filled = getSize();
    // Doubling keeps the number of moves small: from 16 bytes, a need of 50 leads to 32 and then
    // 64. The 64-bit type lets the last doubling pass 4 GB before it is cut back.
    std::uint64_t capacity = std::max(m_capacity, 16u);
    while (capacity < std::max<std::uint64_t>(size, filled)) capacity *= 2;
    capacity = std::min(capacity, LargestStream);

    if (m_block) {
        // The system moves the pages of a large block, where a new one would have to be copied into.
        void* const block = std::realloc(m_block.get(), capacity);
        if (!block) R_throw<R_MemoryException_Allocation>();
        // On success realloc has already dealt with the old block, so ownership is given up
        // without freeing it. On failure the old block is still valid and still owned, which is
        // why this comes after the check. The counters do not change, as one block remains.
        static_cast<void>(m_block.release());
        m_block.reset(static_cast<std::uint8_t*>(block));
    } else {
        m_block = allocate(capacity);
        // Reached on the first write to an empty stream or to a view, whose bytes are copied so
        // that the memory of its owner stays unchanged.
        if (filled) std::memcpy(m_block.get(), m_begin, filled);
    }
    m_capacity = static_cast<std::uint32_t>(capacity);
    // The read and write limits still refer to the old memory here. writeFurther(), the caller,
    // sets them through moveTo() once the data is in.
    m_begin = m_block.get();
    m_cursor = m_begin + position;
}

void R_MemoryFile::flush() {
    const std::uint32_t pending = static_cast<std::uint32_t>(m_cursor - m_begin), position = getPosition();
    if (pending && !m_output->file.write(m_begin, pending)) throwWriteError(platform::lastError());
    // The window restarts at the current position, and its room shrinks near the largest size: at
    // position 4294967000 only 295 bytes may still be buffered, whatever the capacity.
    setWindow(m_begin, position, 0, std::min<std::uint64_t>(m_capacity, LargestStream - position));
}

void R_MemoryFile::throwTooLarge() const { throwWriteError("a stream holds 4 GB at most"); }

void R_MemoryFile::throwWriteError(const std::string& reason) const {
    R_throw<R_MemoryFileException_UnableToWrite>(getFilename(), reason.c_str());
}

// Reading

void R_MemoryFile::readFurther(void* data, unsigned size) {
    if (!size) return;
    // Smaller reads go through the window. Larger ones are read straight into the caller's memory,
    // and a request beyond the end is left to require(), which throws before anything is copied.
    if (size < WindowSize || size > getRemaining()) {
        require(size);
        std::memcpy(data, m_cursor, size);
        m_cursor += size;
    } else {
        const std::uint32_t position = getPosition();
        readInput(position, data, size);
        moveTo(position + size);
    }
}

void R_MemoryFile::readTag(BasicType type) {
    if (!m_tags) return;
    BasicType found;
    read(&found, 1);
    if (found != type) throwDataError();
}

void R_MemoryFile::readTaggedFurther(BasicType type, void* data, unsigned size) {
    readTag(type);
    read(data, size);
}

template <class Integer>
void R_MemoryFile::readCompactFurther(Integer& value, BasicType full, BasicType threeBytes) {
    std::uint8_t type = full;
    if (m_tags) read(&type, 1);
    // With tags off the type stays the full one, so four bytes are read. A one-byte int gives 3
    // missing: FE is shifted up to FE000000 and back down, which yields -2 for an int and would
    // yield 254 for an unsigned. A foreign tag gives 4 and is refused.
    const unsigned missing = missingBytes(type, full, threeBytes);
    if (missing > 3) throwDataError();
    Integer bits = 0;
    read(&bits, 4 - missing);
    value = bits << 8 * missing >> 8 * missing;
}
// The inline readers in the header call this template for these two types, and its body is visible
// only here, so both have to be instantiated for other sources to link.
template void R_MemoryFile::readCompactFurther(int&, BasicType, BasicType);
template void R_MemoryFile::readCompactFurther(unsigned&, BasicType, BasicType);

unsigned R_MemoryFile::readTextLength() {
    readTag(TypeString);
    int length;
    readInteger(length);
    if (length < 1) return 0;
    // Checked before the caller sees the length, so a damaged count cannot make it reserve more
    // than the stream could supply. Negative lengths count as empty text.
    if (static_cast<unsigned>(length) > getRemaining())
        R_throw<R_MemoryFileException_Overreading>(getFilename());
    return length;
}

// Sees to it that the next bytes lie in the buffer, fewer than WindowSize of them.
void R_MemoryFile::require(unsigned size) {
    if (size <= buffered()) return;
    if (size > getRemaining() || !m_input) R_throw<R_MemoryFileException_Overreading>(getFilename());
    const std::uint32_t position = getPosition();
    // A chunk and the stream that it came from share a window until one of them moves on.
    if (m_input.use_count() > 1) m_input = openInput(m_input->stream, m_size);
    // The window is declared empty until the read has succeeded, so a failed read leaves the
    // position intact and no stale bytes readable. What is loaded covers the request, since that
    // is below WindowSize and within what remains.
    setWindow(m_input->window.get(), position, 0, 0);
    const unsigned count = std::min(m_size - position, WindowSize);
    readInput(position, m_begin, count);
    m_readEnd = m_begin + count;
}

std::shared_ptr<R_MemoryFile::Input> R_MemoryFile::openInput(const R_FileStream& stream, unsigned size) {
    return std::allocate_shared<Input>(R_Allocator<Input>(), stream, allocate(std::min(size, WindowSize)));
}

void R_MemoryFile::readInput(std::uint32_t position, void* data, unsigned size) {
    R_FileStream& stream = m_input->stream;
    // Offsets are ints: the second half of a very large file is reached from its end.
    const std::uint32_t offset = m_inputStart + position;
    if (offset <= 0x7FFFFFFF)
        stream.seek(static_cast<int>(offset), R_FileStream::SeekAbsolute);
    else
        stream.seek(static_cast<int>(stream.size() - offset), R_FileStream::SeekFromEnd);
    if (stream.read(data, size) != size) R_throw<R_MemoryFileException_Overreading>(getFilename());
}

void R_MemoryFile::throwDataError() const { R_throw<R_MemoryFileException_DataError>(getFilename()); }

// Chunks

void R_MemoryFile::createChunk(unsigned id, unsigned version) {
    // The size goes in as 0 and is filled in by closeChunk(), which finds it through the start
    // noted here. Each chunk created needs its own closeChunk(), innermost first.
    const std::uint32_t start = getPosition(), fields[] = {id, version, 0};
    std::uint8_t header[ChunkHeaderSize] = {TypeChunk};
    std::memcpy(header + 1, fields, sizeof(fields));
    write(header, ChunkHeaderSize);
    m_openChunks.push_back(start);
}

void R_MemoryFile::closeChunk() {
    const std::uint32_t end = getPosition();
    if (m_openChunks.empty() || end < std::uint64_t(m_openChunks.back()) + ChunkHeaderSize)
        return R_ILLEGAL_CALL();
    // The size counts the header too: a chunk at 100 with 50 bytes of content ends at 163, so 63
    // is stored at 109.
    const std::uint32_t start = m_openChunks.back(), field = start + ChunkSizeOffset, size = end - start;
    // If the field is still buffered it is patched in place. Otherwise it has already gone to the
    // file, and the stream moves back, overwrites it and returns to the end so that writing can go
    // on.
    if (field >= m_windowStart) {
        std::memcpy(m_begin + (field - m_windowStart), &size, sizeof(size));
    } else {
        moveTo(field);
        write(&size, sizeof(size));
        moveTo(end);
    }
    m_openChunks.pop_back();
}

// Whether a chunk may follow: there must be more than its tag.
bool R_MemoryFile::atChunk() {
    if (getRemaining() < 2) return false;
    require(1);
    return *m_cursor == TypeChunk;
}

// The header at the position, which stays where it is.
R_MemoryFile::ChunkHeader R_MemoryFile::chunkHeader() {
    require(ChunkHeaderSize);
    ChunkHeader header;
    std::memcpy(&header, m_cursor + 1, sizeof(header));
    // A size below the header's own would wrap when enterChunk() subtracts the header: 5 - 13
    // gives 4294967288. It would also make skipChunk() land inside the header.
    if (header.size < ChunkHeaderSize) throwDataError();
    if (header.size > getRemaining()) R_throw<R_MemoryFileException_Overreading>(getFilename());
    return header;
}

void R_MemoryFile::enterChunk(Chunk& chunk) {
    const ChunkHeader header = chunkHeader();
    std::uint8_t* const begin = m_cursor + ChunkHeaderSize;
    const unsigned size = header.size - ChunkHeaderSize;
    // A chunk may reach beyond the window. At the start of a full one, 262131 bytes of its content
    // are at hand; the rest is loaded later from the shared input, starting at the offset worked
    // out below.
    const std::size_t readable = std::min<std::size_t>(size, m_readEnd - begin);
    const std::uint32_t inputStart = m_inputStart + getPosition() + ChunkHeaderSize;
    const bool tags = m_tags;
    // Taken first, because the chunk may be the one that this stream belongs to.
    std::shared_ptr<Input> input = m_input;
    std::shared_ptr<const R_String> name = m_name;

    chunk.destruct();
    chunk.m_size = size;
    chunk.m_tags = tags;
    chunk.m_input = std::move(input);
    chunk.m_inputStart = inputStart;
    chunk.m_name = std::move(name);
    chunk.setWindow(begin, 0, readable, 0);
    chunk.m_id = header.id;
    chunk.m_version = header.version;
    chunk.m_valid = true;
}

// Unlike peekChunk(), this demands a chunk: another tag is a data error, and the end of the stream
// throws as overreading.
void R_MemoryFile::openChunk(Chunk& chunk, unsigned) {
    require(1);
    if (*m_cursor != TypeChunk) throwDataError();
    enterChunk(chunk);
}

R_MemoryFile::Chunk R_MemoryFile::openChunk(unsigned id) {
    Chunk chunk;
    openChunk(chunk, id);
    return chunk;
}

R_MemoryFile::Chunk R_MemoryFile::takeChunk() {
    Chunk chunk;
    openChunk(chunk, 0);
    // Moving on leaves the opened chunk usable: only this stream's pointers change, and if it
    // needs a refill while the chunk shares the input, require() opens another window.
    skipChunk();
    return chunk;
}

void R_MemoryFile::peekChunk(Chunk& chunk) {
    // Cleared first, so a chunk object used again does not pass for valid when nothing follows or
    // the header is refused.
    chunk.m_valid = false;
    if (atChunk()) enterChunk(chunk);
}

R_MemoryFile::Chunk R_MemoryFile::peekChunk() {
    Chunk chunk;
    peekChunk(chunk);
    return chunk;
}

void R_MemoryFile::skipChunk() {
    // Does nothing where no chunk follows. The size includes the header, so adding it to the
    // chunk's start leads exactly behind the chunk.
    if (atChunk()) moveTo(getPosition() + chunkHeader().size);
}

// Errors

#define NAMED_OR_NOT(CLASS, TEXT)                                                                            \
    CLASS::CLASS(const char* fileName) {                                                                     \
        if (fileName)                                                                                        \
            setError(TEXT "(\"%s\")", platform::shownName(fileName).c_str());                                \
        else                                                                                                 \
            setError(TEXT "(memoryfile not named yet)");                                                     \
    }
// A null name selects the second wording, so these errors can be raised without a name.
NAMED_OR_NOT(R_MemoryFileException_SeekOutOfRange, "R_MemoryFile seek out of range")
NAMED_OR_NOT(R_MemoryFileException_Overreading, "Read of the end of an R_MemoryFile")
NAMED_OR_NOT(R_MemoryFileException_DataError, "Invalid data read from an R_MemoryFile")
#undef NAMED_OR_NOT

R_MemoryFileException_UnableToOpenFileForWrite::R_MemoryFileException_UnableToOpenFileForWrite(
    const char* fileName) {
    setError("R_MemoryFile: Unable to open file (\"%s\") for write", platform::shownName(fileName).c_str());
}

R_MemoryFileException_UnableToWrite::R_MemoryFileException_UnableToWrite(const char* fileName,
                                                                         const char* reason) {
    setError("R_MemoryFile: Unable to write file (\"%s\"): %s", platform::shownName(fileName).c_str(),
             reason);
}
