/*
 * Checks listing, copying, moving, removing and creating files, and the writing of a file that
 * takes its target's place only on commit. The program brings its own open(), which can refuse
 * files without a name, so the ReplacingFile tests run once for each kind of disk. One static flag
 * steers it: the fixture sets it after probing the real disk and resets it afterwards. Some tests
 * change the state of the whole process, such as its user, current folder, signal handlers or
 * limits, and put it back before they end.
 */
#include "platform/services/Files.h"

#include "testkit/TemporaryFolder.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdarg>
#include <filesystem>

namespace fs = std::filesystem;
using namespace platform;
using testkit::readFile;

// Stands before the system's own, to be a disk that knows no files without a name.
static bool s_namelessFiles = true;
// A definition in the program itself is found before the one in the C library, so calls to open()
// that are linked by name arrive here. Everything but the refused case is passed on unchanged.
extern "C" int open(const char* path, int flags, ...) {
    va_list arguments;
    va_start(arguments, flags);
    const mode_t mode = flags & (O_CREAT | O_TMPFILE) ? va_arg(arguments, mode_t) : 0;
    va_end(arguments);
    // O_TMPFILE contains the bit of O_DIRECTORY, so all its bits are compared. Testing for any one
    // of them would also refuse the plain opening of a folder.
    if (!s_namelessFiles && (flags & O_TMPFILE) == O_TMPFILE) {
        errno = EOPNOTSUPP;
        return -1;
    }
    // RTLD_NEXT finds the definition after this one. Calling open() by name would come back here
    // without end.
    static auto real = reinterpret_cast<decltype(&open)>(::dlsym(RTLD_NEXT, "open"));
    return real(path, flags, mode);
}

namespace {

// Keeps the order in which listFolder returns the entries, so comparisons with the result also
// check the sorting.
std::vector<std::string> names(std::string_view pattern) {
    std::vector<std::string> names;
    for (const FileInfo& entry : listFolder(pattern)) names.push_back(entry.name);
    return names;
}

mode_t permissions(const std::string& path) {
    // Zeroed, so that a failing stat() yields no permissions instead of chance values.
    struct stat status = {};
    ::stat(path.c_str(), &status);
    // Cuts off the file type and keeps the permission bits with set-user-ID, set-group-ID and
    // sticky.
    return status.st_mode & 07777;
}

// Every test runs on both kinds of disks.
struct ReplacingFileTest : testing::TestWithParam<bool> {
    testkit::TemporaryFolder folder;
    void SetUp() override {
        // The flag is still true here, so this asks the real disk. The file has no name and is
        // gone once it is closed.
        const int nameless = ::open(folder.path().c_str(), O_WRONLY | O_TMPFILE, 0600);
        // Only the run that needs nameless files is skipped. The other one refuses them anyway and
        // works on such a disk too.
        if (nameless < 0 && GetParam()) GTEST_SKIP() << "This disk knows no files without a name";
        ::close(nameless);
        s_namelessFiles = GetParam();
    }
    // Needed by the next probe in SetUp, which must reach the real disk, and by tests outside this
    // fixture.
    void TearDown() override { s_namelessFiles = true; }
};
INSTANTIATE_TEST_SUITE_P(Disks, ReplacingFileTest, testing::Bool());

} // namespace

TEST(Files, ListsAFolderAlikeEverywhere) {
    testkit::TemporaryFolder folder;
    // Two of the names differ only in letter case, so their order must come from a second
    // comparison: B.zas is expected before b.zas.
    for (const char* name : {"b.zas", "B.zas", "A.ZAS", "c.txt", "plain"}) folder.write(name, "12345");
    createFolder(folder / "sub.zas");
    // Two files whose names read the same inside the system: one holds the Windows-1252 byte, the
    // other the UTF-8 form of the same letter.
    folder.write("twins/t\xFC", "as it is");
    folder.write("twins/t\xC3\xBC", "UTF-8");
    // A link to nothing. It must show up neither in listings nor in fileInfo.
    fs::create_symlink("nowhere", folder / "lost.zas");
    using Names = std::vector<std::string>;
    EXPECT_EQ(names(folder / "*.zas"), (Names{"A.ZAS", "B.zas", "b.zas", "sub.zas"}));
    // The pattern *.* also takes names without a dot, such as plain and twins.
    EXPECT_EQ(names(folder / "*.*"),
              (Names{"A.ZAS", "B.zas", "b.zas", "c.txt", "plain", "sub.zas", "twins"}));
    EXPECT_EQ(names(folder / "missing/*"), Names{});
    EXPECT_EQ(lastError(), "No such file or directory");

    const std::vector<FileInfo> twins = listFolder(folder / "twins/*");
    ASSERT_EQ(twins.size(), 2u);
    EXPECT_EQ(twins[0].name, twins[1].name);
    // The names are equal, so the sizes, 8 and 5 bytes, tell the files apart. The first entry must
    // be the file that a lookup by that name reaches.
    EXPECT_EQ(twins[0].size, fileInfo(folder / "twins/t\xFC")->size);
    EXPECT_NE(twins[0].size, twins[1].size);

    const std::optional<FileInfo> info = fileInfo(folder / "a.zas");
    ASSERT_TRUE(info);
    EXPECT_EQ(info->name, "A.ZAS");
    EXPECT_EQ(info->size, 5u);
    // 60 times 10'000'000 ticks is one minute, enough for a slow run.
    EXPECT_LT(now() - info->written, 60 * FileTime(10'000'000));
    EXPECT_TRUE(fileInfo(folder / "sub.zas")->directory);
    EXPECT_FALSE(fileInfo(folder / "lost.zas"));
}

TEST(Files, CopiesAndMovesWithoutLoss) {
    testkit::TemporaryFolder folder;
    const std::string one = folder.write("one", "1"), two = folder.write("two", "2");
    ASSERT_TRUE(setFileTime(one, 130'000'000'000'000'000));
    EXPECT_TRUE(copyFile(one, two));
    EXPECT_EQ(readFile(two), "1");
    EXPECT_EQ(fileInfo(two)->written, 130'000'000'000'000'000u);
    // Unlike copyFile, moveFile does not replace a target that exists.
    EXPECT_FALSE(moveFile(one, two));
    EXPECT_TRUE(moveFile(one, folder / "three"));
    EXPECT_EQ(readFile(folder / "three"), "1");
    EXPECT_FALSE(copyFile(one, two)); // the source is gone
    // A folder is no source for a copy. The failure must leave the target's text alone, as the
    // check after it shows.
    EXPECT_FALSE(copyFile(folder.path().native(), two));
    EXPECT_EQ(readFile(two), "1");

    ASSERT_TRUE(setReadOnly(two, true));
    EXPECT_TRUE(fileInfo(two)->readOnly);
    // The system itself asks only whether the folder may be written, so removeFile has to refuse a
    // read-only file on its own.
    EXPECT_FALSE(removeFile(two));
    ASSERT_TRUE(setReadOnly(two, false));
    EXPECT_TRUE(removeFile(two));

    // createFolder makes one level, and here the parent is missing; createFolders makes both. A
    // folder that is there already counts as success, even in another letter case, but a file of
    // that name does not.
    EXPECT_FALSE(createFolder(folder / "a/b"));
    EXPECT_TRUE(createFolders(folder / "a\\b"));
    EXPECT_TRUE(createFolder(folder / "A/B"));
    EXPECT_FALSE(createFolder(folder / "three"));
    EXPECT_FALSE(removeFolder(folder / "a"));
    // fopen() on Linux opens a folder for reading without complaint, so openFile must turn it away
    // itself.
    EXPECT_EQ(openFile(folder / "a", "rb"), nullptr);
}

TEST(Files, GoWhenTheirFolderAllowsItWhoeverWroteThem) {
    if (::geteuid() != 0) GTEST_SKIP() << "Only root can be two users.";
    testkit::TemporaryFolder folder;
    fs::permissions(folder.path(), fs::perms::all);
    const std::string file = folder.write("cell", "");
    constexpr uid_t nobody = 65534;
    // Only the effective user changes. The real one stays root, which allows the way back.
    ASSERT_EQ(::seteuid(nobody), 0);
    const bool removed = removeFile(file);
    // Comes before the result is checked, so that the checks and the removal of the folder run as
    // root again.
    ASSERT_EQ(::seteuid(0), 0);
    EXPECT_TRUE(removed);
}

TEST(Files, CreatesTemporaryOnesWhereTheyAreWanted) {
    testkit::TemporaryFolder folder;
    createFolder(folder / "Share");
    for (const std::string& share : {folder / "SHARE", folder / "SHARE\\"}) {
        const std::string name = temporaryFile("SCENE", share);
        // The disk says Share, but the returned name keeps the caller's spelling, and a separator
        // at the end is not doubled.
        EXPECT_TRUE(name.starts_with(folder / "SHARE\\SCENE")) << name; // as its other users call the share
        EXPECT_TRUE(fileInfo(name)) << name;
    }
    EXPECT_EQ(names(folder / "Share/SCENE*").size(), 2u);
    EXPECT_EQ(temporaryFile("SCENE", folder / "missing"), "");
    EXPECT_EQ(lastError(), "No such file or directory");
    // With no folder given the file lies outside the test's own folder, so it is removed at once.
    EXPECT_TRUE(removeFile(temporaryFile("SCENE")));
}

TEST(Files, KnowHowMuchTheDiskStillTakes) {
    testkit::TemporaryFolder folder;
    const std::uint64_t most = fs::space(folder.path()).capacity;
    const std::optional<std::uint64_t> free = freeDiskSpace(folder.path().native());
    ASSERT_TRUE(free);
    // Other programs use the disk meanwhile, so only the bounds can be checked, not an exact
    // number.
    EXPECT_TRUE(*free > 0 && *free <= most) << *free;
    EXPECT_FALSE(freeDiskSpace(folder / "missing"));
}

TEST_P(ReplacingFileTest, TakesTheTargetsPlaceOnlyWhenAllWentWell) {
    const std::string target = folder.write("level.lv2", "old");
    ::chmod(target.c_str(), 0640);
    {
        // Leaves its block without a commit. The target, found in spite of the other letter case,
        // must keep its old text.
        ReplacingFile file(folder / "LEVEL.LV2");
        ASSERT_TRUE(file.write("new text", 8));
        EXPECT_EQ(readFile(target), "old");
    }
    EXPECT_EQ(readFile(target), "old");

    ReplacingFile file(target);
    // Going back to the start overwrites the first letter only, which makes "new text" into "New
    // text".
    ASSERT_TRUE(file.write("new text", 8) && file.seek(0) && file.write("N", 1));
    // A program that is killed now leaves nothing behind where the disk can do that.
    EXPECT_EQ(names(folder / "*").size(), GetParam() ? 1u : 2u);
    ASSERT_TRUE(file.commit());
    EXPECT_EQ(readFile(target), "New text");
    // The new file takes over the permissions of the one it replaces.
    EXPECT_EQ(permissions(target), 0640u);
    EXPECT_FALSE(file.commit());

    ASSERT_TRUE(file.open(target));
    // As a signed offset this is -1, which the system refuses. The write after it would be fine by
    // itself but must fail too, and lastError must still name the first cause.
    EXPECT_FALSE(file.seek(~std::uint64_t(0)));
    EXPECT_FALSE(file.write("x", 1)); // failures stick
    EXPECT_FALSE(file.commit());
    EXPECT_EQ(lastError(), "Invalid argument");
    EXPECT_EQ(readFile(target), "New text");

    // From here on each open has to fail: for a read-only file, a folder, a device, an empty name
    // and a folder that is missing.
    ASSERT_TRUE(setReadOnly(target, true));
    EXPECT_FALSE(file.open(target));
    EXPECT_FALSE(file.open(folder.path().native()));
    EXPECT_FALSE(file.open("/dev/null"));
    EXPECT_FALSE(file.open(""));
    EXPECT_FALSE(file.open(folder / "missing\\"));
    EXPECT_EQ(names(folder / "*"), std::vector<std::string>{"level.lv2"}); // nothing is left lying about
}

TEST_P(ReplacingFileTest, WritesWhereALinkPoints) {
    folder.write("real/old", "old");
    fs::create_symlink("real/old", folder / "old");
    // This link points to a file that does not exist yet, so the commit has to create it there.
    // Putting the new file in the link's own place would destroy the link.
    fs::create_symlink("real/new", folder / "new");
    for (const char* name : {"old", "new"}) {
        ReplacingFile file(folder / name);
        EXPECT_TRUE(file.write("text", 4) && file.commit());
        EXPECT_TRUE(fs::is_symlink(folder / name));
        EXPECT_EQ(readFile(folder.path() / "real" / name), "text");
    }
}

TEST_P(ReplacingFileTest, FollowsNoLinkWhereStrangersWrite) {
    folder.write("own/secret", "secret");
    folder.write("share/level", "level");
    fs::create_symlink("../own/secret", folder / "share/file");
    fs::create_symlink("../own", folder / "share/folder");
    // The share itself is reached through a link. That one is still followed; only links below it
    // are not.
    fs::create_symlink("share", folder / "mount");
    ASSERT_EQ(::mkfifo((folder / "share/pipe").c_str(), 0666), 0);
    distrustLinksBelow(folder / "mount\\");
    // Spelled differently from the name that was registered, yet the same rule must hold for it.
    const std::string share = folder / "MOUNT\\";
    EXPECT_EQ(fileContent(share + "LEVEL"), "level");
    for (const char* mode : {"rb", "r+b", "wb"}) {
        EXPECT_FALSE(openFile(share + "file", mode)) << mode;
        EXPECT_FALSE(openFile(share + "folder\\secret", mode)) << mode;
        // Opening a pipe for reading normally waits for a writer. Here it must fail at once
        // instead of hanging.
        EXPECT_FALSE(openFile(share + "pipe", mode)) << mode;
    }
    EXPECT_FALSE(removeFile(share + "folder\\secret") || ReplacingFile(share + "folder\\secret").isOpen());
    EXPECT_EQ(fileContent(folder / "share/file"), "secret"); // not by way of the share's name

    // The name file is a link to the secret. Replacing puts a real file in the link's place, so
    // the secret stays as it was.
    for (const char* name : {"file", "new"}) {
        ReplacingFile file(share + name);
        EXPECT_TRUE(file.write("text", 4) && file.commit()) << lastError();
        EXPECT_EQ(fileContent(share + name), "text");
    }
    // Once createFolder has succeeded, the name no longer leads through the link: the new file is
    // written, and own gains nothing.
    EXPECT_TRUE(createFolder(share + "folder") && ReplacingFile(share + "folder\\new").commit());
    EXPECT_EQ(names(folder / "own/*"), std::vector<std::string>{"secret"});
    EXPECT_EQ(readFile(folder / "own/secret"), "secret");
}

// As a share does whose files other machines keep for a while.
TEST_P(ReplacingFileTest, GetsBackWhatAnotherMachineHolds) {
    // Static, because a signal handler cannot capture local variables.
    static int held;
    held = ::open(folder.write("level", "text").c_str(), O_RDONLY);
    // A read lease makes the kernel send SIGIO to its holder as soon as someone opens the file for
    // writing.
    if (::fcntl(held, F_SETLEASE, F_RDLCK) != 0) GTEST_SKIP() << "nobody can hold a file on this disk";
    const auto former = ::signal(SIGIO, [](int) { ::fcntl(held, F_SETLEASE, F_UNLCK); });
    distrustLinksBelow(folder.path().string());
    // This opening breaks the lease. The handler gives it back, and openFile has to succeed in the
    // end rather than report the file as busy.
    std::FILE* const file = openFile(folder / "level", "r+b");
    EXPECT_TRUE(file && std::fclose(file) == 0) << lastError();
    ::signal(SIGIO, former);
    ::close(held);
}

TEST_P(ReplacingFileTest, TakesAPathOnTheDiskAsItIs) {
    folder.write("README", "old");
    ReplacingFile file;
    // openPath does not look for another letter case, so readme appears beside README, which keeps
    // its text.
    EXPECT_TRUE(file.openPath(folder / "readme") && file.write("new", 3) && file.commit());
    EXPECT_EQ(readFile(folder / "README") + readFile(folder / "readme"), "oldnew");
}

TEST_P(ReplacingFileTest, StaysInTheFolderWhereItWasOpened) {
    const std::string before = currentFolder();
    ASSERT_TRUE(changeFolder(folder.path().native()));
    ReplacingFile file("name");
    // The name was relative. The commit has to reach the folder that was current at the opening,
    // not the one that is current now.
    ASSERT_TRUE(changeFolder(before));
    EXPECT_TRUE(file.commit());
    EXPECT_TRUE(fileInfo(folder / "name"));
}

TEST_P(ReplacingFileTest, ReportsAFullDisk) {
    const std::string target = folder.write("file", "old");
    const std::string text(2000, 'x');
    ReplacingFile file(target);
    EXPECT_TRUE(file.write(text.data(), text.size())); // lies in memory until the close

    // A limit stands in for the end of the disk.
    rlimit limit;
    ::getrlimit(RLIMIT_FSIZE, &limit);
    // Only the soft limit is lowered, to 1000 of the 2000 bytes, so that it can be raised again
    // without special rights.
    const rlimit small = {1000, limit.rlim_max};
    // Without this the signal would end the program. Ignored, it lets the write fail with an
    // error.
    const auto handler = ::signal(SIGXFSZ, SIG_IGN);
    ::setrlimit(RLIMIT_FSIZE, &small);
    // Kept in a variable, so that the limit is lifted before a failing check writes its report.
    const bool committed = file.commit();
    ::setrlimit(RLIMIT_FSIZE, &limit);
    ::signal(SIGXFSZ, handler);

    EXPECT_FALSE(committed);
    EXPECT_EQ(lastError(), "File too large");
    EXPECT_EQ(readFile(target), "old");
    EXPECT_EQ(names(folder / "*").size(), 1u);
}
