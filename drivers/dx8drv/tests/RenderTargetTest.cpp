/*
 * Draws a scene into a texture, shows that texture in a second scene and compares the result with
 * the scene drawn directly or under another window size; a last test tries maps that must be
 * refused. A target gets its type and size before validate(). It is then set on the driver,
 * cleared, drawn on between beginScene() and endScene(), and replaced by nullptr, which brings
 * back the screen, before its picture is used.
 */
#include "drivers/dx8drv/tests/Screen.h"
#include "outside/enginecore/materials/MaterialHelpers.h"
#include "outside/enginecore/scene/PointLight.h"
#include "outside/enginecore/scene/Sprite.h"
#include "testkit/Errors.h"

namespace {

const auto filter = P_Material::FILTER_BILINEAR;

struct Textured : Screen {
    Textured() { start(); }

    // Without the last row and column.
    static G_Image cut(const G_Image& image) {
        return makePicture(SIZE - 1, SIZE - 1, [&](int x, int y) { return image.getPixel(x, y); });
    }
    void load(P_Map& map, const G_Image& picture) {
        map.construct(&picture, nullptr);
        map.validate();
    }
};

} // namespace

// What a second camera sees, shown on a pane in the first one's scene.
TEST_F(Textured, ShowsAPictureThatWasDrawnIntoATexture) {
    P_Map map, mirror;
    // Each quarter has its own colour, so a picture that is upside down or mirrored would not
    // match.
    load(map,
         makePicture(16, 16, [](int x, int y) { return G_Color(x < 8 ? 255 : 0, y < 8 ? 255 : 0, 60); }));
    mirror.setMapType(P_Map::TYPE_RENDER_TARGET_WITH_DEPTH);
    mirror.setSize(SIZE, SIZE);
    mirror.validate();

    P_Scene room, wall;
    P_Camera camera;
    P_Material plain, glass;
    for (P_Material* const material : {&plain, &glass})
        ASSERT_TRUE(P_MaterialHelpers::makeTexture(material, filter));
    plain.setTexture(0, &map);
    glass.setTexture(0, &mirror);
    Pane thing(&plain), hidden(&plain), pane(&glass);
    thing.setPosition(0, 0, 1.5f);
    // Without depth in the target it would paint over the middle of the nearer pane, at half its
    // size.
    hidden.setPosition(0, 0, 3); // drawn later, but behind
    thing.addTo(&room);
    hidden.addTo(&room);
    pane.addTo(&wall);
    // As large as the view, so that each pixel of the texture falls onto one of the screen: pixels are
    // counted from their middles, texels from their corners.
    pane.setPosition(-1.0f / SIZE, 1.0f / SIZE, camera.getProjectionMatrix()[0].x);
    const G_Image direct = draw(room, camera);

    driver.setRenderTarget(&mirror);
    driver.clear({0, 0, 0}, P_Driver::CLEAR_ALL);
    driver.beginScene();
    room.render(&camera);
    driver.endScene();
    driver.setRenderTarget(nullptr);
    EXPECT_LE(getDifference(cut(direct), cut(draw(wall, camera))), 1);
    // Makes sure that the two pictures did not match merely by both being empty.
    EXPECT_GT(getDifference(direct, G_Image(SIZE, SIZE)), 200);

    // It survives the loss of the device, empty; and a screen that is drawn on while it is deleted.
    driver.getDirect3DDevice()->lose();
    driver.getDirect3DDevice()->giveBack();
    draw(wall, camera);
    driver.setRenderTarget(&mirror);
    mirror.destruct();
    EXPECT_EQ(driver.getWidth(), SIZE);
}

TEST_F(Textured, KeepsTheShapeOfThingsOnEveryScreenAndThatOfTexturesWithTheirOwnCameras) {
    constexpr int side = 32;
    P_Map map, mirror;
    load(map, makePicture(1, 1, [](int, int) { return G_Color(255, 255, 255); }));
    mirror.setMapType(P_Map::TYPE_RENDER_TARGET_WITH_DEPTH);
    mirror.setSize(side, side);
    mirror.validate();
    P_Material plain, glass;
    for (P_Material* const material : {&plain, &glass})
        ASSERT_TRUE(P_MaterialHelpers::makeTexture(material, filter));
    plain.setTexture(0, &map);
    glass.setTexture(0, &mirror);
    P_Scene room, screen;
    Pane thing(&plain);
    thing.setPosition(0, 0, 3);
    thing.addTo(&room);
    P_Sprite sprite(&glass, 0, 0, P_BitmapInterface::TOP_LEFT);
    sprite.addTo(&screen);

    P_Camera player, inMirror;
    std::vector<G_Image> mirrored;
    // The usual shape, a very wide one and a tall one.
    for (const auto& [width, height] : {std::pair(64, 48), {160, 48}, {64, 96}}) {
        driver.setWindowMode(nullptr, width, height, P_DisplayMode::MULTISAMPLE_NONE);
        const G_Image seen = draw(room, player);
        int across = 0, down = 0;
        for (int x = 0; x < width; ++x) across += seen.getPixel(x, height / 2).g > 0;
        for (int y = 0; y < height; ++y) down += seen.getPixel(width / 2, y).g > 0;
        // 30 pixels in every window: 160 by 48 shows more at the sides and 64 by 96 more above and
        // below, instead of stretching the pane.
        EXPECT_NEAR(across, 30, 1) << width;
        EXPECT_NEAR(down, across, 1) << width;

        driver.setRenderTarget(&mirror);
        driver.clear({0, 0, 0}, P_Driver::CLEAR_ALL);
        driver.beginScene();
        room.render(&inMirror);
        driver.endScene();
        driver.setRenderTarget(nullptr);
        // Sprites are measured on a screen of SCREEN_WIDTH by SCREEN_HEIGHT whatever the window
        // is. This size therefore covers 32 by 32 real pixels, one for each texel, and they can be
        // read back from the upper left corner.
        sprite.setSize(side * P_Camera::SCREEN_WIDTH / float(width),
                       side * P_Camera::SCREEN_HEIGHT / float(height));
        const G_Image shown = draw(screen, player);
        mirrored.push_back(makePicture(side, side, [&](int x, int y) { return shown.getPixel(x, y); }));
        EXPECT_GT(mirrored.back().getPixel(side / 2, side / 2).g, 0);
        // The first picture comes from the 64 by 48 window; the shape of later windows must not
        // show in the texture.
        EXPECT_LE(getDifference(mirrored.back(), mirrored.front()), 1) << width;
    }
}

TEST_F(Textured, RefusesWhatTheDeviceCannotHave) {
    // Six squares of one texel in a row, which is also a valid picture for a cube.
    const G_Image picture(6, 1);
    for (const P_Map::Kind kind :
         {P_Map::BUMP, P_Map::LUMINANCE_BUMP, P_Map::CUBE, P_Map::VOLUME, P_Map::BUMP_NORMAL}) {
        P_Map target, map(&picture, nullptr);
        target.setMapType(P_Map::TYPE_RENDER_TARGET);
        target.setKind(kind);
        target.setSize(8, 8);
        EXPECT_THAT(testkit::errorOf<P_DriverException_Failed>([&] { target.validate(); }),
                    testing::EndsWith(" map not supported"));
        EXPECT_FALSE(target.isValidated());
        map.setKind(kind);
        // As ordinary textures the same kinds are accepted, except for the volume. An empty
        // message means that nothing was thrown.
        EXPECT_EQ(testkit::errorOf<P_DriverException_Failed>([&] { map.validate(); }).empty(),
                  kind != P_Map::VOLUME);
    }
    P_Map plain(&picture, nullptr), missing;
    plain.validate();
    // One is validated but is no render target, the other was never validated. Both must throw and
    // leave the screen as the target, whose width is then still SIZE and not 6.
    for (P_Map* const map : {&plain, &missing}) EXPECT_THROW(driver.setRenderTarget(map), P_DriverException*);
    EXPECT_EQ(driver.getWidth(), SIZE);
}
