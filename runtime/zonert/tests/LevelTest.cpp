/*
 * Builds level files in memory with LevelFile, reads them into X_Level and checks what comes out,
 * or which error does. The fixture keeps one level and one shared database; a test reads bytes
 * through it, then asks the level for its rooms, triggers, meshes and animations, or spoils the
 * bytes first and looks at the message. The physics world, the string pool and the material switch
 * are reached through static calls, so what one level does there can be felt by another, and
 * several tests are about just that.
 */
#include "runtime/zonert/Level.h"

#include "bedrock/File.h"
#include "outside/commonstore/SharedDB.h"
#include "outside/enginecore/geometry/TriangleMesh.h"
#include "runtime/bodysim/RigidBodyDynamicObject.h"
#include "runtime/zonert/LevelDynamicMesh.h"
#include "runtime/zonert/LevelFSM.h"
#include "runtime/zonert/LevelMaterials.h"
#include "runtime/zonert/LevelMirror.h"
#include "runtime/zonert/LevelObjects.h"
#include "runtime/zonert/LevelRoom.h"
#include "runtime/zonert/LevelTrigger.h"
#include "runtime/zonert/tests/LevelFile.h"
#include "testkit/Errors.h"
#include "testkit/Source.h"
#include "testkit/Streams.h"

#include <gmock/gmock.h>

#include <random>

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// The members are made before the constructor body sets up the simulation, and would be destroyed
// only after the destructor body. That is why the destructor takes the level apart by hand: its
// rigid bodies have to go while the simulation is still there.
struct LevelTest : testing::Test {
    static void SetUpTestSuite() { R_File::setArchiveHandling(0); }
    LevelTest() { X_PhysicalSimulation::setup(); }
    ~LevelTest() override {
        level.destruct();
        X_PhysicalSimulation::cleanup();
    }

    void read(const std::string& bytes) { read(level, bytes); }
    // Besides filling the level this demands that the reader stops exactly at the end, so a field
    // read too short or too long fails here even if the values look right. If construct throws,
    // that check is not reached.
    void read(X_Level& to, const std::string& bytes) {
        testkit::Reading file(bytes, "test.ldb");
        to.construct(file, &database);
        EXPECT_EQ(file.getRemaining(), 0u);
    }
    // Gives the message of a failed read, or an empty string if it went well. It also holds the
    // level to its word: after an error it must not count as constructed, even if an earlier read
    // into the same level had succeeded.
    std::string errorOf(const std::string& bytes) {
        const std::string error = testkit::errorOf([&] { read(bytes); });
        EXPECT_EQ(level.isConstructed(), error.empty());
        return error;
    }

    X_SharedDB database{testkit::source("samples/shareddb"), true};
    X_Level level;
};

TEST_F(LevelTest, ReadsEachVersionToItsLastByte) {
    // The same level is constructed again on each round, so this also covers reading over a level
    // that is already there.
    for (int version = X_LevelFormat::OldestVersion; version <= X_LevelFormat::Version; ++version) {
        SCOPED_TRACE(version);
        read(LevelFile(version).write());
        EXPECT_EQ(level.getPhysicalWorldSize(), 40);
        EXPECT_EQ(level.getRoomCount(), 2);
        // The comparison counts as 0 or 1: a file of version 27 must give no mirror, one of
        // version 28 exactly one. The material index further down is compared in the same way,
        // with 29 as its limit.
        EXPECT_EQ(level.getMirrorCount(), version >= 28);
        EXPECT_EQ(level.getTrigger(0)->isVisibilityTrigger(), version >= 24);
        EXPECT_EQ(level.getDynamicMesh(0)->isElevator(), version >= 32);
        const X_RigidBody* const body = level.getDynamicMesh(0)->getRigidBody();
        // The cast is unchecked and relies on a dynamic mesh having this kind of body. The flag is
        // asked of both mesh and body, since each answers for itself.
        EXPECT_EQ(static_cast<const X_RigidBodyDynamicObject*>(body)->isElevator(), version >= 32);
        // Number 99 is none of the database's: the default one stands for it, and for what older files leave
        // out.
        EXPECT_EQ(level.getDynamicMesh(0)->getPhysicalMaterialIndex(), version >= 29);
        EXPECT_EQ(level.getDynamicMesh(1)->getPhysicalMaterialIndex(), 0);
        EXPECT_EQ(level.getRoom(0)->getRigidBody(0)->getGeometry(0)->getCollisionMask(), 3u);

        // The second form of the file, whose triggers come without their number, must also be read
        // to its last byte and still give the trigger a shape.
        LevelFile other(version);
        other.triggersHaveNumber = false;
        read(other.write());
        EXPECT_NE(level.getTrigger(1)->getRigidBody()->getGeometry(0), nullptr);
    }
}

TEST_F(LevelTest, HoldsWhatTheFileTells) {
    read(LevelFile().write());

    const X_LevelRoom& yard = *level.getRoom(1);
    EXPECT_EQ(yard.getName(), "yard");
    EXPECT_STREQ(yard.getSoundEnvironmentName(), "Cave");
    EXPECT_EQ(yard.getMesh()->getPosition(), M_Vector3(10, 0, 0));
    EXPECT_EQ(yard.getMesh()->getTriangleMesh(1)->getTriangleCount(), 1u);
    P_Material& wall = *yard.getMesh()->getPrimitiveInstance(0)->getMaterial();
    EXPECT_STREQ(wall.getTexture(0)->getName(), "LDB: wall.tga");
    EXPECT_STREQ(wall.getTexture(1)->getName(), "LDB Lightmap 2x2");

    EXPECT_EQ(level.getPointLight(0)->getLight()->getFalloffRange(), 7);
    EXPECT_STREQ(level.getFlare(0)->getSharedDBName(), "Sun");
    EXPECT_STREQ(level.getLevelItem(0)->getName(), "::hall::medkit");
    EXPECT_EQ(level.getLevelItem(0)->getRoomIndex(), -1);
    EXPECT_EQ(level.getExit(0)->getDestinationExitIndex(), 1);
    EXPECT_EQ(level.getExit(1)->getConvexHullVertex(2), M_Vector3(0, 2, 0));
    EXPECT_EQ(level.getJumppoint(0)->getName(), "ledge");
    EXPECT_STREQ(level.getEnemy(0)->getSkinName(), "Soldier");
    EXPECT_EQ(level.getCharacterGroupToIndexMap().size(), 1u);
    EXPECT_EQ(level.getCharacterGroupToIndexMap().at("GUARDS"), 3);

    // Compares pointers, not contents: the second machine must refer to the very object the level
    // holds as its first. The trigger geometry and the mirror's map below are likewise expected to
    // be shared and not merely equal.
    EXPECT_EQ(level.getFSM(1)->getParentDynamicMeshFSM(), level.getFSM(0));
    EXPECT_THAT(level.getFSM(0)->getStates(), ElementsAre("closed", "open"));
    EXPECT_STREQ(level.getFSM(0)->getTimer(0)->name, "wait");
    EXPECT_EQ(level.getTrigger(2)->getRigidBody()->getGeometry(0),
              level.getTrigger(1)->getRigidBody()->getGeometry(0));
    EXPECT_EQ(level.getMirror(0)->getMap(0), wall.getTexture(0));

    EXPECT_THAT(level.getWaypoint(0)->getLinks(), ElementsAre(0));
    // Setting the ID places a read position that all readers share, and each read moves it on. The
    // two shorts must therefore be fetched in this order, 1 and then 0, with no other setReadID
    // between them.
    X_LevelStringPool::setReadID(level.getWaypointArray()->getAILinkID());
    EXPECT_EQ(X_LevelStringPool::readShort(), 1);
    EXPECT_EQ(X_LevelStringPool::readShort(), 0);
    // An ID of 1073741824 lies far beyond this small level's texts. Reading there has to give an
    // empty string and zero.
    X_LevelStringPool::setReadID(1 << 30);
    EXPECT_STREQ(X_LevelStringPool::readString(), "");
    EXPECT_EQ(X_LevelStringPool::readShort(), 0);
}

TEST_F(LevelTest, TwinsShareTheirGeometry) {
    read(LevelFile().write());
    const X_LevelDynamicMesh &door = *level.getDynamicMesh(0), &twin = *level.getDynamicMesh(1);
    EXPECT_EQ(twin.getMesh()->getPrimitiveCount(), 2);
    EXPECT_EQ(twin.getRigidBody()->getGeometry(0), door.getRigidBody()->getGeometry(0));
    for (const X_LevelDynamicMesh* const mesh : {&door, &twin})
        EXPECT_EQ(mesh->getLevelMesh()->getTextureAnimationFrameCount(), 2);
    P_Material& fire = *door.getMesh()->getPrimitiveInstance(1)->getMaterial();
    // Only the second primitive, the one with the fire texture, may be sorted.
    for (const int i : {0, 1}) EXPECT_EQ(door.getMesh()->getPrimitiveInstance(i)->isSorting(), i == 1);
    EXPECT_STREQ(fire.getTexture(0)->getName(), "LDB: fire2.tga"); // its default frame
    door.getLevelMesh()->setTextureAnimationFrame(0);
    EXPECT_STREQ(fire.getTexture(0)->getName(), "LDB: fire1.tga");
    // A frame number out of range changes nothing: the texture stays at fire1, set just before,
    // and does not fall back to the default fire2.
    door.getLevelMesh()->setTextureAnimationFrame(200); // which it does not have
    EXPECT_STREQ(fire.getTexture(0)->getName(), "LDB: fire1.tga");

    // Times outside the animation are held at its ends: -1 gives the start at x = 0, and 2 gives
    // the end at x = 4. At 1 it is half way, with x = 2 and a turn of 0.5 about the y axis.
    const X_LevelDynamicMeshAnimation& opening = *door.getAnimation(0);
    EXPECT_EQ(opening.getMatrixAt(-1).translation.x, 0);
    EXPECT_EQ(opening.getMatrixAt(2).translation.x, 4);
    const M_Matrix4x3 half = opening.getMatrixAt(1);
    EXPECT_NEAR(half.translation.x, 2, 1e-5);
    M_Matrix3 turned;
    turned.makeRotation({0, 1, 0}, 0.5f);
    EXPECT_NEAR(half.rotation[0].x, turned[0].x, 1e-5);
    EXPECT_NEAR(half.rotation[0].z, turned[0].z, 1e-5);
    // Going on at the pace of the first half, 2 for each unit of time, x would be 3.4 at 1.7. The
    // test wants the full 4 there already, the same as at 2.
    const M_Matrix4x3 late = opening.getMatrixAt(1.7f), end = opening.getMatrixAt(2);
    EXPECT_NEAR(late.translation.x, end.translation.x, 1e-5) << "and no further";
    EXPECT_NEAR(late.rotation[0].x, end.rotation[0].x, 1e-5);
}

TEST_F(LevelTest, LightsWhatMovesInARoom) {
    M_Vector3 ambient, directional, direction;
    // A file of version 22 must still give usable light: an even grey, with the direction straight
    // up.
    read(LevelFile(22).write());
    level.getRoom(0)->getVolumeLighting()->sample({}, ambient, directional, direction);
    EXPECT_EQ(ambient, M_Vector3(0.5f, 0.5f, 0.5f));
    EXPECT_EQ(direction, M_Vector3(0, 1, 0));

    read(LevelFile().write());
    const X_LevelVolumeLighting& lighting = *level.getRoom(0)->getVolumeLighting();
    const struct {
        // The outer two lie beyond the lit range and take the values at its ends. The middle one
        // is blended: 127/128 + 0.25 * (-1 - 127/128) is about 0.494. Such a blended direction is
        // not brought back to length one, unlike the one sampleFiltered gives below.
        float x, ambient, directional, up;
    } cases[] = {{-9, 0, 0, 127 / 128.f}, {0.25f, 0.25f, 0.25f, 0.494f}, {9, 1, 1, -1}};
    for (const auto& wanted : cases) {
        lighting.sample({wanted.x, 0, 0}, ambient, directional, direction);
        EXPECT_NEAR(ambient.y, wanted.ambient, 1e-3) << wanted.x;
        EXPECT_NEAR(directional.y, wanted.directional, 1e-3) << wanted.x;
        EXPECT_NEAR(direction.y, wanted.up, 1e-3) << wanted.x;
    }
    lighting.sampleFiltered({0.5f, 0, 0}, 0.2f, ambient, directional, direction);
    EXPECT_NEAR(ambient.x, 0.5f, 1e-5);
    EXPECT_NEAR(direction.lengthSquared(), 1, 1e-5);
}

TEST_F(LevelTest, TextsLiveAsLongAsTheirLevel) {
    read(LevelFile().write());
    {
        // The inner scope matters: this level is destroyed at its end, and only then is the first
        // one asked for a text.
        X_Level next;
        read(next, LevelFile(30).write());
    }
    EXPECT_STREQ(level.getFlare(0)->getSharedDBName(), "Sun");
}

// Whoever cannot go on to the next one stays there, on its floor.
TEST_F(LevelTest, ADamagedLevelLeavesTheLastOneAlone) {
    const std::string bytes = LevelFile().write();
    read(bytes);
    const hkWorld* const world = X_PhysicalSimulation::getWorld();
    // One cut comes right at the beginning, the other just before the last byte, when nearly
    // everything has been built and has to be undone.
    for (const std::size_t length : {std::size_t(20), bytes.size() - 1}) {
        X_Level next;
        EXPECT_NE(testkit::errorOf([&] { read(next, bytes.substr(0, length)); }), "");
        EXPECT_EQ(X_PhysicalSimulation::getWorld(), world);
        // The string pool must be back with the first level too, so its waypoint still finds its
        // single link there.
        X_LevelStringPool::setReadID(level.getWaypoint(0)->getAILinkID());
        EXPECT_EQ(X_LevelStringPool::readShort(), 1);
    }
}

TEST_F(LevelTest, RefusesWhatIsNoLevel) {
    EXPECT_EQ(errorOf("LDB3"), "X_Level: File 'test.ldb' is not a valid level file");
    EXPECT_THAT(errorOf(LevelFile(X_LevelFormat::OldestVersion - 1).write()),
                HasSubstr("too old to be loaded into game"));
    for (const int parent : {0, 1}) { // itself, or the second one, which the first one carries
        LevelFile circle;
        circle.firstParent = parent;
        EXPECT_THAT(errorOf(circle.write()), HasSubstr("not a valid level file")) << parent;
    }
    LevelFile crowd; // a megabyte of these would become gigabytes
    crowd.waypoints = 1000;
    EXPECT_THAT(errorOf(crowd.write()), HasSubstr("not a valid level file"));
}

TEST_F(LevelTest, SaysThatItNeedsTheDatabase) {
    // The bytes are whole, so the missing database is the only thing left to complain about.
    const std::string bytes = LevelFile().write();
    testkit::Reading file(bytes, "test.ldb");
    EXPECT_THAT(testkit::errorOf([&] { level.construct(file, nullptr); }),
                HasSubstr("'test.ldb' needs the shared game database"));
}

// Cut or damaged anywhere it is an error or a level, whose objects can be asked for everything.
TEST_F(LevelTest, DamageNeverReachesTheGame) {
    // The fixture's destructor cleans up once more at the end, so cleanup has to bear being called
    // twice.
    X_PhysicalSimulation::cleanup(); // a world takes longer to make than a level to read
    const std::string whole = LevelFile().write();
    // The steps vary from 1 to 4 bytes, giving the lengths 0, 1, 3, 7, 8, 10, 14 and so on. This
    // tries cuts at odd and even places without reading the level for each length.
    for (std::size_t length = 0; length < whole.size(); length += 1 + length % 7)
        EXPECT_NE(errorOf(whole.substr(0, length)), "") << length;

    // The fixed seed makes the same damage on each run, so a failure can be repeated.
    std::mt19937 random(1);
    for (std::size_t i = 0; i < whole.size(); ++i) {
        std::string damaged = whole;
        damaged[i] = char(random());
        // The level is constructed directly and not through read, which would insist on the last
        // byte being reached. A damaged file may be accepted and yet end early.
        testkit::Reading file(damaged);
        // A refusal is a good answer. Only a level that was accepted goes on to be questioned.
        if (!testkit::errorOf([&] { level.construct(file, &database); }).empty()) continue;
        M_Vector3 light[3];
        for (int room = 0; room < level.getRoomCount(); ++room)
            level.getRoom(room)->getVolumeLighting()->sample({0.3f, 0, 0}, light[0], light[1], light[2]);
        for (int mesh = 0; mesh < level.getDynamicMeshCount(); ++mesh) {
            const X_LevelDynamicMesh& object = *level.getDynamicMesh(mesh);
            EXPECT_NE(object.getRigidBody(), nullptr);
            for (int j = 0; j < object.getAnimationCount(); ++j) object.getAnimation(j)->getMatrixAt(0.5f);
        }
        for (int point = 0; point < level.getWaypointCount(); ++point)
            for (const int link : level.getWaypoint(point)->getLinks())
                EXPECT_LT(link, level.getWaypointCount());
        // A name longer than the file cannot have come from it, so its end must be found before
        // that.
        for (int j = 0; j < level.getFSMCount(); ++j)
            EXPECT_LT(std::strlen(level.getFSM(j)->getName()), damaged.size());
    }
}

TEST_F(LevelTest, ShowsEachMaterialInItsOwnColourWhenAsked) {
    // The switch is static and looked at while the level is read. It is turned off straight
    // afterwards so that later tests get their ordinary textures; this level keeps the colours it
    // was made with.
    X_LevelMaterials::setPrimitiveVisualization(true);
    read(LevelFile().write());
    X_LevelMaterials::setPrimitiveVisualization(false);
    const P_VirtualObject& hall = *level.getRoom(0)->getMesh();
    const G_Color first =
        hall.getPrimitiveInstance(0)->getMaterial()->getTexture(0)->getImage()->getPixel(0, 0);
    const G_Color second =
        hall.getPrimitiveInstance(1)->getMaterial()->getTexture(0)->getImage()->getPixel(0, 0);
    EXPECT_FALSE(first == second);
    EXPECT_FALSE(hall.getPrimitiveInstance(1)->getMaterial()->isTranslucent()) << "nothing shows through";
}

} // namespace
