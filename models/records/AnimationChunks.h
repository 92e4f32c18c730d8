/*
 * Holds animations of objects and lights as plain records, in the form in which files store them.
 * A record has a header that names its target, a length in frames and separate lists of keys, one
 * for each thing that changes. The stream operators move whole records to and from a file, and the
 * defaults here are what a new record starts with.
 */
#pragma once

#include "models/records/Interpolation.h"
#include "models/records/Record.h"

namespace QM2 {

struct AnimationHeaderChunk {
    R_String target; // the animated object
    // Frames per second: at 10, half a second is frame 5.
    int frameRate = 0;
    bool looping = false;

    // Compares numbers exactly, so a record containing not-a-number does not equal itself.
    bool operator==(const AnimationHeaderChunk&) const = default;
};

// The game numbers the keys of a track with as many bits as this takes.
inline constexpr int LastKeyFrame = 32767;

struct TransformKey {
    unsigned frame = 0;
    M_Matrix4x3 value;

    bool operator==(const TransformKey&) const = default;
};
struct FloatKey {
    unsigned frame = 0;
    float value = 0;

    bool operator==(const FloatKey&) const = default;
};
struct ColorKey {
    unsigned frame = 0;
    // Opaque black. Brightness multiplies alpha too, so 255 at a brightness of 2 becomes 510.
    G_FColor value{0, 0, 0, 255};

    bool operator==(const ColorKey&) const = default;
};

// The movement and visibility of one object.
struct KeyframeAnimationChunk {
    AnimationHeaderChunk header;
    Vector<TransformKey> transformKeys;
    // One more than the last frame: keys on frames 0 and 10 make 11.
    unsigned totalFrames = 0;
    unsigned loopToFrame = 0; // where a looping animation goes on after its end
    bool loopInterpolation = false;
    R_String parentName; // the nearest exported ancestor; empty without one
    Vector<FloatKey> visibilityKeys;
    Interpolation interpolation = Interpolation::Linear;
    // Straightened rows have length 1. With this set, the scales of both keys are blended and put
    // back, so 4 and 1 give 2.5 halfway.
    bool keepScale = false;

    bool operator==(const KeyframeAnimationChunk&) const = default;
};

// What all kinds of animated lights share.
struct LightAnimationChunk {
    AnimationHeaderChunk header;
    unsigned loopToFrame = 0;
    // Signed, unlike the length of a keyframe animation, and so are the key counts of lights in a
    // file.
    int totalFrames = 0;
    bool loopInterpolation = false;
    Vector<ColorKey> colorKeys;
    // A list without keys leaves that property of the light as it is.
    Vector<FloatKey> brightnessKeys;

    bool operator==(const LightAnimationChunk&) const = default;
};
struct DirectionalLightAnimationChunk : LightAnimationChunk {
    bool operator==(const DirectionalLightAnimationChunk&) const = default;
};
struct PointLightAnimationChunk : LightAnimationChunk {
    Vector<FloatKey> hotSpotKeys, fallOffKeys; // distances

    bool operator==(const PointLightAnimationChunk&) const = default;
};
struct SpotLightAnimationChunk : PointLightAnimationChunk {
    Vector<FloatKey> hotSpotAngleKeys, fallOffAngleKeys; // radians

    bool operator==(const SpotLightAnimationChunk&) const = default;
};

R_MemoryFile& operator<<(R_MemoryFile& file, const AnimationHeaderChunk& header);
R_MemoryFile& operator>>(R_MemoryFile& file, AnimationHeaderChunk& header);
R_MemoryFile& operator<<(R_MemoryFile& file, const KeyframeAnimationChunk& animation);
R_MemoryFile& operator>>(R_MemoryFile& file, KeyframeAnimationChunk& animation);
// Lights are stored by their kind, as each has its own chunk number; the shared base has no
// operators.
R_MemoryFile& operator<<(R_MemoryFile& file, const DirectionalLightAnimationChunk& animation);
R_MemoryFile& operator>>(R_MemoryFile& file, DirectionalLightAnimationChunk& animation);
R_MemoryFile& operator<<(R_MemoryFile& file, const PointLightAnimationChunk& animation);
R_MemoryFile& operator>>(R_MemoryFile& file, PointLightAnimationChunk& animation);
R_MemoryFile& operator<<(R_MemoryFile& file, const SpotLightAnimationChunk& animation);
R_MemoryFile& operator>>(R_MemoryFile& file, SpotLightAnimationChunk& animation);

} // namespace QM2
