/*
 * Checks the loading bar, image sprites and quads by the calls that a recording driver collects
 * and by the state of the sprites. Screen sets up the device and writes small image files into a
 * temporary folder; ProgressBar adds a bar of 100 units with two steps. takeCalls hands out the
 * calls and clears them, so each check sees what came after the one before.
 */
#include "bedrock/File.h"
#include "outside/enginecore/driver/CPUDriver.h"
#include "outside/enginecore/driver/Device.h"
#include "outside/enginecore/driver/DriverException.h"
#include "outside/enginecore/tests/driver/RecordingDriver.h"
#include "runtime/zoneaids/PictureViewer.h"
#include "runtime/zoneaids/ProgressBar.h"
#include "runtime/zoneaids/QuadRenderer.h"
#include "runtime/zoneaids/Verbose.h"
#include "testkit/TemporaryFolder.h"

#include <gmock/gmock.h>

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

using Definitions = P_MaterialDefinitions;

struct Screen : testing::Test {
    Screen() {
        R_File::setArchiveHandling(0);
        driver.init();
        device.getFirstCPUDriver()->init();
        driver.setWindowMode(nullptr, 1280, 960, 0);
        // Drops the calls of the setup, so that the tests count from here.
        driver.takeCalls();
    }

    std::string picture(const char* name, int width, int height, bool alpha = false) const {
        // A TGA header of 18 bytes, then pixels that are all 0. Width and height get just their
        // low bytes below, so both must stay under 256.
        std::string file(18 + width * height * (alpha ? 4 : 3), '\0');
        file[2] = 2; // not compressed
        file[12] = char(width);
        file[14] = char(height);
        file[16] = alpha ? 32 : 24;
        return folder.write(name, file);
    }

    const testkit::TemporaryFolder folder;
    P_Device device;
    // Refers to an object of device, which must therefore be declared first.
    RecordingDriver& driver = static_cast<RecordingDriver&>(*device.getFirstDriver());
};

struct ProgressBar : Screen {
    // The bar lives in variables of the namespace and would outlast the test. This runs before the
    // members of Screen go, so the driver is still there for the sprites.
    ~ProgressBar() override { X_ProgressBar::deinit(); }

    void init() {
        X_ProgressBar::setGlobalSettings(&settings);
        X_ProgressBar::init(&parameters, false);
    }
    // How much of the bar is filled as a part of its 100 units, or -1 when nothing was drawn.
    float drawn() {
        if (driver.takeCalls().empty()) return -1;
        const P_Sprite& filled = sprite(1);
        // Corner 2 is the bottom right one, whose u must equal the filled part, or the image would
        // be squeezed.
        EXPECT_EQ(filled.getUV(2), M_Vector2(filled.getSize().x / 100, 1));
        return filled.getSize().x / 100;
    }
    // The picture, what is done, what is to come; behind the camera.
    static P_Sprite& sprite(int index) {
        P_BaseObject* object = X_ProgressBar::getScene()->getFirstObject()->getNextObject();
        while (index--) object = object->getNextObject();
        return dynamic_cast<P_Sprite&>(*object);
    }

    const std::string background = picture("background.tga", 64, 64), done = picture("done.tga", 100, 8),
                      toDo = picture("toDo.tga", 100, 8);
    // The strings above must be declared first, as their pointers are taken here. The width of -1
    // takes the 100 of done.tga, while 16 replaces its height of 8.
    X_ProgressBar::GlobalSettings settings{20, 400, -1, 16, done.c_str(), toDo.c_str()};
    // The steps not listed are zeroed, and the first null name ends the list. The total weight is
    // 4.
    X_ProgressBar::Parameters parameters{background.c_str(), {{"a", 1}, {"b", 3}}};
};

} // namespace

TEST_F(ProgressBar, AdvancesByTheWeightOfItsSteps) {
    X_ProgressBar::advance("a", 1); // there is none yet
    EXPECT_EQ(X_ProgressBar::getScene(), nullptr);
    init();
    EXPECT_EQ(drawn(), 0);
    X_ProgressBar::advance("a", 1);
    EXPECT_EQ(drawn(), 0.25f);
    X_ProgressBar::advance("nothing", 1);
    EXPECT_EQ(drawn(), -1);
    // Part 0 of 2 is half the step: (1 + 0.5 * 3) / 4 = 0.625. The capital letter still finds the
    // step.
    X_ProgressBar::advance("B", 0, 2);
    EXPECT_EQ(drawn(), 0.625f);
    EXPECT_EQ(sprite(1).getScreenPosition(), M_Vector2(20, 400));
    EXPECT_EQ(sprite(2).getScreenPosition(), M_Vector2(82.5f, 400));
    EXPECT_EQ(sprite(2).getSize(), M_Vector2(37.5f, 16));
    EXPECT_EQ(sprite(2).getUV(0), M_Vector2(0.625f, 0));
    EXPECT_EQ(sprite(2).getUV(2), M_Vector2(1, 1));

    X_ProgressBar::Parameters one{background.c_str(), {{"all", 1}}};
    X_ProgressBar::changeParameters(&one);
    // The last drawn 0.625 outlives the change of steps: 0.63 is less than 0.01 further and is
    // skipped, 0.64 is drawn. A progress of 1 is drawn each time.
    for (const auto& [fraction, shown] : {std::pair(0.63f, -1.f), {0.64f, 0.64f}, {1.f, 1.f}, {1.f, 1.f}}) {
        X_ProgressBar::advance("all", fraction);
        EXPECT_EQ(drawn(), shown) << fraction;
    }
    X_ProgressBar::updateProgressBar(1.5f, false);
    EXPECT_EQ(drawn(), 1);
    X_ProgressBar::updateProgressBar(-0.2f, false);
    EXPECT_EQ(drawn(), 0);
    X_ProgressBar::updateProgressBar(0.5f, true);
    EXPECT_EQ(drawn(), -1);
}

TEST_F(ProgressBar, DrawsAFrameAndLeavesTheScreenAsItWas) {
    init();
    const auto frame = [&] {
        std::vector<std::string> calls = driver.takeCalls();
        std::erase_if(calls, [](const std::string& call) {
            return call.starts_with("prepare") || call.starts_with("process");
        });
        return calls;
    };
    // One render call for each sprite; the filled image has a width of 0 here and is still drawn.
    EXPECT_THAT(frame(), ElementsAre("begin", "render ", "render ", "render ", "end", "swap"));
    driver.beginScene();
    X_ProgressBar::updateProgressBar(1, false);
    EXPECT_TRUE(driver.isInsideScene());
    // The first begin is the test's own. The bar ends that scene to swap and begins another, which
    // the test has to end.
    EXPECT_THAT(frame(), ElementsAre("begin", "render ", "render ", "render ", "end", "swap", "begin"));
    driver.endScene();

    // A picture that is missing leaves no half of a bar.
    parameters.picture = "nothing.tga";
    // init takes the old bar down before it loads the picture, so after the throw neither is left.
    EXPECT_ANY_THROW(X_ProgressBar::init(&parameters, false));
    EXPECT_FALSE(X_ProgressBar::isInitialized());
    EXPECT_EQ(driver.getHeldCount(), 0);
}

TEST_F(ProgressBar, TellsTheReceiverOfMessagesInPlaceOfDrawing) {
    struct Receiver final : X_VerboseObjectInterface {
        void print(const char*) override {}
        void printProgress(const char*) override { ++count; }
        int count = 0;
    } receiver;
    // Survives init because no bar is shown yet; replacing a bar would reset it through deinit.
    X_ProgressBar::setProgressPrinting(true);
    init();
    EXPECT_EQ(drawn(), 0); // nobody listens
    X_Verbose::setVerboseObject(&receiver);
    X_ProgressBar::advance("a", 1);
    EXPECT_EQ(drawn(), -1);
    EXPECT_EQ(receiver.count, 1);
    X_ProgressBar::deinit();
    // deinit sends one more empty line before it ends the printing.
    EXPECT_EQ(receiver.count, 2);
    EXPECT_FALSE(X_ProgressBar::getProgressPrinting());
    // The receiver is local and must be taken out before it goes.
    X_Verbose::setVerboseObject(nullptr);
}

TEST_F(Screen, ShowsImageFilesAsSprites) {
    P_Scene scene;
    const std::string plain = picture("plain.tga", 30, 20), masked = picture("masked.tga", 30, 20, true);
    const auto blendingOf = [&](const std::string& file, bool blend, bool shaded) {
        // Lives until the lambda returns, so the prototypes can go with it.
        const X_AdvSprite sprite(file.c_str(), blend, Definitions::FILTER_BILINEAR,
                                 Definitions::ADDRESS_CLAMP, shaded);
        EXPECT_EQ(sprite.getMaterial()->getAlphaSource() == Definitions::SOURCE_VERTEX, blend);
        return sprite.getMaterial()->getInfoBlock()->getLayers().getBlending(0);
    };
    for (const bool shaded : {false, true}) {
        EXPECT_EQ(blendingOf(plain, false, shaded), Definitions::BLENDING_OPAQUE);
        EXPECT_EQ(blendingOf(plain, true, shaded), Definitions::BLENDING_VERTEX_ALPHA);
        EXPECT_EQ(blendingOf(masked, false, shaded), Definitions::BLENDING_TEXTURE_ALPHA);
        EXPECT_EQ(blendingOf(masked, true, shaded), Definitions::BLENDING_TEXTURE_AND_VERTEX_ALPHA);
    }
    EXPECT_EQ(driver.getHeldCount(), 0); // no sprite is left that would need the prototypes

    const auto make = [&](bool shaded) {
        return std::make_unique<X_AdvSprite>(plain.c_str(), false, Definitions::FILTER_BILINEAR,
                                             Definitions::ADDRESS_CLAMP, shaded);
    };
    const auto first = make(false), second = make(false), shaded = make(true);
    // Sprites of the same kind copy one prototype and share its info block.
    EXPECT_EQ(first->getMaterial()->getInfoBlock(), second->getMaterial()->getInfoBlock());
    EXPECT_NE(first->getMaterial()->getInfoBlock(), shaded->getMaterial()->getInfoBlock());
    EXPECT_EQ(first->getSize(), M_Vector2(30, 20));

    first->setContainer(&scene);
    first->setAlpha(0.5f);
    EXPECT_EQ(first->getScene(), &scene);
    first->setAlpha(0);
    EXPECT_EQ(first->getScene(), nullptr);
    first->setAlpha(2);
    EXPECT_EQ(first->getScene(), &scene);
    EXPECT_EQ(first->getAlpha(), 1);
    first->destruct();
    EXPECT_EQ(first->getScene(), nullptr);
    first->setContainer(&scene); // which the next picture does not take over
    first->construct(masked.c_str(), false, Definitions::FILTER_BILINEAR, Definitions::ADDRESS_CLAMP, false);
    EXPECT_EQ(first->getScene(), nullptr);
    EXPECT_ANY_THROW(second->construct("nothing.tga", false, Definitions::FILTER_BILINEAR,
                                       Definitions::ADDRESS_CLAMP, false));
    EXPECT_FALSE(second->isConstructed());
}

TEST_F(Screen, DrawsQuadsWithShaders) {
    const std::string shader = folder.write("glow.psh", "ps.1.1\n"), broken = folder.write("broken.psh", "?");
    X_QuadRenderer quad(Definitions::BLENDING_ADD, Definitions::FILTER_BILINEAR, 2, "", shader);
    const M_Vector4 constants[] = {{1, 2, 3, 4}, {5, 6, 7, 8}};
    quad.setPSHConstants(2, constants, 2);
    quad.setPSHConstants(0, constants, 1); // the others stay
    quad.render();
    // The list gives the first component of constants 0 to 3: 1 from the second call, 0 for the
    // one that is not set, then 1 and 5 from the first call.
    EXPECT_THAT(driver.takeCalls(), Contains("render  c1 c0 c1 c5"));
    // The exception is thrown by pointer, so the type expected is a pointer, too.
    EXPECT_THROW(X_QuadRenderer(Definitions::BLENDING_ADD, Definitions::FILTER_BILINEAR, 1, "", broken),
                 P_DriverException_Failed*);
}
