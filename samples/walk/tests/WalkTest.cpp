/*
 * Plays levels as a player does and looks at what comes of it: where the eye ends up, what a
 * picture shows, what an error says. Tests that change the level do so in the editor's document
 * and save it; begin exports the saved file and makes a Walk of it, so a change counts only if it
 * is saved before begin. go and wait then let time pass in steps of a sixtieth of a second.
 * Pictures are compared by difference, which shrinks them first. One test opens the window of
 * WalkApp itself, and another sets the game's pictures beside the editor's.
 */
#include "kavro/framework/DisplayFilter.h"
#include "kavro/framework/tests/Editor.h"
#include "models/records/MeshChunk.h"
#include "outside/enginecore/driver/DriverException.h"
#include "particles/sparkedit/model/Configuration.h"
#include "platform/mfc/Archive.h"
#include "runtime/bodysim/CollisionLayers.h"
#include "runtime/bodysim/LineSegment.h"
#include "runtime/bodysim/LineSegmentTest.h"
#include "samples/levels/RoomBuilder.h"
#include "samples/walk/Export.h"
#include "samples/walk/WalkApp.h"
#include "samples/walk/tests/Pictures.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/fsm/FSM.h"
#include "scenedoc/materials/Material.h"
#include "testkit/Errors.h"
#include "testkit/Source.h"

#include <gmock/gmock.h>

#include <QScreen>
#include <algorithm>
#include <fstream>
#include <numbers>

namespace {

// The mean difference of a channel, over pictures so small that a shifted edge hardly counts.
double difference(const QImage& a, const QImage& b) {
    // From 640 by 480 each pixel stands for 8 by 8. Both pictures get the same size, whatever they
    // had.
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
    // From 0 for equal pictures to 255 for black against white. If one channel alone is off by 12
    // everywhere, the result is 4.
    return sum / 3 / first.width() / first.height();
}

} // namespace

TEST(WalkWindow, WalksWithTheKeysUntilItIsClosed) {
    WalkApp app;
    ASSERT_TRUE(app.InitInstance());
    CWnd& window = *app.m_pMainWnd;
    gui::show(window);
    const QImage before = gui::picture(window, "walk");
    EXPECT_GT(before.pixelColor(before.width() / 2, before.height() / 2).lightness(), 10);
    QTest::keyPress(window.widget(), Qt::Key_W);
    // Milliseconds, so half a minute. It is only a limit: each wait ends soon after its condition
    // holds.
    constexpr int patience = 30'000;
    EXPECT_TRUE(QTest::qWaitFor([&] { return difference(before, gui::picture(window)) > 4; }, patience));
    QTest::keyRelease(window.widget(), Qt::Key_W);
    gui::picture(window, "walked");
    window.MoveWindow(0, 0, 500, 200);
    gui::settle();
    gui::picture(window, "small");

    const QRect place = window.widget()->geometry(), screen = window.widget()->screen()->geometry();
    // The first F11 fills the screen, the second brings back the place that the window had before.
    for (const QRect& wanted : {screen, place}) {
        gui::key(window, Qt::Key_F11);
        EXPECT_TRUE(QTest::qWaitFor([&] { return window.widget()->geometry() == wanted; }, patience));
        gui::picture(window, wanted == screen ? "full-screen" : "back");
    }

    testkit::Messages messages;
    // From here on each frame fails. The message must come up once, and the half second after it
    // gives later frames the time to repeat it.
    direct3d::setPresenter(window.GetSafeHwnd(), [](const direct3d::Picture&) {
        R_throw<P_DriverException_Failed>("The screen is broken.");
    });
    EXPECT_TRUE(QTest::qWaitFor([&] { return !messages.texts.empty(); }, patience));
    QTest::qWait(500);
    EXPECT_THAT(messages.texts, testing::ElementsAre(testing::HasSubstr("The screen is broken.")))
        << "once, not for each frame";
    window.SendMessage(WM_CLOSE);
    gui::settle();
    EXPECT_EQ(app.m_pMainWnd, nullptr);
}

class WalkTest : public EditorTest {
protected:
    Walk& begin(const std::string& level) {
        const std::string database = testkit::source("samples/shareddb");
        // The old walk goes before the new one is made, so that no two exist at once here.
        // References from an earlier begin end with it.
        m_walk.reset();
        m_walk = std::make_unique<Walk>(exportLevel(level, database), database, &window, WIDTH, HEIGHT);
        return *m_walk;
    }
    // Walks there, and waits for the rest of the time.
    void go(float x, float z, float seconds) {
        // Walks straight on, so a wall in the way holds him until the time is over. Once within
        // 0.2 he stands still, and the remaining steps only let time pass. Two seconds are 120
        // steps.
        for (int i = 0; i < int(seconds * 60); ++i) {
            const M_Vector3 left = M_Vector3(x, 0, z) - m_walk->eye.position;
            const bool there = std::abs(left.x) + std::abs(left.z) < 0.2f;
            // Yaw 0 looks along z and a quarter turn along x: with only x left, atan2(1, 0) is
            // half of pi.
            if (!there) m_walk->eye.yaw = std::atan2(left.x, left.z);
            m_walk->pass(1 / 60.0f, {0, 0, there ? 0.0f : 1.0f});
        }
    }
    // The target is where he stands now. If something carries him off by 0.2 or more, he walks
    // back to it.
    void wait(float seconds) { go(m_walk->eye.position.x, m_walk->eye.position.z, seconds); }
    static KV_LevelEntity* find(const char* path) {
        return const_cast<KV_LevelEntity*>(document()->accessLevel()->mapNameToObject(path));
    }
    static KV_Material& materialOf(const char* mesh, std::size_t polygon) {
        return *static_cast<KV_LevelEntityMesh*>(find(mesh))->m_polygons[polygon].getMaterial();
    }
    // A message as the exporter leaves it.
    static void on(KV_LevelEntity& entity, const char* event, const char* line) {
        // Makes the machine if the entity has none yet, and adds the line behind those that the
        // handler sends already.
        if (!entity.getFSM()) entity.createFSM();
        E_FSM::Message& message = entity.accessFSM()->createMessageHandler(event)->sendBefore.emplace_back();
        message.m_text = line;
        message.m_bGlobal = true;
    }
    // The same light everywhere in a room, for what moves there. The game shows 127 as the surface's own
    // colour.
    static void lightUp(KV_LevelEntity& room, const M_Vector3& color) {
        KV_VolumeLighting::LightingData cell;
        std::copy_n(&color.x, 3, cell.ambient);
        auto lighting = std::make_unique<KV_VolumeLighting>();
        lighting->addGrid(M_Vector3(room.getBBoxMin()), M_Vector3(room.getBBoxMax()), 1, 1, 1, {cell});
        static_cast<KV_LevelEntityMesh&>(room).replaceVolumeLighting(std::move(lighting));
    }

    int window = 0;

private:
    std::unique_ptr<Walk> m_walk;
};

TEST_F(WalkTest, SaysWhyALevelCannotBeShown) {
    const std::string broken = folder / "broken.lv2", missing = folder / "missing.lv2";
    std::ofstream(broken) << "no level";
    // The category is made in the document only; the database that the exporter reads does not
    // have it.
    KV_Material* const cheese = document()->getDocument()->accessMaterials()->addCategory("Cheese")->add();
    static_cast<KV_LevelEntityMesh*>(find("::Hall"))->m_polygons.front().setMaterial(cheese);
    ASSERT_TRUE(document()->DoSave(file.c_str()));
    for (const auto& [level, reason] : {std::pair(broken, "Invalid file format"),
                                        {missing, "not found"},
                                        {std::string(file), "Could not find material category [Cheese]"}})
        EXPECT_THAT(testkit::errorOf([&] { exportLevel(level, testkit::source("samples/shareddb")); }),
                    testing::HasSubstr(reason));

    KV_LevelEntity* const rooms[] = {find("::Hall"), find("::Store")};
    // The rooms are missing only in the saved file; they go back into the document at once.
    for (KV_LevelEntity* const room : rooms) document()->accessLevel()->remove(room);
    ASSERT_TRUE(document()->DoSave(file.c_str()));
    for (KV_LevelEntity* const room : rooms) document()->accessLevel()->add(room, true);
    EXPECT_EQ(testkit::errorOf([&] { begin(file); }), "The level has no rooms.");
}

TEST_F(WalkTest, BeginsAtTheFirstJumpPointOrInTheFirstRoom) {
    KV_LevelEntity* const points[] = {find("::Hall::Start"),
                                      find("::Store")->addNew(KV_TYPE_JUMPPOINT, "Second")};
    ASSERT_TRUE(document()->DoSave(file.c_str()));
    // Both points are there, and the first one wins. The eye is 1.6 above the floor.
    EXPECT_LT((begin(file).eye.position - M_Vector3(-2, 1.6f, -7)).length(), 0.05f);

    // Points that the game leaves out do not count, so the middle of the first room is taken, with
    // the eye at the same height.
    for (KV_LevelEntity* const point : points) point->accessGeneralProperties()->excludedFromGame = true;
    ASSERT_TRUE(document()->DoSave(file.c_str()));
    const KV_LevelEntity& first = *find("::Hall");
    const M_Vector3 eye = begin(file).eye.position;
    const M_Vector3d middle = (first.getBBoxMin() + first.getBBoxMax()) / 2.0;
    EXPECT_LT((eye - M_Vector3(float(middle.x), 1.6f, float(middle.z))).length(), 0.05f);
}

// As somebody plays the sample: to the door, through it and back.
TEST_F(WalkTest, TheDoorStopsThePlayerUntilItIsOpened) {
    Walk& walk = begin(file);
    // In front of the door, which is at z = 0. The next walk tries to get through and ends before
    // it.
    go(0, -1, 3);
    go(0, 3, 2);
    EXPECT_LT(walk.eye.position.z, 0) << "the door is closed";
    walk.use();
    // Half a second is not enough for the door to open, so the game is saved while it turns.
    go(0, 3, 0.5f);
    R_MemoryFile saved(8192);
    walk.save(saved);
    const M_Vector3 before = walk.eye.position;
    const QImage halfOpen = pictureOf(walk, &window);
    keep(halfOpen, "saved");
    go(0, 3, 3);
    EXPECT_NEAR(walk.eye.position.z, 3, 0.3f) << "the door is open";
    go(0, -1, 3);
    EXPECT_NEAR(walk.eye.position.z, -1, 0.3f) << "and stays so for those who come back";

    saved.toRead();
    walk.load(saved);
    EXPECT_EQ(walk.eye.position, before);
    // No time passes, so the door has to stand at the angle at which it was saved.
    walk.pass(0, {});
    const QImage loaded = pictureOf(walk, &window);
    keep(loaded, "loaded");
    EXPECT_LT(difference(halfOpen, loaded), 0.1);
    // That the door was moving is saved, too: nobody uses it again after the load.
    go(0, 3, 3);
    EXPECT_NEAR(walk.eye.position.z, 3, 0.3f) << "the door goes on opening";
}

// A small one stands on a larger one in the corner of the store.
TEST_F(WalkTest, CratesArePushedAndFall) {
    Walk& walk = begin(file);
    // Looks straight down from a height of 2 on a grid of 5 centimetres over the corner. The
    // shortest way to a hit belongs to the highest top: 1.4 down means a height of 0.6.
    const auto getHeight = [] {
        float least = 2;
        for (float x = -2.95f; x < -1.5f; x += 0.05f)
            for (float z = 3.5f; z < 5; z += 0.05f) {
                X_LineSegmentTestResult hit;
                X_LineSegmentTest::getInstance()->findClosestPointOfCollision(
                    &hit, {{x, 2, z}, {x, 0, z}}, X_CollisionLayers::ObjectPlayer, 0, nullptr, nullptr);
                least = std::min(least, hit.getCollisionDistance());
            }
        return 2 - least;
    };
    go(0, -1, 3);
    walk.use();
    go(0, 3, 3);
    // Both crates together reach 1. Pushed, the small one falls and the larger alone is left with
    // 0.6; loading stacks them again.
    EXPECT_NEAR(getHeight(), 1, 0.01f);
    R_MemoryFile saved(8192);
    walk.save(saved);
    go(-2.2f, 4, 3);
    EXPECT_NEAR(getHeight(), 0.6f, 0.01f);
    saved.toRead();
    walk.load(saved);
    EXPECT_NEAR(getHeight(), 1, 0.01f);
}

TEST_F(WalkTest, ASavedGameOfAnotherLevelIsRefused) {
    Walk& first = begin(file);
    go(0, -1, 3);
    first.use();
    wait(0.5f);
    R_MemoryFile saved(8192);
    first.save(saved);

    KV_MeshAnimations& animations =
        *static_cast<KV_LevelEntityMesh*>(find("::Store::Door"))->accessAnimations();
    // The saved door was under way in an animation that this level no longer has.
    for (const char* name : {"open", "close"}) animations.erase(name);
    ASSERT_TRUE(document()->DoSave(file.c_str()));
    Walk& walk = begin(file);
    // All that a save writes, as bytes, to see that a refused load has changed nothing.
    const auto stateOf = [&] {
        R_MemoryFile state(8192);
        walk.save(state);
        return std::string(reinterpret_cast<const char*>(state.getAddress()), state.getSize());
    };
    const std::string start = stateOf();
    saved.toRead();
    EXPECT_NE(testkit::errorOf([&] { walk.load(saved); }), "");
    EXPECT_EQ(stateOf(), start);
    go(0, -1, 1);
    // Time has to pass first: the cut state is that of the start, so a load that took over a part
    // of it would not show if the walk were still there.
    const std::string later = stateOf();
    // One byte short, so the end is missing while everything before it is there to be read.
    R_MemoryFile cut(start.data(), unsigned(start.size()) - 1, true);
    EXPECT_NE(testkit::errorOf([&] { walk.load(cut); }), "");
    EXPECT_EQ(stateOf(), later);
}

TEST_F(WalkTest, APlateOnTheFloorNoticesWhoeverStepsOnIt) {
    RoomBuilder builder(*document()->getDocument());
    // On the way from the start at (-2, -7) to (0, -1): that line crosses z = -2.5 at x = -0.5,
    // well within the plate.
    KV_LevelEntityMesh& plate =
        *builder.addBox(*find("::Hall"), "Plate", {-1, 0, -3}, {1, 0.1, -2}, builder.planks);
    plate.m_pTriggerProperties = std::make_unique<KV_TriggerProperties>();
    plate.m_pTriggerProperties->playerTrigger = true;
    on(plate, "T_Activate", "::Store::Door->DO_Animate(open);");
    ASSERT_TRUE(document()->DoSave(file.c_str()));
    const Walk& walk = begin(file);
    go(0, -1, 5);
    go(0, 3, 3);
    EXPECT_NEAR(walk.eye.position.z, 3, 0.3f) << "the door is open";
}

// Nobody is thrown about when an animation begins anew below him.
TEST_F(WalkTest, ATurntableCarriesThePlayerAndLeavesHimWhenItJumpsBack) {
    RoomBuilder builder(*document()->getDocument());
    KV_LevelEntityMesh& table =
        *builder.addBox(*find("::Hall"), "Table", {-1, 0, -5}, {1, 0.2, -3}, builder.planks);
    const M_Matrix3d turned = M_Matrix3d().makeRotation(M_Vector3d::unitY(), std::numbers::pi / 2);
    builder.letMove(table, "Turned", {turned, table.getPosition()}, "turn", "back");
    table.createFSM();
    table.accessFSM()->addTimer("Clock", true, 2);
    on(table, "Startup", "::Hall::Table->FSM_StartTimer(Clock);");
    on(table, "OnEndTimer(Clock)", "::Hall::Table->DO_Animate(turn);");
    ASSERT_TRUE(document()->DoSave(file.c_str()));

    Walk& walk = begin(file);
    // fly switches back and forth. While flying he can be put anywhere; the second call lets him
    // down on the table, 0.6 from its axis.
    walk.fly();
    walk.eye.position = {0.6f, 2, -4};
    walk.fly();
    float turnedBy = 0;
    // 354 steps, or 5.9 seconds: the timer ends at 2 and at 4, and its third end at 6 is not
    // reached.
    for (int i = 0; i < 60 * 5.9; ++i) {
        const Walk::Eye before = walk.eye;
        walk.pass(1 / 60.0f, {});
        // The remainder takes the short way round: from 3.1 to -3.1 is about 0.08, not 6.2.
        turnedBy += std::abs(std::remainder(walk.eye.yaw - before.yaw, 2 * std::numbers::pi_v<float>));
        // When the table jumps back by a quarter, a point 0.6 from the axis moves by about 0.85.
        // He must not go with it.
        ASSERT_LT((walk.eye.position - before.position).length(), 0.2f) << i;
    }
    EXPECT_NEAR(turnedBy, std::numbers::pi, 0.05) << "a quarter, twice";
}

TEST_F(WalkTest, FliesWalksOnWhereThereIsRoomAndBeginsAnewAfterAFall) {
    auto* const store = static_cast<KV_LevelEntityMesh*>(find("::Store"));
    const auto floor =
        std::ranges::find_if(store->m_polygons, [](const KV_Polygon& p) { return p.m_normal.y > 0.9; });
    store->deletePolygon(&*floor);
    ASSERT_TRUE(document()->DoSave(file.c_str()));
    Walk& walk = begin(file);
    const M_Vector3 start = walk.eye.position;
    const auto land = [&](const M_Vector3& from) {
        walk.eye.position = from;
        walk.fly();
        wait(1);
        return walk.eye.position;
    };
    const M_Vector3 inWall(-4, 2.5f, -4), overNothing(0, 2.5f, 3);
    walk.fly();
    // Where he cannot stand he goes on flying, so the next call of land finds him in the air
    // again; the order of these three counts.
    EXPECT_EQ(land(inWall), inWall);
    EXPECT_EQ(land(overNothing), overNothing);
    EXPECT_NEAR(land({-2, 2.5f, -4}).y, 1.6f, 0.05f);

    go(0, -1, 3);
    walk.use();
    wait(2);
    go(0, 1, 0.8f);
    // Not wait, which would make him walk back towards the store once he is at the start again.
    for (int i = 0; i < 120; ++i) walk.pass(1 / 60.0f, {}); // the store has no floor
    EXPECT_LT((walk.eye.position - start).length(), 0.05f);
}

TEST_F(WalkTest, ShowsTheLevelAsTheEditorDoes) {
    // A floor of which only a detail is seen, and a door that does not show its first frame.
    KV_Material &tiles = materialOf("::Hall", 0), &planks = materialOf("::Store::Door", 0);
    // The door shows frame 1, so the texture of the tiles; a game that ignored the number would
    // show its planks.
    const std::vector<KV_Texture*> frames = {planks.getTexture(), tiles.getTexture()};
    tiles.setBlendType(BLEND_DETAIL);
    tiles.setDetailTexture(planks.getTexture());
    planks.setDiffuseTextures(frames);
    planks.setVisibleFrame(1);
    ASSERT_TRUE(document()->DoSave(file.c_str()));
    open(file);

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
    Walk& walk = begin(file);
    walk.fly();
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
        document()->accessCamera()->setPosition(from);
        document()->accessCamera()->setAngles(pitch, yaw, 0);
        walk.eye = {M_Vector3(from), pitch, yaw,
                    float(document()->getPreferences()->getFOV() * std::numbers::pi / 180)};
        (void)picture();
        const QImage whole = picture();
        const CSize area = document()->getRenderingContext()->getArea();
        // Around the picture of four to three the editor shows more.
        const int width = std::min(area.cx, area.cy * 4 / 3), height = std::min(area.cy, area.cx * 3 / 4);
        // The middle, four to three: of 1000 by 600 this takes 800 by 600, with 100 left out on
        // each side.
        const QImage editor =
            whole.copy((area.cx - width) / 2, (area.cy - height) / 2, width, height).scaled(WIDTH, HEIGHT);
        const QImage game = pictureOf(walk, &window);
        keep(editor, (std::string(name) + "-editor").c_str());
        keep(game, (std::string(name) + "-game").c_str());
        EXPECT_LT(difference(editor, game), tolerance) << name;
    }
}

// Without lightmaps it has the light of the air around it.
TEST_F(WalkTest, LightsWhatMovesAsItsOwnRoomIs) {
    RoomBuilder builder(*document()->getDocument());
    // The hall's box holds the closet, as that of a room that bends round it does, and comes before it.
    auto& hall = static_cast<KV_LevelEntityMesh&>(*find("::Hall"));
    const Doorway doorway = {{1, 0, -6}, M_Vector3d::unitZ()};
    KV_LevelEntityMesh& closet = *builder.addRoom("Closet", {1, 0, -7.5}, {3.5, 3, -4.5}, {doorway});
    builder.connect(closet, hall, doorway);
    document()->accessLevel()->remove(&hall);
    // The order is all that changes: a search for the first box that holds a crate would give the
    // hall for the one in the closet.
    document()->accessLevel()->add(&hall, true);
    // One channel for each room, so the colour of a crate tells whose light it has.
    lightUp(hall, {0, 0, 120});
    lightUp(closet, {120, 0, 0});
    const struct {
        const char* name;
        bool inCloset;
        M_Vector3d low, size;
    } crates[] = {{"hall", false, {-2, 1, -4}, {0.5, 0.5, 0.5}},
                  {"closet", true, {2, 1, -7}, {0.5, 0.5, 0.5}},
                  {"wall", false, {0.9, 1, -7}, {0.08, 0.5, 0.5}}}; // of the closet, seen from the hall
    for (const auto& [name, inCloset, low, size] : crates) {
        KV_LevelEntityMesh& crate =
            *builder.addBox(inCloset ? closet : hall, name, low, low + size, builder.planks);
        builder.letMove(crate, "Up", {{}, crate.getPosition() + M_Vector3d(0, 1, 0)}, "up", "down");
        crate.m_meshProperties.useLightmaps = false;
    }
    ASSERT_TRUE(document()->DoSave(file.c_str()));

    Walk& walk = begin(file);
    walk.fly();
    for (const auto& [name, inCloset, low, size] : crates) {
        // In front of the middle of the crate and looking against z, so that the pixel in the
        // middle of the picture shows it.
        walk.eye.position = M_Vector3(low + size / 2.0) + M_Vector3(0, 0, 1.25f);
        walk.eye.yaw = std::numbers::pi_v<float>;
        const QImage picture = pictureOf(walk, &window);
        keep(picture, (std::string("crate-") + name).c_str());
        const QColor color = picture.pixelColor(WIDTH / 2, HEIGHT / 2);
        EXPECT_GT(inCloset ? color.red() : color.blue(), 30) << name;
        EXPECT_EQ(inCloset ? color.blue() : color.red(), 0) << name;
    }
}

TEST_F(WalkTest, LightsSmokeAsItsRoomIs) {
    lightUp(*find("::Hall"), {0, 0, 120});
    ASSERT_TRUE(document()->DoSave(file.c_str()));
    PSE_Configuration smoke;
    CFile stored(testkit::source("samples/effects/smoke.pse"), CFile::modeRead);
    CArchive archive(&stored, CArchive::load);
    smoke.load(archive, true, nullptr);
    // The stored effect gets the flag here and is written anew as a runtime set, so that show
    // loads the lit one from a file.
    smoke.particles.front()->flags |= PS_Lit;
    R_MemoryFile set(8192);
    smoke.writeRuntimeSet(set);
    const std::string lit = folder / "lit.rps";
    ASSERT_TRUE(set.save(lit.c_str()));

    Walk& walk = begin(file);
    EXPECT_EQ(walk.show({lit}), "");
    for (int i = 0; i < 90; ++i) walk.pass(1 / 30.0f, {});
    const QImage picture = pictureOf(walk, &window);
    keep(picture, "smoke");
    int blue = 0; // left of the guard, who is so, too
    for (int y = 0; y < HEIGHT; ++y)
        for (int x = 0; x < WIDTH * 3 / 4; ++x) {
            const QColor color = picture.pixelColor(x, y);
            // Counts pixels that are clearly more blue than red; grey ones do not count.
            blue += color.blue() > color.red() + 10;
        }
    EXPECT_GT(blue, 1000);
}

TEST_F(WalkTest, ShowsWhatArtistsMade) {
    Walk& walk = begin(file);
    const QImage before = pictureOf(walk, &window);
    const std::string broken = folder / "broken.rps", missing = folder / "missing.qm2";
    std::ofstream(broken) << "no effect";
    // A model that can be read but has nothing to show; the .qm names it without a folder, as it
    // lies beside it.
    R_MemoryFile bone(1000);
    bone << QM2::MeshChunk();
    ASSERT_TRUE(bone.save((folder / "bone.qm2").c_str()));
    const std::string bones = folder / "bones.qm";
    std::ofstream(bones) << "[bones] { [geometry] exportdata = \"bone.qm2\"; }";
    // Good and bad ones are mixed: what cannot be shown gets a line of its own, and the others
    // must appear all the same, which the pictures below prove.
    EXPECT_THAT(walk.show({broken, testkit::source("samples/effects/fire.pse"), missing,
                           testkit::source("samples/models/figure.qm"), bones}),
                testing::AllOf(testing::StartsWith(broken + " cannot be shown: "),
                               testing::HasSubstr("\n" + missing + " cannot be shown: "),
                               testing::HasSubstr("none of its meshes has a surface")));
    const auto later = [&](const char* name) {
        for (int i = 0; i < 45; ++i) walk.pass(1 / 30.0f, {});
        const QImage picture = pictureOf(walk, &window);
        keep(picture, name);
        return picture;
    };
    const QImage first = later("shown"), second = later("shown-later");
    EXPECT_GT(difference(before, first), 1);
    // The fire moves by itself, so 1.5 seconds later the picture differs again.
    EXPECT_GT(difference(first, second), 0.3);
}
