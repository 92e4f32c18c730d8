// Textures with their files: the list's names, its record, files from disk, and pictures that cannot be
// decoded.

#include "bedrock/File.h"
#include "scenedoc/document/tests/LevelFixture.h"
#include "scenedoc/entities/tests/RecordOf.h"
#include "scenedoc/materials/RenderTexture.h"

#include <sys/stat.h>

#include <functional>

using testing::ElementsAre;
using testing::HasSubstr;
using Bytes = std::vector<std::uint8_t>;

namespace {

// Builds a picture of one colour, encodes it as TGA in memory and copies the bytes out, so the
// result depends on neither the image nor its buffer.
Bytes pictureFile(int width, int height, const G_Color& color) {
    G_Image image(width, height);
    std::fill_n(image.getPixels(), width * height, color);
    const G_Image::Buffer file = image.saveBuffer(G_Image::TGA);
    return {file.begin(), file.end()};
}

struct Textures : LevelFixture {
    Textures() { R_File::setArchiveHandling(0); }

    // Names the texture as asked without calling setUniqueName, so a test can put duplicates or
    // empty names into the list. The default picture is 8 by 4, which the checks on width, height
    // and texels below rely on.
    KV_Texture* add(const char* name, Bytes file = pictureFile(8, 4, {200, 100, 50})) {
        KV_Texture* texture = list.addNew();
        texture->setName(name);
        texture->setSourceFormat(G_Image::TGA);
        texture->setSource(std::move(file));
        return texture;
    }
    static std::vector<std::string> names(const KV_TextureList& textures) {
        std::vector<std::string> found;
        for (const KV_Texture& texture : textures.list()) found.push_back(texture.name().GetString());
        return found;
    }

    KV_TextureList list;
    testkit::TemporaryFolder folder;
};

TEST_F(Textures, ListKeepsEveryFileEvenOneThatCannotBeDecoded) {
    add("C:\\Wall.tga");
    add("broken.tga", {1, 2, 3});
    add("empty.tga", {});
    KV_TextureList loaded;
    const std::string saved = recordOf(list);
    // Drops what building and saving the list may have reported, so the count of one message below
    // covers reading alone.
    messages.clear();
    readRecord(loaded, saved);

    // Saving what was loaded must give the same bytes, which holds only if the three odd bytes of
    // broken.tga are carried along unread.
    EXPECT_EQ(recordOf(loaded), saved);
    // The look-up ignores case, in the folder as well as in the ending.
    EXPECT_TRUE(*loaded.get("c:\\wall.TGA") == *list.get("C:\\Wall.tga"));
    EXPECT_EQ(loaded.get("c:\\wall.tga")->getWidth(), 8);
    EXPECT_EQ(loaded.get("c:\\wall.tga")->getHeight(), 4);
    EXPECT_NEAR(loaded.get("c:\\wall.tga")->getAverageColor().r, 200, 0.01);
    EXPECT_TRUE(loaded.get("broken.tga")->isPlaceholder());
    EXPECT_EQ(loaded.get("broken.tga")->getImage()->getWidth(), loaded.get("broken.tga")->getWidth());
    EXPECT_FALSE(loaded.get("empty.tga")->hasSource());
    // Both bad pictures share one message, so a list with many of them does not bring up a box for
    // each.
    ASSERT_EQ(messages.size(), 1u);
    EXPECT_THAT(messages[0], testing::AllOf(HasSubstr("broken.tga: "), HasSubstr("empty.tga: ")));
}

TEST_F(Textures, NamelessOnesGetNamesThatNoOtherHas) {
    // The middle name already takes number 00, though its case differs. The first nameless texture
    // therefore becomes NONAME01, and the last one NONAME02.
    for (const char* name : {"", "nonaME00", ""}) add(name);
    KV_TextureList loaded;
    readRecord(loaded, recordOf(list));
    EXPECT_THAT(names(loaded), ElementsAre("NONAME01", "nonaME00", "NONAME02"));
    // Two of the three had no name, and each of those two brings a message of its own.
    EXPECT_THAT(messages,
                ElementsAre(HasSubstr("Take this file to Brell."), HasSubstr("Take this file to Brell.")));
}

TEST_F(Textures, DamagedRecordsAreRefusedAndLeaveNothingBehind) {
    add("wall.tga");
    add("floor.tga");
    const std::string saved = recordOf(list);
    // Cuts the record after 0, 7, 14 and so on bytes, which includes an empty one. The whole
    // record is never tried, since the length stays below its size.
    for (std::size_t length = 0; length < saved.size(); length += 7) {
        KV_TextureList loaded;
        EXPECT_THROW(readRecord(loaded, saved.substr(0, length)), R_Exception*) << length;
        // Holds also for cuts behind the first texture: what was read before the error must not
        // stay in the list.
        EXPECT_EQ(loaded.list().count(), 0);
    }
}

TEST_F(Textures, AreFoundByNameWhateverHappensToIt) {
    KV_Texture* wall = add("wall.tga");
    // Differs from the first only in case, so both answer to the same name, and the look-up gives
    // the one added earlier.
    KV_Texture* second = add("Wall.tga");
    EXPECT_EQ(list.get("WALL.TGA"), wall);
    list.setUniqueName(second);
    KV_Texture* third = add("wall.tga");
    // "[1]wall.tga" is taken by the second texture, as case does not count, so this one goes on to
    // "[2]".
    list.setUniqueName(third);
    list.setUniqueName(wall); // is the first of its name, so it keeps it
    EXPECT_THAT(names(list), ElementsAre("wall.tga", "[1]Wall.tga", "[2]wall.tga"));

    // Changes the name through a reference, without a call to the list. Look-ups must follow it
    // all the same: the old name finds nothing, the new one finds this texture.
    wall->editName() = "brick.tga";
    EXPECT_EQ(list.get("wall.tga"), nullptr);
    EXPECT_EQ(list.get("Brick.tga"), wall);
    third->setName("brick.tga");
    list.remove("brick.tga"); // the older one
    EXPECT_EQ(list.get("brick.tga"), third);
    list.remove("no such texture");

    KV_TextureList other;
    // Adding the same texture twice must leave one entry, not two of the same name.
    other.add(third);
    other.add(third);
    ASSERT_EQ(other.list().count(), 1);
    // The other list must keep its picture when this one is emptied, so its entry cannot depend on
    // this list's texture. Its 32 texels are 8 times 4.
    list.removeAll();
    EXPECT_EQ(list.get("brick.tga"), nullptr);
    EXPECT_EQ(other.get("brick.tga")->getImage()->getWidth(), 8);
    EXPECT_EQ(other.totalTexels(), 32);
}

TEST_F(Textures, FilesFromDiskReplaceThePictureOnlyWhenTheyAreOne) {
    // The two sizes differ so that the width tells which state of the file the list holds.
    const Bytes small = pictureFile(2, 2, {1, 2, 3}), large = pictureFile(16, 16, {1, 2, 3});
    const std::string wall = folder.write("wall.tga", std::string(small.begin(), small.end()));
    EXPECT_TRUE(list.add(wall.c_str(), false));
    folder.write("wall.tga", std::string(large.begin(), large.end()));
    // With false, a texture that is already there stays as it is, so the width is still 2 although
    // the file now holds 16 by 16. With true the file is read again.
    EXPECT_TRUE(list.add(wall.c_str(), false));
    EXPECT_EQ(list.get(wall.c_str())->getWidth(), 2);
    EXPECT_TRUE(list.add(wall.c_str(), true));
    EXPECT_EQ(list.get(wall.c_str())->getWidth(), 16);

    EXPECT_THAT(messages, ElementsAre());
    folder.write("wall.tga", "no picture");
    EXPECT_FALSE(list.add(wall.c_str(), true));
    EXPECT_THAT(messages, ElementsAre(HasSubstr("wall.tga")));
    // The failed replacement must leave the bytes of the last good file, the large one.
    EXPECT_EQ(list.get(wall.c_str())->getSourceSize(), static_cast<int>(large.size()));

    const std::string pipe = folder / "pipe.tga"; // opening it would wait for ever
    ASSERT_EQ(::mkfifo(pipe.c_str(), 0600), 0);
    for (const std::string& name : {pipe, folder / "missing.tga", folder.write("notes.txt", "text")})
        EXPECT_FALSE(list.add(name.c_str(), false)) << name;
    // Only wall.tga is there: a refused file leaves no empty entry behind.
    EXPECT_EQ(list.list().count(), 1);
}

TEST_F(Textures, MissingOnesTakeThePictureThatComes) {
    const std::string path = folder / "wall.tga";
    const KV_Texture* wall = add(path.c_str());
    const std::string record = recordOf(list);
    // Three ways for a picture to reach a list that lacks it: from a record, from another list's
    // texture, and from disk. In the last one the first attempt fails because the file does not
    // exist until save writes it.
    const std::function<void(KV_TextureList&)> ways[] = {
        [&](KV_TextureList& lacking) { readRecord(lacking, record); },
        [&](KV_TextureList& lacking) { lacking.add(wall); },
        [&](KV_TextureList& lacking) {
            EXPECT_FALSE(lacking.add(path.c_str(), false));
            wall->getImage()->save(path.c_str());
            EXPECT_TRUE(lacking.add(path.c_str(), false));
        },
    };
    for (const auto& come : ways) {
        KV_TextureList lacking;
        const KV_Texture* missing = lacking.obtain(path.c_str());
        EXPECT_TRUE(missing->isPlaceholder());
        come(lacking);
        // The placeholder itself takes the picture, so whoever kept the pointer from obtain sees
        // it without asking again.
        EXPECT_EQ(lacking.get(path.c_str()), missing);
        EXPECT_EQ(missing->getWidth(), 8);
    }
}

TEST_F(Textures, AreDrawnThroughTheProgramsFactory) {
    KV_Texture* wall = add("wall.tga");
    EXPECT_EQ(wall->getRenderTexture()->getTexture(), nullptr); // nobody draws
    int made = 0, device = 0;
    KV_RenderTexture::setFactory([&](const G_Image& image, bool cube, bool) {
        ++made;
        EXPECT_FALSE(cube);
        if (image.getWidth() > 8) R_throw<R_FileException_FileCorrupted>("odd size");
        // Shares ownership with an empty pointer, so nothing is deleted at the end. The address of
        // a local variable serves only as a value that is not null.
        return std::shared_ptr<D::Texture>(std::shared_ptr<int>(), reinterpret_cast<D::Texture*>(&device));
    });
    EXPECT_NE(wall->getRenderTexture()->getTexture(), nullptr);
    // A second request must come from what the first one made, so the factory's count stays at 1.
    wall->getRenderTexture()->getTexture();
    EXPECT_EQ(made, 1);
    // At 9 texels wide it passes the factory's limit of 8. The factory's error must come out as
    // the render texture's own, with the texture's name added.
    KV_Texture* large = add("large.tga", pictureFile(9, 1, {}));
    const auto draw = [&] { large->getRenderTexture()->getTexture(); };
    EXPECT_THAT(testkit::errorOf<Exception_CreateRenderTextureFailed>(draw),
                HasSubstr("odd size is corrupted (large.tga)"));
    // The factory refers to local variables of this test, so it must be gone before they are.
    KV_RenderTexture::setFactory(nullptr);
}

} // namespace
