/*
 * Checks how names with backslashes, drive letters, another letter case or Windows-1252 bytes
 * become paths on the disk and back, and how names are split, judged and matched. The tests of
 * diskPath build a small tree in a temporary folder; what they expect depends on what exists there
 * at that moment, so the order of writes and checks matters. The shared settings live in a folder
 * of their own, set up before the first test runs.
 */
#include "platform/services/DiskPath.h"

#include "platform/services/Files.h"
#include "platform/services/Settings.h"
#include "testkit/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <cstdlib>

using namespace platform;

namespace {

// Keeps the settings that all programs share away from those of whoever runs the tests.
struct OwnSettings : testing::Environment {
    // Lives as long as the environment, so the settings have their folder until the last test is
    // over.
    testkit::TemporaryFolder folder;
    void SetUp() override { ::setenv("XDG_CONFIG_HOME", folder.path().c_str(), 1); }
};
// The variable is there only so that the registration runs before main() starts the tests.
// GoogleTest owns the environment and deletes it; nothing here may.
const auto* ownSettings = testing::AddGlobalTestEnvironment(new OwnSettings);

} // namespace

TEST(DiskPath, FindsNamesWhateverTheirCaseAndSeparators) {
    testkit::TemporaryFolder folder;
    folder.write("Textures/Stone/Wall.tga", "");
    folder.write("Textures/stone/floor.tga", "");
    folder.write("Textures/Both.tga", "");
    folder.write("Textures/both.tga", "");
    const std::string root = folder.path().string();
    // Where only the letter case differs and two names fit, the one that sorts first by its bytes
    // is expected: BOTH.TGA finds Both.tga, not both.tga. From the first part that the disk lacks,
    // the name stays as written, with slashes turned.
    const struct {
        const char *name, *path;
    } cases[] = {
        {"\\Textures\\Stone\\Wall.tga", "/Textures/Stone/Wall.tga"},
        {"\\TEXTURES\\STONE\\WALL.TGA", "/Textures/Stone/Wall.tga"},
        {"/textures/stone/FLOOR.tga",
         "/Textures/stone/floor.tga"}, // a folder that exists as written is the one
        {"/textures/BOTH.TGA", "/Textures/Both.tga"},
        {"/textures/both.tga", "/Textures/both.tga"},
        {"/textures\\New.tga", "/Textures/New.tga"},
        {"/textures/New/New.tga", "/Textures/New/New.tga"},
        {"/textures\\", "/Textures/"},
        {"/textures/../TEXTURES", "/Textures/../Textures"},
    };
    for (const auto& [name, path] : cases) EXPECT_EQ(diskPath(root + name), root + path) << name;
    EXPECT_EQ(diskPath(""), "");
    EXPECT_EQ(diskPath("\\"), "/");
}

TEST(DiskPath, SeesWhatIsNewInAFolderItKnows) {
    testkit::TemporaryFolder folder;
    folder.write("Old", "");
    // Puts the folder's time back by one hour (3600 s of 10'000'000 ticks each), so that the next
    // write in it clearly changes that time.
    ASSERT_TRUE(setFileTime(folder.path().native(), now() - 3600 * FileTime(10'000'000)));
    EXPECT_EQ(diskPath(folder / "OLD"), folder / "Old");
    EXPECT_EQ(diskPath(folder / "NEW"), folder / "NEW");
    folder.write("New", "");
    EXPECT_EQ(diskPath(folder / "NEW"), folder / "New");
    // Follows the last write so closely that the folder's time may not have moved. The new name
    // has to be found all the same.
    folder.write("Newer", "");
    EXPECT_EQ(diskPath(folder / "NEWER"), folder / "Newer");
}

TEST(DiskPath, MapsDriveLetters) {
    testkit::TemporaryFolder folder;
    folder.write("Levels/One.lv2", "");
    // Asked before the drive has an entry: the letter is dropped and the rest starts at the root.
    // The entry made next must take effect in the same run.
    EXPECT_EQ(diskPath("Q:\\no such folder\\x"), "/no such folder/x");
    ASSERT_TRUE(sharedSettings().setString("Drives", "Q:", folder.path().string()));
    EXPECT_EQ(diskPath("q:\\levels\\one.LV2"), folder / "Levels/One.lv2");
    EXPECT_EQ(diskPath("Q:/"), folder / "");
    // No separator follows the colon, yet one has to appear between the drive's folder and the
    // name.
    EXPECT_EQ(diskPath("Q:new"), folder / "new");
}

TEST(DiskPath, TranslatesNamesBeyondAscii) {
    testkit::TemporaryFolder folder;
    folder.write("T\xC3\xBCr.zas", ""); // as every program of the desktop spells it
    // \xFC is the Windows-1252 byte for the letter that the disk holds as \xC3\xBC. Letter case
    // and encoding differ at once, and the file must still be found.
    EXPECT_EQ(diskPath(folder / "t\xFCR.ZAS"), folder / "T\xC3\xBCr.zas");
    // Nothing of this name exists, so the result is the name a new file would get: the euro sign,
    // \x80 in Windows-1252, spelled in UTF-8.
    EXPECT_EQ(diskPath(folder / "\x80"), folder / "\xE2\x82\xAC");
    EXPECT_EQ(storedName("a/T\xC3\xBCr.zas"), "a\\T\xFCr.zas");
    // Each part for itself, whatever parts them.
    EXPECT_EQ(storedName("\xC5\xBA\\T\xC3\xBCr/t\xC3\xBCr"), "\xC5\xBA\\T\xFCr\\t\xFCr");
    // Another letter case is only for names that the disk does not have, in UTF-8 or as they are.
    folder.write("t\xC3\xBCr.zas", "");
    // A folder whose name on the disk is a bare Windows-1252 byte. The next one differs from it in
    // letter case and is spelled in UTF-8, so the two compete.
    folder.write("tor\xE9/t\xFCr", "");
    folder.write("Tor\xC3\xA9/other", "");
    EXPECT_EQ(diskPath(folder / "t\xFCr.zas"), folder / "t\xC3\xBCr.zas");
    EXPECT_EQ(diskPath(folder / "tor\xE9/t\xFCr"), folder / "tor\xE9/t\xFCr");
    folder.write("tor\xC3\xA9", "");
    // Now both spellings exist in the same letter case, and the UTF-8 one goes first.
    EXPECT_EQ(diskPath(folder / "tor\xE9"), folder / "tor\xC3\xA9");
    // No name of the system can hold these; they stay what leads back to the file.
    for (const char* name : {"\xE3\x81\x82", "\xC3\x83\xC2\xBC", "\xFF", "\xE2\x82"})
        EXPECT_EQ(storedName(name), name);
}

TEST(DiskPath, TakesNamesApart) {
    // The folder loses the separators at its end, doubled ones too, unless it is the root itself.
    // A colon marks a drive only as the second character of the whole name, so 12:30.tga is a
    // plain name. The name stone\..\../wall.tga goes one step down and two up, and so leaves the
    // folder it started from.
    const struct {
        const char *name, *folder, *file;
        bool staysBelow;
    } cases[] = {
        {"", "", "", true},
        {"wall.tga", "", "wall.tga", true},
        {"stone\\wall.tga", "stone", "wall.tga", true},
        {"old\\stone/wall.tga", "old\\stone", "wall.tga", true},
        {"stone//wall.tga", "stone", "wall.tga", true},
        {"stone/", "stone", "", true},
        {"./stone/wall.tga", "./stone", "wall.tga", true},
        {"..wall/12:30.tga", "..wall", "12:30.tga", true},
        {".\\X:/wall.tga", ".\\X:", "wall.tga", true}, // a folder of that name
        {"/wall.tga", "/", "wall.tga", false},
        {"\\\\server\\wall.tga", "\\\\server", "wall.tga", false},
        {"X:\\wall.tga", "X:", "wall.tga", false},
        {"x:wall.tga", "x:", "wall.tga", false},
        {"..", "", "..", false},
        {"stone\\..\\../wall.tga", "stone\\..\\..", "wall.tga", false},
        {"./../wall.tga", "./..", "wall.tga", false},
        {"stone/.", "stone", ".", false}, // not below, but the folder itself
    };
    for (const auto& test : cases) {
        EXPECT_EQ(folderOf(test.name), test.folder) << test.name;
        EXPECT_EQ(fileNameOf(test.name), test.file) << test.name;
        EXPECT_EQ(staysBelow(test.name), test.staysBelow) << test.name;
    }
}

TEST(DiskPath, MatchesWildcards) {
    // A star must be able to give characters back. For *ab*ab on xabab the first star takes just
    // x. For *ab? on abab no choice works: after the first ab two characters are left, after the
    // second none.
    const struct {
        const char *pattern, *name;
        bool matches;
    } cases[] = {
        {"*.ZAS", "data.zas", true},
        {"*.zas", "data.zas.bak", false},
        {"*", "", true},
        {"?", "", false},
        {"a?c*", "ABC", true},
        {"*ab*ab", "xabab", true},
        {"*ab?", "abab", false},
        {"", "a", false},
        {"a*b*c", "aXbYbZc", true},
    };
    for (const auto& [pattern, name, matches] : cases)
        EXPECT_EQ(matchesWildcard(pattern, name), matches) << pattern << " " << name;
    // The name has no b, so the match must fail. A matcher that tried every way to share 20000
    // letters among the stars would practically never finish.
    const std::string stars(2000, '*'), name(20000, 'a');
    EXPECT_FALSE(matchesWildcard(stars + "a*a*a*a*a*a*b", name)); // in no time, too
    // The underscore (95) lies between the capitals and the small letters. It sorts before b (98)
    // but after B (66), so this holds only if letters are compared as small ones.
    EXPECT_LT(compareIgnoringCase("a_", "AB"), 0);
    EXPECT_LT(compareIgnoringCase("AB", "abc"), 0);
}
