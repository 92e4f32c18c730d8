/*
 * Tests the sums, the scrambling and the blocks by themselves, then how File finds, lists and
 * reads members of archives, and finally how it refuses damaged ones. The ArchiveTest cases write
 * what ArchiveBuilder makes into a folder of their own. Archives there come into use through
 * reload(), which sets the root again, or by name through enablePriorityArchive(). File keeps its
 * root, current directory and open archives from call to call, so the order of steps within a test
 * matters.
 */
#include "bedrock/tests/ArchiveBuilder.h"
#include "bedrock/tests/TreeTest.h"
#include "platform/services/Files.h"

#include <sys/resource.h>

#include <cstring>

namespace {

std::span<const std::uint8_t> bytesOf(std::string_view text) {
    return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

// Long enough to compress, and not of one kind.
const std::string story = [] {
    std::string text;
    // i * i stays below 25 million, well within an int. The squares repeat after 977 lines, which
    // gives the compressor something to find.
    for (int i = 0; i < 5000; ++i) text += "line " + std::to_string(i * i % 977) + "\n";
    return text;
}();

class ArchiveTest : public TreeTest {
protected:
    void write(const char* name, const ArchiveBuilder& archive) { folder.write(name, archive.bytes()); }
    void reload() { File->setFileSystemRoot(folder.path().c_str()); }

    static std::vector<std::string> list(const char* pattern) {
        std::vector<std::string> names;
        // findNext() takes no argument and goes on with the search that findFirst() began, so no
        // other search may start inside this loop.
        for (const char* name = File->findFirst(pattern); name; name = File->findNext())
            names.push_back(name);
        return names;
    }
};

TEST(ArchiveFormatTest, SumsAndScrambles) {
    // The well-known check value of CRC-32 for these nine digits.
    EXPECT_EQ(R_File::CRC32("123456789", 9), 0xCBF43926u);
    EXPECT_EQ(R_File::CRC32("", 0), 0u);
    // Whatever the length, eight bytes at a time give what single bytes give.
    std::uint32_t crc = 0xFFFFFFFF;
    // At the start of each round crc holds the state after the first length bytes, not yet
    // inverted, so ~crc is their sum. The next byte is worked in only after the comparison. For
    // length 0 that gives ~0xFFFFFFFF = 0, as for the empty string above.
    for (std::size_t length = 0; length < 100; ++length) {
        EXPECT_EQ(zas::crc32(bytesOf(story).first(length)), ~crc) << length;
        crc ^= std::uint8_t(story[length]);
        for (int bit = 0; bit < 8; ++bit) crc = crc >> 1 ^ (crc & 1 ? 0xEDB88320u : 0u);
    }

    // Takes in both sides of the sign bit and both ends of the range. Even seed 0 has to change
    // the text.
    for (const std::uint32_t seed : {0u, 1u, 77u, 0x7FFFFFFFu, 0x80000000u, 0xFFFFFFFFu}) {
        std::string text = story;
        const std::span bytes(reinterpret_cast<std::uint8_t*>(text.data()), text.size());
        zas::scramble(bytes, seed);
        EXPECT_NE(text, story);
        zas::unscramble(bytes, seed);
        EXPECT_EQ(text, story) << seed;
    }
}

TEST(ArchiveFormatTest, BlocksCarryTheirSizes) {
    using Bytes = std::unique_ptr<char, void (*)(char*)>;
    const auto roundTrip = [](char* (*make)(const void*, unsigned), char* (*undo)(const char*, unsigned)) {
        for (const std::string& text : {std::string(), story}) {
            // The functions return memory that R_File::free() has to release, so the pointers
            // carry it as their deleter, also when an expectation fails.
            const Bytes block(make(text.data(), text.size()), R_File::free);
            const Bytes plain(undo(block.get(), R_File::WholeFile), R_File::free);
            // The length comes from the original, as the functions return a bare pointer.
            EXPECT_EQ(std::string(plain.get(), text.size()), text);
            EXPECT_NE(errorOf([&] { undo(block.get(), text.empty() ? 3 : 100); }), ""); // cut
            block.get()[7] = 1; // a size that nothing behind it can make
            EXPECT_NE(errorOf([&] { undo(block.get(), R_File::WholeFile); }), "");
        }
    };
    roundTrip(R_File::compress, R_File::decompress);
    roundTrip(R_File::encrypt, R_File::decrypt);
}

// The members cover each way of storing, the root and directories below it, names beyond ASCII and
// a member with no bytes.
TEST_F(ArchiveTest, ServesMembersLikeFiles) {
    write("game.zas", ArchiveBuilder()
                          .add("\\readme.txt", "read me")
                          .add("\\data\\story.txt", story, zas::Compressed)
                          .add("\\data\\secret.txt", story, zas::CompressedAndScrambled)
                          .add("\\data\\empty", "")
                          .add("\\W\xE4nde\\Gr\xFCn.txt", "green"));
    reload();
    // Names are found whatever their letter case, with slashes of either kind and with or without
    // one in front.
    EXPECT_EQ(load("README.TXT"), "read me");
    EXPECT_EQ(load("Wände/Grün.txt"), "green"); // as sources spell it
    EXPECT_EQ(load("/data/Story.txt"), story);
    EXPECT_EQ(load("data\\secret.txt"), story);
    EXPECT_EQ(File->size("data/secret.txt"), story.size());
    EXPECT_EQ(File->getMethod("data/secret.txt"), 2);
    // The date that add() gives, 29 February 2004, 12:30:15. Years count from 1995, so 2004 is 9,
    // and each month counts as 31 days. The result, 297174615, puts dates in order but is no true
    // number of seconds.
    EXPECT_EQ(File->timeStamp("readme.txt"), ((((9u * 12 + 2) * 31 + 29) * 24 + 12) * 60 + 30) * 60 + 15);
    EXPECT_EQ(File->where("data/story.txt"), R_File::InArchive);
    EXPECT_EQ(File->where("DATA"), R_File::InArchive);
    EXPECT_EQ(File->where("data/stor"), R_File::Nowhere);
    EXPECT_TRUE(File->isDirectory("data"));
    EXPECT_FALSE(File->isDirectory("readme.txt"));
    File->changeDirectory("data");
    // A member of no bytes is found, yet load() refuses it.
    EXPECT_EQ(errorOf([] { File->load("empty"); }), "File empty is corrupted");
    // From here on plain names start in data, and the message shows the full path that was tried.
    // A leading backslash, as in the loop below, starts at the root again.
    EXPECT_EQ(errorOf([] { File->load("readme.txt"); }),
              "File /data/readme.txt not found below " + folder.path().string());

    // Never more than the caller's buffer is said to hold.
    for (const char* name : {"\\readme.txt", "story.txt", "secret.txt"}) {
        // Seven dots and the closing zero. Four bytes are loaded, so the last three dots must
        // still be there, whether the member is stored, compressed or also scrambled.
        char buffer[8] = ".......";
        File->load(buffer, name, 4);
        EXPECT_STREQ(buffer + 4, "...") << name;
        EXPECT_EQ(std::string(buffer, 4), load(name).substr(0, 4));
        EXPECT_NE(errorOf([&] { File->load(name, File->size(name) + 1); }), "");
    }

    // A file on disk goes before the member of the same path, and does so without a reload.
    folder.write("data/story.txt", "from disk");
    EXPECT_EQ(load("story.txt"), "from disk");
    EXPECT_EQ(File->where("story.txt"), R_File::OnDisk);

    File->setArchiveHandling(0);
    EXPECT_FALSE(File->exists("readme.txt"));
    File->setArchiveHandling(1);
    EXPECT_TRUE(File->exists("readme.txt"));
}

TEST_F(ArchiveTest, ListsDiskThenArchives) {
    folder.write("data/disk.txt", "");
    write("a.zas", ArchiveBuilder().add("\\data\\one.txt", "").add("\\data\\maps\\deep\\x.txt", ""));
    write("b.zas", ArchiveBuilder().add("\\data\\maps\\two.txt", "").add("\\data\\two.txt", ""));
    reload();
    using Names = std::vector<std::string>;
    // Disk entries come first, then directories from the archives, then their files. Only b.zas
    // has a record for "\data\maps\"; a.zas has one for "\data\maps\deep\", which does not make
    // maps an entry.
    EXPECT_EQ(list("data\\*"), (Names{"disk.txt", "maps", "one.txt", "two.txt"}));
    EXPECT_EQ(list("/data/T*.?xt"), Names{"two.txt"});
    // "*.*" also matches names without a dot. Equal names are not merged: data comes once from
    // disk and once from each archive.
    EXPECT_EQ(list("*.*"), (Names{"a.zas", "b.zas", "data", "data", "data"}));
    EXPECT_EQ(list("none\\*"), Names());
    File->setArchiveHandling(0);
    EXPECT_EQ(list("data\\*"), Names{"disk.txt"});
}

TEST_F(ArchiveTest, LosesNothingThatDiffersInLetterCaseAlone) {
    write("x.zas", ArchiveBuilder()
                       .add("\\Art\\wall", "Art")
                       .add("\\art\\floor", "art")
                       .add("\\art\\Wall", "another")
                       .add("\\art\\wall", "exact"));
    reload();
    // A path in the exact letter case wins, and only without one does case stop mattering. So
    // "art/wall" gives "exact" and not "another", while "ART/FLOOR" still finds "\art\floor". A
    // listing ignores case and returns all four members.
    EXPECT_EQ(load("art/floor"), "art");
    EXPECT_EQ(load("ART/FLOOR"), "art");
    EXPECT_EQ(load("Art/wall"), "Art");
    EXPECT_EQ(load("art/wall"), "exact");
    EXPECT_EQ(list("art\\*").size(), 4u);
}

TEST_F(ArchiveTest, ListsNoEntryThatLeadsBack) {
    ArchiveBuilder archive;
    archive.add("\\data\\good", "").add("\\data\\sub\\x", "");
    // Each name goes in once as a directory and once as a file. The file is added as x and renamed
    // afterwards, because add() would split a name at a backslash, as in the last one below.
    for (const char* name : {".", "..", "", "./", "sub/.."}) {
        archive.addDirectory("\\data\\" + std::string(name) + "\\");
        archive.add("\\data\\x", "").files.back().name = name;
    }
    archive.add("\\data\\x", "").files.back().name = "sub\\..";
    write("x.zas", archive);
    reload();
    EXPECT_EQ(list("data\\*"), (std::vector<std::string>{"sub", "good"}));
}

TEST_F(ArchiveTest, SearchesInOrderAndForgetsNothing) {
    const auto archive = [](const char* content, std::uint32_t id = zas::ArchiverID) {
        ArchiveBuilder builder;
        builder.header.archiverID = id;
        return builder.add("\\who", content);
    };
    // These names show that neither the order nor the ending depends on letter case: a.ZAS is
    // searched before B.zas. c.zas lies in a folder that has to be named first, and first.dat
    // lacks the ending, so it serves only when enabled by name.
    write("B.zas", archive("b"));
    write("a.ZAS", archive("a"));
    write("more/c.zas", archive("c").add("\\more", "c"));
    write("first.dat", archive("priority", 5));
    const auto archivesFollow = [&] { return load("who") == "a" && File->exists("\\more"); };
    // False for an empty path as for a missing folder, yet the archives of the root serve
    // afterwards, although this test never calls reload().
    EXPECT_FALSE(File->setSecondaryArchiveSearchPath(""));
    EXPECT_EQ(load("who"), "a");
    EXPECT_FALSE(File->setSecondaryArchiveSearchPath("none"));
    EXPECT_TRUE(File->setSecondaryArchiveSearchPath("more"));
    EXPECT_STREQ(File->getSecondaryArchiveSearchPath(), "more\\");
    EXPECT_TRUE(archivesFollow());
    // Passes while all archives in use carry this ID. first.dat carries 5, so the same call throws
    // once it is enabled.
    File->verifyArchiverID(zas::ArchiverID);

    File->enablePriorityArchive("first.dat");
    EXPECT_EQ(load("who"), "priority");
    EXPECT_EQ(errorOf([] { File->verifyArchiverID(zas::ArchiverID); }),
              "Archive \"" + folder.path().string() + "/first.dat\" is not compatible with this program");
    // Read anew while handling is off: neither twice there, nor mistaken for the priority archive.
    File->setArchiveHandling(0);
    File->verifyArchiverID(zas::ArchiverID);
    // No setArchiveHandling(1) follows, and still the archives answer below. "who" is listed four
    // times, once each from first.dat, a.ZAS, B.zas and c.zas.
    EXPECT_TRUE(File->setSecondaryArchiveSearchPath("more"));
    EXPECT_EQ(load("who"), "priority");
    EXPECT_EQ(list("who").size(), 4u);
    File->disablePriorityArchive();
    // A second call with nothing enabled must change nothing.
    File->disablePriorityArchive();
    EXPECT_FALSE(File->isPriorityArchiveEnabled());
    EXPECT_TRUE(archivesFollow());
    EXPECT_EQ(list("who").size(), 3u);

    // A failed attempt leaves no priority archive enabled and the other archives in use.
    EXPECT_NE(errorOf([] { File->enablePriorityArchive("none"); }), "");
    EXPECT_FALSE(File->isPriorityArchiveEnabled());
    EXPECT_TRUE(archivesFollow());
}

TEST_F(ArchiveTest, StaysWithTheArchiveThatWasThereWhenAnotherTakesItsPlace) {
    write("x.zas", ArchiveBuilder().add("\\a", "old one").add("\\b", story, zas::Compressed));
    reload();
    // The extra member in front moves the data of the others, so places remembered from the old
    // archive would give wrong text in the new one.
    write("next", ArchiveBuilder().add("\\0", "in the way").add("\\a", "new one").add("\\b", "b"));
    // Renaming replaces the entry in the folder, while a file that is already open keeps its old
    // content.
    std::filesystem::rename(folder / "next", folder / "x.zas");
    EXPECT_EQ(load("a"), "old one");
    {
        rlimit before;
        ::getrlimit(RLIMIT_NOFILE, &before);
        // With a limit of 0 no further file can be opened, but open ones still work, so load() has
        // to read through the one it holds. The hard limit stays as it was, because an ordinary
        // process may raise the soft one only up to it. The old limit must be back before
        // reload(), which has to open the new archive.
        const rlimit none{0, before.rlim_max}; // the game has used up all that it may open
        ::setrlimit(RLIMIT_NOFILE, &none);
        EXPECT_EQ(load("b"), story);
        ::setrlimit(RLIMIT_NOFILE, &before);
    }
    reload();
    EXPECT_EQ(load("a"), "new one");
}

TEST_F(ArchiveTest, ReportsEveryChangedByteOfItsTables) {
    const std::string sound = ArchiveBuilder().add("\\data\\a", "content").bytes();
    const std::string path = folder / "x.dat", name = "\"" + folder.path().string() + "/x.dat\"";
    // Everything before the member's data, which is stored plainly and comes last.
    const std::size_t tables = sound.size() - std::strlen("content");
    for (std::size_t i = 4; i < tables; ++i) {
        std::string changed = sound;
        // Flips a single bit, so the byte differs whatever it was.
        changed[i] ^= 0x10;
        folder.write("x.dat", changed);
        EXPECT_EQ(errorOf([&] { File->enablePriorityArchive("x.dat"); }), "Archive " + name + " is corrupted")
            << i;
    }
    // Cut short at each length, the archive gives another message than a changed one.
    for (std::size_t size = 0; size < tables; ++size) {
        folder.write("x.dat", sound.substr(0, size));
        EXPECT_EQ(errorOf([&] { File->enablePriorityArchive("x.dat"); }), "Unable to read data from " + name)
            << size;
    }
    EXPECT_EQ(errorOf([&] { File->enablePriorityArchive("y.dat"); }),
              "Archive " + folder.path().string() + "/y.dat not found");

    ArchiveBuilder old;
    // The sums are right for this header, so the version alone is the reason for refusal.
    old.header.version = 1.1f;
    write("x.dat", old);
    EXPECT_EQ(errorOf([&] { File->enablePriorityArchive("x.dat"); }),
              "Archive " + name + " is v1.10 and BEDROCK-module is v1.20 - Update your archive");
}

// Sums that are right and numbers that are not.
TEST_F(ArchiveTest, BelievesNoNumberThatCannotBe) {
    using Falsify = void (*)(ArchiveBuilder&);
    // Each makes a header or record contradict the archive: more files than the one there, tables
    // of nearly 4 GB, or directory 1 where only the root, 0, exists. They run before bytes(), so
    // the sums match and only a check of the numbers themselves can refuse them.
    const Falsify tables[] = {
        [](ArchiveBuilder& a) { a.header.fileCount = 3; },
        [](ArchiveBuilder& a) { a.header.fileCount = 0xFFFFFFFF; },
        [](ArchiveBuilder& a) { a.header.directoryCount = 0x80000000; },
        [](ArchiveBuilder& a) { a.header.fileTableSize = 0xFFFFFF00; },
        [](ArchiveBuilder& a) { a.header.directoryTableSize = 0xFFFFFF00; },
        [](ArchiveBuilder& a) { a.files[0].record.directory = 1; },
    };
    const auto enable = [] { File->enablePriorityArchive("x.dat"); };
    for (const Falsify& falsify : tables) {
        // add() returns a reference to the temporary builder, which is gone after this line, so
        // the result must be copied and not bound to a reference.
        ArchiveBuilder archive = ArchiveBuilder().add("\\a", "content");
        falsify(archive);
        write("x.dat", archive);
        // The index of the case, for the message. It needs falsify to be a reference into the
        // array.
        EXPECT_NE(errorOf(enable), "") << &falsify - tables;
    }

    // These leave header and tables consistent, so the archive opens and the fault shows only when
    // "b" is read. A method of 4 or 0 has to be refused whichever way the member was stored.
    const Falsify members[] = {
        [](ArchiveBuilder& a) {
            a.files[0].record.storedSize = 0xFFFFFFFF;
        }, // the next one lies past the end
        [](ArchiveBuilder& a) { a.files[1].record.storedSize += 1; },
        [](ArchiveBuilder& a) { a.files[1].record.size = 0xFFFFFFFE; },
        [](ArchiveBuilder& a) { a.files[1].record.size -= 1; },
        [](ArchiveBuilder& a) { a.files[1].record.method = 4; },
        [](ArchiveBuilder& a) { a.files[1].record.method = 0; },
        [](ArchiveBuilder& a) { a.files[1].stored[4] ^= 1; },
        [](ArchiveBuilder& a) { a.files[1].stored.resize(5), a.files[1].record.storedSize = 5; },
    };
    for (const zas::Method method : {zas::Compressed, zas::CompressedAndScrambled, zas::Stored})
        for (const Falsify& falsify : members) {
            ArchiveBuilder archive = ArchiveBuilder().add("\\a", "content").add("\\b", story, method);
            falsify(archive);
            // Of all the cases only the flipped byte changes stored[4]. In a plainly stored member
            // that is mere content and breaks no rule that load() could check.
            if (method == zas::Stored && archive.files[1].stored[4] != story[4]) continue; // no header there
            write("x.dat", archive);
            // Not wrapped in errorOf(), as opening has to succeed here.
            enable();
            const std::string corrupted = "Archive \"" + folder.path().string() + "/x.dat\" is corrupted";
            EXPECT_EQ(errorOf([] { R_File::free(File->load("b")); }), corrupted) << &falsify - members;
            EXPECT_EQ(errorOf([] { R_FileStream("b"); }), corrupted) << &falsify - members;
        }
}

} // namespace
