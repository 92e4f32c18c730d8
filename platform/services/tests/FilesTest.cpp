#include "platform/services/Files.h"

#include "testkit/TemporaryFolder.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>

using namespace platform;
using testkit::readFile;

namespace {

std::vector<std::string> names(std::string_view pattern) {
    std::vector<std::string> names;
    for (const FileInfo& entry : listFolder(pattern)) names.push_back(entry.name);
    return names;
}

mode_t permissions(const std::string& path) {
    struct stat status = {};
    ::stat(path.c_str(), &status);
    return status.st_mode & 07777;
}

} // namespace

TEST(Files, ListsAFolderAlikeEverywhere) {
    testkit::TemporaryFolder folder;
    for (const char* name : {"b.zas", "B.zas", "A.ZAS", "c.txt", "plain"}) folder.write(name, "12345");
    createFolder(folder / "sub.zas");
    std::filesystem::create_symlink("nowhere", folder / "lost.zas");
    using Names = std::vector<std::string>;
    EXPECT_EQ(names(folder / "*.zas"), (Names{"A.ZAS", "B.zas", "b.zas", "sub.zas"}));
    EXPECT_EQ(names(folder / "*.*"), (Names{"A.ZAS", "B.zas", "b.zas", "c.txt", "plain", "sub.zas"}));
    EXPECT_EQ(names(folder / "missing/*"), Names{});
    EXPECT_EQ(lastError(), "No such file or directory");

    const std::optional<FileInfo> info = fileInfo(folder / "a.zas");
    ASSERT_TRUE(info);
    EXPECT_EQ(info->name, "A.ZAS");
    EXPECT_EQ(info->size, 5u);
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
    EXPECT_FALSE(moveFile(one, two));
    EXPECT_TRUE(moveFile(one, folder / "three"));
    EXPECT_EQ(readFile(folder / "three"), "1");
    EXPECT_FALSE(copyFile(one, two)); // the source is gone
    EXPECT_FALSE(copyFile(folder.path().native(), two));
    EXPECT_EQ(readFile(two), "1");

    ASSERT_TRUE(setReadOnly(two, true));
    EXPECT_TRUE(fileInfo(two)->readOnly);
    EXPECT_FALSE(removeFile(two));
    ASSERT_TRUE(setReadOnly(two, false));
    EXPECT_TRUE(removeFile(two));

    EXPECT_FALSE(createFolder(folder / "a/b"));
    EXPECT_TRUE(createFolders(folder / "a\\b"));
    EXPECT_TRUE(createFolder(folder / "A/B"));
    EXPECT_FALSE(createFolder(folder / "three"));
    EXPECT_FALSE(removeFolder(folder / "a"));
    EXPECT_EQ(openFile(folder / "a", "rb"), nullptr);
}

TEST(ReplacingFile, TakesTheTargetsPlaceOnlyWhenAllWentWell) {
    testkit::TemporaryFolder folder;
    const std::string target = folder.write("level.lv2", "old");
    ::chmod(target.c_str(), 0640);
    {
        ReplacingFile file(folder / "LEVEL.LV2");
        ASSERT_TRUE(file.write("new text", 8));
        EXPECT_EQ(readFile(target), "old");
    }
    EXPECT_EQ(readFile(target), "old");

    ReplacingFile file(target);
    ASSERT_TRUE(file.write("new text", 8) && file.seek(0) && file.write("N", 1));
    ASSERT_TRUE(file.commit());
    EXPECT_EQ(readFile(target), "New text");
    EXPECT_EQ(permissions(target), 0640u);
    EXPECT_FALSE(file.commit());

    ASSERT_TRUE(file.open(target));
    EXPECT_FALSE(file.seek(~std::uint64_t(0)));
    EXPECT_FALSE(file.write("x", 1)); // failures stick
    EXPECT_FALSE(file.commit());
    EXPECT_EQ(lastError(), "Invalid argument");
    EXPECT_EQ(readFile(target), "New text");

    ASSERT_TRUE(setReadOnly(target, true));
    EXPECT_FALSE(file.open(target));
    EXPECT_FALSE(file.open(folder.path().native()));
    EXPECT_FALSE(file.open("/dev/null"));
    EXPECT_FALSE(file.open(""));
    EXPECT_FALSE(file.open(folder / "missing\\"));
    EXPECT_EQ(names(folder / "*"), std::vector<std::string>{"level.lv2"}); // nothing is left lying about
}

TEST(ReplacingFile, WritesWhereALinkPoints) {
    testkit::TemporaryFolder folder;
    folder.write("real/old", "old");
    std::filesystem::create_symlink("real/old", folder / "old");
    std::filesystem::create_symlink("real/new", folder / "new");
    for (const char* name : {"old", "new"}) {
        ReplacingFile file(folder / name);
        EXPECT_TRUE(file.write("text", 4) && file.commit());
        EXPECT_TRUE(std::filesystem::is_symlink(folder / name));
        EXPECT_EQ(readFile(folder.path() / "real" / name), "text");
    }
}

TEST(ReplacingFile, StaysInTheFolderWhereItWasOpened) {
    testkit::TemporaryFolder folder;
    const std::string before = currentFolder();
    ASSERT_TRUE(changeFolder(folder.path().native()));
    ReplacingFile file("name");
    ASSERT_TRUE(changeFolder(before));
    EXPECT_TRUE(file.commit());
    EXPECT_TRUE(fileInfo(folder / "name"));
}

TEST(ReplacingFile, ReportsAFullDisk) {
    testkit::TemporaryFolder folder;
    const std::string target = folder.write("file", "old");
    const std::string text(2000, 'x');
    ReplacingFile file(target);
    EXPECT_TRUE(file.write(text.data(), text.size())); // lies in memory until the close

    // A limit stands in for the end of the disk.
    rlimit limit;
    ::getrlimit(RLIMIT_FSIZE, &limit);
    const rlimit small = {1000, limit.rlim_max};
    const auto handler = ::signal(SIGXFSZ, SIG_IGN);
    ::setrlimit(RLIMIT_FSIZE, &small);
    const bool committed = file.commit();
    ::setrlimit(RLIMIT_FSIZE, &limit);
    ::signal(SIGXFSZ, handler);

    EXPECT_FALSE(committed);
    EXPECT_EQ(lastError(), "File too large");
    EXPECT_EQ(readFile(target), "old");
    EXPECT_EQ(names(folder / "*").size(), 1u);
}
