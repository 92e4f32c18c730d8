/*
 * Writes animation records into tagged, versioned chunks and reads them back. Each record is one
 * chunk with its header nested as a chunk inside; the fields follow without names, so reader and
 * writer must keep the same order. New fields go at the end under a higher version, and the
 * readers fill in defaults for files that lack them. The three kinds of lights share one writer
 * and one reader, which take the additional tracks as a list.
 */
#include "models/records/AnimationChunks.h"

#include "models/records/ChunkId.h"

namespace QM2 {

// The least that a key takes in a file: an unsigned number of one byte, then the tagged value.
static constexpr unsigned FloatKeySize = 2 + 5, ColorKeySize = 2 + 4 * 5, TransformKeySize = 2 + 49;

// Keyframe animations count their keys in unsigned numbers, light animations in signed ones.
template <class Count, class Key> static void writeKeys(R_MemoryFile& file, const Vector<Key>& keys) {
    file << static_cast<Count>(keys.size());
    for (const Key& key : keys) file << key.frame << key.value;
}

template <class Count, class Key>
static void readKeys(R_MemoryFile& file, Vector<Key>& keys, unsigned smallestKey) {
    // The size given must stay a lower bound: a float key with a small frame number takes 2 + 5 =
    // 7 bytes, and larger numbers take more. Keys are kept in the file's order, without sorting.
    keys.resize(file.readCount<Count>(smallestKey));
    for (Key& key : keys) file >> key.frame >> key.value;
}

R_MemoryFile& operator<<(R_MemoryFile& file, const AnimationHeaderChunk& header) {
    file.createChunk(AnimationHeaderId, 0);
    file << header.target << header.frameRate << header.looping;
    file.closeChunk();
    return file;
}

R_MemoryFile& operator>>(R_MemoryFile& file, AnimationHeaderChunk& header) {
    R_MemoryFile::Chunk data = file.takeChunk();
    data >> header.target >> header.frameRate >> header.looping;
    return file;
}

R_MemoryFile& operator<<(R_MemoryFile& file, const KeyframeAnimationChunk& animation) {
    // Raise the version whenever a field is added, and read that field below only from this
    // version on.
    file.createChunk(KeyframeAnimationId, 5);
    file << animation.header << animation.parentName << animation.loopInterpolation << animation.totalFrames;
    writeKeys<unsigned>(file, animation.transformKeys);
    writeKeys<unsigned>(file, animation.visibilityKeys);
    file << animation.loopToFrame << int(animation.interpolation) << animation.keepScale;
    file.closeChunk();
    return file;
}

R_MemoryFile& operator>>(R_MemoryFile& file, KeyframeAnimationChunk& animation) {
    R_MemoryFile::Chunk data = file.takeChunk();
    const unsigned version = data.getVersion();
    // The record may have been used before, so whatever an old file lacks is reset first.
    animation.visibilityKeys.clear();
    animation.loopToFrame = 0;
    animation.keepScale = false;
    int interpolation = 0;

    data >> animation.header >> animation.parentName >> animation.loopInterpolation >> animation.totalFrames;
    readKeys<unsigned>(data, animation.transformKeys, TransformKeySize);
    // Versions build on each other: a file of version 2 has visibility keys and a loop frame, but
    // no interpolation or scale flag.
    if (version >= 1) readKeys<unsigned>(data, animation.visibilityKeys, FloatKeySize);
    if (version >= 2) data >> animation.loopToFrame;
    if (version >= 3) data >> interpolation;
    if (version >= 4) data >> animation.keepScale;
    // Read as a plain number and turned into a mode here, so that an unknown one such as 7 becomes
    // linear.
    animation.interpolation = interpolationOf(interpolation);
    // A last frame of 10 becomes a length of 11.
    if (version < 5) ++animation.totalFrames; // older files hold the last frame's number
    return file;
}

template <class... Tracks> static R_MemoryFile&
writeLight(R_MemoryFile& file, ChunkId id, const LightAnimationChunk& light, const Tracks&... tracks) {
    file.createChunk(id, 2);
    file << light.header << light.totalFrames << light.loopInterpolation;
    // These counts are signed, so they cannot be read with the function's unsigned form.
    writeKeys<int>(file, light.colorKeys);
    writeKeys<int>(file, light.brightnessKeys);
    (writeKeys<int>(file, tracks), ...);
    file << light.loopToFrame;
    file.closeChunk();
    return file;
}

template <class... Tracks>
static R_MemoryFile& readLight(R_MemoryFile& file, LightAnimationChunk& light, Tracks&... tracks) {
    R_MemoryFile::Chunk data = file.takeChunk();
    data >> light.header >> light.totalFrames >> light.loopInterpolation;
    readKeys<int>(data, light.colorKeys, ColorKeySize);
    readKeys<int>(data, light.brightnessKeys, FloatKeySize);
    (readKeys<int>(data, tracks, FloatKeySize), ...);
    light.loopToFrame = 0;
    if (data.getVersion() >= 1) data >> light.loopToFrame;
    // Adding 1u makes the sum unsigned, so the largest int wraps instead of overflowing, which
    // would be undefined.
    if (data.getVersion() < 2) light.totalFrames = static_cast<int>(light.totalFrames + 1u);
    return file;
}

R_MemoryFile& operator<<(R_MemoryFile& file, const DirectionalLightAnimationChunk& a) {
    // A directional light has no further tracks, so the list is empty.
    return writeLight(file, DirectionalLightAnimationId, a);
}
R_MemoryFile& operator>>(R_MemoryFile& file, DirectionalLightAnimationChunk& a) { return readLight(file, a); }

R_MemoryFile& operator<<(R_MemoryFile& file, const PointLightAnimationChunk& a) {
    return writeLight(file, PointLightAnimationId, a, a.hotSpotKeys, a.fallOffKeys);
}
R_MemoryFile& operator>>(R_MemoryFile& file, PointLightAnimationChunk& a) {
    // The tracks have the same type, so the compiler would not notice if their order differed from
    // that of the writer.
    return readLight(file, a, a.hotSpotKeys, a.fallOffKeys);
}

R_MemoryFile& operator<<(R_MemoryFile& file, const SpotLightAnimationChunk& a) {
    // The tracks of a point light come first, then the two angles.
    return writeLight(file, SpotLightAnimationId, a, a.hotSpotKeys, a.fallOffKeys, a.hotSpotAngleKeys,
                      a.fallOffAngleKeys);
}
R_MemoryFile& operator>>(R_MemoryFile& file, SpotLightAnimationChunk& a) {
    return readLight(file, a, a.hotSpotKeys, a.fallOffKeys, a.hotSpotAngleKeys, a.fallOffAngleKeys);
}

} // namespace QM2
