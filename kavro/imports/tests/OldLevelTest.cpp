/*
 * Builds an old level byte by byte, converts it and loads the result with the ordinary document
 * loader to see what came through. wholeLevel makes the input; convert writes it to a temporary
 * folder and hands back the loaded level, or null when the importer refuses. One test checks the
 * contents, the other damages the same bytes at random and expects a refused file to leave the
 * target as it was.
 */
#include "kavro/edits/tests/Level.h"
#include "kavro/imports/OldLevelImporter.h"
#include "kavro/imports/tests/OldFile.h"
#include "scenedoc/entities/LevelEntityDynPointlight.h"
#include "scenedoc/entities/LevelEntityTrigger.h"
#include "testkit/Streams.h"

#include <cstdlib>
#include <random>

namespace {

class OldLevelTest : public LevelTest {
protected:
    // The bytes that wholeLevel embeds as a machine come from E_FSM's own save, so its format is
    // not spelled out here.
    OldLevelTest() {
        E_FSM fsm(nullptr, true, true);
        fsm.createMessageHandler("Opened");
        machine = testkit::written([&](R_MemoryFile& file) { fsm.save(file); });
    }
    std::string readTarget() const {
        std::ifstream file(target, std::ios::binary);
        return {std::istreambuf_iterator(file), {}};
    }
    // The new level, or null when there is none.
    std::unique_ptr<KV_Document> convert(const std::string& old) {
        const CString from = folder.write("old.lvl", old).c_str();
        if (!importer.convert(from, target.c_str())) return nullptr;
        auto level = std::make_unique<KV_Document>();
        const std::string bytes = readTarget();
        testkit::Reading file(bytes);
        level->load(file);
        return level;
    }
    std::string wholeLevel() const {
        Old old;
        old << 0x300Fu << 0u;                               // all there is
        old << 1u << 0u << 70000u << "wall.tga" << picture; // textures
        old << 1u << 1u << "Stone"
            << "Wall"
            << "wall.tga" << 6u << "bump" << 1.0 << "wall.tga"; // materials
        old << 0u << 0u << 2.0 << 3.0 << char(1) << char(0) << char(0);
        const std::string preferences = testkit::written([](R_MemoryFile& file) {
            file << 39;
            for (int i = 0; i < 7; ++i) file << 0.5f;
            for (int i = 0; i < 5; ++i) file << 0;
            file << 0.5f << 0 << 0 << 0 << 0.5 << 0u << 0u << 0.5f << 0.5f << 0 << 0 << 0 << 0.5f;
            for (int i = 0; i < 8; ++i) file << 0;
            file << 1;
            // The first three come back as the default light colour, lowest byte first: 1, 2, 3
            // gives 0x030201.
            for (const unsigned char part : {1, 2, 3, 4}) file << part;
        });
        old << unsigned(preferences.size()) << preferences;
        old << 0u << 0u << 0u;
        old.common("Level") << 8u;
        (old << 3u << 1).common("Way") << 0u;
        (old << 3u << 0).common("Jump") << 0u;
        // Dropped carries a machine and one child, Below. Neither may reach the new level, yet all
        // their bytes must be stepped over, or Clock and Light would be read from the wrong place.
        old.sphere(7, "dropped").common("Dropped", machine) << 1u << 9u;
        old.common("Below") << 0u;
        old << 2u;
        old << 9u;
        // The number after an entity counts its children: 1 here, so Trigger becomes
        // ::Clock::Trigger.
        old.common("Clock", machine) << 1u;
        // The text is no saved machine, and Trigger must come through all the same.
        old.sphere(4, "").common("Trigger", "no machine") << 0u;
        old.sphere(10, "") << char(10) << char(20) << char(30) << char(255);
        old.common("Light") << 0u;
        old << 1u;
        old.common("Room") << "nobody knows what follows";
        return old;
    }

    std::string picture = std::string(70000, 'x'), machine;
    testkit::TemporaryFolder folder;
    // Must stay below folder: members are initialised in the order of their declaration, and this
    // one calls folder.write.
    std::string target = folder.write("new.lv2", "what was there");
    KV_OldLevelImporter importer;
};

TEST_F(OldLevelTest, HoldsWhatCameBeforeTheFirstMesh) {
    const testkit::Messages messages; // the picture is none
    const std::unique_ptr<KV_Document> level = convert(wholeLevel());
    ASSERT_TRUE(level);
    const auto find = [&](const char* path) { return level->getLevel()->mapNameToObject(path); };
    const KV_Texture* const texture = level->getTextures()->get("wall.tga");
    ASSERT_NE(texture, nullptr);
    EXPECT_EQ(std::string(reinterpret_cast<const char*>(texture->getSource()),
                          std::size_t(texture->getSourceSize())),
              picture);
    const KV_Material* const material = level->getMaterials()->find("Stone", "Wall");
    ASSERT_NE(material, nullptr);
    EXPECT_EQ(material->getTexture(), texture);
    EXPECT_TRUE(material->isDoubleSided());
    EXPECT_TRUE(material->hasLightLayer());
    EXPECT_TRUE(level->getPreferences()->isExitAcceleration());
    EXPECT_EQ(level->getPreferences()->getDefaultLightColor(), 0x030201u);

    ASSERT_NE(find("::Way"), nullptr);
    EXPECT_EQ(find("::Way")->getEntityId(), KV_TYPE_WAYPOINT);
    // Level and Way are both written at 1, 2, 3, which adds up to 2, 4, 6.
    EXPECT_EQ(find("::Way")->getWorldPosition(),
              M_Vector3d(2, 4, 6)); // the root of old levels has a place too
    EXPECT_EQ(find("::Jump")->getEntityId(), KV_TYPE_JUMPPOINT);
    EXPECT_EQ(find("::Dropped"), nullptr);
    EXPECT_EQ(find("::Below"), nullptr);
    EXPECT_TRUE(find("::Clock")->hasFSM());
    const auto* const trigger = dynamic_cast<const KV_LevelEntityTrigger*>(find("::Clock::Trigger"));
    ASSERT_NE(trigger, nullptr);
    EXPECT_EQ(trigger->getRadius(), 2.5);
    const auto* const light = dynamic_cast<const KV_LevelEntityDynPointlight*>(find("::Light"));
    ASSERT_NE(light, nullptr);
    EXPECT_EQ(light->getDynLightProperties().color.g, 20);
    EXPECT_EQ(find("::Room"), nullptr);

    Old bare;
    bare << 0u << 0u << 0u << 0u;
    bare.common("Level") << 0u;
    EXPECT_TRUE(convert(bare));
}

// RANDOM_FILES tries more.
TEST_F(OldLevelTest, DamagedFilesReplaceNothing) {
    const testkit::Messages quiet;
    picture.resize(100);
    std::string whole = wholeLevel();
    // wholeLevel writes 70000 whatever the picture's length, so the size is patched to the 100
    // bytes left: 70000 is 0x00011170, stored lowest byte first as 70 11 01 00.
    const std::string size("\x70\x11\x01\0", 4);
    whole.replace(whole.find(size), 4, std::string("\x64\0\0\0", 4));
    // Not seeded, so each run draws the same numbers and a failure can be repeated.
    std::mt19937 random;
    const auto upTo = [&](std::size_t count) { return random() % count; };
    const char* const setting = std::getenv("RANDOM_FILES");
    int converted = 0;
    for (int i = setting ? std::atoi(setting) : 500; i > 0; --i) {
        std::string old = whole;
        for (std::size_t changes = upTo(4) + 1; changes > 0; --changes) {
            const std::size_t at = upTo(old.size());
            // One change in eight cuts the file off, keeping at least one byte so that upTo never
            // divides by 0. The others overwrite a byte, about half of them with 0, 1, 0xFF or
            // 0x7F, which push sizes and counts to extremes.
            if (upTo(8) == 0)
                old.resize(at + 1);
            else
                old[at] = upTo(2) ? char(random()) : "\0\x01\xFF\x7F"[upTo(4)];
        }
        folder.write("new.lv2", "what was there");
        if (convert(old)) {
            ++converted;
            continue;
        }
        ASSERT_EQ(readTarget(), "what was there");
    }
    // If nearly all were refused, convert would hardly ever load a result. RANDOM_FILES has to be
    // above 20 for this to hold.
    EXPECT_GT(converted, 20);
}

} // namespace
