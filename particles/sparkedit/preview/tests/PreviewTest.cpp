/*
 * Runs the preview on sample effects without a window and judges it by its particle counts, its
 * settings and the pixels it draws. A test loads a sample into the shared effect, changes the
 * settings, lets a preview play in fixed steps and then reads the screen back. Scenes and scripts
 * are written into a temporary folder, so that the tests know exactly which walls and lights they
 * hold. The last tests feed the preview random settings and damaged models, and check the pacing
 * of frames by itself.
 */
#include "particles/sparkedit/preview/Preview.h"

#include "bedrock/Random.h"
#include "models/qm2/tests/Files.h"
#include "outside/enginecore/driver/CPUDriver.h"
#include "outside/enginecore/driver/Device.h"
#include "outside/enginecore/driver/Driver.h"
#include "outside/enginecore/scene/Scene.h"
#include "particles/sparkedit/model/Configuration.h"
#include "particles/sparkedit/preview/ModelImport.h"
#include "particles/sparkedit/preview/Pace.h"
#include "platform/mfc/Archive.h"
#include "platform/windows/ComboBox.h"
#include "platform/windows/tests/Modal.h"
#include "testkit/Source.h"

#include <algorithm>
#include <cstdlib>
#include <random>

using testing::HasSubstr;

// What the preview draws, 640 x 480. To look at the pictures, name a folder for them in the environment
// variable PICTURES.
class Preview : public qm2test::Files {
protected:
    Preview() {
        P_Driver& driver = *device.getFirstDriver();
        driver.init();
        device.getFirstCPUDriver()->init();
        driver.setWindowMode(nullptr, 640, 480, P_DisplayMode::MULTISAMPLE_NONE);
    }

    void load(const std::string& name) {
        CFile file(testkit::source("samples/effects/" + name + ".pse"), CFile::modeRead);
        CArchive archive(&file, CArchive::load);
        CString errors;
        effect.load(archive, true, &errors);
        // ASSERT_EQ leaves load() alone: a test that called it goes on after a failure, though it
        // is marked as failed.
        ASSERT_EQ(errors, "");
    }

    static void play(PSE_Preview& preview, float seconds) {
        // Whole steps of a thirtieth: 2.2 seconds make 66 of them, and a rest shorter than a step
        // is dropped.
        for (int i = 0; i < int(seconds * 30); ++i) preview.advance(1 / 30.f);
    }

    static G_Image draw(PSE_Preview& preview, const char* name) {
        preview.draw();
        G_Image picture;
        P_Driver::m_initializedDriver->getScreen(picture);
        if (const char* const folder = std::getenv("PICTURES"))
            picture.save(R_STR("%s/%s.tga", folder, name));
        return picture;
    }

    // The share of pixels within these columns and rows that are not black.
    static float lit(const G_Image& picture, int left, int top, int right, int bottom) {
        int count = 0;
        for (int y = top; y < bottom; ++y)
            for (int x = left; x < right; ++x) {
                const G_Color& pixel = picture.getPixel(x, y);
                // The three channels are summed, so that a faint 4, 4, 4 makes 12 and still passes
                // for black, while 13 counts as lit.
                count += pixel.r + pixel.g + pixel.b > 12;
            }
        return float(count) / float((right - left) * (bottom - top));
    }

    // A white wall behind the effect, and what else the records hold.
    template <class... Records> void saveScene(const char* name, const Records&... records) const {
        savePicture("white.tga", {255, 255, 255});
        QM2::QMMaterialChunk white;
        white.name = "White";
        white.diffuseLightingMode = 2;
        white.ambient = white.diffuse = {255, 255, 255};
        white.layers[QM2::QMMaterialChunk::DiffuseLayer] = QM2::TextureLayerChunk{"White", {"white.tga"}};
        QM2::MeshChunk wall;
        wall.node = node("Wall");
        // A square from -9 to 9 at depth 2. Its normals point to -z, the side from which the
        // camera looks, since the stage sets it back from its target along z.
        for (const M_Vector3& corner : {M_Vector3{-9, -9, 2}, {-9, 9, 2}, {9, 9, 2}, {9, -9, 2}}) {
            wall.vertices.fill().positions.push_back(corner);
            wall.vertices.fill().normals.push_back({0, 0, -1});
            wall.channels[0].fill().coordinates.push_back({corner.x, corner.y, 0});
        }
        // Two triangles share the corners 0 and 2. The runs below count 4 vertices, 4 texture
        // coordinates and these 6 indices, so a wall of another shape has to change them as well.
        wall.triangles.fill().indices = {0, 1, 2, 0, 2, 3};
        QM2::appendRun(wall.vertices.fill().groups, 4);
        QM2::appendRun(wall.channels[0].fill().groups, 4);
        QM2::appendRun(wall.triangles.fill().groups, 6);
        // The name ties the wall to the material above, so both have to be spelled alike.
        wall.materialNames.fill().names = {"White"};
        save((std::string(name) + ".qm2").c_str(), QM2::MaterialListChunk{"", {white}}, wall, records...);
    }

    static QM2::PointLightChunk lamp() {
        QM2::PointLightChunk lamp{node("Lamp"), {100, 0, 0, 255}, 2, 0, 100};
        lamp.node.transform = qm2test::at(0, 0, -50);
        return lamp;
    }
    // From red to blue within a second.
    static QM2::PointLightAnimationChunk flicker() {
        QM2::PointLightAnimationChunk flicker;
        // The header names the light that the keys belong to, so it has to match the node of
        // lamp(). The keys span the frames 0 to 10, which makes 11 in total.
        flicker.header = {"Lamp", 10, false};
        flicker.colorKeys = {{0, {100, 0, 0, 255}}, {10, {0, 0, 100, 255}}};
        flicker.totalFrames = 11;
        return flicker;
    }

    // Members are destroyed in reverse order of their declaration, so this one has to stay the
    // first.
    P_Device device; // goes after everything that it draws
    testkit::Messages messages;
    PSE_Configuration effect;
};

TEST_F(Preview, BurnsWithItsFigures) {
    for (const char* name : {"fire", "smoke", "sparks"}) {
        load(name);
        PSE_Preview preview(effect);
        // The result tells whether start() changed the settings of the effect, as it does when it
        // fills in a block name. These samples leave it nothing to fill in.
        EXPECT_FALSE(preview.start());
        EXPECT_EQ(preview.getParticleCount(), 0);
        play(preview, 2.2f);
        const int most = preview.getMaximumParticleCount();
        EXPECT_GT(preview.getParticleCount(), 10) << name;
        EXPECT_GE(most, preview.getParticleCount());
        const G_Image picture = draw(preview, name);
        // The effect has to stand in the middle columns, while the lower left stays black. The
        // figures take up the upper right corner, 128 x 64 pixels, which other tests leave out
        // when they judge the effect.
        EXPECT_GT(lit(picture, 270, 100, 370, 260), 0.1f) << name;
        EXPECT_EQ(lit(picture, 0, 300, 200, 480), 0) << name;
        EXPECT_GT(lit(picture, 512, 0, 640, 64), 0.1f) << name; // the figures

        preview.reset();
        EXPECT_EQ(preview.getMaximumParticleCount(), 0);
    }
}

TEST_F(Preview, LeavesSmokeBehindInTheWorldOrTakesItAlong) {
    load("smoke");
    effect.preview.velocity = {1.2f, 0, 0};
    for (const int space : {PSE_RuntimeSettings::WORLD_SPACE, PSE_RuntimeSettings::OBJECT_SPACE}) {
        effect.runtime.space = space;
        PSE_Preview preview(effect);
        preview.start();
        play(preview, 2);
        const G_Image picture =
            draw(preview, space == PSE_RuntimeSettings::WORLD_SPACE ? "leftbehind" : "takenalong");
        // Smoke has to show at the place that the object has reached, whichever space is set. The
        // trail behind it is what tells the two apart.
        EXPECT_GT(lit(picture, 480, 140, 560, 240), 0.1f);
        // On the way that it came.
        EXPECT_EQ(lit(picture, 340, 0, 440, 100) > 0.3f, space == PSE_RuntimeSettings::WORLD_SPACE);
    }
}

// Whichever is loaded first: the game has many effects at once.
TEST_F(Preview, BlendsAPictureAsItsEffectTells) {
    load("smoke");
    const auto play = [&](PS_BlendMode blendMode) {
        effect.particles.at(0)->bitmaps.blendMode = blendMode;
        PSE_Preview preview(effect);
        preview.start();
        // Seeding anew before each run gives it the same random numbers, so that two pictures can
        // be compared pixel by pixel.
        R_srand(1);
        Preview::play(preview, 2);
        return draw(preview, blendMode == PS_BlendMode::Alpha ? "blended" : "added");
    };
    const G_Image blended = play(PS_BlendMode::Alpha), added = play(PS_BlendMode::Additive);
    const auto isSame = [](const G_Image& a, const G_Image& b) { // but for the figures
        bool same = true;
        // Starts below the figures, whose numbers may differ between runs. Comparing 640 pixels
        // from the first one on relies on a row lying in one piece in memory.
        for (int y = 64; y < 480; ++y)
            same &= std::equal(&a.getPixel(0, y), &a.getPixel(0, y) + 640, &b.getPixel(0, y));
        return same;
    };
    EXPECT_FALSE(isSame(blended, added));
    for (const PS_BlendMode first : {PS_BlendMode::Alpha, PS_BlendMode::Additive}) {
        effect.particles.at(0)->bitmaps.blendMode = first;
        PSE_Preview other(effect);
        // This preview lives through both runs below, so its picture is already loaded with one
        // blend mode when the other is wanted. Both results must still match those drawn before.
        other.start();
        EXPECT_TRUE(isSame(play(PS_BlendMode::Alpha), blended));
        EXPECT_TRUE(isSame(play(PS_BlendMode::Additive), added));
    }
}

TEST_F(Preview, FollowsWhatFliesAwayWithTheSceneOrWithoutIt) {
    load("fire");
    saveScene("hall");
    folder.write("hall.qm", "[hall] { [geometry] exportdata = \"hall.qm2\"; }");
    // The wall reaches just 9 to each side, so a flight of some seconds tells whether it came
    // along.
    effect.preview.sceneScript = (folder / "hall.qm").c_str();
    effect.preview.velocity = {6, 0, 0};
    effect.preview.gravityAffectsSystem = 1;
    effect.preview.gravity = 0.5f;
    effect.preview.cameraFollows = 1;
    for (const int locked : {0, 1}) {
        effect.preview.sceneLocked = locked;
        PSE_Preview preview(effect);
        preview.start();
        play(preview, 3);
        const G_Image picture = draw(preview, locked ? "sceneleft" : "sceneahead");
        EXPECT_GT(lit(picture, 300, 200, 340, 240), 0.5f); // the fire, in the middle
        // With an unlocked scene the stage moves the surroundings along with the camera, and the
        // wall still covers the lower left edge. A locked one stays behind, so the edge is no
        // longer filled.
        EXPECT_EQ(lit(picture, 0, 240, 20, 480) > 0.9f, !locked);
    }
}

TEST_F(Preview, ShowsASceneInItsOwnLight) {
    load("fire");
    // Without particles the pixel in the middle shows the wall and its light alone.
    for (const auto& emission : effect.system.emissions) emission->enabled = false;
    saveScene("lit", lamp(), QM2::EnvironmentChunk{{0, 30, 0}, {9, 9, 9}}, flicker());
    // The script lies in a folder of its own and names the model relative to it. Finding the model
    // must not leave the current directory changed, which is checked after both starts.
    folder.write("art/lit.qm", "[lit] { [geometry] exportdata = \"../lit.qm2\"; }");
    effect.preview.sceneScript = (folder / "art/lit.qm").c_str();
    effect.preview.ambient = {0, 0, 90};

    PSE_Preview preview(effect);
    const R_String here = R_File::getCurrentDirectory();
    EXPECT_TRUE(preview.start()); // now it names the block
    EXPECT_EQ(effect.preview.sceneBlock, "lit");
    EXPECT_FALSE(preview.start()); // and its lights are there once
    EXPECT_EQ(R_File::getCurrentDirectory(), here);
    const auto wall = [&](const char* name) { return draw(preview, name).getPixel(320, 240); };

    // A step of no time shows the flicker at its first key, where the lamp is red.
    preview.advance(0);
    const G_Color red = wall("lamp0"); // light counts twice
    // The lamp's 100 counted twice gives up to 200 in red, and the scene's ambient green of 30
    // gives 60. The blue of 90 from the settings must not show, since the scene brings its own
    // ambient light.
    EXPECT_TRUE(red.r > 150 && red.r < 215 && red.b < 10) << int(red.r) << " " << int(red.b);
    EXPECT_NEAR(red.g, 60, 3);
    play(preview, 1);
    const G_Color blue = wall("lamp1");
    EXPECT_TRUE(blue.b > 150 && blue.r < 30) << int(blue.r) << " " << int(blue.b);

    // With the file gone, an update that read the model again would fail. The green of 60 shows
    // that the scene is still lit as before.
    std::filesystem::remove(folder / "lit.qm2");
    EXPECT_FALSE(preview.update()); // loads no model anew
    EXPECT_NEAR(wall("updated").g, 60, 3);
    preview.setAmbientOverride(true);
    // The override puts the ambient light of the settings in place of the scene's. It has no
    // green, so the 60 falls away.
    EXPECT_LT(wall("override").g, 10);
    effect.preview.sceneScript.Empty();
    EXPECT_FALSE(preview.start());
    EXPECT_EQ(wall("none"), effect.preview.background);
}

TEST_F(Preview, PutsLightsWhereTheModelHasThem) {
    const auto put = [](auto record, const char* name, const char* parent, const M_Vector3& place) {
        record.node = {name, {{}, place}, parent ? parent : "", parent != nullptr, ""};
        return record;
    };
    // Places add up along the parents: the lamp stands at 10 0 0 plus 0 3 0, and the first beam 0
    // 0 1 further, at 10 3 1. The sun names a parent that is not there and keeps its own place.
    // The second beam shares its name with the first but must not take over its parent.
    save("post.qm2", put(QM2::MeshChunk(), "Post", nullptr, {10, 0, 0}),
         put(QM2::PointLightChunk(), "Lamp", "Post", {0, 3, 0}),
         put(QM2::SpotLightChunk(), "Beam", "Lamp", {0, 0, 1}),
         put(QM2::DirectionalLightChunk(), "Sun", "Nobody", {5, 5, 5}),
         put(QM2::PointLightChunk(), "Beam", nullptr, {7, 7, 7})); // of the same name
    CString script = folder.write("post.qm", "[post] { [geometry] exportdata = \"post.qm2\"; }").c_str(),
            block;
    P_Scene scene;
    EnvironmentCallback environment;
    const auto imported = PSE_importModel(script, block, scene, environment);
    std::string places;
    // Held in a std::function because the lambda calls itself by name. It goes down into a light
    // before it goes on to the next one, which decides the order of the expected text.
    const std::function<void(const P_ObjectContainer&)> list = [&](const P_ObjectContainer& container) {
        for (const P_BaseObject* i = container.getFirstObject(); i; i = i->getNextObject()) {
            const M_Vector3& place = i->getPosition();
            if (i->getType() == P_BaseObject::TYPE_LIGHT)
                places += R_STR("%s %g %g %g, ", i->getName(), place.x, place.y, place.z);
            list(*i);
        }
    };
    list(scene);
    EXPECT_EQ(places, "Lamp 10 3 0, Beam 10 3 1, Sun 5 5 5, Beam 7 7 7, ");
}

TEST_F(Preview, AsksForWhatItCannotKnow) {
    load("sparks");
    saveScene("two");
    folder.write("two.qm", "[left] { [geometry] exportdata = \"two.qm2\"; }\n"
                           "[right] { [geometry] exportdata = \"two.qm2\"; }");
    effect.preview.objectScript = (folder / "two.qm").c_str();
    effect.preview.sceneScript = (folder / "gone.qm").c_str();
    // The answer has to be in place before start(), which waits inside the dialog. Index 1 is the
    // second block of the script, "right".
    gui::whenModal([](QWidget& dialog) {
        CWnd& window = *CWnd::fromWidget(&dialog);
        dynamic_cast<CComboBox&>(*window.GetDlgItem(1086)).SetCurSel(1);
        gui::press(window, IDOK);
    });
    PSE_Preview preview(effect);
    EXPECT_TRUE(preview.start());
    EXPECT_EQ(effect.preview.objectBlock, "right");
    // A script that is not there is reported once and its path emptied. The chosen block is stored
    // too, so the second start below finds nothing to change and needs no answer.
    EXPECT_EQ(effect.preview.sceneScript, "");
    ASSERT_EQ(messages.texts.size(), 1u);
    EXPECT_THAT(messages.texts[0], HasSubstr("QM script doesn't exist:\n\""));
    EXPECT_FALSE(preview.start());
}

TEST_F(Preview, PlaysNothingWhenSomethingIsMissing) {
    load("sparks");
    PSE_Preview preview(effect);
    preview.start();
    play(preview, 1);
    // Swaps in a folder that does not exist and keeps the old name, with which the effect is
    // repaired further down.
    const CString pictures = std::exchange(effect.particles[0]->bitmapDirectory, "nowhere");
    EXPECT_THAT(testkit::errorOf([&] { preview.start(); }), HasSubstr("Unable to load data \"spark"));
    // A start that failed leaves an empty preview, not the particles of the one before. Playing
    // and drawing it must still work.
    EXPECT_EQ(preview.getParticleCount(), 0);
    play(preview, 1);
    preview.draw();

    effect.particles[0]->bitmapDirectory = pictures;
    effect.preview.objectScript =
        folder.write("broken.qm", "[a] { [geometry] exportdata = \"a.qm2\"; }").c_str();
    folder.write("a.qm2", "This is no model.");
    EXPECT_NE(testkit::errorOf([&] { preview.start(); }), "");
    // The script has a single block, but its name must not reach the settings when the model
    // behind it fails to load.
    EXPECT_EQ(effect.preview.objectBlock, "");
    EXPECT_EQ(preview.getParticleCount(), 0);
    // The callback that the loader calls for lights is global, so a failed import has to take it
    // away again, or it would outlast the preview that it was set for.
    EXPECT_EQ(QM2::QM_Loader::getLightCallback(), nullptr);
    effect.preview.objectScript.Empty();
    preview.start();
    play(preview, 1);
    EXPECT_GT(preview.getParticleCount(), 0);
}

TEST_F(Preview, StandsStillWhilePaused) {
    load("smoke");
    PSE_Preview preview(effect);
    preview.start();
    EXPECT_TRUE(preview.step());
    preview.setPause(true);
    EXPECT_TRUE(preview.isPaused());
    EXPECT_FALSE(preview.step());
    preview.reset();
    // reset() ends the pause, so that the preview plays again without a call to setPause(false).
    EXPECT_FALSE(preview.isPaused());
    play(preview, 2);
    preview.setClockPause(true);
    EXPECT_FALSE(preview.step());
    const int count = preview.getParticleCount();
    preview.update(); // an edit is seen at once
    // The update may bring up a slightly different number of particles, so a quarter more or less
    // is accepted: for 40 of them, 30 to 50.
    EXPECT_NEAR(preview.getParticleCount(), count, count / 4);
    preview.start();
    EXPECT_EQ(preview.getParticleCount(), 0);
}

// Whatever a person may set, and whatever a damaged model holds. RANDOM_ROUNDS makes it last longer.
TEST_F(Preview, EndsNeitherInACrashNorInAHang) {
    const char* const rounds = std::getenv("RANDOM_ROUNDS");
    // The fixed seed repeats the same rounds in each run, so that a failure can be brought about
    // again.
    std::mt19937 random(1);
    const auto number = [&](int limit) { return int(random() % unsigned(limit)); };
    // Favours the values where things tend to break: both ends, 0 and 1, besides a point in
    // between. The clamp brings 0 and 1 into the range: between 0.001 and 10, a 0 becomes 0.001.
    const auto real = [&](float from, float to) {
        const float values[] = {from, to, 0, 1, from + (to - from) * float(number(1000)) / 1000};
        return std::clamp(values[number(5)], from, to);
    };
    const auto vector = [&](float limit) {
        return M_Vector3(real(-limit, limit), real(-limit, limit), real(-limit, limit));
    };
    QM2::SpotLightChunk spot{node("Spot"), {90, 0, 0, 255}, 2, 0, 9, 0.3f, 0.6f};
    spot.node.hasParent = true;
    spot.node.parentName = "Lamp";
    saveScene("lit", lamp(), spot, QM2::EnvironmentChunk(), flicker());
    const std::string model = testkit::readFile(folder / "lit.qm2");
    folder.write("damaged.qm", "[lit] { [geometry] exportdata = \"damaged.qm2\"; }");
    for (int round = 0; round < (rounds ? std::atoi(rounds) : 3); ++round) {
        load(number(2) ? "fire" : "sparks");
        // From 1 to 500, so that a limit of no particles is not tried.
        effect.runtime.maximumParticles = unsigned(1 + number(500));
        effect.runtime.space = number(2);
        effect.runtime.whenFull = number(3);
        effect.runtime.useKillRadius = number(2);
        effect.runtime.killRadius = real(0, 1000);
        PSE_PreviewSettings& settings = effect.preview;
        settings.gravity = real(-50, 50);
        settings.timeScale = real(0.001f, 10);
        settings.cameraFollows = number(2);
        settings.sceneLocked = number(2);
        settings.gravityAffectsSystem = number(2);
        settings.frontPlane = real(0.01f, 10);
        // May come out equal to the front plane but not below it. The stage widens such an empty
        // range by itself.
        settings.backPlane = real(settings.frontPlane, settings.frontPlane * 10000);
        settings.objectOffset = vector(100);
        settings.systemOffset = vector(100);
        settings.systemRotation = vector(360);
        settings.velocity = vector(500);
        // The offset is at most about 173 long, 100 along each axis, so the lower bound stays
        // below 1000, as std::clamp requires.
        settings.cameraDistance = real(std::max(0.1f, settings.objectOffset.length()), 1000);
        for (const auto& emitter : effect.emitters) {
            emitter->values.position = vector(100);
            emitter->values.cycleLength = real(0, 1000);
            emitter->values.looping = number(2);
        }

        std::string damaged = model;
        // Overwrites up to four bytes at random places. One model in four is then cut as well,
        // possibly down to nothing.
        for (int i = number(5); i > 0; --i) damaged[random() % damaged.size()] = char(random());
        if (!number(4)) damaged.resize(random() % damaged.size());
        folder.write("damaged.qm2", damaged);
        settings.objectScript = number(2) ? (folder / "damaged.qm").c_str() : "";

        PSE_Preview preview(effect);
        for (int i = 0; i < 20; ++i) {
            switch (number(8)) {
            case 0:
                // A damaged model may well be refused with an error, which is caught here and not
                // looked at. What counts is that the program goes on.
                testkit::errorOf([&] { preview.start(); });
                break;
            case 1:
                testkit::errorOf([&] { preview.update(); });
                break;
            case 2:
                preview.reset();
                break;
            case 3:
                preview.setClockPause(number(2));
                break;
            case 4:
                preview.draw();
                break;
            default:
                // Three of the eight numbers end here, so time passes more often than anything
                // else happens. About one such step in ten may last up to 1000 seconds instead of
                // a quarter.
                preview.advance(real(0, number(10) ? 0.25f : 1000));
            }
        }
        preview.draw();
    }
}

TEST(PreviewPace, KeepsToTheFrameRate) {
    // Asked every millisecond, or after frames that took their time.
    for (const double interval : {0.001, 0.007}) {
        PSE_Pace pace;
        int frames = 0;
        for (double time = 1000; time < 1010; time += interval) frames += pace.isDue(time, 60);
        // 10 seconds at 60 frames make 600. Asked every 7 milliseconds, a pace that counted anew
        // from each frame shown would wait 21 of them and reach about 476, so being late must not
        // add up.
        EXPECT_NEAR(frames, 600, 2) << interval;
    }
    PSE_Pace pace;
    int frames = 0;
    for (double time = 0; time < 10; time += 0.05) frames += pace.isDue(time, 60);
    // Here a question comes every 50 milliseconds, longer than a frame lasts. Each is answered
    // with yes, 10 / 0.05 = 200 times, and frames that were missed are not made up for.
    EXPECT_EQ(frames, 200);
}
