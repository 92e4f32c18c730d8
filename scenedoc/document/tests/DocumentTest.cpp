// What a document does around its sections: first entities, repairs after loading, the library's singletons.

#include "scenedoc/document/PerfCounter.h"
#include "scenedoc/document/PolygonValidator.h"
#include "scenedoc/document/Problems.h"
#include "scenedoc/document/SaveFeatures.h"
#include "scenedoc/document/tests/LevelFixture.h"
#include "scenedoc/entities/ExitDestinationPointerDeserializer.h"
#include "scenedoc/entities/LevelEntityEnemy.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/fsm/FSM.h"

#include <initializer_list>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Pair;

namespace {

// Tests build a level by hand in document and mostly look at what read(write(document)) makes of
// it, so a repair shows in the loaded copy and can be compared with what was built.
struct Document : LevelFixture {
    Document() {
        document.createKavroLevelEntities();
        // A plain pointer into document, fetched once. It stays valid only as long as document
        // keeps this level.
        level = document.accessLevel();
    }

    // A room whose polygons are triangles, one for each portal that it is to have.
    KV_LevelEntityMesh* addRoom(const char* name, std::initializer_list<const char*> portals) {
        auto* room = add<KV_LevelEntityMesh>(level, KV_TYPE_MESH, name);
        for (const char* portal : portals) {
            KV_Polygon* polygon = room->addFace({{0, 0, 0}, {0, 1, 0}, {1, 0, 0}});
            // An empty name leaves a polygon without a portal, which serves as a wall: {"ToHall",
            // ""} gives polygon 0 the portal ToHall and polygon 1 none. A portal made here still
            // leads nowhere until lead is called for its polygon.
            if (*portal) add<KV_LevelEntityPortal>(room, KV_TYPE_PORTAL, portal)->setPortalPolygon(polygon);
        }
        return room;
    }
    // Joins one direction only. A working pair takes two calls with the arguments swapped; a
    // single call makes the one-sided exits that loading has to seal.
    static void lead(KV_Polygon& from, KV_Polygon& to) {
        from.m_pExitDestination = &to;
        from.m_type = KV_Polygon::PT_EXIT;
    }
    // Lists direct children only, in tree order, so a test can check an entity's place as well as
    // its presence.
    static std::vector<std::string> childrenOf(const KV_LevelEntity* entity) {
        std::vector<std::string> names;
        for (const KV_LevelEntity* child : entity->getChildren())
            names.push_back(child->getName().GetString());
        return names;
    }

    KV_Document document;
    KV_KavroLevel* level;
};

} // namespace

TEST_F(Document, StartsWithAPlayer) {
    EXPECT_EQ(level->getName(), "World_Group");
    EXPECT_THAT(level->getTopLevelChildren(), ElementsAre(document.getPlayer()));
    EXPECT_EQ(document.getPlayer()->getName(), "player");
    EXPECT_THAT(document.getAICharacterGroups(), ElementsAre(Pair("", 0), Pair("PLAYER_GROUP", 0)));
}

// A level that lacks its player gets one behind everything else. Its stored selection does not count it.
TEST_F(Document, GivesALevelItsPlayer) {
    KV_LevelEntity* room = addRoom("Room", {});
    addRoom("Other", {});
    for (const char* name : {"PLAYER", "somebody"}) { // whatever the designer calls it
        document.accessPlayer()->setName(name, true);
        // The copy must find its player under both names, so the search cannot depend on the name
        // "player".
        EXPECT_EQ(read(write(document))->getPlayer()->getName(), name);
    }

    KV_LevelEntity* const player = document.accessPlayer();
    // Taking the player out of the tree does not delete it, so the test does that itself. The
    // pointer is dead afterwards.
    level->remove(player);
    R_delete(player);
    document.accessSelection()->add(room);
    const std::unique_ptr<KV_Document> copy = read(write(document));
    EXPECT_THAT(childrenOf(copy->getLevel()), ElementsAre("Room", "Other", "player"));
    EXPECT_EQ(copy->getPlayer(), copy->getLevel()->getChildren().back());
    // The selection was saved when there was no player. Adding one during loading must not make
    // the stored selection point to another entity.
    EXPECT_THAT(copy->getSelection()->getEntities(), ElementsAre(copy->getLevel()->hasChildNamed("Room")));
}

TEST_F(Document, ReportsBrokenRotationsOnce) {
    KV_LevelEntity* room = addRoom("Room", {});
    KV_LevelEntity* lamp = add(room, KV_TYPE_MESH, "Lamp");
    // The first row has length 2, so the matrix stretches and is no rotation. Breaking a room and
    // its child shows that both end up in the same message, each with its full path.
    for (KV_LevelEntity* entity : {room, lamp}) entity->setRotation({{2, 0, 0}, {0, 1, 0}, {0, 0, 1}});
    read(write(document));
    EXPECT_THAT(messages,
                ElementsAre("The following entities have a broken rotation matrix! Contact a programmer "
                            "immediately!!\n::Room\n::Room::Lamp"));
    document.addBrokenEntity(room); // counts only while loading
}

TEST_F(Document, TellsOfDamagedRecordsInOneMessage) {
    auto* const door = addRoom("Door", {});
    for (int i = 0; i < 25; ++i) {
        // Two equal basis vectors lie on one line, so no texture coordinates can be derived from
        // them. Each of the 25 polygons gives one problem when it is read.
        M_Matrix3d& basis = door->addFace({{0, 0, 0}, {0, 1, 0}, {1, 0, 0}})->editUVSpace(0).basis;
        basis[1] = basis[0]; // spans no space
    }
    door->makeDynamic(false);
    // Negating the first axis gives a determinant of -1: a mirroring, which no rotation can
    // express. This adds a problem of another kind to those of the polygons.
    for (const auto& [name, keyframe] : *door->accessKeyframes())
        keyframe->setMatrix({{{-1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, {}});
    // Hides the fixture's level pointer: from here on the name means the saved bytes.
    const std::string level = write(document);
    read(level);
    ASSERT_EQ(messages.size(), 1u);
    EXPECT_THAT(messages[0], testing::StartsWith("Not everything could be read as it was saved:\n"
                                                 "Polygon 0 has an invalid texture space. Resetting...\n"));
    // Twenty problems are written out, polygons 0 to 19. The other five polygons and one problem
    // from the keyframes make the "6 more", 26 in all.
    EXPECT_THAT(messages[0], testing::EndsWith("\nPolygon 19 has an invalid texture space. Resetting...\n"
                                               "and 6 more"));

    messages.clear();
    // While this outer collector lives, the loads inside its scope show no message of their own.
    // That holds for the complete level and also for the half one, which ends in an error.
    const KV_RecordProblems ofBoth;
    read(level);
    EXPECT_NE(errorOf(level.substr(0, level.size() / 2)), "");
    EXPECT_THAT(messages, IsEmpty());
}

TEST_F(Document, ConnectsExitsAndSealsTheRest) {
    KV_LevelEntityMesh* hall = addRoom("Hall", {"ToStore", "Nowhere"});
    KV_LevelEntityMesh* store = addRoom("Store", {"ToHall", ""});
    KV_Polygon &toStore = hall->m_polygons[0], &nowhere = hall->m_polygons[1];
    KV_Polygon &toHall = store->m_polygons[0], &wall = store->m_polygons[1];
    lead(toStore, toHall);
    lead(toHall, toStore);
    // The target is a wall that does not lead back, so this exit cannot be connected and has to be
    // sealed on loading.
    lead(nowhere, wall);
    document.accessSelection()->add(hall); // which stands behind the portal that will go

    // Counting polygons from 0 through both rooms, Hall has 0 and 1 and Store has 2 and 3, so 3 is
    // the wall that nowhere leads to.
    EXPECT_THAT(errorOf(write(document)),
                HasSubstr("serialized with an index 3.")); // no material to seal it with
    // Sealing turns the exit into a solid polygon, which needs a material. With this one as the
    // default, the same level loads.
    KV_Material* plain = document.accessMaterials()->addCategory("Default")->add();
    plain->editName() = "Plain";
    const std::unique_ptr<KV_Document> copy = read(write(document));
    const auto* newHall = static_cast<const KV_LevelEntityMesh*>(copy->getLevel()->hasChildNamed("Hall"));
    const KV_Polygon* exit = newHall->findExit("ToStore");
    ASSERT_TRUE(exit);
    EXPECT_EQ(exit->m_pExitDestination->getExitName(), "ToHall");
    const KV_Polygon& sealed = newHall->m_polygons[1];
    EXPECT_EQ(sealed.m_type, KV_Polygon::PT_SOLID);
    EXPECT_EQ(sealed.getMaterial(), copy->getMaterials()->getDefaultMaterial());
    EXPECT_THAT(childrenOf(newHall), ElementsAre("ToStore"));
    // The selected room must still be found although a portal counted before it has been removed.
    EXPECT_THAT(copy->getSelection()->getEntities(), ElementsAre(newHall));
    // A repaired level is stable: saving and loading it once more changes nothing.
    EXPECT_EQ(write(*copy), write(*read(write(*copy))));
}

// A wrong number makes an exit lead to a wall, to itself, or to the exit of another pair, which stays as it
// is.
TEST_F(Document, SealsExitsThatLeadToAWrongPolygonOnBothSides) {
    // Without a default material the loading would fail here instead of sealing, as in
    // ConnectsExitsAndSealsTheRest.
    document.accessMaterials()->addCategory("Default")->add();
    KV_LevelEntityMesh* hall = addRoom("Hall", {"ToStore", "ToYard", "ToWall", "ToItself"});
    KV_LevelEntityMesh* store = addRoom("Store", {"ToHall"});
    KV_LevelEntityMesh* yard = addRoom("Yard", {"ToHall", "Nowhere", ""});
    KV_Polygon &toYard = hall->m_polygons[1], &fromYard = yard->m_polygons[0];
    lead(toYard, fromYard);
    lead(fromYard, toYard);
    // The target is a proper exit, but it leads back to toYard and not to this polygon. ToStore
    // must go while the pair of toYard and fromYard stays.
    lead(hall->m_polygons[0], fromYard);
    // ToStore does not lead back to Store either, so this side is sealed too.
    lead(store->m_polygons[0], hall->m_polygons[0]);
    // At this point the target looks like an exit, but it leads to a wall itself and is sealed.
    // ToWall is thus left facing a wall and appears in the message, while the target does not.
    lead(hall->m_polygons[2], yard->m_polygons[1]);
    lead(hall->m_polygons[3], hall->m_polygons[3]);
    lead(yard->m_polygons[1], yard->m_polygons[2]);

    const std::unique_ptr<KV_Document> copy = read(write(document));
    EXPECT_THAT(messages,
                ElementsAre("These exits lead to polygons that do not lead back. They have become "
                            "walls.\n::Hall::ToStore\n::Hall::ToWall\n::Hall::ToItself\n::Store::ToHall"));
    const auto portalsOf = [&](const char* room) {
        return childrenOf(copy->getLevel()->hasChildNamed(room));
    };
    EXPECT_THAT(portalsOf("Hall"), ElementsAre("ToYard"));
    EXPECT_THAT(portalsOf("Store"), IsEmpty());
    EXPECT_THAT(portalsOf("Yard"), ElementsAre("ToHall"));
    messages.clear();
    // The first load has made all repairs, so the next one has nothing to report.
    EXPECT_EQ(write(*read(write(*copy))), write(*copy));
    EXPECT_THAT(messages, IsEmpty());
}

// A portal without its polygon goes, but the selection still counts it.
TEST_F(Document, DropsPortalsThatHaveLostTheirPolygon) {
    KV_LevelEntityMesh* room = addRoom("Room", {});
    KV_LevelEntity* lamp = add(room, KV_TYPE_MESH, "Lamp");
    // No setPortalPolygon follows, so the portal is saved without a polygon that Room could find
    // again.
    add(room, KV_TYPE_PORTAL, "Lost");
    document.accessSelection()->add(lamp);
    std::vector<std::string> told;
    KV_Document copy;
    // The callback writes to told by reference. Since told is declared before copy, it outlives
    // the document that calls back.
    copy.setErrorCallback([&](int, const CString& text) { told.push_back(text.GetString()); });
    R_MemoryFile file(1024);
    document.save(file);
    file.toRead();
    copy.load(file);
    const KV_LevelEntity* newRoom = copy.getLevel()->hasChildNamed("Room");
    EXPECT_THAT(childrenOf(newRoom), ElementsAre("Lamp"));
    EXPECT_THAT(copy.getSelection()->getEntities(), ElementsAre(newRoom->hasChildNamed("Lamp")));
    EXPECT_THAT(told, ElementsAre(HasSubstr("not found in parent mesh 'Room'")));
}

TEST_F(Document, ValidatesExits) {
    KV_LevelEntityMesh* room = addRoom("Room", {"", "", "", "", "", "", ""});
    R_DLList<KV_Polygon>& polygons = room->m_polygons;
    // Each number is the index of the polygon that an exit leads to, and -1 marks a polygon that
    // is none. 0 and 1 name each other; 4 names 5, but 5 names 6; 99 lies beyond the last index,
    // 6.
    const int stored[] = {1, 0, 3, -1, 5, 6, 99}; // a pair, one to a wall, a one-sided one, one to nowhere
    for (int i = 0; i < 7; ++i) polygons[i].m_exitDestinationIndex = stored[i];
    KV_PolygonValidator::instance()->validateExitDestinations(&document);

    EXPECT_THAT(messages,
                ElementsAre("Exit 2 pointing to non-exit 3!\nSolidifying.", "Non-cross-linked exits!"));
    EXPECT_EQ(polygons[0].m_pExitDestination, &polygons[1]);
    EXPECT_EQ(polygons[1].m_type, KV_Polygon::PT_EXIT);
    for (int i = 2; i < 7; ++i) EXPECT_FALSE(polygons[i].isExitPolygon()) << i;

    // The pair is now held by pointers. A second run must neither report it nor take it apart.
    messages.clear();
    KV_PolygonValidator::instance()->validateExitDestinations(
        &document); // a loaded one has polygons, not numbers
    EXPECT_THAT(messages, IsEmpty());
    EXPECT_EQ(polygons[0].m_pExitDestination, &polygons[1]);
}

TEST_F(Document, GathersTargetGroups) {
    KV_LevelEntity* unused = addRoom("Unused", {});
    unused->accessGeneralProperties()->excludedFromGame = true;
    const auto addEnemy = [&](KV_LevelEntity* parent, const char* group) {
        auto* enemy = add<KV_LevelEntityEnemy>(parent, KV_TYPE_ENEMY);
        enemy->setGroup(group);
        return enemy;
    };
    addEnemy(level, "GUARDS");
    // Differs from the group before it only in case, and must not give a second entry.
    addEnemy(level, "guards");
    // The enemy itself is not excluded, but its parent is, and that keeps GHOSTS out of the list.
    addEnemy(unused, "GHOSTS");
    document.accessSelection()->add(addEnemy(level, "WORKERS"));

    KV_Scenedoc* scenedoc = KV_Scenedoc::instance();
    scenedoc->cacheTargetGroups(&document, false);
    EXPECT_THAT(scenedoc->getTargetGroups(), ElementsAre("GUARDS", "PLAYER_GROUP", "WORKERS"));
    // With true, the selected enemy's group remains and GUARDS goes, so the call replaces the
    // earlier list rather than adding to it. PLAYER_GROUP is there although the player is not
    // selected.
    scenedoc->cacheTargetGroups(&document, true);
    EXPECT_THAT(scenedoc->getTargetGroups(), ElementsAre("PLAYER_GROUP", "WORKERS"));
}

TEST_F(Document, MovesItsHostsCursorOnceForEachEntity) {
    std::vector<int> codes;
    document.setCursorCallback([&](int code) { codes.push_back(code); });
    document.startWaitCursor();
    write(document);
    document.stopWaitCursor();
    // 1 comes from the start and 2 from the stop. Between them is one 3 for each of the two
    // entities of a fresh document, the level and its player.
    EXPECT_THAT(codes, ElementsAre(1, 3, 3, 2));
}

TEST(SaveFeatures, KeepTheirOrder) {
    R_MemoryFile file(128), copy(128);
    // Each number equals its place in the stream, so a getter's result tells which place it was
    // read from: the level's is the first, the enemy's the eighth, the portal's the twelfth.
    for (unsigned i = 1; i <= 12; ++i) file << i;
    file.toRead();
    KV_SaveFeatures features;
    EXPECT_EQ(features.getPortalSaveFeat(), 0u);
    features.loadFeatures(file);
    EXPECT_EQ(features.getLevelSaveFeat(), 1u);
    EXPECT_EQ(features.getEnemySaveFeat(), 8u);
    EXPECT_EQ(features.getPortalSaveFeat(), 12u);
    features.saveFeatures(copy);
    EXPECT_EQ(testkit::bytesOf(copy), testkit::bytesOf(file));
}

TEST(PerfCounter, AddsItsLifetimeToATotal) {
    // Starting above zero shows that the counter adds to the total and does not overwrite it.
    std::uint64_t total = 1000000;
    {
        KV_PerfCounter counter(&total);
        // A 500th of the ticks in a second is 2 ms. The end is computed after the counter starts,
        // so the counter covers the whole wait.
        const std::int64_t end = Sys->getPerformanceCounter() + Sys->getPerformanceFrequency() / 500;
        while (Sys->getPerformanceCounter() < end) {
        }
    }
    // The total is complete only once the counter's scope has ended. 2 ms are 2000 microseconds,
    // hence 1000000 + 2000; there is no upper limit because the system may interrupt the loop for
    // any time.
    EXPECT_GE(total, 1002000u);
}
