/*
 * Tests the database from outside: the tests write small scripts into a temporary folder, open it
 * and ask the containers what was read. One test opens the sample folder of the source tree
 * instead. Besides the records they check the shared instance, the detection of changed files and
 * the text of errors. Several tests write the same file again, so their steps build on each other
 * and cannot be reordered freely.
 */
#include "outside/commonstore/SharedDB.h"

#include "bedrock/File.h"
#include "bedrock/System.h"
#include "testkit/Errors.h"
#include "testkit/Source.h"
#include "testkit/TemporaryFolder.h"

#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;

// The test framework makes a new fixture for each test, so scripts written by one test do not
// reach the next through this member.
struct SharedDB : testing::Test {
    SharedDB() { R_File::setArchiveHandling(0); }

    // Opens a database that is dropped at once and returns the message of the error that this
    // raised.
    std::string errorOf(const std::string& folder) {
        return testkit::errorOf([&] { X_SharedDB(folder, true); });
    }

    testkit::TemporaryFolder folder;
};

TEST_F(SharedDB, ShippedOneHasEveryKindOfRecord) {
    const X_SharedDB database(testkit::source("samples/shareddb"), true);
    EXPECT_TRUE(database.isConstructed());
    EXPECT_EQ(X_SharedDB::getInstance(), &database);
    // The string table has no place in this list, as it is no record container; it is checked by a
    // key below.
    for (int count :
         {database.getSurfaceMaterialContainer()->getCount(),
          database.getPhysicalMaterialContainer()->getCount(), database.getSkinContainer()->getCount(),
          database.getSkeletonContainer()->getCount(), database.getRagdollContainer()->getCount(),
          database.getWeaponContainer()->getCount(), database.getProjectileContainer()->getCount(),
          database.getParticleContainer()->getCount(), database.getFlareContainer()->getCount(),
          database.getLevelItemContainer()->getCount(), database.getStoryEventContainer()->getCount(),
          database.getSoundCategoryContainer()->getCount(),
          database.getSoundEnvironmentContainer()->getCount(), database.getMusicContainer()->getCount(),
          database.getMessageBatchContainer()->getCount(), database.getLevelContainer()->getCount(),
          database.getCameraPathContainer()->getCount(), database.getGraphicNovelPageContainer()->getCount()})
        EXPECT_GT(count, 0);
    EXPECT_TRUE(database.getStringTable()->doesStringExist("door_locked"));
    EXPECT_TRUE(database.getPhysicalMaterialContainer()->find("default")); // which the game falls back on
}

TEST_F(SharedDB, RecordsAreFoundByNameAndTellWhatTheirScriptSays) {
    folder.write("SurfaceMaterial.txt",
                 "[SurfaceMaterial] name = \"Wood\";\n"
                 "[SurfaceMaterial] name = \"Air\"; drawPolygons = no; sortPriority = -3;");
    folder.write("Skin.txt", "[Skin] { [general] name = \"Guard\"; [animations] \"Use_Door\"; \"idle\"; }\n"
                             "[Skin] { [general] name = \"Robot\"; }");
    const X_SharedDB database(folder.path().string(), true);

    const auto& surfaces = *database.getSurfaceMaterialContainer();
    // 7 is an index that neither of the two records has. That it is still there after the failed
    // search shows that a miss leaves the caller's variable alone.
    int index = 7;
    EXPECT_FALSE(surfaces.findIndexByName("Iron", index));
    EXPECT_EQ(index, 7);
    // Names are compared without regard to case, while the record keeps the spelling of its
    // script. Air is the second block and so has index 1.
    EXPECT_TRUE(surfaces.findIndexByName("AIR", index));
    EXPECT_EQ(index, 1);
    EXPECT_EQ(surfaces.get(1)->getName(), "Air");
    EXPECT_FALSE(surfaces.get(1)->drawPolygons());
    EXPECT_EQ(surfaces.get(1)->getSortPriority(), -3);
    EXPECT_TRUE(surfaces.get(0)->drawPolygons());
    // Two records have the indexes 0 and 1; the first one past the end gives null.
    EXPECT_EQ(surfaces.get(2), nullptr);

    const X_SharedDBAnimationContainer& animations =
        *database.getSkinContainer()->get(0)->getAnimationContainer();
    EXPECT_TRUE(animations.getAnimationIndex(index, "IDLE"));
    EXPECT_EQ(index, 1);
    EXPECT_FALSE(animations.getAnimationIndex(index, "walk"));
    // The map's keys have to be turned into text through the name pool. Collecting them in a
    // sorted map gives a fixed order to compare with: "Use_Door" comes before "idle" because
    // capitals sort before small letters.
    std::map<std::string, short> references;
    for (const auto& [name, at] : animations.getReferenceMap())
        references[X_SharedDBAnimationContainer::sm_ReferenceNamePool.getString(name)] = at;
    EXPECT_THAT(references, testing::ElementsAre(testing::Pair("Use_Door", 0), testing::Pair("idle", 1)));
    // The folder has no Weapon.txt. The container is there nevertheless, and empty.
    EXPECT_EQ(database.getWeaponContainer()->getCount(), 0);
}

TEST_F(SharedDB, RagdollsJoinTheBonesThatTheyName) {
    folder.write("Ragdoll.txt",
                 "[Ragdoll] { [general] name = \"Man\"; bulletImpulseMultiplier = 2;\n"
                 "[bone] name = \"Hip\"; massFraction = 0.6; [bone] name = \"Leg\"; massFraction = 40%;\n"
                 "    capsuleEnd = (0,-0.5,0); capsuleRadius = 0.1;\n"
                 "[joint] parent = \"hip\"; child = \"leg\"; end = (0,-0.5,0); maximumBend = 90;\n"
                 "[remap] from = \"Foot\"; to = \"Leg\"; }");
    const X_SharedDB database(folder.path().string(), true);
    const X_SharedDBRagdoll& ragdoll = *database.getRagdollContainer()->find("man");
    EXPECT_EQ(ragdoll.getBulletImpulseMultiplier(), 2);
    ASSERT_EQ(ragdoll.getParticipatingBoneCount(), 2);
    // The script says 40%, which is read as the fraction 0.4, in the same measure as the 0.6 of
    // the other bone.
    EXPECT_EQ(ragdoll.getParticipatingBone(1).massFraction, 0.4f);
    EXPECT_EQ(ragdoll.getParticipatingBone(1).capsuleEnd, M_Vector3(0, -0.5f, 0));
    ASSERT_EQ(ragdoll.getJointCount(), 1);
    // The joint names its bones as "hip" and "leg"; the record holds their places in the list of
    // bones, 0 and 1, found in spite of the different case.
    EXPECT_EQ(ragdoll.getJoint(0).parent, 0);
    EXPECT_EQ(ragdoll.getJoint(0).child, 1);
    EXPECT_EQ(ragdoll.getJoint(0).maximumBend, 90);
    ASSERT_EQ(ragdoll.getBoneRemapCount(), 1);
    EXPECT_EQ(ragdoll.getBoneRemap(0).from, "Foot");

    // Replaces the script by one whose joint names a bone that it does not define. The error must
    // tell both the missing bone and the file.
    folder.write("Ragdoll.txt",
                 "[Ragdoll] { [general] name = \"Man\"; [bone] name = \"Hip\"; massFraction = 1;\n"
                 "[joint] parent = \"Hip\"; child = \"Wing\"; end = (0,1,0); }");
    EXPECT_THAT(errorOf(folder.path().string()), testing::AllOf(HasSubstr("Wing"), HasSubstr("Ragdoll.txt")));
}

TEST_F(SharedDB, KnowsWhetherItsFilesAreStillTheSame) {
    const std::string weapons = folder.write("Weapon.txt", "[Weapon] name = \"Pistol\";");
    // Opens a new database for each change, so that the change before it counts as already read.
    // The result depends on the order of the calls: the first takeChange() reports the change, the
    // second no longer does, and the database is still outdated.
    const auto changesAfter = [&](auto&& change) {
        X_SharedDB database(folder.path().string(), true);
        EXPECT_FALSE(database.takeChange() || database.isOutdated());
        change();
        return database.takeChange() && !database.takeChange() && database.isOutdated();
    };
    // "Rifle" is one letter shorter than "Pistol", so the size alone gives this change away.
    EXPECT_TRUE(changesAfter([&] { folder.write("Weapon.txt", "[Weapon] name = \"Rifle\";"); }));
    EXPECT_TRUE(changesAfter([&] { folder.write("Music.txt", "[Music] name = \"Calm\";"); }));
    // Removes the file that the step before has added, and would fail without it.
    EXPECT_TRUE(changesAfter([&] { std::filesystem::remove(folder / "Music.txt"); }));
    // Neither name nor size changes here, so the time of writing is all that can tell.
    EXPECT_TRUE(changesAfter([&] { // written again in the same length
        std::filesystem::last_write_time(weapons,
                                         std::filesystem::last_write_time(weapons) + std::chrono::seconds(2));
    }));
}

TEST_F(SharedDB, MistakesAreReportedWithTheirFile) {
    EXPECT_THAT(errorOf(folder.path().string()), HasSubstr("holds no shared database"));
    // The failed attempt has not registered itself, and no other database is alive at this point.
    EXPECT_EQ(X_SharedDB::getInstance(), nullptr);
    // In turn: an unknown field, a record without a name, a block of another name, a text without
    // quotes and a missing semicolon at the end.
    for (const char* script :
         {"[Weapon] name = \"Pistol\"; damge = 3;", "[Weapon] damage = 3;", "[Weapons] name = 1;",
          "[Weapon] name = Old Pistol;", "[Weapon] name = \"Pistol\""}) {
        folder.write("Weapon.txt", script);
        EXPECT_THAT(errorOf(folder.path().string()), HasSubstr("Weapon.txt")) << script;
    }
}

} // namespace
