/*
 * Exports small scenes and checks the keys, lights, cameras and helpers that arrive in the model.
 * A test adds nodes whose places are functions of time, sets options directly or through an
 * additional configuration file, and reads the result back with exported(). There, frames() tells
 * which keys were kept and at() what the engine's own playback makes of them. Scene times are
 * ticks, 160 to a frame, while keys count frames.
 */
#include "maxplugins/qmexport/tests/ExportedScene.h"
#include "models/qm2/KeyframeAnimation.h"

#include <gmock/gmock.h>

#include <cmath>
#include <numbers>

using namespace max;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

struct AnimationTest : ExportedScene {
    // Nodes are exported over the range of the scene, unless a test switches this off to use their
    // own.
    AnimationTest() { settings.useGlobalRange = 1; }

    // The function gets frames, not ticks, and moves the node along x, an axis that the change to
    // the engine's axes leaves alone.
    INode& moving(const char* name, std::function<double(double frame)> x) {
        INode& node = add(name, nothing());
        node.transform = [x = std::move(x)](TimeValue t) { return Matrix3({}, {x(t / 160.0), 0, 0}); };
        return node;
    }
    static std::vector<unsigned> frames(const QM2::KeyframeAnimationChunk& animation) {
        std::vector<unsigned> result;
        for (const QM2::TransformKey& key : animation.transformKeys) result.push_back(key.frame);
        return result;
    }
    // As the engine plays it.
    static double at(const QM2::KeyframeAnimationChunk& animation, unsigned frame) {
        M_Matrix4x3 place;
        // Playback also answers for frames without a key, which the list of keys alone could not
        // show.
        QM2::QM_KeyframeAnimation(animation, false).animateFrame(place, float(frame));
        return place.translation.x;
    }
};

TEST_F(AnimationTest, KeepsTheKeysThatAreNeeded) {
    // Both ends count, so frames 0 to 20 make the 21 expected below.
    scene.animRange = {0, 20 * 160};
    moving("Still", [](double) { return 3; });
    moving("Straight", [](double frame) { return frame; });
    moving("Jump", [](double frame) { return frame < 10 ? 0 : 5; });
    moving("Corner", [](double frame) { return std::min(frame, 10.0); });
    moving("Back", [](double frame) { return std::abs(frame - 10); });
    const Model model = exported();
    EXPECT_THAT(frames(model.animation("Still")), ElementsAre(0));
    // Everything between the ends of a straight line can be blended from them.
    EXPECT_THAT(frames(model.animation("Straight")), ElementsAre(0, 20));
    // Frame 9 holds the last 0 and frame 10 the first 5. Without the key at 9 the jump would
    // become a slope from 0 on. After 10 nothing changes, so the end needs no key.
    EXPECT_THAT(frames(model.animation("Jump")), ElementsAre(0, 9, 10));
    // The last key holds from there on, so the flat part needs none of its own.
    EXPECT_THAT(frames(model.animation("Corner")), ElementsAre(0, 10));
    // The way goes from 10 down to 0 and up to 10 again, so the turning point must stay.
    EXPECT_THAT(frames(model.animation("Back")), ElementsAre(0, 10, 20));
    EXPECT_EQ(model.animation("Still").totalFrames, 21);
    EXPECT_EQ(model.animation("Still").header.frameRate, 30);
}

// The game numbers keys with 16 bits.
TEST_F(AnimationTest, EndsBeforeTheGameLosesCount) {
    scene.animRange = {0, 40000 * 160};
    moving("Still", [](double) { return 3; });
    // Changes at 32767, the highest number that a signed 16-bit value holds.
    moving("Early", [](double frame) { return frame < 32767 ? 0 : 5; });
    const Model model = exported();
    EXPECT_THAT(frames(model.animation("Early")), ElementsAre(0, 32766, 32767));
    // The length is not cut: it counts all frames from 0 to 40000, though the last key lies far
    // before.
    EXPECT_EQ(model.animation("Early").totalFrames, 40001);
    // Moves up to the end and so needs a key at 40000, which refuses the whole export.
    moving("Door", [](double frame) { return frame; });
    EXPECT_EQ(exportTo(), 0);
    EXPECT_THAT(messages,
                HasSubstr("ERROR: The animation of \"Door\" is too long: it changes up to frame 40000"));
}

TEST_F(AnimationTest, StaysWithinTheTolerance) {
    scene.animRange = {0, 999 * 160};
    // About four fifths of one wave in 1000 frames, curved nearly everywhere, so that straight
    // pieces can only come near it.
    const auto wave = [](double frame) { return std::sin(frame * 0.005) * 5; };
    moving("Wave", wave);
    const Model model = exported();
    const QM2::KeyframeAnimationChunk& animation = model.animation("Wave");
    // Every frame is compared, above all those between keys, where the error arises.
    for (unsigned frame = 0; frame < 1000; ++frame)
        ASSERT_NEAR(at(animation, frame), wave(frame), 0.0011) << frame;
    // Without this, keeping all 1000 keys would pass as well.
    EXPECT_LT(animation.transformKeys.size(), 300);
}

// What is left out comes back between the other keys, however the engine blends them.
TEST_F(AnimationTest, TheEngineShowsWhatWasLeftOut) {
    using QM2::Interpolation;
    double growth = 0; // a frame
    // Turns by a tenth of a radian each frame, 4 radians in all. growth is captured by reference,
    // so each round below changes the same node; at 0.01 the wheel ends 1.4 times as large.
    add("Wheel", nothing()).transform = [&](TimeValue t) {
        return Matrix3(RotateXMatrix(t / 1600.0).rotation * (1 + growth * t / 160), {});
    };
    scene.animRange = {0, 40 * 160};
    for (const auto& [interpolation, maintainScaling] : {std::pair(Interpolation::Linear, 0),
                                                         {Interpolation::Normalized, 0},
                                                         {Interpolation::Normalized, 1},
                                                         {Interpolation::Orthonormalized, 0},
                                                         {Interpolation::Orthonormalized, 1}}) {
        // Tells the rounds apart in a failure: the last digit is the scaling, the rest the
        // interpolation.
        SCOPED_TRACE(int(interpolation) * 10 + maintainScaling);
        settings.interpolation = interpolation;
        settings.maintainScaling = maintainScaling;
        // The wheel grows only in the rounds that maintain scaling; in the others its axes keep
        // the length 1.
        growth = maintainScaling ? 0.01 : 0;
        settings.rotationDelta = -1; // all differ by more
        const QM2::KeyframeAnimationChunk whole = exported().animation("Wheel");
        // No difference is below a negative tolerance, so frames 0 to 40 all keep their key and
        // serve as the exact places.
        ASSERT_EQ(whole.transformKeys.size(), 41);
        settings.rotationDelta = 0.01f;
        const QM2::KeyframeAnimationChunk reduced = exported().animation("Wheel");
        EXPECT_LT(reduced.transformKeys.size(), 20);
        const QM2::QM_KeyframeAnimation played(reduced, false);
        // Goes over all 41 frames, including those that the reduced animation has no key for. The
        // bound is the tolerance of 0.01 with a little room for rounding.
        for (const QM2::TransformKey& key : whole.transformKeys) {
            M_Matrix4x3 place;
            played.animateFrame(place, float(key.frame));
            for (int row = 0; row < 3; ++row)
                ASSERT_LT((place[row] - key.value[row]).maxNorm(), 0.0101f) << key.frame;
        }
    }
}

// Skeletons made in centimetres stand under a scaling of a hundredth.
TEST_F(AnimationTest, SmallBonesTurnAsSmoothlyAsOthers) {
    const auto wheel = [this](const char* name, double size) {
        add(name, nothing()).transform = [size](TimeValue t) {
            return Matrix3(RotateXMatrix(double(t) / 1600).rotation * size, {});
        };
    };
    wheel("Wheel", 1);
    // A power of two, so the smaller values are the larger ones without a rounding difference, and
    // the keys can be compared for equality.
    wheel("Small", 1 / 128.0);
    const Model model = exported();
    // Makes sure that there is a turn to compare: two animations of one key each would be equal
    // too.
    EXPECT_GT(model.animation("Wheel").transformKeys.size(), 5);
    // With a fixed tolerance the small axes would err 128 times less and get by with fewer keys.
    EXPECT_EQ(frames(model.animation("Small")), frames(model.animation("Wheel")));
}

TEST_F(AnimationTest, LoopsCountFromTheFirstFrame) {
    moving("Node", [](double frame) { return frame; });
    scene.animRange = {0, 10 * 160};
    // The stream is a temporary and closes at the end of the statement, so the file is complete
    // before the export reads it.
    std::ofstream(folder / "QMExportAdditional.cfg")
        << "[animation] loop = 1; loopToFrame = 4; startFrame = 2; endFrame = 8;";
    const Model model = exported();
    // Frames 2 to 8 are seven, and they are counted from 0 again. Frame 4 of the scene is
    // therefore frame 2 of the loop, and the first place is that of scene frame 2.
    EXPECT_EQ(model.animation("Node").totalFrames, 7);
    EXPECT_EQ(model.animation("Node").loopToFrame, 2);
    EXPECT_EQ(at(model.animation("Node"), 0), 2);
    EXPECT_EQ(model.animation("Node").transformKeys.back().value.translation.x, 8);
    EXPECT_TRUE(model.animation("Node").header.looping);
    EXPECT_EQ(GetFrameRate(), 30);
}

// The engine leads a loop from its end to the first key from there on.
TEST_F(AnimationTest, ALoopHasAKeyWhereItGoesOn) {
    moving("Straight", [](double frame) { return frame; });
    moving("Waiting", [](double frame) { return std::max(frame, 8.0); });
    moving("Still", [](double) { return 3; });
    std::ofstream(folder / "QMExportAdditional.cfg")
        << "[animation] loop = 1; loopInterpolation = 1; loopToFrame = 4; startFrame = 0; endFrame = 10;";
    const Model model = exported();
    // The line alone would need 0 and 10; the key at 4 is there for the loop.
    EXPECT_THAT(frames(model.animation("Straight")), ElementsAre(0, 4, 10));
    // Stands at 8 until frame 8 and then moves, so 0, 8 and 10 are needed anyway, and 4 is added.
    EXPECT_THAT(frames(model.animation("Waiting")), ElementsAre(0, 4, 8, 10));
    // What stands still gets no extra key, since its only one serves the whole loop.
    EXPECT_THAT(frames(model.animation("Still")), ElementsAre(0));
}

TEST_F(AnimationTest, NodesMoveWithinTheirOwnRange) {
    scene.animRange = {0, 100 * 160};
    INode& node = moving("Node", [](double frame) { return frame; });
    node.timeRange = {20 * 160, 40 * 160};
    moving("Late", [](double frame) { return frame; }).timeRange = {200 * 160, 300 * 160};
    Model model = exported();
    // In the scene's range the node waits at its place of frame 20, moves until 40 and stays
    // there.
    EXPECT_THAT(frames(model.animation("Node")), ElementsAre(0, 20, 40));
    EXPECT_EQ(at(model.animation("Node"), 0), 20);
    EXPECT_EQ(at(model.animation("Node"), 100), 40);
    settings.useGlobalRange = 0;
    settings.dumpInfo = 1;
    model = exported();
    // With its own range the animation has frames 20 to 40 only, counted from 0.
    EXPECT_EQ(model.animation("Node").totalFrames, 21);
    EXPECT_THAT(frames(model.animation("Node")), ElementsAre(0, 20));
    // Its range begins at frame 200, after the scene ends at 100. One frame remains, at tick
    // 32000, which is 200 * 160.
    EXPECT_EQ(model.animation("Late").totalFrames, 1);
    EXPECT_EQ(at(model.animation("Late"), 0), 200);
    EXPECT_THAT(messages,
                HasSubstr("WARNING: Object \"Late\" animation range out of given bounds(32000, 48000; given "
                          "animation range 0, 16000). Used range 32000, 32000."));
}

// In a hierarchy a node moves within the next one above it that is exported and no group.
TEST_F(AnimationTest, PlacesHangOnTheExportedParent) {
    // One unit up in the scene, for each of the three nodes below Parent.
    const auto up = [](TimeValue) { return Matrix3({}, {0, 0, 1}); };
    INode& parent = moving("Parent", [](double) { return 100; });
    INode& group = add("Group", new HelperObject, &parent);
    group.isGroupHead = true;
    group.transform = up;
    INode& hidden = add("Hidden", nothing(), &group);
    hidden.isHidden = true;
    hidden.transform = up;
    add("Child", nothing(), &hidden).transform = up;
    // Exports anew at every call, so it follows the settings as they change. Child is the last
    // mesh of the walk.
    const auto child = [this] { return exported().meshes.back().node; };
    EXPECT_EQ(child().parentName, "Parent");
    EXPECT_TRUE(child().hasParent);
    // Group and Hidden are passed over, but their steps are kept: the three add up to 3, and z is
    // mirrored. The 100 of Parent drops out, as the place is relative to it.
    EXPECT_EQ(child().transform.translation, M_Vector3(0, 0, -3));
    settings.retainHierarchies = 0;
    EXPECT_EQ(child().parentName, "Parent");
    // Without hierarchies the name stays as information, while the place is that in the world.
    EXPECT_FALSE(child().hasParent);
    EXPECT_NEAR(child().transform.translation.x, 100, 1e-5);
    EXPECT_NEAR(child().transform.translation.y, 3, 1e-5); // y is up
}

TEST_F(AnimationTest, VisibilityIsTheNodesOwnWhereItInherits) {
    INode& parent = moving("Parent", [](double) { return 0; });
    // Tick 800 is frame 5. As with a jump of places, frame 4 keeps the old value and frame 5 takes
    // the new one.
    parent.visibility = [](TimeValue t) { return t < 800 ? 1.0f : 0.5f; };
    INode& child = add("Child", nothing(), &parent);
    child.visibility = [](TimeValue) { return 0.25f; };
    const Model model = exported();
    EXPECT_EQ(model.animation("Parent").visibilityKeys,
              (QM2::Vector<QM2::FloatKey>{{0, 1}, {4, 1}, {5, 0.5f}}));
    // The parent's value is not multiplied in: that would give 0.125 from frame 5 on and more
    // keys.
    EXPECT_EQ(model.animation("Child").visibilityKeys, (QM2::Vector<QM2::FloatKey>{{0, 0.25f}}));
}

// ---- lights, cameras and the rest

TEST_F(AnimationTest, LightsBecomeTheEnginesKinds) {
    const auto light = [this](const char* name, int type, float intensity) -> INode& {
        return add(name, new LightObject([=](TimeValue t) {
                       LightState state;
                       state.type = type;
                       state.color = {1, 0.5f, 0};
                       // Grows evenly to twice the intensity at tick 1600, which is frame 10, so
                       // two keys are enough.
                       state.intens = intensity * (1 + float(t) / 1600);
                       state.hotsize = 90, state.fallsize = 180;
                       state.attenStart = 10, state.attenEnd = 20;
                       return state;
                   }));
    };
    light("Omni", OMNI_LGT, 1);
    light("Sun", DIR_LIGHT, -2);
    light("Spot", FSPOT_LIGHT, 1).timeRange = {99 * 160, 100 * 160};
    light("Target", TSPOT_LIGHT, 1);
    light("Strange", 7, 1);
    // Halves lengths: the attenuation start of 10 arrives as 5, while colours and angles stay.
    settings.rescale = 1, settings.rescaleValue = 0.5f;
    settings.useGlobalRange = 0;
    const Model model = exported();
    EXPECT_THAT(messages, HasSubstr("Re-scaled by 0.5")) << "it may be left from another scene";
    ASSERT_EQ(model.pointLights.size(), 1);
    EXPECT_EQ(model.pointLights[0].color, G_FColor(255, 127.5f, 0));
    EXPECT_EQ(model.pointLights[0].attenuationStart, 5);
    ASSERT_EQ(model.directionalLights.size(), 1);
    // The sign of the intensity goes into the colour, and the multiplier keeps its size.
    EXPECT_EQ(model.directionalLights[0].color, G_FColor(-255, -127.5f, 0));
    EXPECT_EQ(model.directionalLights[0].multiplier, 2);
    // Free and targeted spots become the same kind. The light of type 7 appears in none of the
    // lists.
    ASSERT_EQ(model.spotLights.size(), 2);
    // The 180 degrees of the fall-off, in radians.
    EXPECT_NEAR(model.spotLights[0].fallOffAngle, std::numbers::pi, 1e-6);

    ASSERT_EQ(model.pointLightAnimations.size(), 1);
    EXPECT_EQ(model.pointLightAnimations[0].brightnessKeys, (QM2::Vector<QM2::FloatKey>{{0, 1}, {10, 2}}));
    // This is the attenuation start of 10, halved, and not the hot spot angle of 90. It does not
    // change, so one key is enough.
    EXPECT_EQ(model.pointLightAnimations[0].hotSpotKeys, (QM2::Vector<QM2::FloatKey>{{0, 5}}));
    ASSERT_EQ(model.spotLightAnimations.size(), 2);
    EXPECT_EQ(model.spotLightAnimations[0].brightnessKeys.size(),
              1); // its own time is over before the scene's
    EXPECT_EQ(model.directionalLightAnimations.size(), 1);
    // Each light's animation follows the node's own.
    const auto first = std::ranges::find(model.chunks, unsigned(QM2::KeyframeAnimationId));
    EXPECT_EQ(first[1], QM2::PointLightAnimationId);
}

TEST_F(AnimationTest, CamerasHelpersAndColours) {
    const auto camera = [this](const char* name, float hither) {
        add(name,
            new CameraObject([=](TimeValue) { return CameraState{.fov = 1, .hither = hither, .yon = 100}; }));
    };
    // One camera lies below the smallest near plane and one exactly on it: the first is raised
    // with a message, the second stays without one.
    camera("Near", 0.0005f);
    camera("Right", 0.001f);
    add("Mark", new HelperObject);
    scene.ambient = {0.5f, 0, 1};
    settings.environment = settings.dumpInfo = 1;
    const Model model = exported();
    ASSERT_EQ(model.cameras.size(), 2);
    EXPECT_EQ(model.cameras[0].nearClipping, 0.001f);
    EXPECT_EQ(model.cameras[1].farClipping, 100);
    EXPECT_THAT(messages,
                HasSubstr("INFO: Camera \"Near\" had front plane set to 0.0005. It was changed to 0.0010"));
    EXPECT_THAT(messages, testing::Not(HasSubstr("Right")));
    EXPECT_EQ(model.helpers.at(0).text, "Dummy");
    // Half of 255 is 127.5 and is cut to 127, as this colour holds whole numbers; those of the
    // lights above keep the fraction.
    EXPECT_EQ(model.environments.at(0).ambient, G_Color(127, 0, 255));
}

} // namespace
