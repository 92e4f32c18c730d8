// Whole levels as files: nothing is lost, old files load, and damaged ones say what is wrong.

#include "scenedoc/animation/MeshAnimation.h"
#include "scenedoc/document/tests/LevelFixture.h"
#include "scenedoc/document/tests/NewerLevel.h"
#include "scenedoc/entities/LevelEntityFlare.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "scenedoc/entities/LevelEntityVolLightingBox.h"
#include "scenedoc/fsm/FSM.h"
#include "scenedoc/geometry/Mesh.h"

#include <map>
#include <set>

using testing::Contains;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

struct LevelFile : LevelFixture {
    // The sample, and every kind of entity that it does not show.
    static std::unique_ptr<KV_Document> fullLevel() {
        std::unique_ptr<KV_Document> document = read(sample());
        KV_KavroLevel* level = document->accessLevel();
        // The cast is unchecked and the result is used at once, so the sample must keep a mesh
        // named Hall directly under its level.
        auto* hall = static_cast<KV_LevelEntityMesh*>(level->hasChildNamed("Hall"));
        add(hall, KV_TYPE_JUMPPOINT, "Jump");
        add(hall, KV_TYPE_AI_NODE, "Node");
        add<KV_LevelEntityFlare>(hall, KV_TYPE_FLARE, "Flare")->setSharedDBName("Warm", true);
        add<KV_LevelEntityVolLightingBox>(level, KV_TYPE_VOL_LIGHTING_BOX, "Box")->setResolution(3);
        auto* smooth = add<KV_LevelEntityPolygonGroup>(hall, KV_TYPE_POLYGON_GROUP, "Smooth");
        // The group refers to polygons that the hall owns, so loading has to find the same walls
        // again for it.
        for (KV_Polygon& wall : hall->m_polygons) smooth->addPolygon(&wall);

        KV_LevelEntity* machine = add(level, KV_TYPE_FSM, "Machine");
        machine->createFSM();
        machine->accessFSM()->addTimer("Soon", true, 2.5f);
        machine->accessFSM()->addCustomEvent("Now");

        auto* prefab = add<KV_LevelEntityPrefab>(level, KV_TYPE_PREFAB, "Prefab");
        prefab->setPrefabType("C:\\Prefabs\\Chair.pre");
        // The chair lies in the prefab's own content and not directly under the prefab, which is
        // why its path is ::Prefab::prefab::Chair.
        auto* chair = add<KV_LevelEntityTriMesh>(prefab->createPrefabContent(), KV_TYPE_TRI_MESH, "Chair");
        chair->accessVertices().resize(3);
        chair->accessVertices()[1].m_position = {1, 0, 0};
        chair->accessVertices()[2].m_position = {0, 1, 0};
        KV_TMTriangle& triangle = chair->accessTriangles().emplace_back();
        triangle.setParent(chair);
        triangle.m_vertices[1] = 1;
        triangle.m_vertices[2] = 2;
        triangle.setMaterial(document->accessMaterials()->find("Wood", "Planks"));

        auto lighting = std::make_unique<KV_VolumeLighting>();
        // A grid of 2 by 2 by 2 points needs 8 lighting entries, the size of the vector.
        lighting->addGrid({0, 0, 0}, {1, 1, 1}, 2, 2, 2, std::vector<KV_VolumeLighting::LightingData>(8));
        hall->replaceVolumeLighting(std::move(lighting));

        // LosesNothing relies on this choice: the prefab must come back selected, and the hall
        // must not, although its child Smooth is.
        document->accessSelection()->add(prefab);
        document->accessSelection()->add(smooth);
        return document;
    }

    // Kinds that do not occur have no entry, so count(kind) on the result is 0 or 1 and tells
    // whether the level has that kind at all.
    static std::map<int, int> countKinds(const KV_Document& document) {
        std::map<int, int> kinds;
        document.getLevel()->visitTree([&](const KV_LevelEntity* entity) { ++kinds[entity->getEntityId()]; });
        return kinds;
    }

    // The bytes of a level from behind its version chunk on.
    static std::string withoutVersion(const std::string& level) {
        testkit::Reading file(level);
        file.skipChunk();
        return level.substr(file.getPosition());
    }
};

} // namespace

TEST_F(LevelFile, LosesNothing) {
    const std::unique_ptr<KV_Document> document = fullLevel();
    const std::string saved = write(*document);
    const std::unique_ptr<KV_Document> copy = read(saved);
    // Equal bytes show only that the second save repeats the first. Anything that saving leaves
    // out would be missing from both, so the checks below look at the loaded objects themselves.
    EXPECT_EQ(write(*copy), saved);
    EXPECT_THAT(messages, IsEmpty());

    const std::map<int, int> kinds = countKinds(*copy);
    EXPECT_EQ(kinds, countKinds(*document));
    // A new kind numbered within this range fails here until fullLevel contains an entity of it.
    for (int kind = KV_TYPE_MESH; kind <= KV_TYPE_VOL_LIGHTING_BOX; ++kind)
        EXPECT_EQ(kinds.count(kind), kind != 101 && kind != 102) << kind; // those two stand for nothing

    const KV_KavroLevel* level = copy->getLevel();
    // The entity is named "Hall"; the lower case checks that names are found regardless of case.
    const auto* hall = static_cast<const KV_LevelEntityMesh*>(level->hasChildNamed("hall"));
    const auto* store = static_cast<const KV_LevelEntityMesh*>(level->hasChildNamed("Store"));
    const KV_Polygon* exit = hall->findExit("Exit0");
    ASSERT_TRUE(exit);
    EXPECT_EQ(exit->getExitDestinationMesh(), store);
    // Both directions must be joined again, and to the polygons of the copy.
    EXPECT_EQ(exit->m_pExitDestination->m_pExitDestination, exit);

    const KV_Polygon& floor = hall->m_polygons.front();
    EXPECT_EQ(floor.getMaterial(), copy->getMaterials()->find("Concrete", "Tiles"));
    EXPECT_EQ(floor.getMaterial()->getTexture()->getWidth(), 64);
    const KV_Lightmap* light = copy->getLightmaps()->getLightmap(floor.m_lightmapMapping.getLightmapID());
    ASSERT_TRUE(light);
    // A middle brighter than the corner shows that the pixels have come back, not just an empty
    // picture of the right size.
    EXPECT_GT(light->getPixel(light->width() / 2, light->height() / 2).r, light->getPixel(0, 0).r);

    KV_LevelEntity* door = store->hasChildNamed("Door");
    EXPECT_EQ(static_cast<KV_LevelEntityMesh*>(door)->getAnimations()->getCount(), 2);
    const E_FSM* machine = hall->hasChildNamed("DoorTrigger")->getFSM();
    EXPECT_EQ(machine->getDefaultState(), "closed");
    // The door passed here belongs to the copy, so the state machine's reference must have been
    // resolved to the newly loaded entity.
    EXPECT_TRUE(machine->referencesTo(door));
    EXPECT_EQ(copy->getAICharacterGroups().at("guards"), 1);
    EXPECT_TRUE(level->hasChildNamed("Prefab")->selected());
    EXPECT_FALSE(hall->selected());
    EXPECT_EQ(copy->getKVCamera()->readPosition(), document->getKVCamera()->readPosition());
    EXPECT_EQ(copy->getInfoDocumentCreatedWithBuild(), "makesample");
}

// What a newer editor has added is skipped, and named: saving the level would lose it.
TEST_F(LevelFile, TellsWhatANewerEditorHasAdded) {
    const std::unique_ptr<KV_Document> document = fullLevel();
    const std::string level = write(*document);
    std::vector<std::string> told;
    KV_Document copy;
    copy.setErrorCallback([&](int, const CString& text) { told.push_back(text.GetString()); });
    // The length is given because the literal contains zero bytes, at which a plain C string would
    // end.
    const std::string newPart("\x0c\0\0\0\0\1\0\0\0\x0d\0\0\0", 13); // a chunk of its own, behind all others
    // Jump lies inside Hall and Machine directly under the level, so both a nested and a top
    // record are extended. The new part behind them belongs to no entity and is reported for the
    // level as a whole.
    read(copy, withNewerRecord(withNewerRecord(level, "Jump"), "Machine") + newPart);
    EXPECT_THAT(copy.getNewerParts(),
                testing::ElementsAre("::Hall::Jump", "::Machine", "The level as a whole"));
    // One introducing message and one for each of the three parts, in the order of getNewerParts,
    // so told[2] is the second part.
    ASSERT_EQ(told.size(), 4u);
    EXPECT_THAT(told[0], HasSubstr("A newer editor"));
    EXPECT_EQ(told[2], "::Machine");
    // Saving gives the bytes from before the additions: what was skipped is gone.
    EXPECT_EQ(write(copy), level);
    // The list describes the last load only. Loading a plain level into the same document must
    // empty it.
    read(copy, level);
    EXPECT_THAT(copy.getNewerParts(), IsEmpty());
}

// A material that an undo step keeps alone holds its textures. Others may wait there for a material.
TEST_F(LevelFile, LeavesOutTexturesOfDeletedMaterials) {
    const std::unique_ptr<KV_Document> document = fullLevel();
    const std::string level = write(*document);
    // Refers to the document's texture list but is not one of its materials. Being declared after
    // document, it is destroyed first, while that list still exists.
    KV_Material deleted;
    deleted.setList(document->accessTextures());
    KV_Texture* const texture = document->accessTextures()->addNew();
    texture->setName("spare.dds");
    // A texture that no material uses is still saved, so the bytes differ. Once the deleted
    // material holds it, it is left out and they match again.
    EXPECT_NE(write(*document), level);
    deleted.addDiffuseTexture(texture);
    EXPECT_EQ(write(*document), level);
}

// Lightmaps that only an undo step or a refused paste knows are reported as a fault when the file is opened.
TEST_F(LevelFile, HoldsTheLightmapsThatTheLevelUses) {
    const std::unique_ptr<KV_Document> document = fullLevel();
    KV_LightmapPool& pool = *document->accessLightmapPool();
    auto* chair = static_cast<KV_LevelEntityTriMesh*>(
        const_cast<KV_LevelEntity*>(document->getLevel()->mapNameToObject("::Prefab::prefab::Chair")));
    ASSERT_TRUE(chair);
    // The chair gets the id and the pool is told of the reference, which makes this a lightmap
    // that the level uses.
    chair->setLightmapID(pool.allocateNew(pool.getNextFreeID())->getID());
    pool.referenceLightmap(chair->getLightmapID());
    // Counted before the next lightmap is added, which nothing refers to. The copy must have
    // exactly this many.
    const int used = pool.getCount();
    pool.allocateNew(pool.getNextFreeID());

    const std::unique_ptr<KV_Document> copy = read(write(*document));
    // Faults found here would arrive in messages, which has to stay empty.
    copy->accessLightmaps()->debugCheck();
    EXPECT_EQ(copy->accessLightmapPool()->getCount(), used);
    EXPECT_THAT(messages, IsEmpty());
}

TEST_F(LevelFile, TellsItsVersion) {
    const std::string level = sample(), rest = withoutVersion(level);
    // chunkVersion selects the form of the header: 1 is a chunk with the name of the build, 0 a
    // chunk without it, and -1 the bare sentinel and version with no chunk around them.
    const auto header = [](const char* sentinel, int version, int chunkVersion) {
        return testkit::written([&](R_MemoryFile& file) {
            if (chunkVersion >= 0) file.createChunk(0, chunkVersion);
            file << CString(sentinel) << version;
            if (chunkVersion > 0) file << std::string("2.0");
            if (chunkVersion >= 0) file.closeChunk();
        });
    };
    EXPECT_EQ(read(header("KAVRO1.1", 3, 1) + rest)->getInfoDocumentCreatedWithBuild(), "2.0");
    for (int chunkVersion : {-1, 0})
        EXPECT_EQ(read(header("KAVRO1.1", 3, chunkVersion) + rest)->getInfoDocumentCreatedWithBuild(),
                  "Before Build 22");

    const std::string refused = "Invalid file format. Was expecting version [3] got ";
    EXPECT_EQ(errorOf(header("KAVRO1.1", 2, 1) + rest), refused + "[2]!");
    // The sentinel is in lower case here, and the message is compared as a whole: the hint about a
    // newer editor must be absent. With the right sentinel, version 4 gets it.
    EXPECT_EQ(errorOf(header("kavro1.1", 4, 1) + rest), refused + "[4]!");
    EXPECT_THAT(errorOf(header("KAVRO1.1", 4, 1) + rest),
                testing::StartsWith(refused + "[4]!\nA newer editor has saved this file."));
    // No version can be read from these, so the message shows -1. The last one ends within its
    // version data.
    for (const std::string& unreadable : {std::string(), std::string("RIFF"), level.substr(0, 20)})
        EXPECT_EQ(errorOf(unreadable), refused + "[-1]!");
}

// The version of a stream that is pasted says nothing about the document.
TEST_F(LevelFile, KeepsTheBuildThatItWasMadeWith) {
    const std::unique_ptr<KV_Document> document = read(sample());
    KV_Document other;
    other.setInfoDocumentCreatedWithBuild("other");
    R_MemoryFile file(256);
    other.saveDocumentVersion(file);
    file.toRead();
    // Only the version is read here. A full load does replace the build, as
    // ReplacesWhatTheDocumentHeld shows.
    document->loadDocumentVersion(file);
    EXPECT_EQ(document->getInfoDocumentCreatedWithBuild(), "makesample");
}

TEST_F(LevelFile, ReplacesWhatTheDocumentHeld) {
    const std::unique_ptr<KV_Document> document = fullLevel();
    document->setInfoDocumentCreatedWithBuild("other");
    // A texture without a material would be saved, so if loading kept it, the comparison at the
    // end would fail.
    document->accessTextures()->addNew()->setName("unused.tga");
    read(*document, sample());
    EXPECT_EQ(document->getInfoDocumentCreatedWithBuild(), "makesample");
    EXPECT_EQ(write(*document), write(*read(sample())));
}

// Older files end behind the camera. Cut anywhere else, a file names its problem.
TEST_F(LevelFile, IsCutOnlyBehindItsCamera) {
    const std::string level = sample();
    // Builds the chunk that is expected at the end of the sample. Its length gives the place
    // behind the camera, which is why the test stops if the sample does not end with it.
    const std::string groups = testkit::written([](R_MemoryFile& file) {
        file.createChunk(0, 1);
        file << 3u << CString("") << CString("GUARDS") << CString("PLAYER_GROUP");
        file.closeChunk();
    });
    ASSERT_TRUE(level.ends_with(groups));
    const std::size_t end = level.size() - groups.size();
    const std::unique_ptr<KV_Document> old = read(level.substr(0, end));
    // The groups are there although the chunk that lists them was cut off.
    EXPECT_EQ(old->getAICharacterGroups().size(), 3u);

    // Moves on by 1009 bytes while more than 30 remain before the end of the camera, and then
    // tries each further length, since that is where the one valid cut lies.
    for (std::size_t size = 0; size < level.size(); size += size + 30 < end ? 1009 : 1) {
        const std::string error = errorOf(level.substr(0, size));
        EXPECT_EQ(error.empty(), size == end) << size;
        // Very short files may already fail at the version, and that message does not name the
        // file, as TellsItsVersion shows for 20 bytes.
        if (size > 100 && size != end) {
            EXPECT_THAT(error, HasSubstr("level.lv2")) << size;
        }
    }
}

// The first part of the file is pictures and lightmaps, of which a few samples do.
TEST_F(LevelFile, SurvivesChangedBytes) {
    const std::string level = sample();
    std::set<std::string> errors;
    // Tests few places until 32000 bytes before the end and many after that. Both steps are odd,
    // so at alternates between odd and even and the two kinds of damage take turns: 13 flips one
    // bit, 13 + 4001 = 4014 would invert a whole byte.
    for (std::size_t at = 13; at < level.size(); at += at + 32000 < level.size() ? 4001 : 67) {
        std::string damaged = level;
        damaged[at] = static_cast<char>(damaged[at] ^ (at % 2 ? 0x01 : 0xFF));
        errors.insert(errorOf(damaged));
    }
    // Files that load in spite of the damage add the empty text, so more than two entries mean at
    // least two different errors.
    EXPECT_GT(errors.size(), 2u);
    EXPECT_THAT(errors, Not(Contains("Unspecified R_Exception")));
}
