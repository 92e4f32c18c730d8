/*
 * Turns a model file's materials into nested chunks and back: a list holds materials, and a
 * material holds up to five optional texture layers. Writers open a chunk with the current
 * version, put the fields in a fixed order and close it; readers take the chunk, then test its
 * version for what came later. Since nothing in the data names a field, both directions must keep
 * the same order, and a new field needs a higher version and a matching test in the reader.
 */
#include "models/records/MaterialChunks.h"

#include "models/records/ChunkId.h"

namespace QM2 {

R_MemoryFile& operator<<(R_MemoryFile& file, const TextureLayerChunk& layer) {
    file.createChunk(TextureLayerId, 1);
    file << layer.textureName << layer.mipmapMode << layer.filtering;
    file.writeCount(layer.frameNames.size());
    for (const R_String& frame : layer.frameNames) file << frame;
    if (layer.frameNames.size() > 1)
        file << layer.automaticStart << layer.randomStartFrame << layer.startFrame << layer.playbackRate
             << layer.endCondition;
    file.closeChunk();
    return file;
}

R_MemoryFile& operator>>(R_MemoryFile& file, TextureLayerChunk& layer) {
    R_MemoryFile::Chunk data = file.takeChunk();
    // Not every field is in every chunk, so the record starts from its defaults: a layer with one
    // frame ends up with endCondition Hold, whatever it held before.
    layer = {};
    data >> layer.textureName >> layer.mipmapMode >> layer.filtering;
    layer.frameNames.resize(data.readCount(3));
    for (R_String& frame : layer.frameNames) data >> frame;
    if (layer.frameNames.size() > 1)
        data >> layer.automaticStart >> layer.randomStartFrame >> layer.startFrame >> layer.playbackRate >>
            layer.endCondition;
    return file;
}

static void writeLayer(R_MemoryFile& file, const std::optional<TextureLayerChunk>& layer) {
    file << layer.has_value();
    if (layer) file << *layer;
}

static void readLayer(R_MemoryFile& file, std::optional<TextureLayerChunk>& layer) {
    bool present;
    file >> present;
    // An absent layer is left as it was, so the caller must have emptied it first; the material
    // reader does so with m = {}.
    if (present) file >> layer.emplace();
}

R_MemoryFile& operator<<(R_MemoryFile& file, const QMMaterialChunk& m) {
    file.createChunk(QMMaterialId, 2);
    file << m.name << m.twoSided << m.fogging << m.addDiffuseColor << m.invisibleGeometry << m.vertexAlpha
         << m.diffuseLightingMode << m.specularLightingMode << m.reflectionMode << m.ambient << m.diffuse
         << m.specular << m.vertexAlphaValue << m.specularExponent << m.diffuseBlend << m.reflectionBlend
         << 0.0f; // which nothing reads
    // The mask layer is the last of the five and stands next to the other values of version 1,
    // which lets the reader stop after four layers for version 0.
    for (const auto& layer : m.layers) writeLayer(file, layer);
    file << m.maskChannel << m.reflectionLit << m.alphaCompare << m.edgeBlend << m.alphaReference;
    file.closeChunk();
    return file;
}

R_MemoryFile& operator>>(R_MemoryFile& file, QMMaterialChunk& m) {
    R_MemoryFile::Chunk data = file.takeChunk();
    m = {};
    float unused;
    data >> m.name >> m.twoSided >> m.fogging >> m.addDiffuseColor >> m.invisibleGeometry >> m.vertexAlpha >>
        m.diffuseLightingMode >> m.specularLightingMode >> m.reflectionMode >> m.ambient >> m.diffuse >>
        m.specular >> m.vertexAlphaValue >> m.specularExponent >> m.diffuseBlend >> m.reflectionBlend >>
        unused;
    for (int layer = 0; layer < QMMaterialChunk::MaskLayer; ++layer) readLayer(data, m.layers[layer]);
    if (data.getVersion() >= 1) {
        readLayer(data, m.layers[QMMaterialChunk::MaskLayer]);
        data >> m.maskChannel >> m.reflectionLit;
    }
    // A version 1 chunk ends before these three, so they keep the false, false and 0 set above.
    if (data.getVersion() >= 2) data >> m.alphaCompare >> m.edgeBlend >> m.alphaReference;
    return file;
}

R_MemoryFile& operator<<(R_MemoryFile& file, const MaterialListChunk& list) {
    file.createChunk(MaterialListId, 0);
    file << list.name;
    file.writeCount(list.materials.size());
    for (const QMMaterialChunk& material : list.materials) file << material;
    file.closeChunk();
    return file;
}

R_MemoryFile& operator>>(R_MemoryFile& file, MaterialListChunk& list) {
    R_MemoryFile::Chunk data = file.takeChunk();
    data >> list.name;
    list.materials.clear();
    // One by one: a material takes much more memory than the least that it can take in a file.
    for (unsigned left = data.readCount(); left; --left) data >> list.materials.emplace_back();
    return file;
}

} // namespace QM2
