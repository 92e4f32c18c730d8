#pragma once

#include "scenedoc/document/Document.h"
#include "scenedoc/document/Scenedoc.h"
#include "scenedoc/entities/EntityFactory.h"
#include "scenedoc/entities/KavroLevel.h"
#include "testkit/Errors.h"
#include "testkit/Messages.h"
#include "testkit/Source.h"
#include "testkit/Streams.h"
#include "testkit/TemporaryFolder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

// Documents that are written to bytes and read from them, the sample level with its game database, and the
// messages that the user would have seen.
class LevelFixture : public testing::Test {
protected:
    LevelFixture() {
        KV_Scenedoc::instance()->setSharedDBPathCallback([]() -> CString& {
            static CString path = testkit::source("samples/shareddb");
            return path;
        });
    }

    static std::string sample() { return testkit::readFile(testkit::source("samples/tworooms.lv2")); }
    static std::string write(const KV_Document& document) {
        return testkit::written([&](R_MemoryFile& file) { document.save(file); });
    }
    static std::unique_ptr<KV_Document> read(const std::string& bytes) {
        auto document = std::make_unique<KV_Document>();
        read(*document, bytes);
        return document;
    }
    static void read(KV_Document& into, const std::string& bytes) {
        testkit::Reading file(bytes, "level.lv2");
        into.load(file);
    }
    // What is wrong with a file; empty when it loads.
    static std::string errorOf(const std::string& bytes) {
        return testkit::errorOf([&] { read(bytes); });
    }

    template <class Entity = KV_LevelEntity>
    static Entity* add(KV_LevelEntity* parent, int typeId, const char* name = "") {
        return parent->addNew<Entity>(typeId, name);
    }

private:
    testkit::Messages m_box;

protected:
    std::vector<std::string>& messages = m_box.texts;
};
