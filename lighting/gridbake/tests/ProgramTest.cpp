// The program as the lighting server starts it: unseen, with four words, and asked for nothing but its exit
// code.

#include "bedrock/MemoryFile.h"
#include "platform/services/Process.h"
#include "samples/levels/Levels.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/document/SharedDB.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "testkit/Source.h"
#include "testkit/TemporaryFolder.h"

#include <gtest/gtest.h>

namespace {

// Runs the real program as a process of its own, so the tests see just its exit code and the file
// it leaves.
struct Gridbake : testing::Test {
    Gridbake() {
        // The program inherits this environment. Without these variables it finds no screen to
        // open a window on, and a thread count that is already set is kept.
        for (const char* const display : {"DISPLAY", "WAYLAND_DISPLAY", "QT_QPA_PLATFORM"})
            ::unsetenv(display);
        ::setenv("LP_NUM_THREADS", "0", 0); // tests run beside each other anyway
    }

    // Gives -1 when there is no exit code, for instance after four minutes without an end. No test
    // expects that number, so it can't pass for a success or for an orderly failure.
    static int run(const std::vector<std::string>& arguments) {
        platform::Process program;
        EXPECT_TRUE(program.start(PROGRAM, arguments));
        EXPECT_TRUE(program.wait(std::chrono::minutes(4)));
        return program.exitCode().value_or(-1);
    }

    // Declared before result, which is initialised from it.
    testkit::TemporaryFolder folder;
    const std::string database = testkit::source("samples/shareddb"),
                      level = testkit::source("samples/lighting/tworooms.lv2"), result = folder / "lit.lv2";
};

TEST_F(Gridbake, LightsTheSelectedRoomsOfALevel) {
    ASSERT_EQ(run({database, "2.000000", level, result}), 0);

    useSharedDB(database);
    ASSERT_TRUE(KV_SharedDB::createInstance());
    KV_Document document;
    R_MemoryFile file(result.c_str(), R_MemoryFile::FileMethod);
    document.load(file);
    int rooms = 0;
    for (const KV_LevelEntity* const entity : document.getLevel()->getTopLevelChildren()) {
        const auto* const room = dynamic_cast<const KV_LevelEntityMesh*>(entity);
        if (!room) continue;
        ++rooms;
        ASSERT_TRUE(room->getVolumeLighting()) << room->getName();
        M_Vector3 ambient, directional, direction;
        // One place inside each of the two rooms, told apart by name.
        room->getVolumeLighting()->sample(M_Vector3(0, 1.5f, room->getName() == "Hall" ? -4.0f : 2.5f),
                                          ambient, directional, direction);
        EXPECT_GT(ambient.x, 0.1f);
        EXPECT_GT(ambient.x, ambient.z) << "the lamps are warm";
        EXPECT_GT(directional.x, 0);
    }
    // Without this count the loop would also pass for a level in which it found no room.
    EXPECT_EQ(rooms, 2);
    EXPECT_EQ(document.getSelection()->getCount(), 0) << "nobody looks for what was selected to be lit";
    KV_SharedDB::deleteInstance();
    // The lit level serves as the input here, because its selection has just been found empty.
    EXPECT_EQ(run({database, "4", result, folder / "again.lv2"}), 0) << "without a selection all are lit";
}

TEST_F(Gridbake, FailsWithoutALevelToShowForIt) {
    struct Case {
        const char* what;
        std::vector<std::string> arguments;
    };
    // Each case differs from a good call in one thing, so that alone can be the cause of the
    // failure. The first element has to name its type, as the list's type is deduced from it.
    for (const Case& test : {
             Case{"three words", {database, "4", level}},
             {"five words", {database, "4", level, result, "more"}},
             {"no such database", {folder / "none", "4", level, result}},
             {"no such level", {database, "4", folder / "none.lv2", result}},
             {"not a level", {database, "4", folder.write("text.lv2", "This is no level."), result}},
             {"no folder for the result", {database, "4", level, folder / "none/lit.lv2"}},
         }) {
        // Exactly 1, because a crash or a program that never ends must not count as a proper
        // refusal.
        EXPECT_EQ(run(test.arguments), 1) << test.what;
        EXPECT_FALSE(std::filesystem::exists(result)) << test.what;
    }
}

} // namespace
