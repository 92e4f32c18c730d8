#pragma once

#include "runtime/zonert/Level.h"
#include "testkit/Errors.h"
#include "testkit/Streams.h"
#include "testkit/TemporaryFolder.h"
#include "zoneforge/export/tests/ExportFixture.h"

// Exports levels and lets the game read them.
struct ExportedLevel : ExportFixture {
    // The file's bytes; none when it was not written.
    std::string exportLevel(std::vector<const char*> options = {}) {
        const std::string name = folder / "test.ldb";
        std::filesystem::remove(name);
        options.insert(options.begin(), name.c_str());
        zoneforge::prepareLevel(document);
        result = zoneforge::exportLevel(&document, int(options.size()), options.data(), nullptr);
        return testkit::readFile(name);
    }

    // What the game makes of a file.
    struct Game {
        explicit Game(const std::string& bytes) {
            X_PhysicalSimulation::setup();
            testkit::Reading file(bytes);
            EXPECT_EQ(testkit::errorOf([&] { level.construct(file, KV_SharedDB::instance()); }), "")
                << testing::PrintToString(lines);
            EXPECT_EQ(file.getRemaining(), 0u);
        }
        ~Game() {
            level.destruct();
            X_PhysicalSimulation::cleanup();
        }
        X_Level level;
    };

    const testkit::TemporaryFolder folder;
    int result = -1;
};
