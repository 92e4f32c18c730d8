/*
 * Exercises R_MemoryFile, a stream of tagged values and nested chunks that lies in memory or goes
 * through a window onto a disk file. The helpers write values, rewind with toRead and read them
 * back, or turn a thrown exception into its text. One sample document, written by writeDocument
 * and summed up by readDocument, serves the tests for windows, large files and damage. Saving is
 * checked on a real disk: a new file takes the place of the old one when it is complete, and
 * failures must leave the old one alone.
 */
#include "bedrock/MemoryFile.h"

#include "bedrock/File.h"
#include "bedrock/System.h"
#include "testkit/TemporaryFolder.h"

#include <gmock/gmock.h>
#include <sys/mman.h>
#include <sys/resource.h>

#include <csignal>
#include <functional>
#include <span>

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using Bytes = std::vector<std::uint8_t>;

// Holds when both operators compile for T, so the assertions below check at build time what a
// stream accepts and refuses.
template <class T>
concept Streamed = requires(R_MemoryFile& file, T value) {
    file << value, file >> value;
};
static_assert(Streamed<int> && Streamed<CString> && Streamed<std::vector<std::pair<R_Long, R_StringI>>>);
// The width of long and size_t differs between platforms, so the bytes in a file would too. R_Long
// has four bytes by contract with the format.
static_assert(!Streamed<long> && !Streamed<std::size_t> && !Streamed<long long> && !Streamed<const char*>);
// These could slip in through implicit conversions, for example an array as a pointer or a bool.
static_assert(!Streamed<char[4]> && !Streamed<std::nullptr_t> && !Streamed<std::string_view>);

// Needs a stream that lies wholly in memory; one read through a window has no address.
Bytes bytesOf(const R_MemoryFile& file) { return {file.getAddress(), file.getAddress() + file.getSize()}; }

template <class... Values> Bytes written(const Values&... values) {
    // Room for one byte forces the stream to grow while it writes.
    R_MemoryFile file(1);
    (file << ... << values);
    return bytesOf(file);
}

// Tags must be set alike for writing and reading, because the reader cannot tell from the bytes
// whether they are there. Nothing may remain afterwards: a reader that takes fewer bytes than the
// writer made would spoil the next value.
template <class T> T readBack(const T& value, bool tags = true) {
    R_MemoryFile file(1);
    file.enableTags(tags);
    file << value;
    file.toRead();
    T back{};
    file >> back;
    EXPECT_EQ(file.getRemaining(), 0u);
    return back;
}

// What a stream's failure says; empty when there is none.
std::string failure(const std::function<void()>& action) {
    // The library throws pointers, so a pointer is caught. Exceptions of other kinds pass through
    // and fail the test, which the damage tests rely on.
    try {
        action();
    } catch (const R_MemoryFileException* exception) {
        return exception->getErrorMessage();
    }
    return {};
}

// File names in these tests are ordinary paths.
class MemoryFile : public testing::Test {
protected:
    void SetUp() override { File->setArchiveHandling(0); }
    void TearDown() override { File->setArchiveHandling(1); }

    testkit::TemporaryFolder m_folder;
    // Built from m_folder, so it has to be declared after it.
    std::string m_path = m_folder / "level.lv2";
};

// A document with a bit of everything: nested chunks, texts, collections and bulk data.
void writeDocument(R_MemoryFile& file, int parts) {
    // A chunk's size is unknown until closeChunk fills it in, so each createChunk needs its
    // closeChunk, the inner before the outer.
    file.createChunk(7, 1);
    file << R_String("KAVRO1.1") << parts;
    for (int i = 0; i < parts; ++i) {
        file.createChunk(i, 3);
        // Multiples of 1000 need integers of different widths, which shifts everything behind
        // them.
        file << i * 1000 << CString("part") << std::vector<float>{0.5f, 1.0f * i} << 1.0 / (i + 1);
        file.createChunk(1, 1);
        file << std::map<R_StringI, unsigned>{{"a", 1u}, {"b", unsigned(i)}} << M_Vector3(1, 2, 3) << true;
        const Bytes bulk(100, std::uint8_t(i));
        // write stores bare bytes without a length, so the count has to go first.
        file << static_cast<unsigned>(bulk.size());
        file.write(bulk.data(), 100);
        file.closeChunk();
        file.closeChunk();
    }
    file.closeChunk();
    // Lies behind the outer chunk and shows whether skipping it ends at the right place.
    file << 4711;
}

// Reads it without trust in anything, and returns the sum of what it found.
double readDocument(R_MemoryFile& file) {
    // Opening leaves the position at the chunk's head, so skipChunk has to follow before file can
    // go on behind it.
    R_MemoryFile::Chunk document = file.openChunk(7);
    file.skipChunk();
    R_MemoryFile& content = document.getMemoryFile();
    R_String version;
    int parts, end;
    content >> version >> parts;
    double sum = parts + version.size();
    R_MemoryFile::Chunk part, details;
    for (int i = 0; i < parts; ++i) {
        // The ID 0 accepts any chunk; the parts are numbered by i.
        content.openChunk(part, 0);
        content.skipChunk();
        int number;
        CString name;
        std::vector<float> floats;
        double fraction;
        part.getMemoryFile() >> number >> name >> floats >> fraction;
        // Peeking gives an invalid handle when no chunk follows, where opening would throw.
        part.peekChunk(details);
        if (!details.isValid()) continue;
        std::map<R_StringI, unsigned> map;
        M_Vector3 vector;
        bool flag;
        unsigned size;
        details.getMemoryFile() >> map >> vector >> flag >> size;
        // Comes before the buffer is made: a damaged size would otherwise ask for up to 4 GB.
        if (size > details.getMemoryFile().getRemaining()) details.getMemoryFile().throwDataError();
        Bytes bulk(size);
        details.getMemoryFile().read(bulk.data(), size);
        // Values of all kinds go into the sum, so one wrong value is likely to show in a single
        // comparison.
        sum += number + fraction + vector.y + flag;
        for (float value : floats) sum += value;
        for (const auto& [key, value] : map) sum += key.size() + value;
        for (std::uint8_t byte : bulk) sum += byte;
    }
    file >> end;
    return sum + end;
}

TEST_F(MemoryFile, IntegersTakeAsFewBytesAsTheyNeed) {
    // The size includes the tag byte. Signed widths are symmetric: 127 and -127 fit one byte, but
    // -128 takes two, as -32768 takes three. Unsigned values use the full width, so 255 still fits
    // one, and -1 stands for 4294967295 with all four.
    const struct {
        int value, tag;
        unsigned size;
    } ints[] = {{0, 20, 2},       {127, 20, 2},    {128, 19, 3},    {-127, 20, 2},    {-128, 19, 3},
                {32767, 19, 3},   {32768, 18, 4},  {-32768, 18, 4}, {8388607, 18, 4}, {8388608, 2, 5},
                {-8388608, 2, 5}, {INT_MAX, 2, 5}, {INT_MIN, 2, 5}},
      unsigneds[] = {{0, 17, 2},     {255, 17, 2},      {256, 16, 3},     {65535, 16, 3},
                     {65536, 15, 4}, {16777215, 15, 4}, {16777216, 3, 5}, {-1, 3, 5}};
    for (const auto& [value, tag, size] : ints) {
        EXPECT_EQ(written(value).at(0), tag) << value;
        EXPECT_EQ(written(value).size(), size) << value;
        EXPECT_EQ(readBack(value), value);
        EXPECT_EQ(readBack(value, false), value);
    }
    for (const auto& [value, tag, size] : unsigneds) {
        EXPECT_EQ(written(unsigned(value)).at(0), tag) << value;
        EXPECT_EQ(written(unsigned(value)).size(), size) << value;
        EXPECT_EQ(readBack(unsigned(value)), unsigned(value));
    }

    // In the middle of a stream, where more bytes follow, all forms mix and each knows its own kind only.
    R_MemoryFile file(16);
    for (const auto& entry : ints) file << entry.value << unsigned(entry.value);
    file.toRead();
    for (const auto& entry : ints) {
        int value;
        unsigned same;
        file >> value >> same;
        EXPECT_EQ(value, entry.value);
        EXPECT_EQ(same, unsigned(entry.value));
    }
    for (int tag = 0; tag < 256; ++tag) {
        // Five bytes behind the tag are enough for the longest form, so a failure is due to the
        // tag and not to the end of the data.
        const Bytes data{std::uint8_t(tag), 1, 0, 0, 0, 0};
        R_MemoryFile view(data.data(), 6, false);
        int value = 0;
        unsigned same = 0;
        EXPECT_EQ(failure([&] { view >> value; }).empty(), tag == 2 || (tag >= 18 && tag <= 20)) << tag;
        // A successful read has moved on, so the second type needs the start again.
        view.seek(0, R_MemoryFile::SeekAbsolute);
        EXPECT_EQ(failure([&] { view >> same; }).empty(), tag == 3 || (tag >= 15 && tag <= 17)) << tag;
    }
}

TEST_F(MemoryFile, ValuesLieInTheFileAsTheFormatSays) {
    // Fixed-width numbers are stored with the low byte first and are not shortened, unlike int.
    EXPECT_THAT(written(R_Long(-2)), ElementsAre(0, 0xFE, 0xFF, 0xFF, 0xFF));
    EXPECT_THAT(written(R_ULong(0x01020304)), ElementsAre(1, 4, 3, 2, 1));
    EXPECT_THAT(written(short(-2), 'a', true), ElementsAre(4, 0xFE, 0xFF, 6, 'a', 14, 1));
    EXPECT_THAT(written(1.0f), ElementsAre(9, 0, 0, 0x80, 0x3F));
    // The length is itself a tagged int in its shortest form; the characters follow without a
    // terminating zero.
    EXPECT_THAT(written(R_String("ab")), ElementsAre(13, 20, 2, 'a', 'b'));
    EXPECT_THAT(written(CString()), ElementsAre(13, 20, 0));
    EXPECT_THAT(written(std::vector<bool>{true}), ElementsAre(28, 20, 1, 14, 1));
    // Elements go out in the set's order, so 2 precedes 300, which is 0x012C. Each keeps its own
    // tag and width.
    EXPECT_THAT(written(std::set<unsigned>{300, 2}), ElementsAre(29, 20, 2, 17, 2, 16, 0x2C, 1));
    // Key and value follow the count without a tag for the entry; the 37 belongs to the pair that
    // is the value.
    EXPECT_THAT(written(std::map<int, std::pair<char, bool>>{{3, {'x', false}}}),
                ElementsAre(31, 20, 1, 20, 3, 37, 6, 'x', 14, 0));

    M_Matrix4x3 placement;
    placement.translation = {5, 6, 7};
    // One tag and four bytes for each float: the 4x3 matrix takes 1 + 12 * 4 = 49.
    EXPECT_EQ(written(placement, M_Vector2(), M_Vector3(), M_Vector4()).size(), 49u + 9 + 13 + 17);
    EXPECT_EQ(written(M_Matrix2(), M_Matrix3(), M_Matrix4(), M_Float16(1)).size(), 17u + 37 + 65 + 3);
    EXPECT_EQ(readBack(placement), placement);

    for (bool tags : {true, false}) {
        // The stored length decides where a text ends, so a zero in the middle survives.
        EXPECT_EQ(readBack(CString("a\0b", 3), tags), CString("a\0b", 3));
        // 70000 does not fit into 16 bits, so the length needs the three-byte form.
        EXPECT_EQ(readBack(R_StringI(70000, 'x'), tags), R_StringI(70000, 'x'));
        EXPECT_EQ(readBack(std::list<R_String>{"b", "a"}, tags), (std::list<R_String>{"b", "a"}));
        const std::map<R_String, std::vector<double>> map{{"none", {}}, {"some", {1, 2}}};
        EXPECT_EQ(readBack(map, tags), map);
    }

    // Reading replaces.
    const Bytes data = written(std::vector<int>{1}, R_String());
    R_MemoryFile file(data.data(), data.size(), false);
    std::vector<int> numbers{4, 5, 6};
    R_String text = "old";
    file >> numbers >> text;
    EXPECT_THAT(numbers, ElementsAre(1));
    EXPECT_EQ(text, "");
}

TEST_F(MemoryFile, Float16KeepsTheTopBits) {
    for (float value : {1.0f, -1.0f, 0.5f, 65536.0f, 1.9990234375f})
        EXPECT_EQ(readBack(M_Float16(value)), value);
    // Surplus bits are cut off, not rounded: the nearest value would be 2, but the result is 2 -
    // 1/1024.
    EXPECT_EQ(M_Float16(1.9999f), 1.9990234375f);
    // Zero cannot be represented and comes back as 2^-15. At the other end, -1e9 stops at the
    // largest magnitude, 65536 * 1.9990234375 = 131008, with its sign.
    EXPECT_FLOAT_EQ(M_Float16(0.0f), 3.0517578e-05f);
    // Neither another sign nor a small number.
    EXPECT_EQ(M_Float16(-1e9f), -131008.0f);
}

TEST_F(MemoryFile, ChunksNestAndKeepTheirOwnSizes) {
    // A chunk starts with 13 bytes: its tag, then ID, version and size with four bytes each. The
    // outer size is 13 + 5 for the R_Long + 13 for the empty inner chunk = 31, its own head
    // included.
    R_MemoryFile file(1);
    file.createChunk(5, 2);
    file << R_Long(1);
    file.createChunk(6, 1);
    file.closeChunk();
    file.closeChunk();
    file << true;
    EXPECT_THAT(std::span(file.getAddress(), 13), ElementsAre(12, 5, 0, 0, 0, 2, 0, 0, 0, 31, 0, 0, 0));

    file.toRead();
    R_MemoryFile::Chunk outer = file.openChunk(0), none, inner;
    EXPECT_EQ(file.getPosition(), 0u);
    EXPECT_EQ(outer.getID(), 5u);
    EXPECT_EQ(outer.getVersion(), 2u);
    // getSize leaves out the head: 31 - 13.
    EXPECT_EQ(outer.getSize(), 18u);
    EXPECT_EQ(outer.getMemoryFile().getSize(), 18u);

    // A value in the way: peeking finds nothing and skipping stays.
    outer.peekChunk(none);
    EXPECT_FALSE(none.isValid());
    outer.skipChunk();
    R_Long one;
    outer.getMemoryFile() >> one;
    outer.openChunk(inner, 0);
    EXPECT_EQ(inner.getID(), 6u);
    EXPECT_EQ(inner.getSize(), 0u);

    // Into the handle that the stream itself belongs to.
    outer.openChunk(outer, 0);
    EXPECT_EQ(outer.getID(), 6u);

    // The position was still 0, as opening and reading through the handles did not touch file
    // itself.
    file.skipChunk();
    EXPECT_EQ(file.getPosition(), 31u);
    bool flag;
    file >> flag;
    // 33 bytes in all, so this lands on the bool's value byte at 32, which is no chunk; peeking
    // must fail without moving.
    file.seek(1, R_MemoryFile::SeekFromEnd);
    EXPECT_FALSE(file.peekChunk().isValid());
    EXPECT_EQ(file.getPosition(), 32u);
}

TEST_F(MemoryFile, OpeningAChunkInMemoryAllocatesNothing) {
    R_MemoryFile file(64);
    file.createChunk(1, 1);
    file.closeChunk();
    // Strings keep short texts inside the object; with a long name, copying it for the chunk would
    // need memory and be counted.
    file.setFilename("a name that is too long to lie inside a string object");
    file.toRead();
    // Taken after the setup and before the handle is declared, so the handle counts as well.
    const int before = R_Memory::getNewCount();
    R_MemoryFile::Chunk chunk;
    file.openChunk(chunk, 1);
    EXPECT_EQ(R_Memory::getNewCount(), before);
    EXPECT_STREQ(chunk.getMemoryFile().getFilename(), file.getFilename());
}

TEST_F(MemoryFile, WritingInTheMiddleLeavesWhatFollows) {
    R_MemoryFile file(8);
    file << 1 << 2 << 3;
    // Small ints take two bytes each, so this is where the 2 starts. A 7 has the same width and
    // replaces it exactly; a longer value would run into the 3.
    file.seek(2, R_MemoryFile::SeekAbsolute);
    file << 7;
    int third;
    file >> third;
    EXPECT_EQ(third, 3);
    file << 300;
    EXPECT_EQ(bytesOf(file), written(1, 7, 3, 300));

    // A view never changes the caller's bytes; a copy is a stream of its own.
    const Bytes data = written(1, 2);
    R_MemoryFile view(data.data(), 4, false);
    // The first write gives the view bytes of its own, which is why data keeps its 1.
    view << 9;
    EXPECT_EQ(data, written(1, 2));
    EXPECT_EQ(bytesOf(view), written(9, 2));
    R_MemoryFile copy(view);
    copy << 8;
    EXPECT_EQ(bytesOf(view), written(9, 2));
    EXPECT_EQ(bytesOf(copy), written(9, 8));
}

TEST_F(MemoryFile, FailuresNameTheFileAndLeaveThePosition) {
    const Bytes data = written(1, 2.0f);
    R_MemoryFile file(data.data(), data.size(), false);
    file.setFilename("x.lv2");
    float number;
    EXPECT_EQ(failure([&] { file >> number; }), "Invalid data read from an R_MemoryFile(\"x.lv2\")");
    file.seek(2, R_MemoryFile::SeekAbsolute);
    char tooMuch[6];
    EXPECT_EQ(failure([&] { file.read(tooMuch, 6); }), "Read of the end of an R_MemoryFile(\"x.lv2\")");
    // Added to position 2 in 32 bits, this count would wrap round to 1 and look harmless, so it
    // must be compared with what remains.
    EXPECT_EQ(failure([&] { file.read(tooMuch, unsigned(-1)); }),
              "Read of the end of an R_MemoryFile(\"x.lv2\")");
    EXPECT_EQ(failure([&] { file.seek(-3, R_MemoryFile::SeekRelative); }),
              "R_MemoryFile seek out of range(\"x.lv2\")");
    // The data has 2 + 5 = 7 bytes, so 8 from the end lies before the start.
    EXPECT_EQ(failure([&] { file.seek(8, R_MemoryFile::SeekFromEnd); }),
              "R_MemoryFile seek out of range(\"x.lv2\")");
    // Succeeds because the four failures left the position at 2, where the float begins.
    file >> number;
    EXPECT_EQ(number, 2);
}

TEST_F(MemoryFile, NothingGrowsPast32Bits) {
    const std::size_t size = 0xFFFFFFFF;
    // Reserves address space for 2^32 - 1 zeros. Pages that are not touched cost no memory, and
    // the stream just views them, so the test stays cheap.
    void* const zeros = ::mmap(nullptr, size, PROT_READ, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    ASSERT_NE(zeros, MAP_FAILED);
    R_MemoryFile file(zeros, size, false);
    file.seek(0, R_MemoryFile::SeekFromEnd);
    EXPECT_EQ(file.getPosition(), size);
    // One more byte would wrap the 32-bit size to 0. The refusal has to come before the view is
    // copied for writing.
    EXPECT_THAT(failure([&] { file << 'x'; }), HasSubstr("4 GB"));
    ::munmap(zeros, size);
}

TEST_F(MemoryFile, AFileIsWrittenThroughItsWindow) {
    R_MemoryFile expected(8192);
    // The same document written in memory serves as the reference.
    writeDocument(expected, 50);
    // Chunk sizes have left the window, values lie across its end, texts are larger than all of it.
    for (unsigned capacity : {0u, 1u, 7u, 64u, 300u, 100000u}) {
        R_MemoryFile file(capacity, m_path.c_str());
        writeDocument(file, 50);
        EXPECT_EQ(file.getSize(), expected.getSize());
        // Completes the file under its real name, so it has to come before the comparison.
        file.destruct();
        ASSERT_EQ(testkit::readFile(m_path),
                  std::string(expected.getAddress(), expected.getAddress() + expected.getSize()))
            << capacity;
    }

    R_MemoryFile file(8, m_path.c_str());
    // 2 + 2 + 9 = 13 bytes, more than the window of 8, so the seek below goes back to bytes that
    // may have left it.
    file << 1 << 2 << 3.0;
    file.seek(2, R_MemoryFile::SeekAbsolute);
    file << 7;
    // Overwriting in the middle leaves the size alone; the 4 added at the end makes it 15.
    EXPECT_EQ(file.getSize(), 13u);
    file.seek(0, R_MemoryFile::SeekFromEnd);
    file << 4;
    // Switches from writing to reading the same stream, without closing the file.
    file.toRead();
    int first, second;
    file >> first >> second;
    EXPECT_EQ(second, 7);
    EXPECT_EQ(file.getSize(), 15u);
}

TEST_F(MemoryFile, TheOldFileStaysUntilTheNewOneIsComplete) {
    m_folder.write("level.lv2", "old");
    {
        R_MemoryFile file(4, m_path.c_str());
        file << 1 << 2 << 3;
        // Six bytes through a window of four: some must have left it already, yet the real name
        // still shows the old content.
        EXPECT_EQ(testkit::readFile(m_path), "old");
    }
    EXPECT_EQ(testkit::readFile(m_path).size(), 6u);

    // An exception passes: half a file replaces nothing. A stream made while one passes is as good as any.
    struct Report {
        std::string path;
        // Runs while the exception is passing. Its stream must be judged by whether an exception
        // began during its own life, not by whether one is under way, or the report would be
        // dropped.
        ~Report() {
            R_MemoryFile file(4, path.c_str());
            file << 1;
        }
    };
    try {
        Report report{m_folder / "report"};
        R_MemoryFile file(4, m_path.c_str());
        file << 1 << 2 << 3 << 4;
        // The file dies in the unwinding with eight bytes written. The six from before must
        // remain.
        throw 0;
    } catch (int) {
    }
    EXPECT_EQ(testkit::readFile(m_path).size(), 6u);
    EXPECT_EQ(testkit::readFile(m_folder / "report").size(), 2u);

    EXPECT_EQ(failure([&] { R_MemoryFile(4, (m_folder / "none/x").c_str()); }),
              "R_MemoryFile: Unable to open file (\"" + m_folder / "none/x" + "\") for write");
}

TEST_F(MemoryFile, AFailedSaveIsReportedAndLosesNothing) {
    m_folder.write("level.lv2", "old");
    // Static because the callback is a plain function pointer, so its lambda cannot capture
    // anything.
    static std::string log;
    const auto callback = Sys->setVerboseCallback([](const char* text) { log += text; });
    // The disk is full after 1000 bytes.
    rlimit before;
    ::getrlimit(RLIMIT_FSIZE, &before);
    const rlimit full{1000, before.rlim_max};
    // Without this the signal would end the process before write could return an error.
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    ::setrlimit(RLIMIT_FSIZE, &full);
    std::string early, late;
    {
        const Bytes bulk(90000);
        // Three moments of failure: large overflows its window and fails while writing, small
        // keeps 2000 bytes in its window and fails on destruct, and unseen fails in its
        // destructor, from which no exception comes, so the log has to tell.
        R_MemoryFile large(100, m_path.c_str()), small(4000, m_path.c_str()), unseen(4000, m_path.c_str());
        early = failure([&] { large.write(bulk.data(), 90000); });
        small.write(bulk.data(), 2000);
        late = failure([&] { small.destruct(); });
        unseen.write(bulk.data(), 2000);
    }
    ::setrlimit(RLIMIT_FSIZE, &before);
    std::signal(SIGXFSZ, handler);
    Sys->setVerboseCallback(callback);
    EXPECT_THAT(early, HasSubstr("Unable to write file (\"" + m_path));
    EXPECT_THAT(late, HasSubstr("Unable to write file (\"" + m_path));
    EXPECT_THAT(log, HasSubstr("Unable to write file (\"" + m_path));
    EXPECT_EQ(testkit::readFile(m_path), "old");
}

TEST_F(MemoryFile, LargeFilesAreReadThroughAWindow) {
    R_MemoryFile written(8192);
    writeDocument(written, 5000);
    // Guards the premise: a smaller document might never make the window move.
    ASSERT_GT(written.getSize(), 2 * 262144u);
    EXPECT_TRUE(written.save(m_path.c_str()));
    written.toRead();
    const double expected = readDocument(written);

    R_MemoryFile whole(m_path.c_str(), R_MemoryFile::MemoryMethod);
    EXPECT_TRUE(whole.getAddress());
    EXPECT_EQ(readDocument(whole), expected);

    R_MemoryFile window(m_path.c_str(), R_MemoryFile::FileMethod);
    EXPECT_FALSE(window.getAddress());
    EXPECT_EQ(window.getSize(), written.getSize());
    EXPECT_EQ(readDocument(window), expected);
    // A stream opened for reading refuses writes instead of changing the file.
    EXPECT_THAT(failure([&] { window << 1; }), HasSubstr("open for reading"));

    // A copy and a chunk go their own ways, and one read may be larger than the window.
    window.seek(0, R_MemoryFile::SeekAbsolute);
    R_MemoryFile copy(window);
    R_MemoryFile::Chunk chunk = window.openChunk(7);
    window.skipChunk();
    Bytes all(written.getSize());
    // Reads everything in one call. The chunk opened before must still read from its own place
    // afterwards, though both come from the same window stream.
    copy.read(all.data(), all.size());
    EXPECT_EQ(all, bytesOf(written));
    R_String version;
    chunk.getMemoryFile() >> version;
    EXPECT_EQ(version, "KAVRO1.1");

    EXPECT_TRUE(written.append(m_path.c_str()));
    // The file now holds the document twice. The second half starts at one size and is one size
    // long, so positions have to count from there and not from the start of the file.
    R_MemoryFile second(R_FileStream(m_path.c_str()), written.getSize(), written.getSize());
    EXPECT_EQ(readDocument(second), expected);

    // The outer chunk still claims its full size, so the read has to end in an exception that
    // names the file.
    m_folder.write("cut.lv2", testkit::readFile(m_path).substr(0, 400000));
    R_MemoryFile cut((m_folder / "cut.lv2").c_str(), R_MemoryFile::FileMethod);
    EXPECT_THAT(failure([&] { readDocument(cut); }), HasSubstr("cut.lv2"));
    EXPECT_THROW(R_MemoryFile((m_folder / "none").c_str(), R_MemoryFile::FileMethod), R_Exception*);
}

TEST_F(MemoryFile, DamagedFilesEndInTheStreamsExceptions) {
    R_MemoryFile intact(8192);
    writeDocument(intact, 3);
    const Bytes bytes = bytesOf(intact);
    int failures = 0;
    const auto read = [&](const Bytes& data) {
        // Each try has a block of its own, so that the sanitizer sees one byte too many.
        R_MemoryFile file(data.data(), data.size(), true);
        failures += !failure([&] { readDocument(file); }).empty();
    };
    for (std::size_t size = 0; size < bytes.size(); ++size) read({bytes.begin(), bytes.begin() + size});
    // The document's last value ends at its last byte, so each shorter prefix has to fail.
    EXPECT_EQ(failures, int(bytes.size()));
    for (std::size_t i = 0; i < bytes.size(); ++i)
        for (int flip : {0x01, 0x80, 0xFF}) {
            // No result is expected here, since a changed number may still read well. What counts
            // is that nothing but the stream's own exceptions comes out and no byte outside the
            // block is touched.
            Bytes damaged = bytes;
            damaged[i] ^= flip;
            read(damaged);
        }

    const auto chunkOfSize = [](unsigned size) {
        R_MemoryFile file(64);
        file.createChunk(1, 1);
        file << 1;
        file.closeChunk();
        // The size field follows the tag, the ID and the version: 1 + 4 + 4 = 9.
        file.seek(9, R_MemoryFile::SeekAbsolute);
        file.write(&size, 4);
        file.toRead();
        const std::string opening = failure([&] { file.openChunk(1); });
        // Opening and skipping both depend on the size, and opening does not move, so both see the
        // same head.
        return opening + failure([&] { file.skipChunk(); });
    };
    // 13 bytes of head and 2 for the value. 12 cannot even hold the head, and 16 claims one byte
    // more than there is.
    EXPECT_EQ(chunkOfSize(15), "");
    for (unsigned size : {0u, 12u}) EXPECT_THAT(chunkOfSize(size), HasSubstr("Invalid data"));
    for (unsigned size : {16u, 0xFFFFFFFFu}) EXPECT_THAT(chunkOfSize(size), HasSubstr("Read of the end"));

    // Counts and lengths of gigabytes are refused before any memory is taken.
    for (int count : {-1, INT_MAX}) {
        const Bytes list = [&] {
            Bytes data = written(count);
            // Puts the vector's tag before the count, which makes a list that promises elements
            // and has none. INT_MAX doubles would take 16 GB, so the count must be checked against
            // the bytes that remain before the vector is resized.
            data.insert(data.begin(), 28);
            return data;
        }();
        R_MemoryFile file(list.data(), list.size(), false);
        std::vector<double> numbers;
        EXPECT_THAT(failure([&] { file >> numbers; }), HasSubstr("Invalid data"));
    }
}

} // namespace
