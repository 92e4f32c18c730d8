#pragma once

#include "models/records/Record.h"

#include <array>
#include <optional>

namespace QM2 {

struct TextureLayerChunk {
    enum Filtering { FilterDefault = 2 };
    enum EndCondition { Loop = 0, PingPong = 1, Hold = 2 };

    R_String textureName;
    Vector<R_String> frameNames;
    int mipmapMode = 0; // the number of levels: 1 means no mipmaps
    int filtering = 0;  // 0 none, 1 bilinear, 2 automatic, 3 trilinear, 4 anisotropic
    // These stand in the file only with two frames or more.
    bool automaticStart = false, randomStartFrame = false;
    int startFrame = 0, playbackRate = 0; // frames a second
    int endCondition = Hold;

    bool operator==(const TextureLayerChunk&) const = default;
};

struct QMMaterialChunk {
    enum Layer { DiffuseLayer, ReflectionLayer, SpecularLayer, OpacityLayer, MaskLayer, LayerCount };
    enum Blend { Copy = 0, Additive = 1, Multiplicative = 2 };

    R_String name; // meshes refer to it
    bool twoSided = false, fogging = false, addDiffuseColor = false, invisibleGeometry = false;
    bool vertexAlpha = false, reflectionLit = false, alphaCompare = false, edgeBlend = false;
    int alphaReference = 0;
    G_FColor ambient, diffuse, specular;
    int diffuseLightingMode = 0;  // 0 none, 1 colour, 2 Gouraud
    int specularLightingMode = 0; // 0 none, 1 Gouraud
    int reflectionMode = 0;       // 0 Phong, 1 environment, 2 the second texture coordinates
    int maskChannel = 0;          // the texture coordinates of the mask layer
    int diffuseBlend = Copy, reflectionBlend = Copy;
    float vertexAlphaValue = 0, specularExponent = 0;
    std::array<std::optional<TextureLayerChunk>, LayerCount> layers;

    bool operator==(const QMMaterialChunk&) const = default;
};

struct MaterialListChunk {
    R_String name; // the folders of the textures, parted by ";", from the model's folder
    Vector<QMMaterialChunk> materials;

    bool operator==(const MaterialListChunk&) const = default;
};

R_MemoryFile& operator<<(R_MemoryFile& file, const TextureLayerChunk& layer);
R_MemoryFile& operator>>(R_MemoryFile& file, TextureLayerChunk& layer);
R_MemoryFile& operator<<(R_MemoryFile& file, const QMMaterialChunk& material);
R_MemoryFile& operator>>(R_MemoryFile& file, QMMaterialChunk& material);
R_MemoryFile& operator<<(R_MemoryFile& file, const MaterialListChunk& list);
R_MemoryFile& operator>>(R_MemoryFile& file, MaterialListChunk& list);

} // namespace QM2
