/*
 * Checks that settings survive the way through their file, that damaged lines cost no others, and
 * that several objects can work on one file. A fresh Settings object is made wherever the file
 * itself is to be checked, as one already in use could answer from memory.
 */
#include "platform/services/Settings.h"

#include "testkit/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <climits>

using namespace platform;

TEST(Settings, BringBackEveryTextAsItWas) {
    testkit::TemporaryFolder folder;
    // The folder does not exist yet, so the first write has to create it.
    const std::filesystem::path file = folder / "new folder/test.ini";
    const std::string texts[] = {"",
                                 "plain",
                                 "C:\\levels\\new",
                                 "two\nlines\r\n",
                                 "  blanks ",
                                 "\"quoted\"",
                                 "a=b;[c]\\",
                                 "T\xFCr\x80\xFF",
                                 "\t",
                                 "\"",
                                 "\\n",
                                 std::string("zero\0inside", 11)};
    for (const std::string& text : texts) {
        // Each text also serves as part of a section and of a name, where brackets, equals signs
        // and line ends are just as awkward. Every text gets its own section, which therefore
        // holds exactly one name.
        const std::string section = "Tools\\" + text, name = "name " + text;
        EXPECT_TRUE(Settings(file).setString(section, name, text));
        EXPECT_EQ(Settings(file).string(section, name), text);
        EXPECT_EQ(Settings(file).names(section), std::vector{name});
    }
    Settings settings(file);
    // The smallest int is the hard case, as its positive counterpart does not fit the type.
    EXPECT_TRUE(settings.setInteger("Window", "Left", INT_MIN));
    EXPECT_EQ(Settings(file).integer("WINDOW", "left"), INT_MIN);
    EXPECT_TRUE(settings.setInteger("window", "LEFT", 7));
    // Writing under another letter case changes the value but adds no second entry, and the first
    // spelling stays.
    EXPECT_EQ(Settings(file).names("window"), std::vector<std::string>{"Left"});
    EXPECT_TRUE(settings.setString("Window", "Left", "7x"));
    // The whole text has to be a number; the leading 7 does not count.
    EXPECT_EQ(settings.integer("Window", "Left"), std::nullopt);
    EXPECT_TRUE(settings.remove("Window", "Left"));
    EXPECT_EQ(Settings(file).string("Window", "Left"), std::nullopt);
    EXPECT_TRUE(settings.removeSection("Tools\\plain"));
    EXPECT_EQ(Settings(file).names("Tools\\plain").size(), 0u);
}

TEST(Settings, KeepTheLinesOfADamagedFileThatRead) {
    testkit::TemporaryFolder folder;
    // Lines before the first section, without an equals sign or with an open quote are dropped.
    // The torn heading ends Drives without starting another section, so the line after it belongs
    // nowhere. The last line counts although no line end follows.
    Settings settings(std::filesystem::path(folder.write("test.ini", "lost=1\n"
                                                                     "[Drives]\r\n"
                                                                     "C: = /srv/c \r\n"
                                                                     "no value\n"
                                                                     "torn=\"text\n"
                                                                     "D:=/srv/d\n"
                                                                     "[torn section\n"
                                                                     "lost=2\n"
                                                                     "[Last]\n"
                                                                     "end=1")));
    EXPECT_EQ(settings.names("Drives"), (std::vector<std::string>{"C:", "D:"}));
    EXPECT_EQ(settings.string("drives", "c:"), "/srv/c");
    EXPECT_EQ(settings.integer("Last", "end"), 1);
}

TEST(Settings, OfTwoProgramsMeetInOneFile) {
    testkit::TemporaryFolder folder;
    const std::filesystem::path file = folder / "test.ini";
    // Both exist before either writes. The second write must keep the first one's entry instead of
    // putting back an older state.
    Settings one(file), other(file);
    EXPECT_TRUE(one.setString("Section", "one", "1"));
    EXPECT_TRUE(other.setString("Section", "other", "2"));
    EXPECT_EQ(Settings(file).names("Section").size(), 2u);
}

TEST(Settings, HoldForThisRunWhenTheyCannotBeWritten) {
    testkit::TemporaryFolder folder;
    folder.write("file", "");
    // A plain file stands where the folder would have to be, so writing fails even for root. Both
    // values must still be there in memory.
    Settings settings(std::filesystem::path(folder / "file/test.ini"));
    EXPECT_FALSE(settings.setString("Section", "one", "1"));
    EXPECT_FALSE(settings.setString("Section", "two", "2"));
    EXPECT_EQ(settings.names("Section").size(), 2u);
}
