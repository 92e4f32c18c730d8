/*
 * Checks the binary streams over memory and files, and the console's printing, against exact bytes
 * and by reading back what was written. Memory streams are compared directly, while each file test
 * works in a temporary folder of its own. Several tests provoke a failure: data that ends early, a
 * count that is too large, a file that cannot be opened, a disk without room.
 */
#include "gi/stream/Console.h"
#include "gi/stream/FileBinStream.h"
#include "gi/stream/MemBinStream.h"
#include "testkit/TemporaryFolder.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <limits>
#include <memory>
#include <numeric>

using namespace GI;
using namespace std::string_literals;

namespace {

std::string written(const OutMemBinStream& stream) { return std::string(stream.getData(), stream.getSize()); }

// True where the expression compiles, so the assertion checks the overloads without running
// anything. A long has four bytes on 64-bit Windows and eight on 64-bit Linux, and a pointer could
// otherwise slip in as a bool.
template <class T> constexpr bool taken = requires(BinStream& stream, T value) { stream << value; };
static_assert(!taken<long> && !taken<std::size_t> && !taken<const void*>, "widths differ between machines");

TEST(BinStream, writesNumbersAndTextsInTheOrderAskedFor) {
    const auto write = [](bool native) {
        OutMemBinStream out;
        out.setNativeByteOrder(native);
        const std::uint32_t words[] = {0x01020304, 0x05060708};
        out << 0x01020304 << 1.0f << 0x0102030405060708LL << -2.0 << true << std::uint8_t(9) << "abc";
        out.writeWords(words, 2);
        return written(out);
    };
    // The s suffix keeps the zero bytes. 1.0f is 0x3F800000 and -2.0 is 0xC000000000000000; a text
    // is its length in four bytes, then its characters without a closing zero.
    EXPECT_EQ(write(true), "\4\3\2\1"
                           "\0\0\x80\x3f"
                           "\x8\7\6\5\4\3\2\1"
                           "\0\0\0\0\0\0\0\xc0"
                           "\1"
                           "\x9"
                           "\3\0\0\0"
                           "abc"
                           "\4\3\2\1"
                           "\x8\7\6\5"s);
    EXPECT_EQ(write(false), "\1\2\3\4"
                            "\x3f\x80\0\0"
                            "\1\2\3\4\5\6\7\x8"
                            "\xc0\0\0\0\0\0\0\0"
                            "\1"
                            "\x9"
                            "\0\0\0\3"
                            "abc"
                            "\1\2\3\4"
                            "\5\6\7\x8"s);

    for (const bool native : {true, false}) {
        const std::string bytes = write(native);
        InMemBinStream in(bytes.data(), bytes.size());
        in.setNativeByteOrder(native);
        int i;
        float f;
        long long l;
        double d;
        bool b;
        std::uint8_t c;
        std::string s;
        std::uint32_t words[2];
        in >> i >> f >> l >> d >> b >> c >> s;
        in.readWords(words, 2);
        EXPECT_TRUE(in.good());
        EXPECT_EQ(std::tie(i, f, l, d, b, c, s),
                  std::make_tuple(0x01020304, 1.0f, 0x0102030405060708LL, -2.0, true, 9, "abc"s));
        EXPECT_EQ(words[1], 0x05060708u);
    }
}

TEST(BinStream, stopsAtTheEndOfTheData) {
    InMemBinStream in("\1\2", 2);
    // The 7 shows that a failed read stores zero instead of leaving the variable alone.
    std::uint32_t value = 7;
    in >> value;
    EXPECT_EQ(value, 0u);
    EXPECT_FALSE(in.good());
    EXPECT_EQ(in.size(), 0u);
    in.setPosition(0);
    in >> value;
    EXPECT_EQ(value, 0u) << "a failure sticks";

    EXPECT_THROW(InMemBinStream("", 0, true), BinStream::Failure);
    InMemBinStream strict("\1\2", 2, true);
    EXPECT_THROW(strict >> value, BinStream::Failure);
}

// The count 0xFFFFFFFF is followed by three bytes, so the text gets just these and the stream
// fails. The literal is split because a, b and c are hex digits, which the last \xff would take
// in.
TEST(BinStream, allocatesOnlyWhatTheDataCanHold) {
    // A text and a list that claim four billion entries.
    InMemBinStream text("\xff\xff\xff\xff"
                        "abc",
                        7);
    std::string value;
    text >> value;
    EXPECT_EQ(value, "abc");
    EXPECT_FALSE(text.good());

    // Eight bytes follow the count 2. Two entries of four bytes fit exactly, two of five would
    // need ten, so the second call returns 0 and fails the stream.
    InMemBinStream list("\2\0\0\0"
                        "12345678",
                        12);
    EXPECT_EQ(list.readCount(4), 2u);
    list.setPosition(0);
    EXPECT_EQ(list.readCount(5), 0u);
    EXPECT_FALSE(list.good());
}

TEST(BinStream, memoryGrowsToThePosition) {
    OutMemBinStream out;
    out.write("abc", 3);
    // Moving alone does not enlarge the stream. Writing 'x' at 10 fills 3 to 9 with zeros and
    // makes 11 bytes; 'B' at 1 then replaces a byte and leaves the end alone.
    out.setPosition(10);
    EXPECT_EQ(out.getSize(), 3u);
    out << 'x';
    out.seek(1, 0);
    out << 'B';
    EXPECT_EQ(written(out), "aBc\0\0\0\0\0\0\0x"s);
    EXPECT_EQ(out.size(), 11u);
    EXPECT_EQ(out.tell(), 2u);
}

TEST(BinStream, seeksFromEachEnd) {
    const testkit::TemporaryFolder folder;
    const std::string name = folder.write("file", "0123456789");
    InFileBinStream file(name);
    InMemBinStream memory("0123456789", 10);
    for (BinStream* in : {static_cast<BinStream*>(&file), static_cast<BinStream*>(&memory)}) {
        // Each call moves on by one, so after '4' the position is 5 and seek(2, 1) reaches '7'.
        // With origin 2 the sign does not matter: 3 gives 10 - 3 = 7 and -1 gives 10 - 1 = 9.
        const auto next = [&] {
            char c;
            *in >> c;
            return c;
        };
        EXPECT_EQ(next(), '0');
        in->seek(4, 0);
        EXPECT_EQ(next(), '4');
        in->seek(2, 1);
        EXPECT_EQ(next(), '7');
        in->seek(-3, 1);
        EXPECT_EQ(next(), '5');
        in->seek(3, 2);
        EXPECT_EQ(next(), '7');
        in->seek(-1, 2);
        EXPECT_EQ(next(), '9');
        in->seek(1, 3);
        EXPECT_EQ(in->tell(), 10u);
        EXPECT_EQ(in->size(), 10u);
        EXPECT_TRUE(in->good());
        in->seek(-1, 0);
        EXPECT_FALSE(in->good());
    }
}

// Numbers and blocks on both sides of the buffer's size.
TEST(FileBinStream, readsWhatItWrote) {
    const testkit::TemporaryFolder folder;
    std::vector<std::uint32_t> block(50000);
    std::iota(block.begin(), block.end(), 0u);
    {
        OutFileBinStream out(folder / "file");
        for (unsigned i = 0; i < 3; ++i) {
            for (unsigned n = 0; n < 20000; ++n) out << n;
            out << 'x';
            out.writeWords(block.data(), block.size());
        }
        EXPECT_TRUE(out.good());
        // One round takes 20000 * 4 + 1 + 50000 * 4 bytes. The 'x' shifts what follows off the
        // four-byte boundaries.
        EXPECT_EQ(out.tell(), 3 * 280001u);
        // Overwrites the second number of the first round, which the reading loop expects as 77.
        out.setPosition(4);
        out << 77u;
        EXPECT_EQ(out.size(), 3 * 280001u);
        EXPECT_TRUE(out.close());
        EXPECT_FALSE(out.good());
    }
    InFileBinStream in(folder / "file");
    EXPECT_EQ(in.size(), 3 * 280001u);
    for (unsigned i = 0; i < 3; ++i) {
        for (unsigned n = 0; n < 20000; ++n) {
            unsigned value;
            in >> value;
            ASSERT_EQ(value, i == 0 && n == 1 ? 77 : n);
        }
        char x;
        in >> x;
        std::vector<std::uint32_t> again(block.size());
        in.readWords(again.data(), again.size());
        ASSERT_EQ(again, block);
    }
    EXPECT_TRUE(in.good());
    char beyond;
    in >> beyond;
    EXPECT_FALSE(in.good());

    in.open(folder / "file");
    EXPECT_FALSE(in.good()) << "it is still open";
    in.close();
    in.open(folder / "file");
    EXPECT_TRUE(in.good());
}

TEST(FileBinStream, updatesInPlace) {
    const testkit::TemporaryFolder folder;
    const std::string name = folder.write("file", "0123456789");
    OutFileBinStream out(name, OutFileBinStream::Mode::Update);
    out.setPosition(4);
    // An empty text is just its length, four zero bytes at 4 to 7; 'x' goes to 8 and '9' stays.
    // The file is read while the stream is still open, so the bytes must have reached it by then.
    out << "" << 'x';
    EXPECT_TRUE(out.good());
    EXPECT_EQ(testkit::readFile(name), "0123\0\0\0\0x9"s);
    EXPECT_FALSE(OutFileBinStream(folder / "none", OutFileBinStream::Mode::Update).good());
}

TEST(FileBinStream, saysThatItCannotOpen) {
    const testkit::TemporaryFolder folder;
    EXPECT_FALSE(InFileBinStream(folder / "none").good());
    EXPECT_FALSE(InFileBinStream(folder.path().string()).good());
    EXPECT_FALSE(OutFileBinStream(folder / "none/file").good());
    EXPECT_THROW(InFileBinStream(folder / "none", true), BinStream::Failure);
}

TEST(FileBinStream, keepsTheOldFileUntilTheNewOneIsComplete) {
    const testkit::TemporaryFolder folder;
    const std::string name = folder.write("file", "old");
    try {
        OutFileBinStream out(name);
        out << "half of it";
        throw StreamError();
    } catch (StreamError&) {
    }
    EXPECT_EQ(testkit::readFile(name), "old");
    // The temporary is destroyed at the end of the statement with no exception under way, which
    // completes the file without a call of close().
    OutFileBinStream(name) << 'n' << 'e' << 'w';
    EXPECT_EQ(testkit::readFile(name), "new");
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path()), {}), 1);
}

// A disk that is full after 1000 bytes.
TEST(FileBinStream, reportsAFullDisk) {
    const testkit::TemporaryFolder folder;
    folder.write("file", "old");
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    // Exceeding the limit raises SIGXFSZ, whose default action ends the process; ignored, it lets
    // the write fail with an error instead.
    const auto signal = std::signal(SIGXFSZ, SIG_IGN);
    const rlimit full{1000, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);

    bool good[2], closed[2];
    for (const auto mode : {OutFileBinStream::Mode::Replace, OutFileBinStream::Mode::Update}) {
        // 300 numbers are 1200 bytes, more than the limit allows. One pass asks good() before
        // close(), the other goes straight to close(), and both have to learn of the failure.
        for (const bool ask : {false, true}) {
            OutFileBinStream out(folder / "file", mode);
            for (unsigned i = 0; i < 300; ++i) out << i;
            good[ask] = ask && out.good();
            closed[ask] = out.close();
        }
        EXPECT_FALSE(good[true] || closed[true] || closed[false]);
        if (mode == OutFileBinStream::Mode::Replace) {
            EXPECT_EQ(testkit::readFile(folder / "file"), "old");
        }
    }

    // The limit and the signal's handling hold for the whole process, so later tests would suffer
    // without this.
    setrlimit(RLIMIT_FSIZE, &before);
    std::signal(SIGXFSZ, signal);
}

TEST(Console, printsLongTextsWhole) {
    const std::string text(5000, 'x');
    testing::internal::CaptureStdout();
    EXPECT_TRUE(consolePrintf("%s %d\n", text.c_str(), 7));
    EXPECT_TRUE(consolePrintf("%s", ""));
    // The byte 0xFC has to come out as the ü of the expected text. The line ending in \r returns
    // true and yet is missing from the output.
    EXPECT_TRUE(consolePrintf("T\xFCr\n"));
    EXPECT_TRUE(consolePrintf("50 %%\r")); // no terminal covers it
    EXPECT_EQ(testing::internal::GetCapturedStdout(), text + " 7\nTür\n");
}

} // namespace
