/*
 * Reads one 700,001-byte content from disk and out of an archive, stored, compressed and
 * scrambled, and compares what arrives with the constant it was made from. The fixture writes both
 * places into a temporary folder and makes that folder the root, after which streams are opened by
 * bare name. The tests cover seeking, sub-ranges, assignment, forward-only decoding and a file cut
 * short while open.
 */
#include "bedrock/FileStream.h"

#include "bedrock/Random.h"
#include "bedrock/tests/ArchiveBuilder.h"
#include "bedrock/tests/TreeTest.h"

#include <optional>

namespace {

// Larger than the buffer, so that reads cross its ends.
const std::string content = [] {
    // The fixed seed gives the same bytes in each run, and at most seven different values leave
    // the compressor something to save.
    std::string bytes(700'001, 0);
    R_srand(7);
    for (char& c : bytes) c = static_cast<char>(R_rand() % 7);
    return bytes;
}();

// A result shorter than count means that the stream ended, so callers compare length and bytes in
// one go.
std::string read(R_FileStream& stream, unsigned count) {
    std::string bytes(count, 0);
    bytes.resize(stream.read(bytes.data(), count));
    return bytes;
}

// Has to stand below content: constants of one source file are initialized in order, and a string
// not yet built would go into the archive.
const std::string archive = ArchiveBuilder()
                                .add("\\odd", "odd") // so that nothing starts at a round position
                                .add("\\stored", content)
                                .add("\\compressed", content, zas::Compressed)
                                .add("\\scrambled", content, zas::CompressedAndScrambled)
                                .add("\\last", "last")
                                .bytes();

class FileStreamTest : public TreeTest {
protected:
    FileStreamTest() {
        folder.write("disk", content);
        folder.write("game.zas", archive);
        File->setFileSystemRoot(folder.path().c_str());
    }
};

template <class Stream> void readAnywhere(const char* name) {
    Stream whole(name);
    ASSERT_EQ(whole.size(), content.size());
    EXPECT_EQ(whole.getName(), "\\" + std::string(name));
    constexpr int start = 1000, length = 600'000;
    // Covers bytes 1000 to 600,999 of whole, with positions of its own that start from 0.
    Stream part(whole, start, length);
    const std::string expected = content.substr(start, length);
    for (int i = 0; i < 200; ++i) { // both share one buffer
        // Each tenth count comes from a much wider span and may pass the end of part; substr cuts
        // it there just as the stream must.
        const unsigned count = i % 10 ? R_rand() % 9000 : R_rand() * 20;
        // Must not exceed 600,000, or substr throws instead of comparing. About one round in eight
        // goes on where the last read stopped.
        const unsigned at = R_rand() % 8 ? R_rand() * 18 : part.getPosition();
        part.seek(at, R_FileStream::SeekAbsolute);
        ASSERT_EQ(read(part, count), expected.substr(at, count)) << at << " " << count;
        const unsigned before = whole.getPosition();
        ASSERT_EQ(read(whole, 3000), content.substr(before, 3000));
    }
}

TEST_F(FileStreamTest, ReadsAnywhere) {
    // The compressed member is missing here because the helper seeks, which that stream refuses;
    // the scrambled one allows it.
    for (const char* name : {"disk", "stored", "scrambled"}) {
        SCOPED_TRACE(name);
        readAnywhere<R_FileStream>(name);
        readAnywhere<R_UnbufferedFileStream>(name);
    }
    R_UnbufferedFileStream last("last"); // ends where the archive does
    EXPECT_EQ(read(last, 10), "last");
    EXPECT_EQ(errorOf([] { R_FileStream("none"); }), "File /none not found below " + folder.path().string());
}

TEST_F(FileStreamTest, StaysInsideItsRange) {
    R_FileStream odd("odd");
    EXPECT_EQ(read(odd, 100), "odd"); // not the next member
    EXPECT_EQ(read(odd, 1), "");
    odd.seek(1, R_FileStream::SeekFromEnd);
    EXPECT_EQ(odd.getPosition(), 2u);
    odd.seek(-1, R_FileStream::SeekRelative);
    EXPECT_EQ(odd.getPosition(), 1u);
    // Targets out of range are clamped: 1 - 5 becomes 0, and the 9 below becomes the size, 3.
    odd.seek(-5, R_FileStream::SeekRelative);
    EXPECT_EQ(odd.getPosition(), 0u);
    odd.seek(9, R_FileStream::SeekAbsolute);
    EXPECT_EQ(odd.getPosition(), 3u);

    // Position 2 feeds the last column below. A negative offset starts at the front and a negative
    // size runs to the end, so {1, -1} keeps 3 - 1 = 2 bytes and stands at 2 - 1 = 1, while {2,
    // 100} is cut to the one byte left.
    odd.seek(2, R_FileStream::SeekAbsolute);
    struct {
        int offset, size;
        unsigned expectedSize, expectedPosition;
    } const cases[] = {{-1, -1, 3, 2}, {1, -1, 2, 1},  {1, 1, 1, 0},
                       {-1, 1, 1, 1},  {2, 100, 1, 0}, {9, 9, 0, 0}};
    for (const auto& [offset, size, expectedSize, expectedPosition] : cases) {
        const R_FileStream part(odd, offset, size);
        EXPECT_EQ(part.size(), expectedSize) << offset << " " << size;
        EXPECT_EQ(part.getPosition(), expectedPosition) << offset << " " << size;
    }
}

TEST_F(FileStreamTest, AssignedStreamsOutliveTheirSource) {
    std::optional<R_FileStream> source("disk");
    R_FileStream copy("stored");
    // Replaces a stream already open on another file; what copy needs for reading must survive the
    // reset of source.
    copy = *source;
    source.reset();
    EXPECT_EQ(read(copy, 50), content.substr(0, 50));
}

TEST_F(FileStreamTest, DecodesForwardOnly) {
    R_FileStream stream("compressed");
    EXPECT_EQ(stream.size(), content.size());
    std::string all;
    // Counts run 1, 3, 9 up to 6561, then 19683 % 7919 = 3845. As 7919 is prime, none becomes 0
    // and each round asks for something.
    for (unsigned count = 1; all.size() < content.size(); count = count * 3 % 7919)
        all += read(stream, count);
    EXPECT_EQ(all, content);
    EXPECT_EQ(read(stream, 1), "");
    EXPECT_EQ(errorOf([&] { stream.seek(0, R_FileStream::SeekAbsolute); }),
              "Cannot seek compressed file stream \"/compressed\"");
    EXPECT_EQ(errorOf([&] { R_FileStream copy(stream); }),
              "Cannot copy construct compressed file stream \"/compressed\"");

    R_UnbufferedFileStream first("compressed"), second("disk");
    second = first;
    read(first, 10);
    EXPECT_NE(errorOf([&] { read(second, 10); }), ""); // never the wrong bytes
}

TEST_F(FileStreamTest, ReportsAFileThatShrank) {
    R_FileStream stream("disk");
    std::filesystem::resize_file(folder / "disk", 1000);
    // The size is still the one from opening, so 2000 passes as in range and the read itself
    // fails. The position stays at 0, which lets the smaller read below succeed.
    EXPECT_EQ(errorOf([&] { read(stream, 2000); }), "Unable to read data from \"/disk\"");
    EXPECT_EQ(stream.getPosition(), 0u);
    EXPECT_EQ(read(stream, 1000), content.substr(0, 1000));
}

} // namespace
