// Light that is known beforehand: rooms with white walls whose lightmaps are painted by hand.

#include "lighting/gridbake/VoxelLighting.h"
#include "render/dxshim/Direct3D.h"
#include "render/dxshim/Texture.h"
#include "samples/levels/RoomBuilder.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/materials/RenderTexture.h"
#include "testkit/Errors.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>

using namespace gridbake;

namespace {

constexpr GI::ColorF Black{0, 0, 0}, White{255, 255, 255}, Red{255, 0, 0};

struct Light : testing::Test {
    // The order in which a room has its walls.
    enum Wall { Floor, Ceiling, Left, Right, Front, Back };

    Light() {
        KV_RenderTexture::setFactory(D::createTexture);
        document.createKavroLevelEntities();
        builder.emplace(document);
        plain = document.accessMaterials()->addCategory("Default")->add();
    }

    // Four metres wide in all directions, with its floor's middle there.
    KV_LevelEntityMesh& addRoom(const char* name, const M_Vector3d& middle, const GI::ColorF& light,
                                const std::vector<Doorway>& doorways = {}) {
        KV_LevelEntityMesh& room =
            *builder->addRoom(name, middle - M_Vector3d(2, 0, 2), middle + M_Vector3d(2, 4, 2), doorways);
        for (KV_Polygon& wall : room.m_polygons) {
            wall.setMaterial(plain);
            paint(wall, light);
        }
        document.accessSelection()->add(&room);
        return room;
    }
    void paint(KV_Polygon& polygon, const GI::ColorF& light) {
        KV_LightmapPool& pool = *document.accessLightmapPool();
        KV_Lightmap& lightmap = *pool.allocateNew(pool.getNextFreeID());
        lightmap.create(1, 1);
        lightmap.setPixel(0, 0, light);
        polygon.m_lightmapMapping.initialFitLightmap(&polygon, true);
        polygon.m_lightmapMapping.setValidLightmapID(lightmap.getID());
        pool.referenceLightmap(lightmap.getID());
    }
    static KV_Polygon& wallOf(KV_LevelEntityMesh& room, Wall wall) {
        return *std::next(room.m_polygons.begin(), wall);
    }

    std::vector<LightingData> lightAt(const std::vector<M_Vector3>& places) {
        document.accessLevel()->handleParenting(true);
        scene.prepareScene(document);
        VoxelLighting lighting(scene);
        scene.setStates();
        lighting.restore();
        return lighting.computeVoxelLighting(*scene.selectedRooms[0], places);
    }
    LightingData lightAt(const M_Vector3& place) { return lightAt(std::vector{place})[0]; }

    D::Direct3D direct3D;
    D::Device* const device = direct3D.createDevice(nullptr, 64, 64, D::Direct3D::Windowed);
    KV_Document document;
    std::optional<RoomBuilder> builder;
    KV_Material* plain;
    Scene scene;
};

std::vector<int> directionOf(const LightingData& light) {
    return {light.direction[0], light.direction[1], light.direction[2]};
}
float strengthOf(const LightingData& light) { return light.intensity; } // which lies at any address
std::vector<float> colourOf(const LightingData& light) {
    return {light.ambient[0], light.ambient[1], light.ambient[2]};
}
auto isColour(float red, float green, float blue, float tolerance = 0.5f) {
    return testing::Pointwise(testing::FloatNear(tolerance), {red, green, blue});
}

TEST_F(Light, ThereIsNoneInBlackSurroundings) {
    addRoom("Room", {}, Black);
    const LightingData light = lightAt({0, 2, 0});
    EXPECT_THAT(directionOf(light), testing::Each(127));
    EXPECT_EQ(strengthOf(light), 0);
    EXPECT_THAT(colourOf(light), testing::Each(0));
}

TEST_F(Light, OfAnEvenlyWhiteRoomIsWhiteAndComesFromEverywhere) {
    addRoom("Room", {}, White);
    for (const LightingData& light : lightAt({{0, 2, 0}, {1.5f, 0.3f, -1}})) {
        EXPECT_THAT(colourOf(light), isColour(255, 255, 255));
        EXPECT_LT(strengthOf(light), 0.001f);
        EXPECT_EQ(light.saturation, 0);
    }
}

TEST_F(Light, ComesFromWhereItIsSent) {
    struct Case {
        Wall wall;
        M_Vector3 direction;
    };
    KV_LevelEntityMesh& room = addRoom("Room", {}, Black);
    const Case cases[] = {{Left, {-1, 0, 0}}};
    paint(wallOf(room, Left), White);
    const LightingData light = lightAt({0, 2, 0});
    EXPECT_THAT(directionOf(light), testing::ElementsAre(0, 127, 127)) << cases[0].direction.x;
    EXPECT_THAT(colourOf(light), isColour(42.5f, 42.5f, 42.5f)); // a sixth of all directions
}

} // namespace
