/*
 * Finds the keys around a frame when the quick test in find fails, as after a jump, at a loop or
 * at the end. A frame is first wrapped into the track, then looked up from the hint, which is left
 * at the new place.
 */
#include "models/qm2/LinearlyOptimizedContainer.h"

#include <cmath>

namespace QM2 {

// The remainder, from 0 up to the divisor whatever the sign.
static float positiveRemainder(float value, float divisor) {
    const float remainder = std::fmod(std::abs(value), divisor);
    return value >= 0 || remainder == 0 ? remainder : divisor - remainder;
}

float QM_KeyTimes::wrap(float frame) const {
    if (frameCount < 2 || !std::isfinite(frame)) return 0;
    // The way back to the start takes one frame more. With 11 frames looping to 2, frame 11 gives
    // 2 and frame 12 gives 3.
    const float end = float(looping && wrapToLoop ? frameCount : frameCount - 1), start = float(loopToFrame);
    // Frames before 0 wrap over the whole track, not just the looped part: -1 with an end of 11
    // gives 10.
    if (frame < 0) return positiveRemainder(frame, end);
    if (frame < end) return frame;
    return start < end ? start + positiveRemainder(frame - start, end - start) : start;
}

QM_KeyTimes::Place QM_KeyTimes::search(float frame, int& hint) const {
    const unsigned last = unsigned(keyFrames.size()) - 1;
    const float lastFrame = float(frameCount) - 1;
    // A lone key, or a track that has played once, holds the last key.
    if (last == 0 || (!looping && frame >= lastFrame)) {
        hint = int(last);
        return {last, last, 0};
    }

    const float wrapped = wrap(frame);
    const int whole = int(std::min(wrapped, 1e9f)); // no key is that late
    if (whole >= lastFrame && wrapToLoop) {
        // Blends from the last key to the first one at or after the loop-to frame. With keys at 0,
        // 4 and 10, 11 frames and a loop to 2, frame 10.25 goes a quarter of the way from key 10
        // to key 4.
        const auto loopTo = std::lower_bound(keyFrames.begin(), keyFrames.end() - 1, int(loopToFrame));
        hint = int(loopTo - keyFrames.begin());
        return {last, unsigned(hint), wrapped - std::floor(wrapped)};
    }

    // The first key behind the frame.
    unsigned next = std::min(unsigned(hint), last);
    // The hint lies too far ahead, as after a jump back, so search anew; otherwise walking on is
    // enough.
    if (next && keyFrames[next - 1] > whole)
        next = unsigned(std::upper_bound(keyFrames.begin(), keyFrames.end() - 1, whole) - keyFrames.begin());
    while (next < last && keyFrames[next] <= whole) ++next;
    hint = int(next);

    const unsigned previous = next ? next - 1 : 0;
    if (wrapped > keyFrames[next]) return {next, next, 0};
    const float from = keyFrames[previous], to = keyFrames[next];
    // Keys at 10 and 20 give 0.4 for frame 14. Two keys on one frame, or a frame before the first
    // key, give 0 and no division by zero.
    return {previous, next, from < to && wrapped > from ? (wrapped - from) / (to - from) : 0};
}

} // namespace QM2
