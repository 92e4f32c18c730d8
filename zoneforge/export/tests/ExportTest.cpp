/*
 * Exports a small level of two rooms and checks the outcome from outside: the bytes, the result,
 * the printed lines and the error reports. Some tests load the bytes with the game's own classes
 * and compare them with the editor's document, or let physics run in them. Others spoil the level,
 * the arguments or the disk, and check what is said and which file is left. The short exportLevel
 * hands back the bytes of the file, while zoneforge::exportLevel returns only 0 or 1.
 */
#include "outside/enginecore/geometry/TriangleMesh.h"
#include "runtime/bodysim/CharacterMovementProperties.h"
#include "runtime/bodysim/CharacterPhysicalProperties.h"
#include "runtime/bodysim/PhysicalCharacter.h"
#include "runtime/bodysim/RigidBodyDynamicObject.h"
#include "runtime/zonert/Level.h"
#include "runtime/zonert/LevelDynamicMesh.h"
#include "runtime/zonert/LevelFSM.h"
#include "runtime/zonert/LevelMaterials.h"
#include "runtime/zonert/LevelObjects.h"
#include "runtime/zonert/LevelRoom.h"
#include "runtime/zonert/LevelTrigger.h"
#include "samples/levels/RoomBuilder.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityWaypoint.h"
#include "scenedoc/entities/UISphereEntity.h"
#include "testkit/FullDisk.h"
#include "testkit/Messages.h"
#include "testkit/Streams.h"
#include "testkit/TemporaryFolder.h"
#include "zoneforge/export/tests/ExportedLevel.h"

#include <gmock/gmock.h>

#include <clocale>
#include <cstdlib>

using testing::AllOf;
using testing::Contains;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

// The numbers expected below, such as two rooms, one enemy and one item, are those of the level
// built here. Tests that add objects do so after this.
struct ExportTest : ExportedLevel {
    ExportTest() { buildTwoRooms(document); }
};

// Reads the exported level as the game does and holds it against the document it came from. The
// document is saved before and after, to show that an export leaves it alone.
TEST_F(ExportTest, TheGameReadsTheSampleLevel) {
    zoneforge::prepareLevel(document);
    // Taken after prepareLevel, which brings the document up to date and may change it. The
    // comparison at the end is meant to catch the export only.
    const std::string saved = testkit::written([&](R_MemoryFile& file) { document.save(file); });
    const std::string bytes = exportLevel({"-v"});
    ASSERT_FALSE(bytes.empty()) << testing::PrintToString(std::vector(lines.end() - 30, lines.end()));
    EXPECT_TRUE(zoneforge::wasLevelWritten());
    EXPECT_THAT(lines.back(), StartsWith("Export complete"));
    // Compared inside EXPECT_TRUE, so that a difference doesn't print two binary files.
    EXPECT_TRUE(bytes == exportLevel()) << "the same level twice";

    const Game game(bytes);
    const X_Level& level = game.level;
    EXPECT_EQ(level.getRoomCount(), 2);
    EXPECT_EQ(level.getExitCount(), 2);
    // Each side of the doorway is an exit of its own. Going from exit 0 to its destination, and
    // from there to that one's destination, has to lead back to 0.
    EXPECT_EQ(level.getExit(level.getExit(0)->getDestinationExitIndex())->getDestinationExitIndex(), 0);
    EXPECT_EQ(level.getExit(0)->getConvexHullVertices(), 4);
    EXPECT_EQ(level.getEnemyCount(), 1);
    EXPECT_EQ(level.getLevelItemCount(), 1);
    EXPECT_EQ(level.getTriggerCount(), 1);
    EXPECT_STREQ(level.getFSM(0)->getName(), "FSMPlayer");
    EXPECT_STREQ(level.getFSM(0)->getDefaultState(),
                 find("::player") ? level.getFSM(0)->getDefaultState() : "");

    // Each room is as large in the game as in the editor, and what is drawn has a picture and its light.
    for (int i = 0; i < level.getRoomCount(); ++i) {
        const X_LevelRoom& room = *level.getRoom(i);
        // A room keeps its path in the editor as its name, which leads back to the mesh it was
        // made from.
        auto* const mesh = static_cast<KV_LevelEntityMesh*>(find(room.getName().c_str()));
        ASSERT_NE(mesh, nullptr) << room.getName();
        ASSERT_GT(room.getMesh()->getPrimitiveCount(), 0);
        for (int j = 0; j < room.getMesh()->getPrimitiveCount(); ++j) {
            P_Material& material = *room.getMesh()->getPrimitiveInstance(j)->getMaterial();
            EXPECT_NE(material.getTexture(0), nullptr);
            EXPECT_EQ(material.getTexture(1)->getWidth(), 256);
        }
        EXPECT_GT(room.getRigidBodyCount(), 0);
    }

    // The door stands where the editor shows it, at both ends of its way.
    const X_LevelDynamicMesh& door = *level.getDynamicMesh(0);
    // The state machine bears the path of its object. The cast gives null when the object found
    // there can't be animated, and the test stops at the next line.
    const auto* const edited = dynamic_cast<const KV_AnimationInterface*>(find(door.getFSM()->getName()));
    ASSERT_NE(edited, nullptr) << door.getFSM()->getName();
    ASSERT_EQ(door.getAnimationCount(), edited->getAnimations()->getCount());
    const X_LevelDynamicMeshAnimation& way = *door.getAnimation(0);
    const KV_MeshAnimation& animation = *edited->getAnimations()->find(way.getName());
    // At time 0 the door has to be in the start frame, and after the full length in the end frame.
    for (const float time : {0.0f, way.getLength()}) {
        const std::string& frame = time == 0 ? animation.getStartFrame() : animation.getEndFrame();
        // Keyframes are relative to the parent, while the game's matrices are in the level, so the
        // parent's position is added before comparing. That suffices as long as the parent is not
        // rotated.
        const M_Vector3 wanted(edited->getKeyframes()->find(frame)->getMatrix().translation);
        const M_Vector3 parent(find(door.getFSM()->getName())->getParent()->getWorldPosition());
        EXPECT_LT((way.getMatrixAt(time).translation - wanted - parent).length(), 1e-4);
    }

    EXPECT_TRUE(saved == testkit::written([&](R_MemoryFile& file) { document.save(file); }))
        << "exporting changed the level";
}

// In which the editor runs, and in Turkish an "I" is no capital "i".
TEST_F(ExportTest, DoesNotDependOnTheUsersLanguage) {
    // The first export runs before the language changes and serves as the standard for the second.
    const std::string exported = exportLevel(), turkish = folder / "tr_TR.UTF-8";
    // Builds the Turkish locale in the test's own folder, so it need not be installed. Where its
    // sources are missing too, the test is skipped.
    if (std::system(("localedef -i tr_TR -f UTF-8 " + turkish + " 2>/dev/null").c_str()) != 0)
        GTEST_SKIP() << "This machine knows no Turkish.";
    // The C library looks for locales in this folder, so it has to be set before setlocale is
    // called.
    setenv("LOCPATH", folder.path().c_str(), 1);
    ASSERT_NE(std::setlocale(LC_CTYPE, "tr_TR.UTF-8"), nullptr);
    EXPECT_TRUE(exportLevel() == exported);
    // Locale and environment belong to the whole process and would otherwise carry over into later
    // tests.
    std::setlocale(LC_CTYPE, "C");
    unsetenv("LOCPATH");
}

// What stands and walks in the editor's rooms does so in the game's.
TEST_F(ExportTest, TheGamePlaysInIt) {
    RoomBuilder builder(document);
    // A cube with edges of 1 whose underside hangs at height 1. Its middle starts at 1.5 and has
    // to come to rest at 0.5, half an edge above the floor.
    KV_LevelEntityMesh* const crate =
        builder.addBox(*find("::Hall"), "Crate", {-3, 1, -6}, {-2, 2, -5}, builder.planks);
    crate->makeDynamic(false);
    const Game game(exportLevel());
    ASSERT_TRUE(game.level.isConstructed()) << testing::PrintToString(lines);

    // Collects every body that is put into the world, so that the same ones can be taken out at
    // the end.
    std::vector<X_RigidBody*> bodies;
    for (int i = 0; i < game.level.getRoomCount(); ++i)
        for (int j = 0; j < game.level.getRoom(i)->getRigidBodyCount(); ++j)
            bodies.push_back(game.level.getRoom(i)->getRigidBody(j));
    for (X_RigidBody* body : bodies) body->addToWorld({});
    const X_LevelDynamicMesh* box = nullptr;
    // Searched by name, since the sample level has a door that is a dynamic mesh as well.
    for (int i = 0; i < game.level.getDynamicMeshCount(); ++i)
        if (std::string(game.level.getDynamicMesh(i)->getFSM()->getName()) == "::Hall::Crate")
            box = game.level.getDynamicMesh(i);
    ASSERT_NE(box, nullptr);
    X_RigidBody* const body = box->getRigidBody();
    // The body is placed by its middle, so the shift to the mesh's midpoint is applied before the
    // object's own place in the level.
    body->addToWorld(M_Matrix4x3({}, box->getMeshMidpoint()) * box->getFSM()->getMatrix());
    static_cast<X_RigidBodyDynamicObject*>(body)->setState(false, true);
    bodies.push_back(body);

    X_CharacterPhysicalProperties place(-20);
    X_CharacterMovementProperties movement;
    X_PhysicalCharacter character(0, 1.95f, 0.31f, nullptr, false, &place, &movement, 1000);
    place.setPhysicalTransformation({{}, {0, 0, -3}});
    character.setState(X_PhysicalCharacter::Alive, false, false, false, true);
    constexpr float Step = 1 / 100.0f;
    // 400 steps of a hundredth make 4 seconds, time for the crate to fall and for the character to
    // get from z = -3 to beyond 3.
    for (int i = 0; i < 400; ++i) {
        X_PhysicalSimulation::getInstance()->stepSimulation(Step);
        // Cleared in each step, so that the movement of earlier steps doesn't add up.
        movement.resetVelocities();
        movement.addMovementDelta({0, 0, 2});
        movement.normalizeVelocities(1);
        character.update(Step);
    }
    EXPECT_NEAR(body->getDisplayToWorldTranslation().y, 0.5f, 0.05f) << "it lies on the floor";
    EXPECT_GT(place.getPhysicalTransformation().translation.z, 3) << "through the doorway";
    character.setState(X_PhysicalCharacter::Dead, false, false, false, true);
    // Has to happen while the game's level, from which the bodies come, still exists.
    for (X_RigidBody* inWorld : bodies) inWorld->removeFromWorld();
}

// Goes through the exports that are refused before any section is written, and ends with a partial
// one that succeeds.
TEST_F(ExportTest, OptionsAndRefusals) {
    const char* const noPath[] = {"-v"};
    EXPECT_EQ(zoneforge::exportLevel(&document, 1, noPath, nullptr), 1);
    EXPECT_THAT(lines, Contains(StartsWith("Usage: zoneforge")));

    // Records the texts of message boxes, which exportLevel uses for a wrong file ending.
    testkit::Messages messages;
    const char* const capitals[] = {"LEVEL.LDB"};
    EXPECT_EQ(zoneforge::exportLevel(&document, 1, capitals, nullptr), 1);
    EXPECT_THAT(messages.texts, Contains("Output file extension is not LDB!"));

    // Without anything for the game an export of the selection keeps the old file.
    const std::string old = folder.write("old.ldb", "old");
    const char* const selection[] = {old.c_str(), "-p"};
    KV_LevelEntity& hall = *find("::Hall");
    hall.accessGeneralProperties()->excludedFromGame = true;
    // First nothing is selected, then only a room that is left out of the game. Both have to be
    // refused in the same words, without touching the old file.
    for (const bool isSelected : {false, true}) {
        SCOPED_TRACE(isSelected);
        document.accessSelection()->clear();
        if (isSelected) document.accessSelection()->add(&hall);
        lines.clear();
        EXPECT_EQ(zoneforge::exportLevel(&document, 2, selection, nullptr), 1);
        EXPECT_FALSE(zoneforge::wasLevelWritten());
        EXPECT_THAT(lines, Contains("Can't export an empty selection!"));
        EXPECT_EQ(testkit::readFile(old), "old");
    }

    hall.accessGeneralProperties()->excludedFromGame = false;
    // The hall is still selected from the last round of the loop and now belongs to the game
    // again, so one room is exported. The option is accepted with a slash as well as with a dash.
    const std::string part = exportLevel({"/p"});
    const Game game(part);
    EXPECT_EQ(game.level.getRoomCount(), 1);
    EXPECT_EQ(game.level.getExitCount(), 0) << "it leads to a room that stays out";
}

// Two waypoints in the same place are an error, but not a fatal one. The export runs to its end
// with result 0 and writes nothing. With -x the file is written, yet wasLevelWritten still says no
// because an error was listed.
TEST_F(ExportTest, ErrorsKeepTheLevelFromBeingWritten) {
    auto* const place = find("::Hall");
    for (int i = 0; i < 2; ++i) place->addNew(KV_TYPE_WAYPOINT, "Twin");
    EXPECT_EQ(exportLevel(), "");
    EXPECT_EQ(result, 0);
    EXPECT_FALSE(zoneforge::wasLevelWritten());
    EXPECT_THAT(lines, Contains("Following nodes are too close to another node:"));
    EXPECT_THAT(lines.back(), StartsWith("Export failed"));
    EXPECT_NE(exportLevel({"-x"}), "");
    EXPECT_FALSE(zoneforge::wasLevelWritten());
}

// "Has been exported" is said only of a file that is there.
TEST_F(ExportTest, TheReportTellsWhetherTheLevelIsThere) {
    // Static, because the callback is a plain function pointer and can't capture anything.
    static std::string shown;
    zoneforge::setErrorDialogCallback([](const std::string& text) {
        shown = text;
        // False would open the list in an editor as well.
        return true;
    });
    const auto report = [&](const std::string& name, const char* option) {
        const char* const arguments[] = {name.c_str(), option};
        // Emptied first, so that an export without a report doesn't pass with the text of the one
        // before.
        shown.clear();
        zoneforge::exportLevel(&document, 2, arguments, nullptr);
        return shown;
    };
    const std::string there = folder / "there.ldb", nowhere = folder / "missing/level.ldb";
    const auto refused = StartsWith("Level has NOT been exported due to following errors:\r\n\r\n");
    for (int i = 0; i < 2; ++i) find("::Hall")->addNew(KV_TYPE_WAYPOINT, "Twin");
    EXPECT_THAT(report(there, "-v"), refused);
    lines.clear();
    // The folder doesn't exist, so findObstacle ends the export before the first section. Even -x
    // can't help, and the report has to say that no file was written.
    EXPECT_THAT(report(nowhere, "-x"), AllOf(refused, HasSubstr("Error while saving")));
    EXPECT_THAT(lines, Not(Contains("Calculating AI network..."))) << "which takes long";
    EXPECT_FALSE(std::filesystem::exists(there));
    // The same twins as before, but now the file is saved despite them and the report opens
    // differently.
    EXPECT_THAT(report(there, "-x"), StartsWith("Level has been exported but may be unstable"));
    EXPECT_TRUE(std::filesystem::exists(there));
    // A waypoint directly below the level belongs to no room. This refuses the export altogether,
    // with or without -x, although a file from the export before is still there.
    document.accessLevel()->addNew(KV_TYPE_WAYPOINT, "Lost");
    EXPECT_THAT(report(there, "-x"), AllOf(refused, HasSubstr("not grouped to a room")));
    // The destructor of ExportFixture takes back the other two callbacks but not this one.
    zoneforge::setErrorDialogCallback(nullptr);
}

TEST_F(ExportTest, TheErrorLogNamesFilesReadably) {
    // The log is written to the current directory, so the test moves into its own folder.
    const R_FileDirectoryChange logLiesHere(folder.path().c_str());
    // The path is in UTF-8, while the title further down has its ü as the single byte FC. Both
    // have to appear in the log as UTF-8 and with forward slashes. The d is written as 64 in hex
    // because a plain d would be read as one more digit of the escape before it.
    const std::string level = folder / "missing\\\xC5\x82\xC3\xB3\x64\xC5\xBA.ldb";
    const char* const options[] = {level.c_str(), "-x", "-i"};
    for (int i = 0; i < 2; ++i) find("::Hall")->addNew(KV_TYPE_WAYPOINT, "Twin");
    zoneforge::exportLevel(&document, 3, options, "levels\\T\xFCr.lv2");
    EXPECT_THAT(testkit::readFile(folder / "LDBErrors.txt"),
                AllOf(HasSubstr("\r\nlevels/Tür.lv2\r\n"), HasSubstr("/missing/łódź.ldb\") for write")));
}

TEST_F(ExportTest, WarnsOfNamesThatTheGameMissesAndWritesTheLevel) {
    // Sets up one case for each warning: an item without a choice, a mesh hung below that item, an
    // enemy without a skin, and an enemy whose skin the database lacks.
    find("::Store")->addNew(KV_TYPE_ITEM, "Nothing")->addNew(KV_TYPE_MESH, "Crate");
    find("::Store")->addNew(KV_TYPE_ENEMY, "Nobody");
    find("::Store")->addNew<KV_UISphereEntity>(KV_TYPE_ENEMY, "Thief")->setSharedDBName("Thief", false);
    // No item is chosen here either, but what is left out of the game gets no warning. The
    // unbroken list expected at the end would show it.
    KV_LevelEntity* const hidden = find("::Store")->addNew(KV_TYPE_ITEM, "Left out");
    hidden->accessGeneralProperties()->excludedFromGame = true;
    const R_FileDirectoryChange logLiesHere(folder.path().c_str());
    // The sizes are printed only with -v. Without it the check that they come before the warnings
    // would prove nothing.
    EXPECT_NE(exportLevel({"-i", "-v"}), "");
    EXPECT_TRUE(zoneforge::wasLevelWritten());
    const auto warning = std::ranges::find(lines, "Warning: ::Store::Nothing: no item is chosen");
    ASSERT_NE(warning, lines.end());
    // Looks at everything from the warning onwards: the total size must not follow, or the long
    // list would push the warning away.
    EXPECT_THAT(std::vector(warning, lines.end()), Not(Contains(HasSubstr("Total size")))) << "out of sight";
    EXPECT_THAT(testkit::readFile(folder / "LDBErrors.txt"),
                HasSubstr("\r\nWARNINGS\r\n\r\n::Store::Nothing: no item is chosen\r\n"
                          "::Store::Nobody: no skin is chosen\r\n"
                          "::Store::Thief: the game database has no skin 'Thief'\r\n"
                          "::Store::Nothing::Crate: left out; hang it below its room, or below a mesh "
                          "there that is no trigger\r\n\r\n\r\n"));
}

TEST_F(ExportTest, WarnsOfAGameDatabaseThatHasChangedSinceItWasRead) {
    // A copy, because the test overwrites one of its files.
    std::filesystem::copy(testkit::source("samples/shareddb"), folder / "db");
    KV_SharedDB::openInstance(folder / "db");
    const auto warnings = [] {
        return std::ranges::count_if(lines, [](const std::string& line) {
            return line.starts_with("Warning: The game database has changed");
        });
    };
    exportLevel();
    EXPECT_EQ(warnings(), 0);
    // Only the file on disk changes. The database in memory stays as it was read, so the export
    // has something to warn of.
    folder.write("db/SurfaceMaterial.txt", "[SurfaceMaterial]"); // somebody is still at it
    exportLevel();
    EXPECT_EQ(warnings(), 1);
}

TEST_F(ExportTest, TellsOfTheEscapeKeyOnlyWhereItWorks) {
    const char* const hint = "(You may stop the calculation by pressing ESC)";
    exportLevel();
    EXPECT_THAT(lines, Not(Contains(hint)));
    // The hint depends on a callback being set, not on its answer. This one never stops the
    // calculation.
    zoneforge::setAINetAbortCallback([] { return false; });
    exportLevel();
    EXPECT_THAT(lines, Contains(hint));
}

TEST_F(ExportTest, AFullDiskKeepsTheOldFile) {
    const std::string name = folder.write("old.ldb", "old");
    const char* const options[] = {name.c_str(), "-x"};
    // One waypoint alone is no error. The second round of the loop adds its twin, so that saving
    // fails once in a sound level and once in one with errors.
    find("::Hall")->addNew(KV_TYPE_WAYPOINT, "Twin");
    for (const bool hasErrors : {false, true}) {
        SCOPED_TRACE(hasErrors);
        if (hasErrors) find("::Hall")->addNew(KV_TYPE_WAYPOINT, "Twin");
        lines.clear();
        {
            // The disk is full only as long as this lives. Because of -x both rounds try to save,
            // and both have to return 1 and leave the old file whole.
            const testkit::FullDisk full(1000);
            EXPECT_EQ(zoneforge::exportLevel(&document, 2, options, nullptr), 1);
        }
        EXPECT_THAT(lines, Contains(StartsWith("Error while saving:")));
        EXPECT_THAT(lines.back(), StartsWith("Export failed"));
        EXPECT_EQ(testkit::readFile(name), "old");
    }
}

} // namespace
