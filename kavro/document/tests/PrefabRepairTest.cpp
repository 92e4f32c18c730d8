/*
 * Saves one prefab under several names, spoils two of the files and lets repairPrefabFiles go over
 * the folder. Files that can be rewritten get the new texture path; the others must stay byte for
 * byte as they were and be named in a message. The state of the open level has to be the same
 * afterwards.
 */
#include "kavro/document/PrefabRepairCommand.h"
#include "kavro/edits/tests/Prefabs.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::Not;
using testing::UnorderedElementsAre;

namespace {

TEST_F(PrefabTest, RepairsAllFilesOfTheLibrary) {
    document.accessMaterials()->addCategory("Default")->add();
    KV_Material* const brick = document.accessMaterials()->addCategory("Stone")->add();
    brick->editName() = "Brick";
    KV_Texture* const picture = document.accessTextures()->addNew();
    picture->setName("X:\\Textures\\brick.tga");
    picture->setSourceFormat(G_Image::TGA);
    const G_Image::Buffer pixels = G_Image(4, 4).saveBuffer(G_Image::TGA);
    picture->setSource({pixels.begin(), pixels.end()});
    brick->addDiffuseTexture(picture);
    // Put on no polygon. After the repair this material is gone from the open document, while
    // Brick, which the hall uses, is still the same object.
    document.accessMaterials()->find("Stone")->add()->editName() = "Unused";
    hall->m_polygons[0].setMaterial(brick);

    std::filesystem::create_directory(folder / "set");
    KV_LevelEntityPrefab* const lamp = addLamp("One", {2, 0, 2});
    {
        const KV_UndoScope step(document.getUndoStack(), nullptr);
        for (const char* name : {"set/Lamp.pre", "set/Lamp2.pre", "set/extended.pre", "Beside.pre"})
            document.getPrefabState()->savePrefab(lamp, (folder / name).c_str(), false, 0);
    }
    document.getUndoStack()->clear();
    picture->setName("X:\\Textures\\brick.tga"); // whatever saving has made of it
    folder.write("set/damaged.pre", "no prefab at all");
    const std::string extended = testkit::readFile(folder / "set/extended.pre") + "something else";
    folder.write("set/extended.pre", extended); // it can be read, but would lose that
    const LevelState before = level();

    const testkit::Messages messages;
    // Counts Lamp and Lamp2. Beside.pre could be read as well, but it lies directly in the folder
    // and not in a subfolder, so it keeps its old texture path.
    EXPECT_EQ(repairPrefabFiles(document, folder.path().c_str()), 2);
    EXPECT_THAT(messages.texts, UnorderedElementsAre(HasSubstr("damaged.pre"), HasSubstr("extended.pre")));
    EXPECT_EQ(testkit::readFile(folder / "set/damaged.pre"), "no prefab at all");
    EXPECT_EQ(testkit::readFile(folder / "set/extended.pre"), extended);
    for (const char* name : {"set/Lamp.pre", "set/Lamp2.pre"}) {
        const std::string file = testkit::readFile(folder / name);
        EXPECT_THAT(file, HasSubstr("x:\\art\\ps2\\textures\\brick.tga"));
        EXPECT_THAT(file, Not(HasSubstr("[1]Brick"))) << "the level's own material is the same";
    }
    // The texture of the open level is moved too, not just the names inside the files.
    EXPECT_EQ(picture->name(), "x:\\art\\ps2\\textures\\brick.tga");
    EXPECT_THAT(testkit::readFile(folder / "Beside.pre"), Not(HasSubstr("ps2")));
    EXPECT_EQ(differences(level(), before), "");
    EXPECT_EQ(document.accessMaterials()->find("Stone", "Unused"), nullptr);
    EXPECT_EQ(document.accessMaterials()->find("Stone", "Brick"), brick);
}

} // namespace
