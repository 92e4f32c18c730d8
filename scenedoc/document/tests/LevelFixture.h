#pragma once

#include "bedrock/MemoryFile.h"
#include "platform/services/MessageBox.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/document/Scenedoc.h"
#include "scenedoc/entities/EntityFactory.h"
#include "scenedoc/entities/KavroLevel.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

// Documents that are written to bytes and read from them, the sample's game database, and the messages that
// the user would have seen.
class LevelFixture : public testing::Test {
protected:
    LevelFixture() {
        KV_Scenedoc::instance()->setSharedDBPathCallback([]() -> CString& {
            static CString path = samples + "/shareddb";
            return path;
        });
        m_oldHook = platform::setMessageBoxHook([this](const platform::Message& message) {
            messages.push_back(message.text);
            return message.defaultAnswer;
        });
    }
    ~LevelFixture() override { platform::setMessageBoxHook(m_oldHook); }

    static std::string write(const KV_Document& document) {
        R_MemoryFile file(1u << 16);
        document.save(file);
        return content(file);
    }
    static std::string content(const R_MemoryFile& file) {
        return {reinterpret_cast<const char*>(file.getAddress()), file.getSize()};
    }
    static std::unique_ptr<KV_Document> read(const std::string& bytes) {
        R_MemoryFile file(bytes.data(), static_cast<unsigned>(bytes.size()), false);
        file.setFilename("level.lv2");
        auto document = std::make_unique<KV_Document>();
        document->load(file);
        return document;
    }
    // What is wrong with a file; empty when it loads.
    static std::string errorOf(const std::string& bytes) {
        try {
            read(bytes);
            return "";
        } catch (R_Exception* error) {
            return error->getErrorMessage();
        }
    }

    template <class Entity = KV_LevelEntity>
    static Entity* add(KV_LevelEntity* parent, int typeId, const char* name = "") {
        KV_LevelEntity* entity = KV_EntityFactory::instance()->createEntity(typeId, parent->getDocument());
        entity->setName(name, true);
        parent->add(entity, true);
        return static_cast<Entity*>(entity);
    }

    static inline const std::string samples = TEST_FIXTURES "/../../../samples";
    std::vector<std::string> messages;

private:
    platform::MessageBoxHook m_oldHook;
};
