/*
 * Checks how File turns names into full paths, changes directories, and loads, saves, appends and
 * deletes on a real disk. The tests go through the shared File object, work in a temporary folder
 * from the base fixture and look at the outcome with the standard filesystem library. Settings
 * such as archive handling, override and the length limit belong to that shared object, so a
 * change holds for the calls that follow until it is set back.
 */
#include "bedrock/tests/TreeTest.h"
#include "platform/services/Files.h"

#include <sys/resource.h>

#include <csignal>
#include <memory>
#include <set>

namespace fs = std::filesystem;

namespace {

class FileTest : public TreeTest {};

// Keeps the result as a string of its own, since getFullPathName answers out of a buffer that
// belongs to File.
R_String resolved(const char* name) { return File->getFullPathName(name); }

// Lets files grow no further than a few bytes, as a full disk does.
class FullDisk {
public:
    // By default SIGXFSZ ends the process; ignored, it lets the write fail with an error that the
    // code can report. The initializer runs before the body, so the signal is off before the limit
    // applies.
    explicit FullDisk(rlim_t size) : m_signal(std::signal(SIGXFSZ, SIG_IGN)) {
        ::getrlimit(RLIMIT_FSIZE, &m_old);
        // Lowers the soft limit and keeps the hard one, because an ordinary process may raise the
        // soft limit again but not the hard one.
        const rlimit limit{size, m_old.rlim_max};
        ::setrlimit(RLIMIT_FSIZE, &limit);
    }
    // Undoes the steps in reverse: the limit goes first, so that no write can raise the signal
    // once its old handler is back.
    ~FullDisk() {
        ::setrlimit(RLIMIT_FSIZE, &m_old);
        std::signal(SIGXFSZ, m_signal);
    }

private:
    void (*m_signal)(int);
    rlimit m_old;
};

TEST_F(FileTest, StartsInTheProgramsFolder) {
    // Rebuilds the object at the same address, so that File stays a valid pointer. The current
    // path has to be set before construction, which takes the startup directory from it; nothing
    // may use File in between.
    std::destroy_at(File);
    fs::current_path(folder.path());
    std::construct_at(File);
    EXPECT_EQ(File->getStartupDirectory(), root);
    // Construction also moves the process into the program's own folder, after noting where it
    // started.
    EXPECT_EQ(fs::current_path(), fs::path(platform::programPath()).parent_path());
    EXPECT_EQ(File->getArchiveHandling(), 1);
    EXPECT_STREQ(File->getCurrentDirectory(), "\\");

    const R_File another; // shares the tree and leaves it alone
    EXPECT_EQ(File->getStartupDirectory(), root);
}

TEST_F(FileTest, ResolvesNamesBelowTheRoot) {
    fs::create_directories(folder / "a/b");
    File->changeDirectory("a/b");
    // The names need not exist, as only text is worked on. From \a\b, two of the four ".." in
    // "../../../../x" reach the root and the other two have no effect. A dot counts as a step only
    // when it stands alone, so "x." keeps its own.
    const std::pair<const char*, const char*> cases[] = {
        {"x.txt", "\\a\\b\\x.txt"},
        {"./x/./y.txt", "\\a\\b\\x\\y.txt"},
        {"x.\\y", "\\a\\b\\x.\\y"},
        {"..\\x", "\\a\\x"},
        {"../../../../x", "\\x"}, // never above the root
        {"/c/../d/", "\\d"},
        {"\\", "\\"},
        {"", "\\a\\b"},
    };
    for (const auto& [name, absolute] : cases) EXPECT_EQ(resolved(name), absolute) << name;
    EXPECT_EQ(resolved(File->getFullPathName("x")), "\\a\\b\\x"); // its own buffer as the argument

    R_String part;
    // The path ends in a backslash, so that a file name can be appended directly; getFilename
    // below drops the folders even when they are relative.
    File->getPath("x.txt", part);
    EXPECT_EQ(part, "\\a\\b\\");
    File->getFilename("c/x.txt", part);
    EXPECT_EQ(part, "x.txt");
}

TEST_F(FileTest, ResolvesOrdinaryPathsWithArchiveHandlingOff) {
    File->setArchiveHandling(0);
    EXPECT_EQ(File->getCurrentDirectory(), root + "\\");
    EXPECT_EQ(resolved("./a/../x").c_str(), root + "\\x");
    EXPECT_EQ(resolved("/home/./ada/../levels"), "\\home\\ada\\..\\levels"); // links may matter
    // A server or drive prefix makes a name absolute: the current directory stays out of it and
    // just the slashes are turned.
    EXPECT_EQ(resolved("\\\\server\\share"), "\\\\server\\share");
    EXPECT_EQ(resolved("D:/levels/x"), "D:\\levels\\x");

    folder.write("a/x.txt", "here");
    File->changeDirectory((folder / "a/../a").c_str());
    File->changeDirectory("..");
    EXPECT_EQ(resolved("x").c_str(), root + "\\x");
    // Letter case is ignored in absolute paths too: A/X.TXT finds a/x.txt.
    EXPECT_EQ(load((folder / "A/X.TXT").c_str()), "here");

    File->changeDirectory("C:\\"); // the disk's root when no setting says otherwise
    // A name that starts with a backslash but has no drive takes the drive of the current
    // directory.
    EXPECT_EQ(resolved("\\levels\\x"), "C:\\levels\\x");
    EXPECT_EQ(resolved("..\\levels"), "C:\\levels");
}

TEST_F(FileTest, ChangesAndRestoresDirectories) {
    fs::create_directories(folder / "a/b");
    File->changeDirectory("\\a\\b\\");
    File->changeDirectory(".");
    File->changeDirectory("");
    EXPECT_STREQ(File->getCurrentDirectory(), "\\a\\b\\");
    {
        R_FileDirectoryChange change("..");
        EXPECT_STREQ(File->getCurrentDirectory(), "\\a\\");
        // A second change through the same object does not replace what it restores: the end of
        // the scope leads back to \a\b\, not to \a\.
        change.construct("\\");
        EXPECT_STREQ(File->getCurrentDirectory(), "\\");
    }
    EXPECT_STREQ(File->getCurrentDirectory(), "\\a\\b\\");
    // The constructor throws before anything has changed, so there is nothing to restore.
    EXPECT_EQ(errorOf([] { R_FileDirectoryChange("none"); }), "Directory /a/b/none not found");
    EXPECT_STREQ(File->getCurrentDirectory(), "\\a\\b\\");
    EXPECT_EQ(errorOf([] { File->setFileSystemRoot("/no/such/folder"); }),
              "Directory /no/such/folder not found");
    EXPECT_TRUE(File->isDirectory("\\a")); // the old root holds
}

TEST_F(FileTest, LimitsTheLengthOfNames) {
    // The limit is 42 characters for the last part of a name; tooLong has 43 there.
    const std::string longest(42, 'n'), tooLong = "folder/" + longest + "n";
    EXPECT_FALSE(File->exists(tooLong.c_str()));
    File->enableFilenameLengthLimitation(true);
    // The folder alone has 43 characters, which is allowed because the path is not counted.
    EXPECT_FALSE(File->exists(("a-folder-of-any-length-that-you-like-or-not/" + longest).c_str()));
    EXPECT_EQ(errorOf([&] { File->exists(tooLong.c_str()); }),
              "File name \"folder/" + longest + "n\" (excluding path) exceeds 42 characters");
    // File outlives this test, so the limit must not stay on for the next one.
    File->enableFilenameLengthLimitation(false);
}

TEST_F(FileTest, LoadsFromDisk) {
    folder.write("Data/notes.txt", "some notes");
    folder.write("empty", "");
    EXPECT_EQ(load("data/NOTES.txt"), "some notes");
    EXPECT_EQ(load("data/notes.txt", 4), "some");
    // Ten dots for the ten bytes of the file. The exclamation mark behind them would be lost if
    // load wrote a terminating zero or one byte too many.
    char buffer[] = "..........!";
    File->load(buffer, "data/notes.txt", 4);
    EXPECT_STREQ(buffer, "some......!");
    File->load(buffer, "data/notes.txt");
    EXPECT_STREQ(buffer, "some notes!");
    EXPECT_EQ(File->size("data/notes.txt"), 10u);
    EXPECT_EQ(File->getMethod("data/notes.txt"), 3);
    EXPECT_EQ(File->where("data"), R_File::OnDisk);

    // Asking for 11 of 10 bytes is an error, not a short result.
    EXPECT_EQ(errorOf([] { File->load("data/notes.txt", 11); }),
              "Unable to read data from \"" + folder.path().string() + "/data/notes.txt\"");
    EXPECT_EQ(errorOf([] { File->load("empty"); }), "File empty is corrupted");
    EXPECT_EQ(errorOf([] { File->load("none"); }), "File /none not found below " + folder.path().string());
    EXPECT_EQ(errorOf([] { File->load("data"); }), "File /data not found below " + folder.path().string());
    EXPECT_EQ(errorOf([] { File->size("none"); }), "File /none not found below " + folder.path().string());
    EXPECT_EQ(File->getMethod("none"), -1);
    EXPECT_EQ(File->timeStamp("none"), 0u);

    // 2^32 is the first size that 32 bits cannot hold; cut down, it would pass for 0. The hole
    // takes next to no disk space.
    fs::resize_file(folder / "empty", 1ull << 32); // a hole
    EXPECT_NE(errorOf([] { File->size("empty"); }), "");
    EXPECT_NE(errorOf([] { File->load("empty"); }), "");
}

TEST_F(FileTest, SavesWithoutLosingTheOldFile) {
    const auto content = [&](const char* name) { return testkit::readFile(folder / name); };
    ASSERT_TRUE(File->save("new/level.lv2", "first", 5)); // one folder is made
    // With two folders missing, save gives up instead of making the whole path.
    EXPECT_FALSE(File->save("new/and/newer/level.lv2", "first", 5));
    // The name matches the existing file regardless of case, so the old content is replaced and no
    // second file appears.
    ASSERT_TRUE(File->save("NEW/LEVEL.lv2", "2nd", 3));
    EXPECT_EQ(content("new/level.lv2"), "2nd");

    File->setOverride(0);
    EXPECT_FALSE(File->save("new/level.lv2", "third", 5));
    // Override off protects existing files, but a new name can still be written, even with no
    // bytes.
    EXPECT_TRUE(File->save("other", "", 0));
    File->setOverride(1);
    platform::setReadOnly(folder / "new/level.lv2", true);
    EXPECT_FALSE(File->save("new/level.lv2", "third", 5));
    EXPECT_EQ(platform::lastError(), "The file is read-only");
    EXPECT_FALSE(File->del("new/level.lv2"));
    platform::setReadOnly(folder / "new/level.lv2", false);
    {
        // The five bytes of "third" do not fit into four. The inner scope lifts the limit before
        // the results are looked at.
        const FullDisk full(4);
        EXPECT_FALSE(File->save("new/level.lv2", "third", 5));
        EXPECT_FALSE(File->append("new/level.lv2", "third", 5));
        EXPECT_FALSE(File->append("new/log", "third", 5));
    }
    EXPECT_EQ(content("new/level.lv2"), "2nd");
    // The one entry is level.lv2: neither a temporary file nor a half-written log may remain.
    EXPECT_EQ(std::distance(fs::directory_iterator(folder / "new"), {}), 1); // nothing is left behind

    EXPECT_TRUE(File->append("new/level.lv2", "+3rd", 4));
    EXPECT_EQ(content("new/level.lv2"), "2nd+3rd");
    EXPECT_TRUE(File->del("new/level.lv2"));
    EXPECT_FALSE(File->del("new/level.lv2"));
}

TEST_F(FileTest, FindsFreeNames) {
    char name[256];
    EXPECT_TRUE(File->tmpName(name, "tmp%03d.dat"));
    EXPECT_STREQ(name, "tmp000.dat");
    folder.write("tmp000.dat", "");
    folder.write("tmp001.dat", "");
    EXPECT_TRUE(File->tmpName(name, "tmp%03d.dat"));
    EXPECT_STREQ(name, "tmp002.dat");
    // Without a number in the pattern there is one candidate, and it is taken; the buffer then
    // holds an empty name, not the taken one.
    EXPECT_FALSE(File->tmpName(name, "tmp000.dat"));
    EXPECT_STREQ(name, "");
}

TEST_F(FileTest, StampsGrowWithTime) {
    folder.write("a", "");
    platform::setFileTime(folder / "a", platform::toFileTime({2004, 2, 0, 29, 12, 30, 15, 0}));
    // Each field is a digit in a mixed base: year 9 for 2004, so years count from 1995, then
    // month, day, hour, minute and second, giving 297174615. Every month has room for 31 days, so
    // stamps can be ordered, but their difference is not a number of seconds.
    EXPECT_EQ(File->timeStamp("a"), ((((9u * 12 + 2) * 31 + 29) * 24 + 12) * 60 + 30) * 60 + 15);
}

} // namespace
