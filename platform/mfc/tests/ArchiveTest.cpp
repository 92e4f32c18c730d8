/*
 * Stores values through an archive into a memory file or a real one, compares the raw bytes, then
 * loads them back. Storing archives are closed or destroyed before the file is looked at, because
 * only then has everything reached it. Failures arrive as thrown pointers, which cause() turns
 * into a number to compare. The last test covers files on disk, whose old content must survive a
 * write that fails.
 */
#include "platform/mfc/Archive.h"

#include "platform/mfc/MemFile.h"
#include "testkit/TemporaryFolder.h"

#include <gtest/gtest.h>

namespace {

std::string bytes(const CMemFile& file) {
    // The length is passed along because stored numbers contain zero bytes, which would end a
    // plain C string early.
    return {reinterpret_cast<const char*>(file.GetBuffer()), file.GetLength()};
}

// The cause of the archive exception that an action ends with.
int cause(const std::function<void()>& action) {
    try {
        action();
    } catch (CArchiveException* error) {
        return error->m_cause;
    }
    // Reached only when the action throws nothing; an exception of another type passes through and
    // fails the test.
    return CArchiveException::none;
}

} // namespace

TEST(Archive, StoresValuesAsWideAsTheirType) {
    CMemFile file(4096);
    {
        CArchive archive(&file, CArchive::store);
        archive << true << 'c' << short(-2) << 0x01020304 << 1.0f << CString("\xFCx");
    }
    // One byte for true, one for 'c', FE FF for -2, four bytes for the int, 00 00 80 3F for 1.0f,
    // then the length 2 and two characters: 15 in all, low bytes first.
    EXPECT_EQ(bytes(file), std::string("\1c\xFE\xFF\4\3\2\1\0\0\x80\x3F\2\xFCx", 15));

    file.SeekToBegin();
    CArchive archive(&file, CArchive::load);
    bool flag;
    char character;
    short small;
    int number;
    float real;
    CString text;
    archive >> flag >> character >> small >> number >> real >> text;
    EXPECT_TRUE(flag && character == 'c' && small == -2 && number == 0x01020304 && real == 1 &&
                text == "\xFCx");
    // The values above used up all 15 bytes, so one more read meets the end.
    EXPECT_EQ(cause([&] { archive >> character; }), CArchiveException::endOfFile);
    EXPECT_EQ(cause([&] { archive << character; }), CArchiveException::readOnly);
    EXPECT_EQ(cause([&] { CArchive(&file, CArchive::store) >> character; }), CArchiveException::writeOnly);
}

TEST(Archive, PutsTheLengthBeforeATextOfAnySize) {
    // The lengths sit on both sides of each change of format. Up to 254 takes one byte; 255 needs
    // FF and a 16-bit length. 0xFFFE already moves on to 32 bits, since FF FE FF is the mark of a
    // wide text.
    const struct {
        int length;
        std::string prefix;
    } cases[] = {
        {0, std::string(1, '\0')},
        {254, "\xFE"},
        {255, std::string("\xFF\xFF\0", 3)},
        {0xFFFD, "\xFF\xFD\xFF"},
        {0xFFFE, std::string("\xFF\xFF\xFF\xFE\xFF\0\0", 7)},
        {0x10000, std::string("\xFF\xFF\xFF\0\0\1\0", 7)},
    };
    for (const auto& [length, prefix] : cases) {
        const CString text('x', length);
        CMemFile file;
        // The temporary archive ends with this statement, which completes the file before its
        // length is read. The 7 shows later that loading stops exactly behind the text.
        CArchive(&file, CArchive::store) << text << 7;
        ASSERT_EQ(file.GetLength(), prefix.size() + length + 4);
        EXPECT_EQ(bytes(file).substr(0, prefix.size()), prefix) << length;
        file.SeekToBegin();
        CString loaded;
        int after;
        CArchive(&file, CArchive::load) >> loaded >> after;
        EXPECT_TRUE(loaded == text && after == 7) << length;
    }
}

TEST(Archive, ReadsWideTextsOfOldFilesAndRefusesFalseLengths) {
    const auto load = [](std::string_view data) {
        CMemFile file(data.data(), static_cast<unsigned>(data.size()));
        CString text;
        CArchive(&file, CArchive::load) >> text;
        return text;
    };
    // After the mark FF FE FF come a count of 3 and three 16-bit characters: 'a', 20AC, which
    // becomes the single byte 80, and 3042, which has no 8-bit form and becomes '?'.
    EXPECT_EQ(load({"\xFF\xFE\xFF\3a\0\xAC\x20\x42\x30", 10}), "a\x80?");
    // Each claims more than follows: "\3ab" promises three characters and has two, and the last
    // one promises 0x80000000 and has three.
    for (const std::string_view data :
         {std::string_view("\3ab"), std::string_view("\xFF\xFF\xFF\xFF\xFF\xFF\xFF", 7),
          std::string_view("\xFF\xFE\xFF\2a\0b", 7), std::string_view("\xFF\xFE\xFF"),
          std::string_view("\xFF\xFF\xFF\0\0\0\x80zzz", 10)})
        EXPECT_EQ(cause([&] { load(data); }), CArchiveException::endOfFile);
}

TEST(Archive, LeavesTheFileWhereItStopped) {
    std::string data(10'000, 'x');
    data.back() = 'y';
    CMemFile file(data.data(), 10'000);
    CArchive first(&file, CArchive::load);
    std::string part(9'000, '\0');
    char character;
    first >> character;
    first.EnsureRead(part.data(), 9'000);
    EXPECT_EQ(first.GetBytesLeft(), 999u);
    // The archive has read ahead, so closing must move the file back to the first unused byte: 1 +
    // 9'000 = 9'001.
    first.Close();
    EXPECT_EQ(file.GetPosition(), 9'001u);
    CArchive second(&file, CArchive::load);
    EXPECT_EQ(second.Read(part.data(), 9'000), 999u);
    EXPECT_EQ(part[998], 'y');
}

TEST(File, ReplacesTheOldOneOnlyWhenClosed) {
    testkit::TemporaryFolder folder;
    const std::string name = folder.write("effect.pse", "old");
    const auto write = [&](bool fails) {
        CFile file(name.c_str(), CFile::modeCreate | CFile::modeWrite);
        CArchive archive(&file, CArchive::store);
        archive << CString("new");
        // Unwinding destroys the archive and the file without Close, and the old content must
        // remain.
        if (fails) AfxThrowMemoryException();
        // The archive closes first, as it still has to hand its buffered bytes to the file.
        archive.Close();
        file.Close();
    };
    EXPECT_THROW(write(true), CMemoryException*);
    EXPECT_EQ(testkit::readFile(name), "old");
    write(false);
    EXPECT_EQ(testkit::readFile(name), "\3new");

    CFile file(name.c_str(), CFile::modeRead);
    EXPECT_EQ(file.GetLength(), 4u);
    CString text;
    CArchive(&file, CArchive::load) >> text;
    EXPECT_EQ(text, "new");
    EXPECT_THROW(file.Write("x", 1), CFileException*);
    EXPECT_THROW(CFile((folder / "missing").c_str(), CFile::modeRead), CFileException*);
}
