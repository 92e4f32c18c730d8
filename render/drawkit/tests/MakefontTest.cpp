#include "platform/services/Process.h"
#include "testkit/TemporaryFolder.h"

#include <gmock/gmock.h>

// From another folder, a user's letters would lie where nobody looks for them, or where only root may write.
TEST(Makefont, WritesWhereItsUserStandsAndNothingElse) {
    const testkit::TemporaryFolder folder;
    std::filesystem::copy(FONT_OUTLINES, folder / "my.ttf");
    platform::Process program;
    ASSERT_TRUE(program.start(MAKEFONT, {"my.ttf", "letters"}, folder.path().string()));
    ASSERT_TRUE(program.wait(std::chrono::seconds(30)));
    EXPECT_EQ(program.exitCode(), 0);
    std::vector<std::string> names;
    for (const auto& file : std::filesystem::directory_iterator(folder.path()))
        names.push_back(file.path().filename());
    EXPECT_THAT(names, testing::UnorderedElementsAre("my.ttf", "letters.pcx", "letters.tga"));
}
