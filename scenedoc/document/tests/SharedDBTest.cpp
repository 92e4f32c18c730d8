// The level model's connection to the shared game database.

#include "scenedoc/document/SharedDB.h"

#include "scenedoc/document/MissingRecords.h"
#include "scenedoc/document/tests/LevelFixture.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityEnemy.h"
#include "scenedoc/entities/LevelEntityItem.h"
#include "scenedoc/entities/LevelEntityMesh.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

struct SharedDatabase : LevelFixture {
    // The database and the callback outlive a single test. The callback of one test refers to that
    // test's local variables, so it must be gone before another test can look up a name.
    ~SharedDatabase() override {
        KV_SharedDB::setRemapNameCallback(nullptr);
        KV_SharedDB::deleteInstance();
    }
    static KV_SharedDB* open(const testkit::TemporaryFolder& folder) {
        // Static because the callback captures nothing and returns a reference, which has to stay
        // valid after this function returns. Each call overwrites the same string.
        static CString path;
        path = folder.path().string();
        KV_Scenedoc::instance()->setSharedDBPathCallback([]() -> CString& { return path; });
        return KV_SharedDB::createInstance();
    }
    testkit::TemporaryFolder folder;
};

TEST_F(SharedDatabase, TellsWhyItDoesNotOpen) {
    // Opened before the folder's path is set, so that there is a working database which the two
    // failures below could displace.
    KV_SharedDB* const sample = KV_SharedDB::createInstance();
    EXPECT_TRUE(sample);
    EXPECT_EQ(open(folder), nullptr);
    folder.write("Weapon.txt", "[Weapon] nam = \"Pistol\";");
    EXPECT_EQ(open(folder), nullptr);
    // One message for each failure: the first names the folder, the second the file with the
    // record that cannot be read.
    EXPECT_THAT(messages, ElementsAre(HasSubstr("Unable to create shared database from location " +
                                                folder.path().string() + "\n\nDetails:\n"),
                                      HasSubstr("Weapon.txt")));
    EXPECT_EQ(KV_SharedDB::instance(), sample) << "better than none";
    EXPECT_EQ(X_SharedDB::getInstance(), sample);
}

TEST_F(SharedDatabase, KnowsTheNamesOfItsRecordsWhateverTheirLetterCase) {
    // Two records whose names differ in letter case alone, and three animations of which one
    // begins with "use_".
    folder.write("Skin.txt",
                 "[Skin] { [general] name = \"Guard\"; [animations] \"USE_Door\"; \"user\"; \"to_use_\"; }\n"
                 "[Skin] { [general] name = \"GUARD\"; }");
    folder.write("PhysicalMaterial.txt",
                 "[PhysicalMaterial] name = \"Stone\"; [PhysicalMaterial] name = \"\xC3\x96l\";");
    folder.write("Skeleton.txt", "[Skeleton] { [general] name = \"Man\"; [upperBodyBones] \"Arm\"; }");
    folder.write("LevelItem.txt", "[LevelItem] name = \"Rope\"; [LevelItem] name = \"Axe\";");
    KV_SharedDB* database = open(folder);
    ASSERT_TRUE(database);
    std::vector<CString> items;
    KV_LevelEntityItem::getItemsArray(items);
    EXPECT_THAT(items, ElementsAre("Rope", "Axe")); // as the game counts them
    // The lists for choosing hold folded names, so both guards become one entry. "Default" is in
    // no file; it is put before the animations found. "user" and "to_use_" stay out, as the prefix
    // has to match whole and at the start.
    EXPECT_THAT(database->skins, ElementsAre("guard"));
    EXPECT_THAT(database->useAnimations, ElementsAre("Default", "use_door"));
    EXPECT_THAT(database->upperBodyBones, ElementsAre("arm"));
    EXPECT_EQ(database->getDefaultPhysicalMaterial(), "Stone");

    // A checked name comes back in the spelling of its record, not in that of the caller or the
    // folded list. With two records that match, the first one's spelling is expected.
    EXPECT_EQ(database->getCheckedSharedDBName(KV_TYPE_ENEMY, "gUARD"), "Guard");
    // The file writes the first letter as two bytes of UTF-8, but the database gives it as the
    // single byte D6. Both spellings have to find the record, and the capital L shows that letter
    // case is ignored here too.
    for (const char* oil : {"\xD6L", "\xC3\x96l"})
        EXPECT_EQ(database->getCheckedSharedDBName(KV_TYPE_TRI_MESH, oil), "\xD6l");
    // A skin's name means nothing for a light, so it is returned untouched. An animation that is
    // not known also comes back as it was.
    EXPECT_EQ(database->getCheckedSharedDBName(KV_TYPE_DYN_POINTLIGHT, "gUARD"), "gUARD");
    EXPECT_EQ(database->getCheckedUseAnimName("default"), "Default");
    EXPECT_EQ(database->getCheckedUseAnimName("use_lever"), "use_lever");

    // Once for each name; one that is to stay is asked for again when the next level comes.
    std::vector<std::string> asked;
    // The answer "Guard" replaces the name from then on, while an empty answer keeps the old one.
    // The single candidate is the folded guard, although the file has two records.
    KV_SharedDB::setRemapNameCallback(
        [&](const char* kind, const std::string& name, const KV_SharedDB::Names& candidates) {
            asked.push_back(kind + (" " + name));
            EXPECT_EQ(candidates.size(), 1u);
            if (asked.size() == 1) database->takeRemaps(); // the host may do that whenever it is idle
            return name == "Thief" ? "Guard" : "";
        });
    // Each round stands for one level with three uses of both names. Thief is asked for in the
    // first round alone, since its answer is remembered; Nobody is asked for once in each round.
    for (int level = 0; level < 2; ++level) {
        for (int i = 0; i < 3; ++i) {
            EXPECT_EQ(database->getCheckedSharedDBName(KV_TYPE_ENEMY, "Thief"), "Guard");
            EXPECT_EQ(database->getCheckedSharedDBName(KV_TYPE_ENEMY, "Nobody"), "Nobody");
        }
        const std::vector<KV_SharedDB::Remap> remaps = database->takeRemaps();
        ASSERT_EQ(remaps.size(), 1u);
        EXPECT_EQ(remaps[0].from + " " + remaps[0].to, "Thief Guard");
        // Taking the list ends the count but not the replacement, so the second round counts to 3
        // again and not to 6. The call from within the callback must not lose the first use
        // either.
        EXPECT_EQ(remaps[0].count, 3);
        // A second call finds nothing, because the first one handed the list over.
        EXPECT_TRUE(database->takeRemaps().empty());
    }
    EXPECT_THAT(asked, ElementsAre("skin Thief", "skin Nobody", "skin Nobody"));
}

// Each entity has one name that the sample's database knows, one that it lacks, or none.
TEST_F(SharedDatabase, TellsWhatTheGameWouldNotFind) {
    ASSERT_TRUE(KV_SharedDB::createInstance());
    KV_Document level;
    level.createKavroLevelEntities();
    KV_LevelEntity& root = *level.accessLevel();
    // Goes through the class that these kinds share, because the record's name is set there and
    // not on the general entity.
    const auto add = [&](KV_EntityTypeId type, const char* name, const char* record) {
        auto* const entity = dynamic_cast<KV_UISphereEntity*>(root.addNew(type, name));
        entity->setSharedDBName(record, false);
        return entity;
    };
    add(KV_TYPE_ITEM, "kit", "first aid");
    add(KV_TYPE_ITEM, "rope", "Rope");
    add(KV_TYPE_ITEM, "nothing", "");
    add(KV_TYPE_ENEMY, "nobody", "");
    add(KV_TYPE_FLARE, "sun", "Sun");
    dynamic_cast<KV_LevelEntityEnemy*>(add(KV_TYPE_ENEMY, "guard", "Guard"))->setCustomAnimationName("fly");
    auto* const crate = dynamic_cast<KV_LevelEntityMesh*>(root.addNew(KV_TYPE_MESH, "crate"));
    crate->m_meshProperties.physicalMaterial = "Cheese";
    std::vector<KV_MissingRecord> missing;
    // A physical material is looked for on a dynamic mesh but not on a static one, hence 5 and
    // then 6. The list is cleared first because the search appends to it.
    for (const bool isDynamic : {false, true}) {
        missing.clear();
        crate->setDynamic(isDynamic);
        root.visitTree([&](const KV_LevelEntity* entity) { KV_findMissingRecords(*entity, missing); });
        EXPECT_EQ(missing.size(), isDynamic ? 6u : 5u);
    }
    std::vector<std::string> lines;
    for (const KV_MissingRecord& record : missing) lines.push_back(record.describe());
    // These lines come from the last round, with the dynamic crate. The kit is absent because the
    // sample has its item.
    EXPECT_THAT(lines,
                ElementsAre("::rope: the game database has no item 'Rope'", "::nothing: no item is chosen",
                            "::nobody: no skin is chosen", "::sun: the game database has no flare 'Sun'",
                            "::guard: the game database has no use animation 'fly'",
                            "::crate: the game database has no physical material 'Cheese'"));

    // No polygon uses this category, so it is not reported although the database has no such
    // surface. Cheese has one face and is.
    level.accessMaterials()->addCategory("Unused")->add();
    KV_Polygon face;
    face.setMaterial(level.accessMaterials()->addCategory("Cheese")->add());
    EXPECT_THAT(KV_findMissingCategories(*level.getMaterials()), ElementsAre("Cheese"));
}

TEST_F(SharedDatabase, GivesMaterialsTheSurfaceThatTheirCategoryNames) {
    KV_MaterialWrapper materials;
    // Both materials are made before there is a database. They have to find their surface once it
    // opens, without being made again.
    const KV_Material* pane = materials.addCategory("GLASS")->add();
    const KV_Material* other = materials.addCategory("no such surface")->add();
    EXPECT_EQ(pane->getX_SharedDBSurfaceMaterial(), nullptr);
    const KV_SharedDB* database = KV_SharedDB::createInstance();
    ASSERT_TRUE(database);
    EXPECT_EQ(pane->getX_SharedDBSurfaceMaterial(), database->getSurfaceMaterialContainer()->find("Glass"));
    EXPECT_EQ(other->getX_SharedDBSurfaceMaterial(), nullptr);

    folder.write("SurfaceMaterial.txt", "[SurfaceMaterial] name = \"T\xC3\xBCr\";");
    const auto* const door = open(folder)->getSurfaceMaterialContainer()->get(0);
    for (const char* const spelling : {"T\xC3\xBCr", "t\xFCr"}) { // the first one is that of older levels
        // Looked up before addCategory, to tell whether the category is there already. In the
        // first round it is not. In the second, a category found under the one-byte spelling has
        // to bear that name afterwards, even if it was made with the two-byte one.
        KV_MaterialsCategory* const former = materials.find(spelling);
        KV_MaterialsCategory* const category = materials.addCategory(spelling);
        EXPECT_EQ(category->add()->getX_SharedDBSurfaceMaterial(), door);
        EXPECT_EQ(materials.find(spelling), category);
        EXPECT_EQ(former != nullptr, category->name() == "t\xFCr") << "the older one is taken for it";
    }
}

} // namespace
