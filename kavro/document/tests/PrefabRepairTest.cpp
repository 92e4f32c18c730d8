#include "kavro/document/PrefabRepairCommand.h"
#include "kavro/edits/tests/Prefabs.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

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
    document.accessMaterials()->find("Stone")->add()->editName() = "Unused";
    hall->m_polygons[0].setMaterial(brick);

    std::filesystem::create_directory(folder / "set");
    KV_LevelEntityPrefab* const lamp = addLamp("One", {2, 0, 2});
    {
        const KV_UndoScope step(document.getUndoStack(), nullptr);
        for (const char* name : {"set/Lamp.pre", "Beside.pre"})
            document.getPrefabState()->savePrefab(lamp, (folder / name).c_str(), false, 0);
    }
    document.getUndoStack()->clear();
    picture->setName("X:\\Textures\\brick.tga"); // whatever saving has made of it
    folder.write("set/damaged.pre", "no prefab at all");
    const LevelState before = level();

    const testkit::Messages messages;
    EXPECT_EQ(repairPrefabFiles(document, folder.path().c_str()), 1);
    EXPECT_THAT(messages.texts, ElementsAre(HasSubstr("damaged.pre")));
    EXPECT_EQ(testkit::readFile(folder / "set/damaged.pre"), "no prefab at all");
    EXPECT_THAT(testkit::readFile(folder / "set/Lamp.pre"), HasSubstr("x:\\art\\ps2\\textures\\brick.tga"));
    EXPECT_THAT(testkit::readFile(folder / "Beside.pre"), Not(HasSubstr("ps2")));
    EXPECT_EQ(differences(level(), before), "");
    EXPECT_EQ(document.accessMaterials()->find("Stone", "Unused"), nullptr);
    EXPECT_EQ(document.accessMaterials()->find("Stone", "Brick"), brick);
}

} // namespace
