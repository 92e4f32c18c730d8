// The level model's connection to the shared game database.

#include "scenedoc/document/SharedDB.h"

#include "scenedoc/document/tests/LevelFixture.h"
#include "scenedoc/entities/LevelEntityItem.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

struct SharedDatabase : LevelFixture {
    ~SharedDatabase() override {
        KV_SharedDB::setRemapNameCallback(nullptr);
        KV_SharedDB::deleteInstance();
    }
    static KV_SharedDB* open(const testkit::TemporaryFolder& folder) {
        static CString path;
        path = folder.path().string();
        KV_Scenedoc::instance()->setSharedDBPathCallback([]() -> CString& { return path; });
        return KV_SharedDB::createInstance();
    }
    testkit::TemporaryFolder folder;
};

TEST_F(SharedDatabase, TellsWhyItDoesNotOpen) {
    EXPECT_TRUE(KV_SharedDB::createInstance()); // the sample
    EXPECT_EQ(open(folder), nullptr);
    EXPECT_EQ(KV_SharedDB::instance(), nullptr);
    folder.write("Weapon.txt", "[Weapon] nam = \"Pistol\";");
    EXPECT_EQ(open(folder), nullptr);
    EXPECT_THAT(messages, ElementsAre(HasSubstr("Unable to create shared database from location " +
                                                folder.path().string() + "\n\nDetails:\n"),
                                      HasSubstr("Weapon.txt")));
}

TEST_F(SharedDatabase, KnowsTheNamesOfItsRecordsWhateverTheirLetterCase) {
    folder.write("Skin.txt",
                 "[Skin] { [general] name = \"Guard\"; [animations] \"USE_Door\"; \"user\"; \"to_use_\"; }\n"
                 "[Skin] { [general] name = \"GUARD\"; }");
    folder.write("PhysicalMaterial.txt",
                 "[PhysicalMaterial] name = \"Stone\"; [PhysicalMaterial] name = \"Air\";");
    folder.write("Skeleton.txt", "[Skeleton] { [general] name = \"Man\"; [upperBodyBones] \"Arm\"; }");
    folder.write("LevelItem.txt", "[LevelItem] name = \"Rope\"; [LevelItem] name = \"Axe\";");
    const KV_SharedDB* database = open(folder);
    ASSERT_TRUE(database);
    std::vector<CString> items;
    KV_LevelEntityItem::getItemsArray(items);
    EXPECT_THAT(items, ElementsAre("Rope", "Axe")); // as the game counts them
    EXPECT_THAT(database->skins, ElementsAre("guard"));
    EXPECT_THAT(database->useAnimations, ElementsAre("Default", "use_door"));
    EXPECT_THAT(database->upperBodyBones, ElementsAre("arm"));
    EXPECT_EQ(database->getDefaultPhysicalMaterial(), "Stone");

    EXPECT_EQ(database->getCheckedSharedDBName(KV_TYPE_ENEMY, "gUARD"), "Guard");
    EXPECT_EQ(database->getCheckedSharedDBName(KV_TYPE_TRI_MESH, "AIR"), "Air");
    EXPECT_EQ(database->getCheckedSharedDBName(KV_TYPE_DYN_POINTLIGHT, "gUARD"), "gUARD");
    EXPECT_EQ(database->getCheckedUseAnimName("default"), "Default");
    EXPECT_EQ(database->getCheckedUseAnimName("use_lever"), "use_lever");

    int asked = 0;
    KV_SharedDB::setRemapNameCallback([&](const std::string& name, const KV_SharedDB::Names& candidates) {
        ++asked;
        EXPECT_EQ(candidates.size(), 1u);
        return name == "Thief" ? "Guard" : "";
    });
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(database->getCheckedSharedDBName(KV_TYPE_ENEMY, "Thief"), "Guard");
        EXPECT_EQ(database->getCheckedSharedDBName(KV_TYPE_ENEMY, "Nobody"), "Nobody");
    }
    EXPECT_EQ(asked, 2);
}

TEST_F(SharedDatabase, GivesMaterialsTheSurfaceThatTheirCategoryNames) {
    KV_MaterialWrapper materials;
    const KV_Material* pane = materials.addCategory("GLASS")->add();
    const KV_Material* other = materials.addCategory("no such surface")->add();
    EXPECT_EQ(pane->getX_SharedDBSurfaceMaterial(), nullptr);
    const KV_SharedDB* database = KV_SharedDB::createInstance();
    ASSERT_TRUE(database);
    EXPECT_EQ(pane->getX_SharedDBSurfaceMaterial(), database->getSurfaceMaterialContainer()->find("Glass"));
    EXPECT_EQ(other->getX_SharedDBSurfaceMaterial(), nullptr);
}

} // namespace
