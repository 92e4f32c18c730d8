#include "bedrock/File.h"
#include "outside/mathgfx/Glyphs.h"
#include "platform/services/Process.h"
#include "testkit/TemporaryFolder.h"

#include <gmock/gmock.h>

static bool makeFont(const testkit::TemporaryFolder& folder, const std::filesystem::path& outlines) {
    std::filesystem::copy(outlines, folder / "my.ttf");
    platform::Process program;
    return program.start(MAKEFONT, {"my.ttf", "letters"}, folder.path().string()) &&
           program.wait(std::chrono::seconds(30)) && program.exitCode() == 0;
}

// From another folder, a user's letters would lie where nobody looks for them, or where only root may write.
TEST(Makefont, WritesWhereItsUserStandsAndNothingElse) {
    const testkit::TemporaryFolder folder;
    ASSERT_TRUE(makeFont(folder, FONT_OUTLINES));
    std::vector<std::string> names;
    for (const auto& file : std::filesystem::directory_iterator(folder.path()))
        names.push_back(file.path().filename());
    EXPECT_THAT(names, testing::UnorderedElementsAre("my.ttf", "letters.pcx", "letters.tga"));
}

TEST(Makefont, GivesEachLetterTheWidthThatItHas) {
    const testkit::TemporaryFolder folder;
    ASSERT_TRUE(makeFont(folder, std::filesystem::path(FONT_OUTLINES).replace_filename("DejaVuSans.ttf")));
    R_File::setArchiveHandling(0);
    G_Glyphs glyphs;
    const G_Image picture = glyphs.pack(G_Image((folder / "letters.tga").c_str()), 1024);
    EXPECT_LT(glyphs['i'].width, 6);
    // The stroke on the right of an M lies near the end of its cell.
    const G_Glyphs::Glyph& wide = glyphs['M'];
    int last = 0;
    for (int x = 0; x < wide.width; ++x)
        if (picture.getPixel(wide.x + x, wide.y + 8).g > 128) last = x;
    EXPECT_GE(last, 8);
}
