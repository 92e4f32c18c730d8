/*
 * Checks which value a track gives for a frame, and how keyframe and light animations put such
 * values on a matrix or a light. Small helpers build tracks and records whose results can be
 * worked out by hand, and the tests hand these straight to the engine's classes; one test goes
 * through files on disk instead. The records play at 10 frames per second, so 0.5 seconds means
 * frame 5. Random input comes from a fixed seed, so a failure can be repeated.
 */
#include "models/qm2/KeyframeAnimation.h"
#include "models/qm2/LightAnimation.h"
#include "models/qm2/tests/Files.h"
#include "outside/enginecore/scene/SpotLight.h"

#include <cmath>
#include <random>

using namespace qm2test;
using testkit::errorOf;

namespace {

// A track whose values are the frames of its keys, but for the last one.
LinearlyOptimizedContainer<float> track(bool looping, bool wrapToLoop, unsigned loopToFrame,
                                        unsigned frameCount,
                                        std::initializer_list<FloatKey> keys = {{0, 0}, {4, 4}, {9, 90}}) {
    QM_KeyTimes times;
    times.looping = looping;
    times.wrapToLoop = wrapToLoop;
    times.loopToFrame = loopToFrame;
    // One more than the last frame: with 10, a key on frame 9 stands at the very end.
    times.frameCount = frameCount;
    return {times, Vector<FloatKey>(keys)};
}

TEST(Tracks, FindTheirWayThroughLoopsAndEnds) {
    // The second track jumps from frame 9 to frame 4 and so repeats every 5 frames. The third
    // takes one more frame to blend from its last key back to frame 4, and repeats every 6.
    const auto once = track(false, false, 10, 10), loop = track(true, false, 4, 10),
               round = track(true, true, 4, 10);
    // With one frame or none there is no length to loop over, yet the single key's value must come
    // out.
    const auto one = track(true, true, 0, 1, {{0, 7}}), none = track(true, false, 0, 0, {{0, 7}});
    // Two keys on frame 3 make a jump: just before it the value nears 2, and on frame 3 it is 5,
    // that of the later key.
    const auto twice = track(false, false, 10, 10, {{0, 1}, {3, 2}, {3, 5}, {9, 6}});
    // Frame 13 of the loop is 13 - 5 = 8, four fifths of the way from 4 to 90, hence 4 + 86 * 0.8
    // = 72.8; frame -1 has to give the same. Frame 9.5 of the wrapping track is halfway from 90
    // back to 4, which is 47, and its frame 16 is 16 - 2 * 6 = 4. Not-a-number gives the first
    // key.
    const struct {
        const LinearlyOptimizedContainer<float>& track;
        float frame, value;
    } cases[] = {{once, 0, 0},   {once, 2, 2},     {once, 4, 4},
                 {once, 9, 90},  {once, 1000, 90}, {loop, 3, 3},
                 {loop, 9, 4},   {loop, 14, 4},    {loop, 13, loop.keyValues[1] + 86 * 0.8f},
                 {round, 9, 90}, {round, 9.5, 47}, {round, 10, 4},
                 {round, 16, 4}, {one, 0, 7},      {one, 55, 7},
                 {one, -3, 7},   {none, 12, 7},    {twice, 2.9999f, 1.99997f},
                 {twice, 3, 5},  {once, NAN, 0},   {loop, -1, 72.8f}};
    for (const auto& [track, frame, value] : cases) {
        int hint = 0;
        EXPECT_NEAR(track.at(frame, hint), value, 1e-3f) << frame << " of case " << &track - &once;
    }
}

TEST(Tracks, GiveTheSameWhereverTheyWereBefore) {
    std::mt19937 random(5);
    for (int round = 0; round < 200; ++round) {
        Vector<FloatKey> keys(1 + random() % 8);
        for (FloatKey& key : keys) key = {unsigned(random() % 40), float(random() % 100)};
        // Damaged files have them in any order; then any value will do.
        const bool sorted = round % 2;
        if (sorted) std::ranges::sort(keys, {}, &FloatKey::frame);
        QM_KeyTimes times;
        times.looping = random() % 2;
        times.wrapToLoop = random() % 2;
        // Drawn without regard to the keys or to each other, so a loop may start behind the end
        // and a track may have no frames.
        times.loopToFrame = random() % 50;
        times.frameCount = random() % 50;
        const LinearlyOptimizedContainer<float> track(times, keys);
        // Carried along from one lookup to the next, while the other hint starts at 0 each time.
        // With sorted keys both must lead to the same value.
        int hint = 0;
        for (int i = 0; i < 50; ++i) {
            // From about -28.6 to 114.1, so also before the start and far past the end. The
            // remainder becomes an int first, as an unsigned number would wrap when 200 is taken
            // off.
            const float frame = float(int(random() % 1000) - 200) / 7;
            int fresh = 0;
            const float value = track.at(frame, hint);
            ASSERT_GE(hint, 0);
            // Unsorted keys have their value compared with itself, which fails just for
            // not-a-number.
            ASSERT_EQ(value, sorted ? track.at(frame, fresh) : value) << frame;
        }
    }
}

// Puts the places on frames 0, 10, 20 and so on, without looping. It needs at least one place,
// since the length is taken from the last key.
KeyframeAnimationChunk record(std::initializer_list<M_Matrix4x3> places) {
    KeyframeAnimationChunk record;
    record.header = {"Arm", 10, false};
    for (const M_Matrix4x3& place : places)
        record.transformKeys.push_back({unsigned(record.transformKeys.size()) * 10, place});
    record.totalFrames = record.transformKeys.back().frame + 1;
    return record;
}

void expectNear(const M_Matrix4x3& matrix, const M_Matrix4x3& expected) {
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 3; ++column)
            EXPECT_NEAR(matrix[row][column], expected[row][column], 1e-5f) << row << ", " << column;
}

TEST(KeyframeAnimations, BlendBetweenTheirKeys) {
    KeyframeAnimationChunk chunk = record({at(1, 2, 3), turned(90, {3, 2, 1})});
    M_Matrix4x3 place;
    QM_KeyframeAnimation(chunk, false).animate(place, 0.5f);
    // Rows are averaged as they are: (1, 0, 0) and (0, 1, 0) give (0.5, 0.5, 0), which is shorter
    // than 1.
    expectNear(place, {{0.5f, 0.5f, 0, -0.5f, 0.5f, 0, 0, 0, 1}, {2, 2, 2}});
    // The averaged rows are still perpendicular, so both modes merely stretch them to length 1 and
    // agree.
    for (const auto mode : {Interpolation::Normalized, Interpolation::Orthonormalized}) {
        chunk.interpolation = mode;
        QM_KeyframeAnimation(chunk, false).animate(place, 0.5f);
        expectNear(place, turned(45, {2, 2, 2}));
    }
    // This is frame 770, long after the last key on frame 10, whose place is held.
    QM_KeyframeAnimation(chunk, false).animate(place, 77);
    expectNear(place, turned(90, {3, 2, 1}));

    // Scale and mirrors come through as they are.
    M_Matrix4x3 large, mirrored;
    large.rotation = large.rotation * 4;
    mirrored.rotation[0].x = -1;
    // A new record is back at linear blending, which leaves the length of the rows alone.
    chunk = record({large, mirrored});
    QM_KeyframeAnimation(chunk, false).animateFrame(place, 0);
    expectNear(place, large);
    QM_KeyframeAnimation(record({mirrored}), false).animateFrame(place, 0);
    expectNear(place, mirrored);

    // Kept scale is that of the keys, also where two of them fall on one frame.
    chunk = record({large, {}});
    chunk.interpolation = Interpolation::Normalized;
    chunk.keepScale = true;
    QM_KeyframeAnimation(chunk, false).animateFrame(place, 5);
    // Halfway from scale 4 to scale 1: 4 + (1 - 4) * 0.5 = 2.5.
    EXPECT_NEAR(place.rotation[1].y, 2.5f, 1e-5f);
    // Both keys now stand on frame 0, with no frames between them to divide by.
    chunk.transformKeys[1].frame = 0;
    QM_KeyframeAnimation(chunk, false).animateFrame(place, 0);
    EXPECT_TRUE(std::isfinite(place.rotation[0].x));
}

TEST(KeyframeAnimations, ShareTheirKeysAndTellWhetherTheirMeshIsSeen) {
    KeyframeAnimationChunk chunk = record({at(1, 2, 3)});
    chunk.visibilityKeys = {{0, 1}, {5, 0}};
    chunk.totalFrames = 6;
    // Made with new because its last release() deletes it. The copy must then keep the shared keys
    // alive alone.
    auto* const first = new QM_KeyframeAnimation(chunk, true);
    const QM_KeyframeAnimation copy(*first);
    EXPECT_EQ(copy.getDataReferenceCount(), 2);
    first->increaseObjectReferenceCount();
    first->release();
    EXPECT_EQ(first->getObjectReferenceCount(), 1);
    first->release();
    EXPECT_EQ(copy.getDataReferenceCount(), 1);
    EXPECT_EQ(copy.getVisibilityFrame(0), 1);
    EXPECT_EQ(copy.getVisibilityFrame(5), 0);
    // With false as the second argument the visibility keys are passed over, and the mesh stays
    // visible.
    EXPECT_EQ(QM_KeyframeAnimation(chunk, false).getVisibilityFrame(5), 1);
}

TEST_F(Files, HoldOneKeyframeAnimationOrAreRefused) {
    const KeyframeAnimationChunk animation = record({at(1, 2, 3)});
    save("one.qm2", animation);
    save("two.qm2", animation, animation);
    // The animation in here is a good one; the helper beside it is what gets the file refused.
    save("other.qm2", HelperChunk(), animation);
    save("none.qm2");
    EXPECT_EQ(QM_KeyframeAnimation("one.qm2").getAnimationTargetName(), "Arm");
    const auto failure = [](const char* name) {
        return errorOf([&] { QM_KeyframeAnimation animation(name); });
    };
    EXPECT_EQ(failure("none.qm2"), "QM2: File \"none.qm2\" did not have a valid keyframe animation chunk");
    for (const char* name : {"two.qm2", "other.qm2"})
        EXPECT_THAT(failure(name), testing::EndsWith("had more than one or other than animation chunks"));
}

TEST(LightAnimations, SetWhatTheyHaveKeysFor) {
    SpotLightAnimationChunk chunk;
    chunk.header = {"Lamp", 10, false};
    chunk.totalFrames = 11;
    chunk.colorKeys = {{0, {100, 0, 0}}, {10, {0, 100, 0}}};
    chunk.brightnessKeys = {{0, 2}};
    chunk.fallOffAngleKeys = {{0, 1}, {10, 2}};
    QM_SpotLightAnimation animation(chunk);
    const QM_SpotLightAnimation copy = animation;
    animation.destruct();

    P_SpotLight light;
    light.setFalloffRange(7);
    copy.animate(&light, 0.5f);
    // Frame 5 is halfway between the colours, (50, 50, 0, 255), and the brightness of 2 multiplies
    // alpha as well.
    EXPECT_EQ(light.getColor(), G_FColor(100, 100, 0, 510));
    EXPECT_EQ(light.getFalloffAngle(), 1.5f);
    // There are no keys for the range, so the light keeps the one it had.
    EXPECT_EQ(light.getFalloffRange(), 7);
    animation.animate(&light, 0); // there is nothing to play
    // Playing frame 0 would have set 1, so 1.5 shows that the light was left alone.
    EXPECT_EQ(light.getFalloffAngle(), 1.5f);
}

} // namespace
