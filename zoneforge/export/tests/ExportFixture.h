/*
 * Gives each export test a fresh level, the sample database and a record of the lines printed. The
 * database is created before the level's entities, and the destructor takes the callbacks away so
 * that they don't reach into the next test.
 */
#pragma once

#include "bedrock/File.h"
#include "runtime/bodysim/PhysicalSimulation.h"
#include "samples/levels/Levels.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/document/SharedDB.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/KavroLevel.h"
#include "testkit/Source.h"
#include "zoneforge/export/Zoneforge.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

// An empty level with the sample database, and what the exporter says about it.
struct ExportFixture : testing::Test {
    ExportFixture() {
        R_File::setArchiveHandling(0);
        useSharedDB(testkit::source("samples/shareddb"));
        KV_SharedDB::createInstance();
        document.createKavroLevelEntities();
        lines.clear();
        zoneforge::setVerboseCallback([](const char* text) { lines.push_back(text); });
    }
    ~ExportFixture() override {
        zoneforge::setVerboseCallback(nullptr);
        zoneforge::setAINetAbortCallback(nullptr);
        KV_SharedDB::deleteInstance();
    }

    // Paths begin at the level, as in ::Hall.
    KV_LevelEntity* find(const char* path) {
        return KV_HierarchyUtils::mapNameToObject(path, nullptr, document.accessLevel());
    }

    // Static because the callback is a plain function pointer and can't capture the fixture. Hence
    // the constructor has to empty it.
    static inline std::vector<std::string> lines;
    KV_Document document;
};
