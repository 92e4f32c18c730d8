/*
 * Runs the integrity checks on small levels built by hand and compares either the lists of
 * findings or the text that write makes of them. The fixture starts from two joined rooms that
 * give no finding, so whatever is reported comes from what a test adds or changes. The helper test
 * passes one set of findings through testLevel and then testPlacesInRooms; its quick flag reaches
 * the first of them alone. Several tests run it both ways to pin down what the quick form leaves
 * out.
 */
#include "kavro/document/IntegrityTestCommand.h"
#include "kavro/document/LevelFindings.h"
#include "kavro/edits/tests/Level.h"
#include "kavro/framework/KavroApp.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityAINode.h"
#include "scenedoc/entities/LevelEntityFSM.h"
#include "scenedoc/entities/LevelEntityItem.h"
#include "scenedoc/entities/LevelEntityJumppoint.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityTrigger.h"
#include "scenedoc/entities/LevelEntityWaypoint.h"

#include <gmock/gmock.h>

#include <chrono>
#include <utility>

using testing::ElementsAre;

namespace {

class IntegrityTest : public LevelTest {
protected:
    // Two rooms with an exit between them, and nothing wrong.
    IntegrityTest() {
        // Left and Right meet at x = 4. Tests rely on these sizes when they place something at x =
        // 1 for Left or x = 5 for Right.
        left = addBox(document.accessLevel(), "Left", {0, 0, 0}, {4, 4, 4});
        right = addBox(document.accessLevel(), "Right", {4, 0, 0}, {8, 4, 4});
        join(left, right);
        // A room without a sound environment is a finding itself, so both get one.
        for (KV_LevelEntityMesh* room : {left, right}) room->m_meshProperties.soundEnvironment = "Hall";
    }
    KV_LevelFindings test(bool quick = false) {
        KV_LevelFindings found;
        testLevel(*document.getDocument(), quick, nullptr, found);
        EXPECT_TRUE(testPlacesInRooms(*document.accessLevel(), found));
        return found;
    }
    // Gives plain names, whereas write prints the path from the level down, such as ::Left::idle.
    static std::vector<std::string> names(const KV_LevelFindings::Entities& entities) {
        std::vector<std::string> names;
        for (const KV_LevelEntity* entity : entities) names.emplace_back(entity->getName());
        return names;
    }

    KV_LevelEntityMesh *left, *right;
};

TEST_F(IntegrityTest, ACleanLevelHasNothingToTell) { EXPECT_EQ(test().write(), ""); }

TEST_F(IntegrityTest, FindsWhatShareOnePlace) {
    add<KV_LevelEntityWaypoint>(left, "a", {1, 1, 1});
    // 0.005 away from a, which still counts as the same place. The next one is 0.015 away from b
    // and 0.02 from a, and is not reported.
    add<KV_LevelEntityWaypoint>(left, "b", {1.005, 1, 1});
    add<KV_LevelEntityWaypoint>(left, "c", {1.02, 1, 1});
    add<KV_LevelEntityAINode>(left, "node", {3, 1, 1});
    // Exactly where the node lies, yet neither is expected below: sharing a place is no finding
    // for this pair.
    add<KV_LevelEntityJumppoint>(left, "jump", {3, 1, 1});
    const auto place = [&](const char* name, const char* type, const M_Matrix3d& rotation = {}) {
        auto* const prefab = add<KV_LevelEntityPrefab>(left, name, {2, 2, 2});
        prefab->setPrefabType(type);
        prefab->setEditable(false);
        prefab->setRotation(rotation);
    };
    place("first", "crate.pre");
    // Differs from the first in case alone, and counts as the same prefab.
    place("second", "CRATE.pre");
    place("third", "crate.pre");
    // The same type at the same place but turned, so it does not count as lying over another. The
    // lamp does not either, because its type differs.
    place("turned", "crate.pre", M_Matrix3d().makeRotation(M_Vector3d::unitY(), 1));
    place("other", "lamp.pre");
    const KV_LevelFindings found = test();
    EXPECT_THAT(names(found.nodesOverOthers), ElementsAre("a", "b"));
    // Of the three equal prefabs, the first is not listed and the later ones are, while both
    // waypoints of a pair are named.
    EXPECT_THAT(names(found.prefabsOverOthers), ElementsAre("second", "third"));
    EXPECT_EQ(found.prefabsWithoutMaster.size(), 5u);
    EXPECT_EQ(found.openPrefabs.size(), 0u);
}

TEST_F(IntegrityTest, FindsWhatTheGameWouldNotLike) {
    const M_Matrix3d tilted = M_Matrix3d().makeRotation(M_Vector3d::unitX(), 0.1f);
    add<KV_LevelEntityJumppoint>(left, "jump", {1, 1, 1})->setRotation(tilted);
    // Tilted like the jump point, but a node may be: the list of points that are not upright names
    // the jump point alone.
    add<KV_LevelEntityAINode>(left, "node", {1, 1, 2})->setRotation(tilted);
    add<KV_LevelEntityTrigger>(left, "idle", {1, 1, 1});
    // Reacting to visibility counts as a type, so this trigger is not reported.
    add<KV_LevelEntityTrigger>(left, "seen", {1, 1, 1})->setVisibilityTrigger(true);
    // A mesh with trigger properties is checked like a trigger entity, and nothing is chosen in
    // these either.
    add<KV_LevelEntityMesh>(left, "plate")->m_pTriggerProperties = std::make_unique<KV_TriggerProperties>();
    right->m_meshProperties.soundEnvironment.clear();
    add<KV_LevelEntityPortal>(right, "Nothing"); // without a polygon
    KV_LevelFindings found = test();
    EXPECT_THAT(names(found.pointsNotUpright), ElementsAre("jump"));
    EXPECT_THAT(names(found.triggersWithoutType), ElementsAre("idle", "plate"));
    EXPECT_THAT(names(found.roomsWithInvalidExits), ElementsAre("Right"));
    EXPECT_THAT(names(found.roomsWithoutSound), ElementsAre("Right"));
    // With its list emptied, the section must vanish from the text together with its heading.
    found.pointsNotUpright.clear();
    EXPECT_EQ(found.write(), "Level integrity warnings\r\n========================\r\n"
                             "\r\nTriggers without type:\r\n ::Left::idle\r\n ::Left::plate\r\n"
                             "\r\nRooms containing invalid exits:\r\n ::Right\r\n"
                             "\r\nRooms without a sound environment:\r\n ::Right\r\n");
}

TEST_F(IntegrityTest, FindsPortalsThatAMovedRoomHasLeft) {
    const Vector place = right->getPosition();
    // The portal of Right moves along with its room by 0.5, so it no longer covers its partner in
    // Left. Both sides are named.
    right->setPosition(place + Vector(0, 0.5, 0));
    EXPECT_THAT(test().write(), testing::HasSubstr("\r\nPortals whose two sides do not lie on each other:\r\n"
                                                   " ::Left::ToRight\r\n ::Right::ToLeft\r\n"));
    right->setPosition(place);
    EXPECT_EQ(test().write(), "");
}

TEST_F(IntegrityTest, NamesEdgesBelowThePreferredLength) {
    // From z = 1 to z = 1.02, so its shortest edges measure 0.02. That passes under the usual
    // limit and fails under the 0.05 set below.
    addBox(left, "sliver", {1, 1, 1}, {2, 2, 1.02});
    EXPECT_EQ(test().write(), "");
    double& limit = MFC_KavroApp::accessPreferences().minEdgeLength;
    // The limit belongs to the application and outlives this test, so the old value is kept and
    // put back at the end.
    const double usual = std::exchange(limit, 0.05);
    EXPECT_THAT(test().shortEdges, ElementsAre(testing::StartsWith("::Left::sliver: 0.0200 m at (")));
    EXPECT_THAT(test(true).shortEdges, ElementsAre()) << "each time a level is opened";
    limit = usual;
}

TEST_F(IntegrityTest, LooksForEntitiesInOtherRooms) {
    add<KV_LevelEntityWaypoint>(left, "at home", {1, 1, 1});
    add<KV_LevelEntityWaypoint>(left, "away", {5, 1, 1});
    // Lies in Right like the one before, but the export may regroup it, so it is not reported.
    add<KV_LevelEntityWaypoint>(left, "regrouped", {5, 1, 1.5})
        ->accessGeneralProperties()
        ->exportRegroupingEnabled = true;
    // Lies in neither room, and is not expected among those that lie in another one.
    add<KV_LevelEntityWaypoint>(left, "outside", {50, 1, 1});
    // Reaches from x = 3 to x = 5 and so through the wall at x = 4. The next box ends exactly at
    // 4, and touching the wall does not count.
    addBox(left, "astride", {3, 1, 1}, {5, 2, 2});
    addBox(left, "beside the wall", {3, 1, 1}, {4, 2, 2});
    addBox(right, "wrong", {1, 1, 1}, {2, 2, 2});
    // Has the same extent as the box astride, but dynamic meshes are exempt.
    addBox(left, "moving", {3, 1, 1}, {5, 2, 2})->setDynamic(true);
    add<KV_LevelEntityWaypoint>(document.accessLevel(), "homeless", {1, 1, 2});
    const KV_LevelFindings found = test();
    EXPECT_THAT(names(found.inSeveralRooms), ElementsAre("astride"));
    EXPECT_THAT(names(found.outsideTheirRoom), ElementsAre("away", "wrong"));
    EXPECT_THAT(found.write(),
                testing::HasSubstr("\r\nWhat the export refuses:\r\n ::homeless is not grouped to a room"));
    EXPECT_THAT(test(true).withoutRoom, ElementsAre()) << "each time a level is opened";
}

TEST_F(IntegrityTest, NamesMaterialsAndTheirPictures) {
    KV_TextureList& textures = *document.accessTextures();
    KV_Texture* const picture = textures.addNew();
    picture->setName("x:\\textures\\brick.jpg");
    picture->setSourceFormat(G_Image::JPEG);
    KV_Material* const material = document.accessMaterials()->addCategory("Stone")->add();
    material->editName() = "Brick";
    material->addDiffuseTexture(picture);
    const CString jpg = "\r\nMaterials containing JPG textures:\r\n Stone: Brick\r\n";
    // The quick test names the JPG texture, which it can tell without the disk. The missing file
    // turns up in the full test below.
    EXPECT_EQ(test(true).write(), "Level integrity warnings\r\n========================\r\n" + jpg);
    EXPECT_EQ(test().write(),
              "Level integrity warnings\r\n========================\r\n" + jpg +
                  "\r\nTextures pointing to a non-existing file: (category: material: texture)\r\n"
                  " Stone: Brick: x:/textures/brick.jpg\r\n");
}

TEST_F(IntegrityTest, NamesWhatTheGameDatabaseLacks) {
    useSampleDatabase();
    add<KV_LevelEntityItem>(left, "kit", {1, 1, 1});
    // Ham is put on no polygon and Cheese is. Cheese is the one that the findings name.
    document.accessMaterials()->addCategory("Ham")->add();
    left->m_polygons[0].setMaterial(document.accessMaterials()->addCategory("Cheese")->add());
    EXPECT_EQ(test(true).write(),
              "Level integrity warnings\r\n========================\r\n"
              "\r\nNames that the game needs and does not find:\r\n ::Left::kit: no item is chosen\r\n"
              "\r\nMaterial categories that the game database lacks (what uses them cannot be exported):\r\n"
              " 'Cheese'\r\n");
}

TEST_F(IntegrityTest, ALargeLevelTakesNotLong) {
    for (int i = 0; i < 10000; ++i) {
        // Odd numbers go to Left at x = 1 and even ones to Right at x = 5, so each entity lies in
        // its own room. With five messages each, there are 50000 to check.
        auto* const entity = add<KV_LevelEntityFSM>(i % 2 ? left : right, ("e" + std::to_string(i)).c_str(),
                                                    {i % 2 ? 1. : 5., 1, 1});
        for (int message = 0; message < 5; ++message) tell(entity, left);
    }
    const auto start = std::chrono::steady_clock::now();
    test();
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
    // Puts the measured time into the test report, also when the limit is kept.
    RecordProperty("seconds", std::to_string(time.count()));
    EXPECT_LT(time.count(), 20) << "with sanitizers; about a second without";
}

} // namespace
