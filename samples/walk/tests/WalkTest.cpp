#include "samples/walk/Walk.h"

#include "kavro/framework/DisplayFilter.h"
#include "kavro/framework/tests/Editor.h"
#include "platform/direct3d/Window.h"
#include "samples/walk/WalkApp.h"
#include "scenedoc/entities/EntityFactory.h"
#include "scenedoc/entities/KavroLevel.h"
#include "testkit/Source.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <fstream>
#include <numbers>

namespace {

constexpr int WIDTH = 640, HEIGHT = 480;

// What a window would show, at the size of the picture.
QImage pictureOf(Walk& walk, HWND window) {
    QImage shown;
    direct3d::setPresenter(window, [&](const direct3d::Picture& frame) {
        shown = QImage(reinterpret_cast<const uchar*>(frame.pixels), frame.width, frame.height,
                       QImage::Format_RGB32)
                    .copy();
    });
    walk.draw();
    direct3d::setPresenter(window, {});
    return shown;
}

void keep(const QImage& image, const char* name) {
    if (const char* folder = std::getenv("GUI_PICTURES"))
        image.save(QString::fromStdString(std::string(folder) + "/" + name + ".png"));
}

// The mean difference of a channel, over pictures so small that a shifted edge hardly counts.
double difference(const QImage& a, const QImage& b) {
    const auto coarse = [](const QImage& image) {
        return image.scaled(WIDTH / 8, HEIGHT / 8, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    };
    const QImage first = coarse(a), second = coarse(b);
    double sum = 0;
    for (int y = 0; y < first.height(); ++y)
        for (int x = 0; x < first.width(); ++x) {
            const QColor one = first.pixelColor(x, y), other = second.pixelColor(x, y);
            sum += std::abs(one.red() - other.red()) + std::abs(one.green() - other.green()) +
                   std::abs(one.blue() - other.blue());
        }
    return sum / 3 / first.width() / first.height();
}

} // namespace

TEST(WalkWindow, FliesWithTheKeysUntilItIsClosed) {
    WalkApp app;
    ASSERT_TRUE(app.InitInstance());
    CWnd& window = *app.m_pMainWnd;
    gui::show(window);
    const QImage before = gui::picture(window, "walk");
    EXPECT_GT(before.pixelColor(before.width() / 2, before.height() / 2).lightness(), 10);
    QTest::keyPress(window.widget(), Qt::Key_W);
    constexpr int patience = 30'000;
    EXPECT_TRUE(QTest::qWaitFor([&] { return difference(before, gui::picture(window)) > 4; }, patience));
    QTest::keyRelease(window.widget(), Qt::Key_W);
    gui::picture(window, "flown");
    window.MoveWindow(0, 0, 500, 200);
    gui::settle();
    gui::picture(window, "small");
    window.SendMessage(WM_CLOSE);
    gui::settle();
    EXPECT_EQ(app.m_pMainWnd, nullptr);
}

class WalkTest : public EditorTest {};

TEST_F(WalkTest, NamesALevelThatItCannotShow) {
    int window = 0;
    const std::string broken = folder / "broken.lv2", missing = folder / "missing.lv2";
    std::ofstream(broken) << "no level";
    for (const std::string& level : {broken, missing}) try {
            const Walk walk(level, testkit::source("samples/shareddb"), &window, WIDTH, HEIGHT);
            ADD_FAILURE() << level;
        } catch (const R_Exception* error) {
            EXPECT_THAT(error->getErrorMessage(), testing::StartsWith(level + " cannot be shown."));
        }
}

TEST_F(WalkTest, BeginsAtTheFirstJumpPoint) {
    auto* const hall = const_cast<KV_LevelEntity*>(document()->accessLevel()->mapNameToObject("::Hall"));
    KV_LevelEntity* const start =
        KV_EntityFactory::instance()->createEntity(KV_TYPE_JUMPPOINT, document()->getDocument());
    start->setPosition({-1, 0, -2});
    hall->add(start, true);
    const std::string started = folder / "started.lv2";
    ASSERT_TRUE(document()->DoSave(started.c_str()));
    const KV_LevelEntity& first = *document()->accessLevel()->mapNameToObject("::Store");
    const M_Vector3d low = first.getBBoxMin(), high = first.getBBoxMax();

    int window = 0;
    const auto firstPlace = [&](const std::string& level) {
        return Walk(level, testkit::source("samples/shareddb"), &window, WIDTH, HEIGHT).eye.readPosition();
    };
    EXPECT_LT((firstPlace(started) - M_Vector3d(-1, 1.6, -2)).length(), 1e-3);
    const M_Vector3d inRoom = firstPlace(file);
    for (int axis = 0; axis < 3; ++axis) {
        EXPECT_GT(inRoom[axis], low[axis]);
        EXPECT_LT(inRoom[axis], high[axis]);
    }
}

TEST_F(WalkTest, ShowsTheLevelAsTheEditorDoes) {
    // Without what only the editor shows.
    KV_DisplayFilter& filter = MFC_DisplayFilterDlg::instance().accessFilter();
    for (bool KV_DisplayFilter::*marks :
         {&KV_DisplayFilter::KeyPoints, &KV_DisplayFilter::Triggers, &KV_DisplayFilter::Exits,
          &KV_DisplayFilter::DynamicLights, &KV_DisplayFilter::RadiosityLights, &KV_DisplayFilter::Grid,
          &KV_DisplayFilter::VLBoxes, &KV_DisplayFilter::AINodes})
        filter.*marks = false;
    document()->notifyDocObservers(nullptr);
    document()->getRenderingContext()->setPlainRender(true);
    document()->setRenderingMode(RM_DIFFUSE_LIGHTMAP);
    int window = 0;
    Walk walk(file, testkit::source("samples/shareddb"), &window, WIDTH, HEIGHT);
    // The exporter makes large lightmaps smaller, and the game keeps a texel and a half away from their
    // edges: its walls are lit a little more evenly, those of the small room most of all.
    const struct {
        const char* name;
        M_Vector3d from;
        float pitch, yaw;
        double tolerance;
    } places[] = {{"hall", {-3, 2.2, -7.5}, 0.15f, 0.4f, 9},
                  {"door", {0.5, 1.6, -3}, 0, 0, 4},
                  {"store", {2.5, 2, 4.5}, 0.2f, 3.6f, 15}};
    for (const auto& [name, from, pitch, yaw, tolerance] : places) {
        for (KV_Camera* camera : {document()->accessCamera(), &walk.eye}) {
            camera->setPosition(from);
            camera->setAngles(pitch, yaw, 0);
        }
        walk.eye.setFOV(document()->getPreferences()->getFOV());
        (void)picture();
        const QImage whole = picture();
        const CSize area = document()->getRenderingContext()->getArea();
        // Around the picture of four to three the editor shows more.
        const int width = std::min(area.cx, area.cy * 4 / 3), height = std::min(area.cy, area.cx * 3 / 4);
        const QImage editor =
            whole.copy((area.cx - width) / 2, (area.cy - height) / 2, width, height).scaled(WIDTH, HEIGHT);
        const QImage game = pictureOf(walk, &window);
        keep(editor, (std::string(name) + "-editor").c_str());
        keep(game, (std::string(name) + "-game").c_str());
        EXPECT_LT(difference(editor, game), tolerance) << name;
    }
    // The door opens in its time.
    walk.eye.setPosition(0.5, 1.6, -3);
    walk.eye.setAngles(0, 0, 0);
    const QImage before = pictureOf(walk, &window);
    walk.pass(2.5);
    const QImage after = pictureOf(walk, &window);
    keep(after, "door-open");
    EXPECT_GT(difference(before, after), 2);

    // On the other side, where nothing else moves, a fire burns.
    walk.eye.setPosition(0, 1.6, -3);
    walk.eye.setAngles(0.2f, std::numbers::pi_v<float>, 0);
    const QImage dark = pictureOf(walk, &window);
    walk.addEffect(testkit::source("samples/effects/fire.pse"), {0, 0.25f, -5.5f});
    for (int i = 0; i < 60; ++i) walk.pass(1 / 30.0);
    const QImage burning = pictureOf(walk, &window);
    keep(burning, "fire");
    EXPECT_GT(difference(dark, burning), 1);
}
