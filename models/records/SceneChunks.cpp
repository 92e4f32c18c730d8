/*
 * Maps cameras, lights, helpers and the environment to one chunk each. The operators only list a
 * record's fields; writeObject and readObject handle the chunk and pass the listed values through
 * the stream from left to right. The argument order is thus the file format, and the two lists of
 * a record must match: swapping two floats in one of them would still compile and silently
 * exchange the values.
 */
#include "models/records/SceneChunks.h"

#include "models/records/ChunkId.h"

namespace QM2 {

// Each of these objects is its node and some plain values in a fixed order, in the one version that there is.
template <class... Values>
static R_MemoryFile& writeObject(R_MemoryFile& file, ChunkId id, const Values&... values) {
    file.createChunk(id, 0);
    (file << ... << values);
    file.closeChunk();
    return file;
}

// No version is looked at, so a field added to a list would be expected in existing files too. The
// values are references to the record's own fields, which are filled in place.
template <class... Values> static R_MemoryFile& readObject(R_MemoryFile& file, Values&... values) {
    R_MemoryFile::Chunk data = file.takeChunk();
    (static_cast<R_MemoryFile&>(data) >> ... >> values);
    return file;
}

R_MemoryFile& operator<<(R_MemoryFile& file, const CameraChunk& c) {
    return writeObject(file, CameraId, c.node, c.fieldOfView, c.nearClipping, c.farClipping);
}
R_MemoryFile& operator>>(R_MemoryFile& file, CameraChunk& c) {
    return readObject(file, c.node, c.fieldOfView, c.nearClipping, c.farClipping);
}

R_MemoryFile& operator<<(R_MemoryFile& file, const DirectionalLightChunk& l) {
    return writeObject(file, DirectionalLightId, l.node, l.color, l.multiplier);
}
R_MemoryFile& operator>>(R_MemoryFile& file, DirectionalLightChunk& l) {
    return readObject(file, l.node, l.color, l.multiplier);
}

R_MemoryFile& operator<<(R_MemoryFile& file, const PointLightChunk& l) {
    return writeObject(file, PointLightId, l.node, l.color, l.multiplier, l.attenuationStart,
                       l.attenuationEnd);
}
R_MemoryFile& operator>>(R_MemoryFile& file, PointLightChunk& l) {
    return readObject(file, l.node, l.color, l.multiplier, l.attenuationStart, l.attenuationEnd);
}

R_MemoryFile& operator<<(R_MemoryFile& file, const SpotLightChunk& l) {
    return writeObject(file, SpotLightId, l.node, l.color, l.multiplier, l.attenuationStart, l.attenuationEnd,
                       l.hotSpotAngle, l.fallOffAngle);
}
R_MemoryFile& operator>>(R_MemoryFile& file, SpotLightChunk& l) {
    return readObject(file, l.node, l.color, l.multiplier, l.attenuationStart, l.attenuationEnd,
                      l.hotSpotAngle, l.fallOffAngle);
}

R_MemoryFile& operator<<(R_MemoryFile& file, const HelperChunk& h) {
    return writeObject(file, HelperId, h.node, h.text);
}
R_MemoryFile& operator>>(R_MemoryFile& file, HelperChunk& h) { return readObject(file, h.node, h.text); }

R_MemoryFile& operator<<(R_MemoryFile& file, const EnvironmentChunk& e) {
    // Unlike the other records this one has no node. Its colours go out as eight separate
    // components, the four of the ambient colour before the four of the background.
    const G_Color &a = e.ambient, &b = e.background;
    return writeObject(file, EnvironmentId, a.r, a.g, a.b, a.a, b.r, b.g, b.b, b.a);
}
R_MemoryFile& operator>>(R_MemoryFile& file, EnvironmentChunk& e) {
    G_Color &a = e.ambient, &b = e.background;
    return readObject(file, a.r, a.g, a.b, a.a, b.r, b.g, b.b, b.a);
}

} // namespace QM2
