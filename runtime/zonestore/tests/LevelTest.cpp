/*
 * Tests loading, linking, saving and dumping of whole levels, and the parts that need a loaded
 * level around them. Most tests turn a LevelFile into bytes, pass them to errorOf, which loads
 * them and returns the error text or an empty string, and then ask the level for the values
 * written. The bytes from saved serve as the picture of a level's state: equal to the input after
 * a good load, equal to those of an empty level after a failed one. Levels share texture maps with
 * each other, so the order in which they load, fail and go away matters.
 */
#include "runtime/zonestore/Level.h"

#include "bedrock/File.h"
#include "bedrock/System.h"
#include "outside/commonstore/SharedDB.h"
#include "outside/enginecore/scene/SpotLight.h"
#include "runtime/zonestore/DynamicMeshAnimation.h"
#include "runtime/zonestore/MaterialContainer.h"
#include "runtime/zonestore/MeshContainers.h"
#include "runtime/zonestore/ObjectContainers.h"
#include "runtime/zonestore/RoomContainer.h"
#include "runtime/zonestore/tests/LevelFile.h"
#include "testkit/Errors.h"
#include "testkit/Source.h"

#include <gmock/gmock.h>

#include <random>

using testing::ElementsAre;

namespace {

// Returns what call sends to the verbose log. The text is static because the callback has no
// captures and so cannot reach a local variable; a call inside another one would clear the text of
// the outer one.
template <class Call> std::string logOf(Call&& call) {
    static std::string text;
    text.clear();
    // This draws the header out while the old callback is still in place, so that it does not end
    // up in text.
    Sys->verbose("%s", ""); // the log begins with a header
    const auto outer = Sys->setVerboseCallback([](const char* message) { text += message; });
    call();
    Sys->setVerboseCallback(outer);
    return text;
}

struct LevelDBTest : testing::Test {
    static void SetUpTestSuite() { R_File::setArchiveHandling(0); }

    static std::string errorOf(X_LevelDBLevel& level, const std::string& bytes) {
        return testkit::errorOf([&] {
            // The name given here turns up in log messages about the file.
            testkit::Reading file(bytes, "test.ldb");
            level.load(file);
        });
    }
    static std::string saved(const X_LevelDBLevel& level) {
        return testkit::written([&](R_MemoryFile& file) { level.save(file); });
    }

    // Declared before the level, which points to it: members are destroyed in reverse order, so
    // the database outlives the level.
    X_SharedDB database{testkit::source("samples/shareddb"), true};
    X_LevelDBLevel level{&database};
    // Taken before a test loads anything, as the measure for a level that holds nothing.
    const std::string empty = saved(level);
};

TEST_F(LevelDBTest, LoadsLinksAndSavesTheSameBytes) {
    const std::string bytes = LevelFile().write();
    ASSERT_EQ(errorOf(level, bytes), "");
    EXPECT_EQ(saved(level), bytes);
    EXPECT_EQ(testkit::written([&](R_MemoryFile& file) { level.saveBase(file); }), bytes);

    X_LevelDBRoom &hall = *level.getRoomContainer().find(0), &yard = *level.getRoomContainer().find(1);
    const X_LevelDBExit& exit = *level.getExitContainer().find("hall_exit");
    EXPECT_EQ(exit.getParentRoom(), &hall);
    EXPECT_EQ(exit.getDestinationRoom(), &yard);
    // Going to the other exit and back must end at the start, although the yard spells its target
    // "HALL_EXIT".
    EXPECT_EQ(exit.getDestinationExit()->getDestinationExit(), &exit);
    EXPECT_EQ(hall.getFirstExit(), &exit);
    // Counts the names in the room's list, "gun" and "lost"; the second finds nothing in the level
    // and gives the null pointer below.
    EXPECT_EQ(hall.getLevelItemCount(), 2);
    EXPECT_EQ(hall.getFirstLevelItem(), level.getLevelItemContainer().find("GUN"));
    EXPECT_EQ(hall.getNextLevelItem(), nullptr);

    X_LevelDBDynamicMesh& door = *level.getDynamicMeshContainer().find("door");
    X_LevelDBTrigger& trigger = *level.getTriggerContainer().find("switch");
    // The mesh "Door" is linked to "door.DO", its own name with the kind behind it, compared
    // without case.
    EXPECT_EQ(door.getFSM(), level.getFSMContainer().find("Door.do"));
    EXPECT_EQ(door.getOccupiedRoom(), &yard);
    EXPECT_EQ(trigger.getFSM(), level.getFSMContainer().find("switch.TRIGGER"));
    EXPECT_EQ(trigger.getParentDynamicMesh(), &door);
    // The gun names room 99, which does not exist; that is no error, the link just stays null.
    EXPECT_EQ(level.getLevelItemContainer().getFirst()->getOccupiedRoom(), nullptr);

    // The same writer made both meshes, one in the static container and one inside the door, so
    // the same values are expected of both.
    for (const X_LevelDBStaticMesh* mesh : {level.getStaticMeshContainer().find(7), door.getMeshData()}) {
        // The mean of the three corners: (0 + 3 + 0) / 3 = 1 for x and for y.
        EXPECT_EQ(mesh->getMidPoint(), M_Vector3(1, 1, 0));
        const X_LevelDBMeshPolygon& polygon = *mesh->getPolygonContainer()->getFirst();
        EXPECT_EQ(polygon.getMaterial(), level.getMaterialContainer().findMaterial("glass", "window"));
        EXPECT_EQ(polygon.getMaterialID(), "pane::wall::4::0::1");
        EXPECT_EQ(polygon.getLightmap(), level.getLightmapContainer().find(0));
        EXPECT_STREQ(polygon.getLightmap()->getEngineLightmap()->getName(), "LDB lightmap 2x2");
        // Lightmap coordinates are the second pair of a pool vertex; the first pair is 0.25 and
        // 0.5.
        EXPECT_EQ(polygon.getVertexLightmapUV(2), M_Vector2(0.75f, 1));
        // The packed edge of vertex 0 names edge 2 of polygon 5; vertex 1 has no neighbour, which
        // gives -1.
        EXPECT_THAT(
            (std::array{polygon.getNeighbour(0), polygon.getNeighbourEdge(0), polygon.getNeighbour(1)}),
            ElementsAre(5, 2, -1));
        EXPECT_TRUE(polygon.isCrease(0) && !polygon.isCrease(1) && polygon.isSmooth(1));
    }
    X_LevelDBStaticMesh copy(*door.getMeshData());
    // The copy refers to the vertex pool of the mesh it came from, so an edge changed through one
    // is changed for both.
    copy.getPolygonContainer()->getFirst()->setNeighbourPolygon(1, -1, 3, true);
    EXPECT_EQ(door.getMeshData()->getPolygonContainer()->getFirst()->getNeighbourEdge(1), 3); // one pool
    X_LevelDBMeshPolygon more;
    // Key 0 is taken by the polygon from the file, so the next free key is 1.
    EXPECT_EQ(copy.getPolygonContainer()->insert(&more), 1);
}

// Counts are refused when the file cannot hold so many, and the shortest records must not be.
TEST_F(LevelDBTest, LoadsTheShortestRecords) {
    X_LevelDBLevel free(nullptr);
    // Default elements under default keys make the records as short as they can be. The keys are
    // all equal, and the container has to keep all 50 of them.
    const auto fill = [](auto& container) {
        container.construct(50);
        while (auto* const element = container.getDataForNextInsertion()) container.insert({}, element);
    };
    // Saves a container and loads it back into itself, with type tags and without. With 50
    // records, a smallest size that is one byte too high would ask for 50 bytes more than there
    // are, which no slack elsewhere could cover.
    const auto check = [&](auto& container) {
        fill(container);
        for (const bool tags : {true, false}) {
            const std::string bytes = testkit::written([&](R_MemoryFile& file) {
                file.enableTags(tags);
                container.save(file);
            });
            testkit::Reading file(bytes);
            // The tags must be switched the same way for reading as for writing, or the values are
            // read out of step.
            file.enableTags(tags);
            EXPECT_EQ(testkit::errorOf([&] { container.load(file); }), "") << typeid(container).name();
            EXPECT_EQ(container.getCount(), 50);
            // Bytes left over would mean that load reads less than save writes.
            EXPECT_EQ(file.getRemaining(), 0u);
        }
    };
    check(free.getMaterialContainer());
    // This takes the first category that the line above has just loaded. The polygon and animation
    // containers further down depend on their parents in the same way.
    check(*free.getMaterialContainer().getFirst());
    check(free.getMaterialContainer().getTextureImageContainer());
    check(free.getLightmapContainer());
    check(free.getExitContainer());
    check(free.getStaticMeshContainer());
    check(*free.getStaticMeshContainer().getFirst()->getPolygonContainer());
    check(free.getStaticLightContainer());
    check(free.getStartpointContainer());
    check(free.getFSMContainer());
    check(free.getCharacterContainer());
    check(free.getTriggerContainer());
    check(free.getDynamicMeshContainer());
    check(*free.getDynamicMeshContainer().getFirst()->getAnimationContainer());
    check(free.getLevelItemContainer());
    check(free.getStaticPointLightContainer());
    check(free.getRoomContainer());
}

TEST_F(LevelDBTest, DumpsWhatItHolds) {
    // An empty level still prints all its headings, as loops over empty containers add nothing
    // between them.
    EXPECT_EQ(logOf([&] { level.dump(); }),
              "Material categories\n-------------------\n\nExits\n-----\n\nLights\n------\n\nMeshes\n------\n"
              "\nStartpoints\n------\n\nFSMs\n------\n\nCharacters\n------\n\nTriggers\n------\n"
              "\nDynamic meshes\n------\n\nLevel items\n------\n\nPointlights\n------\n\nRooms\n-----\n\n");
    ASSERT_EQ(errorOf(level, LevelFile().write()), "");
    const std::string text = logOf([&] { level.dump(); });
    EXPECT_THAT(text, testing::StartsWith("Material categories\n-------------------\n  Concrete\n  Glass\n"
                                          "\nExits\n-----\n  hall_exit -> yard_exit\n"
                                          "  yard_exit -> hall_exit\n\nLights\n------\n  lamp\n"
                                          "\nMeshes\n------\n  7\n"));
    EXPECT_THAT(text, testing::HasSubstr("\nRooms\n-----\n  0 ('hall'), contains\n |     Meshes\n"));
    // The dump shows a target as the file spells it, not by the name of the exit that was found.
    EXPECT_THAT(text, testing::HasSubstr(" |         yard_exit -> HALL_EXIT in room 0\n\n\n"));

    EXPECT_EQ(logOf([&] { level.getFSMContainer().find("door.do")->dump(); }),
              "X_LevelDBFSM ('door.DO')\n------------\nDefault state: closed\n\nStates:\n  closed\n  open\n"
              "\nOnInit messages\n  init\n  a\n  b\n"
              "\nFSM_Switch message handlers:\n  To state 'open':\n    Always before\n      creak\n"
              "    On state 'open'\n      a\n      b\n    Always after\n"
              "\nFSM_Send message handlers:\n"
              "\nOther message handlers:\n  Other handler 'timer':\n    Always before\n      tick\n"
              "    On state 'open'\n      a\n      b\n    Always after\n");
}

TEST_F(LevelDBTest, RefusesOtherVersionsAndWhatTheSharedDatabaseLacks) {
    LevelFile old, character, item, category;
    old.version = 31;
    character.skin = "Nobody";
    item.levelItem = "Spoon";
    category.category = "Jelly";
    const std::string bytes = LevelFile().write(), strangeSkin = character.write();
    ASSERT_EQ(errorOf(level, bytes), "");
    // The version is checked before the old content is dropped, so a file of another version
    // leaves the loaded level as it was.
    EXPECT_EQ(errorOf(level, old.write()), "X_LevelDB Wrong version, expected 32, found 31!");
    EXPECT_EQ(saved(level), bytes);

    // These names are checked further into the file, when the old content is already gone; such an
    // error leaves the level empty.
    EXPECT_EQ(errorOf(level, strangeSkin),
              "X_LevelDBCharacterContainer: Character skin 'Nobody' not found in X_SharedDB!");
    EXPECT_EQ(saved(level), empty);
    EXPECT_EQ(errorOf(level, item.write()),
              "X_LevelDBLevelItemContainer: LevelItem 'Spoon' not found in X_SharedDB!");
    EXPECT_EQ(errorOf(level, category.write()),
              "X_LevelDBMaterialContainer: Material category 'Jelly' not found in X_SharedDB!");

    // Without a shared database there is nothing to check the names against, so the same bytes
    // load.
    X_LevelDBLevel free(nullptr);
    EXPECT_EQ(errorOf(free, strangeSkin), "");

    // The level is already empty from the failed loads; destroying one of its containers once more
    // must do no harm and must not stop the next load.
    level.getMaterialContainer().destruct();
    EXPECT_EQ(saved(level), empty);
    EXPECT_EQ(errorOf(level, bytes), "");
}

// Cut or damaged anywhere it is an error, and the level is empty, or a level that can be asked for
// everything.
TEST_F(LevelDBTest, DamageLeavesAnEmptyLevelOrASoundOne) {
    const std::string whole = LevelFile().write();
    // The steps are 1, 2 and 4 in turn, which gives the lengths 0, 1, 3, 7, 8, 10, 14 and so on.
    // The whole length is left out, as it would load.
    for (std::size_t length = 0; length < whole.size(); length += 1 + length % 7) {
        EXPECT_NE(errorOf(level, whole.substr(0, length)), "") << length;
        EXPECT_EQ(saved(level), empty);
    }
    // The fixed seed and the standard's exact definition of this generator give the same damage in
    // each run, so a failing i can be repeated.
    std::mt19937 random(1);
    int sound = 0;
    for (std::size_t i = 0; i < 3 * whole.size(); ++i) {
        std::string damaged = whole;
        // The index wraps around over all bytes but the first two, so three times the file's
        // length damages each of the others at least three times.
        char& byte = damaged[2 + i % (whole.size() - 2)]; // behind the version
        // The first pass over the file sets whole random bytes, the later ones flip a single bit.
        // The operators bind as byte ^ (1 << (random() % 8)).
        byte = char(i < whole.size() ? random() : byte ^ 1 << random() % 8);
        if (!errorOf(level, damaged).empty()) {
            EXPECT_EQ(saved(level), empty) << i;
            continue;
        }
        // The damage went unnoticed, for instance in a colour. Whatever was accepted must now bear
        // being dumped, saved and followed through its indices.
        ++sound;
        // The text is thrown away; capturing it keeps thousands of dumps out of the test's output.
        logOf([&] { level.dump(); });
        saved(level);
        auto& meshes = level.getDynamicMeshContainer();
        // The loop uses the position stored in the container, so nothing in its body may iterate
        // over the same container.
        for (X_LevelDBDynamicMesh* mesh = meshes.getFirst(); mesh; mesh = meshes.getNext()) {
            auto& animations = *mesh->getAnimationContainer();
            for (auto* animation = animations.getFirst(); animation; animation = animations.getNext())
                animation->getMatrixAt(0.5f);
            const auto& polygons = *mesh->getMeshData()->getPolygonContainer();
            for (auto* polygon = polygons.getFirst(); polygon; polygon = polygons.getNext())
                for (int j = 0; j < polygon->getVertexCount(); ++j)
                    mesh->getMeshData()->getVertex(polygon->getVertexIndex(j));
        }
    }
    // Guards the checks above: if nearly all damaged files were refused, the loops over accepted
    // levels would prove nothing.
    EXPECT_GT(sound, 100);
}

TEST_F(LevelDBTest, DerivedLevelsHaveContainersOfTheirOwn) {
    struct Exits : X_LevelDBExitContainer {
        using X_LevelDBExitContainer::X_LevelDBExitContainer;
    };
    struct Derived : X_LevelDBLevel {
        // The call to construct stands here because a virtual call made while the base constructor
        // runs would not reach allocateExitContainer of this class. The destructor calls destruct
        // for the same reason, while the derived part still exists.
        explicit Derived(const X_SharedDB* database) : X_LevelDBLevel(database) { construct(); }
        ~Derived() override { destruct(); }
        X_LevelDBExitContainer* allocateExitContainer() override { return R_new<Exits>(this); }
    };
    Derived derived(&database);
    EXPECT_NE(dynamic_cast<Exits*>(&derived.getExitContainer()), nullptr);
    EXPECT_EQ(derived.getSharedDB(), &database);
    EXPECT_NE(derived.getMaterialContainer().getSurfaceMaterialContainer(), nullptr);
}

TEST_F(LevelDBTest, AnimationsStandAtTheirEnds) {
    ASSERT_EQ(errorOf(level, LevelFile().write()), "");
    X_LevelDBDynamicMeshAnimation& opening =
        *level.getDynamicMeshContainer().getFirst()->getAnimationContainer()->find("opening");
    // Compared exactly, not nearly: at both ends the stored matrices must come back without
    // rounding from the interpolation.
    EXPECT_EQ(opening.getMatrixAt(0), opening.getStartMatrix());
    EXPECT_EQ(opening.getMatrixAt(opening.getLength()), opening.getEndMatrix());
    // The animation lasts 2, so 1 is its middle: x is halfway from 0 to 4, and the turn is half of
    // 1 radian.
    const M_Matrix4x3 half = opening.getMatrixAt(1);
    EXPECT_NEAR(half.translation.x, 2, 1e-5);
    EXPECT_NEAR(half.rotation[0].x, std::cos(0.5f), 1e-5);

    M_Matrix4x3 turned = opening.getStartMatrix(); // by 270 degrees, which is 90 the other way
    turned.rotation.makeRotation({0, 1, 0}, 4.712389f);
    opening.setEndMatrix(turned);
    // The short way is 360 - 270 = 90 degrees, half of it 45 or 0.7853982 radians. The long way
    // would give 135 degrees and a negative cosine.
    EXPECT_NEAR(opening.getMatrixAt(1).rotation[0].x, std::cos(0.7853982f), 1e-5);
    EXPECT_EQ(opening.getMatrixAt(1).translation, turned.translation);
    // An animation that was never loaded answers with the default matrix.
    EXPECT_EQ(X_LevelDBDynamicMeshAnimation().getMatrixAt(1), M_Matrix4x3());
}

TEST_F(LevelDBTest, AParentKeepsItsObjectsWhereTheyAre) {
    ASSERT_EQ(errorOf(level, LevelFile().write()), "");
    X_LevelDBLevelObject& carried = *level.getTriggerContainer().find("switch");
    X_LevelDBLevelObject& alone = *level.getStartpointContainer().find("start");
    const M_Matrix4x3 roomToWorld({0, 0, 1, 0, 1, 0, -1, 0, 0}, {10, 0, 0}); // x becomes z
    for (X_LevelDBLevelObject* const object : {&carried, &alone}) {
        object->transformToWorldSpace(roomToWorld);
        // The object stands at (1, 0, 0) in its room; turned that is (0, 0, 1), and moved by 10
        // along x it is (10, 0, 1).
        EXPECT_EQ(object->getPositionInRoomSpace(), M_Vector3(10, 0, 1));
    }
    // The trigger hangs on the door, so its place relative to the parent stays at 2. The
    // startpoint has no parent, and its second matrix is transformed like the first: (2, 0, 0)
    // becomes (10, 0, 2).
    EXPECT_EQ(carried.getObjectToParentMatrix().translation, M_Vector3(2, 0, 0));
    EXPECT_EQ(alone.getObjectToParentMatrix().translation, M_Vector3(10, 0, 2));
}

TEST_F(LevelDBTest, LightsOfTheEngine) {
    ASSERT_EQ(errorOf(level, LevelFile().write()), "");
    P_SpotLight* const spot = level.getStaticLightContainer().getFirst()->createP_SpotLight();
    // The colour from the file times the multiplier 2: 10, 20, 30, 40 become 20, 40, 60, 80.
    EXPECT_EQ(spot->getColor(), G_FColor(20, 40, 60, 80));
    EXPECT_EQ(spot->getPosition(), M_Vector3(1, 0, 0));
    EXPECT_EQ(spot->getHotspotAngle(), 0.5f);
    EXPECT_EQ(spot->getFalloffAngle(), 1.5f);
    // Lights made by a create method go back through the free method of the same class.
    X_LevelDBStaticLight::freeP_SpotLight(spot);

    struct Far : X_LevelDBStaticPointLight {
        // The range is asked through this virtual method when the engine's light is created, so a
        // derived class can set it.
        float getPointlightCreationFalloffRange() const override { return 100; }
    } far;
    P_PointLight* const light = far.createP_PointLight();
    EXPECT_EQ(light->getFalloffRange(), 100);
    EXPECT_EQ(light->getFalloffCurve(), M_Vector3(0.01f, 0, 20));
    X_LevelDBStaticPointLight::freeP_PointLight(light);
}

TEST_F(LevelDBTest, LevelsShareTheMapsOfTheirMaterials) {
    const auto map = [](X_LevelDBLevel& of, const char* category, const char* material) {
        return of.getMaterialContainer().findMaterial(category, material)->getMap();
    };
    const std::string bytes = LevelFile().write();
    ASSERT_EQ(errorOf(level, bytes), "");
    P_Map* const window = map(level, "Glass", "window");
    EXPECT_STREQ(window->getName(), "LDB: pane");
    EXPECT_TRUE(window->hasAlpha());
    // Its texture "gone" is not among the pictures; the material exists, but without a map.
    EXPECT_EQ(map(level, "Glass", "broken"), nullptr);
    {
        auto first = std::make_unique<X_LevelDBLevel>(&database);
        ASSERT_EQ(errorOf(*first, bytes), "");
        // The same pointer: a second level with the same pictures takes the map that exists
        // instead of making its own.
        EXPECT_EQ(map(*first, "Glass", "window"), window);
        // The failed load empties the first owner, so from here on the map lives through the other
        // level alone.
        ASSERT_NE(errorOf(level, bytes.substr(0, bytes.size() - 1)), "");
        EXPECT_EQ(map(*first, "glass", "WINDOW")->getWidth(), 2); // still there

        LevelFile other; // with another picture of the same name
        other.wallColor = {0, 0, 200};
        X_LevelDBLevel next(&database);
        ASSERT_EQ(errorOf(next, other.write()), "");
        // The name alone does not decide about sharing: the picture differs too, and the older
        // green map must not be handed out for it.
        EXPECT_EQ(map(next, "Concrete", "wall")->getImage()->getPixel(0, 0).b, 200);

        // Without its source data the level saves no pictures, so the next one can get a map just
        // from those that are already there. That works while this level is alive.
        next.getMaterialContainer().getTextureImageContainer().freeSourceData();
        X_LevelDBLevel plain(&database); // without pictures of its own
        ASSERT_EQ(errorOf(plain, saved(next)), "");
        EXPECT_NE(map(plain, "Concrete", "wall"), nullptr);
    }
    // The levels of the block are gone and the outer one was emptied by its failed load, so no map
    // may be left.
    EXPECT_EQ(P_Map::getFirstMap(), nullptr);
}

// Pictures that nobody can read are kept as they are.
TEST_F(LevelDBTest, LoadsWithoutTheMapsOfUnreadablePictures) {
    LevelFile file;
    // The bytes remain TGA, but the declared format is one that cannot be read, so no map comes
    // from any of the pictures.
    file.pictureFormat = G_Image::SCX;
    const std::string bytes = file.write();
    const std::string log = logOf([&] { EXPECT_EQ(errorOf(level, bytes), ""); });
    EXPECT_THAT(log, testing::HasSubstr(
                         "No map for the texture \"wall\" with the alpha texture \"\" in \"test.ldb\": "
                         "Unable to read the image: its format is not supported\n"));
    EXPECT_EQ(level.getMaterialContainer().findMaterial("concrete", "wall")->getMap(), nullptr);
    // The unread pictures are written back byte for byte.
    EXPECT_EQ(saved(level), bytes);
}

TEST_F(LevelDBTest, FollowsItsSharedDatabase) {
    auto first = std::make_unique<X_SharedDB>(testkit::source("samples/shareddb"), true);
    X_LevelDBLevel moved(first.get());
    ASSERT_EQ(errorOf(moved, LevelFile().write()), "");
    const X_LevelDBMeshPolygon& polygon =
        *moved.getStaticMeshContainer().getFirst()->getPolygonContainer()->getFirst();
    // The level has to move to the other database before the first one is destroyed, and the
    // polygon's ID must then come from the new one.
    moved.setSharedDB(&database);
    first.reset();
    EXPECT_EQ(polygon.getMaterialID(), "pane::wall::4::0::1");
    moved.setSharedDB(nullptr);
    // The third part comes from the shared database; without one it is -1 instead of 4.
    EXPECT_EQ(polygon.getMaterialID(), "pane::wall::-1::0::1");
    LevelFile strange;
    strange.category = "Jelly";
    EXPECT_EQ(errorOf(moved, strange.write()), "");
}

TEST_F(LevelDBTest, AdultContentShowsTheMapsGivenForIt) {
    LevelFile file;
    file.adultContent = true;
    // The sizes 1 and 3 tell the two replacement maps apart by their width.
    G_Image opaque(1, 1), alpha(3, 3);
    X_LevelDBMaterialContainer& materials = level.getMaterialContainer();
    // The replacements have to be set before the load, in which the materials receive their maps.
    materials.setAdultContentMaps(&opaque, &alpha);
    ASSERT_EQ(errorOf(level, file.write()), "");
    const X_LevelDBMaterial& window = *materials.findMaterial("glass", "window");
    // The window is flagged and has an alpha texture, so it gets the replacement with alpha; the
    // wall below is not flagged and keeps its own.
    EXPECT_EQ(window.getMap(), materials.getAdultMapAlpha());
    EXPECT_STREQ(materials.findMaterial("concrete", "wall")->getMap()->getName(), "LDB: wall");
    materials.freeAdultMaps();
    EXPECT_FALSE(materials.adultMapsSet());
    EXPECT_EQ(window.getMap()->getWidth(), 3); // as long as somebody shows it
}

TEST_F(LevelDBTest, RoomsTakeWhatTheLevelHas) {
    ASSERT_EQ(errorOf(level, LevelFile().write()), "");
    struct Room : X_LevelDBRoom {
        using X_LevelDBRoom::addCharacter, X_LevelDBRoom::addStaticMesh, X_LevelDBRoom::deleteStaticMesh;
        using X_LevelDBRoom::X_LevelDBRoom;
    } room(&level);
    for (const int key : {5, 7, 9}) room.addStaticMesh(key);
    // The room lists 5, which the level does not have. A null pointer is therefore not the end of
    // the list; loops have to go by the count.
    EXPECT_EQ(room.getFirstStaticMesh(), nullptr);
    EXPECT_EQ(room.getNextStaticMesh(), level.getStaticMeshContainer().find(7));
    room.deleteStaticMesh(5);
    // 6 is not in the list, so this changes nothing and the count stays at 2.
    room.deleteStaticMesh(6);
    EXPECT_EQ(room.getStaticMeshCount(), 2);
    EXPECT_EQ(room.getFirstStaticMesh(), level.getStaticMeshContainer().find(7));
    // Deleting the current entry steps the position back, so the next call gives the entry that
    // now stands first. Had it stayed at 0, the 9 added below would be skipped.
    for (const int key : {7, 9}) room.deleteStaticMesh(key); // in the middle of a loop
    for (const int key : {9, 7}) room.addStaticMesh(key);
    EXPECT_EQ(room.getNextStaticMesh(), nullptr) << "9, which the level lacks";
    EXPECT_EQ(room.getNextStaticMesh(), level.getStaticMeshContainer().find(7));
    room.addCharacter("GUARD");
    EXPECT_EQ(room.getFirstCharacter(), level.getCharacterContainer().getFirst());
}

TEST(LevelDBMaterialTest, TagsStandForNames) {
    struct Materials : X_LevelDBMaterialContainer {
        Materials() : X_LevelDBMaterialContainer(nullptr, nullptr) {}
        using X_LevelDBMaterialContainer::getMaterialTag;
    } materials;
    // Category and material are compared as a pair: joined together, both of these would read
    // "abc" and share a tag.
    EXPECT_EQ(materials.getMaterialTag("a", "bc"), 0);
    EXPECT_EQ(materials.getMaterialTag("ab", "c"), 1);
    EXPECT_EQ(materials.getMaterialTag("a", "bc"), 0);
    // A tag can be given out before its material exists; finding it then gives null.
    EXPECT_EQ(materials.findMaterial(0), nullptr); // named, but not there

    materials.construct(1);
    X_LevelDBMaterialCategory* const category = materials.getDataForNextInsertion();
    materials.insert("a", category);
    // The tag is fetched before the category has any material, so it must be resolved later, when
    // it is used.
    const int tag = materials.getMaterialTag("A", "bc");
    for (int round = 0; round < 2; ++round) { // the tag finds the new one each time
        category->construct(1);
        X_LevelDBMaterial* const material = category->getDataForNextInsertion();
        category->insert("bc", material);
        EXPECT_EQ(materials.findMaterial(tag), material);
    }
    // With its materials gone, the tag must not lead to the old pointer.
    category->destruct();
    EXPECT_EQ(materials.findMaterial(tag), nullptr);
}

TEST(LevelDBImageTest, IsReadThroughOneBuffer) {
    X_LevelDBTextureImage image;
    // The buffer is shared by the images and may be left over from earlier tests; without this the
    // first message would not start at 0.
    X_LevelDBImage::freeDecodeBuffer();
    // Loads a picture of the given length, checks that it saves to the same bytes, and returns
    // what was logged meanwhile.
    const auto read = [&](int length) {
        const std::string bytes = testkit::written([&](R_MemoryFile& file) {
            file << 1u << length;
            file.write(std::string(std::size_t(length), 'x').data(), unsigned(length));
        });
        return logOf([&] {
            testkit::Reading file(bytes);
            image.loadBase(file);
            EXPECT_EQ(testkit::written([&](R_MemoryFile& to) { image.saveBase(to); }), bytes);
        });
    };
    EXPECT_EQ(read(3), "X_LevelDBImage decode buffer reallocate, 0 -> 3\n");
    EXPECT_EQ(read(5), "X_LevelDBImage decode buffer reallocate, 3 -> 5\n");
    // 4 fits into the 5 bytes already there, so nothing is allocated and nothing logged: the
    // buffer grows but does not shrink.
    EXPECT_EQ(read(4), "");
    EXPECT_TRUE(image.hasSource());
    image.freeData();
    EXPECT_FALSE(image.hasSource());
    EXPECT_EQ(image.getSourceFormat(), G_Image::NoSource);
}

TEST(LevelDBMessageTest, LosesTheKindOfItsObject) {
    // The last literal ends its escape at D6, as R is no hexadecimal digit.
    X_LevelDBMessageNames messages = {"lamp.TRIGGER", "door.DO",   "BIG.DOOR",          "BIG.DOOR.DO",
                                      "a.TRIGGER.DO", "a.DO open", "a.TRIGGERS",        "a.DO_1",
                                      "lamp.trigger", ".DO",       "a.TRIGGER.TRIGGER", "a.DO\xD6R"};
    // A kind is cut when it is in capitals and no letter, digit or underscore follows: ".DO" goes
    // from "a.DO open" but stays in "BIG.DOOR" and "a.DO_1", and the byte D6 counts as a letter.
    // Of two equal kinds one is cut, so "a.TRIGGER.TRIGGER" keeps the other, while "a.TRIGGER.DO"
    // loses both.
    removeObjectKinds(messages);
    EXPECT_THAT(messages, ElementsAre("lamp", "door", "BIG.DOOR", "BIG.DOOR", "a", "a open", "a.TRIGGERS",
                                      "a.DO_1", "lamp.trigger", "", "a.TRIGGER", "a.DO\xD6R"));
}

} // namespace
