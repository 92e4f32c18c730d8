// Levels that others build on are sound: closed rooms, exits that fit together, files that keep every byte.

#include "samples/levels/Levels.h"

#include "samples/levels/RoomBuilder.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "testkit/Messages.h"
#include "testkit/Source.h"
#include "testkit/Streams.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

// Each test starts with the level entities that the builders need. messages is declared before
// document, so it is there first and outlives it.
struct Levels : testing::Test {
    Levels() { document.createKavroLevelEntities(); }

    // Looks only at the level's direct children, so meshes inside a room, such as crates, are not
    // asked.
    std::vector<KV_LevelEntityMesh*> rooms() {
        std::vector<KV_LevelEntityMesh*> found;
        for (KV_LevelEntity* entity : document.accessLevel()->getChildren())
            if (auto* mesh = dynamic_cast<KV_LevelEntityMesh*>(entity); mesh && mesh->isRoom())
                found.push_back(mesh);
        return found;
    }

    // Goes through every exit that can be reached from the first room.
    void expectSound(std::size_t count) {
        ASSERT_EQ(rooms().size(), count);
        std::set<KV_Mesh*> reached{rooms().front()};
        std::vector<KV_Mesh*> open{rooms().front()};
        while (!open.empty()) {
            KV_Mesh* room = open.back();
            open.pop_back();
            EXPECT_TRUE(room->connected(nullptr)) << room->getName();
            EXPECT_TRUE(room->getBoundingBSP()) << room->getName();
            for (const KV_Polygon* exit : room->getExitList()) {
                const KV_Polygon* far = exit->m_pExitDestination;
                EXPECT_EQ(far->m_pExitDestination, exit);
                EXPECT_TRUE(exit->getLevelEntityPortal());
                Vector here, there;
                exit->getCenter(here);
                far->getCenter(there);
                EXPECT_LT((here - there).length(), 1e-9);
                EXPECT_LT((exit->m_worldNormal + far->m_worldNormal).length(), 1e-9);
                // An exit's normal points into its own room: a step along it stays inside, a step
                // against it leaves.
                EXPECT_TRUE(room->getBoundingBSP()->inside(here + exit->m_worldNormal * 0.1));
                EXPECT_FALSE(room->getBoundingBSP()->inside(here - exit->m_worldNormal * 0.1));
                // insert() tells whether the room is new, so each is opened once although doorways
                // form loops.
                if (reached.insert(far->getParent()).second) open.push_back(far->getParent());
            }
        }
        EXPECT_EQ(reached.size(), count);

        const auto saveAgain = [](const std::string& level) {
            testkit::Reading file(level);
            KV_Document copy;
            copy.load(file);
            return testkit::written([&](R_MemoryFile& out) { copy.save(out); });
        };
        // The first load sorts the materials.
        const std::string saved =
            saveAgain(testkit::written([&](R_MemoryFile& file) { document.save(file); }));
        // saved has been through one load already, so another load and save must give back the
        // same bytes.
        EXPECT_TRUE(saveAgain(saved) == saved);
        EXPECT_THAT(messages.texts, testing::IsEmpty());
    }

    using Vector = M_Vector3d;
    testkit::Messages messages;
    KV_Document document;
};

} // namespace

TEST_F(Levels, TwoRooms) {
    // Comes before the build, which takes the guard and the first-aid kit from this database by
    // name.
    useSharedDB(testkit::source("samples/shareddb"));
    buildTwoRooms(document);
    expectSound(2);
    document.accessLevel()->visitTree([](KV_LevelEntity* entity) {
        const auto* const mesh = dynamic_cast<const KV_Mesh*>(entity);
        if (!mesh) return;
        // Area times the normal's product with a point, summed over a closed surface, is three
        // times its volume, and positive if the normals look out. Subtracted, a cube of side 1
        // gives -3 and must be flipped; a room gives a positive sum.
        double volume = 0; // of what the faces look into
        for (const KV_Polygon& polygon : mesh->m_polygons)
            volume -= polygon.calcArea() * polygon.m_normal.dot(polygon.m_pointOnPlane);
        EXPECT_EQ(mesh->m_bFlipped, volume < 0) << mesh->getName();
    });
    for (const KV_Texture& picture : document.accessTextures()->list())
        EXPECT_FALSE(picture.isPlaceholder()) << picture.name();
}

TEST_F(Levels, AllLampsOfARoomLightIt) {
    RoomBuilder builder(document);
    KV_LevelEntityMesh& hall = *builder.addRoom("Hall", {0, 0, 0}, {16, 3, 4}, {});
    // The lightmap is looked up anew on each call, since another lamp replaces it. The floor is
    // the room's first face.
    const auto lightAt = [&](double x) { // on the floor
        const KV_LightmapMapping& mapping = hall.m_polygons.front().m_lightmapMapping;
        const KV_Lightmap& light = *document.accessLightmapPool()->getLightmap(mapping.getLightmapID());
        const M_Vector2d place = mapping.getPhysicalSpace().project({x, 0, 2});
        return light.getPixel(int(place.x * light.width()), int(place.y * light.height())).r;
    };
    builder.addLamp(hall, {2, 3, 2});
    const float near = lightAt(2), far = lightAt(14);
    // About 129 under the lamp, and barely more than the base of 70 at 12 metres to the side.
    EXPECT_GT(near, far + 20);
    builder.addLamp(hall, {14, 3, 2});
    // The second lamp adds only about 0.2 here; if the first were forgotten, this would fall to
    // about 70.
    EXPECT_NEAR(lightAt(2), near, 2);
    EXPECT_NEAR(lightAt(14), near, 2);
    // Painting again gives up the six lightmaps of the first lamp, and addLamp() paints none for
    // the housings.
    EXPECT_EQ(document.accessLightmapPool()->getCount(), 6) << "one for each face";
}

TEST_F(Levels, AnyNumberOfRooms) {
    // Not a full square: rows of 4, 4 and 3, joined by 15 doorways.
    buildRooms(document, 11);
    expectSound(11);
}
