/*
 * Checks that flat things, sprites, texts and the progress bar, cover exactly the pixels that
 * their places in a space of 640 x 480 come to in windows of other sizes. White shapes are drawn
 * on black, findBright() takes the rectangle of bright pixels from the picture, and place()
 * computes the one expected. Since findBright() gives one rectangle for the whole picture, a test
 * may have only one white thing in view at a time.
 */
#include "drivers/dx8drv/tests/Screen.h"

#include "outside/enginecore/materials/MaterialHelpers.h"
#include "outside/enginecore/scene/Font.h"
#include "outside/enginecore/scene/Sprite.h"
#include "outside/enginecore/scene/Text.h"
#include "runtime/zoneaids/AdvSprite.h"
#include "runtime/zoneaids/ProgressBar.h"
#include "testkit/TemporaryFolder.h"

namespace {

struct Flat : Screen {
    // The pixels that are bright, as a rectangle.
    static P_Rectangle findBright(const G_Image& picture) {
        // Beginning beyond the opposite edges lets the first bright pixel set all four. In a
        // picture without one the size comes out negative, which matches no place.
        int left = picture.getWidth(), top = picture.getHeight(), right = -1, bottom = -1;
        for (int y = 0; y < picture.getHeight(); ++y)
            for (int x = 0; x < picture.getWidth(); ++x) {
                if (picture.getPixel(x, y).g < 128) continue;
                left = std::min(left, x), right = std::max(right, x);
                top = std::min(top, y), bottom = std::max(bottom, y);
            }
        return {left, top, right + 1 - left, bottom + 1 - top};
    }

    // The pixels that it covers in a window of this size: those whose top left corner lies in it.
    static P_Rectangle place(const P_Rectangle& onScreen, int width, int height) {
        // Rounds up for both edges, so a pixel on the left edge counts and one on the right edge
        // does not. In a window 333 wide, 100 to 300 becomes 52.03 to 156.09 and so 53 to 157, a
        // width of 104.
        const auto scale = [](int value, int to, int from) { return (value * to + from - 1) / from; };
        const int left = scale(onScreen.x, width, 640), top = scale(onScreen.y, height, 480);
        return {left, top, scale(onScreen.x + onScreen.width, width, 640) - left,
                scale(onScreen.y + onScreen.height, height, 480) - top};
    }

    std::string save(const char* name, const G_Image& picture) const {
        picture.save((folder / name).c_str());
        return folder / name;
    }
    static G_Image makePlain(int width, int height, const G_Color& color) {
        return makePicture(width, height, [&](int, int) { return color; });
    }

    const testkit::TemporaryFolder folder;
};

constexpr std::pair<int, int> windows[] = {{640, 480}, {320, 240}, {800, 600}, {333, 217}, {500, 800}};
constexpr G_Color white(255, 255, 255), black(0, 0, 0);

} // namespace

TEST_F(Flat, SpritesAndTextsLieAtTheirPlacesInWindowsOfAnySize) {
    start();
    // A strip in which every letter is a white box of 8 x 12, under its mark.
    const std::string fontFile =
        save("font.tga", makePicture(8 * 128, 14, [](int x, int y) {
                 // For each letter the top row has seven marked pixels and then a gap. The marks
                 // have no green, so findBright() would not count them.
                 return y >= 2 ? white : y == 0 && x % 8 < 7 ? G_Color(1, 0, 0) : G_Color();
             }));
    P_Font font(fontFile.c_str());
    P_Scene scene;
    P_Camera camera;
    P_Material material;
    const G_Image picture = makePlain(8, 8, white);
    P_Map map(&picture, nullptr);
    map.validate();
    ASSERT_TRUE(
        P_MaterialHelpers::makeTextureTransparent(&material, P_Material::FILTER_NONE, true, false, true));
    material.setTexture(0, &map);
    P_Sprite sprite(&material, 100, 60, P_BitmapInterface::TOP_LEFT);
    sprite.setSize(200, 300);
    P_Text text(&font, P_BitmapInterface::TOP_LEFT);
    text.setScreenPosition(320, 240);
    text.setText("abc");

    for (const auto& [width, height] : windows) {
        driver.setWindowMode(nullptr, width, height, 0);
        sprite.addTo(&scene);
        EXPECT_EQ(findBright(draw(scene, camera)), place({100, 60, 200, 300}, width, height)) << width;
        // Must go before the text comes, or both would be in the one rectangle.
        sprite.remove();
        text.addTo(&scene);
        // In a window 333 wide a step of one moves the text by about half a pixel, so its edges
        // fall on and between pixel corners. The 24 below is three letters of 8.
        for (int x = 320; x < 328; ++x) { // also where a letter ends within a pixel
            text.setScreenPosition(float(x), float(x - 80));
            EXPECT_EQ(findBright(draw(scene, camera)), place({x, x - 80, 24, 12}, width, height)) << width;
        }
        text.remove();
    }
}

TEST_F(Flat, TheProgressBarLiesAtItsPlace) {
    start();
    const std::string background = save("background.tga", makePlain(64, 64, black)),
                      done = save("done.tga", makePlain(64, 8, white)),
                      toDo = save("toDo.tga", makePlain(64, 8, black));
    X_ProgressBar::GlobalSettings settings{20, 400, 600, 16, done.c_str(), toDo.c_str()};
    X_ProgressBar::Parameters parameters{background.c_str(), {{"all", 1}}};
    P_Scene game;
    P_Camera farSighted;
    farSighted.setRange(0.1f, 5000);
    X_AdvSprite health(done.c_str(), false, P_Material::FILTER_BILINEAR, P_Material::ADDRESS_CLAMP, false);
    health.addTo(&game);
    for (const auto& [width, height] : windows) {
        driver.setWindowMode(nullptr, width, height, 0);
        draw(game, farSighted); // of which nothing is left behind the bar
        X_ProgressBar::setGlobalSettings(&settings);
        X_ProgressBar::init(&parameters, false);
        X_ProgressBar::updateProgressBar(0.5f, false);
        G_Image shown;
        driver.getScreen(shown);
        // Half of 600 is done, hence 300; the other half and the background are black.
        EXPECT_EQ(findBright(shown), place({20, 400, 300, 16}, width, height)) << width;
        X_ProgressBar::deinit();
    }
}
