// Light that is known beforehand: rooms with white walls whose lightmaps are painted by hand.

#include "lighting/gridbake/VoxelLighting.h"
#include "render/dxshim/Direct3D.h"
#include "samples/levels/RoomBuilder.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "testkit/Errors.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

using namespace gridbake;

namespace {

// Lightmap values are floats on a scale where 255 is white. They may go above it, as the 2550 in a
// later test does.
constexpr GI::ColorF Black{0, 0, 0}, White{255, 255, 255}, Red{255, 0, 0};

// Each test builds rooms in a document, paints their walls and compares what lightAt measures with
// what the geometry predicts. Members are made in the order they are declared and destroyed in
// reverse, so direct3D and its device are there before the document and the scene, and direct3D
// goes last.
struct Light : testing::Test {
    // The order in which a room has its walls.
    enum Wall { Floor, Ceiling, Left, Right, Front, Back };

    // The builder is an optional so that it can be made here, after the document has been given
    // its level entities.
    Light() {
        document.createKavroLevelEntities();
        builder.emplace(document);
        plain = document.accessMaterials()->addCategory("Default")->add();
    }

    // Four metres wide in all directions, with its floor's middle there.
    KV_LevelEntityMesh& addRoom(const char* name, const M_Vector3d& middle, const GI::ColorF& light,
                                const std::vector<Doorway>& doorways = {}) {
        // For a middle of {0, 0, 4} this spans x -2 to 2, y 0 to 4 and z 2 to 6, so such a room
        // shares the plane z = 2 with one at the origin.
        KV_LevelEntityMesh& room =
            *builder->addRoom(name, middle - M_Vector3d(2, 0, 2), middle + M_Vector3d(2, 4, 2), doorways);
        for (KV_Polygon& wall : room.m_polygons) {
            wall.setMaterial(plain);
            paint(wall, light);
        }
        // lightAt measures in the first of the scene's selected rooms. A test with two rooms
        // therefore counts on adding the one to be measured first.
        document.accessSelection()->add(&room);
        return room;
    }
    // One texel makes the whole wall send the same light. Every call gives the polygon a lightmap
    // of its own instead of changing the one it has, so painting one wall leaves the others as
    // they were.
    void paint(KV_Polygon& polygon, const GI::ColorF& light) {
        KV_LightmapPool& pool = *document.accessLightmapPool();
        KV_Lightmap& lightmap = *pool.allocateNew(pool.getNextFreeID());
        lightmap.create(1, 1);
        lightmap.setPixel(0, 0, light);
        polygon.m_lightmapMapping.initialFitLightmap(&polygon, true);
        polygon.m_lightmapMapping.setValidLightmapID(lightmap.getID());
        pool.referenceLightmap(lightmap.getID());
    }
    // The enum's value is used as the distance from the first polygon, so its order has to stay
    // that in which the builder makes the walls.
    static KV_Polygon& wallOf(KV_LevelEntityMesh& room, Wall wall) {
        return *std::next(room.m_polygons.begin(), wall);
    }

    // Prepares the scene anew and makes a new VoxelLighting each time, so whatever a test has
    // painted or moved before the call counts. The states are set and the lighting restored before
    // anything is computed. Results come in the order of the places.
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

// A component c between -1 and 1 is kept as (c + 1) * 127.5 in a byte: 0 is fully negative, 255
// fully positive, and 127 is what is left of 127.5 when c is zero.
std::vector<float> directionOf(const LightingData& light) {
    return {float(light.direction[0]), float(light.direction[1]), float(light.direction[2])};
}
float strengthOf(const LightingData& light) { return light.intensity; } // which lies at any address
std::vector<float> colourOf(const LightingData& light) {
    return {light.ambient[0], light.ambient[1], light.ambient[2]};
}
// Compares three channels one by one. The default tolerance is half a step on the scale that ends
// at 255.
auto isColour(float red, float green, float blue, float tolerance = 0.5f) {
    return testing::Pointwise(testing::FloatNear(tolerance), {red, green, blue});
}

// Nothing arrives, so the sum of all directions has no length to divide by. The direction still
// has to come out as zero, which is 127 in each byte.
TEST_F(Light, ThereIsNoneInBlackSurroundings) {
    addRoom("Room", {}, Black);
    const LightingData light = lightAt({0, 2, 0});
    EXPECT_THAT(directionOf(light), testing::Each(127));
    EXPECT_EQ(strengthOf(light), 0);
    EXPECT_THAT(colourOf(light), testing::Each(0));
}

// On the walls too, where the outer cells of a grid lie.
TEST_F(Light, OfAnEvenlyWhiteRoomIsWhiteAndComesFromEverywhere) {
    // The room is turned about a slanting axis, so a result that holds only for walls along the
    // axes would show.
    KV_LevelEntityMesh& room = addRoom("Room", {}, White);
    const M_Matrix3 turned = M_Matrix3().makeRotation(M_Vector3(1, 2, 3).normalize(), 0.7f);
    room.setRotation(M_Matrix3d(turned));
    std::vector<M_Vector3> places = {{0, 2, 0}, {1.5f, 0.3f, -1}, {0, 0, 0},         {1.95f, 2, 1},
                                     {2, 4, 2}, {-2, 0, 1.9f},    {-1.99f, 3.99f, 2}};
    // The places are written for the room as it was before and turn with it: {2, 4, 2} is still
    // one of its corners and {0, 0, 0} still on its floor.
    for (M_Vector3& place : places) place = place * turned;
    for (const LightingData& light : lightAt(places)) {
        EXPECT_THAT(colourOf(light), isColour(255, 255, 255));
        // Equal light from opposite sides cancels out, which leaves no strength although the
        // colour is full white. The direction is not checked, as it means nothing then.
        EXPECT_LT(strengthOf(light), 0.001f);
        EXPECT_EQ(light.saturation, 0);
    }
}

// What lies beside a wall in its lightmap is not seen, here the black texels around the white ones.
TEST_F(Light, OfWallsThatHaveGrownIsTheirOwn) {
    KV_LevelEntityMesh& room = addRoom("Room", {}, Black);
    for (const KV_Polygon& wall : room.m_polygons) {
        const std::uint32_t id = wall.m_lightmapMapping.getLightmapID();
        KV_Lightmap& lightmap = *document.accessLightmapPool()->getLightmap(id);
        lightmap.create(4, 4);
        // x % 3 is zero for 0 and 3, so just the four texels with x and y of 1 or 2 are white and
        // the twelve around them black. The lightmap is changed in place, and the wall keeps the
        // mapping that was fitted to a single texel.
        for (int x = 0; x < 4; ++x)
            for (int y = 0; y < 4; ++y) lightmap.setPixel(x, y, x % 3 && y % 3 ? White : Black);
    }
    // Moves the ceiling outwards from 4 to 10, and the side walls grow with it. Only so does the
    // second place, at a height of 9, lie in the room.
    ASSERT_TRUE(room.movePolygonPlaneWorker(&wallOf(room, Ceiling), -6, 0.1, false, {}, {}));
    for (const LightingData& light : lightAt({{0, 2, 0}, {1, 9, -1}}))
        EXPECT_THAT(colourOf(light), isColour(255, 255, 255));
}

// Each wall counts by what it sends, however bright it is.
TEST_F(Light, ComesFromWhereItIsSent) {
    KV_LevelEntityMesh& room = addRoom("Room", {}, Black);
    paint(wallOf(room, Left), {2550, 2550, 2550});
    paint(wallOf(room, Ceiling), {1275, 1275, 1275});
    paint(wallOf(room, Back), {510, 510, 510});
    const LightingData light = lightAt({0, 2, 0});
    // The place is the middle of the cube, so each wall fills a sixth of what is seen and
    // brightness alone decides: 10, 5 and 2 times white from -x, +y and +z. The bytes come to
    // about 15, 184 and 150.
    const M_Vector3 expected = M_Vector3(-10, 5, 2).normalize();
    EXPECT_THAT(directionOf(light), testing::Pointwise(testing::FloatNear(1),
                                                       {(expected.x + 1) * 127.5f, (expected.y + 1) * 127.5f,
                                                        (expected.z + 1) * 127.5f}));
    // The three walls add up to 17 times white, each over a sixth of the directions, which is
    // 722.5. A result cut off at 255 would fail.
    const float sixth = 255.0f / 6;
    EXPECT_THAT(colourOf(light), isColour(17 * sixth, 17 * sixth, 17 * sixth));
}

// A floor so near that five of the six pictures show a part of it.
TEST_F(Light, IsWeighedByTheDirectionsThatItFills) {
    KV_LevelEntityMesh& room = addRoom("Room", {}, Black);
    paint(wallOf(room, Floor), White);
    const LightingData light = lightAt({0, 1, 0});
    constexpr double halfWidth = 2, pi = std::numbers::pi;
    const double slant = std::hypot(halfWidth, 1);
    // The solid angle of a square seen from above its middle, here 4 * asin(4 / 5) = 3.71 of the
    // sphere's 12.57, so about 75 of 255 remain. With a half width of 1 the same formula gives a
    // sixth of the sphere, as for a cube's wall.
    const double filled = 4 * std::asin(halfWidth * halfWidth / slant / slant);
    EXPECT_THAT(colourOf(light), testing::Each(testing::FloatNear(float(255 * filled / (4 * pi)), 0.5f)));
    // The same solid angle with each direction weighed by how far it points down, about 2.61.
    // Multiplied by sqrt(3 / (4 * pi)), the factor of the linear spherical harmonics, it gives a
    // strength of about 1.28.
    const double downwards = 4 * halfWidth / slant * std::atan(halfWidth / slant);
    EXPECT_NEAR(strengthOf(light), std::sqrt(3 / (4 * pi)) * downwards, 0.005);
    EXPECT_THAT(directionOf(light), testing::ElementsAre(127, 0, 127));
}

TEST_F(Light, HasTheColourOfTheWall) {
    KV_LevelEntityMesh& room = addRoom("Room", {}, Black);
    paint(wallOf(room, Right), Red);
    const LightingData light = lightAt({0, 2, 0});
    EXPECT_THAT(colourOf(light), isColour(255.0f / 6, 0, 0));
    EXPECT_EQ(light.hue, 0);
    EXPECT_EQ(light.saturation, 255);
    // A white wall at this distance gives about 0.85. Averaging the three channels would leave a
    // red one a third of that, about 0.28, so the bound tells the two apart.
    EXPECT_GT(strengthOf(light), 0.5f) << "as strong as from a white wall";
}

TEST_F(Light, PassesThroughBeams) {
    KV_LevelEntityMesh& room = addRoom("Room", {}, Black);
    paint(wallOf(room, Right), Red);
    KV_Material* const glow = document.accessMaterials()->addCategory("Default")->add();
    glow->setBlendType(BLEND_ADD);
    // The beam stands between the place and the red wall at x = 2. Its sides are white, so if it
    // were seen at all, green and blue would no longer be 0.
    for (KV_Polygon& side : builder->addBox(room, "Beam", {1, 0, -1}, {1.5, 4, 1}, glow)->m_polygons)
        paint(side, White);
    EXPECT_THAT(colourOf(lightAt({0, 2, 0})), isColour(255.0f / 6, 0, 0));
}

TEST_F(Light, ComesFromLampsThatAreSeenThrough) {
    KV_LevelEntityMesh& room = addRoom("Room", {}, Black);
    KV_LevelEntityMesh& lamp = *builder->addLamp(room, {0, 4, 0});
    builder->lamp->setBlendType(BLEND_ALPHA);
    // Painted again after the lamp has been added, so that whatever addLamp did to the room, the
    // lamp alone sends light.
    for (KV_Polygon& wall : room.m_polygons) paint(wall, Black);
    paint(lamp.m_polygons.front(), White);
    // More than 250 means that the direction's y is above 0.96, almost straight up to the lamp in
    // the ceiling.
    EXPECT_GT(lightAt({0, 2, 0}).direction[1], 250);
}

// Its file may claim a size that takes minutes to decode.
TEST_F(Light, OfADamagedPictureIsThatOfItsPlaceholder) {
    // These 27 words are 54 bytes, as long as the headers of a BMP, so the file ends where its
    // pixels would begin. Being read as bytes, they need a little-endian machine.
    const std::uint16_t eightPixelsWide[] = {0x4D42, 0, 0, 0, 0, 54, 0, 40, 0, 8, 0, 8, 0, 1,
                                             24,     0, 0, 0, 0, 0,  0, 0,  0, 0, 0, 0, 0};
    const auto* const bytes = reinterpret_cast<const std::uint8_t*>(eightPixelsWide);
    KV_Texture& picture = *document.accessTextures()->addNew();
    picture.setSourceFormat(G_Image::BMP);
    picture.setSource({bytes, bytes + sizeof eightPixelsWide});
    ASSERT_TRUE(picture.isPlaceholder()) << "there is not one pixel";
    plain->addDiffuseTexture(&picture);
    addRoom("Room", {}, White);
    // Half black and half magenta gives 127.5 in red and blue and nothing in green. The tolerance
    // is wider because the squares seen need not balance exactly.
    EXPECT_THAT(colourOf(lightAt({0, 2, 0})), isColour(127.5f, 0, 127.5f, 5)) << "black and magenta squares";
}

TEST_F(Light, ComesThroughADoorway) {
    // Lies in the plane z = 2, where the dark room ends and the bright one begins. Both rooms are
    // built with the same doorway and then connected.
    const Doorway doorway = {{0, 0, 2}, M_Vector3d::unitX()};
    KV_LevelEntityMesh &dark = addRoom("Dark", {}, Black, {doorway}),
                       &bright = addRoom("Bright", {0, 0, 4}, White, {doorway});
    builder->connect(dark, bright, doorway);
    // Near the doorway none of its corners lies straight ahead.
    const std::vector<LightingData> light = lightAt({{0, 1.1f, -1.5f}, {0, 1.1f, 1.7f}, {1.9f, 3.5f, 1.9f}});
    // Adding 0 makes a value of the float, since the macro takes its arguments by reference and
    // the member may lie at any address.
    EXPECT_GT(light[0].ambient[0] + 0, 2);
    EXPECT_GT(light[1].ambient[0] + 0, 80);
    EXPECT_GT(light[1].direction[2], 250);
    EXPECT_LT(light[2].ambient[0] + 0, 2) << "beside the doorway";
}

// Keeps one VoxelLighting across the loss, which lightAt would hide by making a new one each time.
TEST_F(Light, IsMeasuredAgainAfterTheDeviceWasLost) {
    KV_LevelEntityMesh& room = addRoom("Room", {}, Black);
    paint(wallOf(room, Right), Red);
    document.accessLevel()->handleParenting(true);
    scene.prepareScene(document);
    VoxelLighting lighting(scene);
    const auto measure = [&] {
        scene.setStates();
        lighting.restore();
        return colourOf(lighting.computeVoxelLighting(*scene.selectedRooms[0], {{0, 2, 0}})[0]);
    };
    const std::vector<float> before = measure();
    device->getD3DDevice()->lose();
    device->getD3DDevice()->giveBack();
    // As in Direct3D 9, what lives in the device's own memory has to be released before a reset
    // can succeed. The next measure makes it again through restore.
    lighting.release();
    ASSERT_TRUE(device->reset());
    EXPECT_EQ(measure(), before);
}

} // namespace
